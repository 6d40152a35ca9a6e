// A uniform grid of buckets over a set of points, for rectangle queries.
#pragma once

#include "core/array.h"
#include "core/index_groups.h"
#include "core/vectors.h"

class BucketGrid2
{
public:
    void build(const Array<Vec2>& points, int columns, int rows);

    // The points in the rectangle, and some more from the cells it touches; outside the bounds those of the nearest
    // cells. -1 for a grid that was never built.
    int query(double xmin, double xmax, double ymin, double ymax, Array<int>& out) const;

private:
    int columnOf(double x) const;
    int rowOf(double y) const;

    int m_columns = 0;
    int m_rows = 0;
    Box2 m_bounds;
    double m_scaleX = 0; // cells per unit
    double m_scaleY = 0;
    IndexGroups m_cells;
};
