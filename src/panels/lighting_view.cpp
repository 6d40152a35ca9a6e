#include "panels/lighting_view.h"

#include "core/temporarily.h"
#include "document/camera_manager.h"
#include "document/scene_manager.h"
#include "render/scene_renderer.h"
#include "scene/light.h"
#include "scene/scene.h"
#include "ui/edit_field.h"
#include "views/view_ground.h"

VolmoLightingViewer::VolmoLightingViewer(const qvRect& frame, qvWindow* parent, int id) : qvGLWindow(frame, parent)
{
    setChildId(id);
}

static CameraX* lightingCamera()
{
    return currentScene() ? currentScene()->findCamera("lighting_cam") : nullptr;
}

void VolmoLightingViewer::setup()
{
    const qvRect area = clientRect();
    m_orbit.init(lightingCamera(), {0, area.width() - 1, area.height() - 1, 0});
    align();
}

void VolmoLightingViewer::align()
{
    m_orbit.alignToCamera(currentCamera());
}

void VolmoLightingViewer::onPaint()
{
    static bool isPainting = false;
    const int width = clientRect().width(), height = clientRect().height();
    if (isPainting || width < 1 || height < 1 || paintGroundOnly(*this))
        return;
    const Temporarily guard(isPainting, true);
    if (CameraX* camera = lightingCamera())
        camera->setAspect(double(width) / height); // undo and files bring other ones
    align();
    VolmoSceneRenderer& renderer = sceneRenderer();
    RenderContext context;
    renderer.prepareLightingPreview(context, currentScene(), width, height);
    renderer.drawLightingPreview(*this, currentScene(), context, lightingCamera(), m_orbit.light());
}

// ---- Turning the light

bool VolmoLightingViewer::onMouseDown(qvEvent& event)
{
    if (!endTyping())
        return false;
    if (!m_orbit.canTurn())
        return false;
    m_dragging = true;
    m_orbit.begin(event.point.x(), event.point.y());
    captureMouse();
    return false;
}

bool VolmoLightingViewer::onMouseMove(qvEvent& event)
{
    if (!m_dragging)
        return false;
    m_orbit.drag(event.point.x(), event.point.y());
    refresh();
    if (!event.shift)
        parent()->sendCommand(childId(), LightTurns);
    return false;
}

bool VolmoLightingViewer::onMouseUp(qvEvent&)
{
    if (!std::exchange(m_dragging, false))
        return false;
    releaseMouse();
    refresh();
    parent()->sendCommand(childId(), LightTurned);
    return false;
}
