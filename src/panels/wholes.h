// Objects that belong together: the shapes of a logo, the parts of a model, and what was turned or sized as one.
//
// Single parts may have been turned, sized or moved alone. So the way that most parts have gone from home leads all.
#pragma once

#include "anim/placement.h"

#include <vector>

class Object;

// After a part of the placements was changed or reset for each object alone, which tears wholes apart: what the first
// object of a whole does, the whole does about its middle. `before` is where the objects stood, `typed` the axis for
// which a number was entered (null for arrows and resets).
void keepWholes(const std::vector<Object*>& objects, const std::vector<Transform>& before, Vec3 Placement::*changed,
                bool isReset, double Vec3::*typed);
