#include "ui/control.h"

#include <utility>

qvControl::qvControl(const qvRect& frame, qvWindow* parent, const char* title, int id) : qvWindow(frame, parent, title)
{
    setChildId(id);
}

void qvControl::notifyParent(intptr_t value, int type)
{
    if (!m_disabled && parent())
        parent()->sendCommand(childId(), value, type);
}

void qvControl::disable()
{
    m_disabled = true;
    redrawControl();
}

void qvControl::enable()
{
    m_disabled = false;
    redrawControl();
}

void qvControl::setHelpText(const char* text)
{
    m_helpText = text ? text : "";
    m_hoverTracking = text;
}

bool qvControl::containsPoint(const qvPoint& p) const
{
    return ChildWindowFromPointEx(handle(), p.toPOINT(), CWP_SKIPINVISIBLE | CWP_SKIPDISABLED) == handle();
}

// While the pointer is over the control it holds the mouse: so it hears when the pointer leaves.
void qvControl::onPointerEnter(const qvPoint&)
{
    if (m_highlightOnHover || m_mouseDown)
        redrawControl();
    captureMouse();
}

void qvControl::onPointerLeave(const qvPoint&)
{
    if (!m_mouseDown)
        releaseMouse();
    if (m_highlightOnHover || m_mouseDown)
        redrawControl();
}

bool qvControl::onMouseDown(qvEvent&)
{
    m_mouseDown = m_pointerInside = true;
    captureMouse();
    redrawControl();
    return false;
}

bool qvControl::onMouseUp(qvEvent&)
{
    const bool clicked = isPressedInside(); // the press may have been elsewhere
    m_mouseDown = m_pointerInside = false;
    releaseMouse();
    redrawControl();
    if (std::exchange(m_hovering, false)) // without the mouse it won't hear when the pointer leaves
        notifyParent(HoverChanged);
    if (clicked && !m_suppressReleaseNotify)
        notifyParent(Clicked);
    return false;
}

bool qvControl::onMouseMove(qvEvent& event)
{
    const bool inside = containsPoint(event.point);
    if (inside != m_pointerInside) {
        m_pointerInside = inside;
        if (inside)
            onPointerEnter(event.point);
        else
            onPointerLeave(event.point);
    }
    if (m_hoverTracking && inside != m_hovering) {
        m_hovering = inside;
        notifyParent(HoverChanged);
    }
    return false;
}

bool qvControl::onDoubleClick(qvEvent&)
{
    notifyParent(DoubleClicked);
    return false;
}
