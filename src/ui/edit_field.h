// A text or number that the user types.
//
// The field keeps the last text that was accepted: Escape brings it back, and so does emptying the field. It tells the
// parent (see qvControl::Notification):
//   DoubleClicked (1)   a text was entered: Enter, Escape; Tab or loss of the focus after a change. With
//                       setNotifyOnEveryFocusLoss also a loss without one
//   TabPressed          after that
//   its own address     Ctrl and click
// Texts that the program sets are not reported. Combinations with Ctrl that mean nothing in a text go to the window.
#pragma once

#include "ui/control.h"

class qvEditField : public qvControl
{
public:
    enum Options : unsigned {
        DigitsOnly = 1, // and '.' and '-'
        MultiLine = 2,  // Enter on the main keys begins a line
        UpperCase = 4,
        AllowEmpty = 8,
        ReselectOnCommit = 16 // Enter leaves the focus here, with all text selected
    };

    qvEditField(const qvRect& frame, qvWindow* parent, int id, unsigned options = 0);
    ~qvEditField() override;

    void setText(const char* text); // at most 255 characters
    void setInt(int n);
    void setDouble(double x);                        // as numberText
    void getText(char* buffer, int size = 64) const; // owners of names and notes pass 256
    int getInt() const;                              // 0 without a number
    double getDouble() const;
    const char* savedText() const { return m_savedText.c_str(); } // the last one accepted or set

    // What caused the last notification of a text: 13 Enter, 9 Tab, 27 Escape, 0 loss of the focus. A dialog that
    // closes when a text was entered must not take Escape or a click elsewhere for OK.
    int commitKey() const { return m_commitKey; }
    void commit(); // as Enter does
    void revert(); // as Escape does

    bool hasFocus() const;
    void setSpacePassesToParent(bool on) { m_spacePassesToParent = on; } // with the focus
    void setNotifyOnEveryFocusLoss(bool on) { m_notifyEveryLoss = on; }
    // Enter does nothing more in a field that has so many. 0 for any number; then a MultiLine field takes all.
    void setMaxLines(int n) { m_maxLines = n; }
    int maxLines() const { return m_maxLines; }

    void beginEditing() override;
    bool focusFirstField() override; // false when it has the focus already or is disabled
    void redrawControl() override;
    void disable() override;
    void enable() override;

protected:
    const char* windowClassName() const override;
    DWORD windowStyle() const override;
    DWORD extendedStyle() const override;

private:
    static LRESULT fieldProcedure(HWND handle, UINT message, WPARAM first, LPARAM second);
    bool handleCharacter(int& character, LPARAM details);        // false: consumed
    void passToWindow(UINT message, WPARAM key, LPARAM details); // one that means nothing here, after the typed text
    std::string text() const;
    bool accept(); // what stands there becomes the saved text; whether the parent doesn't know it yet
    void report(int key);
    void giveFocusTo(qvWindow& window); // at the end of typing, which is reported after that

    WNDPROC m_originalProcedure = nullptr;
    unsigned m_options;
    std::string m_savedText;
    std::string m_notifiedText; // what the parent knows
    int m_commitKey = 0;
    int m_maxLines = 0;
    bool m_spacePassesToParent = false, m_notifyEveryLoss = false, m_givesFocus = false;
    bool m_leftForProgram = false; // the focus has gone to another program
};

std::string numberText(double x); // as "%g", whole numbers with all digits

// Takes the focus from the field that has it, which so reports its text: before a window is closed, or before what is
// pressed acts. False: this has led to a question, and the mouse button was let go in it.
bool endTyping();
