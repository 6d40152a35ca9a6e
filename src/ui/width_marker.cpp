#include "ui/width_marker.h"

#include "ui/device.h"

#include <algorithm>

qvWidthMarker::qvWidthMarker(const qvRect& frame, qvWindow* parent, int id, double minimum, double maximum,
                             double value)
    : qvControl(frame, parent, "", id), m_minimum(minimum), m_maximum(maximum), m_value(value)
{
    create();
}

void qvWidthMarker::setValue(double v)
{
    m_value = v;
    redrawControl();
}

void qvWidthMarker::setMinimum(double v)
{
    m_minimum = v;
    setValue(std::max(m_value, v));
}

void qvWidthMarker::setMaximum(double v)
{
    m_maximum = v;
    setValue(std::min(m_value, v));
}

// ---- Mouse

double qvWidthMarker::valueAt(int x) const
{
    return std::max(std::min<double>(x + m_offset, m_maximum), m_minimum);
}

bool qvWidthMarker::onMouseDown(qvEvent& event)
{
    if (isDisabled())
        return false;
    m_value = valueAt(event.point.x());
    qvControl::onMouseDown(event);
    notifyParent(1);
    return false;
}

bool qvWidthMarker::onMouseMove(qvEvent& event)
{
    const WindowWatch watch(*this);
    qvControl::onMouseMove(event);
    if (!watch || !isMouseDown() || isDisabled() || valueAt(event.point.x()) == m_value)
        return false;
    setValue(valueAt(event.point.x()));
    notifyParent(Clicked);
    return false;
}

bool qvWidthMarker::onMouseUp(qvEvent& event)
{
    m_suppressReleaseNotify = event.shift;
    return qvControl::onMouseUp(event);
}

// ---- Drawing

void qvWidthMarker::onPaint()
{
    qvPaintDevice screen(this);
    qvOffscreenDevice image(this);
    paintBackground(image);
    const int x = int(m_value) - m_offset;
    if (!isDisabled())
        image.drawPolygon({{x, 9}, {x - 8, 1}, {x + 8, 1}}, qvColor(isMouseDown() ? 15 : 2), qvColor(9));
    image.copyTo(screen);
}
