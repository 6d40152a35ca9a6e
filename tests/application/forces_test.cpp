// Wind that blows in gusts: the same ones for the same seed, also after the scene was saved.
#include "anim/anim_globals.h"
#include "application.h"
#include "member_text.h"
#include "render/render_host.h"
#include "scene/scene.h"
#include "timeline/forces_manager.h"

#include <gtest/gtest.h>

#include <climits>

TEST(Forces, GustsComeBackFromTheirSeed)
{
    TestApplication application;
    VolmoForcesManager& forces = *application.app->forcesManager;
    const auto expectGusts = [&] {
        const std::pair<int, double> speeds[] = {{25, 15.825}, {60, 16.333}, {100, 17.568}, {200, 17.030}};
        for (const auto& [frame, speed] : speeds)
            EXPECT_NEAR(forces.windSpeedAt(frame), speed, 0.0005) << frame;
    };
    forces.windGeneratorSeed = 42;
    forces.setWindSpeedPreset(6, 300, 30);
    expectGusts();
    EXPECT_EQ(forces.windSpeedAt(-1), forces.windSpeed);

    forces.gravity = 29 / 3.0; // as the slider leaves it
    const std::string saved = textOf(forces);
    forces.gravity = 3;
    forces.setWindSpeedPreset(1, 300, 30);
    EXPECT_EQ(forces.windSpeedAt(60), forces.windSpeed);
    EXPECT_EQ(readInto(forces, saved), "");
    EXPECT_EQ(forces.gravity, 29 / 3.0);
    expectGusts();

    // Another range and rate: a flag meets the same wind now and when the scene is opened again.
    application.scene().animGlobals()->setFrameEnd(900);
    application.scene().animGlobals()->setFramesPerSecond(24);
    std::vector<double> now, then;
    for (std::vector<double>* speeds : {&now, &then}) {
        for (int frame = 0; frame <= 900; frame += 50)
            speeds->push_back(renderHost().windSpeedAt(frame));
        readInto(forces, textOf(forces));
    }
    EXPECT_EQ(now, then);
}

TEST(Forces, TakeWhatAFileMayHold)
{
    VolmoForcesManager forces;
    for (unsigned seed : {0u, 7u, UINT_MAX})
        for (double rate : {-1.0, 1.0, 1e9})
            for (int preset = -1; preset <= 10; preset++) {
                forces.windGeneratorSeed = seed;
                forces.setWindSpeedPreset(preset, seed || preset < 9 ? 1000 : INT_MAX, rate);
                for (double frame : {0.0, 0.5, 1.0, 1000.0, 1e12}) {
                    EXPECT_GE(forces.windSpeedAt(frame), 1) << seed << " " << rate << " " << preset;
                    EXPECT_LE(forces.windSpeedAt(frame), 35) << seed << " " << rate << " " << preset;
                }
            }
}
