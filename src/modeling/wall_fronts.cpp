#include "modeling/wall_fronts.h"

#include "core/poly_shape.h"
#include "modeling/box_tree.h"
#include "modeling/unit_vector.h"

#include <algorithm>
#include <cmath>

namespace
{

const double Tiny = 1e-9;

struct Wall {
    Vec2 start, along, ahead; // the front moves ahead; both directions are unit vectors
    double length;
    double lean[2];   // by how much each end of the front moves beyond the wall's, while it moves by 1
    int neighbour[2]; // the walls before and behind
    double lifetime;  // when a front that shrinks has no length left, unless its ends are stopped before
    double first = -1e20, last = 1e20; // how far along the wall its front ever gets
    bool isHeldUp = false;             // by a front that never got there
};

// A place in front of a wall: x along it, and the level, its distance, at which the front stops there.
struct Node {
    double x, level;
    int before, behind; // the walls whose fronts are met just before and behind it; -1: none

    bool operator==(const Node&) const = default;
};

// How far the corner between two walls gets, and whose front each of them meets there.
struct Corner {
    double level;
    int metBefore, metBehind;
};

// Keeps the part of the span in which a + b s >= 0.
inline void clip(double a, double b, double& from, double& to)
{
    if (b > 0)
        from = std::max(from, -a / b);
    else if (b < 0)
        to = std::min(to, -a / b);
    else if (a < 0)
        to = from;
}

}

// The fronts of all walls that move to one side.
class WallFronts
{
public:
    WallFronts(const Array<Ring>& loops, bool outward, double reach, double sharpest) : m_reach(reach)
    {
        for (const Ring& ring : loops)
            addWalls(ring, outward, sharpest);
        buildTree();
        m_tops.setCount(m_walls.count());
        followCorners();
        for (int i = 0; i < m_walls.count(); i++)
            cover(i, m_tops[i]);
        // At sharp corners a front seems to spread behind others that have stopped it. What met it there goes on.
        bool changed = true;
        for (int round = 0; round < 5 && changed && limitFronts(); round++) {
            changed = false;
            followCorners();
            for (int i = 0; i < m_walls.count(); i++)
                if (m_walls[i].isHeldUp) {
                    const Array<Node> old = m_tops[i];
                    cover(i, m_tops[i]);
                    changed = changed || !old.equals(m_tops[i]);
                }
        }
    }

    // The wall that leaves a point of a loop: none when the next point is at the same place.
    int wallAt(int loop, int point) const { return m_wallOfPoint[m_firstPoint[loop] + point]; }
    const Wall& wall(int i) const { return m_walls[i]; }

    // Where the ends of a wall's front get, and between them the corners of what lies in front of the wall.
    const Array<Node>& top(int wall) const { return m_tops[wall]; }

    double deepest() const
    {
        double depth = 0;
        for (const Array<Node>& top : m_tops)
            for (const Node& node : top)
                depth = std::max(depth, node.level);
        return depth;
    }

private:
    void addWalls(const Ring& ring, bool outward, double sharpest)
    {
        Ring arriving, leaving;
        edgeDirections(ring, arriving, leaving);
        // The tangent of half the turn, positive where the front spreads.
        auto leanAt = [&](int i) {
            const Vec2 &a = arriving[i], &b = leaving[i];
            const double turn = cross(a, b) / std::max(1 + dot(a, b), 1e-6);
            return std::min(outward ? turn : -turn, sharpest);
        };
        m_firstPoint.append(m_wallOfPoint.count());
        const int first = m_walls.count();
        for (int i = 0; i < ring.count(); i++) {
            const int next = (i + 1) % ring.count(), index = m_walls.count();
            const double l = length(ring[next] - ring[i]);
            m_wallOfPoint.append(l > Tiny ? index : -1);
            if (l <= Tiny)
                continue;
            const double start = leanAt(i), end = leanAt(next);
            m_walls.append({ring[i],
                            leaving[i],
                            outward ? rightOf(leaving[i]) : leftOf(leaving[i]),
                            l,
                            {start, end},
                            {index - 1, index + 1},
                            start + end < 0 ? -l / (start + end) : 1e20});
        }
        if (m_walls.count() > first) {
            m_walls[first].neighbour[0] = m_walls.count() - 1;
            m_walls.fromEnd(0)->neighbour[1] = first;
        }
    }

    // At every level a front is near its wall, but for those that spread round sharp corners.
    void buildTree()
    {
        Array<Box2> boxes;
        boxes.setCount(m_walls.count());
        for (int i = 0; i < m_walls.count(); i++) {
            const Wall& wall = m_walls[i];
            for (int end : {0, 1}) {
                const Vec2 corner = wall.start + wall.along * (end * wall.length);
                boxes[i].extend(corner.x, corner.y);
                if (wall.lean[end] < 1.01)
                    continue;
                const Vec2 farthest =
                    corner + (wall.ahead + wall.along * (end ? wall.lean[1] : -wall.lean[0])) * m_reach;
                boxes[i].extend(farthest.x, farthest.y);
            }
        }
        m_tree = std::make_unique<BoxTree>(boxes);
    }

    // How far each wall's first corner gets.
    void followCorners()
    {
        m_corners.setCount(m_walls.count());
        Array<int> shrinking;
        for (int i = 0; i < m_walls.count(); i++) {
            followCorner(i, 0);
            if (m_walls[i].lifetime < m_reach)
                shrinking.append(i);
        }
        // Where a front ends, its neighbours meet. When one of its ends was stopped before, the other one goes on.
        std::sort(shrinking.begin(), shrinking.end(),
                  [&](int a, int b) { return m_walls[a].lifetime < m_walls[b].lifetime; });
        for (int i : shrinking) {
            const Wall& wall = m_walls[i];
            const int next = wall.neighbour[1];
            Corner &first = m_corners[i], &last = m_corners[next];
            if (wall.lifetime <= first.level && wall.lifetime <= last.level) {
                first = {wall.lifetime, next, -1};
                last = {wall.lifetime, -1, wall.neighbour[0]};
                continue;
            }
            for (int corner : {i, next})
                if (m_corners[corner].level == wall.lifetime)
                    followCorner(corner, wall.lifetime);
        }
    }

    // Follows a corner until another front comes or one of its own may have ended, after the level given.
    void followCorner(int i, double after)
    {
        const Wall& wall = m_walls[i];
        const Wall& before = m_walls[wall.neighbour[0]];
        double last = m_reach;
        for (double lifetime : {wall.lifetime, before.lifetime})
            if (lifetime > after)
                last = std::min(last, lifetime);
        Corner& corner = m_corners[i];
        const int beside = wall.neighbour[0] < i ? m_corners[wall.neighbour[0]].metBehind : -1;
        corner.level = follow(wall, wall.start, wall.ahead - wall.along * wall.lean[0], 0, last, corner.metBehind,
                              {before.neighbour[0], wall.neighbour[1], beside});
        corner.metBefore = corner.metBehind;
    }

    // Finds the top of what lies in front of a wall.
    void cover(int index, Array<Node>& top) const
    {
        const Wall& wall = m_walls[index];
        const Corner &first = m_corners[index], &last = m_corners[wall.neighbour[1]];
        top.clear();
        top.append({-wall.lean[0] * first.level, first.level, first.metBehind, first.metBehind});
        top.append({wall.length + wall.lean[1] * last.level, last.level, last.metBefore, last.metBefore});
        if (top[1].x - top[0].x < 1e-6)
            return;
        findCorners(wall, top);
        if (addIntruders(index, top))
            findCorners(wall, top);
        for (int i = top.count() - 2; i > 0; i--) { // not needed after all
            const Node &a = top[i - 1], &b = top[i + 1];
            const double t = (top[i].x - a.x) / (b.x - a.x);
            if (std::fabs(a.level + t * (b.level - a.level) - top[i].level) < 1e-5)
                top.removeRange(i, 1);
        }
    }

    // Limits the fronts to where they really got, and marks the walls for which that makes a difference.
    bool limitFronts()
    {
        const double slack = 0.01;
        auto isBeyond = [&](int met, const Vec2& place) {
            if (met < 0)
                return false;
            const double x = dot(m_walls[met].along, place - m_walls[met].start);
            const Array<Node>& top = m_tops[met];
            return x < std::min(top[0].x, 0.0) - slack || x > std::max(top.fromEnd(0)->x, m_walls[met].length) + slack;
        };
        auto placeOf = [](const Wall& wall, const Node& node) {
            return wall.start + wall.along * node.x + wall.ahead * node.level;
        };
        bool any = false;
        for (int i = 0; i < m_walls.count(); i++) {
            Wall& wall = m_walls[i];
            const Array<Node>& top = m_tops[i];
            wall.isHeldUp = isBeyond(top[0].before, placeOf(wall, top[0]));
            for (int k = 1; k < top.count() && !wall.isHeldUp; k++)
                wall.isHeldUp = isBeyond(top[k].before, placeOf(wall, top[k - 1])) ||
                                isBeyond(top[k - 1].behind, placeOf(wall, top[k])) ||
                                isBeyond(top[k].behind, placeOf(wall, top[k]));
            any = any || wall.isHeldUp;
        }
        for (int i = 0; any && i < m_walls.count(); i++) {
            Wall& wall = m_walls[i];
            const Node &start = m_tops[i][0], &end = *m_tops[i].fromEnd(0);
            wall.first = isBeyond(start.before, placeOf(wall, start)) ? -1e20 : std::min(start.x, 0.0) - slack;
            wall.last = isBeyond(end.before, placeOf(wall, end)) ? 1e20 : std::max(end.x, wall.length) + slack;
        }
        return any;
    }

    // Where the walls lie whose fronts can have got to the box by the level.
    static Box2 origins(const Box2& box, double level)
    {
        const double reach = 1.43 * level;
        return {box.xmin - reach, box.xmax + reach, box.ymin - reach, box.ymax + reach};
    }
    static bool overlap(const Box2& a, const Box2& b)
    {
        return a.xmin <= b.xmax && a.xmax >= b.xmin && a.ymin <= b.ymax && a.ymax >= b.ymin;
    }

    // How far a point on a wall's front gets until another one comes, and whose it is. Good guesses make it quick.
    double follow(const Wall& own, const Vec2& from, const Vec2& way, double start, double end, int& met,
                  std::initializer_list<int> guesses) const
    {
        double limit;
        Box2 near; // the walls that can stop the point before the limit
        auto setLimit = [&](double level) {
            limit = level;
            const Vec2 a = from + way * start, b = from + way * limit;
            near = origins({std::min(a.x, b.x), std::max(a.x, b.x), std::min(a.y, b.y), std::max(a.y, b.y)}, limit);
        };
        setLimit(end);
        met = -1;
        auto tryWall = [&](int i) {
            // Round an open corner both fronts move away from each other.
            if (i < 0 || (i == own.neighbour[0] && own.lean[0] > 0) || (i == own.neighbour[1] && own.lean[1] > 0))
                return false;
            const Wall& wall = m_walls[i];
            const Vec2 offset = from - wall.start;
            const double d = dot(wall.ahead, offset), closing = dot(wall.ahead, way);
            const double x = dot(wall.along, offset), drift = dot(wall.along, way);
            double first = start, last = limit;
            clip(d, closing, first, last);             // in front of the wall
            clip(-d - Tiny, 1 - closing, first, last); // behind its front
            if (last <= first)
                return false;
            const double a = std::max(wall.lean[0], 0.0), b = std::max(wall.lean[1], 0.0);
            const double slack = 1e-4; // two corners that meet head-on stop each other
            clip(x + a * d + slack, drift + a * closing, first, last);
            clip(wall.length - x + b * d + slack, b * closing - drift, first, last);
            clip(x - wall.first, drift, first, last);
            clip(wall.last - x, -drift, first, last);
            if (last - first > 1e-6) { // else it only touches
                setLimit(first);
                met = i;
            }
            return false;
        };
        for (int i : guesses)
            tryWall(i);
        m_tree->find([&](const Box2& box) { return overlap(box, near); }, tryWall);
        return limit;
    }

    // The node of a wall's front at x.
    Node nodeAt(const Wall& wall, double x, const Array<Node>& top, const Node& left, const Node& right) const
    {
        // Beyond the wall's end the front only begins where its corner passes.
        double start = 0;
        if (x < 0)
            start = x / top[0].x * top[0].level;
        else if (x > wall.length)
            start = (x - wall.length) / (top.fromEnd(0)->x - wall.length) * top.fromEnd(0)->level;
        Node node{x, 0, -1, -1};
        node.level = follow(wall, wall.start + wall.along * x, wall.ahead, start, m_reach, node.before,
                            {left.behind, right.before});
        node.behind = node.before;
        return node;
    }

    // Where the wall's front meets that of another one: level = a + b x.
    void meetingLine(const Wall& wall, int other, double& a, double& b) const
    {
        a = m_reach;
        b = 0;
        if (other < 0)
            return;
        const Wall& o = m_walls[other];
        const double closing = std::max(1 - dot(o.ahead, wall.ahead), Tiny);
        a = dot(o.ahead, wall.start - o.start) / closing;
        b = dot(o.ahead, wall.along) / closing;
    }

    // Between which places on the wall its front can meet another one. False when it can't.
    bool meetingSpan(const Wall& wall, int index, double ends[2]) const
    {
        const Wall& other = m_walls[index];
        double levels[2];
        for (int end : {0, 1}) {
            const Vec2 offset = other.start + other.along * (end * other.length) - wall.start;
            const double lean = std::max(other.lean[end], 0.0);
            const Vec2 way = other.ahead + other.along * (end ? lean : -lean);
            const double closing = 1 - dot(wall.ahead, way);
            levels[end] = closing > Tiny ? dot(wall.ahead, offset) / closing : 0;
            ends[end] = dot(wall.along, offset) + dot(wall.along, way) * levels[end];
        }
        for (int end : {0, 1}) // beyond m_reach nothing moves any more
            if (levels[end] > m_reach && levels[1 - end] < m_reach)
                ends[end] = ends[1 - end] +
                            (ends[end] - ends[1 - end]) * (m_reach - levels[1 - end]) / (levels[end] - levels[1 - end]);
        if (ends[0] > ends[1])
            std::swap(ends[0], ends[1]);
        return ends[0] < ends[1];
    }

    // Whether the front of a wall is at a place when it has moved by the level.
    bool isMet(int other, const Vec2& place, double level) const
    {
        if (other < 0)
            return level > m_reach - 1e-6;
        const Wall& o = m_walls[other];
        const Vec2 offset = place - o.start;
        const double x = dot(o.along, offset), slack = 1e-6;
        return std::fabs(dot(o.ahead, offset) - level) < slack &&
               x > std::max(-std::max(o.lean[0], 0.0) * level, o.first) - slack &&
               x < std::min(o.length + std::max(o.lean[1], 0.0) * level, o.last) + slack;
    }

    // Adds the corners between the nodes known so far: mostly where the lines cross in which two other fronts are met.
    void findCorners(const Wall& wall, Array<Node>& top) const
    {
        for (int i = 0, budget = 100 + 10 * m_walls.count(); i + 1 < top.count() && budget > 0;) {
            const Node left = top[i], right = top[i + 1];
            const bool sameWall = left.behind == right.before;
            if (right.x - left.x < 1e-4 || (sameWall && left.behind < 0)) {
                i++;
                continue;
            }
            double x = (left.x + right.x) / 2;
            if (!sameWall) {
                // Where the two lines cross, or else just behind the end of one of the fronts.
                double a, b, c, d, ends[2];
                meetingLine(wall, left.behind, a, b);
                meetingLine(wall, right.before, c, d);
                double guesses[] = {(c - a) / (b - d), left.x, right.x};
                if (left.behind >= 0 && meetingSpan(wall, left.behind, ends))
                    guesses[1] = ends[1] + 1e-5;
                if (right.before >= 0 && meetingSpan(wall, right.before, ends))
                    guesses[2] = ends[0] - 1e-5;
                for (double guess : guesses)
                    if (guess > left.x + 1e-6 && guess < right.x - 1e-6) {
                        x = guess;
                        break;
                    }
            }
            budget--;
            Node node = nodeAt(wall, x, top, left, right);
            const double t = (x - left.x) / (right.x - left.x);
            if (sameWall && std::fabs(left.level + t * (right.level - left.level) - node.level) < 1e-5) {
                i++;
                continue;
            }
            const Vec2 place = wall.start + wall.along * x + wall.ahead * node.level;
            if (isMet(left.behind, place, node.level))
                node.before = left.behind;
            if (isMet(right.before, place, node.level))
                node.behind = right.before;
            top.insertAfter(node, i);
        }
    }

    // Adds a node for each wall whose front comes in from ahead, between the nodes known so far.
    bool addIntruders(int index, Array<Node>& top) const
    {
        const Wall& wall = m_walls[index];
        struct Corner {
            Vec2 place;
            double level;
        };
        Array<Corner> corners; // of what lies in front of the wall
        Box2 box;
        double highest = 0;
        auto addCorner = [&](double x, double level) {
            const Vec2 p = wall.start + wall.along * x + wall.ahead * level;
            corners.append({p, level});
            box = {std::min(box.xmin, p.x), std::max(box.xmax, p.x), std::min(box.ymin, p.y), std::max(box.ymax, p.y)};
            highest = std::max(highest, level);
        };
        addCorner(0, 0);
        addCorner(wall.length, 0);
        for (const Node& node : top)
            addCorner(node.x, node.level);
        Array<Vec2> places; // x, and the level at which the other front would come
        const Box2 near = origins(box, highest);
        auto isNear = [&](const Box2& other) { return overlap(other, near); };
        m_tree->find(isNear, [&](int i) {
            auto isPassed = [&](const Corner& c) {
                return c.level - dot(m_walls[i].ahead, c.place - m_walls[i].start) > 1e-6;
            };
            if (i == index || std::none_of(corners.begin(), corners.end(), isPassed))
                return false;
            double ends[2];
            if (!meetingSpan(wall, i, ends))
                return false;
            const double from = std::max(ends[0], top[0].x), to = std::min(ends[1], top.fromEnd(0)->x);
            double a, b;
            meetingLine(wall, i, a, b);
            for (double t : {0.02, 0.5, 0.98})
                if (const double x = from + t * (to - from), level = a + b * x;
                    from < to && isMet(i, wall.start + wall.along * x + wall.ahead * level, level))
                    places.append({x, level});
            return false;
        });
        bool changed = false;
        for (const auto& [x, level] : places) {
            int i = 0;
            while (i + 2 < top.count() && top[i + 1].x < x)
                i++;
            const Node &a = top[i], &b = top[i + 1];
            const double known = a.level + (b.level - a.level) * (x - a.x) / (b.x - a.x) - 1e-5;
            if (x - a.x < 1e-4 || b.x - x < 1e-4 || level > known)
                continue;
            const Node node = nodeAt(wall, x, top, a, b);
            if (node.level > known)
                continue;
            top.insertAfter(node, i);
            changed = true;
        }
        return changed;
    }

    double m_reach;
    Array<Wall> m_walls;
    Array<int> m_wallOfPoint, m_firstPoint;
    std::unique_ptr<BoxTree> m_tree;
    Array<Corner> m_corners; // at the start of each wall
    Array<Array<Node>> m_tops;
};

FaceWalls::FaceWalls(const Array<Ring>& loops, double outward, double inward, double sharpestInward) : m_loops(loops)
{
    const double sharpestOutward = 5; // needles are cut off
    if (outward > 0)
        m_outward = std::make_unique<WallFronts>(loops, true, outward, sharpestOutward);
    if (inward > 0 && inward < UntilTheyMeet)
        m_inward = std::make_unique<WallFronts>(loops, false, inward, sharpestInward);
    if (inward < UntilTheyMeet)
        return;
    // Most strokes are as wide as twice the area over the edge's length, and none is wider than a disc of the same
    // area.
    double area = 0, edge = 0;
    for (const Ring& ring : loops)
        for (int i = 0; i < ring.count(); i++) {
            const Vec2 &a = ring[i], &b = ring[(i + 1) % ring.count()];
            area += cross(a, b) / 2;
            edge += length(b - a);
        }
    if (area <= 0)
        return;
    for (double reach : {2 * area / edge, 1.001 * std::sqrt(area / M_PI)}) {
        m_inward = std::make_unique<WallFronts>(loops, false, reach, sharpestInward);
        if (m_inward->deepest() < reach)
            return;
    }
}

FaceWalls::~FaceWalls() = default;

double FaceWalls::deepest() const
{
    return m_inward ? m_inward->deepest() : 0;
}

namespace
{

Node between(const Node& a, const Node& b, double t)
{
    return {a.x + t * (b.x - a.x), a.level + t * (b.level - a.level), -1, -1};
}

// The node above x on the line through the nodes, or next to it.
Node nodeAbove(const Array<Node>& top, double x)
{
    int i = 0;
    while (i + 2 < top.count() && top[i + 1].x < x)
        i++;
    const double width = top[i + 1].x - top[i].x;
    return between(top[i], top[i + 1], width > 0 ? std::clamp((x - top[i].x) / width, 0.0, 1.0) : 0);
}

// The line through the nodes, with further ones where it passes a level.
void addLevels(const Array<Node>& top, const Array<double>& levels, Array<Node>& out)
{
    out.clear();
    out.append(top[0]);
    for (int i = 1; i < top.count(); i++) {
        const Node &a = top[i - 1], &b = top[i];
        const int n = levels.count();
        for (int k = 0; k < n; k++) {
            const double level = levels[a.level < b.level ? k : n - 1 - k];
            if ((level - a.level) * (level - b.level) >= 0)
                continue;
            Node node = between(a, b, (level - a.level) / (b.level - a.level));
            node.level = level;
            out.append(node);
        }
        out.append(b);
    }
}

}

void FaceWalls::follow(int loop, const Array<double>& outward, const Array<double>& inward,
                       Array<WallPoint>& points) const
{
    const Ring& ring = m_loops[loop];
    const int n = ring.count();
    Ring normals;
    loopVertexNormals(ring, normals);
    const struct {
        const WallFronts* fronts;
        const Array<double>& levels;
        WallPoint::Path WallPoint::*path;
    } sides[] = {{m_outward.get(), outward, &WallPoint::outward}, {m_inward.get(), inward, &WallPoint::inward}};
    auto edgeLength = [&](int i) { return length(ring[(i + 1) % n] - ring[i % n]); };

    // A point of an edge and, when it stands for a corner in front of the wall, that node.
    struct Stop {
        double x;
        int side, node;
    };
    Array<Stop> stops;
    Array<Node> tops[2];
    points.clear();
    double before = 0; // length of the loop so far
    for (int i = 0; i < n; i++) {
        const double l = edgeLength(i);
        if (l <= Tiny)
            continue;
        const int next = (i + 1) % n;
        stops.clear();
        for (int side : {0, 1})
            if (const WallFronts* fronts = sides[side].fronts) {
                addLevels(fronts->top(fronts->wallAt(loop, i)), sides[side].levels, tops[side]);
                for (int k = 1; k + 1 < tops[side].count(); k++)
                    stops.append({std::clamp(tops[side][k].x, 0.0, l), side, k});
            }
        stops.sort([](const Stop& a, const Stop& b) { return (a.x > b.x) - (a.x < b.x); });
        stops.insertAfter({0, -1, 0}, -1);
        if (edgeLength(next) <= Tiny) // a doubled corner has a point for each of its edges
            stops.append({l, -1, 1});
        for (const Stop& stop : stops) {
            const double t = stop.x / l;
            WallPoint point;
            point.place = ring[i] + (ring[next] - ring[i]) * t;
            point.normal = unit(normals[i] * (1 - t) + normals[next] * t);
            point.u = before + stop.x;
            for (int side : {0, 1}) {
                const WallFronts* fronts = sides[side].fronts;
                if (!fronts)
                    continue;
                const Array<Node>& top = tops[side];
                const Node node = stop.side == side ? top[stop.node]
                                  : stop.side >= 0  ? nodeAbove(top, stop.x)
                                  : stop.node       ? *top.fromEnd(0)
                                                    : top[0];
                const Wall& wall = fronts->wall(fronts->wallAt(loop, i));
                WallPoint::Path& path = point.*sides[side].path;
                path.limit = node.level;
                if (node.level > 0)
                    path.way = wall.ahead + wall.along * ((node.x - stop.x) / node.level);
            }
            points.append(point);
        }
        before += l;
    }
    if (points.count() == 0)
        return;
    points.append(points[0]);
    points.fromEnd(0)->u = before;
    for (WallPoint& point : points)
        point.u /= before;
}

void shrinkLoops(const Array<Ring>& loops, double distance, Array<Ring>& out)
{
    Array<Ring> doubled; // so that sharp notches don't cut through the stroke: their corners are cut off
    for (const Ring& loop : loops) {
        Ring& ring = doubled[doubled.addOne()];
        for (const Vec2& p : loop)
            for (int i = 0; i < 2; i++)
                ring.append(p);
    }
    const FaceWalls walls(doubled, 0, distance, 1.5);

    // The runs of points that get there. Two runs that meet in front of each other share a place.
    Array<Ring> runs;
    Array<WallPoint> points;
    out.clear();
    for (int loop = 0; loop < loops.count(); loop++) {
        walls.follow(loop, Array<double>(), Array<double>(), points);
        const int n = points.count() - 1;
        auto arrives = [&](int i) { return points[(i + n) % n].inward.limit > distance - 1e-5; };
        int start = 0;
        while (start < n && (!arrives(start) || arrives(start - 1)))
            start++;
        const bool whole = start == n; // or nothing of it
        if (n < 1 || (whole && !arrives(0)))
            continue;
        for (int i = whole ? 0 : start; i < (whole ? n : start + n); i++) {
            if (!arrives(i))
                continue;
            Array<Ring>& target = whole ? out : runs;
            if (whole ? i == 0 : !arrives(i - 1))
                target.addOne();
            const WallPoint& point = points[i % n];
            target.fromEnd(0)->append(point.place + point.inward.way * distance);
        }
    }
    while (runs.count()) {
        Ring ring = runs[0];
        runs.removeRange(0, 1);
        for (;;) {
            const Vec2 end = *ring.fromEnd(0);
            int next = -1;
            double nearest = length(ring[0] - end);
            for (int i = 0; i < runs.count(); i++)
                if (const double d = length(runs[i][0] - end); d < nearest) {
                    nearest = d;
                    next = i;
                }
            if (next < 0)
                break;
            ring.appendArray(runs[next]);
            runs.removeRange(next, 1);
        }
        out.append(ring);
    }
}
