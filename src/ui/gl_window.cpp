#include "ui/gl_window.h"

qvGLWindow::qvGLWindow(const qvRect& frame, qvWindow* parent, const char* title, unsigned flags)
    : qvWindow(frame, parent, title, flags)
{
    create();
    m_context = attachGLContext(handle());
}

qvGLWindow::~qvGLWindow()
{
    wglDeleteContext(m_context.context);
    ReleaseDC(handle(), m_context.device);
}
