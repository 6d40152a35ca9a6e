// Finds all pairs of overlapping intervals in one sorted pass, so that edges are only tested against edges beside them.
#pragma once

#include "core/array.h"
#include "core/vectors.h"

// A closed interval. Above its max, min makes it empty: it then overlaps nothing.
struct Range1 {
    double min = 1e20;
    double max = -1e20;

    void extend(double x);
    bool contains(double x) const { return min <= x && x <= max; }
    bool overlaps(const Range1& other) const;
};

class RangeSweep
{
public:
    explicit RangeSweep(const Array<Range1>& ranges); // not owned: they must outlive the sweep

    // Each pair comes once, the range that begins earlier first. False when none is left.
    bool nextPair(int* first, int* second);

private:
    const Array<Range1>& m_ranges;
    Array<int> m_order;  // ranges by their min
    Array<int> m_active; // those that may still overlap later ones
    int m_next = 0;      // place in m_order of the range being paired
    int m_scan = 0;      // place in m_active of its next partner
    int m_kept = 0;      // active ranges before m_scan that haven't ended
};
