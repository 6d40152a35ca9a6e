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

// Shows the wait cursor for as long as this exists, and moves it on after so many items.
class WaitCursor
{
public:
    explicit WaitCursor(int every) : m_every(every) {}
    ~WaitCursor() { restoreArrowCursor(); }
    WaitCursor(const WaitCursor&) = delete;
    WaitCursor& operator=(const WaitCursor&) = delete;

    void count(int items = 1)
    {
        m_items += items;
        if (m_items < m_every)
            return;
        m_items = 0;
        m_cursor.step();
    }

private:
    BusyCursor m_cursor;
    int m_every, m_items = 0;
};
