// OpenGL contexts, and what the driver can do.
//
// All contexts share textures, buffers and programs; framebuffer and vertex array objects belong to the one in which
// they were made. Two hidden contexts exist for the whole process, until endGLGeneration().
#pragma once

#include "platform/api.h"

#define GL_GLEXT_PROTOTYPES
#include <GL/gl.h>

struct GLContext {
    HDC device = nullptr;
    HGLRC context = nullptr;

    explicit operator bool() const { return context; }
};

GLContext sharedGLContext();  // all others share with it. Made at first use; empty without OpenGL
GLContext renderGLContext();  // for work without a window. The same
GLContext cleanupGLContext(); // one of the two, to delete names with; empty when neither has been made

// A window's own context, which whoever asks keeps and deletes; empty without OpenGL.
GLContext attachGLContext(HWND window);
bool setOpenGLPixelFormat(HWND window); // a second call changes nothing and answers true

// Deletes the two contexts. Whoever keeps meshes or programs frees them first: see render/scene_renderer.h.
void endGLGeneration();
int glGeneration(); // counts the calls

// Makes a context current, and the former one again at its end.
class GLContextGuard
{
public:
    explicit GLContextGuard(const GLContext& context);
    ~GLContextGuard();
    GLContextGuard(const GLContextGuard&) = delete;
    GLContextGuard& operator=(const GLContextGuard&) = delete;

    explicit operator bool() const { return m_isCurrent; }

private:
    GLContext m_former;
    bool m_isCurrent;
};

// A texture, buffer or program. One of an older generation counts as not made.
struct GLName {
    GLuint name = 0;
    int generation = 0;

    GLuint get() const { return generation == glGeneration() ? name : 0; }
    void set(GLuint value) { name = value, generation = glGeneration(); }
};

// 0: the software path alone; 1: OpenGL 3.3 with framebuffers and float textures; 2: these can be drawn into, too.
int glCapability();
void limitGLCapability(int level); // for tests
