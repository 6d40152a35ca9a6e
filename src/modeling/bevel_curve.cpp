#include "modeling/bevel_curve.h"

#include <algorithm>
#include <cmath>

namespace
{

// Cuts segments longer than the edge length, measured on the object, into equal parts.
void divideEdges(const BevelOptions& options, Array<Vec2>& points)
{
    if (options.edgeLength <= 0)
        return;
    Array<Vec2> divided;
    for (int i = 0; i < points.count(); i++) {
        if (i > 0) {
            const Vec2 from = points[i - 1], way = points[i] - from;
            const double length = options.depth * 0.01 * std::hypot(options.xScale * way.x, way.y);
            const int n = int(std::min(length / options.edgeLength, 1000.0));
            for (int k = 1; k <= n; k++)
                divided.append(from + way * (double(k) / (n + 1)));
        }
        divided.append(points[i]);
    }
    points = divided;
}

// A bevel that starts or ends with a flat step gets a sample close to the cap's edge.
void guardFlatSteps(const InputProfile2& outline, Array<Vec2>& points)
{
    const int n = points.count();
    if (outline.contours.count() == 0)
        return;
    auto steepness = [](const CompositeCurve2& contour, double from, double to) {
        Vec2 a, b;
        contour.pointAt(from, a);
        contour.pointAt(to, b);
        return unit(b - a).x;
    };
    const bool flatStart = steepness(outline.contours[0], 0, 0.001) > 0.9;
    const bool flatEnd = steepness(*outline.contours.fromEnd(0), 0.999, 1) < -0.9;
    if (flatEnd)
        points.insertAfter({0.1 * points[n - 2].x + 0.9 * points[n - 1].x, points[n - 1].y}, n - 2);
    if (flatStart)
        points.insertAfter({0.9 * points[0].x + 0.1 * points[1].x, points[0].y}, 0);
}

// Walks along a contour's intervals. Where a boundary is being dragged, the two beside it count as one, with the
// material of the later one.
class IntervalWalk
{
public:
    explicit IntervalWalk(const CurveIntervals* list) : m_list(list) { next(); }

    bool next()
    {
        if (!m_list || m_next >= m_list->intervals.count())
            return false;
        now = m_list->intervals[m_next];
        if (m_next++ == m_list->dragBoundary && m_next < m_list->intervals.count()) {
            const MaterialInterval& later = m_list->intervals[m_next++];
            now.end = std::max(now.end, later.end);
            now.material = later.material;
        }
        return true;
    }

    MaterialInterval now; // all of it with material 0, when there are none

private:
    const CurveIntervals* m_list;
    int m_next = 0;
};

}

int sampleBevelCurve(const BevelOptions& options, const InputProfile2& outline, const Shape2DB& flattened, int contour,
                     const CurveIntervals* intervals, BevelCurve& out)
{
    out.points.clear();
    out.params.clear();
    out.materials.clear();
    const int index = contourPolygon(flattened, contour);
    if (index < 0 || flattened.polygon(index).points.count() < 2)
        return 0;
    const Shape2Polygon& polygon = flattened.polygon(index);
    Array<Vec2> points;
    for (int i : polygon.points)
        points.append(*flattened.point(i));
    const Vec2 gap = points[0] - *points.fromEnd(0);
    if (polygon.kind == Shape2Polygon::Closed && dot(gap, gap) > 0.0001)
        points.append(points[0]);
    divideEdges(options, points);
    guardFlatSteps(outline, points);

    Array<double> way(points.count());
    way.append(0);
    for (int i = 1; i < points.count(); i++)
        way.append(way[i - 1] + length(points[i] - points[i - 1]));
    const double total = *way.fromEnd(0);

    auto add = [&](const Vec2& p, double fraction, int material) {
        out.points.append(p * 0.01);
        out.params.append(1 - fraction);
        out.materials.append(material);
    };
    IntervalWalk walk(intervals);
    double before = 0;
    for (int i = 0; i < points.count(); i++) {
        const double here = total > 0 ? way[i] / total : 0;
        while (walk.now.end + 0.001 < here) {
            if (!walk.next())
                return -1;
            const double t = std::clamp((walk.now.start - before) / (here - before), 0.0, 1.0);
            add(points[i - 1] * (1 - t) + points[i] * t, walk.now.start, walk.now.material);
        }
        add(points[i], here, walk.now.material);
        before = here;
    }
    return 0;
}
