#pragma once

#include "core/vectors.h"

#include <cmath>

// v at unit length; a zero vector stays as it is.
inline Vec2 unit(const Vec2& v)
{
    double l = std::sqrt(dot(v, v));
    return l > 0 ? v * (1 / l) : v;
}

inline Vec2 leftOf(const Vec2& v)
{
    return {-v.y, v.x};
}
inline Vec2 rightOf(const Vec2& v)
{
    return {v.y, -v.x};
}
