#include "ui/color_swatch.h"

#include "platform/own.h"
#include "ui/device.h"

qvColorControl::qvColorControl(const qvRect& frame, qvWindow* parent, const char* title, int id, const qvColor& color)
    : qvControl(frame, parent, title, id), m_color(color)
{
    m_suppressReleaseNotify = true; // onMouseUp does it after the choice
    create();
}

void qvColorControl::setColor(const qvColor& color)
{
    m_color = color;
    redrawControl();
}

void qvColorControl::onPaint()
{
    qvPaintDevice screen(this);
    const qvRect area = clientRect();
    screen.fillRect(area, isDisabled() ? qvColor(15) : m_color);
    screen.frameRect(area, qvColor(isDisabled() ? 21 : 6));
}

bool qvColorControl::onMouseUp(qvEvent& event)
{
    const bool clicked = isPressedInside() && !isDisabled();
    const WindowWatch watch(*this);
    qvControl::onMouseUp(event);
    if (!clicked)
        return false;
    static COLORREF custom[16]; // the user's own colours
    COLORREF chosen = m_color.highBytes();
    const bool confirmed = plat::chooseColor(topLevel()->handle(), chosen, custom);
    if (!watch)
        return false;
    if (confirmed && chosen != m_color.highBytes()) // else it keeps its exact value
        setColor(qvColor::fromRef(chosen));
    notifyParent(Clicked);
    return false;
}

qvFill::qvFill(const qvRect& frame, qvWindow* parent, const qvColor& color, bool frameOnly)
    : qvControl(frame, parent, "", 0), m_color(color), m_frameOnly(frameOnly)
{
    create();
}

void qvFill::setColor(const qvColor& color)
{
    m_color = color;
    redrawControl();
}

void qvFill::onPaint()
{
    qvPaintDevice screen(this);
    if (!m_frameOnly)
        return screen.fillRect(clientRect(), m_color);
    qvOffscreenDevice image(this);
    paintBackground(image);
    image.frameRect(clientRect(), m_color);
    image.copyTo(screen);
}
