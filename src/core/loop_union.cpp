// The union of overlapping loops.
//
// Of equal loops one stands for all. Corners that lie on other edges are nudged aside. Then crossing edges are split at
// shared points, and an edge stays when nothing filled lies to its right: those edges are the outline of the union.
#include "core/box_sweep.h"
#include "core/poly_shape.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <map>
#include <random>
#include <vector>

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

// Calls test(a, b) for the pairs of edges whose boxes come within `margin` and that share no point. Only edges with a
// mark take part.
template <class Test>
void forEdgePairs(const PolyShape2& shape, const Array<char>& marks, double margin, Test test)
{
    Array<Box2> boxes;
    boxes.setCount(shape.links.count());
    for (int i = 0; i < shape.links.count(); i++)
        if (marks[i])
            for (const Vec2& end : {shape.pointOf(i), shape.pointOf(shape.links[i].next)})
                for (double side : {-margin / 2, margin / 2})
                    boxes[i].extend(end.x + side, end.y + side);

    BoxSweep sweep(boxes);
    for (int a, b; sweep.nextPair(&a, &b);) {
        const int a0 = shape.links[a].pointIndex, a1 = shape.links[shape.links[a].next].pointIndex;
        const int b0 = shape.links[b].pointIndex, b1 = shape.links[shape.links[b].next].pointIndex;
        if (a0 != b0 && a0 != b1 && a1 != b0 && a1 != b1)
            test(a, b);
    }
}

// Drawings hold an outline once for each of its fills, and the corners of many copies would hardly ever come apart. So
// the first one stands for all. Answers for each link how many others it stands for.
Array<int> joinCopies(PolyShape2& shape)
{
    Array<int> copies;
    copies.setCount(shape.links.count());
    Array<char> seen;
    seen.setCount(shape.links.count());
    std::map<std::vector<double>, Array<int>> known; // the links of each loop, by its corners
    Array<int> loop;
    for (int start = 0; start < shape.links.count(); start++) {
        if (seen[start] || !shape.loopLinks(start, loop))
            continue;
        std::vector<double> corners;
        for (int link : loop) {
            seen[link] = 1;
            corners.insert(corners.end(), {shape.pointOf(link).x, shape.pointOf(link).y});
        }
        const auto [first, isNew] = known.try_emplace(std::move(corners), loop);
        if (isNew)
            continue;
        for (int i = 0; i < loop.count(); i++) {
            copies[first->second[i]]++;
            shape.links[loop[i]] = {};
        }
    }
    return copies;
}

Array<char> allEdges(const PolyShape2& shape)
{
    Array<char> marks;
    for (int i = 0; i < shape.links.count(); i++)
        marks.append(hasEdge(shape, i));
    return marks;
}

// Those that pass a row with an edge whose corner has moved: no others can touch anything new.
Array<char> edgesNearMoved(const PolyShape2& shape, const Array<char>& moved)
{
    Range1 heights;
    for (const Vec2& point : shape.points)
        heights.extend(point.y);
    const Rows rows(heights, shape.links.count());
    Array<char> isBusy, marks;
    isBusy.setCount(rows.count());
    marks.setCount(shape.links.count());
    const auto forEdges = [&](auto visit) {
        for (int i = 0; i < shape.links.count(); i++)
            if (hasEdge(shape, i)) {
                const int from = shape.links[i].pointIndex, to = shape.links[shape.links[i].next].pointIndex;
                const auto [low, high] = std::minmax({shape.points[from].y, shape.points[to].y});
                visit(i, moved[from] || moved[to], isBusy.at(rows.at(low - nearEnough)),
                      isBusy.at(rows.at(high + nearEnough)) + 1);
            }
    };
    forEdges([](int, bool hasMoved, char* firstRow, char* end) {
        if (hasMoved)
            std::fill(firstRow, end, 1);
    });
    forEdges([&](int i, bool, char* firstRow, char* end) { marks[i] = std::find(firstRow, end, 1) != end; });
    return marks;
}

// Moves corners away from the edges that they touch.
void separateCorners(PolyShape2& shape, Nudges& nudges)
{
    constexpr int maxPasses = 40; // of real drawings, those that need more would go on for minutes
    Array<char> marks = allEdges(shape), moved;
    for (int pass = 0; pass < maxPasses; pass++) {
        moved.clear();
        moved.setCount(shape.points.count());
        forEdgePairs(shape, marks, nearEnough, [&](int a, int b) {
            const Edge edgeA(shape, a), edgeB(shape, b);
            const auto separate = [&](int link, const Edge& edge) {
                const int point = shape.links[link].pointIndex;
                if (!edge.touches(shape.points[point]))
                    return;
                nudges.move(shape.points[point]);
                moved[point] = 1;
            };
            separate(b, edgeA);
            separate(shape.links[b].next, edgeA);
            separate(a, edgeB);
            separate(shape.links[a].next, edgeB);
        });
        if (moved.indexOf(1) < 0)
            return;
        marks = edgesNearMoved(shape, moved);
    }
}

void splitAtCrossings(PolyShape2& shape, Array<int>& copies)
{
    struct Cut {
        int link;
        double place; // along its edge
        int point;
    };
    Array<Cut> cuts;
    const bool hasValues = shape.values.count() > 0;
    forEdgePairs(shape, allEdges(shape), 0, [&](int a, int b) {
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
    for (const Cut& cut : cuts) {
        shape.links[cut.link].next = shape.links.append({cut.point, shape.links[cut.link].next});
        copies.append(copies[cut.link]);
    }
}

// Finds the edges that have nothing filled to their right, with two sweeps: one along x for the flat edges, one along
// y for the steep ones.
class BoundaryFinder
{
public:
    BoundaryFinder(const PolyShape2& shape, const Array<int>& copies) : m_shape(shape), m_copies(copies)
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
        int direction; // above 0 when it runs towards smaller x: then its right side is up. 1 or -1 for each copy
        int lowestRow = 0, highestRow = 0;

        double heightAt(double x) const { return start.y + (x - start.x) * slope; }
    };
    struct Event {
        enum Kind { End, Start, Test };
        double x;
        int edge;
        Kind kind;
    };
    // Only edges that share a row with a place are looked at for it. Of all others the sums tell enough.
    struct Row {
        Array<int> edges; // those that pass it; some have ended
        // The summed directions of the edges that have their lowest row here, and of those with their highest
        int bottoms = 0, tops = 0;
    };

    template <class Turn>
    void sweep(Turn turn)
    {
        m_edges.clear();
        Array<Event> events;
        events.reserve(3 * m_shape.links.count());
        Range1 heights;
        for (int i = 0; i < m_shape.links.count(); i++) {
            if (!hasEdge(m_shape, i))
                continue;
            const Vec2 a = turn(m_shape.pointOf(i)), b = turn(m_shape.pointOf(m_shape.links[i].next));
            if (a.x == b.x)
                continue;
            const Vec2 start = a.x < b.x ? a : b;
            const double end = std::max(a.x, b.x), slope = (b.y - a.y) / (b.x - a.x);
            const int loops = 1 + m_copies[i];
            const int edge = m_edges.append({i, start, end, slope, a.x > b.x ? loops : -loops});
            heights.extend(a.y);
            heights.extend(b.y);
            events.append({start.x, edge, Event::Start});
            events.append({end, edge, Event::End});
            if (!m_known[i] && std::abs(slope) <= 1.0001)
                events.append({(start.x + end) / 2, edge, Event::Test});
        }
        std::stable_sort(events.begin(), events.end(),
                         [](const Event& a, const Event& b) { return a.x < b.x || (a.x == b.x && a.kind < b.kind); });
        m_places = Rows(heights, m_edges.count());
        m_rows.clear();
        m_rows.setCount(m_places.count());
        for (const Event& event : events) {
            const SweepEdge& edge = m_edges[event.edge];
            if (event.kind == Event::Test) {
                isBoundary[edge.link] = nothingToTheRight(edge, event.x);
                m_known[edge.link] = 1;
            } else if (event.kind == Event::Start) {
                enter(event.edge);
            } else {
                m_rows[edge.lowestRow].bottoms -= edge.direction;
                m_rows[edge.highestRow].tops -= edge.direction;
            }
        }
    }

    void enter(int index)
    {
        SweepEdge& edge = m_edges[index];
        const double end = edge.heightAt(edge.end);
        edge.lowestRow = m_places.at(std::min(edge.start.y, end) - nearEnough); // a little more, as heights are rounded
        edge.highestRow = m_places.at(std::max(edge.start.y, end) + nearEnough);
        for (int row = edge.lowestRow; row <= edge.highestRow; row++)
            m_rows[row].edges.append(index);
        m_rows[edge.lowestRow].bottoms += edge.direction;
        m_rows[edge.highestRow].tops += edge.direction;
    }

    bool nothingToTheRight(const SweepEdge& edge, double x)
    {
        const bool isUp = edge.direction > 0;
        const double height = edge.heightAt(x);
        const int own = m_places.at(height);
        int wound = 0; // how often loops run round the region there
        for (int row = isUp ? own + 1 : 0, end = isUp ? m_rows.count() : own; row < end; row++)
            wound += isUp ? m_rows[row].bottoms : m_rows[row].tops;

        Array<int>& edges = m_rows[own].edges;
        int kept = 0;
        for (int i : edges) {
            const SweepEdge& other = m_edges[i];
            if (other.end <= x)
                continue;
            edges[kept++] = i;
            if (&other != &edge && (other.heightAt(x) > height) == isUp)
                wound += other.direction;
        }
        edges.setCount(kept);
        const int right = isUp ? wound : -wound, left = right + std::abs(edge.direction);
        return right <= 0 && left > 0; // what loops run round counter-clockwise is filled
    }

    const PolyShape2& m_shape;
    const Array<int>& m_copies;
    Array<char> m_known;
    Array<SweepEdge> m_edges;
    Rows m_places;
    Array<Row> m_rows;
};

// Leaves the boundary edges and joins them at the crossings. False when they don't make closed loops that keep apart.
bool joinBoundary(PolyShape2& shape, const Array<int>& copies, bool report)
{
    Array<LoopLink>& links = shape.links;
    const Array<char> isBoundary = BoundaryFinder(shape, copies).isBoundary;
    Array<int> order;
    Array<char> isReached; // by a boundary edge
    isReached.setCount(links.count());
    for (int i = 0; i < links.count(); i++) {
        if (!isBoundary[i])
            links[i].next = -1;
        else
            isReached[links[i].next] = 1;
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
            if (!isReached[order[b.next < 0 ? i : i - 1]]) // else the boundary goes straight on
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
    Array<int> copies = joinCopies(*this);
    const PolyShape2 original = *this;
    Nudges nudges;
    for (int attempt = 1;; attempt++) {
        separateCorners(*this, nudges);
        splitAtCrossings(*this, copies);
        if (joinBoundary(*this, copies, attempt == maxTries) || attempt == maxTries)
            break;
        *this = original;
        copies.setCount(links.count());
        for (Vec2& point : points)
            nudges.move(point);
    }
    removeCollinear(nearEnough);
    compact();
}
