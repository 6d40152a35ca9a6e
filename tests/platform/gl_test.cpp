// OpenGL windows: frames reach the window, whatever state the program has set, and all contexts share their objects.
#include "platform/core.h"
#include "platform/own.h"

#include <GL/gl.h>
#include <gtest/gtest.h>

namespace
{

struct GlWindow {
    HWND top, view;
    HDC device;
    HGLRC context;

    GlWindow()
    {
        WNDCLASSEX c{};
        c.lpfnWndProc = DefWindowProc;
        c.lpszClassName = "Plain";
        RegisterClassEx(&c);
        top = CreateWindowEx(0, "Plain", "", WS_VISIBLE, 0, 0, 60, 60, nullptr, nullptr, nullptr, nullptr);
        view = CreateWindowEx(0, "Plain", "", WS_CHILD | WS_VISIBLE, 10, 10, 20, 20, top, nullptr, nullptr, nullptr);
        device = GetDC(view);
        PIXELFORMATDESCRIPTOR format{};
        SetPixelFormat(device, ChoosePixelFormat(device, &format), &format);
        context = wglCreateContext(device);
        EXPECT_TRUE(wglMakeCurrent(device, context));
    }
    ~GlWindow()
    {
        wglDeleteContext(context);
        DestroyWindow(top);
    }
    COLORREF pixel(int x, int y) const { return plat::toPixel(plat::windowOf(top)->image->pixel(x, y)); }
};

void fillUpperHalf(int size)
{
    glEnable(GL_SCISSOR_TEST);
    glScissor(0, size / 2, size, size / 2); // from the bottom
    glClearColor(1, 0, 0, 1);
    glClear(GL_COLOR_BUFFER_BIT);
}

}

TEST(OpenGl, FramesAppearUprightWhateverTheStateIs)
{
    GlWindow w;
    fillUpperHalf(20);
    glPixelStorei(GL_PACK_ROW_LENGTH, 5);
    glPixelStorei(GL_PACK_SKIP_ROWS, 3);
    glReadBuffer(GL_NONE);
    EXPECT_TRUE(SwapBuffers(w.device));
    EXPECT_EQ(w.pixel(15, 12), RGB(255, 0, 0));
    EXPECT_EQ(w.pixel(15, 28), RGB(0, 0, 0));
    EXPECT_EQ(w.pixel(15, 5), RGB(0, 0, 0)); // outside the view
    GLint length = 0;
    glGetIntegerv(GL_PACK_ROW_LENGTH, &length);
    EXPECT_EQ(length, 5);

    MoveWindow(w.view, 10, 10, 40, 40, TRUE);
    wglMakeCurrent(w.device, w.context);
    fillUpperHalf(40);
    SwapBuffers(w.device);
    EXPECT_EQ(w.pixel(45, 25), RGB(255, 0, 0));
}

TEST(OpenGl, AllContextsShareTheirObjects)
{
    GlWindow first, second;
    wglMakeCurrent(first.device, first.context);
    const GLuint list = glGenLists(1);
    glNewList(list, GL_COMPILE);
    glEndList();
    wglMakeCurrent(second.device, second.context);
    EXPECT_TRUE(glIsList(list));
    wglDeleteContext(second.context);
    EXPECT_EQ(wglGetCurrentContext(), nullptr);
    EXPECT_EQ(wglGetCurrentDC(), nullptr);
}
