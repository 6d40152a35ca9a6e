#include "ui/drag_source.h"

#include "ui/device.h"

#include <utility>

void* currentDragPayload;

qvDragCtl::qvDragCtl(const qvRect& frame, qvWindow* parent, const char* title, int id, int dragKind)
    : qvControl(frame, parent, title, id), m_dragKind(dragKind)
{
}

bool qvDragCtl::onMouseDown(qvEvent& event)
{
    m_altAtPress = event.alt;
    currentDragPayload = dragPayload();
    m_pressPoint = event.point;
    m_dragging = false;
    return qvControl::onMouseDown(event);
}

bool qvDragCtl::onMouseMove(qvEvent& event)
{
    if (!isMouseDown() || !isDraggable() || (!m_dragging && event.point == m_pressPoint))
        return qvControl::onMouseMove(event);
    m_dragging = true;
    dragTo(event);
    return false;
}

void qvDragCtl::dragTo(const qvEvent& event)
{
    const WindowWatch watch(*this);
    const auto tell = [&](HWND handle, auto handler) {
        if (qvWindow* window = qvWindow::of(handle)) {
            qvEvent there = event;
            there.point = mapPointTo(event.point, *window);
            handler(*window, there);
        }
        return bool(watch);
    };
    showOutline(false);
    const qvPoint p = mapPointTo(event.point, *topLevel());
    qvWindow* under = topLevel()->childAt(p.x(), p.y());
    const HWND target = (under ? under : topLevel())->handle();
    if (target != m_target) {
        const HWND left = std::exchange(m_target, target);
        if (std::exchange(m_accepted, false))
            if (!tell(left, [&](qvWindow& w, const qvEvent& e) { w.dragLeave(*this, e); }))
                return;
        bool accepted = false;
        if (target != handle() &&
            !tell(target, [&](qvWindow& w, const qvEvent& e) { accepted = w.dragEnter(*this, e); }))
            return;
        m_accepted = accepted;
    }
    bool outline = true;
    if (m_accepted && !tell(target, [&](qvWindow& w, const qvEvent& e) { w.dragOver(*this, e, outline); }))
        return;
    m_outlinePoint = event.point;
    showOutline(outline);
}

// It inverts what it covers, so a second time takes it away.
void qvDragCtl::showOutline(bool on)
{
    if (on == m_outlineShown)
        return;
    m_outlineShown = on;
    const HWND top = topLevel()->handle();
    const qvPoint middle = mapPointTo(m_outlinePoint, *topLevel());
    qvRect outline = clientRect();
    outline.centerOn(middle.x(), middle.y());
    const HDC context = GetDCEx(top, nullptr, 0); // over the children, too
    qvDevice(context).drawFocusRect(outline);
    ReleaseDC(top, context);
}

bool qvDragCtl::onMouseUp(qvEvent& event)
{
    if (!isMouseDown())
        return false;
    showOutline(false);
    const HWND target = std::exchange(m_accepted, false) ? m_target : nullptr;
    m_target = nullptr;
    if (std::exchange(m_dragging, false))
        m_pointerInside = !target && containsPoint(event.point);
    const WindowWatch watch(*this);
    qvControl::onMouseUp(event); // a click, if the pointer is inside
    qvWindow* window = qvWindow::of(target);
    if (watch && window)
        window->drop(*this, event);
    currentDragPayload = nullptr;
    return false;
}
