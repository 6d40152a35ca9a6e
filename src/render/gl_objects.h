// Objects of OpenGL that live as long as their C++ ones. A context must be current.
#pragma once

#include "ui/gl_context.h"

class GLTexture
{
public:
    GLTexture() { glGenTextures(1, &name); }
    GLTexture(const GLTexture&) = delete;
    GLTexture& operator=(const GLTexture&) = delete;
    ~GLTexture() { glDeleteTextures(1, &name); }

    // Binds it to a texture unit.
    void bind(int unit, GLenum target = GL_TEXTURE_2D) const
    {
        glActiveTexture(GLenum(GL_TEXTURE0 + unit));
        glBindTexture(target, name);
    }
    GLuint name;
};

class GLBuffer
{
public:
    GLBuffer() { glGenBuffers(1, &name); }
    GLBuffer(const GLBuffer&) = delete;
    GLBuffer& operator=(const GLBuffer&) = delete;
    ~GLBuffer() { glDeleteBuffers(1, &name); }

    template <class Container>
    void fill(const Container& data) const
    {
        glBindBuffer(GL_COPY_WRITE_BUFFER, name); // no drawing state hangs on this target
        glBufferData(GL_COPY_WRITE_BUFFER, GLsizeiptr(data.size() * sizeof data[0]), data.data(), GL_STREAM_DRAW);
    }
    GLuint name;
};

class GLVertexArray
{
public:
    GLVertexArray() { glGenVertexArrays(1, &name); }
    GLVertexArray(const GLVertexArray&) = delete;
    GLVertexArray& operator=(const GLVertexArray&) = delete;
    ~GLVertexArray() { glDeleteVertexArrays(1, &name); }

    // Attribute i reads floats from the buffer given, `stride` bytes from one vertex to the next.
    void read(GLuint i, int floats, GLuint buffer, size_t stride, size_t offset) const
    {
        glBindVertexArray(name);
        glBindBuffer(GL_ARRAY_BUFFER, buffer);
        glEnableVertexAttribArray(i);
        glVertexAttribPointer(i, floats, GL_FLOAT, GL_FALSE, GLsizei(stride), reinterpret_cast<const void*>(offset));
    }
    GLuint name;
};
