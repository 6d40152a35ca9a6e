// Which loops lie in which, and the direction that follows from it.
#include "core/box_sweep.h"
#include "core/poly_shape.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

namespace
{

struct Loop {
    int start;
    double area; // below 0 when it runs clockwise
    int depth = 0;
    int container = -1; // the largest loop around it
    int nearest = -1;   // the smallest one
    Box2 box;
    Array<int> links;

    bool runsLike(const Loop& other) const { return (area > 0) == (other.area > 0); }
};

// With some slack, since loops may touch.
bool boxContains(const Box2& outer, const Box2& inner)
{
    const double x = (outer.xmax - outer.xmin) * 0.01, y = (outer.ymax - outer.ymin) * 0.01;
    return outer.xmin - x <= inner.xmin && outer.xmax + x >= inner.xmax && outer.ymin - y <= inner.ymin &&
           outer.ymax + y >= inner.ymax;
}

// Some fonts draw a contour twice.
bool isCopy(const PolyShape2& shape, const Loop& a, const Loop& b)
{
    return std::equal(a.links.begin(), a.links.end(), b.links.begin(), b.links.end(),
                      [&](int x, int y) { return shape.pointOf(x) == shape.pointOf(y); });
}

// Loops may touch: so most of a few places on the inner one decide.
bool loopContains(const PolyShape2& shape, const Loop& outer, const Loop& inner)
{
    if (!boxContains(outer.box, inner.box))
        return false;
    constexpr int samples = 3;
    int inside = 0;
    for (int i = 0; i < samples; i++) {
        const int n = inner.links.count(), at = i * n / samples;
        const Vec2 middle = (shape.pointOf(inner.links[at]) + shape.pointOf(inner.links[(at + 1) % n])) * 0.5;
        inside += shape.loopContainsPoint(outer.start, middle);
    }
    return inside > samples / 2;
}

// Whether two edges meet somewhere else than at their ends, or are one.
bool edgesCross(const Segment2& a, const Segment2& b)
{
    constexpr double nearEnd = 0.001;
    if (a.origin == b.origin && a.direction == b.direction)
        return true;
    double t;
    if (!a.intersectSegment(b, &t))
        return false;
    const Vec2 place = a.pointAt(t);
    for (const Vec2& end : {a.origin, a.pointAt(1), b.origin, b.pointAt(1)})
        if (length(place - end) < nearEnd)
            return false;
    return true;
}

// Notes for each loop whether an edge of another one crosses it.
Array<char> findCrossedLoops(const PolyShape2& shape, const Array<Loop>& loops)
{
    Array<Segment2> edges;
    Array<int> loopOf;
    Array<Box2> boxes;
    for (int i = 0; i < loops.count(); i++)
        for (int link : loops[i].links) {
            const int next = shape.links[link].next;
            edges.append({shape.pointOf(link), shape.pointOf(shape.isLive(next) ? next : link)});
            loopOf.append(i);
            boxes.append(Box2());
            for (double t : {0.0, 1.0}) {
                const Vec2 end = edges.fromEnd(0)->pointAt(t);
                boxes.fromEnd(0)->extend(end.x, end.y);
            }
        }

    Array<char> crossed;
    crossed.setCount(loops.count());
    BoxSweep sweep(boxes);
    for (int a, b; sweep.nextPair(&a, &b);)
        if (loopOf[a] != loopOf[b] && !(crossed[loopOf[a]] && crossed[loopOf[b]]) && edgesCross(edges[a], edges[b]))
            crossed[loopOf[a]] = crossed[loopOf[b]] = 1;
    return crossed;
}

}

double PolyShape2::loopArea(int start) const
{
    double sum = 0;
    const bool closed = walkLoop(start, [&](int a, int b) { sum += cross(pointOf(a), pointOf(b)); });
    return closed ? sum / 2 : 0;
}

bool PolyShape2::loopContainsPoint(int start, const Vec2& q) const
{
    int left = 0, right = 0;
    walkLoop(start, [&](int link, int next) {
        const Vec2 a = pointOf(link), b = pointOf(next);
        if (q.y < std::min(a.y, b.y) || q.y >= std::max(a.y, b.y))
            return;
        const double x = a.x + (b.x - a.x) * (q.y - a.y) / (b.y - a.y);
        (x > q.x ? right : left)++;
    });
    if ((left + right) % 2) { // only an open loop does this
        printf("PolyShape2::loopContainsPoint exception:\nright_crossings %d left_crossings %d\n", right, left);
        return false;
    }
    return right % 2;
}

void PolyShape2::orientLoops()
{
    Array<int> starts, depths;
    collectLoops(starts, depths, true);
}

void PolyShape2::collectLoops(Array<int>& starts, Array<int>& depths, bool orient)
{
    Array<Loop> loops;
    Array<char> reached;
    reached.setCount(links.count());
    for (int start = 0; start < links.count(); start++) {
        if (!isLive(start) || reached[start])
            continue;
        Loop& loop = loops[loops.addOne()];
        loop.start = start;
        loop.area = loopArea(start);
        for (int link = start; isLive(link) && !reached[link]; link = links[link].next) {
            reached[link] = 1;
            loop.links.append(link);
            loop.box.extend(pointOf(link).x, pointOf(link).y);
        }
    }

    Array<int> bySize;
    for (int i = 0; i < loops.count(); i++)
        bySize.append(i);
    const auto isSmaller = [&](int a, int b) { return std::abs(loops[a].area) < std::abs(loops[b].area); };
    std::stable_sort(bySize.begin(), bySize.end(), isSmaller);
    bool strokesMayCross = false;
    for (int i = 0; i < loops.count(); i++) {
        Loop& loop = loops[bySize[i]];
        const Loop* previous = &loop; // of two alike only one counts
        for (int j = i + 1; j < loops.count(); j++) {
            const Loop& other = loops[bySize[j]];
            if (!loopContains(*this, other, loop) || isCopy(*this, other, *previous))
                continue;
            if (!loop.depth++)
                loop.nearest = bySize[j];
            loop.container = bySize[j];
            previous = &other;
        }
        strokesMayCross |= loop.depth && loop.runsLike(loops[loop.container]) == (loop.depth % 2 == 1);
    }
    // A stroke drawn across another one may begin inside it, and is no hole for that. Its own hole may lie in both, and
    // is one all the same. So where loops cross, their direction tells; but what lies in a hole is filled either way.
    if (strokesMayCross) {
        const Array<char> crossed = findCrossedLoops(*this, loops);
        for (int i = loops.count() - 1; i >= 0; i--) { // from outside to inside
            Loop& loop = loops[bySize[i]];
            if (!crossed[bySize[i]] || !loop.depth)
                continue;
            const Loop& around = loops[loop.nearest];
            const bool isHole = around.depth % 2 == 0 && !loop.runsLike(around);
            if (isHole != (loop.depth % 2 == 1))
                loop.depth = isHole;
        }
    }

    starts.clear();
    depths.clear();
    for (const Loop& loop : loops) {
        starts.append(loop.start);
        depths.append(loop.depth);
        if (orient && (loop.area > 0) != (loop.depth % 2 == 0))
            reverseLoop(loop.start);
    }
}
