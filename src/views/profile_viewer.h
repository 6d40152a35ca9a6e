// The view of the bevels. Press, drag and release go to the tool of its toolbar; materials can be dropped on bands and
// faces. What changes here changes for all selected objects.
#pragma once

#include "ui/gl_window.h"

class CameraX;
class VolmoProfileToolbar;

class VolmoProfileViewer : public qvGLWindow
{
public:
    VolmoProfileViewer(const qvRect& frame, qvWindow* parent, VolmoProfileToolbar& toolbar);

    static CameraX* camera(); // that of the current scene; null without one

    void onPaint() override;
    bool onMouseDown(qvEvent& event) override;
    bool onMouseMove(qvEvent& event) override;
    bool onMouseUp(qvEvent& event) override;
    bool onDoubleClick(qvEvent& event) override { return onMouseDown(event); } // a quick second press

    bool dragEnter(qvDragCtl& source, const qvEvent& event) override;
    void dragOver(qvDragCtl& source, const qvEvent& event, bool& showOutline) override;
    void dragLeave(qvDragCtl& source, const qvEvent& event) override;
    void drop(qvDragCtl& source, const qvEvent& event) override;

private:
    int dockOf(qvDragCtl& source); // of the palette; -1: none is free
    void shareEdit();
    void finishEdit();

    VolmoProfileToolbar& m_toolbar;
    bool m_pressed = false, m_borrowed = false; // a tool for the present press
    int m_lentDock = -1;                        // shows the dragged material as long as that is over the view
};
