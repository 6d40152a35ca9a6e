// What a window is told: a message of the system, or a command from one of its controls.
#pragma once

#include "ui/geometry.h"

#include <functional>

class qvWindow;

struct qvEvent {
    enum Type {
        None = 0, // calls no handler
        MouseUp = 1,
        MouseDown = 2,
        MouseMove = 3,
        DoubleClick = 4, // comes in place of the second press
        Command = 5,
        Paint = 6,
        EraseBackground = 7,
        Size = 9,
        KeyDown = 10,
        KeyUp = 11,
        LineDown = 13, // these five come from scroll bars, as commands
        LineUp = 14,
        PageDown = 15,
        PageUp = 16,
        ThumbPosition = 17, // `value` is the new position
        FocusLost = 18,
        Other = 19 // sendCommand turns it into Command
    };

    qvEvent() = default;
    // Notes which of Ctrl, Shift and Alt are held now.
    qvEvent(qvWindow* window, UINT message, WPARAM first, LPARAM second);

    qvWindow* window = nullptr;
    int type = Other;
    qvPoint point; // of the mouse, in the window's client area
    bool control = false, shift = false, alt = false;
    // Of a key-down: the character; for Ctrl and a letter mostly the small letter; 1000 + virtual key for Tab (1009),
    // Page Up (1033), Page Down, End, Home, Left, Up, Right, Down (1040), Delete (1046) and Ctrl with a digit (1048 to
    // 1057). Of a key-up: the virtual key.
    int keyCode = 0;
    int controlId = 0;  // of the control that sends the command
    intptr_t value = 0; // of a command
    LRESULT result = 1; // what the system gets when the event is consumed
    UINT message = 0;   // 0 for commands; 0x0102 when a key-down was made from a character
    WPARAM first = 0;
    LPARAM second = 0;

    bool isRepeat() const { return second & 1 << 30; } // of a key-down: the key is held
};

// A message that delivers a command: the id, then the value. For what must wait until the present handler has ended.
constexpr UINT frameworkCommand = 0x8064;

// The window procedure of all windows of the toolkit but edit fields.
LRESULT windowProcedure(HWND handle, UINT message, WPARAM first, LPARAM second);

// Runs a handler. What it throws goes to the FrameHost, so that a failed command doesn't end the dialog that it was
// given in; without a host it passes on. Paints don't report: the message would come back with every repaint.
void runHandler(const std::function<void()>& handler, bool report = true);
