// The controls for settings of segments: playback stands still while one is held, and a ball shows directions.
#include "../tools/typed_text.h"
#include "core/vectors.h"
#include "document/prefs.h"
#include "panels/timeline_panel.h"
#include "play.h"
#include "scene/object.h"
#include "scene/scene.h"
#include "setup_window.h"
#include "ui/device.h"
#include "views/direction_view.h"

#include <cmath>

// Where the dark arrow lies: the mean place of its pixels, from the middle of the ball
static Vec2 arrowPlace(const qvWindow& ball)
{
    Vec2 sum;
    int count = 0;
    const qvDevice device(const_cast<qvWindow*>(&ball));
    const qvPicture ground(28102);
    for (int y = 0; y < 45; y++)
        for (int x = 0; x < 45; x++)
            if (std::abs(GetRValue(GetPixel(device.dc(), x, y)) - *ground.pixelAddress(x, y)) > 20) {
                sum = {sum.x + x - 22, sum.y + 22 - y};
                count++;
            }
    return count ? Vec2{sum.x / count, sum.y / count} : Vec2{};
}

TEST(DirectionView, TheArrowPointsInTheDirection)
{
    TestApplication application;
    const struct {
        bool twoAngles;
        double first, second;
    } cases[] = {
        {true, 0, 60},   {true, 0, -60}, {true, 60, 0},  {true, -60, 0},  {true, 45, 70},
        {true, -45, 70}, {false, 0, 0},  {false, 90, 0}, {false, -45, 0}, {false, 180, 0},
    };
    for (const auto& c : cases) {
        TestDialog window;
        VolmoDirectionControl ball("", {10, 10, 55, 55}, &window, 1, c.first, c.second, c.twoAngles);
        play("wait 50");
        double x, y, z;
        ball.direction(x, y, z);
        const Vec2 place = arrowPlace(ball);
        const auto side = [](double v, double limit) { return v > limit ? 1 : v < -limit ? -1 : 0; };
        EXPECT_EQ(side(place.x, 1), side(x, 0.1)) << c.first << " " << c.second;
        EXPECT_EQ(side(place.y, 1), side(y, 0.1)) << c.first << " " << c.second;
        const Matrix4 turn = application.app->prefs->lightDirectionScene->findObject("arrow")->worldMatrix();
        const Vec3 upwards = Vec3(0, 1, 0) * turn - Vec3() * turn; // the arrow's tip is its upper end
        EXPECT_GT(dot(upwards, Vec3(x, y, z)), 0.99) << c.first << " " << c.second;
    }
}

TEST(BoundControls, PlaybackStandsStillWhileOneIsHeld)
{
    setenv("QV_EXTRA_PANELS", "2", 1);
    SetupWindow editor([] { typeText("a", textAttr("", 90), true); });
    unsetenv("QV_EXTRA_PANELS");
    editor.panel<VolmoAnimTimelinePanel>(TimelinePanel).play(PlayingAll);

    TestDialog window;
    VolmoSliderControl slider("", {10, 10, 130, 38}, &window, 1, 0, 100, 20, 0, qvSlider::LabelAbove, false);
    auto check = std::make_unique<VolmoCheckboxControl>(qvRect(10, 50, 100, 66), &window, "Check", 2);
    const auto modes = [&](const char* press, const char* release) {
        play(press);
        const PlaybackMode held = playbackMode();
        play(release);
        return std::pair(held, playbackMode());
    };
    const std::pair stops(NotPlaying, PlayingAll), playsOn(PlayingAll, PlayingAll);
    EXPECT_EQ(modes("press id:1 40 20", "release"), stops);
    EXPECT_EQ(modes("press id:2", "release id:1"), stops); // elsewhere
    EXPECT_EQ(modes("double id:1 40 20", "wait 1"), playsOn);
    slider.disable();
    EXPECT_EQ(modes("press id:1 40 20", "release"), playsOn);

    // A question during the press takes the release away, and so does the end of the control.
    slider.enable();
    window.command = [&](qvEvent& event) {
        if (event.value == qvControl::EditBegins)
            slider.onMouseUp(event);
    };
    EXPECT_EQ(modes("press id:1 40 20", "release"), playsOn);
    play("press id:2");
    check.reset();
    EXPECT_EQ(playbackMode(), PlayingAll);
}
