#include "views/viewer.h"

#include "core/temporarily.h"
#include "document/app.h"
#include "document/camera_manager.h"
#include "document/object_manager.h"
#include "document/panel_calls.h"
#include "render/scene_renderer.h"
#include "scene/scene.h"
#include "ui/device.h"
#include "ui/edit_field.h"
#include "ui/picture.h"
#include "views/selection_tools.h"
#include "views/swatch_kinds.h"
#include "views/toolbar.h"
#include "views/view_ground.h"

#include <cstdlib>

static constexpr int deadZone = 5; // pixels

VolmoViewer::VolmoViewer(const qvRect& frame, qvWindow* parent, VolmoToolbar& toolbar, const CameraX* camera)
    : qvGLWindow(frame, parent), m_toolbar(toolbar), m_cameraName(camera ? camera->name() : "")
{
}

CameraX* VolmoViewer::camera() const
{
    if (!currentScene())
        return nullptr;
    CameraX* camera = currentScene()->findCamera(m_cameraName.c_str());
    return camera ? camera : currentScene()->cameraAt(0);
}

void VolmoViewer::onPaint()
{
    static bool isPainting = false;
    if (isPainting || paintGroundOnly(*this))
        return;
    const Temporarily guard(isPainting, true);
    const int width = clientRect().width(), height = clientRect().height();
    if (width < 1 || height < 1)
        return;
    camera()->setAspect(double(width) / height); // undo and files bring other ones
    RenderContext context = sceneRenderer().current;
    context.camera = camera()->ref();
    VolmoSceneRenderer& renderer = sceneRenderer();
    renderer.prepareDraftPreview(context, currentScene(), width, height);
    renderer.drawPreview(*this, currentScene(), context);
}

void VolmoViewer::showPicture(const qvPicture& picture)
{
    if (isHidden())
        return;
    const qvRect area = clientRect();
    qvDevice device(this);
    device.fillRect(area, viewGround());
    picture.draw(device, (area.width() - picture.width()) / 2, (area.height() - picture.height()) / 2);
}

// ---- Tools

static SelectionKeys keysOf(const qvEvent& event, bool isBorrowed)
{
    return {.shift = event.shift, .control = event.control && !isBorrowed, .alt = event.alt && !isBorrowed};
}

void VolmoViewer::borrowTool(const qvEvent& event)
{
    m_borrowed = GetKeyState(VK_SPACE) < 0;
    if (!m_borrowed)
        return;
    endSpaceTap();
    if (event.alt)
        m_toolbar.borrowCameraTool(event.control ? RollTool : TumbleTool);
    else
        m_toolbar.borrowCameraTool(event.control ? DollyTool : TrackTool);
}

void VolmoViewer::showBand(const qvPoint* from, const qvPoint* to)
{
    RenderContext& c = sceneRenderer().current;
    c.bandX0 = from ? from->x() : -1;
    c.bandY0 = from ? from->y() : -1;
    c.bandX1 = to ? to->x() : -1;
    c.bandY1 = to ? to->y() : -1;
}

bool VolmoViewer::onMouseDown(qvEvent& event)
{
    if (!endTyping())
        return false;
    borrowTool(event);
    m_pressed = true;
    m_moved = false;
    m_isClick = true;
    m_pressPoint = event.point;
    const SelectionKeys keys = keysOf(event, m_borrowed);
    m_toolbar.manipulator().begin(event.point.x(), event.point.y(), keys.shift, keys.control, keys.alt);
    captureMouse();
    return false;
}

bool VolmoViewer::onMouseMove(qvEvent& event)
{
    if (!m_pressed)
        return false;
    const qvPoint& p = event.point;
    const int wayX = std::abs(p.x() - m_pressPoint.x()), wayY = std::abs(p.y() - m_pressPoint.y());
    m_moved |= wayX > deadZone && wayY > deadZone;
    m_isClick &= wayX <= deadZone && wayY <= deadZone;
    const SelectionKeys keys = keysOf(event, m_borrowed);
    ViewManipulator& tools = m_toolbar.manipulator();
    if (tools.drag(p.x(), p.y(), keys.shift, keys.control, keys.alt))
        showBand(&m_pressPoint, &p);
    refresh();
    if (tools.target() != ViewManipulator::Members)
        alignLightView();
    return false;
}

// Without a press it belongs to a double click.
bool VolmoViewer::onMouseUp(qvEvent& event)
{
    if (!m_pressed)
        return false;
    m_pressed = false;
    releaseMouse();
    showBand(nullptr, nullptr);
    const SelectionKeys keys = keysOf(event, m_borrowed);
    if (m_borrowed)
        m_toolbar.giveBackTool();
    const bool maySelect = !m_moved || m_toolbar.tool() == PickTool;
    const bool turnsLight = m_toolbar.manipulator().target() == ViewManipulator::LightTarget;

    const WindowWatch watch(*this);
    m_toolbar.manipulator().end(keys.alt, keys.control); // may ask the user
    if (!watch)
        return false;
    if (maySelect)
        getApp()->objectManager->selectionChanged();
    getApp()->cameraManager->storeCurrentView();
    refresh();
    if (turnsLight)
        reloadLight();
    else
        alignLightView();
    return false;
}

TextBlock* VolmoViewer::doubleClickedText(const qvPoint& p) const
{
    const bool changesView = m_toolbar.manipulator().mode() == ViewManipulator::Zoom || GetKeyState(VK_SPACE) < 0;
    if (!m_isClick || changesView || !camera())
        return nullptr;
    return textAtPixel(*camera(), clientRect().width(), clientRect().height(), p.x(), p.y());
}

bool VolmoViewer::onDoubleClick(qvEvent& event)
{
    TextBlock* const text = doubleClickedText(event.point);
    if (!text)
        return onMouseDown(event); // a quick second press
    getApp()->objectManager->editText(text);
    return false;
}

// ---- Swatches

void VolmoViewer::showDropMark(const qvPoint* place, int dragKind)
{
    RenderContext& c = sceneRenderer().current;
    const qvPoint size = dropMarkSize(dragKind);
    c.dropX = place ? place->x() : -1;
    c.dropY = place ? place->y() : -1;
    c.dropWidth = size.x();
    c.dropHeight = size.y();
    refresh();
}

bool VolmoViewer::dragEnter(qvDragCtl& source, const qvEvent& event)
{
    if (!dropMarkSize(source.dragKind()).x() || !source.dragPayload())
        return false;
    showDropMark(&event.point, source.dragKind());
    return true;
}

void VolmoViewer::dragOver(qvDragCtl& source, const qvEvent& event, bool&)
{
    showDropMark(&event.point, source.dragKind());
}

void VolmoViewer::dragLeave(qvDragCtl&, const qvEvent&)
{
    showDropMark(nullptr, 0);
}

void VolmoViewer::drop(qvDragCtl& source, const qvEvent& event)
{
    showDropMark(nullptr, 0);
    const WindowWatch watch(*this);
    if (auto* preset = static_cast<VolmoStyle*>(source.dragPayload()))
        dropOnView(SwatchDrag(source.dragKind()), *preset, clientRect(), source.mapPointTo(event.point, *this),
                   event.alt);
    if (watch)
        refresh();
}
