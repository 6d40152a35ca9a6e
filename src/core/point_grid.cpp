#include "core/point_grid.h"

#include <algorithm>

namespace
{

int cellOf(double distance, double scale, int cells)
{
    const double cell = distance * scale;
    return cell > 0 ? int(std::min(cell, cells - 1.0)) : 0;
}

// Slightly below the number of cells, so that the outermost point falls into the last one.
double cellsPerUnit(int cells, double extent)
{
    return extent > 0 ? (cells - 0.001) / extent : 0;
}

}

int BucketGrid2::columnOf(double x) const
{
    return cellOf(x - m_bounds.xmin, m_scaleX, m_columns);
}

int BucketGrid2::rowOf(double y) const
{
    return cellOf(y - m_bounds.ymin, m_scaleY, m_rows);
}

void BucketGrid2::build(const Array<Vec2>& points, int columns, int rows)
{
    m_columns = std::max(columns, 1);
    m_rows = std::max(rows, 1);
    m_bounds = Box2();
    for (const Vec2& p : points)
        m_bounds.extend(p.x, p.y);
    m_scaleX = cellsPerUnit(m_columns, m_bounds.xmax - m_bounds.xmin);
    m_scaleY = cellsPerUnit(m_rows, m_bounds.ymax - m_bounds.ymin);

    Array<int> cellOfPoint;
    for (const Vec2& p : points)
        cellOfPoint.append(columnOf(p.x) + rowOf(p.y) * m_columns);
    m_cells.build(cellOfPoint, m_columns * m_rows);
}

int BucketGrid2::query(double xmin, double xmax, double ymin, double ymax, Array<int>& out) const
{
    out.clear();
    if (m_cells.start.count() == 0)
        return -1;
    const int first = columnOf(xmin), last = std::max(columnOf(xmax), first);
    for (int row = rowOf(ymin), lastRow = std::max(rowOf(ymax), row); row <= lastRow; row++) {
        // The cells of a row lie side by side.
        const int begin = m_cells.start[first + row * m_columns], end = m_cells.start[last + row * m_columns + 1];
        out.appendRange(m_cells.items.at(begin), end - begin);
    }
    return 0;
}
