// The layer's own controls, menus, boxes and choosers, used the way a user does.
#include "platform/core.h"
#include "platform/own.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <stdexcept>
#include <unistd.h>

using namespace plat;

namespace
{

std::vector<UINT> heard;                     // of the fields, by their parent
std::function<void()> onClick;               // on the top-level window
std::function<LRESULT(UINT, LPARAM)> onMenu; // measuring and drawing items

LRESULT topProcedure(HWND handle, UINT message, WPARAM first, LPARAM second)
{
    if (message == WM_COMMAND)
        heard.push_back(message);
    if (message == WM_LBUTTONDOWN && onClick)
        onClick();
    if ((message == WM_MEASUREITEM || message == WM_DRAWITEM) && onMenu)
        return onMenu(message, second);
    return DefWindowProc(handle, message, first, second);
}

class Controls : public testing::Test
{
protected:
    Controls()
    {
        WNDCLASSEX top{};
        top.lpfnWndProc = topProcedure;
        top.lpszClassName = "Controls";
        RegisterClassEx(&top);
        window = CreateWindowEx(0, "Controls", "Top", WS_POPUP | WS_CAPTION | WS_CLIPCHILDREN, 50, 50, 400, 320,
                                nullptr, nullptr, nullptr, nullptr);
        ShowWindow(window, SW_SHOW);
    }
    ~Controls() override
    {
        onClick = nullptr;
        onMenu = nullptr;
        DestroyWindow(window);
    }

    HWND addField(int id, const char* text, DWORD style = 0, int height = 17)
    {
        return CreateWindowEx(WS_EX_CLIENTEDGE, "EDIT", text, WS_CHILD | WS_VISIBLE | ES_AUTOHSCROLL | style, 10,
                              10 + id * 60, 120, height, window, reinterpret_cast<HMENU>(intptr_t(id)), nullptr,
                              nullptr);
    }
    static std::string textOf(HWND field)
    {
        char text[1000];
        GetWindowText(field, text, sizeof text);
        return text;
    }
    static void play(const std::string& script) { ASSERT_TRUE(playScript(script.c_str())) << scriptError(); }

    HWND window;
};

}

// ---- Fields

TEST_F(Controls, FieldTakesKeysAsUsersExpect)
{
    const struct {
        const char *keys, *text;
    } cases[] = {
        {"type \"x\"", "One twox"},
        {"key Home\ntype \"\xC3\x84\"\nkey Delete", "\xC4ne two"},
        {"key Left\nkey Left\nkey Backspace", "One wo"},
        {"key shift+Home\ntype \"Z\"", "Z"},
        {"key shift+Left\nkey ctrl+x\nkey Home\nkey ctrl+v", "oOne tw"},
        {"type \"abc\"\nkey ctrl+z", "One two"}, // typed in a row: one change
        {"type \"abc\"\nkey ctrl+z\nkey ctrl+z", "One twoabc"},
        {"key ctrl+z", "One two"}, // nothing to undo yet
        {"key ctrl+3\nkey Tab\nkey Escape\nkey ctrl+m\nkey Enter", "One two"},
        {"clipboard \"first\\nsecond\"\nkey ctrl+v", "One twofirst"},
        {"double id:1 8 6\ntype \"1\"", "1 two"},
        {"drag id:1 2 6 110 6\ntype \"all\"", "all"},
        {"key ctrl+a\ntype \"all\"", "all"},
        {"key ctrl+Left\ntype \"1\"\nkey ctrl+Left\nkey ctrl+Left\nkey ctrl+Right\ntype \"2\"", "One 21two"},
        {"key ctrl+shift+Left\ntype \"1\"", "One 1"},
    };
    for (const auto& c : cases) {
        HWND field = addField(1, "One two");
        play(std::string("click id:1 110 6\n") + c.keys);
        EXPECT_EQ(textOf(field), c.text) << c.keys;
        DestroyWindow(field);
    }
    EXPECT_TRUE(heard.empty()) << "fields report nothing";
}

TEST_F(Controls, FieldTakesLettersOfAnyScript)
{
    const struct {
        const char *keys, *text;
    } cases[] = {
        {"type \"Łódź\"", "Łódź"},
        {"type \"Łód\"\nkey Home\nkey Delete", "\xF3\x64"}, // Windows-1252 again
        {"type \"Жж\"\nkey Left\ntype \"é\"", "Жéж"},
        {"type \"Жж\"\nkey Backspace\nkey Backspace\ntype \"é\"", "\xE9"},
        {"clipboard \"Жук\"\nkey ctrl+v\nkey shift+Left\nkey ctrl+x\nkey Home\nkey ctrl+v", "кЖу"},
        {"type \"ЖШ\"\nclick id:1 8 6\ntype \"1\"", "Ж1Ш"},
    };
    for (const auto& c : cases) {
        HWND field = addField(1, "");
        play(std::string("click id:1\n") + c.keys);
        EXPECT_EQ(textOf(field), c.text) << c.keys;
        DestroyWindow(field);
    }
}

TEST_F(Controls, FieldOfSeveralLinesKeepsThemWhole)
{
    HWND field = addField(1, "", ES_MULTILINE, 60);
    play("click id:1\ntype \"ab\\ncd\"");
    EXPECT_EQ(textOf(field), "ab\r\ncd");
    play("key Home\nkey Backspace\nclipboard \"1\\n2\"\nkey ctrl+v");
    EXPECT_EQ(textOf(field), "ab1\r\n2cd") << "a line end is one character for the user";
    play("key Up\nkey End\ntype \"!\"");
    EXPECT_EQ(textOf(field), "ab1!\r\n2cd");
}

TEST_F(Controls, FieldHolds255Characters)
{
    HWND field = addField(1, "");
    SetWindowText(field, std::string(250, 'a').c_str());
    play("click id:1 110 6\nkey End\ntype \"12\"\nclipboard \"345678\"\nkey ctrl+v\ntype \"9\"");
    EXPECT_EQ(textOf(field), std::string(250, 'a') + "12345");
    SetWindowText(field, std::string(300, 'b').c_str());
    EXPECT_EQ(textOf(field), std::string(255, 'b'));
}

// ---- Menus

namespace
{

// Items 1 to 3 that the owner draws, a separator, and a submenu with 11 and 12.
struct TestMenu {
    HMENU handle = CreatePopupMenu(), submenu = CreatePopupMenu();
    TestMenu()
    {
        for (UINT id : {1, 2, 3})
            AppendMenu(handle, MF_OWNERDRAW | (id == 2 ? UINT(MF_GRAYED) : 0u), id, nullptr);
        AppendMenu(handle, MF_SEPARATOR, 9, nullptr);
        AppendMenu(submenu, MF_STRING, 11, "Half Pipe");
        AppendMenu(submenu, MF_STRING, 12, "Wave");
        AppendMenu(handle, MF_POPUP, reinterpret_cast<UINT_PTR>(submenu), "   Bevels");
    }
    ~TestMenu() { DestroyMenu(handle); }
};

LRESULT drawItems(UINT message, LPARAM data)
{
    if (message == WM_MEASUREITEM) {
        auto& size = *reinterpret_cast<MEASUREITEMSTRUCT*>(data);
        size.itemWidth = 80;
        size.itemHeight = 14;
    } else {
        auto& item = *reinterpret_cast<DRAWITEMSTRUCT*>(data);
        std::string text = "     Item " + std::to_string(item.itemID);
        DrawText(item.hDC, text.c_str(), -1, &item.rcItem, DT_SINGLELINE);
    }
    return 1;
}

}

TEST_F(Controls, MenuAnswersTheItemChosen)
{
    int chosen = -1;
    int clicks = 0;
    onMenu = drawItems;
    onClick = [&] {
        ++clicks;
        TestMenu menu;
        chosen = TrackPopupMenu(menu.handle, TPM_RETURNCMD, 60, 80, 0, window, nullptr);
    };
    // The menu covers 60, 80 on the screen; its rows are 18 high and begin at 84.
    const struct {
        const char* steps;
        int chosen;
    } cases[] = {
        {"click active\nkey Down\nkey Enter", 1},
        {"click active\nkey Down\nkey Down\nkey Enter", 3}, // over the greyed one
        {"click active\nkey Up\nkey Right\nkey Down\nkey Enter", 12},
        {"click active\nkey Up\nkey Right\nkey Escape\nkey Escape", 0}, // the submenu first
        {"press active\nmove screen 70 130\nrelease", 3},               // while the button is down
        {"press active\nmove screen 70 110\nrelease\nkey Escape", 0},   // the greyed one leaves it open
        {"click active\nclick screen 70 92", 1},
        {"click active\nmove screen 70 155\nwait 300\nclick screen 170 155", 11},
        {"click active\nanswer menu=\"Item 3\"", 3},
        {"click active\nanswer menu=\"Bevels/Wave\"", 12},
        {"click active\nclick active 300 250", 0}, // a press outside only closes it
    };
    for (const auto& c : cases) {
        chosen = -1;
        clicks = 0;
        play(c.steps);
        EXPECT_EQ(chosen, c.chosen) << c.steps;
        EXPECT_EQ(clicks, 1) << c.steps;
        EXPECT_EQ(topLevelWindows().size(), 1u) << "a level is left over after " << c.steps;
    }
}

TEST_F(Controls, MenuHigherThanTheScreenScrolls)
{
    int chosen = -1;
    onClick = [&] {
        HMENU menu = CreatePopupMenu();
        for (UINT id = 1; id <= 200; ++id)
            AppendMenu(menu, MF_STRING, id, ("Font " + std::to_string(id)).c_str());
        chosen = TrackPopupMenu(menu, TPM_RETURNCMD, 60, 80, 0, window, nullptr);
        DestroyMenu(menu);
    };
    int below = GetSystemMetrics(SM_CYSCREEN) - 5;
    play("click active\nmove screen 70 " + std::to_string(below) + "\nwait 10000\nclick screen 70 " +
         std::to_string(below - 20));
    EXPECT_EQ(chosen, 200);
}

TEST_F(Controls, MenuOpensAboveItsButtonWhenThereIsNoRoomBelow)
{
    int chosen = -1;
    onMenu = drawItems;
    onClick = [&] {
        TestMenu menu;
        RECT button;
        GetWindowRect(window, &button);
        chosen = TrackPopupMenu(menu.handle, TPM_RETURNCMD, button.left + 1, button.bottom, 0, window, nullptr);
    };
    SetWindowPos(window, nullptr, 50, GetSystemMetrics(SM_CYSCREEN) - 350, 0, 0, SWP_NOSIZE | SWP_NOZORDER);
    // The hand slips by more than a few pixels: nothing is chosen under the pointer.
    play("press active 100 290\nmove active 110 280\nrelease\nkey Down\nkey Enter");
    EXPECT_EQ(chosen, 1);
    play("click active 100 290\nmove active 20 -50\nclick screen 60 " +
         std::to_string(GetSystemMetrics(SM_CYSCREEN) - 350 - 40));
    EXPECT_EQ(chosen, 3);
}

// ---- Boxes

TEST_F(Controls, WhatAProcedureThrowsLeavesNothingBehind)
{
    onMenu = [](UINT message, LPARAM data) -> LRESULT {
        return message == WM_DRAWITEM ? throw std::runtime_error("draw") : drawItems(message, data);
    };
    onClick = [&] {
        TestMenu menu;
        EXPECT_THROW(TrackPopupMenu(menu.handle, TPM_RETURNCMD, 60, 80, 0, window, nullptr), std::runtime_error);
        auto procedure = [](HWND, UINT message, WPARAM, LPARAM) -> INT_PTR {
            return message == WM_COMMAND ? throw std::runtime_error("command") : 1;
        };
        EXPECT_THROW(DialogBoxParam(nullptr, 1000, window, procedure, 0), std::runtime_error);
        EXPECT_TRUE(IsWindowEnabled(window));
        EXPECT_EQ(topLevelWindows().size(), 1u);
    };
    // The menu draws its items for the list of its texts already.
    play("click active\nkey Enter");
    onClick = nullptr;
    HWND field = addField(1, "");
    play("click id:1\ntype \"keys arrive\"");
    EXPECT_EQ(textOf(field), "keys arrive");
}

TEST_F(Controls, DialogAnswersButtonsAndKeys)
{
    INT_PTR result = -1;
    auto procedure = [](HWND dialog, UINT message, WPARAM first, LPARAM second) -> INT_PTR {
        if (message == WM_INITDIALOG) {
            const char* labels[] = {"Yes", "No", "Cancel"};
            for (int i = 0; i < 3; ++i)
                SetDlgItemText(dialog, i < 2 ? i + 1 : 10, labels[i]);
        } else if (message == WM_COMMAND) {
            EndDialog(dialog, second ? INT_PTR(first) : -2);
        }
        return 0;
    };
    onClick = [&] { result = DialogBoxParam(nullptr, 1000, window, procedure, 0); };
    const struct {
        const char* steps;
        INT_PTR result;
    } cases[] = {{"key Enter", 1},
                 {"key Escape", -2},
                 {"click id:10", 10},
                 {"key Tab\nkey Enter", 2},
                 {"key shift+Tab\nkey Space", 10},
                 {"answer No", 2},
                 {"answer cancel", -2}};
    for (const auto& c : cases) {
        play(std::string("click active\n") + c.steps);
        EXPECT_EQ(result, c.result) << c.steps;
        EXPECT_EQ(GetForegroundWindow(), window) << c.steps;
    }
}

TEST_F(Controls, TipAppearsWhereThePointerRests)
{
    HWND tip = CreateWindowEx(WS_EX_TOPMOST, "tooltips_class32", "", WS_POPUP, CW_USEDEFAULT, CW_USEDEFAULT,
                              CW_USEDEFAULT, CW_USEDEFAULT, window, nullptr, nullptr, nullptr);
    TOOLINFO tool{0, window, 0, {0, 0, 100, 20}, "Resets the bevel"};
    SendMessage(tip, TTM_ADDTOOL, 0, reinterpret_cast<LPARAM>(&tool));
    play("move active 50 10\nwait 400");
    EXPECT_FALSE(IsWindowVisible(tip));
    play("wait 200\nexpect \"Resets the bevel\" text screen");
    EXPECT_EQ(GetForegroundWindow(), window);
    play("press active 50 10\nrelease");
    EXPECT_FALSE(IsWindowVisible(tip));
    play("move active 50 12\nwait 1000");
    EXPECT_FALSE(IsWindowVisible(tip)) << "it comes back only after the pointer was elsewhere";
    play("move active 200 200\nmove active 50 12\nwait 600");
    EXPECT_TRUE(IsWindowVisible(tip));
    play("move active 50 30");
    EXPECT_FALSE(IsWindowVisible(tip));
    DestroyWindow(tip);
}

// ---- Choosers

class Choosers : public Controls
{
protected:
    Choosers()
    {
        std::filesystem::create_directories(folder / "Logos");
        for (const char* name : {"One.qvo", "two.QVO", "three.fbx", ".hidden.qvo"})
            std::ofstream(folder / name) << "x";
    }
    ~Choosers() override { std::filesystem::remove_all(folder); }

    // Runs the chooser while the script plays.
    bool choose(const std::string& script)
    {
        bool chosen = false;
        chooser.path = folder.string();
        onClick = [&] { chosen = chooseFile(chooser); };
        play("click active\n" + script);
        return chosen;
    }
    std::string inside(const char* name) const { return fromLinux((folder / name).c_str()); }

    std::filesystem::path folder =
        std::filesystem::temp_directory_path() / ("choosers_test_" + std::to_string(getpid()));
    FileChooser chooser;
};

TEST_F(Choosers, OpensOnlyWhatFits)
{
    chooser.types = {{"Objects", "*.qvo"}, {"Scenes", "*.fbx;*.obj"}};
    EXPECT_TRUE(choose("expect \"*| Logos | One.qvo | two.QVO |*\" text active\nanswer type=Scenes\n"
                       "expect \"*| Logos | three.fbx |*\" text active\nanswer file=three.fbx ok"));
    EXPECT_EQ(chooser.path, inside("three.fbx"));
    EXPECT_EQ(chooser.type, 2);

    chooser.type = 1;
    EXPECT_TRUE(choose("answer file=One ok")) << "the extension may be left out";
    EXPECT_EQ(chooser.path, inside("One.qvo"));

    EXPECT_FALSE(choose("answer file=missing.qvo ok\nanswer ok\nanswer cancel")) << "says that it isn't there";
    EXPECT_FALSE(choose("answer file=Logos ok\nexpect \"Logos |*\" text active\nanswer cancel")) << "a folder opens";
}

// The name has the keyboard.
TEST_F(Choosers, OpenWhatIsTypedOrChosenByArrows)
{
    const std::string path = (folder / "three.fbx").string(), greek = (folder / "Τίτλος.qvo").string();
    std::ofstream(greek) << "x";
    const std::string deep = "Logos/" + std::string(240, 'd') + "/" + std::string(240, 'e') + "/Τίτλος.qvo";
    std::filesystem::create_directories((folder / deep).parent_path());
    std::ofstream(folder / deep) << "x";
    const std::pair<std::string, const char*> cases[] = {
        {"type " + path, "three.fbx"},
        {"clipboard " + path + "\nkey Down\nkey ctrl+v", "three.fbx"}, // in place of the name chosen before
        {"clipboard " + greek + "\nkey ctrl+v", "Τίτλος.qvo"},
        {"clipboard " + (folder / deep).string() + "\nkey ctrl+v", deep.c_str()},
        {"key Down\nkey Down", "One.qvo"}, // the first one is a folder
        {"key PageDown\nkey Up\nkey Up", "three.fbx"},
        {"key Down\nkey Enter\nexpect \"Logos |*\" text active\ntype " + path, "three.fbx"},
    };
    for (const auto& [keys, name] : cases) {
        EXPECT_TRUE(choose(keys + "\nkey Enter")) << keys;
        EXPECT_EQ(chooser.path, inside(name)) << keys;
    }
}

TEST_F(Choosers, ListFollowsLettersAndWheel)
{
    for (const char* name : {"tea.qvo", "text.qvo", "xray.qvo"})
        std::ofstream(folder / name) << "x";
    EXPECT_TRUE(choose("key shift+Tab\ntype \"tex\"\nanswer ok"));
    EXPECT_EQ(chooser.path, inside("text.qvo"));
    EXPECT_TRUE(choose("key shift+Tab\ntype \"t\"\nwait 1100\ntype \"x\"\nanswer ok"));
    EXPECT_EQ(chooser.path, inside("xray.qvo"));

    EXPECT_TRUE(choose("key shift+Tab\ntype \"ttt\"\nanswer ok"));
    EXPECT_EQ(chooser.path, inside("three.fbx"));

    for (int i = 10; i < 40; i++)
        std::ofstream(folder / ("a" + std::to_string(i))) << "x";
    addScriptCommand("wheel", [](const std::vector<std::string>&) {
        POINT at;
        GetCursorPos(&at);
        input().wheelTurned(-2, at.x, at.y);
        return std::string();
    });
    EXPECT_TRUE(choose("move text:a15 100 100\nwheel\nclick text:a15 100 8\nanswer ok"));
    EXPECT_EQ(chooser.path, inside("a15")) << "six rows further";
}

TEST_F(Choosers, AsksBeforeTheFinalFileIsReplaced)
{
    chooser.save = true;
    chooser.name = "Untitled";
    chooser.types = {{"Objects", "*.qvo"}, {"Scenes", "*.fbx"}};
    EXPECT_TRUE(choose("answer ok"));
    EXPECT_EQ(chooser.path, inside("Untitled.qvo"));
    for (const std::string name : {"Title 1.5", "Title.v2"}) {
        EXPECT_TRUE(choose("answer \"file=" + name + "\" ok"));
        EXPECT_EQ(chooser.path, inside((name + ".qvo").c_str())) << "else it isn't listed the next time";
    }
    EXPECT_FALSE(choose("answer file=one ok\nexpect \"*'one.qvo' already exists. Replace it?*\" text active\n"
                        "answer No\nanswer cancel"));
    // The program's own ending counts, not the one typed.
    chooser.finish = [](std::string& path, int type) {
        path = path.substr(0, path.rfind('.')) + (type == 2 ? ".fbx" : ".qvo");
    };
    EXPECT_TRUE(choose("answer type=2 file=three.dat ok\nanswer Yes"));
    EXPECT_EQ(chooser.path, inside("three.fbx"));
}

TEST_F(Choosers, ItemsGoThroughTheProgram)
{
    using Item = ChooserItem;
    std::string told;
    chooser.types = {{"Objects", "*.qvo"}, {"Scenes", "*.fbx"}};
    chooser.items = {{Item::Radio, 11, "All", "on", 1},
                     {Item::Radio, 12, "Selected", "", 1},
                     {Item::Check, 16, "Bake", "", 2},
                     {Item::Field, 17, "Scale:", "100", 2}};
    chooser.changed = [&](FileChooser& c, int what) {
        told += std::to_string(what) + " ";
        c.items[2].enabled = c.items[3].enabled = c.type != 1;
    };
    EXPECT_FALSE(choose("click id:12\nanswer type=2 16=on 17=50 cancel"));
    EXPECT_EQ(told, "0 12 -1 16 17 ");
    EXPECT_EQ(chooser.items[0].value + "," + chooser.items[1].value + "," + chooser.items[2].value + "," +
                  chooser.items[3].value,
              ",on,on,50");
}

TEST_F(Choosers, FolderAndColour)
{
    std::string path = folder.string();
    COLORREF colour = RGB(1, 2, 3), own[16] = {};
    bool folderChosen = false, colourChosen = false;
    onClick = [&] {
        folderChosen = chooseFolder(window, "Take", path);
        colourChosen = chooseColor(window, colour, own);
    };
    play("click active\nclick text:Logos 40 8\nanswer ok\nanswer color=255,128,0\nclick text:Keep\nanswer ok");
    EXPECT_TRUE(folderChosen && colourChosen);
    EXPECT_EQ(path, inside("Logos"));
    EXPECT_EQ(colour, RGB(255, 128, 0));
    EXPECT_EQ(own[0], colour);
    play("click active\nanswer cancel\nanswer color=9,9,9 cancel");
    EXPECT_FALSE(folderChosen || colourChosen);
    EXPECT_EQ(colour, RGB(255, 128, 0));

    play("click active\nanswer cancel\ntype \"200\"\nclick text:Keep\nanswer ok"); // over the first number
    EXPECT_EQ(colour, RGB(200, 128, 0));
    EXPECT_EQ(own[0], RGB(255, 128, 0));
    EXPECT_EQ(own[1], colour);
    std::string more; // than there is room for
    for (int green = 1; green <= 15; green++)
        more += "answer color=0," + std::to_string(green) + ",0\nclick text:Keep\n";
    play("click active\nanswer cancel\n" + more + "answer ok");
    EXPECT_EQ(own[0], RGB(200, 128, 0));
    EXPECT_EQ(own[15], RGB(0, 15, 0));
}
