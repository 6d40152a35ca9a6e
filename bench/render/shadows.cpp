// Soft shadows against hard ones.
#include "ratio.h"
#include "render/shadow_map.h"

#include <cmath>
#include <memory>

// Look-ups all over a map, on which letters of 40 cells stand before a wavy ground. Most places have both around them.
static BenchWork lookUps(int softness)
{
    constexpr int side = 800, letter = 40;
    auto map = std::make_shared<ShadowMap>(true, Matrix4(), side, side, softness);
    for (int y = 0; y < side; y++)
        for (int x = 0; x < side; x++)
            if (x / letter % 2 != y / letter % 2)
                map->setDepth(x, y, float(10 + std::sin(x / 10.0)));
    map->growCovered();
    map->litFraction(0, 0, 10); // prepares it
    return {[=] {
        for (int i = 0; i < 100000; i++)
            keep(map->litFraction(i * 37 % side + 0.3, i * 53 % side + 0.6, 9 + i % 50 / 20.0, {0.1, 0.2}));
    }};
}

static RatioBenchmark soft(
    "shadow look-ups of softness 20 / of softness 1", 12, [] { return lookUps(20); }, [] { return lookUps(1); });
