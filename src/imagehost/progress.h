// Shows how far the new picture is, from the plug-in's last window to the written file.
#pragma once

#include <chrono>
#include <functional>
#include <memory>

// In a terminal a line that renews itself. Where there may be a window, a small one after the first second: most
// pictures are there before.
class Progress
{
public:
    explicit Progress(std::function<bool()> mayHaveWindow);
    ~Progress();
    bool show(double share); // to be called again and again: the window lives on it. False: the user has closed it
    bool hasBegun() const { return m_percent >= 0; }

private:
    class Window;
    const std::function<bool()> m_mayHaveWindow;
    std::unique_ptr<Window> m_window;
    std::chrono::steady_clock::time_point m_start, m_next; // the first call; when to show anew
    int m_percent = -1;                                    // shown last
};
