// The window that stands for a long render, whose picture is drawn in its OpenGL context.
#pragma once

#include "ui/gl_context.h"

#include <memory>

class qvGLWindow;

class RenderWindow
{
public:
    RenderWindow(int width, int height, bool show);
    ~RenderWindow();

    // Empty when the window can't be made. An application without such windows has the context for work without any.
    GLContext context() const;

private:
    std::unique_ptr<qvGLWindow> m_window;
};
