// What a frame of waving cloth costs.
#include "anim/cloth_sim.h"
#include "ratio.h"

// One frame of a flag in the wind, at the default size of 21 × 21 points
static double millisecondsAFrame()
{
    constexpr int frames = 1000;
    FlagUnit unit;
    unit.preRollFrames = 0;
    ClothSim cloth(unit);
    ClothForces wind;
    wind.windSpeed = 11;
    wind.windAngle = -85;
    const double seconds = secondsOf([&] {
        for (int frame = 1; frame <= frames; frame++)
            cloth.showFrame(frame, 0, [&](int) { return wind; });
    });
    return 1000 * seconds / frames;
}

static FigureBenchmark flag("a flag in the wind", "ms a frame", 2, millisecondsAFrame);
