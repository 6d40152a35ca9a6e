// The way of a texture into OpenGL.
#include "images/image.h"
#include "render/texture.h"
#include "ui/gl_context.h"

namespace
{
struct TextureName : UploadedTexture {
    GLName name;

    ~TextureName() override
    {
        const GLuint held = name.get();
        const GLContext context = cleanupGLContext();
        if (!held || !context)
            return;
        const GLContextGuard guard(context);
        glDeleteTextures(1, &held);
    }
    void forget() override { name = {}; }
};
}

// Colours go in premultiplied: a mean over clear texels then takes nothing from them.
static GLuint upload(const TextureSampler::Level& level)
{
    const size_t count = size_t(level.width) * size_t(level.height) * size_t(level.channels);
    bool isOpaque = true;
    for (size_t i = 3; i < count && isOpaque && level.channels == 4; i += 4)
        isOpaque = level.pixels[i] == 255;
    std::vector<uint8_t> premultiplied; // an opaque picture needs no copy
    if (!isOpaque) {
        premultiplied.assign(level.pixels, level.pixels + count);
        for (size_t i = 0; i < count; i += 4)
            for (size_t j = i; j < i + 3; j++)
                premultiplied[j] = uint8_t((premultiplied[j] * premultiplied[i + 3] + 127) / 255);
    }

    GLuint name;
    glPushAttrib(GL_TEXTURE_BIT);
    glPushClientAttrib(GL_CLIENT_PIXEL_STORE_BIT);
    glGenTextures(1, &name);
    glBindTexture(GL_TEXTURE_2D, name);
    glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
    // Set first: drivers then make room for the smaller copies at once.
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR_MIPMAP_LINEAR);
    glTexImage2D(GL_TEXTURE_2D, 0, level.channels == 4 ? GL_RGBA8 : GL_RGB8, level.width, level.height, 0,
                 level.channels == 4 ? GL_RGBA : GL_RGB, GL_UNSIGNED_BYTE,
                 isOpaque ? level.pixels : premultiplied.data());
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
    glGenerateMipmap(GL_TEXTURE_2D);
    glPopClientAttrib();
    glPopAttrib();
    return name;
}

unsigned CachedTexture::glTexture()
{
    auto* held = static_cast<TextureName*>(uploaded.get());
    if (held && held->name.get())
        return held->name.get();
    const TextureSampler* pixels = sampler();
    if (!pixels)
        return 0;
    GLint largest = 0;
    glGetIntegerv(GL_MAX_TEXTURE_SIZE, &largest);
    int i = 0;
    while (pixels->level(i).width > largest || pixels->level(i).height > largest)
        i++;
    const TextureSampler::Level level = pixels->level(i);
    auto made = std::make_unique<TextureName>();
    made->name.set(upload(level));
    made->width = level.width << i;
    made->height = level.height << i;
    uploaded = std::move(made);
    return static_cast<TextureName*>(uploaded.get())->name.get();
}
