#include "ui/rotation.h"

#include <cmath>

static const int radius = 30;

qvRotation::qvRotation(const char* title, const qvRect& frame, qvWindow* parent, int id, double x, double y, double z,
                       int labelWidth, bool withEditFields)
    : qvAxisControl(title, frame, parent, id, x, y, z), m_labelWidth(labelWidth)
{
    if (withEditFields)
        placeFields({center().x() - 15, center().y() + radius + 9});
}

int qvRotation::partAt(const qvPoint& p)
{
    const double dx = p.x() - center().x(), dy = p.y() - center().y(), flat = 2.2222;
    const double distance = std::hypot(dx, dy);
    const auto isOnRing = [](double distance) { return std::abs(distance - radius) <= 0.25 * radius; };
    if (distance > 1.1 * radius)
        return Outside;
    if (isOnRing(distance))
        return Z;
    if (isOnRing(std::hypot(dx, dy * flat)))
        return Y;
    return isOnRing(std::hypot(dx * flat, dy)) ? X : All;
}

void qvRotation::drag(const qvEvent& event)
{
    const int dx = event.point.x() - m_press.x(), dy = event.point.y() - m_press.y();
    m_values = m_start;
    if (m_part == Z)
        m_values[2] -= dx;
    else if (m_part == All && event.control)
        m_values[2] += dx;
    else {
        if (m_part != Y)
            m_values[0] += dy;
        if (m_part != X)
            m_values[1] += dx;
    }
}

void qvRotation::draw(qvDevice& device)
{
    drawLabel(device, title(), {0, 0, m_labelWidth, clientRect().bottom()});
    drawLetters(device);
    drawPicture(device, 28110 + m_part, m_labelWidth, 0);
}
