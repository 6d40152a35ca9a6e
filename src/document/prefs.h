// The preferences of the user, the projects opened last, and the small scenes behind the swatches.
//
// The scene manager reads and writes them as lines of command text; the fields are named after their keywords.
#pragma once

#include "core/array.h"
#include "core/file_path.h"
#include "core/text.h"
#include "core/vectors.h"
#include "scene/globals.h"

#include <memory>

class VolmoPrefs
{
public:
    VolmoPrefs();
    ~VolmoPrefs();

    int defaultGroup = 1;
    int shadowQuality = 512; // change it with setShadowQuality
    Vec3 duplicationOffset{50, -50, 0};
    bool groundPlane = true; // change both with setGroundPlane
    int groundPlaneValue = 0;
    int numberUndos = 5; // as read from a file, which may hold anything; change it with setNumberUndos
    bool highQualityGLTextures = true;
    bool hideGLRenderWindows = true;
    bool showTexturesECW = false;
    bool showTexturesComp = false;
    bool showTexturesSetup = false;
    bool realtimeSliders = true;
    double hardShadingAngle = 40;
    bool retainTexturesBetweenRenders = false;
    bool saveMode = false; // thumbnails are saved as text
    bool alertUsersOfOffscreenWindows = true;
    bool doIAlertAboutTweaks = true;
    bool doIMentionWebUpdates = true;

    // These also reach what works with the value: the renderer, and the undo history of the current scene.
    void setShadowQuality(int size);
    void setGroundPlane(bool on, int value);
    void setNumberUndos(int n);

    // ---- Projects, the latest first, ten at most. Two paths are the same when case fits, too.
    static constexpr int mostRecentProjects = 10;
    int recentProjectCount() const { return m_recentProjects.count(); }
    const FilePath& recentProject(int i) const { return m_recentProjects[i]; }
    void addRecentProject(const FilePath& path);    // to the front
    void appendRecentProject(const FilePath& path); // nothing when there are ten
    void removeRecentProject(int i);                // nothing for an index outside the list
    void clearRecentProjects() { m_recentProjects.clear(); }

    // ---- Scenes
    void makeSwatchScenes();      // all four; needs the preset library. Throws std::bad_alloc
    void rebuildUserEdgeStyles(); // after a change of the user's files

    std::unique_ptr<SceneX> userEdgeStyles;          // a profile for each of the user's own bevels
    std::unique_ptr<SceneX> materialPreviewScene;    // "renderBalls"
    std::unique_ptr<SceneX> lightDirectionScene;     // "direction"
    std::unique_ptr<SceneX> objectStylePreviewScene; // "oStyleScene"

private:
    Array<FilePath> m_recentProjects;
};
