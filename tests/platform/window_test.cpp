// Windows: who owns which pixels, who gets which input. Everything runs without display; x11_test.cpp repeats some of
// it on a display.
#include "platform/core.h"
#include "platform/own.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <random>

namespace
{

// A window that fills itself with its own colour and keeps what it hears.
struct Box {
    HWND handle = nullptr;
    COLORREF colour = 0;
    std::vector<UINT> heard{};
    std::function<void(Box&, UINT, WPARAM, LPARAM)> on = [](Box&, UINT, WPARAM, LPARAM) {};
};

LRESULT boxProcedure(HWND handle, UINT message, WPARAM first, LPARAM second)
{
    if (message == WM_CREATE)
        SetWindowLongPtr(handle, GWLP_USERDATA, LONG_PTR(reinterpret_cast<CREATESTRUCT*>(second)->lpCreateParams));
    Box* box = reinterpret_cast<Box*>(GetWindowLongPtr(handle, GWLP_USERDATA));
    if (!box)
        return DefWindowProc(handle, message, first, second);
    box->handle = handle;
    box->heard.push_back(message);
    if (message == WM_PAINT) {
        PAINTSTRUCT paint;
        BeginPaint(handle, &paint);
        RECT area;
        GetClientRect(handle, &area);
        HBRUSH brush = CreateSolidBrush(box->colour);
        FillRect(paint.hdc, &area, brush);
        DeleteObject(brush);
        EndPaint(handle, &paint);
    }
    box->on(*box, message, first, second);
    return DefWindowProc(handle, message, first, second);
}

HWND makeBox(Box& box, HWND parent, int x, int y, int w, int h, DWORD style = WS_VISIBLE | WS_CLIPCHILDREN, int id = 0)
{
    static const ATOM known = [] {
        WNDCLASSEX c{};
        c.style = CS_DBLCLKS;
        c.lpfnWndProc = boxProcedure;
        c.lpszClassName = "Box";
        c.hCursor = LoadCursor(nullptr, IDC_ARROW);
        return RegisterClassEx(&c);
    }();
    EXPECT_TRUE(known);
    return CreateWindowEx(0, "Box", "", style | (parent ? WS_CHILD : WS_POPUP), x, y, w, h, parent,
                          reinterpret_cast<HMENU>(intptr_t(id)), nullptr, &box);
}

void settle()
{
    MSG message;
    while (PeekMessage(&message, nullptr, 0, 0, PM_REMOVE)) {
        TranslateMessage(&message);
        DispatchMessage(&message);
    }
}

// The colour that somebody would paint who starts with the lowest window.
COLORREF colourAt(const plat::Window& w, int x, int y)
{
    for (const plat::Window* child : w.children)
        if (child->style & WS_VISIBLE && plat::contains(child->frame, x, y))
            return colourAt(*child, x - child->frame.left, y - child->frame.top);
    return reinterpret_cast<Box*>(w.userData)->colour;
}

std::string wrongPixel(HWND top)
{
    const plat::Window& w = *plat::windowOf(top);
    for (int y = 0; y < w.height(); y++)
        for (int x = 0; x < w.width(); x++)
            if (w.image->pixel(x, y) != plat::toPixel(colourAt(w, x, y)))
                return std::to_string(x) + ", " + std::to_string(y);
    return "none";
}

}

TEST(Painting, RandomChangesLeaveNoTrace)
{
    std::mt19937 random(7);
    auto upTo = [&](int n) { return int(random() % n); };
    for (int round = 0; round < 40; round++) {
        Box top;
        HWND root = makeBox(top, nullptr, 50, 50, 120, 100);
        std::vector<std::unique_ptr<Box>> boxes;
        auto any = [&] { return boxes.empty() || !upTo(4) ? root : boxes[upTo(int(boxes.size()))]->handle; };
        for (int step = 0; step < 60; step++) {
            HWND one = any(), other = any();
            const int x = upTo(100) - 20, y = upTo(90) - 20, w = upTo(70), h = upTo(60);
            switch (one == root ? 0 : upTo(9)) {
            case 0:
            case 1:
                boxes.push_back(std::make_unique<Box>());
                boxes.back()->colour = random() & 0xFFFFFF;
                makeBox(*boxes.back(), one, x, y, w, h, upTo(4) ? WS_VISIBLE | WS_CLIPCHILDREN : WS_VISIBLE);
                break;
            case 2:
                MoveWindow(one, x, y, w, h, TRUE);
                break;
            case 3:
                ShowWindow(one, upTo(2) ? SW_SHOW : SW_HIDE);
                break;
            case 4:
                SetWindowPos(one, upTo(2) ? other : HWND_TOP, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE);
                break;
            case 5:
                SetParent(one, other);
                break;
            case 6:
                InvalidateRect(one, nullptr, FALSE);
                break;
            case 7:
                DestroyWindow(one);
                std::erase_if(boxes, [](auto& box) { return !IsWindow(box->handle); });
                break;
            case 8: {
                RECT part = {x, y, x + w, y + h};
                InvalidateRect(other, &part, TRUE);
            }
            }
            if (!upTo(3))
                settle();
        }
        settle();
        ASSERT_EQ(wrongPixel(root), "none") << "round " << round;
        DestroyWindow(root);
    }
}

TEST(Painting, TheFirstChildLiesOnTop)
{
    Box top{.colour = RGB(1, 1, 1)}, control{.colour = RGB(2, 2, 2)}, frame{.colour = RGB(3, 3, 3)};
    HWND root = makeBox(top, nullptr, 0, 0, 60, 40);
    makeBox(control, root, 10, 10, 10, 10);
    makeBox(frame, root, 5, 5, 30, 30); // panels list the box around their controls last
    EXPECT_TRUE(plat::playScript("expect \"pixel 2 2 2\" pixel active 12 12\n"
                                 "expect \"pixel 3 3 3\" pixel active 25 25\n"))
        << plat::scriptError();
    ShowWindow(frame.handle, SW_HIDE);
    EXPECT_TRUE(plat::playScript("expect \"pixel 1 1 1\" pixel active 25 25\n")) << plat::scriptError();
    DestroyWindow(root);
}

// Controls hold the mouse while it only hovers over them. They let it go when a move tells that it is outside.
static void lightWhileHovered(Box& box, UINT message, WPARAM, LPARAM at)
{
    if (message != WM_MOUSEMOVE)
        return;
    const bool inside = int16_t(LOWORD(at)) >= 0 && int16_t(HIWORD(at)) >= 0 && LOWORD(at) < 20 && HIWORD(at) < 20;
    if (inside != (GetCapture() == box.handle))
        inside ? (void)SetCapture(box.handle) : (void)ReleaseCapture();
    box.colour = inside ? RGB(255, 255, 0) : RGB(0, 0, 0);
    InvalidateRect(box.handle, nullptr, FALSE);
}

TEST(Input, LeavingAWindowUnlightsTheHoveredControl)
{
    Box top, a, b;
    a.on = b.on = lightWhileHovered;
    HWND root = makeBox(top, nullptr, 100, 100, 100, 60);
    makeBox(a, root, 10, 10, 20, 20, WS_VISIBLE, 1);
    makeBox(b, root, 50, 10, 20, 20, WS_VISIBLE, 2);
    EXPECT_TRUE(plat::playScript(R"(
        move id:1
        expect "pixel 255 255 0" pixel id:1
        move id:2                          # straight from one to the other
        expect "pixel 0 0 0" pixel id:1
        expect "pixel 255 255 0" pixel id:2
        move screen 5 5                    # out of the window
        expect "pixel 0 0 0" pixel id:2
        move id:1
    )")) << plat::scriptError();
    EnableWindow(root, FALSE); // a dialog opens
    EXPECT_EQ(a.colour, RGB(0, 0, 0));
    DestroyWindow(root);
}

// The button still captures the mouse when its release opens a dialog.
TEST(Input, ADialogOpenedByAReleaseGetsTheNextClick)
{
    Box top, button, dialog, ok;
    int pressed = 0;
    ok.on = [&](Box&, UINT message, WPARAM, LPARAM) { pressed += message == WM_LBUTTONDOWN; };
    button.on = [&](Box& self, UINT message, WPARAM, LPARAM) {
        if (message == WM_LBUTTONDOWN)
            SetCapture(self.handle);
        if (message != WM_LBUTTONUP)
            return;
        HWND opened = makeBox(dialog, nullptr, 300, 300, 50, 50);
        SetWindowText(opened, "Dialog");
        makeBox(ok, opened, 0, 0, 20, 20, WS_VISIBLE, 7);
        EnableWindow(top.handle, FALSE);
        for (MSG message; !pressed && GetMessage(&message, nullptr, 0, 0);)
            DispatchMessage(&message);
        EnableWindow(top.handle, TRUE);
        DestroyWindow(opened);
        ReleaseCapture();
    };
    HWND root = makeBox(top, nullptr, 100, 100, 100, 60);
    makeBox(button, root, 10, 10, 20, 20, WS_VISIBLE, 1);
    EXPECT_TRUE(plat::playScript("click id:1\n"
                                 "expect \"visible enabled focus\" state top:Dialog\n"
                                 "click id:7\n"
                                 "expect none state top:Dialog\n"))
        << plat::scriptError();
    EXPECT_EQ(pressed, 1);
    EXPECT_EQ(GetForegroundWindow(), root);
    DestroyWindow(root);
}

TEST(Input, KeysAndTheirCharacters)
{
    Box top;
    std::string heard;
    top.on = [&](Box&, UINT message, WPARAM first, LPARAM second) {
        const char* name = message == WM_KEYDOWN ? "d" : message == WM_SYSKEYDOWN ? "D" : message == WM_CHAR ? "c" : "";
        if (*name)
            heard += name + std::to_string(first) + (second >> 24 & 1 ? "! " : " ");
    };
    HWND root = makeBox(top, nullptr, 0, 0, 60, 40);
    const std::pair<const char*, const char*> cases[] = {
        {"key a", "d65 c97 "},
        {"key shift+a", "d16 d65 c65 "},
        {"key ctrl+z", "d17 d90 c26 "},
        {"key ctrl+m", "d17 d77 c109 "}, // no Enter
        {"key ctrl+3", "d17 d51 "},      // no Escape
        {"key Delete", "d46 "},
        {"key shift+Tab", "d16 d9 c9 "},
        {"key KeypadEnter", "d13! c13! "},
        {"key ctrl+Enter", "d17 d13 c10 "},
        {"key alt+x", "D18 D88 "},
        {"key F10", "D121 "},
        {"type \xE2\x82\xAC\xCE\xA9", "d231 c128 d231 c937 "}, // a byte where there is one, else UTF-16
    };
    for (auto& [command, expected] : cases) {
        heard.clear();
        EXPECT_TRUE(plat::playScript(command)) << plat::scriptError();
        EXPECT_EQ(heard, expected) << command;
    }
    DestroyWindow(root);
}

TEST(Input, PaintingWaitsForMessagesAndTimersForPainting)
{
    Box top;
    HWND root = makeBox(top, nullptr, 0, 0, 60, 40);
    settle();
    SetTimer(root, 5, 50, nullptr);
    plat::playScript("wait 49");
    Sleep(1);
    InvalidateRect(root, nullptr, FALSE);
    PostMessage(root, 0x8064, 0, 0);
    PostMessage(root, WM_LBUTTONDOWN, 0, 0);
    MSG message;
    while (PeekMessage(&message, nullptr, WM_MOUSEMOVE, WM_MBUTTONDBLCLK, PM_REMOVE))
        ; // so loops drop clicks that came too early
    top.heard.clear();
    settle();
    EXPECT_EQ(top.heard, (std::vector<UINT>{0x8064, WM_PAINT, WM_TIMER}));
    DestroyWindow(root);
}

TEST(Input, DoubleClicksReplaceTheSecondPress)
{
    Box top;
    HWND root = makeBox(top, nullptr, 0, 0, 60, 40);
    auto presses = [&](const char* script) {
        top.heard.clear();
        EXPECT_TRUE(plat::playScript(script)) << plat::scriptError();
        return std::pair(std::count(top.heard.begin(), top.heard.end(), WM_LBUTTONDOWN),
                         std::count(top.heard.begin(), top.heard.end(), WM_LBUTTONDBLCLK));
    };
    EXPECT_EQ(presses("double active"), std::pair(1L, 1L));
    EXPECT_EQ(presses("click active\nclick active"), std::pair(2L, 0L));
    DestroyWindow(root);
}

TEST(Windows, LossOfInputAndTheNextWindow)
{
    Box first, second, inner, field;
    HWND a = makeBox(first, nullptr, 0, 0, 50, 50), b = makeBox(second, nullptr, 60, 0, 50, 50);
    makeBox(inner, b, 0, 0, 40, 40);
    makeBox(field, inner.handle, 0, 0, 10, 10);
    EXPECT_EQ(GetFocus(), b);
    SetFocus(field.handle);
    SetCapture(field.handle);
    ShowWindow(inner.handle, SW_HIDE);
    EXPECT_EQ(GetFocus(), b);
    EXPECT_EQ(GetCapture(), nullptr);
    EXPECT_EQ(SetFocus(inner.handle), b); // hidden ones may have it, disabled ones not
    EnableWindow(b, FALSE);
    EXPECT_EQ(GetForegroundWindow(), a);
    EXPECT_EQ(GetFocus(), a);
    EXPECT_EQ(SetFocus(inner.handle), nullptr);
    DestroyWindow(a);
    EXPECT_EQ(GetForegroundWindow(), nullptr);
    EXPECT_FALSE(DestroyWindow(a));
    EXPECT_EQ(GetLastError(), ERROR_INVALID_WINDOW_HANDLE);
    DestroyWindow(b);
}

TEST(Windows, ACaptionCountsTwentyRowsAndNothingElse)
{
    Box box;
    RECT frame = {0, 0, 300, 200}, client;
    AdjustWindowRectEx(&frame, WS_CAPTION | WS_THICKFRAME, FALSE, 0);
    HWND window = makeBox(box, nullptr, 10, 10, frame.right - frame.left, frame.bottom - frame.top, WS_CAPTION);
    GetClientRect(window, &client);
    EXPECT_EQ(std::pair(client.right, client.bottom), std::pair(300, 200));
    POINT origin{};
    ClientToScreen(window, &origin);
    EXPECT_EQ(std::pair(origin.x, origin.y), std::pair(10, 30));
    box.heard.clear();
    MoveWindow(window, 10, 10, 300, 220, TRUE); // as it is
    EXPECT_TRUE(box.heard.empty());
    DestroyWindow(window);
    EXPECT_EQ(box.heard, (std::vector<UINT>{WM_DESTROY, WM_NCDESTROY}));
}

TEST(Scripts, FailuresNameTheLineAndTheReason)
{
    Box top, under, over;
    HWND root = makeBox(top, nullptr, 0, 0, 60, 40);
    makeBox(over, root, 0, 0, 30, 30, WS_VISIBLE, 1);
    makeBox(under, root, 10, 10, 30, 30, WS_VISIBLE, 2);
    const std::pair<const char*, const char*> cases[] = {
        {"click id:9", "no window \"id:9\""},
        {"click id:2 5 5", "another window covers this place"},
        {"expect \"ticks 1*3\" ticks", "expected \"ticks 1*3\", found"},
        {"answer ok", "nothing has asked for the answer \"ok\""},
        {"log \"open", "a quote is open"},
        {"jump", "no command \"jump\""},
    };
    for (auto& [command, reason] : cases) {
        EXPECT_FALSE(plat::playScript((std::string("\n") + command).c_str()));
        EXPECT_NE(std::string(plat::scriptError()).find(std::string("script:2: ") + command + "\n  " + reason),
                  std::string::npos)
            << plat::scriptError();
    }
    DestroyWindow(root);
}
