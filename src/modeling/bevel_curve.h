// Samples a bevel: the cross-section that the sides of an extruded object follow from the front to the back.
#pragma once

#include "core/shape_table.h"
#include "modeling/material_intervals.h"
#include "modeling/outline.h"

// One contour of a bevel profile, sample by sample.
struct BevelCurve {
    Array<Vec2> points;   // x away from the outline, y from the front (0) to the back (1)
    Array<double> params; // 1 at the first sample, 0 at the last: the v texture coordinate
    Array<int> materials; // the style's material slot from this sample on
};

struct BevelOptions {
    double depth = 20;
    double xScale = 1;     // of this side
    double edgeLength = 0; // longer segments are cut; 0: none are
};

// Samples the contour of a profile: its outline, and the same flattened (a polygon for each contour). Null intervals
// give everything material 0. A contour without extent gives no samples. -1 when the intervals end before the contour.
int sampleBevelCurve(const BevelOptions& options, const InputProfile2& outline, const Shape2DB& flattened, int contour,
                     const CurveIntervals* intervals, BevelCurve& out);
