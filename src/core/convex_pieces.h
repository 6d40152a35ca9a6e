// Non-convex faces of a mesh as convex ones. (PolyShape2 cuts the pieces off.)
#pragma once

#include "core/mesh_table.h"

// Takes every polygon for a face and adds its convex pieces to the destination, with the indexes of the source; those
// without a plane are dropped.
void extractPolygon(const GeometryInterface& source, GeometryInterface& destination);
