// The sides of an extruded object: carries the sampled bevel curves around every loop of its face.
#pragma once

#include "core/packed_mesh.h"
#include "core/poly_shape.h"
#include "modeling/bevel_curve.h"
#include "modeling/caps.h"
#include "modeling/wall_fronts.h"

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

// The loops of a face and the ways of their walls, on which any bevel can be swept that reaches no farther. Most of the
// work lies here.
struct FaceSides {
    struct Options {
        double outward = 0, inward = 0; // how far; FaceWalls::UntilTheyMeet
        bool meshingOn = false;
        double tileWidth = 0, tileHeight = 0;

        bool operator==(const Options&) const = default;
    };
    FaceSides(const Options& options, PolyShape2 face);

    Array<int> depths; // how many others each loop lies in
    LoopList loops;
    FaceWalls walls;
};

// What these bevels need. Their reach is rounded up, so that the next step of a slider mostly needs the same.
FaceSides::Options sidesFor(const SweepOptions& options, const Array<BevelCurve>& perimeter,
                            const Array<BevelCurve>& hole);

// Adds the sides to the mesh. Outer loops follow the perimeter's curves, holes the others.
void sweepBevels(const SweepOptions& options, const FaceSides& sides, const Array<BevelCurve>& perimeter,
                 const Array<BevelCurve>& hole, PackedObjDB& mesh);
void sweepBevels(const SweepOptions& options, const PolyShape2& face, const Array<BevelCurve>& perimeter,
                 const Array<BevelCurve>& hole, PackedObjDB& mesh);
