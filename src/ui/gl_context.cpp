#include "ui/gl_context.h"

#include <algorithm>

static GLContext shared, forRenders;
static int generation = 1;

// ---- Contexts

static GLContext makeContext(HWND window)
{
    const HDC device = GetDC(window);
    const HGLRC context = wglCreateContext(device);
    if (!context) {
        ReleaseDC(window, device);
        return {};
    }
    if (shared)
        wglShareLists(shared.context, context);
    return {device, context};
}

GLContext sharedGLContext()
{
    if (!shared)
        shared = makeContext(nullptr);
    return shared;
}

GLContext renderGLContext()
{
    if (!forRenders && sharedGLContext())
        forRenders = makeContext(nullptr);
    return forRenders;
}

GLContext cleanupGLContext()
{
    return forRenders ? forRenders : shared;
}

bool setOpenGLPixelFormat(HWND window)
{
    const HDC device = GetDC(window);
    PIXELFORMATDESCRIPTOR wanted{};
    wanted.nSize = sizeof wanted;
    wanted.nVersion = 1;
    wanted.dwFlags = PFD_DOUBLEBUFFER | PFD_DRAW_TO_WINDOW | PFD_SUPPORT_OPENGL;
    wanted.iPixelType = PFD_TYPE_RGBA;
    wanted.cColorBits = 32;
    wanted.cAlphaBits = 8;
    wanted.cDepthBits = 32;
    const int format = device ? ChoosePixelFormat(device, &wanted) : 0;
    const bool isSet = format && SetPixelFormat(device, format, &wanted);
    ReleaseDC(window, device);
    return isSet;
}

GLContext attachGLContext(HWND window)
{
    return sharedGLContext() && setOpenGLPixelFormat(window) ? makeContext(window) : GLContext();
}

void endGLGeneration()
{
    for (GLContext* context : {&forRenders, &shared}) {
        wglDeleteContext(context->context);
        ReleaseDC(nullptr, context->device);
        *context = {};
    }
    generation++;
}

int glGeneration()
{
    return generation;
}

GLContextGuard::GLContextGuard(const GLContext& context)
    : m_former{wglGetCurrentDC(), wglGetCurrentContext()},
      m_isCurrent(context && wglMakeCurrent(context.device, context.context))
{
}

GLContextGuard::~GLContextGuard()
{
    wglMakeCurrent(m_former.device, m_former.context);
}

// ---- Capability

static bool canDrawInto(GLint format)
{
    GLuint texture, buffer;
    glGenTextures(1, &texture);
    glBindTexture(GL_TEXTURE_2D, texture);
    glTexImage2D(GL_TEXTURE_2D, 0, format, 16, 16, 0, GL_RGBA, GL_FLOAT, nullptr);
    glGenFramebuffers(1, &buffer);
    glBindFramebuffer(GL_FRAMEBUFFER, buffer);
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, texture, 0);
    const bool can = glCheckFramebufferStatus(GL_FRAMEBUFFER) == GL_FRAMEBUFFER_COMPLETE;
    glDeleteFramebuffers(1, &buffer);
    glDeleteTextures(1, &texture);
    return can;
}

static int probe()
{
    const GLContextGuard guard(renderGLContext());
    GLint major = 0, minor = 0;
    if (!guard)
        return 0;
    glGetIntegerv(GL_MAJOR_VERSION, &major);
    glGetIntegerv(GL_MINOR_VERSION, &minor);
    if (10 * major + minor < 33 || !canDrawInto(GL_RGBA8))
        return 0; // float textures can be read since version 3.0
    return canDrawInto(GL_RGBA16F) && canDrawInto(GL_RGBA32F) ? 2 : 1;
}

static int limit = 2;

int glCapability()
{
    static const int found = probe();
    return std::min(found, limit);
}

void limitGLCapability(int level)
{
    limit = level;
}
