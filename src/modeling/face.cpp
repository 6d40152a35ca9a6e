#include "modeling/face.h"

#include "modeling/box_tree.h"
#include "modeling/ring_offset.h"
#include "modeling/wall_fronts.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

// Smaller loops are specks that an offset would make visible.
static constexpr double leastLoopArea = 0.001;

static double signedArea(const Ring& ring)
{
    double sum = 0;
    for (int i = 0; i < ring.count(); i++)
        sum += cross(ring[i] - ring[0], ring[(i + 1) % ring.count()] - ring[0]);
    return sum / 2;
}

// Whether edges touch that aren't neighbours.
static bool meetsItself(const Ring& ring)
{
    const int n = ring.count();
    auto end = [&](int edge) -> const Vec2& { return ring[(edge + 1) % n]; };
    Array<Box2> boxes;
    boxes.setCount(n);
    for (int i = 0; i < n; i++)
        for (const Vec2& p : {ring[i], end(i)})
            boxes[i].extend(p.x, p.y);
    const BoxTree tree(boxes);
    auto reachesLineOf = [&](int edge, int other) {
        const Vec2 way = end(edge) - ring[edge];
        return cross(way, ring[other] - ring[edge]) * cross(way, end(other) - ring[edge]) <= 0;
    };
    for (int i = 0; i < n; i++) {
        const Box2& own = boxes[i];
        auto isNear = [&](const Box2& box) {
            return box.xmin <= own.xmax && box.xmax >= own.xmin && box.ymin <= own.ymax && box.ymax >= own.ymin;
        };
        auto touches = [&](int other) {
            return other > i + 1 && (other + 1) % n != i && reachesLineOf(i, other) && reachesLineOf(other, i);
        };
        if (tree.find(isNear, touches) >= 0)
            return true;
    }
    return false;
}

// Drawing programs also fill what a contour that crosses itself runs round the other way, as one half of an 8. Each
// such part becomes a loop of its own.
static void addContour(const Ring& points, const Ring& normals, PolyShape2& face)
{
    Ring way = points;
    for (int i = way.count() - 1; i >= 0; i--) // doubled corners
        if (way[i] == way[(i + 1) % way.count()])
            way.removeRange(i, 1);
    if (meetsItself(way)) {
        LoopList sides[2]; // what lies to its left, and to its right
        double areas[2] = {0, 0};
        for (int side : {0, 1}) {
            LoopList one;
            one.append(way);
            PolyShape2 shape;
            shape.setLoops(one);
            shape.mergeOverlaps();
            sides[side] = LoopList(shape);
            for (const Ring& part : sides[side])
                areas[side] += signedArea(part);
            std::reverse(way.begin(), way.end());
        }
        const double speck = std::max(leastLoopArea, 0.0001 * (areas[0] + areas[1])); // where a curve overshoots
        if (std::min(areas[0], areas[1]) > speck) {
            Ring partNormals;
            for (const LoopList& side : sides)
                for (const Ring& part : side) {
                    loopVertexNormals(part, partNormals);
                    face.addLoop(part, partNormals);
                }
            return;
        }
    }
    if (std::fabs(signedArea(points)) >= leastLoopArea)
        face.addLoop(points, normals);
}

void buildFace(const FaceOptions& options, const Shape2DB& outline, PolyShape2& face)
{
    face.reset();
    for (int i = 0; i < outline.polygonCount(); i++) {
        const Shape2Polygon& polygon = outline.polygon(i);
        const int n = polygon.points.count();
        if (n < 3)
            continue;
        if (polygon.normals.count() != n) {
            std::printf("missing normals on profile.\n");
            continue;
        }
        // Every loop begins at its lowest point, the leftmost one among equals.
        int start = 0;
        for (int k = 1; k < n; k++) {
            const Vec2 &p = *outline.point(polygon.points[k]), &lowest = *outline.point(polygon.points[start]);
            if (p.y < lowest.y || (p.y == lowest.y && p.x < lowest.x))
                start = k;
        }
        Ring points, normals;
        for (int k = 0; k < n; k++) {
            points.append(*outline.point(polygon.points[(start + k) % n]));
            normals.append(unit(*outline.normal(polygon.normals[(start + k) % n])) * -1);
        }
        addContour(points, normals, face);
    }
    if (face.links.count() == 0)
        return;
    face.orientLoops();
    offsetAndSplitCorners(face, std::fabs(options.frontFaceOffset) <= 0.03 ? 0.03 : options.frontFaceOffset,
                          options.hardShadingAngle);
    if (options.spikeAngle != 0)
        face.chamferCorners(options.spikeAngle, options.pullBackDistance);
}

// Enters the corner behind the link once more, when it is sharp.
static void splitCorner(PolyShape2& shape, int link, double smoothCos)
{
    const int corner = shape.links[link].next;
    const int after = shape.isLive(corner) ? shape.links[corner].next : -1;
    if (!shape.isLive(link) || !shape.isLive(after))
        return;
    const Vec2 in = shape.pointOf(corner) - shape.pointOf(link), out = shape.pointOf(after) - shape.pointOf(corner);
    const double least = 0.0001 * 0.0001;
    if (dot(in, in) >= least && dot(out, out) >= least && dot(unit(in), unit(out)) < smoothCos)
        shape.links[link].next = shape.links.append({shape.links[corner].pointIndex, corner});
}

// Where a curve of a carelessly drawn font overshoots, the outline runs back a little way and on again. Nobody sees it,
// but a bevel would make a fin of it.
static void removeSpurs(Ring& ring)
{
    Box2 box;
    for (int i = ring.count() - 1; i >= 0; i--) {
        box.extend(ring[i].x, ring[i].y);
        if (ring.count() > 3 && ring[i] == ring[(i + 1) % ring.count()])
            ring.removeRange(i, 1);
    }
    const double longest = 0.01 * std::max(box.xmax - box.xmin, box.ymax - box.ymin), cos120 = -0.5;
    for (int i = 0; i < ring.count() && ring.count() > 4; i++) {
        const int n = ring.count(), next = (i + 1) % n;
        const Vec2 before = unit(ring[i] - ring[(i + n - 1) % n]), back = ring[next] - ring[i];
        const Vec2 on = unit(ring[(i + 2) % n] - ring[next]), way = unit(back);
        if (length(back) > longest || dot(before, way) > cos120 || dot(way, on) > cos120 ||
            cross(before, way) * cross(way, on) > 0)
            continue;
        ring[next] = ring[i] + back * 0.5;
        ring.removeRange(i--, 1);
    }
}

void offsetAndSplitCorners(PolyShape2& face, double distance, double hardShadingAngle)
{
    if (distance < 0)
        face.mergeOverlaps();
    Array<Ring> loops = LoopList(face), rings;
    for (Ring& loop : loops)
        removeSpurs(loop);
    if (distance < 0)
        shrinkLoops(loops, -distance, rings);
    else
        for (const Ring& loop : loops)
            offsetRing(loop, distance, rings[rings.addOne()]);
    PolyShape2 grown;
    Ring normals;
    for (Ring& moved : rings) {
        auto isApart = [](const Vec2& a, const Vec2& b) { return dot(b - a, b - a) > 0.0001; };
        int kept = 0;
        for (const Vec2& p : moved)
            if (kept == 0 || isApart(moved[kept - 1], p))
                moved[kept++] = p;
        if (kept > 1 && !isApart(moved[kept - 1], moved[0]))
            kept--;
        if (kept < 3)
            continue;
        moved.setCount(kept);
        loopVertexNormals(moved, normals);
        grown.addLoop(moved, normals);
    }
    grown.mergeOverlaps();

    const double smoothCos = std::cos(std::max(hardShadingAngle, 0.0) * 0.01745329278);
    for (int link = 0, n = grown.links.count(); link < n; link++)
        splitCorner(grown, link, smoothCos);
    face = grown;
}
