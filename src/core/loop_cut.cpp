// Cutting loops along lines, and marking where their edges cross lines.
#include "core/poly_shape.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

namespace
{

// Calls found(link, t, down) for each edge that existed at the start and crosses the line, t being the place along the
// edge and `down` telling that it leaves the positive side.
template <class Found>
void forCrossings(PolyShape2& shape, const Segment2& line, Found found)
{
    for (int i = 0, n = shape.links.count(); i < n; i++) {
        if (!shape.isLive(i) || !shape.isLive(shape.links[i].next))
            continue;
        const double d0 = line.signedDistance(shape.pointOf(i));
        const double d1 = line.signedDistance(shape.pointOf(shape.links[i].next));
        if ((d0 > 0) != (d1 > 0))
            found(i, d0 / (d0 - d1), d0 > 0);
    }
}

// Adds a corner behind the link, at the place t of its edge.
int insertCorner(PolyShape2& shape, int link, double t)
{
    const int next = shape.links[link].next;
    const int from = shape.links[link].pointIndex, to = shape.links[next].pointIndex;
    const int point = shape.points.append(shape.points[from] * (1 - t) + shape.points[to] * t);
    if (shape.values.count())
        shape.values.append(shape.values[from] * (1 - t) + shape.values[to] * t);
    return shape.links[link].next = shape.links.append({point, next});
}

// Moves the place of a tile line to where no corner is near it. False when the shape doesn't reach across it.
bool findFreePlace(const PolyShape2& shape, double Vec2::*axis, double& place)
{
    // Strips thinner than 0.001 would be taken for straight edges later on.
    constexpr double beyond = 0.001, step = 0.002, nearLine = 0.0015;
    constexpr int maxTries = 40;
    Array<double> nearby; // coordinates that a try could meet
    bool before = false, behind = false;
    for (int i = 0; i < shape.links.count(); i++) {
        if (!shape.isLive(i))
            continue;
        const double distance = shape.pointOf(i).*axis - place;
        before = before || distance < -beyond;
        behind = behind || distance > beyond;
        if (std::abs(distance) < step * maxTries)
            nearby.append(distance);
    }
    if (!before || !behind)
        return false;
    for (int i = 0; i < maxTries; i++) {
        const double shift = (i % 2 ? 1 : -1) * step * ((i + 1) / 2);
        if (std::none_of(nearby.begin(), nearby.end(), [&](double d) { return std::abs(d - shift) < nearLine; })) {
            place += shift;
            break;
        }
    }
    return true;
}

}

int PolyShape2::cutAlongLine(const Segment2& line)
{
    struct Site {
        int link;
        double place; // along the line
    };
    Array<Site> down, up;
    forCrossings(*this, line, [&](int link, double t, bool isDown) {
        const int corner = insertCorner(*this, link, t);
        const int twin = links.append(links[corner]);
        links[corner].next = twin;
        (isDown ? down : up).append({corner, line.projectParameter(pointOf(corner))});
    });
    if (down.count() != up.count()) {
        printf("exception:  number of cuts sites differs in 2d clip.\n");
        return -1;
    }
    // Along the line, an edge that enters the shape and the next one that leaves it bound one stretch of the cut.
    for (Array<Site>* sites : {&down, &up})
        std::stable_sort(sites->begin(), sites->end(), [](const Site& a, const Site& b) { return a.place < b.place; });
    for (int i = 0; i < down.count(); i++)
        std::swap(links[down[i].link].next, links[up[i].link].next);
    return 0;
}

void PolyShape2::insertLineCrossings(const Segment2& line)
{
    constexpr double nearEnd = 0.001;
    forCrossings(*this, line, [&](int link, double t, bool) {
        const double size = length(pointOf(links[link].next) - pointOf(link));
        if (std::min(t, 1 - t) * size >= nearEnd)
            insertCorner(*this, link, t);
    });
}

int PolyShape2::sliceAtGrid(double dx, double dy, double x0, double y0, bool insertOnly)
{
    constexpr double maxLines = 1000;
    Box2 box;
    for (int i = 0; i < links.count(); i++)
        if (isLive(i))
            box.extend(pointOf(i).x, pointOf(i).y);

    const auto slice = [&](double Vec2::*axis, double step, double origin, double min, double max) {
        if (!(step > 0) || min > max)
            return 0;
        const double first = std::trunc((min - origin) / step), last = std::trunc((max - origin) / step);
        const int count = int(std::min(last - first + 1, maxLines));
        for (int i = 0; i < count; i++) {
            Vec2 start, end{1, 1};
            start.*axis = origin + (first + i) * step;
            if (!insertOnly && !findFreePlace(*this, axis, start.*axis))
                continue;
            end.*axis = start.*axis;
            if (insertOnly)
                insertLineCrossings({start, end});
            else if (cutAlongLine({start, end}) < 0)
                return -1;
        }
        return 0;
    };
    const int result = slice(&Vec2::x, dx, x0, box.xmin, box.xmax);
    return result < 0 ? result : slice(&Vec2::y, dy, y0, box.ymin, box.ymax);
}
