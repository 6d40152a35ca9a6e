// From messages to handlers.
#include "ui/event.h"

#include "ui/edit_field.h"
#include "ui/frame_host.h"

#include <cstring>

static qvEvent::Type typeOf(UINT message)
{
    switch (message) {
    case WM_LBUTTONUP:
        return qvEvent::MouseUp;
    case WM_LBUTTONDOWN:
        return qvEvent::MouseDown;
    case WM_MOUSEMOVE:
        return qvEvent::MouseMove;
    case WM_LBUTTONDBLCLK:
        return qvEvent::DoubleClick;
    case frameworkCommand:
        return qvEvent::Command;
    case WM_PAINT:
        return qvEvent::Paint;
    case WM_ERASEBKGND:
        return qvEvent::EraseBackground;
    case WM_SIZE:
        return qvEvent::Size;
    case WM_KEYDOWN:
    case WM_SYSKEYDOWN:
    case WM_CHAR:
        return qvEvent::KeyDown;
    case WM_KEYUP:
    case WM_SYSKEYUP:
        return qvEvent::KeyUp;
    case WM_KILLFOCUS:
        return qvEvent::FocusLost;
    }
    return qvEvent::Other;
}

// The key code of a key-down event, 0 when the message makes none. What types a character comes as WM_CHAR, too.
static int keyDownCode(UINT message, int key, bool control)
{
    if (message == WM_CHAR) {
        if (key == VK_TAB && !control) // has already come as a key
            return 0;
        // These combinations with Ctrl arrive as their letter; the others stay control characters.
        return key < 27 && key && strchr("acdefgilnoptvxyz", 96 + key) ? 96 + key : key;
    }
    if (key == VK_TAB || (key >= VK_PRIOR && key <= VK_DOWN) || key == VK_DELETE ||
        (key >= '0' && key <= '9' && control))
        return 1000 + key;
    return message == WM_SYSKEYDOWN && key == VK_BACK ? VK_BACK : 0;
}

qvEvent::qvEvent(qvWindow* window, UINT message, WPARAM first, LPARAM second)
    : window(window), type(typeOf(message)),
      point(int16_t(LOWORD(uintptr_t(second))), int16_t(HIWORD(uintptr_t(second)))), message(message), first(first),
      second(second)
{
    if (!message || message == frameworkCommand || (message >= WM_KEYDOWN && message <= WM_MBUTTONDBLCLK)) {
        control = GetKeyState(VK_CONTROL) < 0;
        shift = GetKeyState(VK_SHIFT) < 0;
        alt = GetKeyState(VK_MENU) < 0;
    }
    if (window)
        controlId = window->childId();
    if (type == Command) {
        controlId = LOWORD(first);
        value = second;
    } else if (type == KeyUp)
        keyCode = int(first);
    else if (type == KeyDown && !(keyCode = keyDownCode(message, int(first), control)))
        type = None;
}

// Answers whether the system's own processing follows.
static bool dispatch(qvEvent& event)
{
    qvWindow& window = *event.window;
    switch (event.type) {
    case qvEvent::MouseUp:
        return window.onMouseUp(event);
    case qvEvent::MouseDown:
        return window.onMouseDown(event);
    case qvEvent::MouseMove:
        return window.onMouseMove(event);
    case qvEvent::DoubleClick:
        return window.onDoubleClick(event);
    case qvEvent::Command:
        return window.onCommand(event);
    case qvEvent::Paint:
        if (!window.isHidden())
            window.onPaint();
        return true;
    case qvEvent::EraseBackground: // paints cover all
        return false;
    case qvEvent::Size:
        window.onSize();
        return true;
    case qvEvent::KeyDown:
        return window.onKeyDown(event);
    case qvEvent::KeyUp:
        return window.onKeyUp(event);
    case qvEvent::FocusLost:
        window.onFocusLost();
        return false;
    case qvEvent::Other:
        return window.onOtherMessage(event);
    }
    return true;
}

void runHandler(const std::function<void()>& handler, bool report)
{
    try {
        handler();
    } catch (...) {
        if (!frameHost())
            throw;
        if (report)
            frameHost()->reportError(std::current_exception());
    }
}

LRESULT windowProcedure(HWND handle, UINT message, WPARAM first, LPARAM second)
{
    if (message == WM_DESTROY || message == WM_NCDESTROY)
        RemoveProp(handle, windowProperty);
    if (qvWindow* window = qvWindow::of(handle)) {
        if (message == WM_LBUTTONUP) { // the top-level window learns of every click in it
            const HWND top = window->topLevel()->handle();
            POINT p{int16_t(LOWORD(uintptr_t(second))), int16_t(HIWORD(uintptr_t(second)))};
            MapWindowPoints(handle, top, &p, 1);
            PostMessage(top, WM_LBUTTONDOWN, first, LPARAM(uint16_t(p.x) | uint32_t(uint16_t(p.y)) << 16));
        }
        qvEvent event(window, message, first, second);
        if ((event.type == qvEvent::MouseDown || event.type == qvEvent::DoubleClick) &&
            dynamic_cast<qvControl*>(window)) {
            // What was typed counts first: the press may act on it, or on another object.
            const WindowWatch watch(*window);
            if (!endTyping() || !watch)
                return 0;
        }
        const bool drawing = event.type == qvEvent::Paint || event.type == qvEvent::Size;
        bool standard = drawing;
        runHandler([&] { standard = dispatch(event); }, !drawing);
        if (!standard)
            return event.result;
    }
    return DefWindowProc(handle, message, first, second);
}
