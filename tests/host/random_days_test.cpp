// Days on which a designer tries this and that, by mouse and keys. Whatever it was, three promises hold: undo leads
// back to the beginning and redo to the end, a replay makes the picture of OK, and a photo opened again keeps its
// scene.
#include "../tools/own_settings.h"
#include "pictures.h"
#include "scene_story.h"
#include "text_files.h"

#include <random>

namespace
{

const std::string start = R"(
click "text:Create 3D Text"
type "Sale now"
click text:OK
choose id:6000 Preferences...
click id:14  # the number of undos
key ctrl+a
type 49
click text:OK
click text:Advanced
scene begin
)";

// What may be done at any time. "@" is a point on the title, "*" one anywhere in the view, "%" a digit.
const std::string actions[] = {
    // The text
    "when class:VolmoObjectPanel>id:15 click id:15\nwhen class:VolmoTextDialog key End\n"
    "when class:VolmoTextDialog type ab%\nwhen class:VolmoTextDialog click text:OK",
    "when class:VolmoObjectPanel>id:15 click id:15\nwhen class:VolmoTextDialog key ctrl+a\n"
    "when class:VolmoTextDialog type \"No %\"\nwhen class:VolmoTextDialog click text:OK",
    "click @\nkey Delete",
    "key ctrl+t\ntype \"It %\"\nclick text:OK",
    "key ctrl+d",
    "key ctrl+a\nkey Delete",
    // What letters look like
    "when class:VolmoObjectPanel>id:38 choose class:VolmoObjectPanel>id:38 \"Bevels/Bevel with Point\"",
    "when class:VolmoObjectPanel>id:46 drag class:VolmoObjectPanel>id:46 25 20 %0 20",
    "when \"text:Front Faces\" click \"text:Front Faces\"",
    "press id:1120%\nmove @\nrelease",
    "press id:1120%\nmove @\nrelease",
    // Tools
    "click @",
    "hold Shift\nclick @\nlet Shift",
    "key ctrl+a",
    "click id:10403\nclick id:10410\ndrag @ * 3",
    "click id:10403\nclick id:10408\ndrag @ * 3",
    "click id:10403\nclick id:10412\ndrag @ * 3",
    "click id:10401\nclick id:10408\ndrag @ * 3",
    "click id:10403\nclick id:10410\nhold Left\nhold Left\nlet Left",
    "choose text:Views Front",
    "choose text:Views \"Fit All\"",
    // Poses: the marker goes somewhere, and a double click in a track makes one there
    "click id:10016 %5 5",
    "click id:10016 %5 5",
    "when class:VolmoTrackControl double class:VolmoTrackControl 3%0 10",
    "when class:VolmoTrackSegmentControl click class:VolmoTrackSegmentControl\nkey ctrl+a\n"
    "when id:10088 choose id:10088 \"Group Text By/Word\"\nwhen \"top:Attention !\" answer OK\nclick @",
    // Second thoughts
    "key ctrl+z",
    "key ctrl+z",
    "key ctrl+y",
};

// Messages and questions may come: one for each track that loses its last object.
const std::string answers = [] {
    std::string text = R"(
when "top:Attention !" answer OK
when "text:Keep Edits" answer "Keep Edits"
)";
    for (int i = 0; i < 8; i++)
        text += "when text:Yes answer Yes\n";
    return text;
}();

struct RandomDays : testing::TestWithParam<int>, protected TextFiles {
    OwnSettings settings;
    const std::string folder = settings.folder.string() + "/";
    std::mt19937 random{unsigned(GetParam())};

    std::string number(int from, int to) { return std::to_string(from + int(random() % unsigned(to - from))); }

    std::string anyAction()
    {
        std::string text;
        for (char c : actions[random() % std::size(actions)])
            if (c == '@')
                text += "class:VolmoViewer " + number(320, 880) + " " + number(130, 345);
            else if (c == '*')
                text += number(100, 1000) + " " + number(20, 430);
            else if (c == '%')
                text += number(0, 8);
            else
                text += c;
        return text + answers;
    }
    void run(const std::string& arguments, const std::string& script = "")
    {
        write(folder + "script", script);
        const std::string command =
            "cd " + folder + " && QV_OUTLET=none QV_SCREEN=1600x1700 " IMAGEHOST " --timeline --plugin " PLUGIN " " +
            arguments + " >said 2>&1";
        ASSERT_EQ(std::system(command.c_str()), 0) << read(folder + "said").substr(0, 1000);
    }
    SceneStory story(const std::string& file) { return SceneStory(read(folder + file)); }
};

}

TEST_P(RandomDays, KeepTheirPromises)
{
    saveSmallPhoto(folder + "photo.png");
    std::string day = start, undoAll, redoAll;
    for (int i = 0; i < 49; i++) {
        undoAll += "key ctrl+z\n";
        redoAll += "key ctrl+y\n";
    }
    for (int i = 0; i < 40; i++)
        day += anyAction();
    day += "key ctrl+t\ntype End\nclick text:OK\n" + redoAll + "scene end\n" + undoAll + "scene undone\n" + redoAll +
           "scene redone\nclick text:OK\n";
    ASSERT_NO_FATAL_FAILURE(run("--script script photo.png ok.png", day));
    EXPECT_NE(story("begin").firstDifference(story("end")), "");
    EXPECT_EQ(story("begin").firstDifference(story("undone")), "");
    EXPECT_EQ(story("end").firstDifference(story("redone")), "");

    run("--replay photo.png replayed.png");
    EXPECT_LE(greatestDifference(loadPicture(folder + "replayed.png"), loadPicture(folder + "ok.png")), 8);

    const SceneStory kept = story("photo.png.qvscene");
    run("--script script photo.png again.png", "click text:OK");
    EXPECT_EQ(kept.firstDifference(story("photo.png.qvscene")), "");
}

INSTANTIATE_TEST_SUITE_P(Some, RandomDays, testing::Values(6, 25, 27));
