// Sliders, knobs and other controls for numbers: what a user does, what the parent hears, and the values afterwards.
#include "play.h"
#include "ui/direction.h"
#include "ui/direction_knob.h"
#include "ui/rotation.h"
#include "ui/scale.h"
#include "ui/slider.h"
#include "ui/tabbed_window.h"
#include "ui/timeline.h"
#include "ui/width_marker.h"

#include <gtest/gtest.h>

#include <utility>

namespace
{

// Writes down the values that it hears: "B" for the beginning of an edit, "E" for the end of a drag, else the number.
struct Dialog : TestDialog {
    std::string note(const qvEvent& event) override
    {
        return event.value == qvControl::EditBegins  ? "B"
               : event.value == qvControl::DragEnded ? "E"
                                                     : std::to_string(event.value);
    }
};

std::string join(std::initializer_list<double> values)
{
    std::string text;
    for (double v : values) {
        char number[32];
        snprintf(number, sizeof number, text.empty() ? "%.4g" : " %.4g", v);
        text += number;
    }
    return text;
}

// The track goes from x = 10 to 110, so that a value from 0 to 100 has its handle at 10 + value.
const qvRect sliderFrame(10, 10, 130, 38);

}

TEST(Slider, OneValue)
{
    const struct {
        double minimum, maximum, value;
        int decimals;
        bool log;
        const char *script, *heard;
        double result;
    } cases[] = {
        {0, 100, 20, 0, false, "click id:1 30 22", "B", 20},
        {0, 100, 20, 0, false, "click id:1 60 22", "B0E", 50}, // the handle jumps there
        {0, 100, 20, 0, false, "double id:1 60 22", "B0EB", 50},
        {0, 100, 20, 0, false, "drag id:1 34 22 54 22 1", "B0E", 40}, // by the movement
        {0, 100, 20, 0, false, "drag id:1 30 22 300 200 1", "B0E", 100},
        {0, 100, 20, 0, false, "hold Shift\ndrag id:1 30 22 50 22 1\nlet Shift", "BE", 40},
        {0, 1000, 555, 0, false, "click id:1 66 22", "B", 555}, // though the track is coarser
        {-10, 10, 0, 1, false, "click id:1 61 22", "B", 0},
        {-10, 10, 0, 1, false, "click id:1 85 22", "B0E", 5},
        {0, 10, 0, 0, false, "click id:1 48 22", "B0E", 4}, // whole numbers
        {0, 100, 500, 0, false, "click id:1 110 22", "B", 500},
        {2, 200, 200, 2, true, "click id:1 60 22", "B0E", 24.12},
        {0.2, 20, 20, 2, true, "click id:1 35 22", "B0E", 0.6}, // the left half leads to 1
        {0.2, 20, 20, 2, true, "click id:1 60 22", "B0E", 1},
        {50, 50, 50, 0, false, "click id:1 10 22\nclick id:1 60 22", "BBE", 50},
        {100, 0, 50, 0, false, "click id:1 60 22", "BE", 50},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.script);
        Dialog dialog;
        qvSlider slider("Depth", sliderFrame, &dialog, 1, c.minimum, c.maximum, c.value, c.decimals,
                        qvSlider::LabelAbove, false, c.log);
        play(c.script);
        EXPECT_EQ(dialog.heard, c.heard);
        EXPECT_NEAR(slider.value(), c.result, 0.005);
        slider.disable();
        dialog.heard.clear();
        play(c.script);
        EXPECT_EQ(dialog.heard, "");
        EXPECT_NEAR(slider.value(), c.result, 0.005);
    }
}

TEST(Slider, LiveChangesAreAPreference)
{
    Dialog dialog;
    qvSlider slider("", sliderFrame, &dialog, 1, 0, 100, 20, 0, qvSlider::LabelAbove, false);
    realtimeSlidersFlag = false;
    play("drag id:1 30 22 50 22 2\nhold Shift\ndrag id:1 50 22 60 22 2\nlet Shift");
    realtimeSlidersFlag = true;
    EXPECT_EQ(dialog.heard, "BEB00E");
}

TEST(Slider, SnapsToAValue)
{
    Dialog dialog;
    qvSlider slider("", sliderFrame, &dialog, 1, 0, 200, 0, 0, qvSlider::LabelAbove, false);
    slider.setSnapValue(100);
    play("click id:1 59 22");
    EXPECT_EQ(slider.value(), 100);
    play("click id:1 30 22\nclick id:1 58 22");
    EXPECT_EQ(slider.value(), 96);
}

TEST(Slider, TwoValues)
{
    const struct {
        int first, second;
        bool unlinked;
        int span;
        const char *script, *heard, *values;
    } cases[] = {
        {20, 80, false, -1, "drag id:1 30 22 40 22 1", "B0E", "30 80"},
        {20, 80, false, -1, "drag id:1 30 22 105 22 1", "B0E", "80 80"}, // they can't pass each other
        {20, 80, false, -1, "drag id:1 90 22 15 22 1", "B0E", "20 20"},
        {20, 80, true, -1, "drag id:1 90 22 15 22 1", "B0E", "20 5"},
        {20, 80, false, -1, "click id:1 45 22", "B", "20 80"},
        {20, 80, false, -1, "drag id:1 61 22 71 22 1", "B0E", "30 90"}, // the grip
        {20, 80, false, -1, "drag id:1 61 22 200 22 1", "B0E", "40 100"},
        {80, 20, true, -1, "drag id:1 61 22 -50 22 1", "B0E", "60 0"},
        {0, 0, false, -1, "drag id:1 10 22 40 22 1", "B0E", "0 30"},
        {50, 60, false, 10, "drag id:1 60 22 45 22 1", "B0E", "35 45"}, // the other one is pulled along
        {50, 60, false, 10, "drag id:1 70 22 85 22 1", "B0E", "65 75"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.script);
        Dialog dialog;
        qvSlider slider("", sliderFrame, &dialog, 1, 0, 100, c.first, 0, qvSlider::LabelAbove, false, false, true,
                        c.unlinked, c.second, true);
        slider.setMaxSpan(c.span);
        play(c.script);
        EXPECT_EQ(dialog.heard, c.heard);
        EXPECT_EQ(join({slider.value(), slider.secondValue()}), c.values);
    }
}

TEST(Slider, TypedNumbers)
{
    // The fields lie at x 80 and 120 of the slider; Enter gives the focus to the dialog.
    const struct {
        bool unlinked, limited;
        const char *script, *heard, *values;
        int key;
    } cases[] = {
        {false, false, "click id:1 90 8\ntype \"7\"\nkey Enter", "B1", "7 80", 13},
        {false, false, "click id:1 90 8\ntype \"2.5\"\nkey Enter", "B1", "3 80", 13},
        {false, false, "click id:1 90 8\nkey Enter", "1", "20.4 80", 13}, // not rounded by being shown
        {false, false, "click id:1 90 8\ntype \"7\"\nkey Escape", "1", "20.4 80", 27},
        {false, false, "click id:1 90 8\ntype \"90\"\nkey Enter", "B1", "80 80", 13},
        {true, false, "click id:1 90 8\ntype \"90\"\nkey Enter", "B1", "90 80", 13},
        {false, false, "click id:1 130 8\ntype \"7\"\nkey Enter", "B1", "20.4 20.4", 13},
        {false, false, "click id:1 130 8\ntype \"500\"\nkey Enter", "B1", "20.4 500", 13}, // beyond the track
        {false, true, "click id:1 130 8\ntype \"500\"\nkey Enter", "B1", "20.4 100", 13},
        {false, false, "click id:1 90 8\ntype \"7\"\nkey Tab\ntype \"9\"\nkey Enter", "B1B1", "7 9", 13},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.script);
        Dialog dialog;
        qvSlider slider("", {10, 10, 170, 38}, &dialog, 1, 0, 100, 20.4, 0, qvSlider::LabelAbove, true, false, true,
                        c.unlinked, 80);
        dialog.addTabStop(&slider);
        if (c.limited)
            slider.setLimits(0, 100);
        play(c.script);
        EXPECT_EQ(dialog.heard, c.heard);
        EXPECT_EQ(join({slider.value(), slider.secondValue()}), c.values);
        EXPECT_EQ(slider.commitKey(), c.key);
    }
}

TEST(Slider, KeepsWhatIsBeingTyped)
{
    Dialog dialog;
    qvSlider slider("", {10, 10, 170, 38}, &dialog, 1, 0, 100, 20, 0, qvSlider::LabelAbove, true);
    play("click id:1 130 8\ntype \"7\"");
    slider.setValue(20);
    play("expect \"*7*\" text id:1");
    slider.setValue(30);
    play("expect \"*30*\" text id:1");
    slider.setTwoValues(true);
    slider.setSecondValue(10);
    EXPECT_EQ(slider.secondValue(), 30);
    slider.setFrame({10, 10, 200, 38}); // the fields stay at its right end
    play("click id:1 160 8\ntype \"50\"\nkey Enter");
    EXPECT_EQ(slider.secondValue(), 50);
}

TEST(Rotation, TurnsWhatIsHeld)
{
    // The ball's middle is at (67, 31).
    const struct {
        const char *script, *heard, *values;
    } cases[] = {
        {"drag id:1 67 31 77 36 1", "B00", "6 12 3"},
        {"hold Ctrl\ndrag id:1 67 31 77 36 1\nlet Ctrl", "B00", "1 2 13"},
        {"drag id:1 93 31 103 36 1", "B00", "1 2 -7"}, // the rim
        {"drag id:1 79 31 89 36 1", "B00", "6 2 3"},   // the tall ring
        {"drag id:1 67 43 77 48 1", "B00", "1 12 3"},  // the flat one
        {"drag id:1 41 3 77 36 1", "B0", "1 2 3"},     // beside the ball
        {"hold Shift\ndrag id:1 67 31 300 31 3\nlet Shift", "B0", "1 235 3"},
        {"drag id:1 67 31 77 36 1\ndouble id:1 67 31", "B00B0B0", "1 2 3"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.script);
        Dialog dialog;
        qvRotation rotation("Rotate", {10, 10, 110, 140}, &dialog, 1, 1, 2, 3, 40, true);
        play(c.script);
        EXPECT_EQ(dialog.heard, c.heard);
        EXPECT_EQ(join({rotation.valueX(), rotation.valueY(), rotation.valueZ()}), c.values);
    }
}

TEST(Scale, DragsEdgesAndFaces)
{
    const struct {
        const char *script, *heard, *values;
    } cases[] = {
        {"drag id:1 20 46 120 46 1", "B00", "150 200 50"}, // an edge along X
        {"drag id:1 2 60 32 20 1", "B00", "100 240 50"},   // along Y: the longer way counts
        {"drag id:1 52 36 52 136 1", "B00", "100 200 25"}, // away from us
        {"drag id:1 20 60 -280 60 1", "B00", "0 0 0"},
        {"drag id:1 20 60 120 60 1", "B00", "150 300 75"}, // a face
        {"hold Ctrl\ndrag id:1 20 60 120 60 1\nlet Ctrl", "B00", "150 150 150"},
        {"drag id:1 80 10 120 60 1", "B0", "100 200 50"},
        {"click id:1 95 40\ntype \"12.5\"\nkey Enter", "B1", "12.5 200 50"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.script);
        Dialog dialog;
        qvScale scale("Scale", {10, 10, 130, 110}, &dialog, 1, 100, 200, 50, true);
        play(c.script);
        EXPECT_EQ(dialog.heard, c.heard);
        EXPECT_EQ(join({scale.valueX(), scale.valueY(), scale.valueZ()}), c.values);
    }
}

TEST(DirectionKnob, TurnsPointers)
{
    // The middle is at (115, 30). Places 20 pixels from it: right (135, 30), left (95, 30), down (115, 50).
    const struct {
        double first, second;
        bool two;
        const char *script, *heard, *values;
    } cases[] = {
        {10, 0, false, "click id:1 115 10", "B0", "10 0"},         // held without a jump
        {350, 0, false, "click id:1 118 11", "B0", "350 0"},       // across the top, too
        {10, 0, false, "click id:1 135 30", "B00", "90 0"},        // jumps there
        {370, 0, false, "click id:1 135 30", "B00", "450 0"},      // in its own turn
        {0, 0, false, "drag id:1 115 10 135 31 1", "B00", "90 0"}, // 93 degrees stop at 90
        {0, 0, false, "hold Shift\ndrag id:1 115 10 135 31 1\nlet Shift", "B0", "93 0"},
        {0, 0, false, "drag id:1 115 10 115 10 1", "B0", "0 0"},
        {30, 120, true, "drag id:1 130 25 126 50 1", "B00", "110 200"}, // both
        {30, 120, true, "click id:1 108 49", "B00", "30 200"},          // the nearer one
        {300, 30, true, "click id:1 115 10", "B00", "300 0"},
        {0, 400, true, "drag id:1 115 50 95 30 1", "B00", "90 490"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.script);
        Dialog dialog;
        qvDirectionKnob knob("Rotation", {10, 10, 155, 70}, &dialog, 1, c.first, c.second, c.two, true);
        play(c.script);
        EXPECT_EQ(dialog.heard, c.heard);
        EXPECT_EQ(join({knob.firstAngle(), knob.secondAngle()}), c.values);
    }
}

TEST(Direction, PlacesOnTheBall)
{
    // 45 pixels, with the middle at 22
    const struct {
        double first, second;
        const char *script, *heard, *values;
    } cases[] = {
        {5, 5, "click id:1 22 22", "B0", "0 0"},
        {5, 5, "click id:1 1 22", "B0", "0 90"},
        {5, 5, "click id:1 22 1", "B0", "90 0"},
        {5, 5, "click id:1 37 37", "B0", "-45 -90"},
        {5, 5, "click id:1 11 22", "B0", "0 45"},
        {5, 5, "double id:1 22 22", "B00", "0 180"},
        {5, 5, "double id:1 11 22", "B00", "0 135"},
        {5, 5, "drag id:1 22 22 32 -178 1", "B00", "90 -5"}, // up to the pole
        {5, 180, "drag id:1 22 22 32 22 1", "B00", "5 190"}, // behind, it turns the other way
        {5, 355, "drag id:1 22 22 12 22 1", "B00", "5 365"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.script);
        Dialog dialog;
        qvDirection direction("", {10, 10, 55, 55}, &dialog, 1, c.first, c.second, true);
        play(c.script);
        double first, second;
        direction.angles(first, second);
        EXPECT_EQ(dialog.heard, c.heard);
        EXPECT_EQ(join({first, second}), c.values);
    }
}

TEST(Direction, AsAVector)
{
    const struct {
        bool two;
        double first, second;
        const char *vector, *back;
    } cases[] = {
        {true, 0, 0, "0 0 1", "0 0"},
        {true, 90, 0, "0 1 0", "90 0"},
        {true, 0, 90, "-1 0 0", "0 270"},
        {true, 0, 180, "0 0 -1", "0 180"},
        {true, 30, 60, "-0.75 0.5 0.433", "30 300"},
        {false, 0, 7, "0 1 0", "0 7"},
        {false, 90, 7, "-1 0 0", "270 7"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.vector);
        Dialog dialog;
        qvDirection direction("", {10, 10, 55, 55}, &dialog, 1, c.first, c.second, c.two);
        double x, y, z, first, second;
        direction.direction(x, y, z);
        EXPECT_EQ(join({x + 0., y + 0., z + 0.}), c.vector);
        direction.setDirection(x * 3, y * 3, z * 3);
        direction.angles(first, second);
        EXPECT_EQ(join({first, second}), c.back);
        direction.setDirection(0, 0, 0);
        direction.angles(first, second);
        EXPECT_EQ(join({first, second}), "0 0");
    }
}

TEST(Timeline, DragsMarksAndFollows)
{
    // Range and view are 0 to 300, a pixel each: frame f is at x = 5 + f.
    const struct {
        int current, in, out;
        bool clamps;
        const char *script, *heard, *result; // current frame, in point, out point, view
    } cases[] = {
        {50, 20, 200, false, "click id:1 56 5", "0", "50 20 200 0 300"},
        {50, 20, 200, false, "click id:1 105 5", "00", "100 20 200 0 300"},
        {50, 20, 200, false, "drag id:1 57 5 107 5 1", "00", "100 20 200 0 300"},
        {50, 20, 200, false, "drag id:1 26 5 36 5 1", "00", "50 30 200 0 300"},
        {50, 20, 200, false, "drag id:1 26 5 299 5 1", "00", "50 200 200 0 300"}, // not past the out point
        {50, 20, 200, false, "drag id:1 204 5 104 5 1", "00", "50 20 100 0 300"},
        {290, 20, 200, false, "drag id:1 295 5 345 5 1", "1", "340 20 200 40 340"},
        {290, 20, 200, false, "drag id:1 295 5 995 5 1", "1", "360 20 200 60 360"}, // 2 seconds past the content
        {290, 20, 200, true, "drag id:1 295 5 345 5 1", "0", "300 20 200 0 300"},
        {50, 0, 0, false, "drag id:1 155 5 205 5 1", "00", "50 0 50 0 300"}, // pulls the out point away
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.script);
        Dialog dialog;
        qvTimeline ruler("Time", {10, 10, 322, 34}, &dialog, 1, c.current, 0, 300, c.in, c.out, 0, 300, false, 30,
                         c.clamps);
        ruler.setContentEnd(300);
        play(c.script);
        EXPECT_EQ(dialog.heard, c.heard);
        EXPECT_EQ(join({double(ruler.currentFrame()), double(ruler.inPoint()), double(ruler.outPoint()),
                        double(ruler.viewStart()), double(ruler.viewEnd())}),
                  c.result);
        EXPECT_EQ(ruler.dragTarget(), qvTimeline::NoTarget);
    }
}

TEST(Slider, FieldsShowTheirNumberFromTheStart)
{
    Dialog dialog;
    qvSlider slider("Depth", sliderFrame, &dialog, 1, 0, 100, 20, 0, qvSlider::LabelAbove, true);
    const auto shown = [&] {
        char text[64];
        GetWindowText(GetDlgItem(slider.handle(), 1), text, sizeof text);
        return std::string(text);
    };
    EXPECT_EQ(shown(), "20"); // nothing has been painted yet
    slider.hide();
    slider.setValue(35);
    EXPECT_EQ(shown(), "35");
}

TEST(Timeline, ViewAndRange)
{
    using Ruler = qvTimeline;
    const struct {
        int start, end;
        bool clamps;
        void (*change)(Ruler&);
        const char* result; // current frame, view
    } cases[] = {
        {0, 100, false, [](Ruler& r) { r.zoomIn(50); }, "50 25 75"},
        {0, 100, false, [](Ruler& r) { r.zoomIn(); }, "50 25 75"},
        {40, 50, false, [](Ruler& r) { r.zoomIn(); }, "50 40 50"},
        {25, 75, false, [](Ruler& r) { r.zoomOut(50); }, "50 0 100"},
        {25, 75, true, [](Ruler& r) { r.zoomOut(50); }, "50 0 60"},
        {0, 100, false, [](Ruler& r) { r.zoomOut(50); }, "50 0 150"}, // no time before 0
        {0, 20, false, [](Ruler& r) { r.setView(-1, 7); }, "50 0 60"},
        {0, 20, false, [](Ruler& r) { r.setView(10, 30); }, "30 10 30"},
        {0, 20, false, [](Ruler& r) { r.setCurrentFrame(90); }, "90 0 20"},
        {0, 20, true, [](Ruler& r) { r.setCurrentFrame(90); }, "60 40 60"},
        {0, 60, false, [](Ruler& r) { r.setRangeEnd(40); }, "40 0 40"},
        {0, 60, false, [](Ruler& r) { r.setRangeStart(55); }, "55 55 60"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.result);
        Dialog dialog;
        Ruler ruler("Time", {10, 10, 322, 34}, &dialog, 1, 50, 0, 60, 0, 60, c.start, c.end, true, 30, c.clamps);
        c.change(ruler);
        EXPECT_EQ(join({double(ruler.currentFrame()), double(ruler.viewStart()), double(ruler.viewEnd())}), c.result);
    }
}

TEST(Timeline, LabelsFit)
{
    const struct {
        int end;
        bool numbers;
        double rate;
        const char* labels;
    } cases[] = {
        {10, true, 30, "1 | 2 | 3 | 4 | 5 | 6 | 7 | 8 | 9"},
        {300, true, 30, "25 | 50 | 75 | 100 | 125 | 150 | 175 | 200 | 225 | 250 | 275"},
        {1000, true, 30, "200 | 400 | 600 | 800"},
        {600, false, 30, "05:00 | 10:00 | 15:00"},
        {60, false, 0, "00:10 | 00:20 | 01:00 | 01:10 | 01:20"},
        {108000, false, 30, "30:00:00"},
        {2000000000, true, 30, "*"},
    };
    for (const auto& c : cases) {
        Dialog dialog;
        qvTimeline ruler("Time", {10, 10, 322, 34}, &dialog, 1, 0, 0, c.end, 0, c.end, 0, c.end, c.numbers, c.rate,
                         false);
        play("expect \"" + std::string(c.labels) + "\" text id:1");
    }
    EXPECT_EQ(timecodeText(45, 30), "01:15");
    EXPECT_EQ(timecodeText(1845, 30), "01:01:15");
    EXPECT_EQ(timecodeText(108045, 30), "1:00:01:15");
    EXPECT_EQ(timecodeText(45, 30, true), "0:00:01:15");
}

TEST(WidthMarker, FollowsThePointer)
{
    const struct {
        const char *script, *heard;
        double value;
    } cases[] = {
        {"click id:1 100 5", "10", 200}, // scrolled by 100
        {"drag id:1 100 5 150 5 2", "1000", 250}, {"drag id:1 100 5 150 50 1", "10", 250},
        {"drag id:1 100 5 -250 5 1", "10", 150},  {"hold Shift\ndrag id:1 100 5 150 5 1\nlet Shift", "10", 250},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.script);
        Dialog dialog;
        qvWidthMarker marker({10, 10, 210, 20}, &dialog, 1, 150, 10000, 300);
        marker.setOffset(100);
        play(c.script);
        EXPECT_EQ(dialog.heard, c.heard);
        EXPECT_EQ(marker.value(), c.value);
        marker.disable();
        play(c.script);
        EXPECT_EQ(marker.value(), c.value);
    }
}

TEST(ValueControls, SurviveBeingDeletedByTheirParent)
{
    for (const char* script : {"press active 70 32\nmove active 80 32\nrelease", "double active 70 32",
                               "click active 100 18\ntype \"7\"\nkey Tab"})
        for (int at = 0; at < 3; at++) { // with which notification
            Dialog dialog;
            auto slider =
                std::make_unique<qvSlider>("", sliderFrame, &dialog, 1, 0, 100, 20, 0, qvSlider::LabelAbove, true);
            int count = 0;
            dialog.command = [&](qvEvent&) {
                if (count++ == at)
                    slider.reset();
            };
            play(script);
        }
}

TEST(ValueControls, AnySize)
{
    for (int size : {0, 1, 40}) {
        Dialog dialog;
        const qvRect frame(10, 10, 10 + size, 10 + size);
        qvSlider slider("Depth", frame, &dialog, 1, 0, 100, 50, 0, qvSlider::LabelAbove, true, true, true);
        qvSlider before("Depth", frame, &dialog, 1, 0, 100, 50, 0, qvSlider::LabelBefore, false);
        qvRotation rotation("", frame, &dialog, 1, 0, 0, 0, 40, true);
        qvScale scale("", frame, &dialog, 1, 0, 0, 0, true);
        qvDirectionKnob knob("", frame, &dialog, 1, 0, 90, true, true);
        qvDirection direction("", frame, &dialog, 1, 0, 0, true);
        qvTimeline timeline("", frame, &dialog, 1, 0, 0, 300, 0, 300, 0, 300, false, 0, false);
        qvWidthMarker marker(frame, &dialog, 1, 50, 100, 60);
        for (qvControl* control : std::initializer_list<qvControl*>{&slider, &before, &rotation, &scale, &knob,
                                                                    &direction, &timeline, &marker}) {
            for (qvWindow* other : dialog.children())
                other->hide();
            control->show();
            if (size > 0)
                play("drag id:1 0 0 30 0 1\ndouble id:1 0 0");
            control->redraw();
        }
        EXPECT_EQ(before.value(), 50) << "there is no track beside the label";
    }
}
