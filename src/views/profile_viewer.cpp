#include "views/profile_viewer.h"

#include "core/temporarily.h"
#include "document/app.h"
#include "document/object_manager.h"
#include "document/panel_calls.h"
#include "document/scene_manager.h"
#include "modeling/extrusion_style.h"
#include "render/scene_renderer.h"
#include "scene/scene.h"
#include "ui/edit_field.h"
#include "views/profile_toolbar.h"
#include "views/swatch_control.h"
#include "views/view_ground.h"

#include <algorithm>
#include <utility>

static constexpr int dockCount = 6, firstDockBadge = 10807;

VolmoProfileViewer::VolmoProfileViewer(const qvRect& frame, qvWindow* parent, VolmoProfileToolbar& toolbar)
    : qvGLWindow(frame, parent), m_toolbar(toolbar)
{
}

CameraX* VolmoProfileViewer::camera()
{
    return currentScene() ? currentScene()->findCamera("profile_cam") : nullptr;
}

void VolmoProfileViewer::onPaint()
{
    static bool isPainting = false;
    const int width = clientRect().width(), height = clientRect().height();
    if (isPainting || width < 1 || height < 1 || paintGroundOnly(*this))
        return;
    const Temporarily guard(isPainting, true);
    if (camera())
        camera()->setAspect(double(width) / height); // undo and files bring other ones
    VolmoSceneRenderer& renderer = sceneRenderer();
    RenderContext context;
    renderer.prepareProfileView(context, currentScene(), width, height);
    renderer.drawProfileView(*this, currentScene(), context, camera(), m_toolbar.editor());
}

// ---- Tools

void VolmoProfileViewer::shareEdit()
{
    const ProfileCurveEditor::Change change = m_toolbar.editor().change();
    if (change.kind)
        getApp()->objectManager->applyProfileEdit(change.contour, change.kind, false, change.marker);
}

void VolmoProfileViewer::finishEdit()
{
    m_toolbar.editor().mouseUp();
    shareEdit();
    updatePanel(PreviewPanel, 1);
    refreshSwatchesOfSelection();
}

bool VolmoProfileViewer::onMouseDown(qvEvent& event)
{
    if (!endTyping())
        return false;
    m_borrowed = GetKeyState(VK_SPACE) < 0;
    if (m_borrowed) {
        endSpaceTap();
        m_toolbar.borrowTool(event.control ? VolmoProfileToolbar::DollyTool : VolmoProfileToolbar::HandTool);
    }
    m_pressed = true;
    const qvPoint& p = event.point;
    if (m_toolbar.movesView())
        m_toolbar.manipulator().begin(p.x(), p.y(), event.shift, event.control && !m_borrowed,
                                      event.alt && !m_borrowed);
    else
        m_toolbar.editor().mouseDown(p.x(), p.y());
    refresh();
    captureMouse();
    return false;
}

bool VolmoProfileViewer::onMouseMove(qvEvent& event)
{
    if (!m_pressed)
        return false;
    const qvPoint& p = event.point;
    if (m_toolbar.movesView()) {
        m_toolbar.manipulator().drag(p.x(), p.y(), event.shift, event.control && !m_borrowed, event.alt && !m_borrowed);
    } else {
        m_toolbar.editor().mouseDrag(p.x(), p.y());
        shareEdit();
        if (m_toolbar.editor().change().kind)
            updatePanel(PreviewPanel, 1);
    }
    refresh();
    return false;
}

bool VolmoProfileViewer::onMouseUp(qvEvent&)
{
    if (!m_pressed)
        return false;
    m_pressed = false;
    releaseMouse();
    if (m_toolbar.movesView())
        m_toolbar.manipulator().end(false, false);
    else
        finishEdit();
    if (m_borrowed)
        m_toolbar.giveBackTool();
    refresh();
    return false;
}

// ---- Materials

// What shows the plain material of an empty dock would take on whatever comes there.
static bool isFree(int dock)
{
    Array<ObjectXStyle*> styles;
    getApp()->objectManager->selectedStyles(styles);
    return !paletteStyle(dock) &&
           std::ranges::none_of(styles, [=](ObjectXStyle* style) { return style->showsSlot(dock); });
}

// One that no dock of the palette holds is shown in the first free one.
int VolmoProfileViewer::dockOf(qvDragCtl& source)
{
    if (source.dragKind() == DockBadgeDrag)
        return source.childId() - firstDockBadge;
    auto* preset = static_cast<VolmoStyle*>(source.dragPayload());
    if (source.dragKind() != MaterialDrag || !preset || !panelOpen(PalettePanel))
        return -1;
    for (int dock = 0; dock < dockCount; dock++)
        if (paletteStyle(dock) == preset)
            return dock;
    for (int dock = 0; dock < dockCount; dock++)
        if (isFree(dock)) {
            showPaletteStyle(dock, preset);
            return m_lentDock = dock;
        }
    return -1;
}

bool VolmoProfileViewer::dragEnter(qvDragCtl& source, const qvEvent& event)
{
    m_lentDock = -1;
    const int dock = memberAs<ObjectXStyle>(m_toolbar.editor().style) ? dockOf(source) : -1;
    if (dock < 0 || dock >= dockCount)
        return false;
    m_toolbar.borrowTool(VolmoProfileToolbar::MaterialTool);
    m_toolbar.editor().setDropMaterial(dock);
    m_toolbar.editor().mouseDown(event.point.x(), event.point.y());
    refresh();
    return true;
}

void VolmoProfileViewer::dragOver(qvDragCtl&, const qvEvent& event, bool& showOutline)
{
    showOutline = false; // the view shows the material itself
    m_toolbar.editor().mouseDrag(event.point.x(), event.point.y());
    refresh();
}

void VolmoProfileViewer::dragLeave(qvDragCtl&, const qvEvent&)
{
    if (m_lentDock >= 0)
        showPaletteStyle(m_lentDock, nullptr);
    m_lentDock = -1;
    m_toolbar.editor().setFlag(ProfileEditorState::MaterialDrag, false);
    m_toolbar.giveBackTool();
    refresh();
}

void VolmoProfileViewer::drop(qvDragCtl& source, const qvEvent& event)
{
    if (m_toolbar.editor().markerKind == ProfileEditorState::NoMarker) // beside the numbers
        return dragLeave(source, event);
    if (const int dock = std::exchange(m_lentDock, -1); dock >= 0) {
        const WindowWatch watch(*this);
        auto* preset = static_cast<VolmoStyle*>(source.dragPayload());
        setPaletteStyle(dock, preset); // may ask the user
        if (!watch)
            return;
        if (paletteStyle(dock) != preset) // the user has refused
            return dragLeave(source, event);
        m_toolbar.editor().joinLastStep();
    }
    finishEdit();
    m_toolbar.setTool(VolmoProfileToolbar::BandTool);
    refresh();
}
