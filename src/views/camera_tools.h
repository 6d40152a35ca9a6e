// How the mouse moves the camera of a view.
#pragma once

#include "scene/camera.h"
#include "views/drag_step.h"

// Half the width that a view shows at a distance from its camera. It shows more than the frame when that is the
// narrower one.
double viewHalfWidth(const Camera& camera, double distance);
bool isProfileCamera(const Camera& camera); // its ortho width measures the height

enum class CameraTool { Tumble, Roll, Track, Dolly };

// One drag: every step starts from the camera as it was at the press, so that the tool may change on the way.
class CameraDrag
{
public:
    explicit CameraDrag(Camera& camera);
    void apply(Camera& camera, CameraTool tool, const DragStep& step) const;

private:
    double sceneSize(Camera& camera) const;

    void tumble(Camera& camera, const DragStep& step) const;
    void track(Camera& camera, const DragStep& step) const;
    void dolly(Camera& camera, const DragStep& step) const;

    CameraState m_start;
    Matrix4 m_place;        // relative to the camera's parent
    double m_sceneSize = 0; // diagonal of its bounds, or the camera's distance
};

// Twice as near or as far, about a point of the view (from its middle, in shares of its size). Nothing when the camera
// is already as near as it may come.
bool canZoom(const Camera& camera, bool out);
void zoomCamera(Camera& camera, const Vec2& point, bool out);
