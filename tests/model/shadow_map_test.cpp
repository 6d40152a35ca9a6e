// Shadow maps: every look-up gives the kernel's mean, whichever way it was found.
#include "render/shadow_map.h"

#include <cmath>
#include <gtest/gtest.h>

// The rule itself, cell by cell
static double litByRule(const ShadowMap& map, int softness, int x, int y, double depth, const Vec2& slope)
{
    double dark = 0;
    for (int j = 1 - softness; j < softness; j++)
        for (int i = 1 - softness; i < softness; i++) {
            const int column = x + i, row = y + j;
            if (column < 0 || column >= map.width || row < 0 || row >= map.height)
                continue;
            const float held = map.depths()[size_t(row * map.width + column)];
            if (held > 0.00001 && held + 0.001 < depth + std::min(slope.x * i + slope.y * j, 0.0))
                dark += double(softness - std::abs(i)) * (softness - std::abs(j));
        }
    return 1 - dark / std::pow(softness, 4);
}

TEST(ShadowMap, LooksUpTheMeanOfTheKernel)
{
    const int side = 61;
    for (int softness : {1, 2, 6, 40}) {
        ShadowMap map(true, Matrix4(), side, side, softness);
        EXPECT_EQ(map.kernelSize(), 2 * softness - 1);
        EXPECT_EQ(map.litFraction(30, 30, 100), 1); // nothing in it
        for (int i = 0; i < side * side; i++) {
            const int x = i % side, y = i / side;
            const bool isInDisc = std::hypot(x - 25, y - 30) < 20, isInHole = std::hypot(x - 30, y - 30) < 4;
            if (isInDisc)
                map.setDepth(x, y, isInHole ? 0 : x < 20 ? 5 : 10 + 0.1f * float(y));
        }
        EXPECT_EQ(map.coveredX0, 6);
        EXPECT_EQ(map.coveredX1, 44);
        map.growCovered();
        EXPECT_EQ(map.coveredX1, std::min(44 + map.kernelSize(), side - 1));
        for (double depth : {3.0, 5.0005, 7.0, 13.0, 50.0})
            for (int i = 0; i < side * side; i += 7) {
                const int x = i % side, y = i / side;
                const Vec2 slope = Vec2{-0.3, 0.11} * (i % 3); // also level
                const bool isCovered =
                    x >= map.coveredX0 && x <= map.coveredX1 && y >= map.coveredY0 && y <= map.coveredY1;
                ASSERT_NEAR(map.litFraction(x, y, depth, slope),
                            isCovered ? litByRule(map, softness, x, y, depth, slope) : 1, 1e-5)
                    << softness << " at " << x << ", " << y << ", " << depth;
            }
        for (double rest : {0.25, 0.5, 0.9}) // evenly between the cells
            EXPECT_NEAR(map.litFraction(20 + rest, 30, 7),
                        (1 - rest) * map.litFraction(20, 30, 7) + rest * map.litFraction(21, 30, 7), 1e-5);
        EXPECT_EQ(map.litFraction(-1, 5, 50), 1);
        EXPECT_EQ(map.litFraction(5, side, 50), 1);
    }
}
