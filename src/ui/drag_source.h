// A control that can be dragged onto other windows of the same top-level window.
//
// While the button is held it asks the window under the pointer whether it accepts the control (see the drag handlers
// of qvWindow), keeps it informed, and is dropped there at the release. Without a move, or over a window that refuses,
// the press ends as a click. Targets decide by the kind of the drag and by currentDragPayload.
#pragma once

#include "ui/control.h"

// The object that is being dragged, from the press on: the dragPayload() of the source. Null between presses.
extern void* currentDragPayload;

class qvDragCtl : public qvControl
{
public:
    qvDragCtl(const qvRect& frame, qvWindow* parent, const char* title, int id, int dragKind); // 0: can't be dragged

    int dragKind() const { return m_dragKind; }
    bool wasAltAtPress() const { return m_altAtPress; }

    // It can be dragged when either of these says so.
    virtual bool canDrag() const { return true; }
    virtual void* dragPayload() { return nullptr; }

    bool onMouseDown(qvEvent& event) override;
    bool onMouseMove(qvEvent& event) override;
    bool onMouseUp(qvEvent& event) override; // after a double click it sends nothing more

private:
    bool isDraggable() const { return m_dragKind && (canDrag() || currentDragPayload); }
    void dragTo(const qvEvent& event);
    void showOutline(bool on);

    int m_dragKind;
    bool m_altAtPress = false;
    bool m_dragging = false; // the pointer has left the point of the press
    bool m_accepted = false; // by the target
    bool m_outlineShown = false;
    qvPoint m_pressPoint, m_outlinePoint;
    HWND m_target = nullptr; // under the pointer; a handle, since windows may go during a drag
};
