#include "views/orbit_helper.h"

#include "document/undo.h"
#include "scene/light.h"

#include <algorithm>

OrbitHelper::OrbitHelper(Camera* camera, const ViewportBounds& viewport)
{
    init(camera, viewport);
}

void OrbitHelper::init(Camera* camera, const ViewportBounds& viewport)
{
    m_camera = camera ? camera->ref() : NamedRef();
    m_viewport = viewport;
    m_light = NamedRef();
}

void OrbitHelper::setLight(LightX* light)
{
    m_light = light ? light->ref() : NamedRef();
}

LightX* OrbitHelper::light() const
{
    return memberAs<LightX>(m_light);
}

bool OrbitHelper::canTurn() const
{
    return light() && light()->getType() != LightX::AMBIENT;
}

void OrbitHelper::begin(double x, double y)
{
    m_isPressed = canTurn();
    if (!m_isPressed)
        return;
    m_start = {x, y};
    m_undoRecorded = false;
    m_startRotation = light()->transform().rotation();
}

void OrbitHelper::drag(double x, double y)
{
    const int width = m_viewport.right - m_viewport.left, height = m_viewport.bottom - m_viewport.top;
    if (!m_isPressed || !canTurn() || !width || !height || (!m_undoRecorded && Vec2{x, y} == m_start))
        return;
    if (!m_undoRecorded)
        recordUndoChangeOne(light(), false);
    m_undoRecorded = true;
    turnTo(m_startRotation.y + (x - m_start.x) * 360 / width, m_startRotation.x + (y - m_start.y) * 180 / height);
}

void OrbitHelper::turnBy(double yaw, double pitch) const
{
    if (!canTurn())
        return;
    const Vec3 rotation = light()->transform().rotation();
    turnTo(rotation.y + yaw, rotation.x + pitch);
}

void OrbitHelper::turnTo(double yaw, double pitch) const
{
    light()->transform().setRotation({std::clamp(pitch, -90.0, 90.0), yaw, 0});
}

void OrbitHelper::alignToCamera(Camera* other)
{
    constexpr double distance = 9;
    auto* camera = memberAs<Camera>(m_camera);
    if (!camera || !other)
        return;
    camera->setProjection(Camera::PERSPECTIVE);
    camera->setTarget({});
    camera->setDistance(distance);
    if (other->getMode() == Camera::TRANSFORM) {
        const Matrix4& place = other->transform().matrix();
        camera->setMode(Camera::LOOKAT);
        camera->setEye(unit(Vec3(0, 0, 1) * place) * distance);
        camera->setRoll(0);
    } else {
        camera->setMode(other->getMode());
        camera->setEye(unit(other->getEye() - other->getTarget()) * distance);
        camera->setRoll(other->getRoll());
        camera->setTumbleLeftRight(other->getTumbleLeftRight());
        camera->setTumbleUpDown(other->getTumbleUpDown());
    }
}
