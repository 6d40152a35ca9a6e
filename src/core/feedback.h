// What the user hears and sees of refused actions and of long operations.
#pragma once

void beep(); // an action was refused

// The animated wait cursor. A long operation makes one, steps it every few items, and calls restoreArrowCursor at its
// end: destroying it doesn't.
class BusyCursor
{
public:
    explicit BusyCursor(bool show = true, bool secondStyle = false);
    void step(int direction = 1); // shows the next frame

private:
    int m_first, m_last; // cursor resources of the frames
    int m_frame;         // next one
    bool m_shown;
};

void restoreArrowCursor();
