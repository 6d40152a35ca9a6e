// The face of an extruded object: the outline of its caps, oriented, grown by the front-face offset and with its hard
// corners doubled. Caps (caps.h) fill it and bevels (bevel_sweep.h) run along it.
#pragma once

#include "core/poly_shape.h"
#include "core/shape_table.h"

struct FaceOptions {
    double hardShadingAngle = 40;  // degrees; sharper corners are doubled, so that the sides show a crease there
    double spikeAngle = 0;         // degrees; sharper corners are cut back. 0: none
    double pullBackDistance = 0.1; // how far they are cut back
    double frontFaceOffset = 0;    // at least 0.03 outward, so that touching strokes become one

    bool operator==(const FaceOptions&) const = default;
};

// From a flattened outline, whose polygons need a normal for each point.
void buildFace(const FaceOptions& options, const Shape2DB& outline, PolyShape2& face);

// Replaces every loop by its offset, unites what overlaps then, and doubles the corners sharper than the angle.
void offsetAndSplitCorners(PolyShape2& face, double distance, double hardShadingAngle);
