// The ball that shows a direction.
#include "application.h"
#include "play.h"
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

TEST(DirectionView, TheArrowComesFromTheDirection)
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
    }
}
