#include "ui/loops.h"

#include "platform/own.h"

#include <algorithm>
#include <utility>

static Array<HWND> modalWindowStack; // innermost last
static bool loopEnds;                // the innermost modal loop; each has its own

// ---- Keys

static bool isHeld(int key)
{
    return GetAsyncKeyState(key) < 0;
}

bool isMouseButtonDown()
{
    return isHeld(VK_LBUTTON) || isHeld(VK_RBUTTON);
}

bool isShiftDown()
{
    return isHeld(VK_SHIFT);
}

bool isAltDown()
{
    return isHeld(VK_MENU);
}

bool isControlDown()
{
    return isHeld(VK_CONTROL);
}

bool isSpaceDown()
{
    return isHeld(VK_SPACE);
}

bool isEscapeDown()
{
    return isHeld(VK_ESCAPE);
}

bool isCapsLockDown()
{
    return isHeld(VK_CAPITAL);
}

// ---- Idle time

void idleAll(qvWindow& window)
{
    const WindowWatch watch(window);
    window.forEachChild(idleAll);
    if (watch)
        window.onIdle();
}

// The focused window's turn; also that of a window that holds the mouse while a button is down, such as a scroll bar
// that is to go on scrolling.
static void idle()
{
    const HWND focused = GetFocus();
    if (qvWindow* window = qvWindow::of(focused))
        runHandler([&] { idleAll(*window); });
    const HWND holding = GetCapture();
    if (holding && holding != focused && !IsChild(focused, holding) && isMouseButtonDown())
        if (qvWindow* window = qvWindow::of(holding))
            runHandler([&] { idleAll(*window); });
}

static void repeatMouseMove()
{
    static DWORD lastTime = 0;
    qvWindow* window = qvWindow::of(GetCapture());
    if (!window || !window->autoRepeat)
        window = qvWindow::of(GetFocus());
    if (!window || !window->autoRepeat || GetTickCount() - lastTime <= 100 || !isMouseButtonDown())
        return;
    lastTime = GetTickCount();
    POINT p;
    GetCursorPos(&p);
    ScreenToClient(window->handle(), &p);
    PostMessage(window->handle(), WM_MOUSEMOVE, 0, LPARAM(uint16_t(p.x) | uint32_t(uint16_t(p.y)) << 16));
}

// ---- Loops

// Only the newest place of the pointer counts: else a slow view falls behind it.
static bool isOutdatedMove(const MSG& message)
{
    MSG next;
    return message.message == WM_MOUSEMOVE && PeekMessage(&next, nullptr, 0, 0, PM_NOREMOVE) &&
           next.message == WM_MOUSEMOVE && next.hwnd == message.hwnd;
}

// Until a quit message or `ends`, or until nothing can ever come.
static void runLoop(const bool& ends)
{
    const uint64_t longestRest = 30; // idle time comes that often; input ends a rest
    while (!ends) {
        MSG message;
        const bool waiting = PeekMessage(&message, nullptr, 0, 0, PM_REMOVE);
        if (waiting && message.message == WM_QUIT)
            return;
        if (waiting && !isOutdatedMove(message)) {
            TranslateMessage(&message);
            DispatchMessage(&message);
        }
        repeatMouseMove();
        idle();
        if (waiting)
            continue;
        const uint64_t timer = plat::untilNextTimer();
        if (timer == UINT64_MAX && !plat::interactive())
            return;
        Sleep(DWORD(std::min(timer, longestRest)));
    }
}

// All top-level windows are disabled but the innermost modal one.
static void enableWindows()
{
    const HWND modal = modalWindowStack.count() ? *modalWindowStack.fromEnd(0) : nullptr;
    EnumThreadWindows(
        GetCurrentThreadId(),
        [](HWND window, LPARAM modal) -> BOOL {
            EnableWindow(window, !modal || window == reinterpret_cast<HWND>(modal));
            return TRUE;
        },
        reinterpret_cast<LPARAM>(modal));
}

void runModal(qvWindow& window)
{
    struct Modal {
        explicit Modal(HWND window)
        {
            modalWindowStack.append(window);
            enableWindows();
        }
        ~Modal()
        {
            modalWindowStack.removeRange(modalWindowStack.count() - 1, 1);
            enableWindows();
            loopEnds = outerEnds;
        }
        const bool outerEnds = std::exchange(loopEnds, false);
    } modal(window.handle());

    dropWaitingClicks();
    runLoop(loopEnds);
}

void runMainLoop()
{
    runLoop(false);
}

void dropWaitingClicks()
{
    MSG message;
    while (PeekMessage(&message, nullptr, WM_MOUSEMOVE, WM_MBUTTONDBLCLK, PM_REMOVE)) {
    }
}

void endModal()
{
    if (modalWindowStack.count())
        loopEnds = true;
    else
        PostQuitMessage(0);
}

bool endModalOnClose(const qvEvent& event)
{
    if (event.message != WM_CLOSE)
        return true;
    endModal();
    return false;
}

void pumpPendingMessages(qvWindow* window)
{
    MSG message;
    while (PeekMessage(&message, nullptr, 0, 0, PM_REMOVE)) {
        switch (message.message) {
        case WM_QUIT:
            PostQuitMessage(int(message.wParam)); // for the loop outside
            return;
        case WM_COMMAND:
        case WM_CLOSE:
        case WM_DESTROY:
            return;
        }
        const bool mouse = message.message >= WM_MOUSEMOVE && message.message <= WM_MBUTTONDBLCLK;
        if (mouse && !(window && message.hwnd == window->handle()))
            return;
        TranslateMessage(&message);
        DispatchMessage(&message);
    }
}
