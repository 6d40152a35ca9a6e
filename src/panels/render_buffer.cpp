#include "panels/render_buffer.h"

#include "ui/device.h"

VolmoGLRenderWindow::VolmoGLRenderWindow(const qvRect& frame, const char* title, const ColorF& fill)
    : qvGLWindow(frame, nullptr, title, Popup | Hidden),
      m_fill(int(fill.r * 65535), int(fill.g * 65535), int(fill.b * 65535))
{
    moveOnScreen(frame.left(), frame.top());
}

void VolmoGLRenderWindow::onPaint()
{
    qvPaintDevice(this).fillRect(clientRect(), m_fill);
}
