// Questions, messages and file dialogs, answered the way a user does.
#include "play.h"
#include "ui/alerts.h"
#include "ui/file_spec.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

namespace
{

const std::filesystem::path folder = std::filesystem::path(testing::TempDir()) / "dialogs_test";

std::string inFolder(const char* name)
{
    return plat::fromLinux((folder / name).c_str());
}

std::string texts(const qvFileSpec& spec)
{
    return std::string(spec.folder()) + "|" + spec.name() + "|" + spec.path();
}

}

TEST(Alerts, EveryWayOutHasItsAnswer)
{
    const struct {
        const char *cancel, *third, *script;
        int answer;
    } cases[] = {
        {"No", nullptr, "answer Yes", 1},          {"No", nullptr, "answer No", 2},
        {"No", nullptr, "key Enter", 1},           {"No", nullptr, "key Escape", 2},
        {"No", "Cancel", "answer Cancel", 3},      {"No", "Cancel", "answer No", 2},
        {"No", "Cancel", "key Escape", 3}, // must not throw the scene away
        {"Delete", "Skip", "key Escape", 2},       {nullptr, nullptr, "key Escape", 2},
        {"No", "Cancel", "key Tab\nkey Enter", 2},
    };
    for (const auto& c : cases) {
        int answer = 0;
        play([&] { answer = alertBox(nullptr, "Save the scene?", "Yes", c.cancel, c.third, 3); }, c.script);
        EXPECT_EQ(answer, c.answer) << (c.third ? c.third : "two buttons") << ": " << c.script;
    }
}

TEST(Alerts, ShowWhatTheyAreGiven)
{
    play([] { alertBox(nullptr, "Replace it?", "Replace", "Keep"); },
         "expect \"*Replace it?*\" text active\nexpect \"none\" state text:Button3\nanswer Keep\n"
         "expect \"*Quorvane*Replace it?*\" last box");
    play([] { alertBox(nullptr, "Replace it?", "Yes", "No", "Cancel", 3, "Presets"); },
         "expect \"visible*\" state top:Presets\nanswer Yes");
    play([] { attentionBox("The disk is full."); },
         "expect \"visible*\" state \"top:Attention !\"\nexpect \"*The disk is full.*\" text active\nanswer OK");
}

TEST(Alerts, OpenInTheMiddleOfTheScreen)
{
    TestDialog corner({0, 0, 200, 100});
    corner.moveOnScreen(0, 0);
    qvRect place;
    addStep("measure", [&] {
        RECT area;
        GetWindowRect(GetForegroundWindow(), &area);
        place = area;
    });
    play([&] { alertBox(&corner, "Delete it?", "Yes", "No"); }, "measure\nanswer Yes");
    EXPECT_NEAR(place.centerX(), screenWidth() / 2, 1);
    EXPECT_NEAR(place.centerY(), screenHeight() / 2, 1);
}

TEST(InputDialog, ChangesTheValueOnlyOnOk)
{
    const struct {
        const char *script, *text;
        int result, number;
    } cases[] = {
        {"answer 1003=Chrome ok", "Chrome", 0, 5},
        {"answer 1003=Chrome cancel", "Gold", -1, 5},
        {"type \"12 rows\"\nkey Enter", "12 rows", 0, 12}, // the old text is selected
    };
    for (const auto& c : cases) {
        char text[20] = "Gold";
        int number = 5, result = 1;
        qvInputDialog dialog(1083, nullptr, "Name of the copy:", 1004, 1003, text, "Copy");
        play([&] { result = dialog.askText(text, sizeof text); },
             "expect \"*Name of the copy:*\" text top:Copy\n" + std::string(c.script));
        EXPECT_EQ(result, c.result) << c.script;
        EXPECT_STREQ(text, c.text) << c.script;
        play([&] { dialog.askInt(number); }, c.script);
        EXPECT_EQ(number, c.number) << c.script;
    }
}

class FileSpec : public testing::Test
{
protected:
    FileSpec()
    {
        std::filesystem::remove_all(folder);
        std::filesystem::create_directories(folder / "Maps");
        for (const char* name : {"gold.qvp", "gold.OBJ", "wood.tga", "scan.bmp"})
            std::ofstream(folder / name) << name;
        plat::playScript("");
    }
    const std::string there = "answer folder=" + inFolder("") + "\n";
};

TEST_F(FileSpec, KeepsItsTextsInStep)
{
    EXPECT_EQ(texts(qvFileSpec("D:\\a\\b.txt")), "D:\\a\\|b.txt|D:\\a\\b.txt");
    EXPECT_EQ(texts(qvFileSpec("b.txt")), "||b.txt");
    qvFileSpec spec("D:\\a\\b.txt");
    spec.appendFolder("x");
    EXPECT_EQ(texts(spec), "D:\\a\\x\\|b.txt|D:\\a\\x\\b.txt");
    spec.setName("c.txt");
    EXPECT_EQ(texts(spec), "D:\\a\\x\\|c.txt|D:\\a\\x\\c.txt");
    EXPECT_FALSE(spec.exists());
    EXPECT_TRUE(qvFileSpec(inFolder("wood.tga").c_str()).exists());
    EXPECT_TRUE(qvFileSpec::ofModule().exists());
}

TEST_F(FileSpec, GoesThroughAFolder)
{
    const std::pair<int, std::string> cases[] = {
        {qvFileSpec::ImageFiles, "scan.bmp "},
        {qvFileSpec::IllustratorFiles, ""},
        {qvFileSpec::AllFiles, ". .. gold.OBJ gold.qvp Maps scan.bmp wood.tga "}};
    for (const auto& [type, expected] : cases) {
        qvFileSpec spec(inFolder("any").c_str());
        std::string names;
        EXPECT_EQ(spec.findFirst(type), !expected.empty());
        qvFileSpec copy = spec;
        EXPECT_FALSE(copy.findNext()) << "a copy has no search";
        while (spec.findNext())
            names += spec.name() + std::string(" ");
        EXPECT_EQ(names, expected);
    }
}

TEST_F(FileSpec, ChoosersFillOrEmptyIt)
{
    const int types[] = {qvFileSpec::ProjectFiles, qvFileSpec::TargaFiles, qvFileSpec::AllFiles};
    qvFileSpec spec;
    bool chosen = false;
    play([&] { chosen = spec.chooseOpen(3, types, "Select a scene"); },
         "expect \"*Select a scene*\" text active\n" + there + "answer type=2 file=wood.tga ok");
    EXPECT_TRUE(chosen);
    EXPECT_EQ(spec.path(), inFolder("wood.tga"));
    EXPECT_STREQ(spec.name(), "wood.tga");
    play([&] { chosen = spec.chooseOpen(3, types, nullptr); }, "answer cancel");
    EXPECT_FALSE(chosen);
    EXPECT_EQ(texts(spec), "||");

    int type = 0, index = 0;
    play([&] { chosen = spec.chooseSave(3, types, "Save", "title", &type, &index); },
         there + "answer type=2 ok"); // the name gets the extension of the type chosen
    EXPECT_TRUE(chosen);
    EXPECT_EQ(spec.path(), inFolder("title.tga"));
    EXPECT_EQ(type, qvFileSpec::TargaFiles);
    EXPECT_EQ(index, 1);

    bool skipAll = false;
    play([&] { chosen = spec.locateFile(3, types, "Please locate image: oak.jpg", skipAll); },
         "expect \"visible*\" state \"top:Please locate image: oak.jpg\"\nanswer 1082=on Skip");
    EXPECT_FALSE(chosen);
    EXPECT_TRUE(skipAll);

    spec = qvFileSpec(inFolder("").c_str());
    play([&] { chosen = spec.chooseFolder("Where?", true); }, "click text:Maps 40 8\nanswer ok");
    EXPECT_TRUE(chosen);
    EXPECT_EQ(texts(spec), inFolder("Maps") + "|Maps|" + inFolder("Maps"));
}

TEST_F(FileSpec, ExportTakesTheExtensionOfTheFormat)
{
    qvFileSpec spec;
    qvFileSpec::ExportOptions options;
    options.objects = qvFileSpec::ExportOptions::Selected;
    bool chosen = false;
    play([&] { chosen = spec.chooseExportFile("Export object(s) to:", options, true); },
         there + "expect \"*| Export: |*| All Objects |*| Quality: | Best |*\" text active\n"
                 "expect \"visible\" state id:1017\n" // grey for the system's own format
                 "answer type=3 1013=on 1015=on 1016=on 1017=50 file=gold.dat ok\n"
                 "expect \"*'gold.obj' already exists.*\" text active\nanswer Yes");
    EXPECT_TRUE(chosen);
    EXPECT_EQ(spec.path(), inFolder("gold.obj"));
    EXPECT_EQ(options.format, 3);
    EXPECT_EQ(options.objects, qvFileSpec::ExportOptions::Visible);
    EXPECT_EQ(options.quality, 1);
    EXPECT_TRUE(options.bakeTransforms);
    EXPECT_EQ(options.scale, 0.5);

    play([&] { spec.chooseExportFile("Export object(s) to:", options, false); }, there + "answer 1017=x file=cube ok");
    EXPECT_EQ(spec.path(), inFolder("cube.obj")) << "begins with what was chosen last";
    EXPECT_EQ(options.objects, qvFileSpec::ExportOptions::Visible);
    EXPECT_EQ(options.quality, 1);
    EXPECT_EQ(options.scale, 0.5) << "no number changes nothing";
}

TEST_F(FileSpec, IllustratorOptionsHoldTogether)
{
    qvFileSpec spec;
    qvFileSpec::IllustratorOptions options{true, true, true, true, false};
    std::ofstream(folder / "logo.ai") << "%!PS-Adobe";
    const auto run = [&](bool fixedOptions, const std::string& steps) {
        play([&] { spec.chooseIllustratorFile(options, fixedOptions, true); }, there + steps);
        std::string on;
        for (bool value : {options.asLayers, options.asLayerCycle, options.useIllustratorColors,
                           options.dismantleGroups, options.moveToCenter})
            on += value ? '1' : '0';
        return on;
    };
    EXPECT_EQ(run(true, "expect \"visible\" state id:1005\nanswer file=logo.ai ok"), "11001");
    EXPECT_EQ(run(false, "click id:1005\nanswer 1006=on file=logo.ai ok"), "00101") << "no layers, no layer cycle";
    EXPECT_EQ(run(false, "click id:1008\nanswer file=logo.ai ok"), "11001") << "a layer cycle has layers";
    EXPECT_EQ(run(false, "click id:1005\nanswer cancel"), "11001");
    EXPECT_STREQ(spec.path(), "");
}
