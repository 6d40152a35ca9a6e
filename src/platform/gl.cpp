// OpenGL windows. Each has an off-screen buffer of its size; SwapBuffers copies that into the window's image, so the
// same picture appears with and without a display.
#include "platform/context.h"
#include "platform/core.h"

#define EGL_NO_X11
#include <EGL/egl.h>
#include <EGL/eglext.h>
#include <GL/gl.h>

#include <algorithm>
#include <iterator>

using namespace plat;

namespace
{

EGLDisplay display = EGL_NO_DISPLAY;
EGLConfig config;
EGLContext hidden = EGL_NO_CONTEXT; // all others share lists and textures through it; it goes with the last one

struct GlContext {
    EGLContext context;
};
HandleTable<GlContext> contexts;

struct FrameBuffer {
    int width, height;
    EGLSurface surface;

    FrameBuffer(int w, int h) : width(std::max(1, w)), height(std::max(1, h))
    {
        const EGLint size[] = {EGL_WIDTH, width, EGL_HEIGHT, height, EGL_NONE};
        surface = eglCreatePbufferSurface(display, config, size);
    }
    ~FrameBuffer() { eglDestroySurface(display, surface); }
};

struct {
    HDC device = nullptr;
    HGLRC context = nullptr;
    std::shared_ptr<FrameBuffer> buffer;
} current;

EGLContext makeContext()
{
    const EGLint wanted[] = {EGL_CONTEXT_MAJOR_VERSION,
                             3,
                             EGL_CONTEXT_MINOR_VERSION,
                             3,
                             EGL_CONTEXT_OPENGL_PROFILE_MASK,
                             EGL_CONTEXT_OPENGL_COMPATIBILITY_PROFILE_BIT,
                             EGL_NONE};
    return eglCreateContext(display, config, hidden, wanted);
}

bool openWith(EGLDisplay found)
{
    const EGLint wanted[] = {EGL_SURFACE_TYPE,
                             EGL_PBUFFER_BIT,
                             EGL_RENDERABLE_TYPE,
                             EGL_OPENGL_BIT,
                             EGL_RED_SIZE,
                             8,
                             EGL_GREEN_SIZE,
                             8,
                             EGL_BLUE_SIZE,
                             8,
                             EGL_ALPHA_SIZE,
                             8,
                             EGL_DEPTH_SIZE,
                             24,
                             EGL_STENCIL_SIZE,
                             8,
                             EGL_NONE};
    EGLint count = 0;
    if (!eglInitialize(found, nullptr, nullptr))
        return false;
    display = found;
    if (eglBindAPI(EGL_OPENGL_API) && eglChooseConfig(display, wanted, &config, 1, &count) && count)
        hidden = makeContext();
    if (hidden != EGL_NO_CONTEXT)
        return true;
    eglTerminate(display);
    display = EGL_NO_DISPLAY;
    return false;
}

// The first card may be too old, or have no driver that draws off the screen. The last device is OpenGL in software.
bool open()
{
    if (openWith(eglGetPlatformDisplay(EGL_PLATFORM_SURFACELESS_MESA, EGL_DEFAULT_DISPLAY, nullptr)))
        return true;
    EGLDeviceEXT devices[16];
    EGLint count = 0;
    if (const auto list = PFNEGLQUERYDEVICESEXTPROC(eglGetProcAddress("eglQueryDevicesEXT")))
        list(EGLint(std::size(devices)), devices, &count);
    for (int i = 0; i < count; i++)
        if (openWith(eglGetPlatformDisplay(EGL_PLATFORM_DEVICE_EXT, devices[i], nullptr)))
            return true;
    logLine("OpenGL is not available: previews stay empty");
    return false;
}

// The buffer of the window that a drawing context belongs to, in its present size. The screen has one of 1 × 1.
std::shared_ptr<FrameBuffer> bufferOf(HDC device)
{
    static std::shared_ptr<void>& ofScreen = *new std::shared_ptr<void>;
    const Context* context = contextOf(device);
    Window* window = context && context->window ? windowOf(context->window) : nullptr;
    std::shared_ptr<void>& kept = window ? window->frameBuffer : ofScreen;
    const int width = std::max(1, window ? window->width() : 1), height = std::max(1, window ? window->height() : 1);
    auto buffer = std::static_pointer_cast<FrameBuffer>(kept);
    if (!buffer || buffer->width != width || buffer->height != height)
        kept = buffer = std::make_shared<FrameBuffer>(width, height);
    return buffer;
}

bool bind(EGLSurface surface, EGLContext context)
{
    return eglMakeCurrent(display, surface, surface, context);
}

void restoreCurrent()
{
    const GlContext* context = contexts.find(current.context);
    if (context && current.buffer)
        bind(current.buffer->surface, context->context);
    else
        bind(EGL_NO_SURFACE, EGL_NO_CONTEXT);
}

}

// Every format asked for is granted: all windows have the same one.
int ChoosePixelFormat(HDC device, const PIXELFORMATDESCRIPTOR*)
{
    return contextOf(device) ? 1 : 0;
}

BOOL SetPixelFormat(HDC device, int, const PIXELFORMATDESCRIPTOR*)
{
    return contextOf(device) != nullptr;
}

HGLRC wglCreateContext(HDC device)
{
    static const bool isOpen = open();
    if (!contextOf(device) || !isOpen)
        return nullptr;
    if (hidden == EGL_NO_CONTEXT)
        hidden = makeContext();
    const EGLContext made = hidden == EGL_NO_CONTEXT ? EGL_NO_CONTEXT : makeContext();
    if (made == EGL_NO_CONTEXT)
        return nullptr;
    return static_cast<HGLRC>(contexts.add(std::make_unique<GlContext>(GlContext{made})));
}

BOOL wglShareLists(HGLRC one, HGLRC other)
{
    return contexts.find(one) && contexts.find(other);
}

BOOL wglMakeCurrent(HDC device, HGLRC handle)
{
    const GlContext* context = contexts.find(handle);
    if (!handle || !context || !contextOf(device)) {
        current = {};
        if (display != EGL_NO_DISPLAY)
            bind(EGL_NO_SURFACE, EGL_NO_CONTEXT);
        return !handle;
    }
    auto buffer = bufferOf(device);
    if ((buffer != current.buffer || handle != current.context) && !bind(buffer->surface, context->context))
        return FALSE;
    current = {device, handle, buffer};
    return TRUE;
}

BOOL wglDeleteContext(HGLRC handle)
{
    if (handle && handle == current.context)
        wglMakeCurrent(nullptr, nullptr);
    const auto context = contexts.take(handle);
    if (!context)
        return FALSE;
    eglDestroyContext(display, context->context);
    if (contexts.all().empty()) {
        eglDestroyContext(display, hidden);
        hidden = EGL_NO_CONTEXT;
    }
    return TRUE;
}

HGLRC wglGetCurrentContext()
{
    return current.context;
}

HDC wglGetCurrentDC()
{
    return current.device;
}

BOOL SwapBuffers(HDC device)
{
    const Context* context = contextOf(device);
    Window* window = context && context->window ? windowOf(context->window) : nullptr;
    const auto buffer = window ? std::static_pointer_cast<FrameBuffer>(window->frameBuffer) : nullptr;
    if (!buffer || hidden == EGL_NO_CONTEXT)
        return FALSE;
    // Read through the hidden context: what the program has bound or set neither matters nor changes.
    std::vector<uint32_t> pixels(size_t(buffer->width) * buffer->height);
    const bool read = bind(buffer->surface, hidden);
    if (read)
        glReadPixels(0, 0, buffer->width, buffer->height, GL_BGRA, GL_UNSIGNED_BYTE, pixels.data());
    restoreCurrent();
    if (!read)
        return FALSE;
    BITMAPINFO info{}; // rows from the bottom, as OpenGL has them
    info.bmiHeader = {sizeof info.bmiHeader, buffer->width, buffer->height, 1, 32, BI_RGB, 0, 0, 0, 0, 0};
    HDC target = GetDC(context->window);
    SetDIBitsToDevice(target, 0, 0, buffer->width, buffer->height, 0, 0, 0, buffer->height, pixels.data(), &info,
                      DIB_RGB_COLORS);
    ReleaseDC(context->window, target);
    showChanges();
    return TRUE;
}
