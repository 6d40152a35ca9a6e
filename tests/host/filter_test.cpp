// The filter as the image host runs it, over small pictures, with a ball in the middle of its scene.
#include "app/plug.h"
#include "document/app.h"
#include "document/scene_manager.h"
#include "full_disk.h"
#include "scene/material.h"
#include "scene/primitive_object.h"
#include "scene/scene.h"
#include "text_files.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <set>
#include <sstream>
#include <sys/wait.h>
#include <vector>

namespace fs = std::filesystem;

enum { Done, WrongUse, Failed, Cancelled, Unsound };
constexpr int width = 60, height = 40;

class Filter : public testing::Test, protected TextFiles
{
protected:
    static void SetUpTestSuite()
    {
        enterNewFolder();
        setenv("QV_APPDATA", fs::absolute("settings").c_str(), 1);
        setenv("QV_DOCUMENTS", fs::absolute("documents").c_str(), 1);
        setenv("QV_OUTLET", "none", 1);
        setenv("__EGL_VENDOR_LIBRARY_FILENAMES", "/dev/null", 1); // loading OpenGL's driver takes longer than most runs
        std::string samples;
        for (int i = 0; i < 3 * width * height; i++)
            samples += char(i * 7 % 251);
        write("in.ppm", "P6 60 40 255\n" + samples);
        write("scene", sceneWithBall());
        ASSERT_EQ(run("--keep scene in.ppm out.ppm"), Done) << read("said"); // as the filter itself stores it
    }
    static void TearDownTestSuite() { deleteFolder(); }

    static std::string sceneWithBall()
    {
        const std::unique_ptr<VolumoraPlug> plug(newVolumoraPlug(3));
        EXPECT_EQ(plug->start(0), 0);
        auto& ball = *new ObjectP(currentScene(), "ball");
        ball.setPrimitiveType(PrimitiveSphere);
        ball.setPrimVal1(100);
        ball.connectPorts();
        ball.pushPortSettings();
        int size = 0;
        const std::unique_ptr<char[]> text = plug->saveSceneToMemory(size);
        plug->destroyApp();
        return std::string(text.get(), size_t(size));
    }

    // Answers the exit code. What the program says is in the file "said", the scene as the host keeps it in "kept".
    static int run(const std::string& arguments)
    {
        fs::remove("out.ppm");
        const std::string command = IMAGEHOST " --log log --plugin " PLUGIN " --replay --record scene --keep kept ";
        return WEXITSTATUS(system((command + arguments + " >said 2>&1").c_str()));
    }

    // Levels from 0 to 255, pixel after pixel
    static std::vector<double> levels(const std::string& path, int planes = 3)
    {
        const std::string file = read(path);
        std::vector<double> levels(size_t(planes) * width * height);
        const size_t bytes = file.size() / levels.size(); // 1 or 2 a sample, after a short header
        const char* at = file.data() + file.size() - levels.size() * bytes;
        for (double& level : levels) {
            level = bytes == 2 ? (uint8_t(at[0]) << 8 | uint8_t(at[1])) / 257.0 : uint8_t(at[0]);
            at += bytes;
        }
        return levels;
    }
    static double greatestDifference(const std::vector<double>& a, const std::vector<double>& b)
    {
        double greatest = a.size() == b.size() ? 0 : 1e9;
        for (size_t i = 0; i < a.size() && i < b.size(); i++)
            greatest = std::max(greatest, std::abs(a[i] - b[i]));
        return greatest;
    }
    static bool mayShowBall(int pixel)
    {
        const double x = pixel % width - (width - 1) / 2.0, y = pixel / width - (height - 1) / 2.0;
        return std::hypot(x, y) <= height / 2.0;
    }
    // A grey picture; the levels go from 0 to 1
    template <class Level>
    static void writeMask(const std::string& path, Level levelAt)
    {
        std::string bytes;
        for (int i = 0; i < width * height; i++)
            bytes += char(int(255 * levelAt(i % width, i / width)));
        write(path, "P5 60 40 255\n" + bytes);
    }
};

TEST_F(Filter, SamePictureInEveryForm)
{
    const std::vector<double> before = levels("in.ppm");
    ASSERT_EQ(run("in.ppm out.ppm"), Done) << read("said");
    const std::vector<double> after = levels("out.ppm");
    int changed = 0;
    for (int i = 0; i < width * height; i++) {
        const bool isChanged = !std::equal(&after[3 * i], &after[3 * i] + 3, &before[3 * i]);
        changed += isChanged;
        EXPECT_TRUE(mayShowBall(i) || !isChanged) << i;
    }
    EXPECT_GT(changed, 200);

    fs::rename("kept", "kept1");
    for (const char* form : {"--record kept1", "--repeat 2", "--tile 1x1", "--tile 7x50 --small", "--depth 16",
                             "--depth 32", "--depth 16 --planes 3 --tile 20x20"}) {
        EXPECT_EQ(run(form + std::string(" in.ppm out.ppm")), Done) << form << read("said");
        EXPECT_LE(greatestDifference(levels("out.ppm"), after), 1.01) << form;
    }
}

TEST_F(Filter, StaysWithinItsPart)
{
    const auto isInside = [](int x, int y) { return x >= 8 && x < 38 && y >= 5 && y < 25; };
    writeMask("part.pgm", isInside);
    const std::vector<double> before = levels("in.ppm");
    std::vector<double> first;
    for (const char* part : {"--mask part.pgm", "--selection part.pgm", "--rect 8,5,38,25"}) {
        ASSERT_EQ(run(part + std::string(" --tile 16x16 in.ppm out.ppm")), Done) << read("said");
        const std::vector<double> after = levels("out.ppm");
        for (int i = 0; i < width * height; i++)
            EXPECT_TRUE(isInside(i % width, i / width) || std::equal(&after[3 * i], &after[3 * i] + 3, &before[3 * i]))
                << part << " " << i;
        EXPECT_GT(greatestDifference(after, before), 20) << part;
        if (first.empty())
            first = after;
        EXPECT_EQ(greatestDifference(after, first), 0) << part; // the scene fills each of them alike
    }

    // A round selection with a soft edge takes its share of that
    const auto roundly = [](int x, int y) {
        return std::clamp(4 - 4 * std::hypot((x - 22.5) / 15, (y - 14.5) / 10), 0.0, 1.0);
    };
    writeMask("round.pgm", roundly);
    ASSERT_EQ(run("--selection round.pgm in.ppm out.ppm"), Done) << read("said");
    const std::vector<double> after = levels("out.ppm");
    for (int i = 0; i < 3 * width * height; i++) {
        const double share = int(255 * roundly(i / 3 % width, i / 3 / width)) / 255.0;
        EXPECT_NEAR(after[i], std::lerp(before[i], first[i], share), 0.501) << i;
    }
    writeMask("nothing.pgm", [](int, int) { return false; });
    ASSERT_EQ(run("--selection nothing.pgm in.ppm out.ppm"), Done);
    EXPECT_EQ(greatestDifference(levels("out.ppm"), before), 0);
}

// A title on a layer looks as on the flat picture that the layer makes with what lies beneath.
TEST_F(Filter, EdgesOnLayersKeepTheirColour)
{
    const auto overRed = [](const std::vector<double>& layer) {
        std::vector<double> flat;
        for (size_t i = 0; i < layer.size(); i++)
            if (const size_t alpha = i | 3; i != alpha)
                flat.push_back(std::lerp(i % 4 ? 0 : 255, layer[i], layer[alpha] / 255));
        return flat;
    };
    // On the left clear with black in it, on the right half covered to opaque
    std::string samples, flat;
    for (int i = 0; i < width * height; i++)
        for (int sample : {i * 7 % 251, i * 11 % 241, 90, 128 + i % 128})
            samples += i % width < width / 2 ? '\0' : char(sample);
    write("layer.pam", "P7 WIDTH 60 HEIGHT 40 DEPTH 4 MAXVAL 255 ENDHDR\n" + samples);
    const std::vector<double> before = levels("layer.pam", 4);
    for (double level : overRed(before))
        flat += char(std::lround(level));
    write("flat.ppm", "P6 60 40 255\n" + flat);
    ASSERT_EQ(run("flat.ppm out.ppm"), Done) << read("said");
    const std::vector<double> wanted = levels("out.ppm");

    for (const char* depth : {"8", "16", "32"}) {
        for (const char* tile : {"1x1", "999x999"})
            ASSERT_EQ(run(std::string("--depth ") + depth + " --tile " + tile + " layer.pam " + tile + ".pam"), Done);
        EXPECT_TRUE(read("1x1.pam") == read("999x999.pam")) << depth;
        const std::vector<double> after = levels("1x1.pam", 4);
        EXPECT_LT(greatestDifference(overRed(after), wanted), 2) << depth;
        for (int i = 0; i < width * height; i++)
            EXPECT_TRUE(mayShowBall(i) || std::equal(&after[4 * i], &after[4 * i] + 4, &before[4 * i]))
                << depth << " " << i;
    }
}

TEST_F(Filter, NoFailureLosesTheScene)
{
    writeMask("all.pgm", [](int, int) { return true; });
    ASSERT_EQ(run("in.ppm out.ppm"), Done);
    const std::string picture = read("out.ppm");
    std::set<std::string> whole; // the records that were rendered again
    const auto endsWell = [&](int exitCode, const std::string& options) {
        EXPECT_EQ(run("--selection all.pgm " + options + " in.ppm out.ppm"), exitCode) << options;
        EXPECT_TRUE(lastLine().ends_with(" leaks 0")) << options << ": " << lastLine();
        if (!whole.insert(read("kept")).second)
            return;
        EXPECT_EQ(run("--record kept in.ppm out.ppm"), Done) << options;
        EXPECT_TRUE(read("out.ppm") == picture) << options;
    };
    std::istringstream routines("newProc lockProc lockProc:2 lockProc:3 lockProc:4 advanceState advanceState:2=-43 "
                                "advanceState:5 AcquireSuite AcquireSuite:2 AcquireSuite:3 AcquireSuite:4 "
                                "AcquireSuite:5 HandleToDescriptor HasKey GetDataLength GetData CanRead "
                                "ReadPixelsFromLevel New Make PutData AsHandle tile");
    for (std::string routine; routines >> routine;)
        endsWell(Failed, "--fail " + routine);
    // 1 for the background, 1 for the scene, 3 for the rendering, 2 for each plane
    for (int reports = 0; reports <= 11; reports++)
        endsWell(Cancelled, "--tile 30x20 --abort " + std::to_string(reports));
}

// The system ends programs so when its user logs out; the same holds for Ctrl+C.
TEST_F(Filter, ASignalClosesTheWindowAndKeepsTheScene)
{
    write("work", "key ctrl+p\nshot edited.png\ninclude forever"); // adds a solid
    write("forever", "wait 100\ninclude forever");
    const std::string command =
        IMAGEHOST " --plugin " PLUGIN " --script work --record scene --keep kept in.ppm out.ppm "
                  "2>said & while kill -0 $! && [ ! -e edited.png ]; do sleep .1; done; "
                  "kill -TERM $!; wait $!";
    fs::remove("out.ppm");
    EXPECT_EQ(WEXITSTATUS(system(command.c_str())), Cancelled);
    EXPECT_TRUE(read("said").ends_with("The run was stopped, without a new picture. The scene is stored.\n"));
    EXPECT_FALSE(fs::exists("out.ppm"));
    const std::string kept = read("kept"), solid = "begin ObjectP";
    EXPECT_NE(kept.find(solid), kept.rfind(solid));
}

// Two windows are open over one picture, and the other one has stored its title.
TEST_F(Filter, AWindowStoresOnlyWhatWasWorkedOnAtASignal)
{
    write("nothing", std::string(8, '\0'));
    ASSERT_EQ(run("--record nothing in.ppm out.ppm"), Done);
    const std::string empty = read("kept"), type = "click \"text:Create 3D Text\"\n";
    const std::string damaged = empty.substr(0, empty.size() / 2);
    const fs::path copy = fs::path(getenv("QV_DOCUMENTS")) / "Quorvane/3D Volumora/Damaged Scene 1.qvscene";
    const struct {
        std::string stored, script;
        bool isWorkedOn;
    } cases[] = {
        {read("scene"), "choose id:4000 \"Light Editor\"\nclick class:VolmoViewer\nkey ctrl+t\n", false},
        {empty, type, false},
        {empty, type + "type ab\n", true},
        {empty, type + "type ab\nclick text:OK\n", true},
        {damaged, "answer OK\n" + type, false},
        {damaged, "answer OK\n" + type + "type ab\n", true},
    };
    write("forever", "wait 100\ninclude forever");
    for (const auto& [stored, script, isWorkedOn] : cases) {
        write("in.ppm.qvscene", stored);
        write("script", script + "wait 100\nshot reached.png\ninclude forever");
        const std::string command = IMAGEHOST " --plugin " PLUGIN " --timeline --script script in.ppm 2>said & "
                                              "while kill -0 $! && [ ! -e reached.png ]; do sleep .1; done; "
                                              "echo theirs >in.ppm.qvscene; kill -TERM $!; wait $!";
        EXPECT_EQ(WEXITSTATUS(system(command.c_str())), Cancelled) << script;
        const std::string end = "The run was stopped, without a new picture.";
        EXPECT_TRUE(read("said").ends_with(end + (isWorkedOn ? " The scene is stored.\n" : "\n"))) << read("said");
        EXPECT_EQ(read("in.ppm.qvscene") == "theirs\n", !isWorkedOn) << script;
        EXPECT_EQ(read("in.ppm.qvscene~"), isWorkedOn ? "theirs\n" : "") << script;
        EXPECT_EQ(read("in.ppm.qvscene").find("UseBackgroundMedia 1") != std::string::npos, isWorkedOn) << script;
        EXPECT_EQ(read(copy), isWorkedOn && stored == damaged ? damaged : "") << script;
        for (const char* file : {"in.ppm.qvscene", "in.ppm.qvscene~", "reached.png", copy.c_str()})
            fs::remove(file);
    }
}

TEST_F(Filter, DamagedRecordsStayAsTheyAre)
{
    const std::string scene = read("scene");
    const auto changed = [&](const std::string& from, const std::string& to) {
        std::string text = scene;
        return text.replace(text.find(from), from.size(), to);
    };
    const struct {
        const char* fault;
        std::string record;
    } cases[] = {
        {"cut", scene.substr(0, scene.size() / 2)},
        {"without its last lines", scene.substr(0, scene.rfind("end VolmoSceneManager"))},
        {"with a parent that isn't there", changed("parent \"root\"", "parent \"rot\"")},
        {"of another class", changed("begin VolmoSceneManager", "begin SomethingElse")},
        {"of a newer version", changed("Scene Format 4.0", "Scene Format 5.0")},
        {"without a camera",
         changed("begin VolmoSceneManager", "begin VolmoSceneManager\nend VolmoSceneManager\n**EndOfStream**")},
    };
    for (const auto& [fault, record] : cases) {
        write("damaged", record);
        EXPECT_EQ(run("--record damaged in.ppm out.ppm"), Failed) << fault;
        EXPECT_TRUE(lastLine().ends_with("result -30100 advances 0 reports 0 leaks 0")) << fault << lastLine();
        EXPECT_TRUE(read("kept") == record) << fault;
    }

    write("empty", std::string(8, '\0')); // counts as none
    EXPECT_EQ(run("--record empty in.ppm out.ppm"), Done);
    EXPECT_EQ(greatestDifference(levels("out.ppm"), levels("in.ppm")), 0);
    EXPECT_NE(read("kept").find("begin SceneX"), std::string::npos);
}

// OK replaces it. One that couldn't be read whole is kept among the user's files then.
TEST_F(Filter, CancelLeavesTheStoredSceneAsItIs)
{
    std::string other = read("scene"); // as the program itself would not write it
    other.insert(other.find("begin SceneX"), "\n\n");
    std::string orphan = other;
    const std::string parent = "parent \"root\"";
    orphan.replace(orphan.rfind(parent), parent.size(), "parent \"rot\"");
    const struct {
        std::string scene, copy;
    } cases[] = {{other, ""}, {other.substr(0, other.rfind("begin LightX")), "1"}, {orphan, "2"}};
    for (const auto& [scene, copy] : cases) {
        const std::string message = copy.empty() ? "" : "answer OK\n";
        write("stored", scene);
        write("cancel", message + "click text:Cancel");
        write("ok", message + "click text:OK\n" + message);
        const std::string files = " --play 1 --record stored in.ppm out.ppm";
        EXPECT_EQ(run("--script cancel" + files), Cancelled) << read("said");
        EXPECT_TRUE(read("kept") == scene);
        EXPECT_EQ(run("--script ok" + files), Done) << read("said");
        EXPECT_NE(read("kept").find("end VolmoSceneManager"), std::string::npos);
        EXPECT_FALSE(read("kept") == scene);
        const fs::path product = fs::path(getenv("QV_DOCUMENTS")) / "Quorvane/3D Volumora";
        EXPECT_TRUE(read(product / ("Damaged Scene " + copy + ".qvscene")) == (copy.empty() ? "" : scene)) << copy;
    }
    write("nothing", std::string(8, '\0')); // then the program first asks what to create
    write("cancel", "click text:Cancel");
    EXPECT_EQ(run("--script cancel --play 1 --record nothing in.ppm out.ppm"), Done) << read("said");
    EXPECT_EQ(read("kept"), read("nothing"));
    EXPECT_EQ(run("--script cancel --play 1 in.ppm"), Cancelled) << read("said");
    EXPECT_FALSE(fs::exists("in-3d.ppm")) << "it would be a copy";

    // A text from there is stored, also in place of a scene without objects.
    ASSERT_EQ(run("--record nothing in.ppm out.ppm"), Done);
    fs::rename("kept", "empty");
    write("title", "click \"text:Create 3D Text\"\ntype ab\nclick text:OK\nclick text:Cancel");
    EXPECT_EQ(run("--script title --play 1 --record empty in.ppm"), Cancelled) << read("said");
    EXPECT_NE(read("kept").find("begin TextBlock"), std::string::npos);
}

TEST_F(Filter, ADamagedSceneIsReplacedOnlyWhenThereIsRoomForACopy)
{
    const std::string scene = read("scene");
    const std::string damaged = scene.substr(0, scene.rfind("begin LightX")) + std::string(300000, ' ');
    const std::string stored = "in.ppm.qvscene", command = IMAGEHOST " --plugin " PLUGIN " --script ok in.ppm out.ppm";
    const fs::path documents = fs::path(getenv("QV_DOCUMENTS")) / "Quorvane/3D Volumora";
    const std::string home = getenv("HOME");
    write(stored, damaged);
    fs::create_directory("home");
    setenv("HOME", fs::absolute("home").c_str(), 1);

    // Neither the documents nor any other place can take it: the new scene becomes a project.
    write("ok", "answer OK\nclick text:OK\nanswer Save...\nanswer file=" + fs::absolute("new.qvp").string() + " ok");
    {
        const FullDisk disk(250000);
        EXPECT_EQ(std::system(command.c_str()), 0);
    }
    EXPECT_TRUE(read(stored) == damaged);
    EXPECT_NE(read("new.qvp").find("begin ObjectP"), std::string::npos);

    // The home can.
    fs::rename(documents, "away");
    write(documents, "no folder");
    write("ok", "answer OK\nclick text:OK\nanswer OK");
    EXPECT_EQ(std::system(command.c_str()), 0);
    EXPECT_TRUE(read("home/Damaged Scene 1.qvscene") == damaged);
    EXPECT_NE(read(stored).find("end VolmoSceneManager"), std::string::npos);

    fs::remove(documents);
    fs::rename("away", documents);
    fs::remove(stored);
    setenv("HOME", home.c_str(), 1);
}

// A project left beside the plug-in gives a new user the settings, once.
TEST_F(Filter, TakesItsFirstSettingsFromTheStartupProject)
{
    const std::string usual = "DuplicationOffset 50", own = "DuplicationOffset 70";
    const fs::path startup = "installed/Quorvane Volumora Startup";
    write("no-scene", std::string(8, '\0')); // a scene would bring its own settings
    fs::create_directory("installed");
    ASSERT_EQ(system("cp " PLUGIN " installed"), 0);
    std::string project = read(TEST_DATA "/scenes/volumora.qvp");
    write(startup.string(), project.replace(project.find(usual), usual.size(), own));

    const std::string settings = getenv("QV_APPDATA"), fresh = settings + "/new user";
    fs::create_directories(fresh);
    setenv("QV_APPDATA", fresh.c_str(), 1);
    for (int start = 1; start <= 2; start++) {
        EXPECT_EQ(run("--plugin installed/volumora_ps.so --record no-scene in.ppm out.ppm"), Done) << read("said");
        EXPECT_FALSE(fs::exists(startup));
        EXPECT_NE(read(fresh + "/Quorvane/Quorvane VMRX Prefs").find(own), std::string::npos) << start;
    }
    setenv("QV_APPDATA", settings.c_str(), 1);
}

// A stored scene brings settings and a layout of its own, which end with the run.
TEST_F(Filter, PreferencesChangeOnlyByTheUser)
{
    std::string scene = read("scene");
    for (const auto& [usual, other] : {std::pair("NumberUndos 5", "NumberUndos 9"),
                                       {"DuplicationOffset 50", "DuplicationOffset 70"},
                                       {"WindSpeed 11", "WindSpeed 22"},
                                       {"Panel 6\n", "\n"}})
        scene.replace(scene.find(usual), std::strlen(usual), other);
    write("old", scene);
    const std::string ok = "click text:OK", cancel = "click text:Cancel",
                      setUndos = "choose id:6000 Preferences...\nclick id:14\nkey ctrl+a\ntype 12\nclick text:OK\n";
    const auto preferencesAfter = [](const std::string& script, const char* record) {
        write("script", script);
        run("--script script --play 1 in.ppm out.ppm --record " + std::string(record));
        return read(fs::path(getenv("QV_APPDATA")) / "Quorvane/Quorvane VMRX Prefs");
    };
    std::string own = preferencesAfter(ok, "scene");
    EXPECT_EQ(preferencesAfter(ok, "old"), own);
    EXPECT_EQ(preferencesAfter(cancel, "old"), own);
    own.replace(own.find("NumberUndos 5"), 13, "NumberUndos 12");
    EXPECT_EQ(preferencesAfter(setUndos + cancel, "old"), own);
    EXPECT_EQ(run("--record old in.ppm out.ppm"), Done);
    EXPECT_EQ(preferencesAfter(ok, "old"), own);
}

TEST_F(Filter, ClosedPanelsComeBackToTheirPlaces)
{
    write("no-scene", std::string(8, '\0'));
    write("toggle", "click \"text:Create a New Scene\"\nchoose id:4000 Objects\nclick text:OK");
    const auto frames = [] { // in the layout that the next title begins with
        const std::string text = read(fs::path(getenv("QV_APPDATA")) / "Quorvane/Quorvane VMRX Prefs");
        int count = 0;
        for (size_t at = 0; (at = text.find("SplitDirection 0", at)) != std::string::npos; at++)
            count++;
        return count;
    };
    for (int count : {2 * 6, 6}) { // while one is closed, they are there with it and without it
        EXPECT_EQ(run("--script toggle --play 1 --record no-scene in.ppm out.ppm"), Done) << read("said");
        EXPECT_EQ(frames(), count); // another one would be a new column
    }
}

// The preferences offer it: what the user has made of them goes, but no project.
TEST_F(Filter, RestoresTheFilesThatItCameWith)
{
    const fs::path support = "shipped/Support Files - Do not edit/Quorvane Maps";
    const fs::path product = fs::path(getenv("QV_DOCUMENTS")) / "Quorvane/3D Volumora";
    fs::create_directory("shipped");
    ASSERT_EQ(system("cp " PLUGIN " shipped"), 0);
    fs::create_directories(product / "Quorvane Maps");
    write(product / "Quorvane Maps/sky", "my own");
    write(product / "Title.qvp", "project");
    const auto restore = [](const std::string& answers) {
        write("restore",
              "choose id:6000 Preferences...\nclick id:8\n" + answers + "\nclick text:OK\nclick text:Cancel");
        EXPECT_EQ(run("--plugin shipped/volumora_ps.so --script restore --play 1 in.ppm out.ppm"), Cancelled)
            << read("said");
    };
    restore("answer OK\nanswer OK\nexpect \"*The support files cannot be found.*\" last box");
    EXPECT_EQ(read(product / "Quorvane Maps/sky"), "my own");

    fs::create_directories(support.parent_path() / "Quorvane Swatches");
    fs::create_directory(support);
    write(support / "sky", "shipped");
    restore("answer Cancel");
    EXPECT_EQ(read(product / "Quorvane Maps/sky"), "my own");
    restore("answer OK");
    EXPECT_EQ(read(product / "Quorvane Maps/sky"), "shipped");
    EXPECT_EQ(read(product / "Title.qvp"), "project");
}
