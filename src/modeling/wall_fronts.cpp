#include "modeling/wall_fronts.h"

#include "core/poly_shape.h"
#include "modeling/box_tree.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <span>

namespace
{

const double Tiny = 1e-9;
// A front that leans less at its ends is never farther from its wall than Spread levels. The others are found by the
// places that their ends may get to.
const double SteepLean = 0.2, Spread = 1.02;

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
        for (int i = 0; i < m_walls.count(); i++)
            widen(i, m_tops[i]);
        // What is kept as long as the letter takes little room.
        for (const Array<Node>& top : m_tops) {
            m_firstNode.append(m_nodes.count());
            m_nodes.appendArray(top);
        }
        m_firstNode.append(m_nodes.count());
        m_tops.release();
        m_corners.release();
        m_tree.reset();
    }

    // The wall that leaves a point of a loop: none when the next point is at the same place.
    int wallAt(int loop, int point) const { return m_wallOfPoint[m_firstPoint[loop] + point]; }
    // The wall without length that cuts off the corner behind a wall, or -1.
    int cutBehind(int wall) const
    {
        const int next = m_walls[wall].neighbour[1];
        return m_walls[next].length == 0 ? next : -1;
    }
    const Wall& wall(int i) const { return m_walls[i]; }

    // Where the ends of a wall's front get, and between them the corners of what lies in front of the wall.
    std::span<const Node> top(int wall) const
    {
        return {m_nodes.begin() + m_firstNode[wall], m_nodes.begin() + m_firstNode[wall + 1]};
    }

    double deepest() const
    {
        double depth = 0;
        for (const Node& node : m_nodes)
            depth = std::max(depth, node.level);
        return depth;
    }

private:
    void addWalls(const Ring& ring, bool outward, double sharpest)
    {
        Ring arriving, leaving;
        edgeDirections(ring, arriving, leaving);
        // The tangent of half the turn, positive where the front spreads.
        auto turnAt = [&](int i) {
            const Vec2 &a = arriving[i], &b = leaving[i];
            const double turn = cross(a, b) / std::max(1 + dot(a, b), 1e-9);
            return outward ? turn : -turn;
        };
        auto addWall = [&](const Vec2& start, const Vec2& along, double length, double leanBefore, double leanBehind) {
            const int i = m_walls.count();
            const double shrinking = -(leanBefore + leanBehind);
            m_walls.append({start,
                            along,
                            outward ? rightOf(along) : leftOf(along),
                            length,
                            {leanBefore, leanBehind},
                            {i - 1, i + 1},
                            shrinking > 0 ? length / shrinking : 1e20});
            return i;
        };
        // At a corner that is cut off, half the turn lies on each side of the cut.
        auto leanAt = [&](double turn) { return turn > sharpest ? (std::hypot(1, turn) - 1) / turn : turn; };
        m_firstPoint.append(m_wallOfPoint.count());
        const int first = m_walls.count();
        for (int i = 0; i < ring.count(); i++) {
            const int next = (i + 1) % ring.count();
            const double l = length(ring[next] - ring[i]);
            if (l <= Tiny) {
                m_wallOfPoint.append(-1);
                continue;
            }
            const double turn = turnAt(i), lean = leanAt(turn);
            if (turn > sharpest)
                addWall(ring[i], unit(arriving[i] + leaving[i]), 0, lean, lean);
            m_wallOfPoint.append(addWall(ring[i], leaving[i], l, lean, leanAt(turnAt(next))));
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
                if (wall.lean[end] < SteepLean)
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
        for (int i = 0; i < m_walls.count(); i++)
            for (int end : {0, 1})
                squeeze(i, end);
    }

    // Ends a front that shrinks from one side until it gets to where the other side has met another front.
    void squeeze(int index, int end)
    {
        const Wall& wall = m_walls[index];
        const double shrinking = -wall.lean[1 - end];
        Corner& corner = m_corners[end ? index : wall.neighbour[1]];
        const double stopped = m_corners[end ? wall.neighbour[1] : index].level;
        if (shrinking <= 0 || corner.level <= stopped)
            return;
        if (const std::optional<Partner> partner = partnerAt(index, end)) {
            const double level =
                (wall.length + (wall.lean[end] - partner->spread) * stopped) / (shrinking - partner->spread);
            if (level > stopped && level < corner.level)
                corner = {level, partner->wall, partner->wall};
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
    void cover(int index, Array<Node>& top)
    {
        const Wall& wall = m_walls[index];
        Corner first = m_corners[index], last = m_corners[wall.neighbour[1]];
        // The ends of a front never pass each other: the one that seems to get farther stops at the other one. One
        // that goes straight ahead isn't stopped: only rounding makes it pass.
        const double left = -wall.lean[0] * first.level, right = wall.length + wall.lean[1] * last.level;
        if (left > right) {
            if (first.level >= last.level && wall.lean[0] < -Tiny)
                first.level = std::max(right, 0.0) / -wall.lean[0];
            else if (wall.lean[1] < -Tiny)
                last.level = std::max(wall.length - left, 0.0) / -wall.lean[1];
        }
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
            if (top[i].before == top[i].behind && std::fabs(a.level + t * (b.level - a.level) - top[i].level) < 1e-5)
                top.removeRange(i, 1);
        }
    }

    // Limits the fronts to where they really got, and marks the walls for which that makes a difference.
    bool limitFronts()
    {
        const double slack = 0.0001;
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
        const double reach = Spread * level;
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
        const double speed = length(way);
        double limit;
        Vec2 centre; // of the disc in which the walls lie that can stop the point before the limit
        double radius;
        auto setLimit = [&](double level) {
            limit = level;
            centre = from + way * limit;
            radius = Spread * limit + std::max(speed - Spread, 0.0) * (limit - start);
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
        auto isNear = [&](const Box2& box) {
            const double dx = std::max({box.xmin - centre.x, 0.0, centre.x - box.xmax});
            const double dy = std::max({box.ymin - centre.y, 0.0, centre.y - box.ymax});
            return dx * dx + dy * dy <= radius * radius;
        };
        m_tree->find(isNear, tryWall);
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
        if (levels[0] <= 0 && levels[1] <= 0) // they move away from each other
            return false;
        for (int end : {0, 1}) // beyond m_reach nothing moves any more
            if (levels[end] > m_reach && levels[1 - end] < m_reach)
                ends[end] = ends[1 - end] +
                            (ends[end] - ends[1 - end]) * (m_reach - levels[1 - end]) / (levels[end] - levels[1 - end]);
        if (ends[0] > ends[1])
            std::swap(ends[0], ends[1]);
        return ends[0] < ends[1];
    }

    // Whether the front of a wall is at a place when it has moved by the level.
    bool isMet(int other, const Vec2& place, double level, double slack = 1e-6) const
    {
        if (other < 0)
            return level > m_reach - 1e-6;
        const Wall& o = m_walls[other];
        const Vec2 offset = place - o.start;
        const double x = dot(o.along, offset);
        return std::fabs(dot(o.ahead, offset) - level) < slack &&
               x > std::max(-std::max(o.lean[0], 0.0) * level, o.first) - slack &&
               x < std::min(o.length + std::max(o.lean[1], 0.0) * level, o.last) + slack;
    }

    // Adds the corners between the nodes known so far: mostly where the lines cross in which two other fronts are met.
    void findCorners(const Wall& wall, Array<Node>& top)
    {
        // Real outlines need up to 100 tries a wall in all. Damaged ones would go on for minutes.
        const bool isDamaged = m_tries > 300 * m_walls.count();
        for (int i = 0, budget = 100 + (isDamaged ? 0 : 10 * m_walls.count()); i + 1 < top.count() && budget > 0;) {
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
            m_tries++;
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

    // Where a corner that spreads has met another one, the front may go on beside a wall of that one.
    struct Partner {
        int wall;
        double spread; // how far the end of the front then moves outward a level
    };

    std::optional<Partner> partnerAt(int index, int end) const
    {
        const Wall& wall = m_walls[index];
        const Corner& corner = m_corners[end ? wall.neighbour[1] : index];
        const int met = end ? corner.metBefore : corner.metBehind;
        if (wall.lean[end] <= 0 || met < 0)
            return {};
        const double x = end ? wall.length + wall.lean[1] * corner.level : -wall.lean[0] * corner.level;
        const Vec2 place = wall.start + wall.along * x + wall.ahead * corner.level;
        for (int i : {met, m_walls[met].neighbour[0], m_walls[met].neighbour[1]}) {
            if (i == index || i == wall.neighbour[end] || !isMet(i, place, corner.level, 1e-3))
                continue;
            const double closing = 1 - dot(m_walls[i].ahead, wall.ahead);
            const double slope = dot(m_walls[i].ahead, wall.along) * (end ? 1 : -1);
            if (closing < 1e-9) // on one line
                return Partner{i, 0};
            if (slope > 1e-9)
                return Partner{i, closing / slope};
        }
        return {};
    }

    // Adds the place that such a front gets to beyond its corner.
    void widen(int index, Array<Node>& top) const
    {
        const Wall& wall = m_walls[index];
        for (int end : {0, 1}) {
            const int corner = end ? top.count() - 1 : 0;
            const Node stop = top[corner], inner = top[end ? corner - 1 : 1];
            if (std::fabs(inner.x - stop.x) > 1e-3 || inner.level < stop.level + 1e-3)
                continue;
            const std::optional<Partner> partner = partnerAt(index, end);
            if (!partner || partner->spread < 1e-3)
                continue;
            double a, b;
            int met;
            meetingLine(wall, partner->wall, a, b);
            const double level = follow(wall, wall.start - wall.along * (a / b), wall.ahead + wall.along * (1 / b),
                                        stop.level + 5e-4 / partner->spread, m_reach, met, {});
            top.insertAfter({(level - a) / b, level, met, met}, end ? corner - 1 : 0);
        }
    }

    double m_reach;
    Array<Wall> m_walls;
    Array<int> m_wallOfPoint, m_firstPoint;
    std::unique_ptr<BoxTree> m_tree;
    int m_tries = 0;           // to find corners, for all walls
    Array<Corner> m_corners;   // at the start of each wall
    Array<Array<Node>> m_tops; // while the fronts are followed; then their nodes in one list
    Array<Node> m_nodes;
    Array<int> m_firstNode; // of each wall, and the end
};

FaceWalls::FaceWalls(const Array<Ring>& loops, double outward, double inward, double sharpestInward) : m_loops(loops)
{
    const double sharpestOutward = 12; // corners below 10 degrees are cut off: slivers would become long spikes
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

// The line through the nodes, with further ones where it passes a level, and without the corners beyond all of them.
void addLevels(std::span<const Node> top, const Array<double>& levels, Array<Node>& out)
{
    const double last = levels.count() ? *levels.fromEnd(0) : 1e20;
    out.clear();
    out.append(top[0]);
    for (size_t i = 1; i < top.size(); i++) {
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
        if (b.level <= last || i + 1 == top.size())
            out.append(b);
    }
}

// Collects the points of one loop, edge after edge.
class LoopFollower
{
public:
    struct Side {
        const WallFronts* fronts; // null when they don't move
        const Array<double>& levels;
        WallPoint::Path WallPoint::*path;
    };

    LoopFollower(const Ring& ring, int loop, const Side& outward, const Side& inward, Array<WallPoint>& points)
        : m_ring(ring), m_loop(loop), m_sides{outward, inward}, m_points(points)
    {
        loopVertexNormals(ring, m_normals);
    }

    void followEdge(int i)
    {
        const double length = edgeLength(i);
        if (length <= Tiny)
            return;
        findStops(i, length);
        for (const Stop& stop : m_stops)
            m_points.append(pointAt(i, stop, length));
        m_before += length;
        for (const Side& side : m_sides)
            if (side.fronts)
                followCutCorner(side, side.fronts->cutBehind(side.fronts->wallAt(m_loop, i)));
    }

    void close()
    {
        if (m_points.count() == 0)
            return;
        m_points.append(m_points[0]);
        m_points.fromEnd(0)->u = m_before;
        for (WallPoint& point : m_points)
            point.u /= m_before;
    }

private:
    // A point of an edge and, when it stands for a corner in front of the wall, that node.
    struct Stop {
        double x;
        int side, node;
    };

    double edgeLength(int i) const
    {
        const int n = m_ring.count();
        return length(m_ring[(i + 1) % n] - m_ring[i % n]);
    }

    void findStops(int i, double length)
    {
        bool isDoubled = edgeLength(i + 1) <= Tiny; // then the corner has a point for each of its edges
        m_stops.clear();
        for (int side : {0, 1})
            if (const WallFronts* fronts = m_sides[side].fronts) {
                const int wall = fronts->wallAt(m_loop, i);
                isDoubled = isDoubled || fronts->cutBehind(wall) >= 0;
                addLevels(fronts->top(wall), m_sides[side].levels, m_tops[side]);
                for (int k = 1; k + 1 < m_tops[side].count(); k++)
                    m_stops.append({std::clamp(m_tops[side][k].x, 0.0, length), side, k});
            }
        m_stops.sort([](const Stop& a, const Stop& b) { return (a.x > b.x) - (a.x < b.x); });
        m_stops.insertAfter({0, -1, 0}, -1);
        if (isDoubled)
            m_stops.append({length, -1, 1});
    }

    WallPoint pointAt(int i, const Stop& stop, double length) const
    {
        const int next = (i + 1) % m_ring.count();
        const double t = stop.x / length;
        WallPoint point;
        point.place = m_ring[i] + (m_ring[next] - m_ring[i]) * t;
        point.normal = unit(m_normals[i] * (1 - t) + m_normals[next] * t);
        point.u = m_before + stop.x;
        point.isAdded = stop.x > 0 && stop.x < length;
        for (int side : {0, 1}) {
            const WallFronts* fronts = m_sides[side].fronts;
            if (!fronts)
                continue;
            const Array<Node>& top = m_tops[side];
            const Node node = stop.side == side ? top[stop.node]
                              : stop.side >= 0  ? nodeAbove(top, stop.x)
                              : stop.node       ? *top.fromEnd(0)
                                                : top[0];
            point.*m_sides[side].path = pathTo(fronts->wall(fronts->wallAt(m_loop, i)), stop.x, node);
        }
        return point;
    }

    // What spreads from a corner that is cut off lies between its two points.
    void followCutCorner(const Side& side, int cut)
    {
        if (cut < 0)
            return;
        const Wall& wall = side.fronts->wall(cut);
        addLevels(side.fronts->top(cut), side.levels, m_cutTop);
        WallPoint point = *m_points.fromEnd(0);
        point.normal = rightOf(wall.along);
        for (int k = 1; k + 1 < m_cutTop.count(); k++) {
            point.*side.path = pathTo(wall, 0, m_cutTop[k]);
            m_points.append(point);
        }
    }

    // From a place on the wall
    static WallPoint::Path pathTo(const Wall& wall, double x, const Node& node)
    {
        return {node.level > 0 ? wall.ahead + wall.along * ((node.x - x) / node.level) : Vec2(), node.level};
    }

    const Ring& m_ring;
    const int m_loop;
    const Side m_sides[2];
    Ring m_normals;
    Array<WallPoint>& m_points;
    Array<Stop> m_stops; // of the current edge, like the tops
    Array<Node> m_tops[2], m_cutTop;
    double m_before = 0; // length of the loop so far
};

}

void FaceWalls::follow(int loop, const Array<double>& outward, const Array<double>& inward,
                       Array<WallPoint>& points) const
{
    points.clear();
    LoopFollower follower(m_loops[loop], loop, {m_outward.get(), outward, &WallPoint::outward},
                          {m_inward.get(), inward, &WallPoint::inward}, points);
    for (int i = 0; i < m_loops[loop].count(); i++)
        follower.followEdge(i);
    follower.close();
}

void shrinkLoops(const Array<Ring>& loops, double distance, Array<Ring>& out)
{
    const FaceWalls walls(loops, 0, distance, 2); // sharp notches shall not cut through the stroke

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
