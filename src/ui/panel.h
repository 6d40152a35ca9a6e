// Docked panels. A qvPanel is the frame around one of them: it scrolls the panel when that needs more room.
#pragma once

#include "ui/scroll_bar.h"
#include "ui/tabbed_window.h"

#include <memory>

// The base of the application's panels.
class qvPanelChild : public qvTabbedWindow
{
public:
    using qvTabbedWindow::qvTabbedWindow;

    using qvWindow::refresh;            // only redraws
    virtual void refresh(int kind) = 0; // there is a new scene: reads everything anew. The kind is 0
    virtual void update(int kind) = 0;  // brings the controls up to date; each panel has its own kinds

    // The room that it needs; 0: any will do.
    int contentWidth() const { return m_contentWidth; }
    int contentHeight() const { return m_contentHeight; }
    virtual int heightFor(int) const { return m_contentHeight; } // in a place of that width
    void setContentWidth(int width, bool relayout = false);
    void setContentHeight(int height, bool relayout = false);

private:
    int m_contentWidth = 0, m_contentHeight = 0;
};

class qvPanel : public qvWindow
{
public:
    // Hidden. The number is what workspaces call it by.
    qvPanel(const qvRect& frame, qvWindow* parent, const char* title, int panelNumber);

    int panelNumber() const { return m_panelNumber; }
    int titleWidth() const { return m_titleWidth; } // in the small font
    void setChild(std::unique_ptr<qvPanelChild> child);
    qvPanelChild* child() const { return m_child.get(); }
    void setScrolling(bool horizontal, bool vertical); // the directions in which it may; both at first

    void layout(const qvRect& frame, bool apply); // without `apply` its contents wait until it is shown
    void relayout() { layout(frameRect(), m_isApplying || !isHidden()); }

    // Where it lay last: left, top, right and bottom edge as shares of the layout's width and height.
    double placement[4] = {};
    int frameNumber = 0; // of the frame that showed it last

    bool onCommand(qvEvent& event) override;

private:
    // Shows or hides one and answers its position.
    int layoutBar(std::unique_ptr<qvScrollbar>& bar, bool isNeeded, const qvRect& frame, bool vertical, int range);

    int m_panelNumber, m_titleWidth;
    bool m_horizontal = true, m_vertical = true;
    bool m_isApplying = false; // a layout: it comes before the panel is shown, and its child may ask for another one
    std::unique_ptr<qvPanelChild> m_child;
    std::unique_ptr<qvScrollbar> m_horizontalBar, m_verticalBar; // made when needed
};
