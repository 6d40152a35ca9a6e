#include "views/camera_tools.h"

#include "document/scene_manager.h"
#include "render/scene_renderer.h"
#include "scene/scene.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <numbers>

static constexpr double minDistance = 1, minOrthoWidth = 2;
static constexpr double radiansPerDegree = std::numbers::pi / 180;

bool isProfileCamera(const Camera& camera)
{
    return !std::strcmp(camera.name(), "profile_cam");
}

double viewHalfWidth(const Camera& camera, double distance)
{
    const double aspect = camera.getAspect();
    if (isProfileCamera(camera))
        return camera.getOrthoWidth() / 2 * aspect;
    const double shape = sceneRenderer().current.frameShape();
    const double wider = shape < aspect ? aspect / shape : 1;
    const bool isPerspective = camera.getProjection() == Camera::PERSPECTIVE;
    return wider / 2 * (isPerspective ? distance * camera.getAperture() / camera.getLens() : camera.getOrthoWidth());
}

// ---- Drags

CameraDrag::CameraDrag(Camera& camera) : m_place(camera.transform().matrix())
{
    camera.getState(m_start, true);
    if (m_start.mode == Camera::HANDHELD || m_start.mode == Camera::LOOKAT)
        m_sceneSize = sceneSize(camera);
}

double CameraDrag::sceneSize(Camera& camera) const
{
    const Box3 bounds = camera.scene()->sceneBounds();
    const Vec3 diagonal(bounds.xmax - bounds.xmin, bounds.ymax - bounds.ymin, bounds.zmax - bounds.zmin);
    return diagonal.x < 0 || diagonal == Vec3() ? m_start.distance : length(diagonal);
}

void CameraDrag::apply(Camera& camera, CameraTool tool, const DragStep& step) const
{
    camera.setState(m_start, true);
    switch (tool) {
    case CameraTool::Tumble:
        return tumble(camera, step);
    case CameraTool::Roll:
        return camera.setRoll(m_start.roll + step.x * (step.isAmount ? 1 : 200));
    case CameraTool::Track:
        return track(camera, step);
    case CameraTool::Dolly:
        return dolly(camera, step);
    }
}

void CameraDrag::tumble(Camera& camera, const DragStep& step) const
{
    if (m_start.mode == Camera::LOOKAT) {
        const double radians = step.isAmount ? radiansPerDegree : 2;
        const Vec3 turn = m_place.axis(0) * (step.y * radians) - m_place.axis(1) * (step.x * radians);
        camera.setEye(m_start.target + (m_start.eye - m_start.target) * Matrix4().setRotationVector(turn));
    } else if (m_start.mode != Camera::TRANSFORM) {
        const double degrees = step.isAmount ? 1 : m_start.mode == Camera::HANDHELD ? 67 : 200;
        camera.setTumbleLeftRight(m_start.tumbleLeftRight - step.x * degrees);
        camera.setTumbleUpDown(m_start.tumbleUpDown + step.y * degrees);
    }
}

void CameraDrag::track(Camera& camera, const DragStep& step) const
{
    const int mode = m_start.mode;
    Vec2 way{step.x, step.y};
    if (!step.isAmount) {
        const bool isExact = mode == Camera::ORBIT || m_start.projection != Camera::PERSPECTIVE;
        const double extent = isExact ? viewHalfWidth(camera, m_start.distance) : m_sceneSize;
        const double pace = mode == Camera::HANDHELD ? 0.52 : mode == Camera::LOOKAT ? 0.67 : 2;
        way = {way.x * pace * extent, way.y * pace * extent / camera.getAspect()};
    }
    // The scene is grabbed: the camera goes the other way.
    const Vec3 shift = m_place.axis(0) * -way.x - m_place.axis(1) * way.y;
    if (mode == Camera::ORBIT || mode == Camera::LOOKAT)
        camera.setTarget(m_start.target + shift);
    if (mode == Camera::HANDHELD || mode == Camera::LOOKAT)
        camera.setEye(m_start.eye + shift);
}

void CameraDrag::dolly(Camera& camera, const DragStep& step) const
{
    const int mode = m_start.mode;
    const double nearer = step.y * (step.isAmount || mode == Camera::LOOKAT ? 1 : mode == Camera::HANDHELD ? 0.67 : 2);
    const auto shrunk = [&](double size, double least) {
        return std::max(step.isAmount ? size - nearer : size * std::exp(-nearer), least);
    };
    camera.setOrthoWidth(shrunk(m_start.orthoWidth, minOrthoWidth));
    if (mode == Camera::ORBIT)
        camera.setDistance(shrunk(m_start.distance, minDistance));
    const Vec3 shift = m_place.axis(2) * -(step.isAmount ? nearer : nearer * m_sceneSize);
    if (mode == Camera::HANDHELD || mode == Camera::LOOKAT)
        camera.setEye(m_start.eye + shift);
    if (mode == Camera::LOOKAT)
        camera.setTarget(m_start.target + shift);
}

// ---- Zoom

bool canZoom(const Camera& camera, bool out)
{
    return camera.getProjection() != Camera::PERSPECTIVE || out || camera.getLens() < camera.getDistance();
}

void zoomCamera(Camera& camera, const Vec2& point, bool out)
{
    if (!canZoom(camera, out))
        return;
    const Matrix4 world = camera.worldMatrix();
    const double distance = camera.getDistance(), aspect = camera.getAspect();
    if (camera.getProjection() != Camera::PERSPECTIVE) {
        constexpr double nearer = 0.6;
        const double half = nearer * viewHalfWidth(camera, distance);
        const Vec3 place(point.x * half, point.y * half / aspect, 0);
        const Vec3 eye = place * world, target = Vec3(place.x, place.y, -distance) * world;
        camera.setEye(out ? camera.getEye() * 2 - eye : eye);
        camera.setTarget(out ? camera.getTarget() * 2 - target : target);
        camera.setOrthoWidth(camera.getOrthoWidth() * (out ? 1 / nearer : nearer));
        return;
    }
    // Along the ray through the point, so that what lies there stays in place.
    const bool isHandheld = camera.getMode() == Camera::HANDHELD;
    const double way = (isHandheld ? length(camera.getEye() - camera.getTarget()) : distance) * (out ? -1 : 0.5);
    const double half = viewHalfWidth(camera, way);
    const Vec3 place(2 * half * point.x, 2 * half * point.y / aspect, -way);
    const Vec3 eye = place * world, target = Vec3(place.x, place.y, -distance) * world;
    camera.setEye(eye);
    camera.setTarget(target);
    camera.setDistance(length(eye - target));
}
