// Convex pieces of outlines and of the faces of a mesh.
//
// A piece grows as a fan from its first corner, as long as it stays convex and empty. When a corner of the shape lies
// in the fan's newest triangle, a doubled edge leads there: it splits the loop, or joins a hole to it. All tests of
// sides are exact: in doubles, a corner beside a diagonal is overlooked from both sides.
#include "core/convex_pieces.h"
#include "core/plane.h"
#include "core/poly_shape.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

namespace
{

constexpr double placeRange = 1 << 30; // so that a side fits into 64 bits

// Above 0 when c lies to the left of the line from a to b.
template <class Place>
int64_t side(const Place& a, const Place& b, const Place& c)
{
    return (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x);
}

template <class Place>
int64_t distanceSquared(const Place& a, const Place& b)
{
    return (b.x - a.x) * (b.x - a.x) + (b.y - a.y) * (b.y - a.y);
}

template <class Place>
bool samePlace(const Place& a, const Place& b)
{
    return a.x == b.x && a.y == b.y;
}

}

void PolyShape2::buildGrid()
{
    Box2 box;
    for (int i = 0; i < links.count(); i++)
        if (isLive(i))
            box.extend(pointOf(i).x, pointOf(i).y);
    const double extent = std::max(box.xmax - box.xmin, box.ymax - box.ymin);
    const double scale = extent > 0 ? placeRange / extent : 0;

    m_notes.clear();
    m_notes.setCount(links.count());
    m_starts = {};
    for (int i = 0; i < links.count(); i++) {
        if (!isLive(i))
            continue;
        m_notes[i].x = std::llround((pointOf(i).x - box.xmin) * scale);
        m_notes[i].y = std::llround((pointOf(i).y - box.ymin) * scale);
        if (links[i].next >= 0)
            m_notes[links[i].next].previous = i;
    }
    separateTouchingCorners();

    m_linkLimit = 3 * links.count();
    m_gridLinks.clear();
    Array<Vec2> places;
    for (int i = 0; i < links.count(); i++) {
        if (!isLive(i))
            continue;
        m_starts.push(i);
        m_gridLinks.append(i);
        places.append({double(m_notes[i].x), double(m_notes[i].y)});
    }
    const int cells = 1 + int(std::sqrt(places.count()));
    m_grid.build(places, cells, cells);
}

// Where corners share a place, joins each edge that comes in to the one that goes out beside it, so that no corner has
// edges of another one inside its angle.
void PolyShape2::separateTouchingCorners()
{
    Array<int> order;
    for (int i = 0; i < links.count(); i++) {
        // First, corners that stand twice in a row become one.
        for (int next = links[i].next; isLive(i) && isLive(next) && next != i && samePlace(m_notes[i], m_notes[next]);
             next = links[i].next) {
            setNext(i, links[next].next);
            links[next] = LoopLink();
        }
        if (isLive(i) && links[i].next >= 0 && m_notes[i].previous >= 0)
            order.append(i);
    }
    const auto place = [&](int link) { return std::pair(m_notes[link].x, m_notes[link].y); };
    std::stable_sort(order.begin(), order.end(), [&](int a, int b) { return place(a) < place(b); });

    struct Edge {
        int link;
        int far; // the link at its other end
        bool out;
    };
    Array<Edge> edges;
    Array<int> open;
    for (int first = 0, end; first < order.count(); first = end) {
        edges.clear();
        for (end = first; end < order.count() && place(order[end]) == place(order[first]); end++) {
            const int link = order[end];
            if (!isLive(link))
                continue;
            edges.append({link, m_notes[link].previous, false});
            edges.append({link, links[link].next, true});
        }
        if (edges.count() <= 2)
            continue;
        // Counter-clockwise. Of a doubled edge, the one that comes in is first: between them nothing is filled.
        const LinkNote& centre = m_notes[order[first]];
        const auto isUpper = [&](const LinkNote& p) { return p.y > centre.y || (p.y == centre.y && p.x > centre.x); };
        std::stable_sort(edges.begin(), edges.end(), [&](const Edge& a, const Edge& b) {
            const LinkNote &p = m_notes[a.far], &q = m_notes[b.far];
            if (isUpper(p) != isUpper(q))
                return isUpper(p);
            const int64_t turn = side(centre, p, q);
            return turn != 0 ? turn > 0 : a.out < b.out;
        });
        open.clear();
        for (int lap = 0; lap < 2; lap++)
            for (Edge& edge : edges) {
                if (edge.out && lap == 0) {
                    open.append(edge.far);
                } else if (!edge.out && edge.link >= 0 && open.count()) {
                    setNext(edge.link, *open.fromEnd(0));
                    open.setCount(open.count() - 1);
                    edge.link = -1;
                }
            }
    }
}

// The corner inside the triangle to which the fan has to turn, or -1. `last` has come before `next`.
int PolyShape2::linkInTriangle(int first, int last, int next) const
{
    const LinkNote &p = m_notes[first], &l = m_notes[last], &d = m_notes[next];
    const int64_t onDiagonal = links[next].next == first ? 1 : 0; // there the diagonal is an edge: corners may touch it
    Array<int> candidates;
    m_grid.query(std::min({p.x, l.x, d.x}), std::max({p.x, l.x, d.x}), std::min({p.y, l.y, d.y}),
                 std::max({p.y, l.y, d.y}), candidates);

    int found = -1;
    int64_t height = 0, distance = 0;
    for (int item : candidates) {
        for (int link = m_gridLinks[item]; link >= 0; link = m_notes[link].twin) {
            const LinkNote& x = m_notes[link];
            if (!isLive(link) || x.previous < 0 || samePlace(x, p) || samePlace(x, l) || samePlace(x, d))
                continue;
            const int64_t newHeight = side(d, p, x);
            if (side(p, l, x) <= 0 || side(l, d, x) <= 0 || newHeight < onDiagonal ||
                (found >= 0 && newHeight < height))
                continue;
            const LinkNote &a = m_notes[x.previous], &b = m_notes[links[link].next];
            const bool leftOfIn = side(a, x, l) > 0, leftOfOut = side(x, b, l) > 0;
            if (side(a, x, b) > 0 ? !(leftOfIn && leftOfOut) : !(leftOfIn || leftOfOut))
                continue; // the corner is open to another side
            const int64_t newDistance = distanceSquared(l, x);
            if (found < 0 || newHeight > height || newDistance < distance) {
                found = link;
                height = newHeight;
                distance = newDistance;
            }
        }
    }
    return found;
}

// Makes the largest piece that begins at a link. False when the loop is broken.
bool PolyShape2::growPiece(int start, int max, Array<int>& piece)
{
    piece.clear();
    piece.append(start);
    while (piece.count() < max) {
        const int last = *piece.fromEnd(0), next = links[last].next;
        if (next == start)
            break;
        if (!isLive(next)) {
            printf("ASSERTION: prec list contains deleted entry.\n");
            return false;
        }
        if (piece.count() >= 2) {
            const LinkNote &p0 = m_notes[start], &p1 = m_notes[piece[1]], &d = m_notes[next];
            const LinkNote &k = m_notes[*piece.fromEnd(1)], &l = m_notes[last];
            if (side(k, l, d) < 0 || side(p0, l, d) <= 0 || side(p0, p1, d) < 0)
                break;
            const int inside = linkInTriangle(start, last, next);
            if (inside >= 0) {
                splitLoop(last, inside);
                continue;
            }
        }
        piece.append(next);
    }
    return true;
}

int PolyShape2::extractConvexPiece(Array<int>& out, int max)
{
    if (m_notes.count() != links.count())
        buildGrid();
    while (!m_starts.empty()) {
        const int start = m_starts.top();
        m_starts.pop();
        if (!isLive(start))
            continue;
        if (!growPiece(start, max, out))
            return -1;
        const int n = out.count(), last = out[n - 1];
        const bool wholeLoop = links[last].next == start;
        if (n < 3 && !wholeLoop)
            continue;
        if (!wholeLoop)
            setNext(start, last);
        for (int i = 0; i < n; i++) {
            const int link = out[i];
            out[i] = links[link].pointIndex;
            if (wholeLoop || (i > 0 && i < n - 1))
                links[link] = LoopLink();
        }
        if (n >= 3)
            return 1;
    }
    out.clear();
    return 0;
}

bool PolyShape2::takePiece(Array<int>& corners)
{
    constexpr int maxCorners = 256;
    if (links.count() > m_linkLimit || extractConvexPiece(corners, maxCorners) <= 0) {
        if (!extractLoop(corners, INT32_MAX))
            return false;
        printf("extractPolygon exception, extractLoop called.\n");
    }
    // A way there and back again leaves a spike.
    const int n = corners.count();
    for (int i = 0; i < n; i++)
        if (corners[i] == corners[(i + 2) % n])
            corners[(i + 1) % n] = corners[i];
    int kept = 0;
    for (int corner : corners)
        if (kept == 0 || points[corner] != points[corners[kept - 1]])
            corners[kept++] = corner;
    if (kept > 1 && points[corners[0]] == points[corners[kept - 1]])
        kept--;
    corners.setCount(kept);
    return true;
}

void extractPolygon(const GeometryInterface& source, GeometryInterface& destination)
{
    copyVertexTables(source, destination);
    PolygonRecord face, part;
    PolyShape2 shape;
    Array<Vec3> positions;
    Array<Vec2> flat;
    Array<int> piece;
    for (int i = 0; i < source.polygonCount(); i++) {
        readPolygon(source, i, face);
        const int n = face.positions.count();
        positions.setCount(n);
        for (int j = 0; j < n; j++)
            source.getVertex(positions[j], face.positions[j]);
        Plane plane;
        if (plane.fitPolygon(positions) < 0)
            continue;

        const Vec3 normal = plane.normal();
        Vec3 e, f;
        normalizeVec3(e, cross(std::abs(normal.x) > std::abs(normal.y) ? Vec3(0, 1, 0) : Vec3(1, 0, 0), normal));
        normalizeVec3(f, cross(normal, e));
        flat.clear();
        for (const Vec3& p : positions)
            flat.append({dot(p - positions[0], e), dot(p - positions[0], f)});

        const auto add = [&](const PolygonRecord& polygon) {
            destination.addPolygon(MeshFace, face.group, polygon.positions.count(), polygon.positions.begin(),
                                   polygon.texCoords.count(), polygon.texCoords.begin(), polygon.normals.count(),
                                   polygon.normals.begin(), -1);
        };
        bool convex = true;
        for (int j = 0; j < n && convex; j++)
            convex = cross(flat[(j + 1) % n] - flat[j], flat[(j + 2) % n] - flat[(j + 1) % n]) > 0;
        if (convex) {
            add(face);
            continue;
        }

        shape.reset();
        shape.addLoop(flat, flat);
        shape.buildGrid();
        while (shape.takePiece(piece)) {
            if (piece.count() < 3)
                continue;
            const auto pick = [&](const Array<int>& from, Array<int>& to) {
                to.clear();
                for (int corner : piece)
                    if (from.count())
                        to.append(from[corner]);
            };
            pick(face.positions, part.positions);
            pick(face.texCoords, part.texCoords);
            pick(face.normals, part.normals);
            add(part);
        }
    }
}
