// The camera that the user looks through: stored views, presets, framing, and the aspects of the scene's cameras.
//
// Every operation works on currentCamera() and does nothing without one. Most then keep the new view as the current
// one. (Presets of a given camera: default_scene.h.)
#pragma once

#include "core/command_io.h"
#include "scene/camera.h"

#include <memory>
#include <vector>

class SceneX;
class qvMenu;

CameraX* currentCamera();                 // of the 3D preview, else the scene's first one; may be null
double currentLens();                     // its focal length in millimetres; 50 without a camera
bool hasCameraTrack(const SceneX& scene); // whose poses hold the view, too

// A view kept under a name. Projects store them.
class VolmoCameraView : public CommandEnabler
{
public:
    // Of the camera as it stands; null: empty, for a view that is read.
    explicit VolmoCameraView(const Camera* camera = nullptr, const char* name = "");

    char name[256];
    CameraState state; // its placement, lens type and ortho width count

    int write(CommandIO& io) override;
    Registry& keywordTable() override;
    const char* className() const override { return "VolmoCameraView"; }
};

// Ids in the view menu. View i of the stored ones has StoredViewItem + i.
enum ViewItem { FirstViewItem = 10512, FitAllItem = 10520, FitSelectedItem, SaveViewItem, StoredViewItem };

class VolmoCameraManager
{
public:
    static constexpr int StoredView = 9;

    // View 0 is the current one, with a name of its own; the stored ones follow in the order of saving.
    const std::vector<std::unique_ptr<VolmoCameraView>>& views() const { return m_views; }
    VolmoCameraView* findView(const char* name) const;    // null when there is none. Case counts
    VolmoCameraView& addView(const char* name);           // of the current camera
    void takeView(std::unique_ptr<VolmoCameraView> view); // one that was read; without a name it is dropped
    void deleteView(const char* name);
    bool storeCurrentView(); // false without a camera

    // These record an undo step of their own unless `withUndo` is clear.
    void applyView(const VolmoCameraView& view);
    bool fitAll(bool withUndo);                    // false without a camera
    bool fitSelected();                            // nor without a selection
    void applyViewPreset(int type, bool withUndo); // a ViewPreset, or StoredView + i: stored view i, from 1
    void applyLensPreset(int preset, bool withUndo);
    void setCustomLens(int millimetres, bool withUndo);

    bool isViewLocked() const; // by the lock of the camera's track: nothing may give it another pose
    void keepView();           // after these, when the user has chosen the view: the camera's track takes it up

    // Of the cameras of the default scene: that of the 3D preview, and that of the profile viewer. The size is that of
    // the picture; 0 and 0: of the panel, or square.
    void updateCameraAspects(int width, int height);
    void updateProfileCameraAspect(int width, int height, bool reframe);

    // Takes the camera off its track, or back. Nothing without a 3D preview. With `force` also when it is so already.
    void setCameraOffline(bool offline, bool force, bool rebuildViews);

    void resetViews() { m_views.clear(); } // the document is closed
    void refreshAfterLoad();               // there is a new scene
    void fillViewMenu(qvMenu& menu);

private:
    std::vector<std::unique_ptr<VolmoCameraView>> m_views;
};

// A camera that the user has taken off its track comes back for as long as this exists.
class CameraOnline
{
public:
    CameraOnline();
    ~CameraOnline();

private:
    const bool m_wasOffline;
};
