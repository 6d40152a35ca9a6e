// Check boxes, scroll bars, picture buttons and wells, drags and the dropper: what a user does and what the parent
// hears.
#include "play.h"
#include "ui/check_box.h"
#include "ui/color_dropper.h"
#include "ui/color_swatch.h"
#include "ui/device.h"
#include "ui/loops.h"
#include "ui/picture_chooser.h"
#include "ui/scroll_bar.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

TEST(CheckBox, ChangesWhenAClickEndsInside)
{
    const struct {
        bool radio, before;
        const char *script, *heard;
        bool after;
    } cases[] = {
        {false, false, "click id:1", "1:0 ", true},
        {false, true, "click id:1", "1:0 ", false},
        {false, false, "double id:1", "1:0 1:0 ", false},
        {false, false, "press id:1\nmove active 200 150\nrelease", "", false},
        {false, false, "press active 200 150\nmove id:1\nrelease", "", false},
        {true, false, "click id:1", "1:0 ", true},
        {true, true, "click id:1", "", true},
    };
    for (const auto& c : cases) {
        TestDialog dialog;
        qvCheckbox box({10, 10, 90, 26}, &dialog, "Box", 1, true, c.radio);
        if (c.before)
            box.check();
        play(c.script);
        EXPECT_EQ(dialog.heard, c.heard) << c.script;
        EXPECT_EQ(box.isChecked(), c.after) << c.script;
        dialog.take();
        box.disable();
        play(c.script);
        EXPECT_EQ(dialog.heard, "") << c.script;
        EXPECT_EQ(box.isChecked(), c.after) << c.script;
    }
}

TEST(ScrollBar, ReportsEachPart)
{
    const struct {
        int length, maximum, position;
        const char *script, *heard;
    } cases[] = {
        // Ten positions of 20 pixels: the thumb covers 116 to 136.
        {232, 9, 5, "click id:1 8 16", "1:14:5 1:0 "},
        {232, 9, 5, "click id:1 8 115", "1:16:5 1:0 "},
        {232, 9, 5, "click id:1 8 116", "1:0 "},
        {232, 9, 5, "click id:1 8 137", "1:15:5 1:0 "},
        {232, 9, 5, "click id:1 8 216", "1:13:5 1:0 "},
        {232, 9, 5, "drag id:1 8 120 8 129 1", "1:0 "},
        {232, 9, 5, "drag id:1 8 120 8 130 1", "1:17:6 1:0 "},
        {232, 9, 5, "drag id:1 8 120 8 500 1", "1:17:9 "}, // released outside
        // The shortest thumb, at 68 to 84.
        {100, 9, 9, "click id:1 8 67", "1:16:9 1:0 "},
        {100, 9, 9, "drag id:1 8 70 8 18 1", "1:17:0 1:0 "},
        // Two arrows alone, and a bar that has nothing to scroll
        {30, 9, 5, "click id:1 8 14\nclick id:1 8 15", "1:14:5 1:0 1:13:5 1:0 "},
        {0, 9, 5, "", ""},
        {100, 0, 0, "click id:1 8 5", "1:0 "},
    };
    for (const auto& c : cases) {
        TestDialog dialog;
        qvScrollbar bar({10, 10, 26, 10 + c.length}, &dialog, 1, true, 0, c.maximum, c.position);
        play(c.script);
        EXPECT_EQ(dialog.heard, c.heard) << c.length << " " << c.script;
    }
}

TEST(ScrollBar, GoesOnWhileItIsHeld)
{
    TestDialog dialog;
    qvScrollbar bar({10, 10, 210, 26}, &dialog, 1, false, 0, 100, 50);
    bar.setPageStep(10);
    dialog.command = [](qvEvent& event) {
        if (event.type == qvEvent::Command)
            endModal();
    };
    play([&] { runModal(dialog); }, "press id:1 20 8\nwait 1100\nrelease");
    EXPECT_EQ(dialog.take(), "1:16:50 1:16:40 1:16:30 1:16:20 1:16:10 1:0 ");
    bar.setRange(10, 5);
    EXPECT_EQ(bar.position(), 10) << "the minimum counts more";
}

namespace
{

struct Target : qvWindow {
    Target(const qvRect& frame, qvWindow* parent, char name, std::string& log)
        : qvWindow(frame, parent), name(name), log(log)
    {
        create();
    }
    void note(const char* what, const qvEvent& event)
    {
        log += name + std::string(what) + std::to_string(event.point.x()) + " ";
    }
    bool dragEnter(qvDragCtl& source, const qvEvent& event) override
    {
        note("+", event);
        return source.dragKind() == 3 && currentDragPayload == &log;
    }
    void dragLeave(qvDragCtl&, const qvEvent& event) override { note("-", event); }
    void dragOver(qvDragCtl&, const qvEvent& event, bool& outline) override
    {
        note("", event);
        outline = false;
    }
    void drop(qvDragCtl&, const qvEvent& event) override
    {
        note("!", event);
        if (dropped)
            dropped();
    }
    const char name;
    std::string& log;
    std::function<void()> dropped;
};

struct Source : qvDragCtl {
    Source(qvWindow* parent, int kind, std::string& log) : qvDragCtl({10, 10, 60, 60}, parent, "", 1, kind), log(log)
    {
        create();
    }
    void* dragPayload() override { return &log; }
    std::string& log;
};

}

TEST(Drag, AsksTellsAndDrops)
{
    // The source covers x 10 to 60, the targets A and B 100 to 150 and 150 to 200.
    const struct {
        int kind;
        const char *script, *log, *heard;
    } cases[] = {
        {3, "drag id:1 20 20 100 20 1", "A+10 A10 A!100 ", ""},
        {3, "drag id:1 20 20 170 20 3", "A+30 A30 A-80 B+30 B30 B!170 ", ""},
        {3, "click id:1", "", "1:0 "},
        {3, "drag id:1 20 20 25 20 1", "", "1:0 "},   // within itself: a click
        {3, "drag id:1 20 20 70 20 1", "", ""},       // to where nobody accepts it
        {4, "drag id:1 20 20 100 20 1", "A+10 ", ""}, // refused
        {0, "drag id:1 20 20 100 20 1", "", ""},      // can't be dragged
        {3, "double id:1", "", "1:0 1:1 "},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.script);
        std::string log;
        TestDialog dialog;
        Source source(&dialog, c.kind, log);
        Target a({100, 10, 150, 60}, &dialog, 'A', log), b({150, 10, 200, 60}, &dialog, 'B', log);
        play(c.script);
        EXPECT_EQ(log, c.log);
        EXPECT_EQ(dialog.heard, c.heard);
        EXPECT_EQ(currentDragPayload, nullptr);
    }
}

TEST(Drag, ShowsAnOutlineWhereNobodyAccepts)
{
    std::string log;
    TestDialog dialog;
    Source source(&dialog, 3, log);
    Target a({200, 10, 250, 60}, &dialog, 'A', log);
    play("expect \"pixel 140 140 140\" pixel active 95 35\n" // of the outline around (120, 35)
         "press id:1 25 25\nmove id:1 110 25\nexpect \"pixel 12 12 12\" pixel active 95 35\n"
         "move id:1 215 25\nexpect \"pixel 140 140 140\" pixel active 95 35\nrelease");
}

TEST(Drag, SurvivesThatItsSourceOrTargetGoes)
{
    std::string log;
    TestDialog dialog;
    auto source = std::make_unique<Source>(&dialog, 3, log);
    auto a = std::make_unique<Target>(qvRect(100, 10, 150, 60), &dialog, 'A', log);
    a->dropped = [&] { source.reset(); };
    play("drag id:1 20 20 100 20 1");
    EXPECT_FALSE(source);

    source = std::make_unique<Source>(&dialog, 3, log);
    addStep("rebuild", [&] { a.reset(); });
    play("press id:1 20 20\nmove id:1 100 20\nrebuild\nmove id:1 101 20\nrelease");
}

TEST(Dropper, TakesAColourFromTheScreen)
{
    TestDialog dialog;
    qvColorControl swatch({10, 10, 40, 40}, &dialog, "", 1, {});
    qvDropper dropper({50, 10, 70, 30}, &dialog, 2, &swatch);
    qvFill red({100, 10, 130, 40}, &dialog, {0xFF00, 0, 0}), green({130, 10, 160, 40}, &dialog, {0, 0x8000, 0});
    play("click id:2\npress active 110 20\nmove active 140 20\nrelease");
    EXPECT_TRUE(swatch.color() == qvColor(0, 0x8000, 0));
    EXPECT_EQ(dialog.heard, "2:0 ");
    EXPECT_FALSE(dropper.isLatched());

    static bool isOver = false; // the user ends the program while the dropper is out
    plat::quitWhen([] { return isOver; });
    addStep("quit", [] { isOver = true; });
    play("click id:2\nquit");
    EXPECT_FALSE(dropper.isLatched());
    plat::quitWhen(nullptr);
}

TEST(ColorSwatch, TakesTheColourChosen)
{
    TestDialog dialog;
    qvColorControl swatch({10, 10, 40, 40}, &dialog, "", 1, {});
    play("click id:1\nanswer color=255,128,0 ok");
    EXPECT_TRUE(swatch.color() == qvColor(0xFF00, 0x8000, 0));
    play("click id:1\nanswer cancel\npress id:1\nmove active 200 200\nrelease");
    EXPECT_TRUE(swatch.color() == qvColor(0xFF00, 0x8000, 0));
    EXPECT_EQ(dialog.heard, "1:0 1:0 ");
    swatch.disable();
    play("click id:1");
}

TEST(PictureChooser, TakesFilesAndOtherWells)
{
    TestDialog dialog;
    qvPictureChooser well({10, 10, 47, 42}, &dialog, 1, false, "Texture Map Selected: "),
        other({60, 10, 97, 42}, &dialog, 2, false, "");
    play("click id:1\nexpect \"*Texture Map Selected: *\" text active\nanswer cancel\ndrag id:1 5 5 60 5");
    EXPECT_EQ(dialog.take(), "1:0 ") << "an empty well can't be dragged";

    const std::filesystem::path folder = std::filesystem::temp_directory_path() / "plain_controls_test";
    std::filesystem::create_directories(folder);
    const char red[] = {0, 0, 2, 0, 0, 0, 0, 0, 0, 0, 0, 0, 1, 0, 1, 0, 24, 0, 0, 0, '\xFF'}; // one pixel
    std::ofstream(folder / "red.tga", std::ios::binary).write(red, sizeof red);
    play("click id:1\nanswer folder=" + folder.string() + " type=3 file=red.tga ok");
    EXPECT_EQ(dialog.take(), "1:0 9000:1 ");
    ASSERT_TRUE(well.picture());
    EXPECT_EQ(well.picture()->width(), 37);
    EXPECT_EQ(well.picture()->pixelAddress(36, 31)[2], 255);
    play("drag id:1 5 5 60 5");
    EXPECT_EQ(dialog.take(), "9000:2 ");
    EXPECT_STREQ(other.imagePath(), well.imagePath());
    play("expect \"pixel 255 0 0\" pixel id:2");

    other.setImage(other.imagePath(), other.picture()); // its own
    play("expect \"pixel 255 0 0\" pixel id:2");
    other.setChooseDisabled(true);
    play("click id:2\ndrag id:1 5 5 60 5");
    other.setHighlighted(true);
    EXPECT_TRUE(other.isHighlighted());
    other.setImage(nullptr, nullptr);
    EXPECT_FALSE(other.isHighlighted());
    EXPECT_EQ(other.picture(), nullptr);
    EXPECT_STREQ(other.imagePath(), "");
    EXPECT_EQ(dialog.take(), "2:0 ");
}

TEST(PictureButton, ShowsThePictureOfItsState)
{
    enum : unsigned { Hover = 1, Pressed = 2, Latched = 4, LatchedHover = 8, Off = 16, All = 31 };
    const struct {
        unsigned pictures; // besides the normal one
        bool latched, off;
        const char* script;
        unsigned shown; // 0: the normal one
    } cases[] = {
        {All, false, false, "", 0},
        {All, false, false, "move id:1", Hover},
        {All, false, false, "press id:1", Pressed},
        {All, false, false, "press id:1\nmove active 200 150", 0},
        {Pressed, false, false, "press id:1\nmove active 200 150", 0},
        {All, true, false, "", Latched},
        {All, true, false, "move id:1", LatchedHover},
        {All, false, true, "move id:1", Off},
        {All, true, true, "", Off},
        // What stands in for a missing one
        {0, false, false, "move id:1", 0},
        {0, false, false, "press id:1", 0},
        {0, true, false, "move id:1", 0},
        {Hover, false, false, "press id:1", Hover},
        {Latched, true, false, "move id:1", Latched},
    };
    const auto pixels = [](const qvWindow& window) {
        const qvDevice screen;
        const qvRect area = window.screenRect();
        std::vector<COLORREF> all;
        for (int y = area.top(); y < area.bottom(); y++)
            for (int x = area.left(); x < area.right(); x++)
                all.push_back(GetPixel(screen.dc(), x, y));
        return all;
    };
    const auto resourceOf = [](unsigned look) { // some that differ
        return look == Hover          ? 324
               : look == Pressed      ? 1087
               : look == Latched      ? 1088
               : look == LatchedHover ? 1073
               : look == Off          ? 1507
                                      : 323;
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(std::to_string(c.pictures) + " " + c.script);
        TestDialog dialog;
        qvPictureButton button({10, 10, 30, 30}, &dialog, 1), expected({40, 10, 60, 30}, &dialog, 2);
        button.setNormalPicture(resourceOf(0));
        button.setHoverPicture(c.pictures & Hover ? resourceOf(Hover) : 0);
        button.setPressedPicture(c.pictures & Pressed ? resourceOf(Pressed) : 0);
        button.setLatchedPicture(c.pictures & Latched ? resourceOf(Latched) : 0);
        button.setLatchedHoverPicture(c.pictures & LatchedHover ? resourceOf(LatchedHover) : 0);
        button.setDisabledPicture(c.pictures & Off ? resourceOf(Off) : 0);
        if (c.latched)
            button.latchOn();
        if (c.off)
            button.disable();
        play(std::string("move active 200 150\n") + c.script);
        for (const unsigned look :
             {0u, unsigned(Hover), unsigned(Pressed), unsigned(Latched), unsigned(LatchedHover), unsigned(Off)}) {
            expected.setNormalPicture(resourceOf(look));
            EXPECT_EQ(pixels(button) == pixels(expected), look == c.shown) << look;
        }
        play("release");
    }
}

TEST(PictureButton, ThreeStatesAreAdvancedByTheOwner)
{
    TestDialog dialog;
    qvTriPictureButton button({10, 10, 34, 32}, &dialog, 1);
    dialog.command = [&](qvEvent&) { button.cycleState(); };
    play("press id:1");
    EXPECT_EQ(button.state(), 1);
    play("release\ndouble id:1");
    EXPECT_EQ(button.state(), 0);
    EXPECT_EQ(dialog.heard, "1:0 1:0 1:0 ");
}
