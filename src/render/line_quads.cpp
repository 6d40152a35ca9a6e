// Which edges of an object are drawn: its outline, its corners and creases; never the edges inside a smooth surface.
//
// Two lists are joined. The borders of the polygon groups hold every crease, since the faces on both sides of one don't
// share their vertices; but also seams where only the texture breaks off. The silhouette holds what separates faces
// that are seen from those that aren't. An edge may be in both lists, in both directions, and a hair beside itself.
#include "render/line_quads.h"

#include "core/place_finder.h"
#include "render/render_items.h"
#include "render/render_view.h"
#include "scene/material.h"
#include "scene/object.h"

#include <algorithm>
#include <cmath>

namespace
{

struct LineEdge {
    MeshEdge edge;
    bool isSilhouette;
    bool isCovered; // its triangle looks away from the eye, and what is behind the object doesn't show
    int low, high;  // the places of its ends
    bool forward;   // from low to high

    int lowVertex() const { return forward ? edge.start : edge.end; }
    int highVertex() const { return forward ? edge.end : edge.start; }
};

Vec3 normalOf(const PackedVertex& v)
{
    return unit({v.nx, v.ny, v.nz});
}

// A mesh whose polygons run clockwise, seen from the side of their normals
bool isReversed(const PackedObjDB& mesh)
{
    double sum = 0;
    for (const PackedPolygon& polygon : mesh.polygons)
        if (polygon.count > 2) {
            const int* corners = mesh.indices.at(polygon.firstIndex);
            const auto at = [&](int i) {
                const PackedVertex& v = mesh.vertices[corners[i]];
                return Vec3(v.x, v.y, v.z);
            };
            sum += dot(cross(at(1) - at(0), at(2) - at(0)), normalOf(mesh.vertices[corners[0]]));
        }
    return sum < 0;
}

// The vertices as they lie in the picture, so that triangles that face the eye run counter-clockwise
Array<Vec3f> facingPoints(const RenderItem& item, const RenderView& view, const std::vector<Vec3>& points)
{
    const Matrix4 toEye = item.world * view.toEye;
    const bool isMirrored = toEye.volume() < 0;
    const double side = isMirrored != isReversed(*item.mesh) ? -1 : 1;
    Array<Vec3f> facing(int(points.size()));
    for (Vec3 p : points) {
        p.z = view.perspective ? std::min(p.z, -view.nearClip) : p.z;
        const Vec3 place = view.project(p);
        facing.append({float(side * place.x), float(place.y), 0});
    }
    return facing;
}

// All candidates, with the same place for ends that lie within a ten-thousandth of the object's size.
std::vector<LineEdge> findEdges(const RenderItem& item, const DisplayGeometry& geometry, const Array<Vec3f>& facing)
{
    std::vector<LineEdge> edges;
    const auto looksAway = [&](const MeshEdge& edge) {
        const int* polygon = item.mesh->indices.at(item.mesh->polygons[edge.polygon].firstIndex);
        const Vec3f &a = facing[polygon[0]], &b = facing[polygon[edge.triangle + 1]],
                    &c = facing[polygon[edge.triangle + 2]];
        return (b.x - a.x) * (c.y - a.y) < (c.x - a.x) * (b.y - a.y);
    };
    const auto add = [&](const MeshEdge& edge, bool isSilhouette) {
        const RenderSurface* surface = item.surface(item.mesh->polygons[edge.polygon].group);
        if (surface && surface->lines) {
            const bool hides = !item.bothSides && surface->lines->style == MaterialX::HIDDENLINE;
            edges.push_back({edge, isSilhouette, hides && looksAway(edge), 0, 0, true});
        }
    };
    for (const MeshEdge& edge : geometry.silhouette)
        add(edge, true);
    for (const auto& [group, border] : geometry.edges)
        for (const MeshEdge& edge : border)
            add(edge, false);

    Array<PackedVertex> ends(int(edges.size()) * 2);
    Box3 box;
    for (const LineEdge& edge : edges)
        for (int vertex : {edge.edge.start, edge.edge.end}) {
            const PackedVertex& v = item.mesh->vertices[vertex];
            box.extend({v.x, v.y, v.z});
            ends.append(v);
        }
    const double size = std::max({box.xmax - box.xmin, box.ymax - box.ymin, box.zmax - box.zmin, 1e-30});
    for (PackedVertex& v : ends) {
        v.x = float((v.x - box.xmin) / size);
        v.y = float((v.y - box.ymin) / size);
        v.z = float((v.z - box.zmin) / size);
    }
    PlaceFinder places(ends);
    for (size_t i = 0; i < edges.size(); i++) {
        const int start = places.placeOf(int(2 * i)), end = places.placeOf(int(2 * i + 1));
        edges[i].low = std::min(start, end);
        edges[i].high = std::max(start, end);
        edges[i].forward = start < end;
    }
    return edges;
}

// Of all edges at one place the one to draw, or null.
const LineEdge* chooseEdge(const LineEdge* first, const LineEdge* last, const PackedObjDB& mesh)
{
    int surplus = 0;            // silhouettes: one and its reverse make an inner edge
    int directions[2] = {0, 0}; // borders
    bool isSmooth = true, isCovered = true;
    const LineEdge* border = nullptr;
    const auto agree = [&](int a, int b) {
        static const double oneDegree = std::cos(M_PI / 180);
        return dot(normalOf(mesh.vertices[a]), normalOf(mesh.vertices[b])) >= oneDegree;
    };
    for (const LineEdge* edge = first; edge != last; edge++) {
        if (edge->isSilhouette) {
            surplus += edge->forward ? 1 : -1;
            continue;
        }
        border = border ? border : edge;
        directions[edge->forward]++;
        isCovered = isCovered && edge->isCovered;
        isSmooth = isSmooth && agree(border->lowVertex(), edge->lowVertex()) &&
                   agree(border->highVertex(), edge->highVertex());
    }
    if (surplus)
        return std::find_if(first, last,
                            [=](const LineEdge& e) { return e.isSilhouette && e.forward == (surplus > 0); });
    // A seam, or an edge on the far side. (Its ends would show where the faces before it give way to the outline.)
    return directions[0] && directions[1] && (isSmooth || isCovered) ? nullptr : border;
}

// False for an edge that lies wholly before the near distance.
bool makeQuad(Vec3 a, Vec3 b, double width, const RenderView& view, LineQuad& out)
{
    const double nearest = view.nearClip;
    if (-a.z < nearest && -b.z < nearest)
        return false;
    const double cut = (nearest + a.z) / (a.z - b.z); // where the edge crosses it
    const Vec3 middle = a + (b - a) * cut;
    if (-a.z < nearest) {
        a = middle;
        out.cutStart = float(cut);
    } else if (-b.z < nearest) {
        b = middle;
        out.cutEnd = float(cut);
    }

    const Vec3 from = view.project(a), to = view.project(b);
    const Vec2 way{to.x - from.x, to.y - from.y};
    const double seenLength = length(way), half = width / 2;
    const Vec2 along = seenLength > 1e-6 ? way * (half / seenLength) : Vec2{half, 0}, side{-along.y, along.x};
    const auto corner = [&](const Vec3& end, const Vec2& shift) {
        return Vec3f(view.unproject({end.x + shift.x, end.y + shift.y, end.z - 0.001 * std::abs(end.z)}));
    };
    out.corners[0] = corner(from, side - along);
    out.corners[1] = corner(from, Vec2() - side - along);
    out.corners[2] = corner(to, along - side);
    out.corners[3] = corner(to, along + side);
    if (seenLength > 1e-6) {
        out.along[0] = float(-half / seenLength);
        out.along[1] = float(1 + half / seenLength);
    }
    if (view.perspective) {
        out.distance[0] = float(from.z);
        out.distance[1] = float(to.z);
    }
    return true;
}

}

double LineQuad::placeOnEdge(double place) const
{
    const double t = std::clamp(place, 0.0, 1.0), far = t * distance[0], near = (1 - t) * distance[1];
    return cutStart + (cutEnd - cutStart) * far / (far + near);
}

double LineQuad::alongAt(const RenderView& view, const Vec2& pixel) const
{
    Vec2 ends[2];
    for (int i = 0; i < 4; i++) {
        const Vec3 p = view.project(Vec3(corners[i]));
        ends[i / 2] = ends[i / 2] + Vec2{p.x, p.y} * 0.5;
    }
    const Vec2 way = ends[1] - ends[0];
    const double share = dot(pixel - ends[0], way) / std::max(dot(way, way), 1e-12);
    return along[0] + share * (along[1] - along[0]);
}

void buildLineQuads(const RenderItem& item, const RenderView& view, int samples, std::vector<LineQuad>& out)
{
    out.clear();
    if (!(item.lineWidth > 0))
        return;
    const std::vector<Vec3> points = eyePoints(item, view);
    const Array<Vec3f> facing = facingPoints(item, view, points);
    DisplayGeometrySettings settings;
    settings.requests =
        DisplayGeometrySettings::GroupEdges | DisplayGeometrySettings::Silhouette | DisplayGeometrySettings::Once;
    settings.facing = &facing;
    const DisplayGeometry* geometry = item.object->displayGeometry(item.quality, &settings);
    if (!geometry)
        return;

    std::vector<LineEdge> edges = findEdges(item, *geometry, facing);
    std::stable_sort(edges.begin(), edges.end(), [](const LineEdge& a, const LineEdge& b) {
        return a.low != b.low ? a.low < b.low : a.high < b.high;
    });
    for (const LineEdge *first = edges.data(), *end = first + edges.size(), *next; first != end; first = next) {
        next =
            std::find_if(first, end, [=](const LineEdge& e) { return e.low != first->low || e.high != first->high; });
        const LineEdge* chosen = first->low == first->high ? nullptr : chooseEdge(first, next, *item.mesh);
        if (!chosen)
            continue;
        const MeshEdge& edge = chosen->edge;
        const MaterialX& material = *item.surface(item.mesh->polygons[edge.polygon].group)->lines;
        const double extra = chosen->isSilhouette && material.getThickenSilhouette() ? material.getLineWidth2() : 0;
        LineQuad quad;
        quad.start = edge.start;
        quad.end = edge.end;
        quad.polygon = edge.polygon;
        quad.triangle = edge.triangle;
        if (makeQuad(points[size_t(edge.start)], points[size_t(edge.end)],
                     std::max((material.getLineWidth() + extra) * view.pixelScale, 1.0 / samples), view, quad))
            out.push_back(quad);
    }
}
