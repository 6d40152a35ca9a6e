// Buttons drawn from the module's bitmaps.
#pragma once

#include "ui/drag_source.h"

// A button whose owner can latch it: a tool that is chosen, a switch that is on. It can be dragged, too.
class qvPictureButton : public qvDragCtl
{
public:
    qvPictureButton(const qvRect& frame, qvWindow* parent, int id, int dragKind = 0);

    // Bitmap resources; each redraws. The normal picture stands in for those that are 0, for disabled in pale.
    void setNormalPicture(int id) { setPicture(Normal, id); }
    void setHoverPicture(int id) { setPicture(Hover, id); }
    void setPressedPicture(int id) { setPicture(Pressed, id); }
    void setLatchedPicture(int id) { setPicture(Latched, id); }
    void setLatchedHoverPicture(int id) { setPicture(LatchedHover, id); }
    void setDisabledPicture(int id) { setPicture(Disabled, id); }

    bool isLatched() const { return m_latched; }
    void latchOn() { setLatched(true); } // these redraw
    void latchOff() { setLatched(false); }
    void toggleLatch() { setLatched(!m_latched); }

    void onPaint() override;

protected:
    enum Look { Normal, Hover, Pressed, Latched, LatchedHover, Disabled, LookCount };

    int picture(Look look) const { return m_pictures[look]; }

private:
    void setPicture(Look look, int id);
    void setLatched(bool on);

    int m_pictures[LookCount] = {};
    bool m_latched = false;
};

// A button with three states. The parent hears Clicked at the press and sets the next state itself.
class qvTriPictureButton : public qvDragCtl
{
public:
    qvTriPictureButton(const qvRect& frame, qvWindow* parent, int id);

    int state() const { return m_state; }
    void setState(int state); // 0 normal, 1 first, 2 second; and redraws
    void cycleState() { setState((m_state + 1) % 3); }

    // Bitmap resources; each redraws. The normal picture stands in for those that are 0, for disabled in pale.
    void setNormalPicture(int id) { setPicture(0, id); }
    void setFirstStatePicture(int id) { setPicture(1, id); }
    void setSecondStatePicture(int id) { setPicture(2, id); }
    void setDisabledPicture(int id) { setPicture(3, id); }

    void onPaint() override;
    bool onMouseDown(qvEvent& event) override;
    bool onDoubleClick(qvEvent& event) override { return onMouseDown(event); } // a quick second press

private:
    void setPicture(int look, int id);

    int m_pictures[4] = {}; // of the states, and disabled
    int m_state = 0;
};

// Paints a control with a bitmap resource at its top left corner, or without one with a cross.
void paintPicture(qvWindow& window, int id, bool pale = false);
