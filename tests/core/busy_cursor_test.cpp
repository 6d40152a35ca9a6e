// The cursor of long work.
#include "core/feedback.h"
#include "platform/own.h"

#include <gtest/gtest.h>

#include <vector>

// The resource that the shown cursor was made from
static int shownCursor()
{
    const HCURSOR shown = SetCursor(nullptr);
    SetCursor(shown);
    for (int id = 209; id <= 606; id++)
        if (shown && LoadCursor(plat::thisModule(), id) == shown)
            return id;
    return 0;
}

TEST(BusyCursor, GoesRoundItsFrames)
{
    static const int32_t picture[] = {1, 1, 0, 0, -1}; // width, height, hot spot, one pixel
    for (int id = 209; id <= 606; id++)
        plat::addResource(id, RT_CURSOR, picture, sizeof picture);

    const struct {
        bool show, secondStyle;
        std::vector<int> steps, frames; // the first frame is that of the new cursor
    } cases[] = {
        {false, false, {1, 1, 1, 1, 1, 1, 1, 1, 1}, {0, 209, 210, 211, 212, 213, 214, 215, 216, 209}},
        {false, false, {-1, -1, -1}, {0, 209, 216, 215}},
        {true, true, {-1, -1, -1}, {600, 600, 606, 605}},
    };
    for (const auto& c : cases) {
        SetCursor(nullptr);
        BusyCursor cursor(c.show, c.secondStyle);
        std::vector<int> frames = {shownCursor()};
        for (int step : c.steps) {
            cursor.step(step);
            frames.push_back(shownCursor());
        }
        EXPECT_EQ(frames, c.frames);
    }
}
