// A window that OpenGL draws in.
#pragma once

#include "ui/gl_context.h"
#include "ui/window.h"

class qvGLWindow : public qvWindow
{
public:
    // Makes the native window with a context of its own.
    qvGLWindow(const qvRect& frame, qvWindow* parent, const char* title = nullptr, unsigned flags = 0);
    ~qvGLWindow() override;

    const GLContext& context() const { return m_context; } // empty without OpenGL

    void hide() override {} // it vanishes with the panel in which it lies

private:
    GLContext m_context;
};
