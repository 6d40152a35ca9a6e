#include "ui/geometry.h"

#include <algorithm>

// Widths and heights are set the same way.
static void setExtent(int& low, int& high, int size, qvRect::Anchor anchor)
{
    if (anchor == qvRect::Far)
        low = high - size;
    else if (anchor == qvRect::Middle)
        low += (high - low) / 2 - size / 2;
    high = low + size;
}

void qvRect::setWidth(int w, Anchor anchor)
{
    setExtent(m_left, m_right, w, anchor);
}

void qvRect::setHeight(int h, Anchor anchor)
{
    setExtent(m_top, m_bottom, h, anchor);
}

void qvRect::unite(const qvRect& other)
{
    set(std::min(m_left, other.m_left), std::min(m_top, other.m_top), std::max(m_right, other.m_right),
        std::max(m_bottom, other.m_bottom));
}

void qvRect::intersect(const qvRect& other)
{
    set(std::max(m_left, other.m_left), std::max(m_top, other.m_top), std::min(m_right, other.m_right),
        std::min(m_bottom, other.m_bottom));
    if (width() <= 0 || height() <= 0)
        *this = qvRect();
}

bool qvRect::intersectsLine(const qvPoint& from, const qvPoint& to) const
{
    const double left = std::max(std::min(from.x(), to.x()), m_left);
    const double right = std::min(std::max(from.x(), to.x()), m_right);
    if (right < left)
        return false;
    double y1 = from.y(), y2 = to.y(); // where the line enters and leaves the rectangle's columns
    if (from.x() != to.x()) {
        const double slope = (y2 - y1) / (to.x() - from.x());
        y2 = y1 + (right - from.x()) * slope;
        y1 += (left - from.x()) * slope;
    }
    return std::max(std::min(y1, y2), double(m_top)) <= std::min(std::max(y1, y2), double(m_bottom));
}
