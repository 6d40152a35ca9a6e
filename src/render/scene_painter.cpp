// The picture is drawn in tiles, n times as wide and high as it will be, and each block of n × n samples is averaged.
//
// In a tile, the depths of the opaque surfaces come first. Then what is seen through is peeled off from front to back,
// layer by layer, and each adds its colour to what still shows through those before it. The first layer is found by the
// depth test alone, which is faster than a look at the depths before it. The opaque surfaces come last and add theirs
// in the same way. Every step draws the depths alone first and then shades where the depth is equal: else it would
// shade all surfaces that lie behind as well.
#include "render/scene_painter.h"

#include "images/image.h"
#include "render/paint_list.h"
#include "render/render_progress.h"

#include <algorithm>

namespace
{

// Has all state that matters at its defaults, and puts the former one back.
class StateGuard
{
public:
    StateGuard()
    {
        glGetIntegerv(GL_DRAW_FRAMEBUFFER_BINDING, &m_target);
        glPushAttrib(GL_ALL_ATTRIB_BITS);
        glPushClientAttrib(GL_CLIENT_PIXEL_STORE_BIT);
        for (GLenum part : {GL_SCISSOR_TEST, GL_STENCIL_TEST, GL_ALPHA_TEST, GL_COLOR_LOGIC_OP, GL_FRAMEBUFFER_SRGB})
            glDisable(part);
        glPolygonMode(GL_FRONT_AND_BACK, GL_FILL);
        glDepthRange(0, 0.125); // the rest is for faces that are pushed back behind their lines
        glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
        glClearColor(0, 0, 0, 0);
        glPixelStorei(GL_PACK_ALIGNMENT, 4);
        glPixelStorei(GL_PACK_ROW_LENGTH, 0);
        glGenFramebuffers(1, &framebuffer);
    }
    ~StateGuard()
    {
        glBindVertexArray(0);
        glUseProgram(0);
        bindTarget();
        glDeleteFramebuffers(1, &framebuffer);
        glPopClientAttrib();
        glPopAttrib();
    }
    StateGuard(const StateGuard&) = delete;
    StateGuard& operator=(const StateGuard&) = delete;

    void bindTarget() const { glBindFramebuffer(GL_FRAMEBUFFER, GLuint(m_target)); } // the former one

    GLuint framebuffer;

private:
    GLint m_target;
};

class TilePainter
{
public:
    TilePainter(SceneX& scene, const std::vector<RenderItem>& items, const RenderView& view,
                const PaintQuality& quality)
        : m_quality(quality), m_list(scene, items, view, quality)
    {
    }

    // Calls finish(tile, done, count) when a tile's samples are ready to be averaged; true ends it.
    template <class Finish>
    void paint(const PixelArea& part, Finish finish);
    void average(const PixelArea& tile, int x, int y) const; // into the framebuffer that is bound

    const StateGuard state;

private:
    int layerCount() const { return std::min(m_quality.layers, m_list.mostLayers()); }
    int makeBuffers(const PixelArea& part) const;
    void paintTile(const PixelArea& tile) const;
    void paintLayers() const;
    void drawTo(const GLTexture& depths, GLbitfield clear = 0) const;

    const PaintQuality& m_quality;
    PaintList m_list;
    const GLTexture m_colors, m_opaqueDepths, m_hiderDepths, m_layerDepths[2];
};

// ---- Buffers

void makeTexture(const GLTexture& texture, GLenum format, int width, int height)
{
    texture.bind(0);
    glTexImage2D(GL_TEXTURE_2D, 0, GLint(format), width, height, 0,
                 format == GL_DEPTH_COMPONENT32F ? GL_DEPTH_COMPONENT : GL_RGBA, GL_FLOAT, nullptr);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_NEAREST);
}

void TilePainter::drawTo(const GLTexture& depths, GLbitfield clear) const
{
    glBindFramebuffer(GL_FRAMEBUFFER, state.framebuffer);
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, m_colors.name, 0);
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_DEPTH_ATTACHMENT, GL_TEXTURE_2D, depths.name, 0);
    glDrawBuffer(GL_COLOR_ATTACHMENT0);
    if (!clear)
        return;
    glDepthMask(GL_TRUE);
    glClear(clear);
}

// No larger than needed, and only those that something in the present tile needs: now that is the whole part. Answers
// the side of a tile in pixels.
int TilePainter::makeBuffers(const PixelArea& part) const
{
    const int n = m_quality.samples;
    std::vector<const GLTexture*> allDepths{&m_opaqueDepths};
    if (m_list.has(SurfaceKind::LineHider))
        allDepths.push_back(&m_hiderDepths);
    for (int i = 0; i < std::min(layerCount(), 2); i++)
        allDepths.push_back(&m_layerDepths[i]);
    for (int side = 2048; side >= 256; side /= 2) {
        while (glGetError() != GL_NO_ERROR) {
        }
        const int width = std::min(part.width(), side / n) * n, height = std::min(part.height(), side / n) * n;
        makeTexture(m_colors, m_quality.floats ? GL_RGBA16F : GL_RGBA8, width, height);
        for (const GLTexture* depths : allDepths)
            makeTexture(*depths, GL_DEPTH_COMPONENT32F, width, height);
        drawTo(m_opaqueDepths);
        if (glGetError() == GL_NO_ERROR && glCheckFramebufferStatus(GL_FRAMEBUFFER) == GL_FRAMEBUFFER_COMPLETE)
            return side / n;
    }
    throw GLFailure();
}

// ---- Tiles

template <class Finish>
void TilePainter::paint(const PixelArea& part, Finish finish)
{
    const PixelArea all = m_list.area().cut(part);
    if (all.isEmpty() || !m_list.enterTile(all))
        return;
    const int side = makeBuffers(all);
    const int columns = (all.width() + side - 1) / side, count = columns * ((all.height() + side - 1) / side);
    for (int i = 0; i < count; i++) {
        const int x = all.x0 + i % columns * side, y = all.y0 + i / columns * side;
        const PixelArea tile = all.cut({x, y, x + side - 1, y + side - 1});
        if (!m_list.enterTile(tile))
            continue;
        paintTile(tile);
        if (finish(tile, i, count))
            return;
    }
}

void TilePainter::paintTile(const PixelArea& tile) const
{
    glViewport(0, 0, tile.width() * m_quality.samples, tile.height() * m_quality.samples);
    glEnable(GL_DEPTH_TEST);
    glEnable(GL_BLEND);
    glBlendFunc(GL_ONE_MINUS_DST_ALPHA, GL_ONE); // behind what is there
    glLineWidth(float(m_quality.samples));
    glClearDepth(1);
    if (m_list.has(SurfaceKind::LineHider)) {
        drawTo(m_hiderDepths, GL_DEPTH_BUFFER_BIT);
        m_list.drawDepths({SurfaceKind::LineHider});
        m_hiderDepths.bind(HiderDepths);
    }
    drawTo(m_opaqueDepths, GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
    m_list.drawDepths({SurfaceKind::Opaque, SurfaceKind::Matte});
    if (m_list.has(SurfaceKind::SeeThrough)) {
        paintLayers();
        drawTo(m_opaqueDepths);
    }
    m_list.drawColors(SurfaceKind::Opaque);
}

void TilePainter::paintLayers() const
{
    m_opaqueDepths.bind(OpaqueDepths);
    GLuint query, isDrawn = 1;
    glGenQueries(1, &query);
    for (int i = 0, count = layerCount(); i < count; i++) {
        drawTo(m_layerDepths[i % 2], GL_DEPTH_BUFFER_BIT);
        if (i == 0)
            m_list.drawDepths({SurfaceKind::Opaque, SurfaceKind::Matte});
        else
            m_layerDepths[(i + 1) % 2].bind(LayerBefore);
        glBeginQuery(GL_ANY_SAMPLES_PASSED, query);
        m_list.drawDepths({SurfaceKind::SeeThrough}, i > 0);
        glEndQuery(GL_ANY_SAMPLES_PASSED);
        glGetQueryObjectuiv(query, GL_QUERY_RESULT, &isDrawn);
        if (!isDrawn)
            break;
        m_list.drawColors(SurfaceKind::SeeThrough);
    }
    glDeleteQueries(1, &query);
}

void TilePainter::average(const PixelArea& tile, int x, int y) const
{
    const GLuint program = surfaceProgram("#define AVERAGE " + std::to_string(m_quality.samples) + "\n").name;
    glUseProgram(program);
    glUniform2i(glGetUniformLocation(program, "origin"), x, y);
    m_colors.bind(0);
    glViewport(x, y, tile.width(), tile.height());
    glDisable(GL_DEPTH_TEST);
    glDisable(GL_CULL_FACE);
    glDrawArrays(GL_TRIANGLES, 0, 3);
}

// `pixels` from the bottom, four floats each
void addPixels(const PixelArea& tile, const std::vector<float>& pixels, double weight, RasterImage& out)
{
    float* const image = reinterpret_cast<float*>(out.pixelData());
    const float* in = pixels.data();
    for (int y = tile.y0; y <= tile.y1; y++) {
        float* to = image + 4 * (size_t(out.height() - 1 - y) * size_t(out.width()) + size_t(tile.x0));
        for (int x = tile.x0; x <= tile.x1; x++, to += 4, in += 4) {
            to[0] += in[3] * float(weight);
            for (int i = 0; i < 3; i++)
                to[i + 1] += in[i] * float(weight);
        }
    }
}

}

int paintItems(SceneX& scene, const std::vector<RenderItem>& items, const RenderView& view, const PaintQuality& quality,
               RasterImage& out, double weight, const PixelArea* part)
try {
    const PixelArea picture{0, 0, out.width() - 1, out.height() - 1};
    TilePainter painter(scene, items, view, quality);
    const GLTexture averages;
    std::vector<float> pixels;
    painter.paint(part ? picture.cut(*part) : picture, [&](const PixelArea& tile, int done, int count) {
        pixels.resize(4 * size_t(tile.width()) * size_t(tile.height()));
        makeTexture(averages, quality.floats ? GL_RGBA32F : GL_RGBA8, tile.width(), tile.height());
        glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, averages.name, 0);
        glFramebufferTexture2D(GL_FRAMEBUFFER, GL_DEPTH_ATTACHMENT, GL_TEXTURE_2D, 0, 0);
        glDisable(GL_BLEND);
        painter.average(tile, 0, 0);
        glReadPixels(0, 0, tile.width(), tile.height(), GL_RGBA, GL_FLOAT, pixels.data());
        addPixels(tile, pixels, weight, out);
        return renderProgress(done + 1, count);
    });
    return 0;
} catch (const GLFailure&) {
    return -1;
}

int paintItemsOver(SceneX& scene, const std::vector<RenderItem>& items, const RenderView& view,
                   const PaintQuality& quality, int x, int y)
try {
    TilePainter painter(scene, items, view, quality);
    painter.paint({0, 0, int(view.width) - 1, int(view.height) - 1}, [&](const PixelArea& tile, int, int) {
        painter.state.bindTarget();
        glEnable(GL_BLEND);
        glBlendFunc(GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
        painter.average(tile, x + tile.x0, y + tile.y0);
        return false;
    });
    return 0;
} catch (const GLFailure&) {
    return -1;
}
