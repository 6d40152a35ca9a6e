// Compares places, placements and colours that are computed: they differ a little from machine to machine.
#pragma once

#include "core/color.h"
#include "core/matrix.h"

#include <gtest/gtest.h>

#include <cmath>

inline void expectNear(const Vec3& found, const Vec3& wanted, double tolerance = 1e-6, const char* what = "")
{
    EXPECT_LT(length(found - wanted), tolerance) << what << ": " << found.x << " " << found.y << " " << found.z
                                                 << " for " << wanted.x << " " << wanted.y << " " << wanted.z;
}

// 0 for the same place and turn
inline double distance(const Matrix4& a, const Matrix4& b)
{
    return std::sqrt(rotationDistanceSquared(a, b)) + length(a.translation() - b.translation());
}

inline void expectColor(const ColorF& found, const ColorF& wanted, double tolerance = 1e-6)
{
    EXPECT_NEAR(found.r, wanted.r, tolerance);
    EXPECT_NEAR(found.g, wanted.g, tolerance);
    EXPECT_NEAR(found.b, wanted.b, tolerance);
    EXPECT_NEAR(found.a, wanted.a, tolerance);
}
