// The set-up window from its start to OK or Cancel: the files that it comes from, its workspaces and its keys.
#include "../tools/typed_text.h"
#include "document/menu_commands.h"
#include "full_disk.h"
#include "layout_text.h"
#include "play.h"
#include "scene/scene.h"
#include "setup_window.h"
#include "text_files.h"

#include <cstring>
#include <random>

namespace fs = std::filesystem;

namespace
{

// A program that can be started again and again
struct Program : TestApplication, TextFiles {
    void restart()
    {
        plug->destroyApp();
        ASSERT_EQ(plug->start(0), 0);
        app = getApp();
    }
    // Opens the window, as the image host does, and answers whether it ended with OK.
    bool open(const std::string& script)
    {
        bool ok = false;
        addStep("look", [this] {
            qvFrameWindow& frame = *frames().frameWindow;
            layout = textOf(*frame.tree().root);
            POINT corner{};
            ClientToScreen(frame.handle(), &corner);
            window = frame.clientRect();
            window.offset(corner.x, corner.y);
            scrolls = false;
            for (int n = 0; n < PanelCount; n++)
                if (const qvPanel* panel = frames().panelFrame(n); panel && !panel->isHidden())
                    for (const qvWindow* child : panel->children())
                        scrolls = scrolls || (child != panel->child() && !child->isHidden());
        });
        play([&] { ok = app->run(true); }, "look\n" + script);
        return ok;
    }
    void put(const char* name, const std::string& text) const
    {
        fs::create_directories(file(name).parent_path());
        write(file(name), text);
    }
    VolmoFrameManager& frames() const { return *app->frameManager; }
    fs::path file(const char* name) const
    {
        return folder / "QV_APPDATA/Quorvane" / (std::string("Quorvane VMRX ") + name);
    }

    std::string layout; // as "look" found them
    qvRect window;      // its client area on the screen
    bool scrolls;       // a panel that has too little room
};

// The layout that the program comes with
const char prefsFile[] = TEST_DATA "/../resources/support/Quorvane VMRX Prefs";
const char standard[] = "((1* / (12* | (7* / 8* 5 11 10))) | (4* 0 / 6* 9))";

std::string leaf(const char* type, const char* name, const char* panels)
{
    return std::string("begin qvFrameTree\nName \"") + name + "\"\nTreeType \"" + type +
           "\"\nbegin qvFrameTreeNode\nSplitDirection 0\nFrameRect 4 4 904 604\nSplitAmount 0\n" + panels +
           "SelectedPanel 0\nend qvFrameTreeNode\nend qvFrameTree\n";
}

std::string manager(const std::string& lines)
{
    return "begin VolmoFrameManager\n" + lines + "end VolmoFrameManager\n";
}

}

TEST(SetupWindow, AlwaysOpensWithPanels)
{
    const std::string all = "1* 0 4 5 6 7 8 9 10 11 12", profiles = leaf("Current", "Current", "Panel 12\n"),
                      shipped = Program::read(prefsFile);
    const qvRect usual{25, 25, 1130, 849};
    const struct {
        const char *what, *screen;
        std::string prefs, layout;
        qvRect window;
    } cases[] = {
        {"no file", "1280x1024", "", all, usual},
        {"the shipped one", "1280x1024", shipped, standard, {20, 50, 1260, 980}},
        {"on another screen", "1920x1080", shipped, standard, {30, 52, 1890, 1032}},
        {"half of it", "1280x1024", shipped.substr(0, shipped.size() / 2), all, {20, 50, 1260, 980}},
        {"missing panels", "1280x1024", manager(leaf("Current", "Current", "Panel 2\nPanel 40\nPanel -1\n")), all,
         usual},
        {"no panels", "1280x1024", manager(leaf("Current", "Current", "")), all, usual},
        {"no screen",
         "1280x1024",
         manager("OrigScreenSize 0 -5\nWindowLocation 100 50 900 650\n" + profiles),
         "12*",
         {100, 50, 900, 650}},
        {"a tiny screen", "1280x1024", manager("OrigScreenSize 1 1\nWindowLocation 100 50 900 650\n" + profiles), "12*",
         usual},
        {"a tiny window", "1280x1024", manager("WindowLocation 100 50 190 650\n" + profiles), "12*", usual},
        {"a huge window", "1280x1024", manager("WindowLocation 0 0 2000000000 650\n" + profiles), "12*", usual},
        {"far away", "1280x1024", manager("WindowLocation 10001 50 10901 650\n" + profiles), "12*", usual},
    };
    Program program;
    for (const auto& test : cases) {
        SCOPED_TRACE(test.what);
        setenv("QV_SCREEN", test.screen, 1);
        fs::remove_all(program.file("").parent_path());
        if (!test.prefs.empty())
            program.put("Prefs", test.prefs);
        program.restart();
        EXPECT_TRUE(program.open("click text:OK"));
        EXPECT_EQ(program.layout, test.layout);
        EXPECT_TRUE(test.layout != standard || !program.scrolls);
        EXPECT_EQ(program.window, test.window) << program.window.left() << " " << program.window.top() << " "
                                               << program.window.right() << " " << program.window.bottom();
    }

    // A run without the window, maybe on another machine, leaves its place alone.
    program.put("Prefs", manager("OrigScreenSize 1920 1080\nWindowLocation 30 52 1890 1032\n" + profiles));
    program.restart();
    int size;
    program.plug->saveSceneToMemory(size);
    setenv("QV_SCREEN", "1920x1080", 1);
    program.restart();
    program.open("click text:OK");
    EXPECT_EQ(program.window, qvRect(30, 52, 1890, 1032));
    unsetenv("QV_SCREEN");
}

TEST(SetupWindow, WorkspacesOutliveTheProgram)
{
    Program program;
    program.put("System Workspaces", leaf("System", "Standard", "Panel 1\nPanel 4\n"));
    program.put("User Workspaces", leaf("User", "Old", "Panel 4\n") + leaf("User", "Mine", "Panel 6\n") +
                                       leaf("User", "Last", "Panel 8\n"));
    const auto names = [&](int type) {
        std::string names;
        for (int i = 0; i < 8; i++)
            if (const qvFrameTree* tree = program.frames().workspace(type, i))
                names += std::to_string(i) + tree->name + " ";
        return names;
    };
    const auto expect = [&](const char* system, const char* user, const char* buttons) {
        for (int start = 1; start <= 2; start++) {
            EXPECT_EQ(names(FrameHost::System), system) << start;
            EXPECT_EQ(names(FrameHost::User), user) << start;
            EXPECT_EQ(names(FrameHost::Button), buttons) << start;
            program.restart();
        }
    };
    program.restart();
    expect("0Standard ", "0Old 1Mine 2Last ", "");

    const std::string menu = "choose id:12345 9 5 ", save = menu + "\"Save User Workspace...\"\n";
    const auto named = [](const char* name) { return std::string("key ctrl+a\ntype \"") + name + "\"\nkey Enter\n"; };
    program.open(menu + "401\nlook\n" + menu + "\"Assign Current Workspace To/Button 3\"\n" + named("Third") +
                 "click text:Cancel");
    EXPECT_EQ(program.layout, "6*");
    expect("0Standard ", "0Old 1Mine 2Last ", "2Third ");

    program.open("look\nclick id:500\n" + named("First") + menu + "300\n" + save + "answer Yes\n" + named("Mine") +
                 save + named("New") + menu + "\"Delete Workspace/Old\"\nanswer Yes\nclick text:OK");
    EXPECT_EQ(program.layout, "6*");
    expect("0Standard ", "0Mine 1Last 2New ", "0First 2Third ");

    // Meanwhile another window has saved one.
    addStep("elsewhere", [&] {
        program.put("User Workspaces",
                    Program::read(program.file("User Workspaces")) + leaf("User", "Other", "Panel 8\n"));
    });
    program.open("elsewhere\n" + save + named("Other") + "answer No\n" + named("Own") + "click text:OK");
    expect("0Standard ", "0Mine 1Last 2New 3Other 4Own ", "0First 2Third ");

    // A system workspace takes the name away from the user's.
    program.open("hold Ctrl\nhold Shift\n" + save + "let Ctrl\nlet Shift\nanswer Yes\n" + named("Last") +
                 "key ctrl+1\nlook\nkey ctrl+Enter");
    EXPECT_EQ(program.layout, "6*");
    expect("0Standard 1Last ", "0Mine 1New 2Other 3Own ", "0First 2Third ");
}

TEST(SetupWindow, FullDiskLeavesTheOldFiles)
{
    Program program;
    const std::string save = "choose id:12345 9 5 \"Save User Workspace...\"\nkey Enter\n"; // under the proposed name
    program.open(save + "click text:OK");
    const std::string prefs = Program::read(program.file("Prefs")),
                      user = Program::read(program.file("User Workspaces"));
    EXPECT_NE(prefs, "");
    EXPECT_NE(user, "");
    {
        const FullDisk disk;
        const std::string notSaved = "expect \"*Settings may not be saved properly.*\" last box\n";
        program.open(save + "answer OK\n" + notSaved + "answer OK\nclick text:OK\n" + notSaved);
        program.open("click text:OK"); // the user knows
    }
    EXPECT_EQ(Program::read(program.file("Prefs")), prefs);
    EXPECT_EQ(Program::read(program.file("User Workspaces")), user);
    EXPECT_TRUE(program.frames().workspace(FrameHost::User, 1)); // it can still be saved later
}

// It lasts as long as the project is open.
TEST(SetupWindow, ProjectsBringTheirLayout)
{
    Program program;
    program.put("Prefs", manager("WindowLocation 100 50 900 650\n" + leaf("Current", "Current", "Panel 12\n")));
    program.restart();
    qvFileSpec project(program.path("project.qvp").c_str());
    addStep("save", [&] { EXPECT_EQ(program.app->sceneManager->saveProject(project, false), 0); });
    const std::string profiles = "choose id:4000 \"Profile Viewer\"\n"; // to the front, then away
    program.open("save\nchoose id:4000 \"3D Preview\"\n" + profiles + profiles + "look\nclick text:OK");
    EXPECT_EQ(program.layout, "1*");

    program.restart();
    program.open("key ctrl+o\nanswer file=" + (program.folder / "project.qvp").string() +
                 " ok\nlook\nclick text:Cancel");
    EXPECT_EQ(program.layout, "12*");
    program.restart();
    program.open("click text:OK");
    EXPECT_EQ(program.layout, "1*");
    EXPECT_EQ(program.window, qvRect(100, 50, 900, 650));
}

TEST(SetupWindow, ClosedPanelsComeBackToTheirPlaces)
{
    const struct {
        const char *panel, *layout;
    } cases[] = {{"Output Settings", "((1* / (12* | (7* / 8* 5 11 10))) | (4 0* / 6* 9))"},
                 {"3D Preview", standard},
                 {"Light Editor", "((1* / (12* | (7* / 8* 5 11 10))) | (4* 0 / 6 9*))"},
                 {"Profile Viewer", standard},
                 {"Material Palette", standard}};
    Program program;
    for (const auto& [panel, layout] : cases) {
        const std::string toggle = std::string("choose id:4000 \"") + panel + "\"\n";
        program.put("Prefs", Program::read(prefsFile));
        program.restart();
        program.open(toggle + "look\nclick text:OK");
        if (program.layout.size() == std::strlen(layout)) // it was a tab behind another one
            program.open(toggle + "look\nclick text:OK");
        EXPECT_LT(program.layout.size(), std::strlen(layout)) << panel;
        program.restart();
        program.open(toggle + "look\nclick text:OK");
        EXPECT_EQ(program.layout, layout) << panel;
    }

    // Both of one frame
    const std::string output = "choose id:4000 \"Output Settings\"\n", objects = "choose id:4000 Objects\n";
    program.put("Prefs", Program::read(prefsFile));
    program.restart();
    program.open(output + output + objects + output + objects + "look\nclick text:OK");
    EXPECT_EQ(program.layout, "((1* / (12* | (7* / 8* 5 11 10))) | (4* 0 / 6* 9))");

    // Three of two frames, closed in one run and opened in the next
    const std::string profiles = "choose id:4000 \"Profile Viewer\"\n",
                      materials = "choose id:4000 \"Material Swatches\"\n",
                      styles = "choose id:4000 \"Object Style Swatches\"\n";
    program.open(profiles + materials + styles + "click text:OK");
    program.restart();
    program.open(styles + profiles + materials + "look\nclick text:OK");
    EXPECT_EQ(program.layout, "((1* / (12* | (7* / 8* 5 11 10))) | (4* 0 / 6* 9))");

    // Closed beside the animation panels, and opened in a window without them
    setenv("QV_EXTRA_PANELS", "2,3,13", 1);
    program.restart();
    program.open(objects + "click text:OK");
    unsetenv("QV_EXTRA_PANELS");
    program.restart();
    program.open(objects + "look\nclick text:OK");
    EXPECT_EQ(program.layout, standard);

    // Animation panels beside another one, through a run without them; then with one of them below
    const char* const below = "SplitDirection 2\nSplitAmount 400\n"
                              "begin qvFrameTreeNode\nPanel 2\nPanel 12\nPanel 13\nend qvFrameTreeNode\n"
                              "begin qvFrameTreeNode\nPanel 3\nend qvFrameTreeNode\n";
    for (const auto& [tree, before, after] :
         {std::tuple("Panel 2\nPanel 3\nPanel 12\nPanel 13\n", "2* 3 12 13", "2 3* 12 13"),
          {below, "(2* 12 13 / 3*)", "(2* 12 13 / 3*)"}}) {
        program.put("Prefs", manager(leaf("Current", "Current", tree)));
        for (const auto& [panels, layout] : {std::pair("2,3,13", before), {"", "12*"}, {"2,3,13", after}}) {
            setenv("QV_EXTRA_PANELS", panels, 1);
            program.restart();
            program.open("look\nclick text:OK");
            EXPECT_EQ(program.layout, layout);
        }
    }
    unsetenv("QV_EXTRA_PANELS");
}

TEST(SetupWindow, PanelsAreClosedAndOpenedInAnyOrder)
{
    setenv("QV_EXTRA_PANELS", "2,3,13", 1); // those of the animation
    Program program;
    program.put("Prefs", Program::read(prefsFile));
    program.restart();
    std::mt19937 random(5);
    std::string frames;
    addStep("note", [&] {
        std::ostringstream text;
        program.frames().frameWindow->tree().forEachLeaf([&](const qvFrameTreeNode& leaf) {
            for (const qvPanel* panel : leaf.frame->panels())
                text << panel->panelNumber() << " ";
            const qvRect& area = leaf.frame->frameRect();
            text << "at " << area.left() << " " << area.top() << " " << area.right() << " " << area.bottom() << "\n";
        });
        frames = text.str();
    });
    addStep("toggle", [&] {
        for (int i = 0; i < 30; i++) {
            const std::vector<int>& panels = program.frames().openPanels();
            const int n = panels[random() % panels.size()];
            if (program.frames().isPanelShown(n))
                program.frames().frameWindow->removePanel(program.frames().panelFrame(n));
            else
                program.frames().showPanel(n);
        }
    });
    addStep("reopen", [&] {
        std::vector<int> panels = program.frames().openPanels();
        std::ranges::shuffle(panels, random);
        for (const int n : panels)
            program.frames().showPanel(n);
    });
    program.open("note\nclick text:OK");
    const std::string before = frames;
    for (int run = 0; run < 6; run++) {
        program.open("toggle\nreopen\nnote\ntoggle\nclick text:OK");
        EXPECT_EQ(frames, before) << run;
        program.restart();
        program.open("reopen\nnote\nclick text:OK");
        EXPECT_EQ(frames, before) << run << ", in the next run";
    }
    unsetenv("QV_EXTRA_PANELS");
}

TEST(SetupWindow, HasKeys)
{
    const std::string nothing = "0 2, 2 objects, 2 selected, 0 steps";
    const struct {
        const char* keys;
        std::string after; // mode and tool, objects, undo
    } cases[] = {
        {"c", "1 2, 2 objects, 2 selected, 0 steps"},
        {"c o", nothing},
        {"L", "2 2, 2 objects, 2 selected, 0 steps"},
        {"t", "0 0, 2 objects, 2 selected, 0 steps"},
        {"r", "0 1, 2 objects, 2 selected, 0 steps"},
        {"r m", nothing},
        {"d", "0 3, 2 objects, 2 selected, 0 steps"},
        {"ctrl+v", "0 4, 2 objects, 2 selected, 0 steps"},
        {"z", "0 5, 2 objects, 2 selected, 0 steps"},
        {"s", "0 6, 2 objects, 2 selected, 0 steps"},
        {"Delete", "0 2, 0 objects, 0 selected, 1 steps"},
        {"Backspace", "0 2, 0 objects, 0 selected, 1 steps"},
        {"Delete ctrl+z ctrl+a", nothing},
        {"Delete ctrl+z ctrl+y", "0 2, 0 objects, 0 selected, 1 steps"},
        {"Delete ctrl+z ctrl+shift+z", "0 2, 0 objects, 0 selected, 1 steps"},
        {"ctrl+d", "0 2, 4 objects, 2 selected, 1 steps"},
        {"hold-Ctrl hold-d hold-d hold-d let-d let-Ctrl", "0 2, 4 objects, 2 selected, 1 steps"},
        {"ctrl+p", "0 2, 3 objects, 1 selected, 1 steps"},
        {"Left", "0 2, 2 objects, 2 selected, 1 steps"},
        {"shift+Up Down", "0 2, 2 objects, 2 selected, 2 steps"},
        {"alt+Delete alt+Backspace ctrl+Delete", nothing},
        {"ctrl+Left alt+Left alt+Home Home Space Escape", nothing},
        {"ctrl+m ctrl+r ctrl+s ctrl+u ctrl+9 0", nothing},
    };
    const SetupWindow window{[] { typeText("Ab", textAttr("Liberation Sans", 90), true); }};
    SceneX& scene = window.scene();
    VolmoSceneManager& manager = *window.app->sceneManager;
    const auto state = [&] {
        std::ostringstream text;
        text << manager.viewerMode() << " " << manager.viewerTool() << ", " << scene.objectCount() << " objects, "
             << scene.selectionCount() << " selected, " << window.undoSteps() << " steps";
        return text.str();
    };
    for (const auto& test : cases) {
        manager.setViewerMode(ObjectMode);
        manager.setViewerTool(TrackTool);
        updatePanel(PreviewPanel);
        window.app->onCommand(SelectAllCommand);
        std::istringstream keys(test.keys);
        for (std::string key; keys >> key;)
            play(key.starts_with("hold-")  ? "hold " + key.substr(5)
                 : key.starts_with("let-") ? "let " + key.substr(4)
                                           : "key " + key);
        EXPECT_EQ(state(), test.after) << test.keys;
        while (window.undoSteps())
            manager.undo();
    }
    for (const auto& [key, title] :
         {std::pair("ctrl+t", "*Center Text Block*"), {"ctrl+f", "*Illustrator*"}, {"ctrl+o", "*save the current*"}})
        play(std::string("key ") + key + "\nexpect \"" + title + "\" text active\nclick text:Cancel");
    play("key ctrl+,\nexpect \"*factory settings*\" text active\nclick text:OK");
    EXPECT_EQ(state(), nothing);
    play("key ctrl+d\nkey ctrl+n\nanswer No"); // to the question whether to save
    EXPECT_EQ(window.scene().objectCount(), 0);
    play("choose id:4 \"Fisheye (12mm)\"\nkey ctrl+p\nexpect \"*Normal*\" text id:4"); // the first one sets the lens
    manager.undo();

    const qvFrameWindow& frame = *window.frames().frameWindow; // named after the file that the scene comes from
    qvFileSpec file(window.path("Title.qvp").c_str());
    manager.saveProject(file, false);
    EXPECT_EQ(window.app->openScene(file.path()), 0);
    EXPECT_STREQ(frame.title(), "Title.qvp");
    EXPECT_NE(window.app->openScene(window.path("").c_str()), 0);
    EXPECT_STREQ(frame.title(), "Title.qvp");
    window.app->openScene(nullptr);
    EXPECT_STREQ(frame.title(), "Untitled");
}
