#include "ui/direction_knob.h"

#include "core/vectors.h"
#include "ui/device.h"
#include "ui/picture.h"

#include <algorithm>
#include <cmath>
#include <numbers>

static const qvPoint center(115, 30);
static const int radius = 30;
static const double degree = std::numbers::pi / 180;

static double angleOf(const qvPoint& p)
{
    return std::atan2(p.x() - center.x(), center.y() - p.y()) / degree;
}

// The shortest turn, from -180 to 180
static double turn(double from, double to)
{
    return wrapDegrees(to - from + 180) - 180;
}

qvDirectionKnob::qvDirectionKnob(const char* title, const qvRect& frame, qvWindow* parent, int id, double firstAngle,
                                 double secondAngle, bool hasSecondAngle, bool withEditFields)
    : qvValueControl(title, frame, parent, id), m_hasSecond(hasSecondAngle)
{
    m_values = {firstAngle, secondAngle};
    create();
    if (withEditFields)
        placeFields();
}

void qvDirectionKnob::placeFields()
{
    if (m_hasSecond)
        qvValueControl::placeFields({{10, 20, 40, 36}, {45, 20, 75, 36}});
    else
        qvValueControl::placeFields({{10, 20, 40, 36}});
}

void qvDirectionKnob::setFirstAngle(double degrees)
{
    m_values[0] = degrees;
    redrawControl();
}

void qvDirectionKnob::setSecondAngle(double degrees)
{
    m_values[1] = degrees;
    redrawControl();
}

void qvDirectionKnob::setHasSecondAngle(bool on)
{
    m_hasSecond = on;
    if (hasFields())
        placeFields();
    redrawControl();
}

// ---- Mouse

int qvDirectionKnob::partAt(const qvPoint& p)
{
    const double angle = angleOf(p), first = turn(firstAngle(), angle), second = turn(secondAngle(), angle);
    const double span = std::abs(firstAngle() - secondAngle());
    const double from = std::min(firstAngle(), secondAngle());
    Part part = First;
    if (std::abs(first) < 25)
        m_grab = first;
    else if (m_hasSecond && std::abs(second) < 25) {
        part = Second;
        m_grab = second;
    } else if (m_hasSecond && (span > 360 || wrapDegrees(angle - from) < wrapDegrees(span))) {
        part = Both;
        m_grab = first;
    } else { // the nearer pointer jumps there
        if (m_hasSecond && std::abs(second) < std::abs(first))
            part = Second;
        m_grab = 0;
        m_moved = true;
    }
    return part;
}

void qvDirectionKnob::drag(const qvEvent& event)
{
    double& pointer = m_values[m_part == Second];
    double angle = std::round(pointer + turn(pointer, angleOf(event.point) - m_grab));
    if (m_part == Both)
        m_values[1] = m_start[1] + angle - m_start[0];
    const double rightAngle = std::round(angle / 90) * 90;
    if (!event.shift && std::abs(angle - rightAngle) <= 4)
        angle = rightAngle;
    pointer = angle;
}

// ---- Drawing

// Arc and pointers are drawn four times as large and then made smaller: that gives smooth edges.
static const int enlarged = 4;

static qvPoint pointAt(double angle, double distance)
{
    const double x = radius + distance * std::sin(angle * degree), y = radius - distance * std::cos(angle * degree);
    return {int(std::lround(x * enlarged)), int(std::lround(y * enlarged))};
}

static void drawPointer(qvDevice& device, double angle, COLORREF color)
{
    device.drawPolygon({pointAt(angle, 21), pointAt(angle - 30, 10), pointAt(angle + 30, 10)}, qvColor::fromRef(color),
                       qvColor::fromRef(color));
}

void qvDirectionKnob::drawArc(qvDevice& device) const
{
    const int distance = 23;
    const qvPoint start = pointAt(firstAngle(), distance);
    qvPen pen(3 * enlarged, qvColor::fromRef(m_part == Both ? RGB(23, 50, 190) : RGB(45, 98, 232)));
    pen.select(device);
    device.moveTo(start.x(), start.y());
    AngleArc(device.dc(), radius * enlarged, radius * enlarged, DWORD(distance * enlarged), float(90 - firstAngle()),
             float(firstAngle() - secondAngle()));
}

void qvDirectionKnob::draw(qvDevice& device)
{
    const int top = hasFields() ? 0 : center.y() - 6;
    drawLabel(device, title(), {10, top, 85, top + 15});
    qvPicture(isDisabled() ? 28131 : 28130).draw(device, center.x() - 26, center.y() - 26);
    if (isDisabled())
        return;
    const int x = center.x() - radius, y = center.y() - radius, size = 2 * radius, large = size * enlarged;
    qvPicture picture(large, large, 24);
    qvDevice canvas(picture);
    StretchBlt(canvas.dc(), 0, 0, large, large, device.dc(), x, y, size, size, SRCCOPY);
    if (m_hasSecond) {
        drawArc(canvas);
        drawPointer(canvas, secondAngle(), RGB(205, 0, 0));
    }
    drawPointer(canvas, firstAngle(), RGB(45, 164, 0));
    StretchBlt(device.dc(), x, y, size, size, canvas.dc(), 0, 0, large, large, SRCCOPY);
}
