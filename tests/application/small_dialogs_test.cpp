// The dialogs that ask for one thing: what the user does, and what the caller gets.
#include "application.h"
#include "document/prefs.h"
#include "panels/value_dialog.h"
#include "play.h"

namespace
{

// Of a program that has come in front
void leaveForAnotherProgram()
{
    SetFocus(nullptr);
}

void closeWindow()
{
    SendMessage(GetForegroundWindow(), WM_CLOSE, 0, 0);
}

}

TEST(ValueDialog, TellsOkFromCancel)
{
    addStep("leave", leaveForAnotherProgram);
    addStep("close", closeWindow);
    const struct {
        const char* steps; // the field holds "Front", selected
        const char* text;  // null: cancelled
    } cases[] = {
        {"key Enter", "Front"},
        {"type \"Left side\"\nkey Enter", "Left side"},
        {"type \"Left\"\nkey Tab", "Left"},
        {"type \"Left\"\nclick text:OK", "Left"},
        {"key Delete\nclick text:OK", ""},
        {"type \"Left\"\nkey Escape", nullptr},
        {"type \"Left\"\nclick text:Cancel", nullptr},
        {"type \"Left\"\nclose", nullptr},
        // These leave it open.
        {"type \"Left\"\nclick class:VolmoValueDialog 2 60\nclick text:Cancel", nullptr},
        {"type \"Left\"\nleave\nclick id:3\ntype \" side\"\nkey Enter", "Left side"},
        {"type \"Left\"\nclick class:VolmoValueDialog 2 60\nkey Enter", "Left"},
    };
    for (const auto& c : cases) {
        char text[256] = "Front";
        bool accepted = false;
        play([&] { accepted = runValueDialog(nullptr, "View Name", "Enter View Name:", 120, text, text); }, c.steps);
        EXPECT_EQ(accepted, c.text != nullptr) << c.steps;
        EXPECT_STREQ(text, c.text ? c.text : "Front") << c.steps;
    }
}

TEST(ValueDialog, ReadsNumbers)
{
    const struct {
        const char* typed;
        int whole;
        double number;
    } cases[] = {{"24", 24, 24}, {"29.97 fps", 29, 29.97}, {"abc", 0, 0}};
    for (const auto& c : cases) {
        const std::string steps = "expect \"25\" text id:3\ntype \"" + std::string(c.typed) + "\"\nkey Enter";
        int whole = -1;
        double number = -1;
        play([&] { runValueDialogInt(nullptr, "Rate", "Frames per second:", 40, 25, whole); }, steps);
        play([&] { runValueDialogDouble(nullptr, "Rate", "Frames per second:", 40, 25, number); }, steps);
        EXPECT_EQ(whole, c.whole);
        EXPECT_EQ(number, c.number);
    }
}

TEST(LensDialog, TakesOnlyWhatALensCanHave)
{
    const struct {
        const char* typed;
        int length; // 0: the dialog stays open
    } cases[] = {{"2", 2}, {"10000", 10000}, {"35mm", 35}, {"1", 0}, {"-50", 0}, {"10001", 0}, {"wide", 0}};
    for (const auto& c : cases) {
        int length = 50;
        bool accepted = false;
        play([&] { accepted = askFocalLength(nullptr, length); },
             "type \"" + std::string(c.typed) + "\"\nkey Enter" + (c.length ? "" : "\nclick text:OK\nkey Escape"));
        EXPECT_EQ(accepted, c.length != 0) << c.typed;
        EXPECT_EQ(length, c.length ? c.length : 50) << c.typed;
    }
}

TEST(StartupDialog, BeginsAScene)
{
    const TestApplication application;
    QuorvaneApp& app = *application.app;
    for (const char* name : {"Third", "Second", "First"}) {
        qvFileSpec file(application.path((std::string(name) + ".qvp").c_str()).c_str());
        ASSERT_EQ(app.sceneManager->saveProject(file, false), 0);
    }
    app.prefs->appendRecentProject(FilePath(application.path("gone.qvp").c_str()));
    const struct {
        std::string steps;
        int result;
        const char* file; // the current one then
    } cases[] = {
        {"key 2", 0, "Second.qvp"},
        {"key 5\nexpect \"48\" last beep\nkey 2", 0, "First.qvp"},
        {"key 4\nanswer OK\nkey Escape", -1, "First.qvp"}, // it can't be read
        {"click \"text:Open Illustrator File\"\nanswer cancel\nkey 2", 0, "Second.qvp"},
        {"click \"text:Create a New Scene\"", 0, ""},
        {"key ctrl+o\nanswer folder=" + application.folder.string() + " file=Third.qvp ok", 0, "Third.qvp"},
        {"key Escape", -1, "Third.qvp"},
        {"click text:Cancel", -1, "Third.qvp"},
        {"key ctrl+n", 0, ""},
    };
    for (const auto& c : cases) {
        int result = 1;
        play([&] { result = app.runStartupDialog(nullptr); }, c.steps);
        EXPECT_EQ(result, c.result) << c.steps;
        EXPECT_TRUE(std::string(app.currentFile.path()).ends_with(c.file)) << c.steps << app.currentFile.path();
        EXPECT_EQ(*app.currentFile.path() == 0, *c.file == 0) << c.steps;
    }
}

TEST(PictureDialogs, CloseByClickAndKey)
{
    const TestApplication application;
    for (const char* steps : {"click active", "key Escape", "click active 30 5"}) {
        play([&] { application.app->showHelp(); }, steps);
        play([&] { application.app->showAbout(); }, steps);
    }
    play([&] { application.app->showHelp(); }, "click text:Close");
}
