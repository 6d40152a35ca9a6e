#include "ui/scroll_bar.h"

#include "ui/device.h"

#include <algorithm>
#include <cmath>

static const int arrowLength = 16, shortestThumb = 16;
static const DWORD repeatMs = 250;
static DWORD lastRepeat; // of all bars: only one is held at a time

qvScrollbar::qvScrollbar(const qvRect& frame, qvWindow* parent, int id, bool vertical, int minimum, int maximum,
                         int position)
    : qvControl(frame, parent, "", id), m_vertical(vertical)
{
    setRangeAndPosition(minimum, maximum, position);
    create();
}

void qvScrollbar::setRangeAndPosition(int minimum, int maximum, int position)
{
    m_minimum = minimum;
    m_maximum = maximum;
    m_position = std::max(std::min(position, maximum), minimum);
}

bool qvScrollbar::follow(const qvEvent& told)
{
    switch (told.type) {
    case qvEvent::LineDown:
    case qvEvent::LineUp:
        scrollSteps(told.type == qvEvent::LineDown ? 1 : -1);
        return true;
    case qvEvent::PageDown:
    case qvEvent::PageUp:
        scrollPages(told.type == qvEvent::PageDown ? 1 : -1);
        return true;
    case qvEvent::ThumbPosition:
        setPosition(int(told.value));
        return true;
    default:
        return false;
    }
}

// ---- Places along the bar

qvScrollbar::Geometry qvScrollbar::geometry() const
{
    const int length = placeOf({clientRect().right(), clientRect().bottom()}), track = length - 2 * arrowLength;
    Geometry g{length, 0, 0, 0, track < 0};
    if (m_maximum <= m_minimum || track < 0)
        return g;
    const double range = double(m_maximum) - m_minimum;
    g.scale = track / (range + 1);
    int thumb = int(g.scale);
    if (thumb < shortestThumb) {
        thumb = std::min(shortestThumb, track);
        g.scale = (track - thumb) / range;
    }
    g.thumbStart = arrowLength + std::min(int((double(m_position) - m_minimum) * g.scale), track - thumb);
    g.thumbEnd = g.thumbStart + thumb;
    return g;
}

qvScrollbar::Zone qvScrollbar::zoneAt(int place) const
{
    const Geometry g = geometry();
    if (m_maximum <= m_minimum)
        return None;
    if (g.isTooShort)
        return place < g.length / 2 ? ArrowBefore : ArrowAfter;
    if (place <= arrowLength)
        return ArrowBefore;
    if (place >= g.length - arrowLength)
        return ArrowAfter;
    return place < g.thumbStart ? TrackBefore : place > g.thumbEnd ? TrackAfter : Thumb;
}

// ---- Mouse

void qvScrollbar::report()
{
    static constexpr int types[] = {
        0, qvEvent::PageUp, qvEvent::PageDown, qvEvent::ThumbPosition, qvEvent::LineUp, qvEvent::LineDown};
    redrawControl();
    notifyParent(m_position, types[m_held]);
}

bool qvScrollbar::onMouseDown(qvEvent& event)
{
    lastRepeat = GetTickCount();
    m_pressPlace = placeOf(event.point);
    m_pressPosition = m_position;
    m_held = zoneAt(m_pressPlace);
    qvControl::onMouseDown(event);
    if (m_held != None && m_held != Thumb)
        report();
    return false;
}

bool qvScrollbar::onMouseMove(qvEvent& event)
{
    if (m_held == None)
        return false;
    qvControl::onMouseMove(event);
    const double scale = geometry().scale;
    if (m_held != Thumb || scale <= 0)
        return false;
    const int old = m_position;
    setPosition(int(std::floor(m_pressPosition + (placeOf(event.point) - m_pressPlace) / scale + 0.5)));
    if (m_position != old)
        report();
    return false;
}

bool qvScrollbar::onMouseUp(qvEvent& event)
{
    m_held = None;
    return qvControl::onMouseUp(event);
}

void qvScrollbar::onIdle()
{
    if (m_held == None || m_held == Thumb || GetTickCount() - lastRepeat <= repeatMs)
        return;
    lastRepeat = GetTickCount();
    const int step = m_held == TrackBefore || m_held == TrackAfter ? m_pageStep : m_arrowStep;
    scrollBy(m_held == TrackBefore || m_held == ArrowBefore ? -step : step);
    report();
}

// ---- Drawing

qvRect qvScrollbar::part(int from, int to) const
{
    const qvRect area = clientRect();
    return m_vertical ? qvRect(0, from, area.right(), to) : qvRect(from, 0, to, area.bottom());
}

static void drawFace(qvDevice& device, const qvRect& r, bool pressed)
{
    device.fillRect(r, qvColor(pressed ? 23 : 15));
    const int right = r.right() - 1, bottom = r.bottom() - 1;
    device.drawLines({{right, r.top()}, {r.left(), r.top()}, {r.left(), r.bottom()}}, qvColor(16));
    device.drawLines({{right, r.top()}, {right, bottom}, {r.left(), bottom}}, qvColor(17));
}

void qvScrollbar::drawArrow(qvDevice& device, const qvRect& area, bool before) const
{
    drawFace(device, area, m_held == (before ? ArrowBefore : ArrowAfter));
    const int size = std::min(5, ((m_vertical ? area.height() : area.width()) - 4) / 2);
    // A row of pixels at each distance from the tip
    for (int i = 0; i < size; i++) {
        const int along = (before ? i : size - 1 - i) - size / 2;
        const int x = area.centerX(), y = area.centerY();
        device.fillRect(m_vertical ? qvRect(x - i - 1, y + along, x + i + 1, y + along + 1)
                                   : qvRect(x + along, y - i - 1, x + along + 1, y + i + 1),
                        qvColor(19));
    }
}

void qvScrollbar::drawThumb(qvDevice& device, const qvRect& area) const
{
    drawFace(device, area, false);
    if ((m_vertical ? area.height() : area.width()) < shortestThumb)
        return;
    for (int line : {-4, -1, 2}) // a light one and a dark one beside it
        for (int dark : {0, 1}) {
            const int x = area.centerX() + line + dark, y = area.centerY() + line + dark;
            const int from = 3 + dark, to = 4 - dark;
            if (m_vertical)
                device.drawLines({{area.left() + from, y}, {area.right() - to, y}}, qvColor(16 + dark));
            else
                device.drawLines({{x, area.top() + from}, {x, area.bottom() - to}}, qvColor(16 + dark));
        }
}

void qvScrollbar::onPaint()
{
    qvPaintDevice screen(this);
    qvOffscreenDevice image(this);
    const Geometry g = geometry();
    image.fillRect(clientRect(), qvColor(24));
    if (m_maximum > m_minimum) {
        const int arrow = g.isTooShort ? g.length / 2 : arrowLength;
        drawArrow(image, part(0, arrow), true);
        drawArrow(image, part(g.isTooShort ? arrow : g.length - arrow, g.length), false);
        if (!g.isTooShort)
            drawThumb(image, part(g.thumbStart, g.thumbEnd));
    }
    image.copyTo(screen);
}
