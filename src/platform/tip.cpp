// Tool tips, class "tooltips_class32": a short text that appears when the pointer rests on a part of a window.
#include "platform/context.h"
#include "platform/core.h"
#include "platform/own.h"

#include <algorithm>
#include <sstream>

using namespace plat;

namespace
{

constexpr UINT kShowTimer = 1, kShowMs = 500;
constexpr int kPadding = 4, kBelowPointer = 20;

struct Tip : WindowData {
    HWND tool = nullptr;
    RECT area{}; // of the tool's client area
    std::string text;
    int widest = 400;
};

Tip* tipOf(HWND handle)
{
    Window* window = windowOf(handle);
    return window ? static_cast<Tip*>(window->data.get()) : nullptr;
}

HWND current; // the tip whose tool the pointer is on
bool pressed; // it stays away until the pointer has left the tool

void show(HWND handle, UINT, UINT_PTR id, DWORD)
{
    KillTimer(handle, id);
    const Tip* tip = tipOf(handle);
    if (!tip || handle != current || !IsWindowVisible(tip->tool))
        return;
    ClientContext screen(nullptr);
    int width = 0;
    std::istringstream text(tip->text);
    for (std::string line; std::getline(text, line);)
        width = std::max<int>(width, LOWORD(GetTabbedTextExtent(screen, line.data(), int(line.size()), 0, nullptr)));
    width = std::min(width, tip->widest);
    RECT lines{0, 0, width, 10000};
    int height = DrawText(screen, tip->text.data(), int(tip->text.size()), &lines, DT_WORDBREAK) + 2 * kPadding;
    width += 2 * kPadding;
    POINT at;
    GetCursorPos(&at);
    RECT room = monitorAt(at);
    int x = std::max<int>(std::min<int>(at.x, room.right - width), room.left), y = at.y + kBelowPointer;
    if (y + height > room.bottom)
        y = at.y - height - kPadding;
    SetWindowPos(handle, HWND_TOPMOST, x, y, width, height, SWP_NOACTIVATE | SWP_SHOWWINDOW);
}

void watch(HWND window, UINT message, POINT screen)
{
    HWND found = nullptr;
    for (const Window* top : topLevelWindows()) {
        const Tip* tip = top->cls->procedure == tipProcedure ? static_cast<Tip*>(top->data.get()) : nullptr;
        POINT at = screen;
        if (tip && window && tip->tool == window && ScreenToClient(window, &at) && contains(tip->area, at))
            found = top->handle;
    }
    if (found != current) {
        ShowWindow(current, SW_HIDE);
        current = found;
        pressed = false;
    }
    if (message != WM_MOUSEMOVE) {
        ShowWindow(current, SW_HIDE);
        pressed = true;
    }
    if (current && !pressed && !IsWindowVisible(current))
        SetTimer(current, kShowTimer, kShowMs, show);
}

void paint(HWND handle, const Tip& tip)
{
    PaintContext context(handle);
    RECT area;
    GetClientRect(handle, &area);
    FillRect(context, &area, greyBrush(0xEE));
    FrameRect(context, &area, greyBrush(0x55));
    RECT text{kPadding, kPadding, area.right - kPadding, area.bottom - kPadding};
    SetBkMode(context, TRANSPARENT);
    DrawText(context, tip.text.data(), int(tip.text.size()), &text, DT_WORDBREAK);
}

}

LRESULT plat::tipProcedure(HWND handle, UINT message, WPARAM first, LPARAM second)
{
    if (message == WM_CREATE) {
        windowOf(handle)->data = std::make_unique<Tip>();
        setMouseWatcher(watch);
        return 0;
    }
    Tip* tip = tipOf(handle);
    if (!tip)
        return DefWindowProc(handle, message, first, second);
    switch (message) {
    case TTM_ADDTOOL: {
        const TOOLINFO& tool = *reinterpret_cast<const TOOLINFO*>(second);
        tip->tool = tool.hwnd;
        tip->area = tool.rect;
        tip->text = tool.lpszText ? tool.lpszText : "";
        return TRUE;
    }
    case TTM_SETMAXTIPWIDTH:
        return std::exchange(tip->widest, int(second));
    case WM_PAINT:
        paint(handle, *tip);
        return 0;
    }
    return DefWindowProc(handle, message, first, second);
}
