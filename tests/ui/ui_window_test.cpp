// The toolkit's windows: what reaches which handler, and what happens when windows go while they are being told.
#include "play.h"
#include "ui/control.h"
#include "ui/device.h"
#include "ui/frame_host.h"
#include "ui/loops.h"
#include "ui/picture.h"

#include <gtest/gtest.h>

#include <cstring>
#include <stdexcept>

namespace
{

// Writes down its keys, too.
struct Dialog : TestDialog {
    explicit Dialog(const char* title = "Dialog") : TestDialog({0, 0, 300, 200}, title) {}
    bool onKeyDown(qvEvent& event) override
    {
        heard += std::to_string(event.keyCode) + (event.message == WM_CHAR ? "c " : " ");
        return false;
    }
    bool onKeyUp(qvEvent& event) override
    {
        ups += std::to_string(event.keyCode) + " ";
        return false;
    }
    bool onMouseDown(qvEvent& event) override
    {
        pressed = event.point;
        return true;
    }

    std::string ups;
    qvPoint pressed;
};

struct Button : qvControl {
    Button(const qvRect& frame, qvWindow* parent, int id) : qvControl(frame, parent, "Button", id) { create(); }
    void onPaint() override
    {
        paints++;
        qvWindow::onPaint();
    }
    bool onMouseMove(qvEvent& event) override
    {
        moves++;
        return qvControl::onMouseMove(event);
    }
    void onIdle() override { idles++; }

    int paints = 0, moves = 0, idles = 0;
};

struct Host : FrameHost {
    Host() { setFrameHost(this); }
    ~Host() override { setFrameHost(nullptr); }

    void reportError(std::exception_ptr error) override
    {
        try {
            std::rethrow_exception(error);
        } catch (const std::exception& e) {
            errors += e.what();
        } catch (int n) {
            errors += std::to_string(n);
        }
    }

    std::string errors;
};

}

// ---- Keys

TEST(Keys, ArriveOnceAndAsCodesThatDiffer)
{
    const struct {
        const char *key, *codes;
    } cases[] = {
        {"a", "97c "},
        {"A", "65c "},
        {"5", "53c "},
        {"ctrl+5", "1053 "},
        {"ctrl+c", "99c "},
        {"ctrl+i", "105c "},
        {"ctrl+s", "19c "}, // not among the letters
        {"ctrl+m", "109c "},
        {"Tab", "1009 "}, // and types no "i"
        {"Backspace", "8c "},
        {"Enter", "13c "},
        {"Escape", "27c "},
        {"Delete", "1046 "},
        {"Left", "1037 "},
        {"alt+Left", "1037 "},
        {"alt+Backspace", "8 "},
        {"alt+x", ""},
        {"F10", ""},
        {"\xE2\x82\xAC", "128c "}, // the euro sign
        {"\xCF\x80", "960c "},     // pi, which no byte holds
    };
    Dialog dialog;
    Button inner({0, 0, 50, 20}, &dialog, 1); // leaves its keys to the dialog
    inner.focus();
    for (const auto& [key, codes] : cases) {
        play(std::string("key ") + key);
        EXPECT_EQ(dialog.take(), codes) << key;
    }
    dialog.ups = "";
    play("key alt+Left");
    EXPECT_EQ(dialog.ups, "37 18 ");
}

// ---- Windows

TEST(Windows, StandWhereTheirFramesSay)
{
    Dialog dialog;
    EXPECT_EQ(dialog.clientRect(), qvRect(0, 0, 300, 200));
    const int left = (screenWidth() - 300) / 2, top = (screenHeight() - 220) / 3; // 20 rows of caption
    EXPECT_EQ(dialog.screenRect(), qvRect(left, top, left + 300, top + 220));
    Button panel({100, 50, 200, 100}, &dialog, 1), inner({-10, -10, 300, 300}, &panel, 2),
        beside({200, 50, 250, 100}, &dialog, 3);
    EXPECT_EQ(inner.hostRect(), qvRect(90, 40, 400, 350));
    EXPECT_EQ(inner.mapPointTo({0, 0}, beside), qvPoint(-110, -10));
    EXPECT_EQ(dialog.childAt(150, 60), &inner);
    EXPECT_EQ(dialog.childAt(200, 60), &beside) << "what sticks out of its parent isn't there";
    EXPECT_EQ(dialog.childAt(99, 60), nullptr);
    inner.hide();
    EXPECT_EQ(dialog.childAt(150, 60), &panel);

    dialog.resize(320, 210);
    EXPECT_EQ(dialog.clientRect(), qvRect(0, 0, 320, 210));
    dialog.moveOnScreen(10, 20000);
    EXPECT_EQ(dialog.screenRect(), qvRect(10, screenHeight() - 230, 330, screenHeight()));
    dialog.setTitle("Renamed");
    play("expect \"visible*\" state top:Renamed");
    EXPECT_EQ(dialog.className(), "(anonymous namespace)::Dialog");
    EXPECT_EQ(qvWindow({0, 0, 9, 9}, nullptr).create(), DWORD(ERROR_TLW_WITH_WSCHILD));
}

TEST(Windows, ParentsAndChildrenMayGoInAnyOrder)
{
    auto dialog = std::make_unique<Dialog>();
    auto first = std::make_unique<Button>(qvRect(0, 0, 10, 10), dialog.get(), 1);
    auto second = std::make_unique<Button>(qvRect(0, 0, 10, 10), dialog.get(), 2);
    dialog->addChild(first.get());
    EXPECT_EQ(dialog->children().count(), 2);
    int visited = 0;
    dialog->forEachChild([&](qvWindow&) {
        visited++;
        second.reset();
    });
    EXPECT_EQ(visited, 1);
    dialog->forEachChild([&](qvWindow&) { dialog.reset(); });
    EXPECT_EQ(first->parent(), nullptr);
    first->redrawWithChildren(true, true);
    first->notifyParent(1);
}

TEST(Windows, WithoutNativeWindowKeepTheirPlaces)
{
    qvWindow root({5, 5, 105, 105}, nullptr, "", qvWindow::Windowless);
    qvWindow child({10, 10, 30, 30}, &root), hidden({10, 10, 50, 50}, &root, "", qvWindow::Hidden);
    for (qvWindow* window : {&root, &child, &hidden})
        EXPECT_EQ(window->create(), 0u);
    EXPECT_EQ(child.handle(), nullptr);
    EXPECT_TRUE(hidden.isHidden());
    EXPECT_EQ(child.hostRect(), qvRect(15, 15, 35, 35));
    EXPECT_EQ(root.childAt(34, 34), &child);
    EXPECT_EQ(root.childAt(35, 34), nullptr);
    hidden.show();
    EXPECT_EQ(root.childAt(35, 34), &hidden);
    child.redraw();
}

TEST(Windows, ChildrenShowThePictureBehindThem)
{
    auto picture = std::make_unique<qvPicture>(300, 200, 24);
    for (int i = 0; i < 300 * 200; i++)
        *picture->pixelAddress(i % 300, i / 300) = uint8_t(i % 251);
    Dialog dialog;
    Button child({40, 30, 140, 130}, &dialog, 1), inner({10, 10, 60, 60}, &child, 2);
    dialog.setBackgroundPicture(new qvPicture(picture.get()));
    dialog.redrawWithChildren(true, true);
    for (const qvPoint& p : {qvPoint(5, 190), {45, 35}, {70, 60}}) {
        const std::string place = std::to_string(p.x()) + " " + std::to_string(p.y());
        play("expect \"pixel 0 0 " + std::to_string(*picture->pixelAddress(p.x(), p.y())) + "\" pixel active " + place);
    }
    dialog.setBackgroundResource(0);
    dialog.redraw();
    play("expect \"pixel 140 140 140\" pixel active 5 190");
}

// ---- Controls

TEST(Controls, TellOfClicksAndOfThePointer)
{
    const struct {
        const char *script, *heard;
    } cases[] = {
        {"click id:1 7 3", "1:0 "},
        {"press id:1\nmove active 200 150\nrelease", ""},
        {"press id:1\nmove active 200 150\nmove id:1\nrelease", "1:0 "},
        {"press active 200 150\nmove id:1\nrelease", ""},
        {"double id:1", "1:0 1:1 "},
        {"click id:2", "2:12345 2:12345 2:0 "},
        // Dragged out, it must still hear the release.
        {"press id:2\nmove active 200 150\nrelease\nmove id:2\nmove active 200 150",
         "2:12345 2:12345 2:12345 2:12345 "},
        {"click id:3", ""},
    };
    for (const auto& [script, heard] : cases) {
        Dialog dialog;
        Button plain({10, 10, 60, 30}, &dialog, 1), helped({10, 40, 60, 60}, &dialog, 2),
            off({10, 70, 60, 90}, &dialog, 3);
        helped.setHelpText("Turns the object");
        off.disable();
        play("move active 200 150");
        play(script);
        EXPECT_EQ(dialog.take(), heard) << script;
        EXPECT_TRUE(strcmp(script, "click id:1 7 3") || dialog.pressed == qvPoint(17, 13)) << "is told of clicks in it";
        EXPECT_FALSE(plain.isMouseDown() || helped.isMouseDown() || off.isMouseDown()) << script;
    }
}

TEST(Controls, ShowTheirToolTip)
{
    Dialog dialog;
    Button button({10, 10, 60, 30}, &dialog, 1);
    button.setToolTip("Turns the object");
    button.setToolTip("Moves the object"); // in its place
    play("move id:1\nwait 600\nexpect \"*Moves the object*\" text screen");
}

TEST(Controls, MayBeDeletedByWhatTheySend)
{
    const std::pair<const char*, int> cases[] = {{"click id:1", qvControl::Clicked},
                                                 {"double id:1", qvControl::DoubleClicked},
                                                 {"move id:1", qvControl::HoverChanged}};
    for (const auto& [script, value] : cases) {
        Dialog dialog;
        auto button = std::make_unique<Button>(qvRect(10, 10, 60, 30), &dialog, 1);
        button->setHelpText("gone soon");
        dialog.command = [&, last = value](qvEvent& event) {
            if (event.value == last)
                button.reset();
        };
        play("move active 200 150");
        play(script);
        EXPECT_FALSE(button) << script;
    }
}

// ---- Loops

TEST(Loops, NestedDialogsLeaveTheRightWindowsEnabled)
{
    Dialog main("Main");
    auto enabled = [&](const char* title) {
        return std::string("expect \"visible enabled*\" state top:") + title + "\n";
    };
    auto disabled = [&](const char* title) { return std::string("expect \"visible\" state top:") + title + "\n"; };
    Button open({10, 10, 60, 30}, &main, 1);
    main.command = [&](qvEvent&) {
        Dialog outer("Outer");
        Button next({10, 10, 60, 30}, &outer, 2), close({10, 40, 60, 60}, &outer, 3);
        outer.command = [&](qvEvent& event) {
            if (event.controlId == 3)
                endModal(); // takes effect when the next dialog has ended
            Dialog inner("Inner");
            Button done({10, 10, 60, 30}, &inner, 4);
            inner.command = [](qvEvent&) { endModal(); };
            PostMessage(done.handle(), WM_LBUTTONDOWN, 0, 0); // a click queued before the dialog has no effect
            PostMessage(done.handle(), WM_LBUTTONUP, 0, 0);
            runModal(inner);
        };
        runModal(outer);
    };
    play("click id:1\n" + enabled("Outer") + disabled("Main") + "click top:Outer>id:2\n" + enabled("Inner") +
         disabled("Outer") + disabled("Main") + "click top:Inner>id:4\n" + enabled("Outer") + disabled("Main") +
         "expect none state top:Inner\nclick top:Outer>id:3\nclick top:Inner>id:4\n" + enabled("Main") +
         "expect none state top:Outer");
}

TEST(Loops, AFailedCommandDoesNotEndTheDialog)
{
    Dialog main("Main");
    Button open({10, 10, 60, 30}, &main, 1);
    main.command = [&](qvEvent&) {
        Dialog dialog("Failing");
        Button fail({10, 10, 60, 30}, &dialog, 2), close({10, 40, 60, 60}, &dialog, 3);
        dialog.command = [](qvEvent& event) {
            event.controlId == 2 ? throw std::runtime_error("no memory ") : endModal();
        };
        runModal(dialog);
    };
    {
        Host host;
        play("click id:1\nclick id:2\nclick id:2\nclick id:3\nexpect \"visible enabled*\" state top:Main");
        EXPECT_EQ(host.errors, "no memory no memory ");
    }
    EXPECT_THROW(plat::playScript("click id:1\nclick id:2"), std::runtime_error);
    play("expect \"visible enabled*\" state top:Main");
    main.command = nullptr;
    play("click id:1");
    EXPECT_EQ(main.heard.substr(main.heard.size() - 4), "1:0 ") << "loops and windows are as before";
}

TEST(Loops, AHeldButtonKeepsControlsGoing)
{
    Dialog main("Main");
    Button held({10, 10, 60, 30}, &main, 1), repeating({10, 40, 60, 60}, &main, 2);
    repeating.autoRepeat = true;
    main.command = [&](qvEvent&) { endModal(); };
    const auto hold = [&](Button& button, const std::string& more) {
        held.moves = held.idles = repeating.moves = 0;
        play([&] { runModal(main); }, "press id:" + std::to_string(button.childId()) + "\n" + more + "release");
    };
    held.focus();
    hold(held, "wait 1000\n");
    EXPECT_GE(held.idles, 25);
    EXPECT_LE(held.moves, 3) << "asks for no repeated moves";
    hold(repeating, "wait 1000\n");
    EXPECT_GE(repeating.moves, 8);
    EXPECT_LE(repeating.moves, 13);
}

TEST(Loops, OnlyTheNewestPlaceOfThePointerCounts)
{
    Dialog main("Main");
    Button button({10, 10, 60, 30}, &main, 1);
    main.command = [&](qvEvent& event) {
        if (event.controlId == 5)
            return endModal();
        for (int x = 0; x < 9; x++)
            PostMessage(button.handle(), WM_MOUSEMOVE, 0, x);
        PostMessage(main.handle(), frameworkCommand, 5, 0);
    };
    PostMessage(main.handle(), frameworkCommand, 4, 0);
    runModal(main);
    EXPECT_EQ(button.moves, 1);
    EXPECT_EQ(main.heard, "4:0 5:0 ");
}

TEST(Loops, KeepTheTimeOfTimers)
{
    static int ticks;
    Dialog main("Main");
    runModal(main); // neither script nor timer: nothing can ever end it
    main.command = [](qvEvent&) { endModal(); };
    Button button({10, 10, 60, 30}, &main, 1);
    for (const int interval : {33, 10}) {
        ticks = 0;
        SetTimer(main.handle(), 1, UINT(interval), [](HWND, UINT, UINT_PTR, DWORD) { ticks++; });
        play([&] { runModal(main); }, "wait 3000\nclick id:1");
        EXPECT_GE(ticks, 3000 / interval);
    }
}

TEST(Loops, PumpingKeepsTheQuitMessage)
{
    PostQuitMessage(3);
    pumpPendingMessages();
    MSG message;
    ASSERT_TRUE(PeekMessage(&message, nullptr, 0, 0, PM_REMOVE));
    EXPECT_EQ(message.message, WM_QUIT);
    EXPECT_EQ(message.wParam, 3u);
}

// ---- Values

TEST(Values, RectanglesAndColours)
{
    qvRect r(0, 0, 10, 10);
    r.setWidth(5, qvRect::Middle);
    EXPECT_EQ(r, qvRect(3, 0, 8, 10));
    r.setHeight(4, qvRect::Far);
    EXPECT_EQ(r, qvRect(3, 6, 8, 10));
    qvRect touching(8, 6, 20, 20);
    touching.intersect(r);
    EXPECT_EQ(touching, qvRect());
    EXPECT_TRUE(r.contains({8, 10}));
    const struct {
        qvPoint from, to;
        bool crosses;
    } lines[] = {{{5, 0}, {5, 20}, true},
                 {{0, 0}, {2, 20}, false},
                 {{0, 8}, {20, 8}, true},
                 {{0, 9}, {9, 0}, true},
                 {{0, 0}, {9, 4}, false}};
    for (const auto& line : lines)
        EXPECT_EQ(r.intersectsLine(line.from, line.to), line.crosses) << line.to.x() << " " << line.to.y();

    const struct {
        int hue, saturation, value;
        qvColor rgb;
    } colours[] = {{0, 0, 65535, {65535, 65535, 65535}},
                   {0, 65535, 65535, {65535, 0, 0}},
                   {65535, 65535, 65535, {65535, 0, 0}},
                   {21845, 65535, 40000, {0, 40000, 0}},
                   {10923, 32768, 65535, {65533, 65535, 32767}}};
    for (const auto& c : colours) {
        qvColor colour;
        colour.setHSV(c.hue, c.saturation, c.value);
        EXPECT_TRUE(colour == c.rgb) << c.hue << ": " << colour.red() << " " << colour.green() << " " << colour.blue();
    }
    EXPECT_EQ(paletteColor(16), 0xFFCCCCu);
    EXPECT_EQ(qvColor(0).highBytes(), RGB(230, 230, 230));
}
