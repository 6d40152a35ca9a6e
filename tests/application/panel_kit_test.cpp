// A panel from tables: what a user does with each kind of control, and what becomes of the objects behind it.
#include "panels/panel_kit.h"
#include "play.h"

#include <gtest/gtest.h>

namespace
{

struct Thing {
    double depth, place, shown, color, angleX, angleY;
};

template <double Thing::*field>
constexpr Setting<Thing> setting(int id)
{
    return {id, [](Thing& t) { return t.*field; }, [](Thing& t, double value) { t.*field = value; }};
}

const Setting<Thing> settings[] = {setting<&Thing::depth>(1),  setting<&Thing::place>(2),
                                   setting<&Thing::shown>(3),  setting<&Thing::color>(4),
                                   setting<&Thing::angleX>(5), setting<&Thing::angleY>(20005)};

constexpr Choice colors[] = {{1, "Red"}, {2, "Green"}, {0, ""}, {3, "Blue"}};

// The track of the slider goes from x = 10 to 110, so that a value from 0 to 100 has its handle at 10 + value.
constexpr ControlRow rows[] = {
    kit::slider(1, 10, 10, "Depth", 0, 100, 0).sized(120, 28),
    kit::number(2, 40, 50, 20, "X", 0, 1, 10).within(-500, 500),
    kit::check(3, 10, 80, "Shown"),
    kit::menu(4, 10, 100, colors),
    {.kind = ControlRow::Rotation, .id = 5, .x = 10, .y = 130, .flags = ControlRow::WithField},
};

// Shows the first of three things that differ in all, and notes records as "r", the rest as "L" and "D".
struct Panel : TablePanel {
    explicit Panel(qvWindow* parent) : TablePanel({0, 0, 300, 290}, parent, "Things", rows) { update(0); }
    void refresh(int) override {}
    void update(int) override { controls.fill(things[0], settings); }
    void onControl(const qvEvent& event) override
    {
        const Edit edit =
            controls.apply(event, settings, std::vector{&things[0], &things[1], &things[2]}, [this] { heard += 'r'; });
        heard += edit == Edit::Live ? "L" : edit == Edit::Done ? "D" : "";
    }

    Thing things[3] = {{20, 1.23456, 1, 2, 10, 0}, {30, -5, 0, 3, 20, 50}, {20.4, 7, 1, 1, 30, 60}};
    std::string heard;
};

std::string values(const Panel& panel, double Thing::*field)
{
    std::string text;
    for (const Thing& thing : panel.things)
        text += numberText(thing.*field) + " ";
    return text;
}

}

TEST(PanelKit, EachActionIsOneStepForAllTargets)
{
    const auto depth = &Thing::depth, place = &Thing::place, shown = &Thing::shown, color = &Thing::color;
    const auto angleX = &Thing::angleX, angleY = &Thing::angleY;
    const struct {
        const char *script, *heard;
        double Thing::*field;
        const char* values;
    } cases[] = {
        {"click id:1 30 22", "", depth, "20 30 20.4 "}, // a mere click on the handle
        {"drag id:1 30 22 50 22 3", "rLLLD", depth, "40 40 40 "},
        {"drag id:1 30 22 50 22 1\ndrag id:1 50 22 60 22 1", "rLDrLD", depth, "50 50 50 "},
        {"press id:1 30 22\nmove id:1 50 22\nmove id:1 30 22\nrelease", "rLLD", depth, "20 20 20 "},
        {"hold Shift\ndrag id:1 30 22 50 22 3\nlet Shift", "rD", depth, "40 40 40 "},
        {"hold Shift\npress id:1 30 22\nmove id:1 50 22\nmove id:1 30 22\nrelease\nlet Shift", "", depth,
         "20 30 20.4 "},
        {"click id:1>id:1\ntype \"35\"\nkey Enter", "rD", depth, "35 35 35 "},
        {"click id:1>id:1\ntype \"35\"\nkey Escape", "", depth, "20 30 20.4 "},
        {"click id:1>id:1\nkey Tab", "", depth, "20 30 20.4 "},
        {"click id:1>id:1\ntype \"35\"\nkey Tab\ntype \"8\"\nkey Tab", "rDrD", place, "8 8 8 "},
        {"click id:1>id:1\nkey Enter", "rD", depth, "20 20 20.4 "}, // what looks the same stays as it is
        {"click id:1>id:1\ntype \"150\"\nclick id:3", "rDrD", depth, "150 150 150 "},
        {"click id:1>id:1\ntype \"150\"\nclick id:3", "rDrD", shown, "0 0 0 "}, // and the click isn't lost
        {"click id:2\nkey Enter", "rD", place, "1.23456 1.23 1.23 "},
        {"click id:2\ntype \"9999\"\nkey Enter", "rD", place, "500 500 500 "},
        {"click id:2\ntype \"9\"\nkey Escape", "", place, "1.23456 -5 7 "},
        {"hold Ctrl\nclick id:2\nlet Ctrl", "", place, "1.23456 -5 7 "},
        {"click id:10002 7 3\nclick id:10002 7 3", "rDrD", place, "3.23 3.23 3.23 "},
        {"click id:3", "rD", shown, "0 0 0 "},
        {"choose id:4 \"Blue\"", "rD", color, "3 3 3 "},
        {"choose id:4 \"Green\"", "rD", color, "2 2 2 "}, // ids 1 and 2 are no double click and no Tab
        {"drag id:5 27 31 32 31 2", "rLLD", angleY, "5 5 5 "},
        {"drag id:5 27 31 32 31 2", "rLLD", angleX, "10 20 30 "}, // the other axes keep their values
        {"click id:5>id:20005\ntype \"7\"\nkey Enter", "rD", angleY, "7 7 7 "},
        {"click id:5>id:20005\nkey Enter", "rD", angleY, "0 0 0 "},
        {"click id:5>id:20005\nkey Enter", "rD", angleX, "10 20 30 "},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.script);
        TestDialog window;
        Panel panel(&window);
        play(c.script);
        EXPECT_EQ(panel.heard, c.heard);
        EXPECT_EQ(values(panel, c.field), c.values);
    }
}

TEST(PanelKit, FieldsShowWhatIsStored)
{
    TestDialog window;
    Panel panel(&window);
    play("expect \"1.23\" text id:2\n"
         "click id:2\ntype \"9999\"\nkey Enter\nexpect \"500\" text id:2");
    panel.things[0].place = -2.8e-14;
    panel.update(0);
    play("expect \"0\" text id:2");
}

namespace
{

struct NameDialog : TableDialog {
    NameDialog() : TableDialog(200, 100, "Name", dialogRows) {}

    static constexpr ControlRow dialogRows[] = {kit::field(3, 10, 10, 100), kit::button(2, 10, 60, "Cancel"),
                                                kit::button(1, 110, 60, "OK")};
};

}

TEST(PanelKit, DialogsWithOneFieldEndWithItsTyping)
{
    const struct {
        const char* script;
        bool ok;
    } cases[] = {
        {"type \"a\"\nkey Enter", true},
        {"type \"a\"\nkey Escape", false},
        {"type \"a\"\nkey Tab\ntype \"b\"\nclick text:OK", true},
        {"type \"a\"\nclick text:Cancel", false},
        {"type \"a\"\nclick active 5 50\nkey Enter", true}, // the dialog itself has the keyboard
        {"type \"a\"\nclick active 5 50\nkey Escape", false},
        {"close", false},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.script);
        NameDialog dialog;
        addStep("close", [&] { SendMessage(dialog.handle(), WM_CLOSE, 0, 0); });
        bool ok = !c.ok;
        play([&] { ok = dialog.run(); }, c.script);
        EXPECT_EQ(ok, c.ok);
    }
}
