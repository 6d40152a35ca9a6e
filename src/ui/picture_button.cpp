#include "ui/picture_button.h"

#include "ui/device.h"
#include "ui/picture.h"

void paintPicture(qvWindow& window, int id, bool pale)
{
    qvPaintDevice screen(&window);
    qvOffscreenDevice image(&window);
    window.paintBackground(image);
    const qvPicture picture(id);
    if (picture.width() && pale)
        picture.drawPale(image, 0, 0, window.backgroundColor());
    else if (picture.width())
        picture.draw(image, 0, 0);
    else {
        const qvRect area = window.clientRect();
        qvPen pen(2);
        pen.select(image);
        image.moveTo(0, 0);
        image.lineTo(area.right(), area.bottom());
        image.moveTo(area.right(), 0);
        image.lineTo(0, area.bottom());
    }
    image.copyTo(screen);
}

// ---- Latching

qvPictureButton::qvPictureButton(const qvRect& frame, qvWindow* parent, int id, int dragKind)
    : qvDragCtl(frame, parent, "", id, dragKind)
{
    create();
}

void qvPictureButton::setPicture(Look look, int id)
{
    if (id == m_pictures[look])
        return;
    m_pictures[look] = id;
    setHighlightOnHover(m_pictures[Hover] || m_pictures[LatchedHover]);
    redrawControl();
}

void qvPictureButton::setLatched(bool on)
{
    m_latched = on;
    redrawControl();
}

void qvPictureButton::onPaint()
{
    Look look = Normal;
    if (isDisabled())
        look = Disabled;
    else if (m_latched)
        look = isPointerInside() && m_pictures[LatchedHover] ? LatchedHover : Latched;
    else if (isPointerInside())
        look = isMouseDown() && m_pictures[Pressed] ? Pressed : Hover;
    paintPicture(*this, m_pictures[look] ? m_pictures[look] : m_pictures[Normal], isDisabled() && !m_pictures[look]);
}

// ---- Three states

qvTriPictureButton::qvTriPictureButton(const qvRect& frame, qvWindow* parent, int id)
    : qvDragCtl(frame, parent, "", id, 0)
{
    m_suppressReleaseNotify = true;
    create();
}

void qvTriPictureButton::setState(int state)
{
    m_state = state;
    redrawControl();
}

void qvTriPictureButton::setPicture(int look, int id)
{
    if (id == m_pictures[look])
        return;
    m_pictures[look] = id;
    redrawControl();
}

bool qvTriPictureButton::onMouseDown(qvEvent& event)
{
    if (isDisabled())
        return true;
    qvDragCtl::onMouseDown(event);
    notifyParent(Clicked);
    return false;
}

void qvTriPictureButton::onPaint()
{
    const int look = isDisabled() ? 3 : m_state == 1 || m_state == 2 ? m_state : 0;
    paintPicture(*this, m_pictures[look] ? m_pictures[look] : m_pictures[0], isDisabled() && !m_pictures[look]);
}
