// The base of every control: it follows press and pointer and tells its parent what happened.
#pragma once

#include "ui/window.h"

class qvControl : public qvWindow
{
public:
    // Values that a control sends with its id. What a menu sends is the id of the item chosen.
    enum Notification {
        Clicked = 0,       // or the value has changed
        DoubleClicked = 1, // or a text was entered
        TabPressed = 2,    // in a text field: the next control's turn
        HoverChanged = 12345,
        EditBegins = -12345, // a press on a value control: the time to note an undo step
        DragEnded = -12346
    };

    // Makes no native window: derived controls call create().
    qvControl(const qvRect& frame, qvWindow* parent, const char* title, int id);

    // To the parent's onCommand. Nothing while disabled. May delete this control.
    virtual void notifyParent(intptr_t value, int type = qvEvent::Other);

    virtual void redrawControl() { refresh(); }
    virtual void disable(); // sends nothing more, and draws itself dimmed
    virtual void enable();
    bool isDisabled() const { return m_disabled; }

    // Tab arrives here, going forward or backward. False: the next control shall take the focus.
    virtual bool focusFirstField() { return false; }
    virtual bool focusLastField() { return focusFirstField(); }

    // ---- Press and pointer
    virtual bool containsPoint(const qvPoint& p) const; // right and bottom edges count; visible children don't
    bool isMouseDown() const { return m_mouseDown; }
    bool isPointerInside() const { return m_pointerInside; }
    bool isPressedInside() const { return m_mouseDown && m_pointerInside; }
    void setHighlightOnHover(bool on) { m_highlightOnHover = on; } // redraws when the pointer enters or leaves
    virtual void onPointerEnter(const qvPoint& p);
    virtual void onPointerLeave(const qvPoint& p);

    // ---- Help: the parent hears HoverChanged and shows the text. setToolTip shows one without the parent.
    void setHelpText(const char* text); // null for none
    const char* helpText() const { return m_helpText.c_str(); }
    bool isHovering() const { return m_hovering; }

    bool onMouseDown(qvEvent& event) override;
    bool onMouseUp(qvEvent& event) override; // Clicked, when the press ends inside
    bool onMouseMove(qvEvent& event) override;
    bool onDoubleClick(qvEvent& event) override;

protected:
    bool m_mouseDown = false, m_pointerInside = false, m_disabled = false;
    bool m_suppressReleaseNotify = false; // onMouseUp sends nothing

private:
    bool m_hoverTracking = false, m_hovering = false, m_highlightOnHover = false;
    std::string m_helpText;
};
