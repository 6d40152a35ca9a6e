#include "core/box_sweep.h"

#include <algorithm>
#include <cmath>

Rows::Rows(const Range1& heights, int items) : m_low(heights.min), m_last(int(std::sqrt(items)))
{
    if (heights.max > heights.min)
        m_perUnit = count() / (heights.max - heights.min);
}

int Rows::at(double height) const
{
    const double row = (height - m_low) * m_perUnit;
    return row > 0 ? int(std::min(row, double(m_last))) : 0;
}

BoxSweep::BoxSweep(const Array<Box2>& boxes) : m_boxes(boxes)
{
    Range1 heights;
    for (int i = 0; i < boxes.count(); i++)
        if (boxes[i].xmin <= boxes[i].xmax && boxes[i].ymin <= boxes[i].ymax) {
            m_order.append(i);
            heights.extend(boxes[i].ymin);
            heights.extend(boxes[i].ymax);
        }
    std::stable_sort(m_order.begin(), m_order.end(), [&](int a, int b) { return boxes[a].xmin < boxes[b].xmin; });
    m_rows = Rows(heights, m_order.count());
    m_waiting.setCount(m_rows.count());
}

bool BoxSweep::nextPair(int* first, int* second)
{
    while (m_nextPartner == m_partners.count()) {
        if (++m_current >= m_order.count())
            return false;
        findPartners(m_boxes[m_order[m_current]]);
    }
    *first = m_order[m_partners[m_nextPartner++]];
    *second = m_order[m_current];
    return true;
}

void BoxSweep::findPartners(const Box2& box)
{
    m_partners.setCount(0);
    m_nextPartner = 0;
    const int firstRow = m_rows.at(box.ymin), lastRow = m_rows.at(box.ymax);
    for (int row = firstRow; row <= lastRow; row++) {
        Array<int>& waiting = m_waiting[row];
        int kept = 0;
        for (int place : waiting) {
            const Box2& other = m_boxes[m_order[place]];
            if (other.xmax < box.xmin)
                continue; // it ends before all that follow
            waiting[kept++] = place;
            const bool isFirstSharedRow = row == std::max(firstRow, m_rows.at(other.ymin));
            if (other.ymin <= box.ymax && box.ymin <= other.ymax && isFirstSharedRow)
                m_partners.append(place);
        }
        waiting.setCount(kept);
        waiting.append(m_current);
    }
    std::sort(m_partners.begin(), m_partners.end());
}
