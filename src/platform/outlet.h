// What shows the layer's images and delivers input: an X11 display, or nothing.
//
// The window system itself always runs in memory. This header uses plain types only, because an outlet includes the
// headers of the display system, whose names collide with ours.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <vector>

namespace plat
{

using OutletWindow = uint64_t; // the layer's handle of a top-level window

struct Area {
    int left = 0, top = 0, right = 0, bottom = 0;
    int width() const { return right - left; }
    int height() const { return bottom - top; }
    bool operator==(const Area&) const = default;
};

// Rows from the top, each pixel 0xAARRGGBB.
struct Picture {
    int width = 0, height = 0, hotX = 0, hotY = 0;
    std::vector<uint32_t> pixels;
};

// Numbers of the system's own cursors.
enum SystemCursor { ArrowCursor = 32512, TextCursor = 32513, WaitCursor = 32514, HandCursor = 32649 };

// How a top-level window stands on the screen.
struct WindowLook {
    enum Kind { Normal, Menu, Tip } kind = Normal; // a menu takes all mouse input while it is open
    Area client;                                   // on the screen, without the caption
    bool caption = false, resizable = false, topmost = false, closable = true;
    bool takesFocus = true;
    std::string title;      // UTF-8
    OutletWindow owner = 0; // stays above this one
    const Picture* icon = nullptr;
    bool operator==(const WindowLook&) const = default;
};

struct KeyChange {
    int key = 0; // its virtual number
    bool down = false;
    bool repeats = false; // it has been down before: the keyboard tells a held key again and again
    bool keypad = false;
    std::string text; // the characters that it makes, in UTF-8
};

// The layer's side: what an outlet reports. Places are on the screen.
class OutletListener
{
public:
    virtual void modifiersHeld(bool shift, bool control, bool alt) = 0; // when the next event came
    virtual void pointerMoved(int x, int y) = 0;
    virtual void pointerLeft(int x, int y) = 0; // is over none of our windows any more
    // `time`: milliseconds of any clock; two quick presses are a double click.
    virtual void buttonChanged(int virtualKey, bool down, int x, int y, uint32_t time) = 0;
    virtual void wheelTurned(int steps, int x, int y) = 0; // away from the user: above 0
    virtual void keyChanged(const KeyChange&) = 0;
    virtual void closeRequested(OutletWindow) = 0;
    virtual void placed(OutletWindow, const Area& client) = 0; // moved or sized by the user
    virtual void focusChanged(OutletWindow) = 0;               // 0: another program has the focus
    virtual void exposed(OutletWindow, const Area& inClient) = 0;

protected:
    ~OutletListener() = default;
};

// The base class is the outlet without display: it shows nothing and reports nothing.
class Outlet
{
public:
    virtual ~Outlet() = default;

    virtual bool hasDisplay() const { return false; }
    virtual bool isLost() const { return false; } // the connection has broken; nothing more may be asked of it
    virtual bool screenSize(int& /*width*/, int& /*height*/) { return false; }   // of all monitors together
    virtual std::vector<Area> monitors() { return {}; }                          // the primary one first
    virtual bool readScreen(const Area&, uint32_t* /*pixels*/) { return false; } // rows from the top, 0x00RRGGBB

    virtual void place(OutletWindow, const WindowLook&) {} // shows it, or changes how it stands
    virtual void hide(OutletWindow) {}
    virtual void raise(OutletWindow) {}
    virtual void takeFocus(OutletWindow) {} // never from another program
    // Copies the rectangle `changed` of the window's image; `pixels` is the image's first pixel, `stride` in pixels.
    virtual void copy(OutletWindow, const uint32_t* /*pixels*/, int /*stride*/, const Area& /*changed*/) {}
    virtual void flush() {}

    // Reports what is waiting; waits at most `timeoutMs` for something to come.
    virtual void poll(OutletListener&, int /*timeoutMs*/) {}
    virtual bool keyDown(int /*virtualKey*/, bool& /*down*/) { return false; }
    virtual bool pointer(int& /*x*/, int& /*y*/) { return false; }

    virtual void setCursor(int /*id*/, const Picture*) {} // null: the system's own cursor of that id
    virtual void beep() {}

    virtual void offerClipboard(const std::string& /*utf8*/) {}          // serves it until another program takes over
    virtual bool ownsClipboard() const { return true; }                  // what was offered last still holds
    virtual bool fetchClipboard(std::string& /*utf8*/) { return false; } // waits at most 500 ms for the owner
};

// Adds a line (UTF-8) to the file of QV_LOG, else to the standard error.
void logLine(const std::string&);

std::unique_ptr<Outlet> openX11(); // null when the display can't be opened

}
