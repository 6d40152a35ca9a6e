// One engine for message boxes, template dialogs and choosers: a window of texts, buttons, boxes, fields and pictures
// that stands in front of all others until it is answered.
//
// Tab and Shift+Tab move on, Enter presses the default button or the one that has the focus, Escape and the close box
// cancel. Texts are Windows-1252, like everywhere inside.
#pragma once

#include "platform/core.h"

#include <functional>

namespace plat
{

// ---- The controls

enum ButtonKind : DWORD { PushButton = 0, DefaultButton = 1, CheckBox = 3, RadioButton = 9 }; // styles of "BUTTON"

// A "STATIC" window with one of these as its data draws itself and may take input.
struct Canvas : WindowData {
    std::function<void(HDC, const RECT&)> paint;
    std::function<void(UINT message, POINT)> mouse; // presses, moves with the button down, releases
    std::function<void(WPARAM)> key;                // it then takes part in the Tab order
    std::function<void(char)> typed;
    std::function<void(int steps)> wheel; // away from the user: above 0
};

// Measures of a form in pixels, and the grey of its ground.
constexpr int kFormGround = 0x8C, kFormEdge = 12, kFormGap = 8, kButtonWidth = 75, kButtonHeight = 23,
              kFieldHeight = 20, kLineHeight = 13;

void drawButtonFace(HDC, const RECT&, bool pressed, bool enabled);
int textWidth(const std::string& text);             // in the font of the interface, like the next
int textHeight(const std::string& text, int width); // with its lines broken at `width`

// ---- The window

class Form : public Prompt
{
public:
    // Hidden, in the middle of its owner or of the screen. `width` and `height` are those of the client area.
    Form(HWND owner, const std::string& title, int width, int height);
    ~Form() override;

    HWND addText(int id, const std::string& text, const RECT& place);
    HWND addButton(int id, const std::string& label, const RECT& place, ButtonKind kind = PushButton, int group = 0);
    // The two buttons that end a form, IDOK and IDCANCEL, up to the right edge.
    void addAnswers(int right, int top, const std::string& ok, const std::string& cancel);
    HWND addField(int id, const std::string& text, const RECT& place);
    HWND addCanvas(int id, const RECT& place, std::unique_ptr<Canvas> canvas, bool sunken = false);

    HWND item(int id) const;
    std::string text(int id) const;
    void setText(int id, const std::string& text);
    bool checked(int id) const;
    void setChecked(int id, bool on); // of a radio button: the others of its group go off

    // Shows the form, disables all other windows and handles messages until close() is called. Those windows are
    // enabled again before the form goes, so that the right one becomes active.
    void run();
    void close() { m_open = false; }

    // ---- From the controls and the queue
    void pressed(HWND button);
    virtual void changed(int /*id*/) {} // the user has changed a box, radio button or field
    void gotFocus(HWND control);
    void takeFocus(); // gives it to the control that had it last
    bool showsFocus() const { return m_showsFocus; }
    HWND defaultButton() const; // what Enter presses

    bool isOpen() const override { return m_open && IsWindow(m_window); }
    HWND window() const override { return m_window; }
    bool filter(const MSG&) override;
    std::vector<std::string> texts() const override;
    int buttonCount() const override;
    bool set(const std::string& item, const std::string& value) override;
    bool press(const std::string& button) override;
    std::string answer() const override { return m_answer; }

protected:
    virtual void command(int id, HWND button) = 0; // a push button; null: Escape or the close box

private:
    HWND add(const char* cls, int id, const std::string& text, const RECT& place, DWORD style, bool sunken = false);
    std::vector<Window*> controls() const; // those that can be seen, in the Tab order
    void enableOthers();

    HWND m_window = nullptr, m_focus = nullptr;
    std::vector<HWND> m_disabled; // by us
    bool m_open = true, m_showsFocus = false;
    std::string m_answer; // UTF-8
};

// A text with a button for each label, as large as the text needs. Answers the index of the one pressed, -1 for Escape.
int showMessage(HWND owner, const std::string& text, const std::string& title, const std::vector<std::string>& labels,
                int defaultButton = 0);

}
