// Turns a light about the scene with the mouse, and aims a small camera like another one.
#pragma once

#include "core/registry.h"
#include "core/vectors.h"
#include "render/profile_editor_state.h"

class Camera;
class LightX;

class OrbitHelper
{
public:
    OrbitHelper(Camera* camera, const ViewportBounds& viewport);
    void init(Camera* camera, const ViewportBounds& viewport); // and forgets the light

    void setLight(LightX* light); // null: none
    LightX* light() const;        // null, too, when it is gone
    bool canTurn() const;         // there is one, and it has a direction

    // The width of the view is a full turn, its height half a turn. The pitch ends straight up and down.
    void begin(double x, double y);
    void drag(double x, double y);               // the first one that turns the light records an undo step
    void turnBy(double yaw, double pitch) const; // degrees; records nothing

    // Looks at the origin from the direction in which the other camera looks at its target.
    void alignToCamera(Camera* other);

private:
    void turnTo(double yaw, double pitch) const;

    NamedRef m_camera, m_light;
    ViewportBounds m_viewport;
    Vec3 m_startRotation;
    Vec2 m_start;
    bool m_isPressed = false, m_undoRecorded = false;
};
