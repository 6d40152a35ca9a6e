// The union of overlapping loops.
//
// Corners that lie on other edges are first nudged aside. Then crossing edges are split at shared points, and an edge
// stays when nothing filled lies to its right: those edges are the outline of the union.
#include "core/poly_shape.h"
#include "core/range_sweep.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <random>

namespace
{

constexpr double nearEnough = 0.001;

// Starts alike for every union, so that a scene always gives the same meshes.
class Nudges
{
public:
    void move(Vec2& point)
    {
        point.x += next();
        point.y += next();
    }

private:
    double next() { return (2.0 * m_random() / m_random.max() - 1) * nearEnough; }

    std::minstd_rand m_random;
};

bool hasEdge(const PolyShape2& shape, int link)
{
    return shape.isLive(link) && shape.isLive(shape.links[link].next);
}

// Short edges count as much as long ones here: Segment2 has no direction for them.
struct Edge {
    Vec2 from, way;

    Edge(const PolyShape2& shape, int link)
        : from(shape.pointOf(link)), way(shape.pointOf(shape.links[link].next) - from)
    {
    }
    double side(const Vec2& p) const { return cross(way, p - from); } // above 0 to the left
    bool touches(const Vec2& p) const
    {
        const double place = dot(way, p - from), size = dot(way, way);
        return place >= 0 && place <= size && std::abs(side(p)) < nearEnough * std::sqrt(size);
    }
    // t receives the place along this edge.
    bool crosses(const Edge& other, double& t) const
    {
        const double start = other.side(from), end = other.side(from + way);
        t = start / (start - end);
        return (start > 0) != (end > 0) && (side(other.from) > 0) != (side(other.from + other.way) > 0);
    }
};

// Calls test(a, b) for the pairs of edges whose boxes come within `margin` and that share no point.
template <class Test>
void forEdgePairs(const PolyShape2& shape, double margin, Test test)
{
    Array<Range1> xRanges, yRanges;
    xRanges.setCount(shape.links.count());
    yRanges.setCount(shape.links.count());
    for (int i = 0; i < shape.links.count(); i++)
        if (hasEdge(shape, i))
            for (const Vec2& end : {shape.pointOf(i), shape.pointOf(shape.links[i].next)})
                for (double side : {-margin / 2, margin / 2}) {
                    xRanges[i].extend(end.x + side);
                    yRanges[i].extend(end.y + side);
                }

    RangeSweep sweep(xRanges);
    for (int a, b; sweep.nextPair(&a, &b);) {
        if (!yRanges[a].overlaps(yRanges[b]))
            continue;
        const int a0 = shape.links[a].pointIndex, a1 = shape.links[shape.links[a].next].pointIndex;
        const int b0 = shape.links[b].pointIndex, b1 = shape.links[shape.links[b].next].pointIndex;
        if (a0 != b0 && a0 != b1 && a1 != b0 && a1 != b1)
            test(a, b);
    }
}

// Moves corners away from the edges that they touch.
void separateCorners(PolyShape2& shape, Nudges& nudges)
{
    bool moved = true;
    for (int pass = 0; pass < 100 && moved; pass++) {
        moved = false;
        forEdgePairs(shape, nearEnough, [&](int a, int b) {
            const Edge edgeA(shape, a), edgeB(shape, b);
            const auto separate = [&](int link, const Edge& edge) {
                Vec2& point = shape.points[shape.links[link].pointIndex];
                if (!edge.touches(point))
                    return;
                nudges.move(point);
                moved = true;
            };
            separate(b, edgeA);
            separate(shape.links[b].next, edgeA);
            separate(a, edgeB);
            separate(shape.links[a].next, edgeB);
        });
    }
}

void splitAtCrossings(PolyShape2& shape)
{
    struct Cut {
        int link;
        double place; // along its edge
        int point;
    };
    Array<Cut> cuts;
    const bool hasValues = shape.values.count() > 0;
    forEdgePairs(shape, 0, [&](int a, int b) {
        const Edge edgeA(shape, a), edgeB(shape, b);
        double placeA, placeB;
        if (!edgeA.crosses(edgeB, placeA) || !edgeB.crosses(edgeA, placeB))
            return;
        const int point = shape.points.append(edgeA.from + edgeA.way * placeA);
        if (hasValues) {
            const Vec2 from = shape.values[shape.links[a].pointIndex];
            const Vec2 to = shape.values[shape.links[shape.links[a].next].pointIndex];
            shape.values.append(from * (1 - placeA) + to * placeA);
        }
        cuts.append({a, placeA, point});
        cuts.append({b, placeB, point});
    });
    // From the end of each edge to its start, every cut goes right behind the link.
    std::stable_sort(cuts.begin(), cuts.end(), [](const Cut& a, const Cut& b) { return a.place > b.place; });
    for (const Cut& cut : cuts)
        shape.links[cut.link].next = shape.links.append({cut.point, shape.links[cut.link].next});
}

// Finds the edges that have nothing filled to their right, with two sweeps: one along x for the flat edges, one along
// y for the steep ones.
class BoundaryFinder
{
public:
    explicit BoundaryFinder(const PolyShape2& shape) : m_shape(shape)
    {
        m_known.setCount(shape.links.count());
        isBoundary.setCount(shape.links.count());
        sweep([](const Vec2& p) { return p; });
        sweep(leftOf);
    }

    Array<char> isBoundary; // per link

private:
    struct SweepEdge {
        int link;
        Vec2 start; // the end with the smaller x
        double end;
        double slope;
        int direction; // 1 when it runs towards smaller x: then its right side is up
        int place = 0; // among the active edges

        double heightAt(double x) const { return start.y + (x - start.x) * slope; }
    };
    struct Event {
        enum Kind { Start, Test, End };
        double x;
        int edge;
        Kind kind;
    };

    template <class Turn>
    void sweep(Turn turn)
    {
        m_edges.clear();
        m_active.clear();
        Array<Event> events;
        for (int i = 0; i < m_shape.links.count(); i++) {
            if (!hasEdge(m_shape, i))
                continue;
            const Vec2 a = turn(m_shape.pointOf(i)), b = turn(m_shape.pointOf(m_shape.links[i].next));
            if (a.x == b.x)
                continue;
            const Vec2 start = a.x < b.x ? a : b;
            const double end = std::max(a.x, b.x), slope = (b.y - a.y) / (b.x - a.x);
            const int edge = m_edges.append({i, start, end, slope, a.x > b.x ? 1 : -1});
            events.append({start.x, edge, Event::Start});
            events.append({end, edge, Event::End});
            if (!m_known[i] && std::abs(slope) <= 1.0001)
                events.append({(start.x + end) / 2, edge, Event::Test});
        }
        std::stable_sort(events.begin(), events.end(),
                         [](const Event& a, const Event& b) { return a.x < b.x || (a.x == b.x && a.kind < b.kind); });
        for (const Event& event : events) {
            SweepEdge& edge = m_edges[event.edge];
            if (event.kind == Event::Start) {
                edge.place = m_active.append(event.edge);
            } else if (event.kind == Event::Test) {
                isBoundary[edge.link] = nothingToTheRight(edge, event.x);
                m_known[edge.link] = 1;
            } else {
                const int last = *m_active.fromEnd(0);
                m_active[edge.place] = last;
                m_edges[last].place = edge.place;
                m_active.setCount(m_active.count() - 1);
            }
        }
    }

    bool nothingToTheRight(const SweepEdge& edge, double x) const
    {
        const double height = edge.heightAt(x);
        int wound = 0; // how often loops run round the region there
        for (int i : m_active) {
            const SweepEdge& other = m_edges[i];
            if (&other != &edge && x < other.end && (other.heightAt(x) > height) == (edge.direction > 0))
                wound += other.direction;
        }
        return wound == 0;
    }

    const PolyShape2& m_shape;
    Array<char> m_known;
    Array<SweepEdge> m_edges;
    Array<int> m_active;
};

// Leaves the boundary edges and joins them at the crossings. False when they don't make closed loops that keep apart.
bool joinBoundary(PolyShape2& shape, bool report)
{
    Array<LoopLink>& links = shape.links;
    const Array<char> isBoundary = BoundaryFinder(shape).isBoundary;
    Array<int> order;
    for (int i = 0; i < links.count(); i++) {
        if (!isBoundary[i])
            links[i].next = -1;
        if (shape.isLive(i))
            order.append(i);
    }
    order.sort([&](int a, int b) { return links[a].pointIndex - links[b].pointIndex; });

    bool sound = true;
    for (int i = 1; i < order.count(); i++) {
        LoopLink &b = links[order[i - 1]], &c = links[order[i]];
        if (b.pointIndex != c.pointIndex)
            continue;
        if (b.next < 0 || c.next < 0) {
            std::swap(b.next, c.next);
            continue;
        }
        sound = false;
        if (report) {
            printf("vertex %d shared without merge.\n", b.pointIndex);
            for (int link : {order[i - 1], order[i]})
                printf("  prec[%d].vertexID = %d, .next = %d\n", link, links[link].pointIndex, links[link].next);
        }
    }
    for (const LoopLink& link : links)
        sound = sound && (link.next < 0 || links[link.next].next >= 0);
    for (LoopLink& link : links)
        if (link.next < 0)
            link.pointIndex = -1;
    return sound;
}

}

void PolyShape2::mergeOverlaps()
{
    constexpr int maxTries = 5;
    const PolyShape2 original = *this;
    Nudges nudges;
    for (int attempt = 1;; attempt++) {
        separateCorners(*this, nudges);
        splitAtCrossings(*this);
        if (joinBoundary(*this, attempt == maxTries) || attempt == maxTries)
            break;
        *this = original;
        for (Vec2& point : points)
            nudges.move(point);
    }
    removeCollinear(nearEnough);
    compact();
}
