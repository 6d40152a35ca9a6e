#include "modeling/ring_offset.h"

#include "modeling/box_tree.h"

#include <algorithm>
#include <cmath>

namespace
{

// The edges of a ring, found by their place. Those shorter than 0.001 are left out.
class EdgeFinder
{
public:
    explicit EdgeFinder(const Ring& ring) : m_ring(ring), m_tree(boxes(ring)) {}

    bool isNear(int i, const Vec2& p, double distance) const
    {
        const Vec2 start = m_ring[i], way = m_ring[(i + 1) % m_ring.count()] - start, toPoint = p - start;
        const double lengthSquared = dot(way, way), along = dot(toPoint, way);
        if (along > 0 && along < lengthSquared) {
            const double across = cross(way, toPoint);
            return across * across < distance * distance * lengthSquared;
        }
        const Vec2 toEnd = along > 0 ? toPoint - way : toPoint;
        return dot(toEnd, toEnd) < distance * distance;
    }

    // The first edge nearer than the distance, or -1.
    int firstNear(const Vec2& p, double distance) const
    {
        return m_tree.find(
            [&](const Box2& box) {
                const double dx = std::max({box.xmin - p.x, 0.0, p.x - box.xmax});
                const double dy = std::max({box.ymin - p.y, 0.0, p.y - box.ymax});
                return dx * dx + dy * dy < distance * distance;
            },
            [&](int i) { return isNear(i, p, distance); });
    }

private:
    static Array<Box2> boxes(const Ring& ring)
    {
        Array<Box2> boxes;
        boxes.setCount(ring.count());
        for (int i = 0; i < ring.count(); i++) {
            const Vec2 &a = ring[i], &b = ring[(i + 1) % ring.count()];
            if (dot(b - a, b - a) < 0.001 * 0.001)
                continue;
            boxes[i].extend(a.x, a.y);
            boxes[i].extend(b.x, b.y);
        }
        return boxes;
    }

    const Ring& m_ring;
    BoxTree m_tree;
};

const double shortEdge = 0.01;

double edgeLength(const Ring& ring, int i) // of the edge that leaves point i
{
    const int n = ring.count();
    return length(ring[(i + 1) % n] - ring[(i + n) % n]);
}

// Where the two edges at a corner meet after they have moved to the right by 1.
Vec2 mitre(const Vec2& arriving, const Vec2& leaving)
{
    const double straight = dot(arriving, leaving);
    if (straight > 0.9999 || straight < -0.99999) // nearly straight on, or straight back
        return rightOf(leaving);
    return rightOf(arriving + leaving) * (1 / (1 + straight));
}

void movePoints(const Ring& ring, const Ring& arriving, const Ring& leaving, double d, Ring& out)
{
    const double cos30 = 0.8660254;
    out.setCount(ring.count());
    for (int i = 0; i < ring.count(); i++) {
        const Vec2 &a = arriving[i], &b = leaving[i];
        Vec2 move = mitre(a, b);
        // A doubled corner that opens outward: each point moves with its own edge, and the two ways cross.
        if (d >= 0 && cross(a, b) < 0 && dot(a, b) < cos30) {
            if (edgeLength(ring, i - 1) < shortEdge)
                move = rightOf(b);
            else if (edgeLength(ring, i) < shortEdge)
                move = rightOf(a);
        }
        out[i] = ring[i] + move * d;
    }
}

// Mends a ring that was moved outward. What lies too near to the old one has passed through what came from elsewhere.
class FoldMender
{
public:
    FoldMender(const Ring& ring, double distance, Ring& moved)
        : m_ring(ring), m_moved(moved), m_distance(distance), m_near(0.999 * distance), m_edges(ring)
    {
        for (const Vec2& p : moved)
            m_isGood.append(!isNear(p));
    }

    void mend(const Ring& arriving, const Ring& leaving)
    {
        int good = m_isGood.indexOf(true);
        if (good < 0)
            good = saveCorner(arriving, leaving);
        if (good >= 0)
            return collapseRuns(good);
        Vec2 centre;
        for (const Vec2& p : m_ring)
            centre = centre + p * (1.0 / m_ring.count());
        std::fill(m_moved.begin(), m_moved.end(), centre);
    }

private:
    bool isNear(const Vec2& p) const { return m_edges.firstNear(p, m_near) >= 0; }

    // Without a good point, the two of a doubled corner may have one where their edges meet. Answers the last such
    // point, or -1.
    int saveCorner(const Ring& arriving, const Ring& leaving)
    {
        int saved = -1;
        for (int i = 0; i < m_ring.count(); i++) {
            const Vec2 &a = arriving[i], &b = leaving[i];
            if (cross(a, b) >= std::sin(-0.1745329277777778) || edgeLength(m_ring, i) >= shortEdge ||
                dot(a, b) > 0.9999)
                continue;
            const Vec2 p = m_ring[i] + mitre(a, b) * m_distance;
            if (isNear(p))
                continue;
            saved = (i + 1) % m_ring.count();
            m_moved[i] = m_moved[saved] = p;
            m_isGood[i] = m_isGood[saved] = true;
        }
        return saved;
    }

    // Each run of bad points becomes one: where the ring crosses itself.
    void collapseRuns(int start)
    {
        const int n = m_ring.count();
        Array<char> isBadHalfway(n); // to the next point
        for (int i = 0; i < n; i++) {
            const int next = (i + 1) % n;
            isBadHalfway.append(!m_isGood[i] && !m_isGood[next] && isNear((m_moved[i] + m_moved[next]) * 0.5));
        }
        for (int k = start; k < start + n;) {
            const int i = k % n, previous = (k + n - 1) % n;
            if (m_isGood[i] || (!m_isGood[previous] && isBadHalfway[previous])) {
                k++;
                continue;
            }
            int end = k + 1;
            while (end < k + n && !m_isGood[end % n] && isBadHalfway[(end - 1) % n])
                end++;
            const Vec2 from = m_isGood[previous] ? m_moved[previous] : (m_moved[previous] + m_moved[i]) * 0.5;
            int edge;
            const Vec2 crossing = lastGoodPlace(from, m_moved[i], edge);
            const int gap = std::abs(end - (edge + 1)) % n;
            if (std::min(gap, n - gap) > 5) { // that edge lies elsewhere
                k++;
                continue;
            }
            for (; k < end; k++)
                m_moved[k % n] = crossing;
        }
    }

    // How far one gets from a good place towards a bad one, and which edge is near then.
    Vec2 lastGoodPlace(const Vec2& from, const Vec2& to, int& edge) const
    {
        double low = 0, high = 1;
        edge = -1;
        while (high - low > 0.001) {
            const double middle = (low + high) / 2;
            const Vec2 p = from + (to - from) * middle;
            if (edge < 0 || !m_edges.isNear(edge, p, m_near)) {
                const int other = m_edges.firstNear(p, m_near);
                if (other < 0) {
                    low = middle;
                    continue;
                }
                edge = other;
            }
            high = middle;
        }
        return from + (to - from) * low;
    }

    const Ring& m_ring;
    Ring& m_moved;
    double m_distance, m_near;
    EdgeFinder m_edges;
    Array<char> m_isGood; // per point of the moved ring
};

}

void edgeDirections(const Ring& ring, Ring& arriving, Ring& leaving)
{
    const int n = ring.count();
    arriving.setCount(n);
    leaving.setCount(n);
    Vec2 last;
    for (int i = 0; i < 2 * n; i++) { // the second time round, `last` is known from the start
        const Vec2 way = ring[(i + 1) % n] - ring[i % n];
        arriving[i % n] = last;
        if (dot(way, way) > 1e-18)
            last = unit(way);
    }
    for (int i = 2 * n - 1; i >= 0; i--) {
        const Vec2 way = ring[(i + 1) % n] - ring[i % n];
        if (dot(way, way) > 1e-18)
            last = unit(way);
        leaving[i % n] = last;
    }
}

void offsetRing(const Ring& ring, double distance, Ring& out)
{
    Ring arriving, leaving;
    edgeDirections(ring, arriving, leaving);
    movePoints(ring, arriving, leaving, distance, out);
    if (distance > 0 && ring.count() >= 3)
        FoldMender(ring, distance, out).mend(arriving, leaving);
}
