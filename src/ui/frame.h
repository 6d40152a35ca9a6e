// A tile of the frame window: a row of tabs, and below it the panel of the selected one.
//
// Tabs can be moved along the row and dragged to other frames. When the row is too short for them, a thumb above it
// scrolls them. The borders are the handles of the rails between frames.
//
// Panels belong to the application. What a frame no longer shows goes back to the holder, hidden.
#pragma once

#include "ui/frame_tree.h"
#include "ui/panel.h"

#include <optional>

class qvFrameWindow;
class qvPicture;

// Bitmaps 22000 to 22011, entered by the application. Without them frames paint nothing.
extern qvPicture* framePictures[12];

extern const qvColor frameGrey; // the ground around everything

class qvFrame : public qvWindow
{
public:
    qvFrame(const qvRect& frame, qvFrameHolderWindow& holder);
    ~qvFrame() override;

    void place(const qvRect& frame);
    qvRect contentRect() const; // of the panel

    // Each frame has another one. Panels that come back know by it who shared a frame with them.
    int number() const { return m_number; }
    void setNumber(int number);

    // ---- Tabs
    const std::vector<qvPanel*>& panels() const { return m_panels; }
    int selected() const { return m_selected; }                        // -1 without tabs
    int indexOf(const qvPanel* panel) const;                           // -1 when it isn't here
    void addPanels(const std::vector<qvPanel*>& panels, int selected); // at the end; which of them is shown
    void selectTab(int i);
    void moveTab(int from, int to);
    qvPanel* removePanelAt(int i); // the next tab takes its place, or else the last one

    // What becomes of a tab that is dropped at a point of the holder, and the mark for it.
    DockSide dropSideAt(const qvPoint& p, const qvFrame& source) const;
    void markDropSide(DockSide side); // None takes it away

    void onPaint() override;
    bool onMouseDown(qvEvent& event) override;
    bool onMouseMove(qvEvent& event) override;
    bool onMouseUp(qvEvent& event) override;
    bool onDoubleClick(qvEvent& event) override { return onMouseDown(event); } // a quick second press
    bool onOtherMessage(qvEvent& event) override;

private:
    enum Drag { NoDrag, CloseBoxPressed, TabPressed, TabMoves, TabLeaves, ThumbMoves, RailMoves };
    struct Border {
        qvPoint rail; // the point of the rails under the pointer, in the holder
        int cursor;
    };

    // ---- Places in the frame
    int tabWidth(int i) const;
    int tabStart(int i) const; // of the place behind the last tab, too
    int tabAt(int x) const;    // -1 without one
    int tabTop() const;        // lower when there is a thumb
    bool isOnTabRow(const qvPoint& p) const;
    bool isOnCloseBox(const qvPoint& p) const; // of the selected tab
    int hiddenWidth() const;                   // how much of the tabs doesn't fit; 0 when all do
    int thumbWidth() const;
    int thumbRoom() const; // for its moves
    int thumbStart() const;
    void setThumbStart(int x);
    void scrollTo(int x);
    std::optional<Border> borderAt(const qvPoint& p) const; // none at the edge of the layout

    qvFrameHolderWindow& holder() const;
    void showTab(int i);
    void scrollIntoView(int tab);
    void dragTab(const qvPoint& p);
    void paintThumb(qvDevice& device) const;
    void paintTab(qvDevice& device, int i) const;

    std::vector<qvPanel*> m_panels;
    int m_number;
    int m_selected = -1;
    int m_scrolled = 0; // pixels of the tabs that lie left of the frame
    DockSide m_mark = DockSide::None;

    Drag m_drag = NoDrag;
    qvPoint m_press;         // of a rail: in the holder
    qvPoint m_rail;          // that was pressed
    bool m_hasMoved = false; // far enough for a drag
    int m_pressedTab = -1, m_thumbAtPress = 0;
};

// Holds the frames, with a margin around them that shows where a dragged tab would go.
class qvFrameHolderWindow : public qvWindow
{
public:
    qvFrameHolderWindow(const qvRect& frame, qvFrameWindow& window);

    qvFrameWindow& frameWindow() const { return m_frameWindow; }
    qvRect layoutArea() const; // without the margin

    DockSide dropSideAt(const qvPoint& p) const; // an edge of the whole layout, or None
    void markDropSide(DockSide side);

    void onPaint() override;

private:
    qvFrameWindow& m_frameWindow;
    DockSide m_mark = DockSide::None;
};
