#include "panels/render_buffer.h"

#include "ui/device.h"
#include "ui/float_color.h"

VolmoGLRenderWindow::VolmoGLRenderWindow(const qvRect& frame, const char* title, const ColorF& fill)
    : qvGLWindow(frame, nullptr, title, Popup | Hidden), m_fill(toUiColor(fill))
{
    moveOnScreen(frame.left(), frame.top());
}

void VolmoGLRenderWindow::onPaint()
{
    qvPaintDevice(this).fillRect(clientRect(), m_fill);
}
