#include "modeling/ring_offset.h"

#include "modeling/box_tree.h"
#include "modeling/unit_vector.h"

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

// Where the two edges at a corner meet after they have moved to the right by 1.
Vec2 mitre(const Vec2& arriving, const Vec2& leaving)
{
    const double straight = dot(arriving, leaving);
    if (straight > 0.9999 || straight < -0.99999) // nearly straight on, or straight back
        return rightOf(leaving);
    return rightOf(arriving + leaving) * (1 / (1 + straight));
}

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

void offsetRing(const Ring& ring, double d, Ring& out)
{
    const int n = ring.count();
    out.setCount(n);
    static Ring arriving, leaving;
    edgeDirections(ring, arriving, leaving);
    auto edgeLength = [&](int i) {
        const Vec2 way = ring[(i + 1) % n] - ring[(i + n) % n];
        return std::sqrt(dot(way, way));
    };
    const double shortEdge = 0.01, cos30 = 0.8660254;
    for (int i = 0; i < n; i++) {
        const Vec2 &a = arriving[i], &b = leaving[i];
        Vec2 move = mitre(a, b);
        // A doubled corner that opens outward: each point moves with its own edge, and the two ways cross.
        if (d >= 0 && cross(a, b) < 0 && dot(a, b) < cos30) {
            if (edgeLength(i - 1) < shortEdge)
                move = rightOf(b);
            else if (edgeLength(i) < shortEdge)
                move = rightOf(a);
        }
        out[i] = ring[i] + move * d;
    }
    if (d <= 0 || n < 3)
        return;

    // What lies too near to the ring has passed through what came from elsewhere.
    const EdgeFinder edges(ring);
    const double near = 0.999 * d;
    Array<char> valid(n), halfway(n);
    int first = -1;
    for (int i = 0; i < n; i++) {
        valid.append(edges.firstNear(out[i], near) < 0);
        if (valid[i] && first < 0)
            first = i;
    }
    if (first < 0) {
        for (int i = 0; i < n; i++) {
            const Vec2 &a = arriving[i], &b = leaving[i];
            if (cross(a, b) >= std::sin(-0.1745329277777778) || edgeLength(i) >= shortEdge || dot(a, b) > 0.9999)
                continue;
            const Vec2 p = ring[i] + mitre(a, b) * d;
            if (edges.firstNear(p, near) >= 0)
                continue;
            first = (i + 1) % n;
            out[i] = out[first] = p;
            valid[i] = valid[first] = true;
        }
        if (first < 0) {
            Vec2 centre;
            for (const Vec2& p : ring)
                centre = centre + p * (1.0 / n);
            std::fill(out.begin(), out.end(), centre);
            return;
        }
    }
    for (int i = 0; i < n; i++) {
        const int next = (i + 1) % n;
        halfway.append(!valid[i] && !valid[next] && edges.firstNear((out[i] + out[next]) * 0.5, near) >= 0);
    }
    for (int k = first; k < first + n;) {
        const int i = k % n, previous = (k + n - 1) % n;
        if (valid[i] || (!valid[previous] && halfway[previous])) {
            k++;
            continue;
        }
        // From a good place towards this point, as far as nothing is near.
        const Vec2 from = valid[previous] ? out[previous] : (out[previous] + out[i]) * 0.5, way = out[i] - from;
        double low = 0, high = 1;
        int found = -1;
        while (high - low > 0.001) {
            const double middle = (low + high) / 2;
            const Vec2 p = from + way * middle;
            if (found < 0 || !edges.isNear(found, p, near)) {
                const int other = edges.firstNear(p, near);
                if (other < 0) {
                    low = middle;
                    continue;
                }
                found = other;
            }
            high = middle;
        }
        int end = k + 1;
        while (end < k + n && !valid[end % n] && halfway[(end - 1) % n])
            end++;
        const int gap = std::abs(end - (found + 1)) % n;
        if (std::min(gap, n - gap) > 5) {
            k++;
            continue;
        }
        for (int j = k; j < end; j++)
            out[j % n] = from + way * low;
        k = end;
    }
}
