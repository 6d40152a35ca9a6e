// The inner side of the layer: handles, windows, the state of input, and how boxes and menus wait for an answer.
//
//  - window.cpp keeps the tree of windows, painting.cpp what each owns of the picture and what must be repainted;
//  - queue.cpp turns input into messages, and clock.cpp has the timers;
//  - script.cpp takes the place of mouse and keyboard in tests, and answers boxes and menus;
//  - edit.cpp, menu.cpp, dialog.cpp and chooser.cpp are windows like any other, with a procedure of their own.
#pragma once

#include "platform/api.h"
#include "platform/outlet.h"
#include "platform/surface.h"

#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

namespace plat
{

// ---- Handles

inline uint8_t& handleTables() // how many tables there are
{
    static uint8_t count = 0;
    return count;
}

// Objects behind handles. A handle holds its slot, its table and how often the slot was used: none comes back in a
// process, none is valid in two tables, and all of them differ from small numbers such as child ids.
template <class T>
class HandleTable
{
public:
    void* add(std::unique_ptr<T> object)
    {
        if (m_free.empty()) {
            m_slots.emplace_back();
            m_free.reserve(m_slots.capacity()); // giving back must not need memory
            m_free.push_back(uint32_t(m_slots.size() - 1));
        }
        uint32_t slot = m_free.back();
        m_free.pop_back();
        m_slots[slot].object = std::move(object);
        m_slots[slot].uses++;
        return handleOf(slot);
    }
    T* find(const void* handle) const // null for an empty or dead handle
    {
        uint32_t slot = uintptr_t(handle) & 0xFFFFFF;
        return slot < m_slots.size() && handleOf(slot) == handle ? m_slots[slot].object.get() : nullptr;
    }
    std::unique_ptr<T> take(const void* handle) // the handle is dead from now on
    {
        if (!find(handle))
            return nullptr;
        uint32_t slot = uintptr_t(handle) & 0xFFFFFF;
        m_free.push_back(slot);
        return std::move(m_slots[slot].object);
    }
    std::vector<T*> all() const
    {
        std::vector<T*> found;
        for (const Slot& slot : m_slots)
            if (slot.object)
                found.push_back(slot.object.get());
        return found;
    }

private:
    struct Slot {
        std::unique_ptr<T> object;
        uint32_t uses = 0;
    };
    void* handleOf(uint32_t slot) const
    {
        return reinterpret_cast<void*>(uintptr_t(m_slots[slot].uses) << 32 | uintptr_t(m_number) << 24 | slot);
    }

    // Never freed: static objects of the program still give handles back while the process ends.
    std::vector<Slot>& m_slots = *new std::vector<Slot>;
    std::vector<uint32_t>& m_free = *new std::vector<uint32_t>;
    const uint8_t m_number = handleTables()++;
};

// ---- Windows

struct WindowClass {
    std::string name;
    UINT style = 0;
    WNDPROC procedure = nullptr;
    HINSTANCE module = nullptr;
    HICON icon = nullptr;
    HCURSOR cursor = nullptr;
    HBRUSH background = nullptr;
    // Menus and tips are never activated, listed or disabled by a box; a menu takes all input while it is open.
    WindowLook::Kind kind = WindowLook::Normal;
};

// What a window of the layer's own (EDIT, a menu, a form) keeps with it. It lives until the window is gone, even when
// the program has taken over the window's procedure and lets no destroy message through.
struct WindowData {
    virtual ~WindowData() = default;
};

struct Window {
    HWND handle = nullptr;
    const WindowClass* cls = nullptr;
    WNDPROC procedure = nullptr;
    DWORD style = 0, exStyle = 0;
    HMENU menuOrId = nullptr;
    LONG_PTR userData = 0;
    std::string text;
    std::map<std::string, HANDLE> properties;
    std::unique_ptr<WindowData> data;

    Window* parent = nullptr;          // null: a top-level window
    std::vector<Window*> children;     // topmost first
    HWND owner = nullptr;              // of a top-level window: the one that it stays above
    HWND lastFocus = nullptr;          // of a top-level window: who inside it had the focus last
    bool takesFocus = true;            // false: a top-level window for the mouse alone
    bool dying = false;                // its destroy message has been sent
    RECT frame{};                      // in the parent's client area; of a top-level window on the screen
    Region invalid;                    // what must be repainted, in client coordinates, its edge too
    bool erase = false;                // and erased before
    std::unique_ptr<Surface> image;    // of a top-level window's client area
    std::shared_ptr<void> frameBuffer; // what OpenGL draws into, see gl.cpp

    RECT clientOnFrame() const; // the client area, counted from the frame's corner
    int width() const { return clientOnFrame().right - clientOnFrame().left; }
    int height() const { return clientOnFrame().bottom - clientOnFrame().top; }
    POINT clientOnScreen() const;
    bool visible() const; // with all its ancestors
    bool enabled() const; // likewise
    Window& topLevel();
    bool isInside(const Window& ancestor) const; // or is the ancestor itself
};

Window* windowOf(HWND);                        // null for an empty or dead handle; the last error is 1400 then
const std::vector<Window*>& topLevelWindows(); // topmost first, hidden ones, menus and tips too
void raise(Window&);                           // above its siblings
// What the user did to a top-level window outside the program; `client` lies on the screen.
void placedByUser(Window&, const RECT& client);

// ---- Painting

// For BeginPaint: marks the window valid. Answers what was invalid, in client coordinates, and whether to erase it.
Region takeInvalid(Window&, bool& erase);

// The first window that must be painted: parents before children, upper siblings before lower ones; null when none.
Window* nextToPaint();
void showChanges(); // copies what was drawn since the last call to the display
// Marks a part as to be repainted (client coordinates; the edge too), also in the windows inside when asked.
void invalidate(Window&, Region area, bool erase, bool descendants);
void invalidateAll(Window&); // with all windows inside
// A part of the parent's client area that a child no longer covers. The children from `firstBelow` on lay under it.
void uncover(Window& parent, const Region& area, size_t firstBelow);
// A part of the screen as the layer knows it: nothing but our windows.
std::unique_ptr<Surface> screenImage(const RECT& area);

// The layer's own classes, with their procedures. window.cpp enters them in its table:
LRESULT editProcedure(HWND, UINT, WPARAM, LPARAM);   // "EDIT"
LRESULT tipProcedure(HWND, UINT, WPARAM, LPARAM);    // "tooltips_class32"
LRESULT menuProcedure(HWND, UINT, WPARAM, LPARAM);   // "#menu": a popup menu, made with the style WS_POPUP
LRESULT formProcedure(HWND, UINT, WPARAM, LPARAM);   // "#form": a box, template dialog or chooser
LRESULT buttonProcedure(HWND, UINT, WPARAM, LPARAM); // "BUTTON": push button, check box, radio button
LRESULT staticProcedure(HWND, UINT, WPARAM, LPARAM); // "STATIC": text or picture

// ---- Input

Outlet& outlet();
OutletListener& input(); // takes what an outlet or the script reports

// While a menu is open it gets every key, whatever window has the focus. Null ends that.
void setKeyTarget(HWND menu);

// Told of every mouse message that is about to be handled, and with a null window when the pointer has left all
// windows: tooltips watch the pointer so. One watcher at most.
void setMouseWatcher(void (*watch)(HWND, UINT message, POINT screen));

void activate(Window*); // a top-level window; null: none of ours
// For a window that is now disabled or hidden: capture, focus and activity go elsewhere, also from windows inside it.
void takeInputFrom(Window&);
void forgetMessages(HWND); // of a dead window, with its timers

// The place in a mouse message.
constexpr POINT pointOf(LPARAM packed)
{
    return {int16_t(packed), int16_t(packed >> 16)};
}

// The innermost visible window at a point of the screen; null when none of ours is there.
Window* windowAt(POINT screen, bool onlyEnabled);

struct Cursor {
    int id = IDC_ARROW;
    bool own = false; // drawn by us; else the system's
    Picture picture;
};
const Cursor& shownCursor();
const Picture* iconPicture(HICON); // null when there is none

// ---- Clock. Real time until a script runs; from then on only sleeping and waiting move it.

uint64_t clockNow(); // GetTickCount without wrapping
void advanceClock(uint64_t ms);
void setClock(uint64_t ms);                 // for "clock"; running timers keep the time they have left
void setDate(int year, int month, int day); // UTC, for GetSystemTime
// The message of a timer that is due; with `remove` it starts anew. False: none that is wanted.
bool takeTimer(MSG& out, const std::function<bool(const MSG&)>& isWanted, bool remove);
void forgetTimers(HWND); // of a dead window
bool isQuiet();          // nothing queued, no timer due, nothing to paint
// When nothing is left to do: waits for input, the next timer or the script. False when nothing can ever come.
bool waitForMore();
void holdEscapeAt(int query); // the n-th query from now finds Escape held, until the program sleeps
void forgetLastPress();       // the next press is no double click

// ---- The script, see script.cpp

bool scripted(); // a script runs or has run: input and time are its own
// Carries out the next step. Answers 0 after a step, else in how many milliseconds it has something to do.
uint64_t scriptTurn();

// ---- Boxes, dialogs, choosers and popup menus

// Something that is open and waits for the user's answer. The calls go the same way as live input: values set here
// send the same notifications as if they had been typed or clicked. All texts are UTF-8.
class Prompt
{
public:
    virtual ~Prompt() = default;
    virtual bool isMenu() const { return false; }
    virtual bool isOpen() const = 0;
    virtual HWND window() const = 0;

    // Handles a message before it is dispatched (Tab, Enter and Escape of a form); true when it is used up.
    virtual bool filter(const MSG&) { return false; }

    // All texts shown: title, texts and labels, or a menu's items (of its submenus too).
    virtual std::vector<std::string> texts() const = 0;
    virtual int buttonCount() const { return 1; }
    // `item` is an item's id, or "file", "folder", "type", "color"; of a menu "menu", with an item's text,
    // "Group/Item", its id, or "none". False when there is no such item or value.
    virtual bool set(const std::string& item, const std::string& value) = 0;
    virtual bool press(const std::string& button) = 0; // "ok" is Enter, "cancel" is Escape, else a label
    virtual std::string answer() const = 0;            // the label or item that closed it; empty for Escape
};

// Handles messages until the prompt is closed. The script answers it here. Without display and script nobody can:
// a box with one button is logged and pressed, everything else cancelled.
// Exceptions of the program's procedures pass through; the caller's own objects clean up.
void waitForAnswer(Prompt&);

// Compares a text shown with one written in a script: without outer blanks, marks ("&", "...") and tabs.
bool sameLabel(const std::string& shown, const std::string& written);

// ---- Clipboard (system.cpp). Lines end with 13, 10.

void setClipboardText(const std::u16string&);
std::u16string clipboardText();

// What was shown last, for the script's "last": a "box", "beep", "page" or "menu". UTF-8.
std::string& lastShown(const std::string& what);

}
