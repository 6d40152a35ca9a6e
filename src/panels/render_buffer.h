// The window in whose OpenGL context the frame for the image host is drawn. It is only shown when the user wants to see
// that a render is under way.
#pragma once

#include "core/color.h"
#include "ui/gl_window.h"

class VolmoGLRenderWindow : public qvGLWindow
{
public:
    VolmoGLRenderWindow(const qvRect& frame, const char* title, const ColorF& fill); // on the screen, hidden

    void onPaint() override;

private:
    qvColor m_fill;
};
