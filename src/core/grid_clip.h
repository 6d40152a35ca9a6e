// Cutting 3D polygons into the cells of a regular grid: slabs along x, then along y, then along z.
#pragma once

#include "core/array.h"
#include "core/vectors.h"

#include <functional>

struct ClipCorner {
    Vec3 position;
    Vec3 texCoord;
    Vec3 normal;
};

struct ClipPolygon {
    int group = 0;
    int flags = -1;
    Array<ClipCorner> corners;
};

// Hands every piece with 3 corners or more to `add`. A cell size of 0 doesn't cut along that axis.
void clipPolygonToGrid(const ClipPolygon& polygon, const double cellSize[3], const double origin[3],
                       const std::function<void(const ClipPolygon&)>& add);
