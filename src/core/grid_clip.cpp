#include "core/grid_clip.h"
#include "core/packed_mesh.h"
#include "core/plane.h"

#include <algorithm>
#include <cmath>

namespace
{

constexpr double samePlace = 0.001;
constexpr double maxCells = 100; // along one axis of a polygon: a greater one stays whole

struct Grid {
    const double* cellSize;
    const double* origin;
    const std::function<void(const ClipPolygon&)>& add;
};

void appendCorner(ClipPolygon& piece, const ClipCorner& corner)
{
    if (piece.corners.count() == 0 || length(piece.corners.fromEnd(0)->position - corner.position) > samePlace)
        piece.corners.append(corner);
}

// The corner where the edge from a to b meets a cell wall.
ClipCorner crossing(const ClipCorner& a, const ClipCorner& b, int axis, double wall)
{
    const double from = a.position.component(axis), to = b.position.component(axis);
    const double t = (wall - from) / (to - from);
    const auto between = [t](const Vec3& p, const Vec3& q) { return p * (1 - t) + q * t; };
    ClipCorner result = {between(a.position, b.position), between(a.texCoord, b.texCoord), between(a.normal, b.normal)};
    normalizeVec3(result.normal, result.normal);
    return result;
}

void clipAlong(const Grid& grid, int axis, ClipPolygon& polygon)
{
    Array<ClipCorner>& corners = polygon.corners;
    if (corners.count() > 1 && length(corners[0].position - corners.fromEnd(0)->position) <= samePlace)
        corners.setCount(corners.count() - 1);
    if (corners.count() < 3)
        return;
    const auto passOn = [&](ClipPolygon& piece) {
        if (axis == 2)
            grid.add(piece);
        else
            clipAlong(grid, axis + 1, piece);
    };
    const double size = grid.cellSize[axis], origin = grid.origin[axis];
    if (!(size > 0)) {
        passOn(polygon);
        return;
    }

    double low = 1e300, high = -1e300;
    for (const ClipCorner& corner : corners) {
        low = std::min(low, corner.position.component(axis));
        high = std::max(high, corner.position.component(axis));
    }
    const double first = std::floor((low - origin) / size), steps = std::floor((high - origin) / size) - first;
    if (!(steps < maxCells)) {
        passOn(polygon);
        return;
    }
    ClipPolygon piece;
    piece.group = polygon.group;
    piece.flags = polygon.flags;
    for (int i = 0; i <= steps; i++) {
        // A corner on a wall belongs to the cell above it.
        const double lower = origin + (first + i) * size, upper = lower + size;
        piece.corners.clear();
        const ClipCorner* p = corners.fromEnd(0);
        for (const ClipCorner& q : corners) {
            const double from = p->position.component(axis), to = q.position.component(axis);
            if (from >= lower && from < upper)
                appendCorner(piece, *p);
            // The walls that the edge meets, in its direction
            const bool meetsLower = (from < lower) != (to < lower), meetsUpper = (from < upper) != (to < upper);
            if (meetsUpper && from > to)
                appendCorner(piece, crossing(*p, q, axis, upper));
            if (meetsLower)
                appendCorner(piece, crossing(*p, q, axis, lower));
            if (meetsUpper && from < to)
                appendCorner(piece, crossing(*p, q, axis, upper));
            p = &q;
        }
        if (piece.corners.count() > 2)
            passOn(piece);
    }
}

}

void clipPolygonToGrid(const ClipPolygon& polygon, const double cellSize[3], const double origin[3],
                       const std::function<void(const ClipPolygon&)>& add)
{
    ClipPolygon copy = polygon;
    clipAlong({cellSize, origin, add}, 0, copy);
}

void PackedObjDB::copyClipped(const PackedObjDB& source, const double cellSize[3], const GroupTest& staysWhole)
{
    constexpr double origin[3] = {0, 0, 0};
    clear();
    flags = source.flags;
    ClipPolygon face;
    for (const PackedPolygon& polygon : source.polygons) {
        if (polygon.kind != MeshFace)
            continue;
        face.group = polygon.group;
        face.flags = polygon.flags;
        face.corners.clear();
        for (int i = 0; i < polygon.count; i++) {
            const PackedVertex& v = source.vertices[source.indices[polygon.firstIndex + i]];
            face.corners.append({Vec3(v.x, v.y, v.z), Vec3(v.u, v.v, 0), Vec3(v.nx, v.ny, v.nz)});
        }
        if (staysWhole(polygon.group))
            addClippedPolygon(face);
        else
            clipPolygonToGrid(face, cellSize, origin, [this](const ClipPolygon& piece) { addClippedPolygon(piece); });
    }
    clearSourceArrays();
}

void PackedObjDB::addClippedPolygon(const ClipPolygon& piece)
{
    Array<int> corners;
    for (const ClipCorner& corner : piece.corners)
        corners.append(addWeldedVertex(corner.position, corner.normal, corner.texCoord));
    if (corners.count() > 2)
        addPackedPolygon(corners.count(), corners.begin(), piece.group, piece.group, piece.flags);
}
