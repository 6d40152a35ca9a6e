// The forces on flags, as a user sets them.
#include "panels/forces_panel.h"

#include "anim/flag_cluster.h"
#include "application.h"
#include "document/object_manager.h"
#include "play.h"
#include "scene/primitive_object.h"
#include "scene/scene.h"
#include "timeline/forces_manager.h"

namespace
{

struct ForcesPanel : TestApplication {
    Vec3 flagCentre() const // relative to its pole
    {
        auto& cloth = *scene().findObject<ObjectP>("Flag.1|Flag");
        Vec3 sum;
        const Array<PackedVertex>& points = cloth.geometry(FinalQuality)->vertices;
        for (const PackedVertex& p : points)
            sum = sum + Vec3(p.x, p.y, p.z) * (1.0 / points.count());
        return sum;
    }

    VolmoForcesManager& forces = *app->forcesManager;
    TestDialog window{{0, 0, 180, 360}};
    VolmoForcesPanel panel{{0, 0, 180, 360}, &window};
};

}

TEST(ForcesPanel, ControlsSetTheForces)
{
    ForcesPanel panel;
    using Forces = VolmoForcesManager;
    const auto angle = &Forces::windDirAngle, elevation = &Forces::windDirElevation;
    const struct {
        const char* script;
        double Forces::*value;
        double wanted;
    } cases[] = {
        {"click id:2>id:2\ntype \"7.5\"\nkey Enter", &Forces::windSpeed, 7.5},
        {"click id:5>id:5\ntype \"30\"\nkey Enter", angle, -30},
        {"click id:6>id:6\ntype \"-40\"\nkey Enter", elevation, -40},
        {"click id:7>id:7\ntype \"1.5\"\nkey Enter", &Forces::gravity, 1.5},
        {"choose id:3 \"Left\"", angle, 85},
        {"choose id:3 \"Right\"", angle, -85},
        {"choose id:3 \"Forward\"", angle, 175},
        {"choose id:3 \"Back\"", angle, -5},
        {"choose id:3 \"Up\"\nexpect \"5\" text id:5>id:5", elevation, 90},
        {"choose id:3 \"Down\"", elevation, -90},
        {"click id:4 22 22\nexpect \"0\" text id:6>id:6", angle, 180}, // the middle of the ball
    };
    for (const auto& c : cases) {
        play(c.script);
        EXPECT_NEAR(panel.forces.*c.value, c.wanted, 2) << c.script;
    }
}

TEST(ForcesPanel, GustsTakeThePlaceOfTheConstantWind)
{
    ForcesPanel panel;
    const auto isSteady = [&] {
        for (int frame = 1; frame < 100; frame++)
            if (panel.forces.windSpeedAt(frame) != panel.forces.windSpeedAt(0))
                return false;
        return true;
    };
    play("choose id:1 \"Gusty - Variable\"\ndrag id:2 40 20 90 20");
    EXPECT_EQ(panel.forces.currentWindSpeedPreset, 8);
    EXPECT_EQ(panel.forces.windSpeed, 11) << "the slider is disabled";
    EXPECT_FALSE(isSteady());
    play("choose id:1 \"Use Wind Speed Slider\"\ndrag id:2 90 20 40 20");
    EXPECT_TRUE(isSteady());
    EXPECT_NE(panel.forces.windSpeed, 11);
}

TEST(ForcesPanel, FlagsFollowAtOnce)
{
    ForcesPanel panel;
    panel.app->objectManager->createFlag(&panel.scene(), true);
    panel.app->trackManager->setCurrentTime(20);
    play("choose id:3 \"Left\"");
    const Vec3 left = panel.flagCentre();
    play("choose id:3 \"Right\"");
    const Vec3 right = panel.flagCentre();
    EXPECT_LT(left.x, right.x);
}
