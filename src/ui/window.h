// The base of everything that can be seen: panels, dialogs, views, controls, frames.
//
// An object becomes visible when create() makes its native window; the native window's property "QVPROP" names the
// object. Derived classes call create() once their own fields are set. Children belong to whoever made them.
//
// A handler may delete the window that it runs for, or the dialog around it. What calls handlers therefore keeps a
// WindowWatch, and touches the window afterwards only while that says so.
#pragma once

#include "core/array.h"
#include "ui/color.h"
#include "ui/event.h"
#include "ui/geometry.h"

#include <functional>
#include <memory>
#include <string>

class qvDevice;
class qvDragCtl;
class qvPicture;

class qvWindow
{
public:
    enum Flags : unsigned {
        Hidden = 1,    // made invisible
        Popup = 2,     // a window of its own, with a caption; else it lies in its parent
        Windowless = 4 // has no native window and draws nothing; so are all children of such a window
    };

    // The frame counts from the parent's client area. Of a popup it is the client area on the screen.
    qvWindow(const qvRect& frame, qvWindow* parent, const char* title = nullptr, unsigned flags = 0);
    virtual ~qvWindow();
    qvWindow(const qvWindow&) = delete;
    qvWindow& operator=(const qvWindow&) = delete;

    DWORD create();                // 0, or the system's error code; the window then stays without a native one
    HWND handle() const;           // of a windowless window: that of its top-level window
    std::string className() const; // of the C++ class
    void makeResizable();          // by the user
    void makePopup();              // takes away caption and border; hides the window until the next show()

    // ---- Tree
    qvWindow* parent() const { return m_parent; }
    qvWindow* setParent(qvWindow* parent); // answers the old one
    HWND setNativeParent(HWND parent);     // moves the native window alone; answers its old parent
    qvWindow* topLevel();                  // the popup or root that this window lies in, or is
    static qvWindow* of(HWND handle);      // null when it isn't one of ours
    static qvWindow* focusedTopLevel();    // of the window that has the keyboard focus; null when it isn't ours
    void addChild(qvWindow* window);       // nothing when it is there
    void removeChild(qvWindow* window);
    const Array<qvWindow*>& children() const { return m_children; }
    // In list order. `visit` may delete windows, this one too.
    void forEachChild(const std::function<void(qvWindow&)>& visit) const;
    int childId() const { return m_id; }   // of a control: the id that its commands carry
    void setChildId(int id) { m_id = id; } // before create()

    // ---- Texts and look
    const char* title() const { return m_title.c_str(); }
    void setTitle(const char* text); // a top-level window shows it
    const char* toolTipText() const { return m_toolTipText.c_str(); }
    void setToolTip(const char* text);             // shown after half a second of hovering; replaces the one before
    void setBackgroundResource(int id);            // a picture; 0 for none
    void setBackgroundPicture(qvPicture* picture); // takes it over
    virtual void setBackgroundColor(const qvColor& color);
    const qvColor& backgroundColor() const { return m_backgroundColor; } // UI colour 1 until set
    void paintBackground(qvDevice& device); // the colour, and on it the part of an ancestor's picture that lies behind
    int measureText(const char* text, bool smallFont); // its widest line, in font 0 (small) or 2

    // ---- Place
    const qvRect& frameRect() const { return m_frame; }
    virtual void setFrame(const qvRect& frame); // moves and sizes a child; of a popup it only stores the frame
    void moveTo(int x, int y);
    void resize(int width, int height); // of a popup: the client area
    void moveOnScreen(int x, int y);    // the top-level window; higher when this one would not fit on the screen
    qvRect clientRect() const;          // starts at 0, 0
    qvRect screenRect() const;          // with the caption
    qvRect clientOnScreen() const;      // without it
    qvRect hostRect();                  // the client area, in that of the top-level window
    qvPoint mapPointTo(const qvPoint& p, const qvWindow& other) const; // client area to client area
    // The innermost visible window at a point of the top-level window; null when it isn't one below this one.
    qvWindow* childAt(int x, int y);

    // ---- Show
    virtual void show();
    virtual void hide();
    virtual bool isHidden() const; // an ancestor may be the reason
    void invalidate();             // paints it later
    void redraw();                 // paints it at once, without its children
    void refresh();                // redraw(), if it can be seen
    void redrawWithChildren(bool children, bool self);

    // ---- Input
    void focus();                  // takes the keyboard
    virtual void beginEditing() {} // controls with text fields take the keyboard here
    void captureMouse();
    void releaseMouse();

    // Hands a command to onCommand and answers its result.
    bool sendCommand(int id, intptr_t value = 0, int type = qvEvent::Other);

    // ---- Handlers. False: consumed. True: the system's own processing follows.
    virtual bool onCommand(qvEvent&) { return true; }
    virtual bool onMouseDown(qvEvent&) { return true; }
    virtual bool onMouseUp(qvEvent&) { return true; }
    virtual bool onMouseMove(qvEvent&) { return true; }
    virtual bool onDoubleClick(qvEvent&) { return true; }
    // A child asks its parent. So a key that no control wants reaches the dialog or frame window.
    virtual bool onKeyDown(qvEvent&);
    virtual bool onKeyUp(qvEvent&);
    virtual bool onOtherMessage(qvEvent&) { return true; }
    virtual void onPaint(); // what it invalidates of itself is lost
    virtual void onSize() {}
    virtual void onFocusLost() {}
    virtual void onIdle() {} // of the window that has the focus, and of all in it, about every 30 ms

    // A control is dragged over this window. Points are in its client area, but in drop in that of the source.
    virtual bool dragEnter(qvDragCtl&, const qvEvent&) { return false; } // whether it would be accepted
    virtual void dragLeave(qvDragCtl&, const qvEvent&) {}
    virtual void dragOver(qvDragCtl&, const qvEvent&, bool& /*showOutline*/) {}
    virtual void drop(qvDragCtl&, const qvEvent&) {}

    bool autoRepeat = false; // while a button is held, mouse moves come even when the mouse rests
    bool isWindowless() const { return m_flags & Windowless; }

protected:
    virtual const char* windowClassName() const;
    virtual DWORD windowStyle() const;
    virtual DWORD extendedStyle() const;

    bool centerOnCreation = true; // popups only

private:
    friend class WindowWatch;

    HWND m_handle = nullptr;
    qvWindow* m_parent;
    Array<qvWindow*> m_children;
    qvRect m_frame;
    unsigned m_flags;
    int m_id = 0;
    std::string m_title, m_toolTipText;
    HWND m_toolTip = nullptr;
    std::unique_ptr<qvPicture> m_backgroundPicture;
    qvColor m_backgroundColor{1};
    std::shared_ptr<bool> m_life = std::make_shared<bool>();
};

// Under this name a native window carries its object.
constexpr const char* windowProperty = "QVPROP";

// Tells whether a window still exists.
class WindowWatch
{
public:
    explicit WindowWatch(const qvWindow& window) : m_life(window.m_life) {}
    explicit operator bool() const { return !m_life.expired(); }

private:
    std::weak_ptr<bool> m_life;
};

int screenWidth(); // of all monitors together
int screenHeight();
qvRect primaryMonitor(); // where the user expects a window that opens for the first time
