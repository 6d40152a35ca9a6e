// The sides of an extruded object: carries the sampled bevel curves around every loop of its face.
#pragma once

#include "core/packed_mesh.h"
#include "core/poly_shape.h"
#include "modeling/bevel_curve.h"
#include "modeling/caps.h"

struct SweepOptions {
    int parts = PerimeterPart | HolePart;
    double depth = 20;
    double perimXScale = 1;
    double holeXScale = 1;
    bool meshingOn = false; // adds vertices where the loops cross the caps' tiles
    double tileWidth = 25;
    double tileHeight = 25;

    bool operator==(const SweepOptions&) const = default;
};

// Adds the sides to the mesh. Outer loops follow the perimeter's curves, holes the others.
void sweepBevels(const SweepOptions& options, const PolyShape2& face, const Array<BevelCurve>& perimeter,
                 const Array<BevelCurve>& hole, PackedObjDB& mesh);
