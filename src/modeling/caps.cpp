#include "modeling/caps.h"

#include <algorithm>

namespace
{

// The tiles of a cap, numbered from 1 row by row.
struct TileGrid {
    TileGrid(const CapOptions& options, const Box2& box)
        : width(options.meshingOn ? options.tileWidth : 0), height(options.meshingOn ? options.tileHeight : 0)
    {
        // A side without a width isn't cut.
        column = width > 0 ? int(box.xmin / width - 0.5) : 0;
        row = height > 0 ? int(box.ymin / height - 0.5) : 0;
        columns = width > 0 ? int(box.xmax / width + 0.5) - column + 1 : 1;
        rows = height > 0 ? int(box.ymax / height + 0.5) - row + 1 : 1;
    }
    int tileAt(const Vec2& p) const
    {
        const int x = width > 0 ? int((p.x - column * width) / width) : 0;
        const int y = height > 0 ? int((p.y - row * height) / height) : 0;
        return y * columns + x + 1;
    }

    double width, height;
    int column, row, columns, rows;
};

}

void buildCaps(const CapOptions& options, const PolyShape2& face, PackedObjDB& mesh)
{
    mesh.clear();
    if (!(options.parts & (FrontPart | BackPart)))
        return;
    PolyShape2 shape = face;
    shape.mergeNearVertices(0.001);
    if (options.meshingOn)
        shape.sliceAtGrid(options.tileWidth, options.tileHeight, 0, 0, false);
    shape.removeCollinear(0.001);
    if (shape.points.count() == 0)
        return;

    Box2 box;
    for (const Vec2& p : shape.points)
        box.extend(p.x, p.y);
    const double width = box.xmax - box.xmin, height = box.ymax - box.ymin;
    const bool hasBack = options.depth > 0;
    for (int side = 1; side >= (hasBack ? -1 : 1); side -= 2) // 1 the front, -1 the mirrored back
        for (const Vec2& p : shape.points) {
            const double u = width > 0 ? (p.x - box.xmin) / width : 0, v = height > 0 ? (p.y - box.ymin) / height : 0;
            mesh.addPackedVertex(float(p.x), float(p.y), float(side * options.depth / 2), float(side > 0 ? u : 1 - u),
                                 float(v), 0, 0, float(side));
        }

    const TileGrid tiles(options, box);
    const int backVertices = shape.points.count();
    Array<int> piece;
    auto addPiece = [&](int part, int firstVertex, int material, int tile) {
        if (!(options.parts & part))
            return;
        Array<int> corners;
        for (int corner : piece)
            corners.append(firstVertex + corner);
        if (part == BackPart)
            std::reverse(corners.begin(), corners.end());
        mesh.addPackedPolygon(corners.count(), corners.begin(), material, material, tile);
    };
    shape.buildGrid();
    while (shape.takePiece(piece)) {
        if (piece.count() < 3)
            continue;
        Vec2 centre;
        for (int corner : piece)
            centre = centre + shape.points[corner] * (1.0 / piece.count());
        const int tile = options.meshingOn ? tiles.tileAt(centre) : 1;
        addPiece(FrontPart, 0, options.frontMaterial, tile);
        if (hasBack)
            addPiece(BackPart, backVertices, options.backMaterial, tile + tiles.rows * tiles.columns);
    }
}

void addBorderPoints(Array<Vec2>& places, double z, int capPolygons, PackedObjDB& mesh)
{
    if (places.count() == 0)
        return;
    const double samePlace = 0.0001;
    std::sort(places.begin(), places.end(), [](const Vec2& a, const Vec2& b) { return a.x < b.x; });
    struct Stop {
        double along;
        Vec2 place;
    };
    Array<Stop> stops; // on one edge
    Array<int> corners;
    for (int i = 0; i < capPolygons; i++) {
        const PackedPolygon polygon = mesh.polygons[i];
        auto vertexAt = [&](int k) { return mesh.indices[polygon.firstIndex + k % polygon.count]; };
        if (mesh.vertices[vertexAt(0)].z != float(z))
            continue;
        corners.clear();
        for (int k = 0; k < polygon.count; k++) {
            corners.append(vertexAt(k));
            const PackedVertex a = mesh.vertices[vertexAt(k)], b = mesh.vertices[vertexAt(k + 1)];
            const double left = std::min(a.x, b.x) - samePlace, right = std::max(a.x, b.x) + samePlace;
            const Vec2* p = std::lower_bound(places.begin(), places.end(), left,
                                             [](const Vec2& place, double x) { return place.x < x; });
            if (p == places.end() || p->x > right)
                continue;
            const Vec2 start = {a.x, a.y}, way = Vec2{b.x, b.y} - start, along = unit(way);
            const double size = length(way);
            stops.clear();
            for (; p != places.end() && p->x <= right; p++) {
                const double x = dot(*p - start, along);
                if (x > samePlace && x < size - samePlace && std::fabs(cross(along, *p - start)) < samePlace)
                    stops.append({x, *p});
            }
            std::sort(stops.begin(), stops.end(), [](const Stop& a, const Stop& b) { return a.along < b.along; });
            double last = 0;
            for (const Stop& stop : stops) {
                if (stop.along < last + samePlace)
                    continue;
                last = stop.along;
                const float t = float(stop.along / size);
                corners.append(mesh.addPackedVertex(float(stop.place.x), float(stop.place.y), a.z,
                                                    a.u + t * (b.u - a.u), a.v + t * (b.v - a.v), a.nx, a.ny, a.nz));
            }
        }
        const int n = corners.count();
        if (n == polygon.count)
            continue;
        // Triangles round the middle: in a fan from a corner some would have no area.
        PackedVertex middle = mesh.vertices[corners[0]];
        middle.x = middle.y = middle.u = middle.v = 0;
        for (int corner : corners) {
            const PackedVertex& v = mesh.vertices[corner];
            middle.x += v.x / n;
            middle.y += v.y / n;
            middle.u += v.u / n;
            middle.v += v.v / n;
        }
        const int centre = mesh.vertices.append(middle);
        for (int k = 0; k < n; k++) {
            const int triangle[] = {centre, corners[k], corners[(k + 1) % n]};
            mesh.addPackedPolygon(3, triangle, polygon.group, polygon.altGroup, polygon.flags);
        }
        mesh.polygons[i] = *mesh.polygons.fromEnd(0);
        mesh.polygons.setCount(mesh.polygons.count() - 1);
    }
}
