// The edit field: which keys and clicks end a text, what the parent hears of it, and who has the focus then.
#include "platform/core.h"
#include "play.h"
#include "ui/alerts.h"
#include "ui/caption_edit.h"
#include "ui/slider.h"
#include "ui/tabbed_window.h"

#include <gtest/gtest.h>

#include <functional>

namespace
{

// A dialog with a panel, on which the fields lie.
struct Dialog : TestDialog {
    bool onKeyDown(qvEvent& event) override
    {
        keys += std::to_string(event.keyCode) + " ";
        return false;
    }
    std::string keys;
};

struct Panel : qvWindow {
    explicit Panel(qvWindow* parent) : qvWindow({10, 10, 290, 190}, parent) { create(); }
    bool onCommand(qvEvent& event) override
    {
        const bool address = event.value == reinterpret_cast<intptr_t>(field);
        heard += address ? "field " : std::to_string(event.value) + " ";
        if (!address && event.value == qvControl::DoubleClicked)
            heard += "by " + std::to_string(field->commitKey()) + " ";
        if (command)
            command(event);
        return false;
    }
    std::string heard;
    qvEditField* field = nullptr;
    std::function<void(qvEvent&)> command;
};

const char* focusName(const Dialog& dialog, const Panel& panel, const qvEditField& field)
{
    const HWND focus = GetFocus();
    return focus == field.handle()    ? "field"
           : focus == panel.handle()  ? "panel"
           : focus == dialog.handle() ? "top"
                                      : "";
}

constexpr unsigned digits = qvEditField::DigitsOnly, lines = qvEditField::MultiLine, capitals = qvEditField::UpperCase,
                   mayBeEmpty = qvEditField::AllowEmpty, reselect = qvEditField::ReselectOnCommit;

}

TEST(EditField, TellsWhatWasTyped)
{
    const std::string note(200, 'n');
    const struct {
        unsigned options;
        std::string steps; // after a click into the field, which holds "12"
        std::string text, heard;
        const char* focus;
    } cases[] = {
        {0, "type \"34\"", "34", "", "field"}, // the click has selected everything
        {0, "key End\ntype \"34\"\nkey Enter", "1234", "1 by 13 ", "top"},
        {0, "key Enter", "12", "1 by 13 ", "top"},
        {reselect, "type \"34\"\nkey Enter\ntype \"5\"", "5", "1 by 13 ", "field"},
        {0, "type \"34\"\nkey Tab", "34", "1 by 9 2 ", "field"},
        {0, "key Tab", "12", "2 ", "field"},
        {0, "type \"34\"\nkey Escape", "12", "1 by 27 ", "panel"},
        {0, "key Escape", "12", "1 by 27 ", "panel"},
        {0, "type \"34\"\nfocus top", "34", "1 by 0 ", "top"},
        {0, "focus top", "12", "", "top"},
        {0, "type \"34\"\nkey Enter\nclick id:1\nfocus top", "34", "1 by 13 ", "top"},
        // An emptied field takes its text back.
        {0, "key Delete\nfocus top", "12", "", "top"},
        {0, "key Delete\nkey Tab", "12", "2 ", "field"},
        {0, "key Delete\nkey Enter\nclick id:1\nkey Escape", "12", "1 by 13 1 by 27 ", "panel"},
        {mayBeEmpty, "key Delete\nfocus top", "", "1 by 0 ", "top"},
        // So does a number field without a number.
        {digits, "type \"-\"\nkey Tab", "12", "2 ", "field"},
        {digits, "clipboard \"nan\"\nkey ctrl+v\nfocus top", "12", "", "top"},
        {digits, "type \"x-3y.5z\"\nkey Enter", "-3.5", "1 by 13 ", "top"},
        {digits, "type \"12,5\"\nkey Enter", "12.5", "1 by 13 ", "top"}, // from a keypad of another country
        {capitals, "type \"q7\"", "Q7", "", "field"},
        {lines, "type \"a\"\nkey Enter\ntype \"b\"\nkey KeypadEnter", "a\r\nb", "1 by 13 ", "top"},
        {0, "hold Ctrl\nclick id:1\nlet Ctrl", "12", "field ", "field"},
        {0, "type \"34\"\nkey ctrl+z\nkey ctrl+i\nkey ctrl+m", "12", "", "field"},
        {0, "clipboard \"" + note + "\"\nkey ctrl+v\nkey End\ntype \"!\"\nkey Tab", note + "!", "1 by 9 2 ", "field"},
    };
    addStep("focus", endTyping);
    for (const auto& c : cases) {
        SCOPED_TRACE(c.steps);
        Dialog dialog;
        Panel panel(&dialog);
        qvEditField field({10, 10, 90, 60}, &panel, 1, c.options);
        panel.field = &field;
        field.setText("12");
        play("click id:1\n" + c.steps);
        char text[256];
        field.getText(text, sizeof text);
        EXPECT_EQ(text, c.text);
        EXPECT_EQ(panel.heard, c.heard);
        EXPECT_STREQ(focusName(dialog, panel, field), c.focus);
    }
}

TEST(EditField, TellsOfEachLossOfTheFocusWhenAsked)
{
    addStep("focus", endTyping);
    for (const auto& [steps, heard] :
         {std::pair("focus top", "1 by 0 "), {"key Enter", "1 by 13 "}, {"key Escape", "1 by 27 "}}) {
        Dialog dialog;
        Panel panel(&dialog);
        qvEditField field({10, 10, 90, 30}, &panel, 1);
        panel.field = &field;
        field.setNotifyOnEveryFocusLoss(true);
        play(std::string("click id:1\n") + steps);
        EXPECT_EQ(panel.heard, heard) << steps;
    }
}

TEST(EditField, HoldsNoMoreThanItsLines)
{
    Dialog dialog;
    Panel panel(&dialog);
    qvEditField field({10, 10, 90, 90}, &panel, 1, lines);
    panel.field = &field;
    field.setMaxLines(2);
    play("click id:1\ntype \"a\"\nkey Enter\ntype \"b\"\nkey Enter\ntype \"c\"");
    char text[64];
    field.getText(text);
    EXPECT_STREQ(text, "a\r\nbc");
    EXPECT_EQ(panel.heard, "");
}

TEST(EditField, LeavesKeysToTheDialogAfterwards)
{
    Dialog dialog;
    Panel panel(&dialog);
    qvEditField field({10, 10, 90, 30}, &panel, 1);
    panel.field = &field;
    play("click id:1\ntype \"34\"\nkey Escape\nkey ctrl+z\nkey Escape");
    EXPECT_EQ(dialog.keys, "122 27 ");
    field.setSpacePassesToParent(true);
    play("click id:1\ntype \"3 4\"");
    EXPECT_STREQ(field.savedText(), "3");
    EXPECT_EQ(dialog.keys, "122 27 32 52 ");
    dialog.keys.clear();
    play("click id:1\ntype \"5\"\nkey ctrl+z"); // undoes what was typed
    EXPECT_EQ(dialog.keys, "");
    play("key ctrl+z\nkey ctrl+y"); // and these what was done before
    EXPECT_EQ(dialog.keys, "122 121 ");

    // So do the keys of menus and buttons.
    dialog.keys.clear();
    panel.heard.clear();
    play("key ctrl+a\ntype \"7\"\nkey ctrl+t\nkey ctrl+Enter\nkey ctrl+1");
    EXPECT_EQ(panel.heard, "1 by 0 ");
    EXPECT_STREQ(field.savedText(), "7");
    EXPECT_EQ(dialog.keys, "116 10 1049 ");
}

TEST(EditField, MayBeDeletedByWhatItSends)
{
    for (const char* steps : {"key Enter", "key Escape", "type \"3\"\nkey Tab", "key Tab", "type \"3\"\nclick id:2",
                              "hold Ctrl\nclick id:1\nlet Ctrl"}) {
        SCOPED_TRACE(steps);
        Dialog dialog;
        Panel panel(&dialog);
        auto field = std::make_unique<qvEditField>(qvRect(10, 10, 90, 30), &panel, 1);
        qvEditField other({10, 40, 90, 60}, &panel, 2);
        panel.field = field.get();
        panel.command = [&](qvEvent&) { field.reset(); };
        play(std::string("click id:1\n") + steps);
        EXPECT_FALSE(field);
    }
}

TEST(EditField, OutlivesItsDialog)
{
    auto dialog = std::make_unique<Dialog>();
    Panel panel(dialog.get());
    qvEditField field({10, 10, 90, 30}, &panel, 1);
    panel.field = &field;
    play("click id:1\ntype \"34\"");
    dialog.reset();
    field.setText("5");
    EXPECT_EQ(field.getInt(), 0);
}

TEST(EditField, DisabledTakesAndSendsNothing)
{
    Dialog dialog;
    Panel panel(&dialog);
    qvEditField field({10, 10, 90, 30}, &panel, 1);
    panel.field = &field;
    play("click id:1\ntype \"34\"");
    field.disable();
    EXPECT_FALSE(field.hasFocus());
    EXPECT_FALSE(field.focusFirstField());
    EXPECT_EQ(panel.heard, "");
    field.enable();
    EXPECT_TRUE(field.focusFirstField());
    EXPECT_FALSE(field.focusFirstField()) << "it has the focus, the next one's turn";
}

TEST(EditField, ShowsNumbersAndIsSteppedByArrows)
{
    const struct {
        const char *before, *script, *after;
    } cases[] = {
        {"0.1", "click id:2 7 3", "0.3"},
        {"0.1", "click id:2 7 12", "-0.1"},
        {"0.1", "hold Shift\ndouble id:2 7 3\nlet Shift", "20.1"},
        {"0.2", "click id:2 7 12", "0"},
        {"(12)", "click id:2 7 3", "12.2"}, // shown in parentheses: computed
        {"12345678", "hold Shift\nclick id:2 7 3\nlet Shift", "12345688"},
        {"Auto", "click id:2 7 3", "Auto"},
        {"", "click id:2 7 3", ""},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.before);
        Dialog dialog;
        Panel panel(&dialog);
        qvEditField field({10, 10, 90, 27}, &panel, 1, digits);
        qvScrollButton arrows({90, 10, 104, 27}, &panel, 2, field, 0.2, 10);
        field.setText(c.before);
        play(c.script);
        char text[64];
        field.getText(text);
        EXPECT_STREQ(text, c.after);
        EXPECT_EQ(panel.heard.empty(), std::string(c.before) == c.after);
    }
}

TEST(EditField, TabGoesRoundTheFieldsThatTakeIt)
{
    Dialog dialog;
    qvTabbedWindow panel({10, 10, 290, 190}, &dialog);
    panel.create();
    qvEditField first({10, 10, 90, 27}, &panel, 1), off({10, 30, 90, 47}, &panel, 2), gone({10, 30, 90, 47}, &panel, 3);
    auto deleted = std::make_unique<qvEditField>(qvRect(10, 30, 90, 47), &panel, 4);
    for (qvEditField* field : {&first, &off, &gone, deleted.get(), &first})
        panel.addTabStop(field);
    qvCapEd last(&panel, 5, "Width", false, 60, 60, 40, 12.5, 1, 10, 45);
    off.disable();
    gone.hide();
    deleted.reset();

    const std::pair<const char*, int> steps[] = {
        {"click id:1", 1}, {"key Tab", 5}, {"key Tab", 1}, {"key shift+Tab", 5}, {"key shift+Tab", 1}};
    for (const auto& [step, focused] : steps) {
        play(step);
        EXPECT_EQ(qvWindow::of(GetFocus())->childId(), focused) << step;
    }
    last.disable();
    play("key Tab");
    EXPECT_TRUE(first.hasFocus()) << "there is no other";
    last.hide();
    EXPECT_TRUE(last.isHidden());
    play("expect none state id:10005"); // its arrows
}

TEST(EditField, APressThatLeadsToAQuestionIsOver)
{
    TestDialog dialog;
    qvEditField field({10, 10, 90, 30}, &dialog, 1);
    qvSlider slider("", {10, 50, 200, 80}, &dialog, 2, 0, 100, 20, 0, qvSlider::LabelAbove, false);
    dialog.command = [](qvEvent& event) {
        if (event.controlId == 1)
            attentionBox("That name already exists.");
    };
    play("click id:1\ntype \"34\"\nclick id:2 20 25\nkey Enter\nmove id:2 120 25");
    EXPECT_EQ(dialog.heard, "1:1 ");
}

TEST(EditField, GoesOnAfterAVisitToAnotherProgram)
{
    addStep("leave", [] { plat::input().focusChanged(0); });
    addStep("return", [] { plat::input().focusChanged(plat::OutletWindow(plat::topLevelWindows().front()->handle)); });
    Dialog dialog;
    Panel panel(&dialog);
    qvEditField field({10, 10, 90, 60}, &panel, 1);
    panel.field = &field;
    play("click id:1\ntype \"He\"\nleave\ntype \"x\"\nreturn\ntype \"llo\"");
    char text[64];
    field.getText(text);
    EXPECT_STREQ(text, "Hello");
}
