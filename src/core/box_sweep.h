// Finds all pairs of overlapping boxes. A RangeSweep along x in which the boxes wait in rows, so that each meets only
// those that share a row with it, not all that lie above and below.
#pragma once

#include "core/range_sweep.h"

// Equal rows over a range of heights. More items get lower rows, so that few share one.
class Rows
{
public:
    Rows() = default;
    Rows(const Range1& heights, int items);

    int count() const { return m_last + 1; }
    int at(double height) const; // the nearest row, for all heights

private:
    double m_low = 0;
    double m_perUnit = 0;
    int m_last = 0;
};

class BoxSweep
{
public:
    explicit BoxSweep(const Array<Box2>& boxes); // not owned: they must outlive the sweep

    // Each pair comes once, the box that begins earlier first, in the order of RangeSweep. False when none is left.
    bool nextPair(int* first, int* second);

private:
    void findPartners(const Box2& box);

    const Array<Box2>& m_boxes;
    Array<int> m_order; // boxes by their xmin; the other lists hold places in it
    Rows m_rows;
    Array<Array<int>> m_waiting; // per row: those that may still overlap later ones
    Array<int> m_partners;       // of the current box
    int m_current = -1;
    int m_nextPartner = 0;
};
