#include "render/render_window.h"

#include "render/render_host.h"
#include "ui/gl_window.h"

#include <algorithm>

RenderWindow::RenderWindow(int width, int height, bool show)
{
    if (!renderHost().hasRenderWindows())
        return;
    const int right = screenWidth(), bottom = screenHeight();
    const qvRect frame(right - std::min(width, right), bottom - std::min(height, bottom), right, bottom);
    m_window.reset(renderHost().makeRenderWindow(frame, "OpenGL Render Buffer - Please Wait", {0.2f, 0.6f, 0.2f, 1}));
    if (m_window && show) {
        m_window->show();
        m_window->redraw();
    }
}

RenderWindow::~RenderWindow() = default;

GLContext RenderWindow::context() const
{
    if (m_window)
        return m_window->context();
    return renderHost().hasRenderWindows() ? GLContext() : renderGLContext();
}
