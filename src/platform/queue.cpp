// Input, messages and focus.
//
// Input waits in the queue as it came, with its place on the screen. Who gets it is decided when the program asks for
// the message: a dialog that opened meanwhile gets the click, a window that took the mouse gets the release. A new
// focus waits in the same queue, so what was typed before goes where it was typed, however slow the program is.
#include "platform/core.h"
#include "platform/encoding.h"
#include "platform/own.h"

#include <algorithm>
#include <bitset>
#include <chrono>
#include <cstdlib>
#include <cstring>
#include <deque>
#include <optional>
#include <thread>

using namespace plat;

namespace plat
{
static void makeActive(Window*); // follows the user; activate() is for the program's own choice
}

namespace
{

using Keys = std::bitset<256>; // keys and buttons that are held

struct Entry {
    enum Source { Posted, Pointer, Keyboard, Focus } source = Posted;
    MSG message{};       // of a new focus only its window; null: another program has it
    std::u16string text; // what a key types
    Keys keys;           // when it came; of what the program posts: those of the message that it was handling
};

struct Press {
    HWND window = nullptr;
    UINT message = 0;
    DWORD time = 0;
    POINT at{};
};

std::deque<Entry>& waiting = *new std::deque<Entry>;
std::optional<int> quitCode;

HWND focus, active, lastActive, capture, keyTarget;
POINT pointer;
Keys held;            // as the input told
Keys heldForMessage;  // when the message came that was handed out last
std::u16string typed; // by the key message handed out last
Press lastPress;
void (*mouseWatcher)(HWND, UINT, POINT);

bool displayLost = false;
bool (*isRunOver)();

bool asked = false; // the program asked for a message since it last slept
int escapeIn = 0;   // queries of the Escape key until it is found held
bool escapeHeld = false;

bool isAlive(HWND handle)
{
    return IsWindow(handle);
}

LPARAM packed(int x, int y)
{
    return LPARAM(uint32_t(uint16_t(y)) << 16 | uint16_t(x));
}

bool isFocus(const Entry& entry)
{
    return entry.source == Entry::Focus;
}

bool hasButton(const Keys& keys)
{
    return keys[VK_LBUTTON] || keys[VK_RBUTTON] || keys[VK_MBUTTON];
}

// ---- What an outlet or the script reports

class Input : public OutletListener
{
public:
    void modifiersHeld(bool shift, bool control, bool alt) override
    {
        held[VK_SHIFT] = shift;
        held[VK_CONTROL] = control;
        held[VK_MENU] = alt;
    }
    void pointerMoved(int x, int y) override
    {
        pointer = {x, y};
        if (!waiting.empty() && waiting.back().source == Entry::Pointer &&
            waiting.back().message.message == WM_MOUSEMOVE)
            waiting.pop_back(); // a slow program would fall behind the pointer
        addMouse(WM_MOUSEMOVE);
    }
    void pointerLeft(int x, int y) override
    {
        pointer = {x, y};
        if (mouseWatcher)
            mouseWatcher(nullptr, WM_MOUSEMOVE, pointer);
        // Controls hold the mouse while it hovers over them; without this they would stay lit.
        if (isAlive(capture) && !hasButton(held))
            PostMessage(capture, WM_MOUSEMOVE, 0, packed(-1, -1));
    }
    void buttonChanged(int key, bool down, int x, int y, uint32_t time) override
    {
        pointer = {x, y};
        held[key & 255] = down;
        UINT pressed = key == VK_LBUTTON ? WM_LBUTTONDOWN : key == VK_RBUTTON ? WM_RBUTTONDOWN : WM_MBUTTONDOWN;
        addMouse(down ? pressed : pressed + 1);
        waiting.back().message.time = time;
    }
    void wheelTurned(int steps, int x, int y) override
    {
        pointer = {x, y};
        addMouse(WM_MOUSEWHEEL);
        waiting.back().message.wParam |= WPARAM(uint16_t(steps * 120)) << 16;
    }
    void keyChanged(const KeyChange& change) override
    {
        const int key = change.key;
        const bool system = (held[VK_MENU] || key == VK_MENU) && !held[VK_CONTROL];
        held[key & 255] = change.down;
        Entry entry;
        entry.source = Entry::Keyboard;
        entry.message.message =
            (change.down ? WM_KEYDOWN : WM_KEYUP) + (system || key == VK_F10 ? WM_SYSKEYDOWN - WM_KEYDOWN : 0);
        entry.message.wParam = WPARAM(key);
        entry.message.lParam =
            1 | LPARAM(change.keypad && key == VK_RETURN) << 24 | LPARAM(change.repeats || !change.down) << 30;
        if (entry.message.message == WM_KEYDOWN)
            entry.text = charactersOf(key, change.text);
        // A slow program would go on for long after the key was let go.
        const bool behind = change.repeats && std::any_of(waiting.begin(), waiting.end(), [&](const Entry& before) {
                                return before.source == Entry::Keyboard && before.text == entry.text &&
                                       before.message.message == entry.message.message &&
                                       before.message.wParam == entry.message.wParam;
                            });
        if (!behind)
            add(std::move(entry));
    }
    void closeRequested(OutletWindow id) override
    {
        HWND handle = HWND(id);
        if (IsWindowEnabled(handle))
            PostMessage(handle, WM_CLOSE, 0, 0);
    }
    void placed(OutletWindow id, const Area& client) override
    {
        if (Window* w = windowOf(HWND(id)))
            placedByUser(*w, {client.left, client.top, client.right, client.bottom});
    }
    void focusChanged(OutletWindow id) override
    {
        // Keys that were let go in another program would stay held for ever.
        held.reset();
        for (int key : {VK_SHIFT, VK_CONTROL, VK_MENU, VK_LBUTTON, VK_RBUTTON, VK_MBUTTON}) {
            bool down = false;
            outlet().keyDown(key, down);
            held[key] = down;
        }
        Entry entry;
        entry.source = Entry::Focus;
        entry.message.hwnd = HWND(id);
        add(std::move(entry));
    }
    void exposed(OutletWindow id, const Area& area) override
    {
        if (Window* w = windowOf(HWND(id)))
            w->image->change(common({area.left, area.top, area.right, area.bottom}, w->image->area()));
    }

private:
    static void add(Entry entry)
    {
        entry.message.time = GetTickCount();
        entry.message.pt = pointer;
        entry.keys = held;
        waiting.push_back(std::move(entry));
    }
    static void addMouse(UINT message)
    {
        Entry entry;
        entry.source = Entry::Pointer;
        entry.message.message = message;
        entry.message.wParam = WPARAM(held[VK_LBUTTON] | held[VK_RBUTTON] << 1 | held[VK_SHIFT] << 2 |
                                      held[VK_CONTROL] << 3 | held[VK_MBUTTON] << 4);
        add(std::move(entry));
    }
    // Control characters come from the key, never from the display: there Ctrl+3 types Escape and Delete types 127.
    static std::u16string charactersOf(int key, const std::string& text)
    {
        const bool control = held[VK_CONTROL];
        switch (key) {
        case VK_BACK:
        case VK_TAB:
        case VK_ESCAPE:
            return {char16_t(key)};
        case VK_RETURN:
            return {control ? char16_t(10) : char16_t(13)};
        case 'M':
            if (control)
                return u"m"; // 13 would be Enter, and press OK
        }
        if (control && text == ",")
            return u","; // the one sign that is a shortcut
        if (control)
            return key >= 'A' && key <= 'Z' ? std::u16string{char16_t(key - 'A' + 1)} : std::u16string();
        std::u16string plain = utf16FromUtf8(text);
        std::erase_if(plain, [](char16_t c) { return c < 32 || c == 127; });
        return plain;
    }
};

// While a script runs, the display only shows.
class DisplayOnly : public Input
{
    void modifiersHeld(bool, bool, bool) override {}
    void pointerMoved(int, int) override {}
    void pointerLeft(int, int) override {}
    void buttonChanged(int, bool, int, int, uint32_t) override {}
    void wheelTurned(int, int, int) override {}
    void keyChanged(const KeyChange&) override {}
    void focusChanged(OutletWindow) override {}
};

void pollOutlet(int timeout)
{
    static DisplayOnly displayOnly;
    outlet().poll(scripted() ? displayOnly : input(), timeout);
}

// ---- From the queue to the program

bool isButton(UINT message)
{
    return message >= WM_LBUTTONDOWN && message <= WM_MBUTTONDBLCLK;
}

// Each button has three messages in a row.
enum ButtonPhase { Pressed, Released, DoubleClicked };
ButtonPhase phaseOf(UINT buttonMessage)
{
    return ButtonPhase((buttonMessage - WM_LBUTTONDOWN) % 3);
}

// Finds out who gets an input message as things stand now. False: nobody.
bool address(const Entry& entry, MSG& message)
{
    if (entry.source == Entry::Keyboard) {
        message.hwnd = keyTarget ? keyTarget : focus;
        return isAlive(message.hwnd);
    }
    if (entry.source == Entry::Posted)
        return true;
    Window* w = isAlive(capture) ? windowOf(capture) : windowAt(message.pt, true);
    if (!w)
        return false;
    POINT origin = w->clientOnScreen();
    const int x = message.pt.x - origin.x, y = message.pt.y - origin.y;
    const bool onCaption = w->handle != capture && !w->parent && y < 0;
    if (onCaption || !w->topLevel().enabled())
        return false;
    message.hwnd = w->handle;
    message.lParam = packed(x, y);
    if (isButton(message.message) && phaseOf(message.message) == Pressed && w->cls->style & CS_DBLCLKS &&
        lastPress.window == w->handle && lastPress.message == message.message && message.time - lastPress.time <= 500 &&
        abs(message.pt.x - lastPress.at.x) <= 4 && abs(message.pt.y - lastPress.at.y) <= 4)
        message.message += DoubleClicked;
    return true;
}

// What happens around a mouse message that the program is about to get. False when its window is gone after that.
bool prepareMouse(const MSG& message)
{
    if (mouseWatcher)
        mouseWatcher(message.hwnd, message.message, message.pt);
    if (message.message == WM_MOUSEMOVE) {
        if (!capture)
            SendMessage(message.hwnd, WM_SETCURSOR, reinterpret_cast<WPARAM>(message.hwnd), WM_MOUSEMOVE << 16 | 1);
        return isAlive(message.hwnd);
    }
    const ButtonPhase phase = phaseOf(message.message);
    if (!isButton(message.message) || phase == Released)
        return true;
    lastPress = phase == DoubleClicked ? Press() : Press{message.hwnd, message.message, message.time, message.pt};
    Window* top = capture ? nullptr : &windowOf(message.hwnd)->topLevel();
    if (top && top->cls->kind == WindowLook::Normal)
        makeActive(top);
    return isAlive(message.hwnd);
}

// The display has given the focus to one of our windows, or to another program: null.
void followFocus(HWND handle)
{
    Window* w = windowOf(handle);
    if (handle && !(w && w->enabled() && w->cls->kind == WindowLook::Normal))
        w = windowOf(lastActive);
    if ((handle && !(w && w->enabled() && w->visible())) || (w ? w->handle : nullptr) == active)
        return;
    makeActive(w);
    if (isAlive(keyTarget))
        SendMessage(keyTarget, WM_KILLFOCUS, 0, 0);
}

struct Filter {
    HWND window;
    UINT first, last;
    bool takes(UINT message) const { return !(first || last) || (message >= first && message <= last); }
    bool takes(const MSG& message) const
    {
        return takes(message.message) && (!window || message.hwnd == window || IsChild(window, message.hwnd));
    }
};

bool takeQueued(MSG& out, const Filter& filter, bool remove)
{
    bool inputBefore = false; // that the filter leaves waiting
    for (size_t i = 0; i < waiting.size();) {
        MSG message = waiting[i].message;
        if (waiting[i].source == Entry::Focus) {
            if (inputBefore) {
                i++;
                continue;
            }
            waiting.erase(waiting.begin() + i);
            followFocus(message.hwnd);
            i = 0; // the queue may look quite different now
            continue;
        }
        if (!address(waiting[i], message)) {
            heldForMessage = waiting[i].keys; // a button that was let go over a disabled window is up, too
            waiting.erase(waiting.begin() + i);
            continue;
        }
        if (!filter.takes(message)) {
            inputBefore |= waiting[i].source != Entry::Posted;
            i++;
            continue;
        }
        out = message;
        if (!remove)
            return true;
        Entry entry = std::move(waiting[i]);
        waiting.erase(waiting.begin() + i);
        heldForMessage = entry.keys;
        if (entry.source == Entry::Keyboard)
            typed = entry.text;
        if (entry.source != Entry::Pointer || prepareMouse(message))
            return true;
        i = 0;
        inputBefore = false;
    }
    return false;
}

bool take(MSG& out, const Filter& filter, bool remove)
{
    asked = true;
    showChanges();
    pollOutlet(0);
    const bool quits = mustQuit();
    if (takeQueued(out, filter, remove))
        return true;
    if (quits && waiting.empty() && filter.takes(WM_QUIT)) {
        out = {nullptr, WM_QUIT, WPARAM(*quitCode), 0, GetTickCount(), pointer};
        if (remove && !displayLost)
            quitCode.reset();
        return true;
    }
    if (Window* w = filter.takes(WM_PAINT) ? nextToPaint() : nullptr) {
        out = {w->handle, WM_PAINT, 0, 0, GetTickCount(), pointer};
        if (filter.takes(out))
            return true;
    }
    if (!takeTimer(
            out, [&](const MSG& message) { return filter.takes(message); }, remove))
        return false;
    out.pt = pointer;
    return true;
}

void changeFocus(HWND next)
{
    if (next == focus)
        return;
    HWND old = std::exchange(focus, next);
    if (isAlive(old))
        SendMessage(old, WM_KILLFOCUS, reinterpret_cast<WPARAM>(next), 0);
    if (next && focus == next && isAlive(next))
        SendMessage(next, WM_SETFOCUS, reinterpret_cast<WPARAM>(old), 0);
}

}

// ---- Inside the layer

namespace plat
{

Outlet& outlet()
{
    static Outlet* chosen = [] {
        const char *wanted = getenv("QV_OUTLET"), *display = getenv("DISPLAY");
        const bool x11 = wanted && *wanted ? !strcmp(wanted, "x11") : display && *display && !scripted();
        std::unique_ptr<Outlet> made = x11 ? openX11() : nullptr;
        return made ? made.release() : new Outlet;
    }();
    if (chosen->isLost()) {
        // The user can do nothing more. The program is told to quit, in all its loops, and can save what he has made.
        chosen = new Outlet; // the old one may still be at work further up
        displayLost = true;
        if (!scripted())
            PostQuitMessage(0);
    }
    return *chosen;
}

OutletListener& input()
{
    static Input listener;
    return listener;
}

void setKeyTarget(HWND menu)
{
    keyTarget = menu;
}

void setMouseWatcher(void (*watch)(HWND, UINT, POINT))
{
    mouseWatcher = watch;
}

static void makeActive(Window* w)
{
    const HWND next = w ? w->handle : nullptr, old = active;
    if (next == old)
        return;
    if (!next)
        changeFocus(nullptr);
    active = next;
    if (isAlive(old))
        SendMessage(old, WM_ACTIVATE, 0, reinterpret_cast<LPARAM>(next));
    if (!next || active != next || !isAlive(next))
        return;
    lastActive = next;
    if (!w->visible() && !w->owner) // a dialog that sets the focus before it is shown
        w->owner = old;
    raise(*w);
    if (std::none_of(waiting.begin(), waiting.end(), isFocus)) // else the user has gone on since
        outlet().takeFocus(OutletWindow(next));
    SendMessage(next, WM_ACTIVATE, 1, reinterpret_cast<LPARAM>(old));
    // Its default processing takes the focus. If it didn't run, at least the old window gets no more keys.
    if (active == next && isAlive(focus) && &windowOf(focus)->topLevel() != windowOf(next))
        changeFocus(nullptr);
}

void activate(Window* w)
{
    if (!w || w->handle == active)
        return makeActive(w);
    // The program's choice comes after all that the user did, unless he is in another program by now.
    const auto last = std::find_if(waiting.rbegin(), waiting.rend(), isFocus);
    if (last != waiting.rend() && last->message.hwnd)
        std::erase_if(waiting, isFocus);
    makeActive(w);
}

void takeInputFrom(Window& w)
{
    auto hasInside = [&](HWND handle) { return isAlive(handle) && windowOf(handle)->isInside(w); };
    const HWND handle = w.handle, parent = w.parent ? w.parent->handle : nullptr;
    if (hasInside(capture)) {
        const HWND holder = std::exchange(capture, nullptr);
        if (!w.enabled() && !hasButton(heldForMessage)) // a dialog opens, whose loop would drop what is posted
            SendMessage(holder, WM_MOUSEMOVE, 0, packed(-1, -1));
    }
    if (hasInside(focus) && parent && !SetFocus(parent))
        changeFocus(nullptr);
    if (active != handle)
        return;
    // The window itself may be gone by now; its successor is looked up among those that are left.
    for (Window* next : topLevelWindows())
        if (next->handle != handle && next->cls->kind == WindowLook::Normal && next->visible() && next->enabled()) {
            activate(next);
            return;
        }
    activate(nullptr);
}

void forgetMessages(HWND handle)
{
    waiting.erase(std::remove_if(waiting.begin(), waiting.end(), [&](Entry& e) { return e.message.hwnd == handle; }),
                  waiting.end());
    forgetTimers(handle);
    for (HWND* known : {&focus, &active, &lastActive, &capture, &keyTarget})
        if (*known == handle)
            *known = nullptr;
}

bool isQuiet()
{
    return waiting.empty() && !quitCode && untilNextTimer() && !nextToPaint();
}

bool waitForMore()
{
    escapeHeld = false;
    const uint64_t timer = untilNextTimer();
    if (scripted()) {
        const uint64_t script = scriptTurn();
        const uint64_t step = timer ? std::min(timer, script) : script;
        if (step != UINT64_MAX)
            advanceClock(step);
        return step != UINT64_MAX;
    }
    showChanges(); // also what the display has asked for since the last time
    if (outlet().hasDisplay())
        pollOutlet(int(std::min(timer, uint64_t(1000))));
    else if (timer != UINT64_MAX)
        std::this_thread::sleep_for(std::chrono::milliseconds(timer));
    return outlet().hasDisplay() || timer != UINT64_MAX;
}

void holdEscapeAt(int query)
{
    escapeIn = query;
}

void forgetLastPress()
{
    lastPress = {};
}

void quitWhen(bool (*isOver)())
{
    isRunOver = isOver;
    if (!displayLost)
        quitCode.reset(); // of the run before
}

bool mustQuit()
{
    if (isRunOver && isRunOver())
        PostQuitMessage(0);
    return quitCode.has_value();
}

}

// ---- Messages

BOOL PeekMessage(MSG* out, HWND window, UINT first, UINT last, UINT remove)
{
    return take(*out, {window, first, last}, remove == PM_REMOVE);
}

BOOL GetMessage(MSG* out, HWND window, UINT first, UINT last)
{
    while (!take(*out, {window, first, last}, true))
        if (!waitForMore()) {
            logLine("The program waits for a message, but there is no display, no script and no timer.");
            *out = {nullptr, WM_QUIT, 0, 0, GetTickCount(), pointer};
            break;
        }
    return out->message != WM_QUIT;
}

BOOL TranslateMessage(const MSG* message)
{
    if (message->message != WM_KEYDOWN || typed.empty())
        return FALSE;
    for (auto c = typed.rbegin(); c != typed.rend(); ++c) {
        const int byte = byteOf(*c);
        Entry entry;
        entry.message = *message;
        entry.message.message = WM_CHAR;
        entry.message.wParam = byte >= 0 ? WPARAM(byte) : WPARAM(*c);
        entry.keys = heldForMessage;
        waiting.push_front(std::move(entry));
    }
    typed.clear();
    return TRUE;
}

LRESULT DispatchMessage(const MSG* message)
{
    if (message->message == WM_TIMER && message->lParam) {
        auto procedure = reinterpret_cast<void (*)(HWND, UINT, UINT_PTR, DWORD)>(message->lParam);
        procedure(message->hwnd, WM_TIMER, message->wParam, GetTickCount());
        return 0;
    }
    return SendMessage(message->hwnd, message->message, message->wParam, message->lParam);
}

BOOL PostMessage(HWND handle, UINT message, WPARAM first, LPARAM second)
{
    if (handle && !windowOf(handle))
        return FALSE;
    Entry entry;
    entry.message = {handle, message, first, second, GetTickCount(), pointer};
    entry.keys = heldForMessage;
    waiting.push_back(std::move(entry));
    return TRUE;
}

LRESULT SendMessage(HWND handle, UINT message, WPARAM first, LPARAM second)
{
    const Window* w = windowOf(handle);
    return w ? w->procedure(handle, message, first, second) : 0;
}

LRESULT CallWindowProc(WNDPROC procedure, HWND handle, UINT message, WPARAM first, LPARAM second)
{
    return procedure && windowOf(handle) ? procedure(handle, message, first, second) : 0;
}

void PostQuitMessage(int code)
{
    quitCode = code;
}

// ---- Focus, activity, capture

HWND SetFocus(HWND handle)
{
    const HWND before = focus;
    if (!handle) {
        changeFocus(nullptr);
        return before;
    }
    Window* w = windowOf(handle);
    if (!w || !w->enabled())
        return nullptr;
    w->topLevel().lastFocus = handle; // so that no other control gets it first
    if (w->topLevel().cls->kind == WindowLook::Normal)
        activate(&w->topLevel());
    if (isAlive(handle))
        changeFocus(handle);
    return before;
}

HWND GetFocus()
{
    return focus;
}

HWND GetForegroundWindow()
{
    return active;
}

HWND SetCapture(HWND handle)
{
    return std::exchange(capture, isAlive(handle) ? handle : nullptr);
}

BOOL ReleaseCapture()
{
    capture = nullptr;
    return TRUE;
}

HWND GetCapture()
{
    return capture;
}

// ---- Keys, pointer, waiting

SHORT GetKeyState(int key)
{
    return heldForMessage[key & 255] ? SHORT(0x8000) : 0;
}

SHORT GetAsyncKeyState(int key)
{
    if (key == VK_ESCAPE && escapeIn && !--escapeIn)
        escapeHeld = true;
    bool down = held[key & 255];
    if (!scripted())
        outlet().keyDown(key, down);
    if (key == VK_ESCAPE) // a short press that nobody has handled yet counts, too
        down |= std::any_of(waiting.begin(), waiting.end(), [](const Entry& entry) {
            return entry.message.message == WM_KEYDOWN && entry.message.wParam == VK_ESCAPE;
        });
    return down || (key == VK_ESCAPE && escapeHeld) ? SHORT(0x8000) : 0;
}

BOOL GetCursorPos(POINT* out)
{
    *out = pointer;
    int x = 0, y = 0;
    if (!scripted() && outlet().pointer(x, y))
        *out = {x, y};
    return TRUE;
}

void Sleep(DWORD ms)
{
    const bool polls = !std::exchange(asked, false); // such a loop looks at live input only
    escapeHeld = false;
    showChanges();
    if (scripted()) {
        const bool idle = polls || isQuiet(); // a timer that is due at the end of the sleep doesn't count
        advanceClock(ms);
        pollOutlet(0);
        if (idle)
            scriptTurn();
    } else if (!polls && outlet().hasDisplay())
        pollOutlet(int(ms)); // input ends the sleep
    else
        std::this_thread::sleep_for(std::chrono::milliseconds(ms));
}
