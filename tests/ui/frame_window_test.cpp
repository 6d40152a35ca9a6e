// The window with docked frames, used the way a user does.
#include "layout_text.h"
#include "play.h"
#include "ui/frame_host.h"
#include "ui/frame_window.h"
#include "ui/gl_window.h"
#include "ui/pane.h"

#include <gtest/gtest.h>

namespace
{

struct TestPanel : qvPanelChild {
    explicit TestPanel(qvWindow* parent) : qvPanelChild({}, parent)
    {
        create();
        setContentWidth(100);
        setContentHeight(80);
    }
    void refresh(int) override {}
    void update(int) override { updates++; }
    void onSize() override { sizes++; }

    int updates = 0, sizes = 0;
};

using Node = qvFrameTreeNode;

// The application's part: four panels and the workspaces
struct Host : FrameHost {
    Host()
    {
        setFrameHost(this);
        for (int i = 0; i < 12; i++) {
            pictures[i] = std::make_unique<qvPicture>(22000 + i);
            framePictures[i] = pictures[i].get();
        }
        window = std::make_unique<qvFrameWindow>(qvRect(100, 100, 900, 600), nullptr, "Set-up", true, true);
        for (int id = 0; id < 4; id++) {
            const std::string title = "Panel " + std::to_string(id);
            panels.push_back(std::make_unique<qvPanel>(qvRect(), &window->holder(), title.c_str(), id));
            panels.back()->setChild(std::make_unique<TestPanel>(&window->holder()));
        }
        window->buildWorkspaceMenu();
        window->show();
    }
    ~Host() override
    {
        window->tree().clear();
        panels.clear();
        window.reset();
        setFrameHost(nullptr);
        std::fill(std::begin(framePictures), std::end(framePictures), nullptr);
    }

    // "0 1" side by side, and so on: each number its own frame
    void lay(std::initializer_list<std::vector<int>> columns)
    {
        qvFrameTree tree;
        tree.initDetached(0, {0, 0, 800, 400});
        Node* last = tree.root.get();
        double left = double(columns.size());
        for (const std::vector<int>& ids : columns) {
            Node* const next = left > 1 ? &tree.insert(*last, DockSide::Right, (left - 1) / left) : nullptr;
            (next ? *last->first : *last).panelIds = ids;
            last = next;
            left--;
        }
        window->applyWorkspace(tree);
    }
    std::string layout() const { return textOf(*window->tree().root); }
    TestPanel& content(int id) const { return static_cast<TestPanel&>(*panels[size_t(id)]->child()); }

    qvPanel* panelFrame(int id) override
    {
        return id >= 0 && id < int(panels.size()) ? panels[size_t(id)].get() : nullptr;
    }
    qvFrameTree* workspace(int type, int i) override
    {
        auto& list = lists[type];
        return i < int(list.size()) ? list[size_t(i)].get() : nullptr;
    }
    void setButtonWorkspace(int i, qvFrameTree* tree) override { lists[Button][size_t(i)].reset(tree); }
    void applyWorkspace(qvFrameTree* tree) override { window->applyWorkspace(*tree); }
    int saveWorkspace(const char* name, bool asSystem) override
    {
        lists[asSystem ? System : User].push_back(
            window->tree().copy(name, asSystem ? qvFrameTree::System : qvFrameTree::User));
        return 0;
    }
    void menuCommand(int, int item) override { heard += "menu " + std::to_string(item) + " "; }
    void endSetup(bool ok) override { heard += ok ? "ok" : "cancel"; }
    void deleteWorkspace(int i) override { lists[User].erase(lists[User].begin() + i); }
    int writeWorkspaces(int type) override
    {
        heard += "write " + std::to_string(type) + " ";
        return 0;
    }
    void reportError(std::exception_ptr) override { ADD_FAILURE(); }
    bool askText(qvWindow*, const char*, const char*, int, char* text, int size) override
    {
        heard += "\"" + std::string(text) + "\" ";
        if (answers.empty())
            return false;
        snprintf(text, size_t(size), "%s", answers.front().c_str());
        answers.erase(answers.begin());
        return true;
    }

    std::unique_ptr<qvPicture> pictures[12];
    std::unique_ptr<qvFrameWindow> window;
    std::vector<std::unique_ptr<qvPanel>> panels;
    std::vector<std::unique_ptr<qvFrameTree>> lists[4] = {{}, {}, {}, std::vector<std::unique_ptr<qvFrameTree>>(8)};
    std::string heard;
    std::vector<std::string> answers;
};

}

// Frames 0, 1 and 2 begin at 4, 268 and 532 of the 800 pixels; their first tabs hold the point 40, 12.
TEST(FrameWindow, DocksTabsThatAreDragged)
{
    const struct {
        const char *what, *script, *after;
    } cases[] = {
        {"into another frame", "drag class:qvFrame#1 40 12 300 100", "(1 0* | 2* 3)"},
        {"to its right edge", "drag class:qvFrame#1 40 12 525 100", "((1* | 0*) | 2* 3)"},
        {"to its top edge", "drag class:qvFrame#1 40 12 400 1", "((0* / 1*) | 2* 3)"},
        {"to its own edge, alone", "drag class:qvFrame#1 40 12 262 100", "(0* | (1* | 2* 3))"},
        {"to its own edge", "drag class:qvFrame#3 40 12 1 100", "(0* | (1* | (2* | 3*)))"},
        {"into its own frame", "drag class:qvFrame#3 40 12 100 100", "(0* | (1* | 2* 3))"},
        {"to the edge of the layout", "drag class:qvFrame#2 40 12 -266 100", "(1* | (0* | 2* 3))"},
        {"out of the window", "drag class:qvFrame#2 40 12 100 900", "((0* | 2* 3) / 1*)"},
        {"not far enough", "drag class:qvFrame#3 40 12 48 20", "(0* | (1* | 2* 3))"},
        {"along the row", "drag class:qvFrame#3 40 12 120 12", "(0* | (1* | 3 2*))"},
        {"a click", "click class:qvFrame#3 110 12", "(0* | (1* | 2 3*))"},
        {"the close box", "click class:qvFrame#3 16 14", "(0* | (1* | 3*))"},
        {"a quick second click there", "double class:qvFrame#3 16 14", "(0* | 1*)"},
        {"beside the close box", "press class:qvFrame#3 16 14\nrelease class:qvFrame#3 40 12", "(0* | (1* | 2* 3))"},
        {"all away",
         "click class:qvFrame 16 14\nclick class:qvFrame 16 14\nclick class:qvFrame 16 14\nclick class:qvFrame 16 14",
         ""},
    };
    Host host;
    for (const auto& c : cases) {
        host.lay({{0}, {1}, {2, 3}});
        ASSERT_EQ(host.layout(), "(0* | (1* | 2* 3))");
        play(c.script);
        EXPECT_EQ(host.layout(), c.after) << c.what;
    }
}

TEST(FrameWindow, SplitsNoFrameThatIsTooSmall)
{
    Host host;
    host.lay({{0}, {1}, {2, 3}});
    play("drag class:qvFrameHolderWindow 269 100 100 100"); // frame 0 is 96 wide now
    play("drag class:qvFrame#3 40 12 -525 100\n"
         "answer ok\nexpect \"*There is not enough room to split this frame here.*\" last box");
    EXPECT_EQ(host.layout(), "(0* | (1* | 2* 3))");
}

TEST(FrameWindow, MovesRailsByTheBordersOfFrames)
{
    Host host;
    host.lay({{0}, {1}, {2, 3}});
    const auto widths = [&] {
        std::string text;
        host.window->tree().forEachLeaf([&](Node& leaf) {
            EXPECT_EQ(leaf.frame->frameRect(), leaf.area);
            text += std::to_string(leaf.area.width()) + " ";
        });
        return text;
    };
    play(
        "move class:qvFrame#1 262 100\nexpect \"*363\" cursor\nmove class:qvFrame#1 100 100\nexpect \"*arrow\" cursor\n"
        "move class:qvFrame#1 1 100\nexpect \"*arrow\" cursor"); // the edge of the layout is no rail
    for (const bool isClosed : {false, true}) {                  // meanwhile
        host.lay({{0}, {1}, {2, 3}});
        if (isClosed)
            host.window->removePanel(host.panels[1].get());
        play("drag class:qvFrameHolderWindow 269 100 299 400");
        if (isClosed) {
            host.window->removePanel(host.panels[0].get());
            host.window->redockPanel(host.panels[0].get());
        }
        play("drag class:qvFrameHolderWindow 299 100 319 400");
        if (isClosed)
            host.window->redockPanel(host.panels[1].get());
        EXPECT_EQ(widths(), isClosed ? "314 239 239 " : "314 214 264 "); // what was closed keeps its share
    }
    play("drag class:qvFrameHolderWindow 317 100 800 100"); // pushes the other one on
    EXPECT_EQ(widths(), "692 50 50 ");
    play("drag class:qvFrameHolderWindow 5 100 90 100");
    EXPECT_EQ(widths(), "692 50 50 ");
    host.window->resize(400, 300);
    EXPECT_EQ(widths(), "292 50 50 ");
}

TEST(FrameWindow, ScrollsTabsThatDontFit)
{
    Host host;
    host.lay({{0, 1, 2, 3}, {}});
    qvFrame& frame = *host.window->tree().root->frame;
    EXPECT_EQ(frame.contentRect().top(), 21);
    host.window->resize(180, 300);
    EXPECT_EQ(frame.contentRect().top(), 29);
    play("click class:qvFrame 110 20"); // half of it can be seen
    EXPECT_EQ(host.layout(), "0 1* 2 3");
    play("click class:qvFrame 165 8\nclick class:qvFrame 150 20"); // beside the thumb
    EXPECT_EQ(host.layout(), "0 1 2 3*");
    play("drag class:qvFrame 100 8 0 8\nclick class:qvFrame 40 20"); // the thumb
    EXPECT_EQ(host.layout(), "0* 1 2 3");
}

TEST(FrameWindow, OpensPanelsWhereTheyWere)
{
    const struct {
        int panel;
        const char* after;
    } cases[] = {{0, "((0* | 1*) | 2* 3)"}, {1, "(0* | (1* | 2* 3))"}, {2, "(0* | (1* | 3 2*))"}};
    Host host;
    for (const auto& [id, after] : cases) {
        host.lay({{0}, {1}, {2, 3}});
        qvPanel* const panel = host.panels[size_t(id)].get();
        host.window->removePanel(panel);
        EXPECT_FALSE(host.window->findPanel(panel));
        EXPECT_TRUE(panel->isHidden());
        host.window->redockPanel(panel);
        EXPECT_EQ(host.layout(), "(0* | (1* | 2* 3))");
        host.window->removePanel(panel);
        host.window->tree().whole.reset(); // as after another panel was docked
        host.window->redockPanel(panel);
        EXPECT_EQ(host.layout(), after);
    }
    host.panels[3]->placement[0] = host.panels[3]->placement[2] = 1e300; // from a damaged file
    host.window->removePanel(host.panels[3].get());
    host.window->redockPanel(host.panels[3].get());
    EXPECT_TRUE(host.window->findPanel(host.panels[3].get()));
}

TEST(FrameWindow, KeepsWorkspaces)
{
    Host host;
    host.lay({{0}, {1}, {2, 3}});
    const std::string first = host.layout(), second = "(0 1* | 2* 3)";
    const auto heard = [&] { return std::exchange(host.heard, ""); };

    play("click id:500"); // Cancel
    EXPECT_EQ(heard(), "\"\" ");
    host.answers = {"", "Wide"};
    play("answer ok\nclick id:500"); // "Please enter some text."
    EXPECT_EQ(heard(), "\"\" \"\" write 3 ");
    play("expect \"*Wide*\" text id:500");

    const std::string toSecond = "drag class:qvFrame#2 40 12 -200 100\n";
    play(toSecond);
    EXPECT_EQ(host.layout(), second);
    play("click id:500");
    EXPECT_EQ(host.layout(), first);

    // Two clicks save the layout that the first one took away.
    play("wait 1000\n" + toSecond);
    host.answers = {"Narrow"};
    play("double id:500");
    EXPECT_EQ(heard(), "\"Wide\" write 3 ");
    EXPECT_EQ(host.layout(), second);
    host.lay({{0}, {1}, {2, 3}});
    play("wait 1000\nclick id:500");
    EXPECT_EQ(host.layout(), second);

    play("hold Alt\nanswer Yes\nclick id:500\nlet Alt\nexpect \"*unassigned*\" text id:500");
    host.answers = {"Narrow"};
    play("choose id:12345 \"Assign Current Workspace To/Button 3\"\nexpect \"*Narrow*\" text id:502");
    heard();

    host.answers = {"Mine"};
    play("choose id:12345 \"Save User Workspace...\"");
    EXPECT_EQ(heard(), "\"Workspace 1\" ");
    host.lists[Host::System].push_back(host.window->tree().copy("Standard"));
    host.answers = {"Standard", "Mine", "Other"};
    play("choose id:12345 \"Save User Workspace...\"\nanswer ok\nanswer No");
    EXPECT_EQ(heard(), "\"Workspace 2\" \"Standard\" \"Mine\" ");
    host.lay({{3}});
    play("click id:12345\nanswer menu=401");
    EXPECT_EQ(host.layout(), second);
    play("choose id:12345 \"Delete Workspace/Mine\"");
    EXPECT_EQ(host.lists[Host::User].size(), 1u);
}

TEST(FrameWindow, TakesWhatIsBeingTypedBeforeItCloses)
{
    struct Panel : TestPanel {
        explicit Panel(Host& host) : TestPanel(&host.window->holder()), host(host) {}
        bool onCommand(qvEvent&) override
        {
            char text[64];
            field.getText(text);
            host.heard += text + std::string(" ");
            return false;
        }
        Host& host;
        qvEditField field{{5, 5, 95, 22}, this, 1};
    };
    Host host;
    host.panels[0]->setChild(std::make_unique<Panel>(host));
    host.lay({{0}});
    host.window->buildTopBar([](qvFrameWindow& window, int x, int y, const qvPicture& bar, auto& buttons, auto& menus) {
        qvRect frame(x, y, x + 60, bar.height() - y);
        for (const auto& [id, title] : {std::pair(0, "OK"), {1, "Cancel"}}) {
            buttons.push_back(std::make_unique<qvButton>(frame, &window, title, id));
            frame.offset(70, 0);
        }
        menus.push_back(std::make_unique<qvMenu>(frame, &window, 1000));
        menus[0]->addItem("Save Scene", 3);
    });
    const std::string type = "click class:qvEditField\nkey ctrl+a\ntype ";
    play(type + "Silver\nchoose id:1000 \"Save Scene\"\n" + type + "Gold\nclick text:OK");
    EXPECT_EQ(host.heard, "Silver menu 3 Gold ok");
    EXPECT_FALSE(host.window->cancelled);
    play("click text:Cancel");
    EXPECT_EQ(host.heard, "Silver menu 3 Gold okcancel");
    EXPECT_TRUE(host.window->cancelled);
}

TEST(Panel, ScrollsWhatDoesntFit)
{
    const struct {
        int width, height;
        bool horizontal, vertical;
    } cases[] = {{300, 200, false, false}, {290, 200, true, true},  {300, 199, true, true},
                 {400, 199, false, true},  {290, 300, true, false}, {5, 5, true, true}};
    qvWindow dialog({0, 0, 400, 400}, nullptr, "Dialog", qvWindow::Popup);
    dialog.create();
    for (const auto& c : cases)
        for (const bool allowed : {true, false}) {
            qvPanel panel({}, &dialog, "Panel", 1);
            auto content = std::make_unique<TestPanel>(&dialog);
            TestPanel& child = *content;
            child.setContentWidth(300);
            child.setContentHeight(200);
            panel.setChild(std::move(content));
            panel.setScrolling(allowed, allowed);
            panel.show();
            panel.layout({0, 0, c.width, c.height}, true);
            const int width = c.width - (allowed && c.vertical ? 15 : 0);
            const int height = c.height - (allowed && c.horizontal ? 15 : 0);
            EXPECT_EQ(child.frameRect(), qvRect(0, 0, std::max(0, width), std::max(0, height)));
            EXPECT_EQ(child.sizes, 1);
        }

    qvPanel panel({}, &dialog, "Panel", 1);
    auto content = std::make_unique<TestPanel>(&dialog);
    TestPanel& child = *content;
    panel.setChild(std::move(content));
    panel.show();
    panel.layout({0, 0, 200, 200}, true);
    child.setContentHeight(350, true);
    play("click id:1011 7 150"); // behind the thumb
    EXPECT_EQ(child.frameRect().top(), -100);
    play("click id:1011 7 195");
    EXPECT_EQ(child.frameRect().top(), -120);
    play("click id:1011 7 195\nclick id:1011 7 195");
    EXPECT_EQ(child.frameRect().top(), -150);
    child.setContentHeight(100, true);
    EXPECT_EQ(child.frameRect(), qvRect(0, 0, 200, 200));
}

TEST(Pane, OpensAndClosesAndLeadsFromFieldToField)
{
    TestDialog dialog;
    qvTwirlyPane pane({4, 50, 340, 200}, &dialog, 7, "Settings", false);
    pane.show();
    qvEditField& first = *pane.addEditField(10, 10, 16, "40");
    qvCapEd& second = *pane.addCapEd(100, 10, 30, 17, "X", 0, 1, 10);
    pane.addCheckbox(10, 60, 18, "Off", false);
    EXPECT_EQ(pane.addCheckbox(10, 80, 20, "Use Same Profile\rfor Hole Bevels", true, true)->frameRect().width(),
              pane.measureText("Use Same Profile", true) + 20);
    qvSlider& third = *pane.addSlider(10, 30, 19, "Depth", 0, 100, 20, 0);
    EXPECT_EQ(pane.findControl(16), &first);
    EXPECT_EQ(pane.findControl(17), &second);
    EXPECT_EQ(pane.findControl(99), nullptr);
    EXPECT_EQ(pane.frameRect(), qvRect(4, 50, 340, 65));

    play("click class:qvPictureButton");
    EXPECT_TRUE(pane.isOpen());
    EXPECT_EQ(pane.frameRect(), qvRect(4, 50, 340, 200));
    pane.moveToY(70);
    EXPECT_EQ(pane.frameRect(), qvRect(4, 70, 340, 220));
    EXPECT_EQ(std::exchange(dialog.heard, ""), "7:0 ");

    second.disable();
    play("click id:16\ntype \"5\"\nkey Tab\ntype \"30\"\nkey Enter");
    EXPECT_EQ(first.getInt(), 5);
    EXPECT_EQ(third.value(), 30);
    EXPECT_EQ(dialog.heard.substr(0, 5), "16:1 ");
    play("click class:qvPictureButton");
    EXPECT_EQ(pane.frameRect(), qvRect(4, 70, 340, 85));
}

TEST(GLWindow, SharesItsTexturesAndIsHiddenByItsParent)
{
    qvWindow dialog({0, 0, 100, 100}, nullptr, "Dialog", qvWindow::Popup);
    dialog.create();
    qvGLWindow first({0, 0, 50, 50}, &dialog), second({50, 0, 100, 50}, &dialog);
    GLuint texture = 0;
    {
        const GLContextGuard guard(first.context());
        ASSERT_TRUE(guard);
        glGenTextures(1, &texture);
        glBindTexture(GL_TEXTURE_2D, texture);
    }
    const GLContextGuard guard(second.context());
    EXPECT_TRUE(glIsTexture(texture));
    first.hide();
    EXPECT_FALSE(first.isHidden());
    dialog.hide();
    EXPECT_TRUE(first.isHidden());
}
