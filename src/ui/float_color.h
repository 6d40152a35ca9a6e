// The colours of scenes (0 to 1) as those of the toolkit, and back. A colour that goes both ways stays the same.
#pragma once

#include "core/color.h"
#include "ui/color.h"

#include <algorithm>
#include <cmath>

inline qvColor toUiColor(const ColorF& color)
{
    const auto channel = [](float value) { return int(std::lround(std::clamp(value, 0.0f, 1.0f) * 65535)); };
    return {channel(color.r), channel(color.g), channel(color.b)};
}

inline ColorF toColorF(const qvColor& color) // opaque
{
    return {float(color.red()) / 65535, float(color.green()) / 65535, float(color.blue()) / 65535, 1};
}
