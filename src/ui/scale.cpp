#include "ui/scale.h"

#include "core/segment.h"
#include "ui/device.h"

#include <algorithm>
#include <cmath>

// The box as its pictures show it, seen from above and from the right
static const int left = 2, top = 26, width = 40, depth = 20;
static const qvPoint corners[] = {{left, top + depth},
                                  {left + depth, top},
                                  {left + depth + width - 1, top},
                                  {left + depth + width - 1, top + width - 1},
                                  {left + width, top + depth + width},
                                  {left, top + depth + width},
                                  {left + width, top + depth}};

qvScale::qvScale(const char* title, const qvRect& frame, qvWindow* parent, int id, double x, double y, double z,
                 bool withEditFields)
    : qvAxisControl(title, frame, parent, id, x, y, z)
{
    if (withEditFields)
        placeFields({clientRect().right() - 33, (clientRect().bottom() - 20) / 2 - 8});
}

int qvScale::partAt(const qvPoint& p)
{
    static constexpr int edges[][3] = {{1, 2, X}, {0, 6, X}, {5, 4, X}, {0, 5, Y}, {6, 4, Y},
                                       {2, 3, Y}, {0, 1, Z}, {6, 2, Z}, {4, 3, Z}};
    const auto at = [](const qvPoint& q) { return Vec2{double(q.x()), double(q.y())}; };
    for (const auto& [from, to, part] : edges)
        if (double t; pointSegmentDistance(at(corners[from]), at(p), at(corners[to]), &t) <= 2)
            return part;
    return qvRect(left, top, corners[3].x(), corners[5].y()).contains(p) ? All : Outside;
}

void qvScale::drag(const qvEvent& event)
{
    const int right = event.point.x() - m_press.x(), up = m_press.y() - event.point.y();
    const double factor = std::max(1 + (std::abs(right) > std::abs(up) ? right : up) / 200., 0.);
    m_values = m_start;
    for (int i = 0; i < 3; i++)
        if (m_part == All || m_part == X + i)
            m_values[i] = m_start[m_part == All && event.control ? 0 : i] * factor;
}

void qvScale::draw(qvDevice& device)
{
    drawLabel(device, title(), {0, 0, clientRect().right(), top}, qvDevice::CenterX);
    drawLetters(device);
    drawPicture(device, 28120 + m_part, left - 6, top - 3);
}
