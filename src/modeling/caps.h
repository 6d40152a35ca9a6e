// The flat front and back of an extruded object, as convex polygons.
#pragma once

#include "core/packed_mesh.h"
#include "core/poly_shape.h"

// The parts of an extruded object, as bits of a part mask.
enum ExtrusionPart { FrontPart = 1, BackPart = 2, PerimeterPart = 4, HolePart = 8 };

struct CapOptions {
    int parts = FrontPart | BackPart;
    double depth = 20;      // 0: a flat preview, without a back
    bool meshingOn = false; // cuts the caps into tiles
    double tileWidth = 25;
    double tileHeight = 25;
    int frontMaterial = 0; // material slots, stored as the polygons' groups
    int backMaterial = 0;

    bool operator==(const CapOptions&) const = default;
};

// Replaces the mesh. The front lies at z = depth / 2, the back at -depth / 2. The polygons' flags are the tile numbers,
// from 1; the back's follow those of the front.
void buildCaps(const CapOptions& options, const PolyShape2& face, PackedObjDB& mesh);

// Gives the first polygons of a mesh, which are caps, more corners: where walls have points on the border of the cap at
// this height. Without them an edge of the cap and two of the walls would lie side by side, and the mesh would be open.
void addBorderPoints(Array<Vec2>& places, double z, int capPolygons, PackedObjDB& mesh);
