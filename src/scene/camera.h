// Nodes that look at the scene. Cameras look along their own -z axis, with x to the right and y up. Lights are cameras
// too.
#pragma once

#include "core/plane.h"
#include "scene/node.h"

// A view as it is kept by animation keys and presets.
struct CameraState {
    int mode = 0;       // Camera::Mode
    int projection = 0; // Camera::Projection
    char lensType[8] = "3";
    double aperture = 35, orthoWidth = 400;

    Vec3 eye{0, 0, 100}, target;
    double distance = 100, tumbleLeftRight = 0, tumbleUpDown = 0, roll = 0;

    void reset() { copyPlacement(CameraState()); }
    void copyPlacement(const CameraState& other); // eye to roll
};

// What a view shows, measured on the near plane; of an orthographic view anywhere.
struct ViewWindow {
    double left, right, top, bottom;
};

class Camera : public DAGNode
{
public:
    // Where the placement comes from: turned about the target at a distance; turned at the eye point; from the eye
    // point towards the target; the node's own transform.
    enum Mode { ORBIT, HANDHELD, LOOKAT, TRANSFORM };
    enum Projection { PERSPECTIVE, ORTHOGRAPHIC };

    Camera(SceneX* scene, int type, const char* name);
    Camera(SceneX* scene, int type, const char* name, Camera& other);
    Camera(SceneX* scene, Camera& other); // a copy for any copy mode
    ~Camera() override;

    int write(CommandIO& io) override;
    Transform& transform() override; // made anew from the settings, but in the mode TRANSFORM

    void copySettings(const Camera& other) { m_settings = other.m_settings; } // all that follow but the lens type
    void copyAllSettings(const Camera& other);                                // the lens type too
    void copyFrom(Camera& other);                                             // placement, flags and copySettings

    void getState(CameraState& state, bool withSettings) const; // without settings: eye to roll
    void setState(const CameraState& state, bool withSettings);

    void setMode(int mode) { m_settings.mode = mode; }
    int getMode() const { return m_settings.mode; }
    void setProjection(int projection) { m_settings.projection = projection; }
    int getProjection() const { return m_settings.projection; }
    void setLensType(const char* text); // "0" to "6", a preset, or "#" and a focal length
    void getLensType(char out[8]) const;

    void setEye(const Vec3& p) { m_settings.eye = p; }
    void setTarget(const Vec3& p) { m_settings.target = p; }
    virtual void setDistance(double d) { m_settings.distance = d; } // from the target; of a light its reach
    void setTumbleLeftRight(double degrees) { m_settings.tumbleLeftRight = degrees; }
    void setTumbleUpDown(double degrees) { m_settings.tumbleUpDown = degrees; }
    void setRoll(double degrees) { m_settings.roll = degrees; }
    const Vec3& getEye() const { return m_settings.eye; }
    const Vec3& getTarget() const { return m_settings.target; }
    virtual double getDistance() const { return m_settings.distance; }
    double getTumbleLeftRight() const { return m_settings.tumbleLeftRight; }
    double getTumbleUpDown() const { return m_settings.tumbleUpDown; }
    double getRoll() const { return m_settings.roll; }

    // These three answer -1 and change nothing for a value that can't be: 0 and less, and 180 degrees and more.
    int setLens(double focalLength);
    int setAperture(double width);      // of the film, in the lens's unit
    int setFieldOfView(double degrees); // sets the lens
    double getLens() const { return m_settings.lens; }
    double getAperture() const { return m_settings.aperture; }
    double getFieldOfView() const;

    void setOrthoWidth(double width) { m_settings.orthoWidth = width; }
    double getOrthoWidth() const { return m_settings.orthoWidth; }
    void setAspect(double widthToHeight) { m_settings.aspect = widthToHeight; }
    double getAspect() const { return m_settings.aspect; }
    void setClip(double near, double far) { m_settings.nearClip = near, m_settings.farClip = far; }
    double getNearClip() const { return m_settings.nearClip; }
    double getFarClip() const { return m_settings.farClip; }
    void setUnderScan(double fraction) { m_settings.underScan = fraction; } // how much more than the frame is shown
    double getUnderScan() const { return m_settings.underScan; }
    void setScaleVertically(bool on) { m_settings.scaleVertically = on; } // the aperture measures the height
    bool getScaleVertically() const { return m_settings.scaleVertically; }

    // Projection matrices, for the clip distances set. ox and oy move the window by shares of its size. Perspective
    // matrices have -1 in row 2, column 2, where OpenGL has -(far + near) / (far - near): give OpenGL the window.
    //
    // For a view of any shape that contains the camera's frame: the aperture spans the width (Fitted) or the height.
    Matrix4 projectionFitted(double pixelAspect, double ox, double oy, double viewAspect,
                             ViewWindow* window = nullptr) const;
    Matrix4 projectionVertical(double pixelAspect, double ox, double oy, double viewAspect,
                               ViewWindow* window = nullptr) const;
    // For a picture: the aperture spans its width.
    Matrix4 projectionForImage(double pixelAspect, double imageAspect, double ox, double oy,
                               ViewWindow* window = nullptr) const;
    // For a picture that contains the camera's frame.
    Matrix4 projectionForImageFit(double pixelAspect, double imageAspect, double ox, double oy) const;
    Matrix4 projectionMatrix(double viewAspect) const; // without underscan
    void orthoExtents(double& left, double& right, double& bottom, double& top) const;

    // The ray through a point of the frame, from (0, 0) at the lower left to (1, 1), between the clip distances.
    Segment3 worldRay(double u, double v);
    Segment3 cameraRay(double u, double v) const;

    // Matrices as OpenGL gives them, column after column. isBoxVisible is asked about boxes in the space from which
    // modelView leads to the eye; it may answer true for a box that lies just outside.
    void updateFrustumPlanes(const float modelView[16], const float projection[16]);
    bool isBoxVisible(const Box3& box) const;

    // Move the camera back until all is seen, with a margin as share of the picture. In the mode TRANSFORM only the
    // ortho width changes. `local`: the members' local bounds are framed, as if they stood at the origin.
    void frameAll(double margin, bool local);           // the objects shown
    void frameFirstSelected(double margin, bool local); // when it is an object
    void frameSelection(double margin, bool local);     // the selected objects; of those with children, these
    void frameMembers(const Array<DAGNode*>& members, double margin, bool local);
    // Aims at the middle of the box and shows all points. `vertical`: the ortho width will be used as the height.
    void frameBoxPoints(const Box3& box, const Array<Vec3>& points, double margin, bool vertical);

protected:
    static void addCameraKeywords(Registry& table); // those of nodes too

private:
    struct Settings {
        int mode = TRANSFORM;
        int projection = PERSPECTIVE;
        double lens = 50, aperture = 35, aspect = 1;
        double nearClip = 0.1, farClip = 30000;
        double orthoWidth = 400;
        Vec3 eye{0, 0, 100}, target;
        double distance = 100, tumbleLeftRight = 0, tumbleUpDown = 0, roll = 0;
        double underScan = 0;
        bool scaleVertically = false;
    };

    double halfWidth(double underScan) const;
    Matrix4 projectionFor(double halfWidth, double halfHeight, double ox, double oy, ViewWindow* window) const;

    Settings m_settings;
    char m_lensType[8] = "3";
    Plane m_frustumPlanes[6];
};

// The cameras of a scene. New ones turn about the origin.
class CameraX : public Camera
{
public:
    CameraX(SceneX* scene, const char* name);
    CameraX(SceneX* scene, const char* name, CameraX& other) : Camera(scene, CameraMember, name, other) {}
    CameraX(SceneX* scene, CameraX& other) : Camera(scene, other) {} // a copy for any copy mode

    Registry& keywordTable() override;
    const char* className() const override { return "CameraX"; }
};
