#include "imagehost/progress.h"
#include "platform/context.h"
#include "platform/form.h"

#include <cstdio>
#include <unistd.h>

using namespace plat;

class Progress::Window : public Form
{
public:
    Window() : Form(nullptr, "3D Volumora", width, 3 * kFormEdge + kLineHeight + kButtonHeight)
    {
        constexpr int top = 2 * kFormEdge + kLineHeight, bottom = top + kButtonHeight, right = width - kFormEdge;
        auto bar = std::make_unique<Canvas>();
        bar->paint = [this](HDC context, RECT area) {
            FillRect(context, &area, greyBrush(0xFF));
            area.right = area.right * m_percent / 100;
            FillRect(context, &area, greyBrush(0x44));
        };
        addText(0, "Making the new picture...", {kFormEdge, kFormEdge, right, kFormEdge + kLineHeight});
        addCanvas(Bar, {kFormEdge, top, right - kButtonWidth - kFormGap, bottom}, std::move(bar), true);
        addButton(IDCANCEL, "Cancel", {right - kButtonWidth, top, right, bottom});
        windowOf(window())->takesFocus = false; // the user may be typing in another program by now
        ShowWindow(window(), SW_SHOW);
    }

    void show(int percent)
    {
        if (std::exchange(m_percent, percent) != percent)
            InvalidateRect(item(Bar), nullptr, FALSE);
        for (MSG message; PeekMessage(&message, nullptr, 0, 0, PM_REMOVE) && message.message != WM_QUIT;)
            DispatchMessage(&message);
    }

private:
    enum { Bar = 100 };
    static constexpr int width = 360;

    void command(int, HWND) override { close(); }

    int m_percent = 0;
};

Progress::Progress(std::function<bool()> mayHaveWindow) : m_mayHaveWindow(std::move(mayHaveWindow)) {}
Progress::~Progress() = default;

bool Progress::show(double share)
try {
    const auto now = std::chrono::steady_clock::now();
    if (!hasBegun())
        m_start = now;
    if (now >= m_next) {
        m_next = now + std::chrono::milliseconds(50);
        m_percent = int(100 * share);
        if (isatty(STDERR_FILENO))
            fprintf(stderr, "\rNew picture: %d %%", m_percent); // short: a line that wraps can't renew itself
        if (!m_window && now - m_start > std::chrono::seconds(1) && m_mayHaveWindow())
            m_window = std::make_unique<Window>();
        if (m_window)
            m_window->show(m_percent);
    }
    return !m_window || m_window->isOpen();
} catch (const std::bad_alloc&) {
    return true; // the picture matters more
}
