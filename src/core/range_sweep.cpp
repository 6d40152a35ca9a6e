#include "core/range_sweep.h"

#include <algorithm>

void Range1::extend(double x)
{
    min = std::min(min, x);
    max = std::max(max, x);
}

bool Range1::overlaps(const Range1& other) const
{
    return std::max(min, other.min) <= std::min(max, other.max);
}

RangeSweep::RangeSweep(const Array<Range1>& ranges) : m_ranges(ranges)
{
    for (int i = 0; i < ranges.count(); i++)
        if (ranges[i].min <= ranges[i].max)
            m_order.append(i);
    std::stable_sort(m_order.begin(), m_order.end(), [&](int a, int b) { return ranges[a].min < ranges[b].min; });
}

bool RangeSweep::nextPair(int* first, int* second)
{
    for (; m_next < m_order.count(); m_next++) {
        const int current = m_order[m_next];
        while (m_scan < m_active.count()) {
            const int candidate = m_active[m_scan++];
            if (m_ranges[candidate].max < m_ranges[current].min)
                continue; // it ends before all that follow
            m_active[m_kept++] = candidate;
            *first = candidate;
            *second = current;
            return true;
        }
        m_active.setCount(m_kept);
        m_active.append(current);
        m_scan = m_kept = 0;
    }
    return false;
}
