// The colour of a pixel from its list of fragments.
#pragma once

#include "core/color.h"

#include <vector>

struct ElementInterpRecord;
struct Fragment;
struct ShadingSample;

// Colours are premultiplied. `records` are those of the tile's elements; `sample` is a template that knows the eye.
// `matte` grows by the share of the pixel that a matte surface hides, `drawn` is set when anything else is there.
//
// With `coverageOnly`, `firstHit` becomes the first element that isn't clear, unless it was 0 or more before, and
// nothing behind a surface is looked at.
ColorF& shadeFragments(ColorF& out, const Fragment* list, const ShadingSample& sample,
                       const std::vector<ElementInterpRecord>& records, bool middleFrame, double& matte, bool& drawn,
                       bool coverageOnly = false, int* firstHit = nullptr);
