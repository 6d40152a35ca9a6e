// Renders a picture of a scene, by one of three paths.
//
// All of them add premultiplied colours to an image of floats. What comes after them is the same for all: blur,
// background, and straight colours within their range.
#include "images/image.h"
#include "render/motion_blur.h"
#include "render/render_host.h"
#include "render/render_progress.h"
#include "render/render_window.h"
#include "render/scene_painter.h"
#include "render/scene_renderer.h"
#include "render/software_render.h"
#include "render/surface_shader.h"
#include "render/texture.h"
#include "scene/camera.h"
#include "scene/light.h"
#include "scene/scene.h"
#include "ui/alerts.h"
#include "ui/gl_context.h"

#include <algorithm>
#include <climits>
#include <cmath>
#include <cstring>
#include <optional>

// ---- Paths

static bool canUseOpenGL(SceneX& scene)
{
    int lights = 0;
    for (int i = 0; i < scene.lightCount(); i++)
        lights += scene.lightAt(i)->isEnabled();
    return glCapability() && lights <= LightBlock::maxLights;
}

// False when the driver can't do it. In 8 bits there is a single pass: the colours of several would lose too much.
static bool drawWithOpenGL(SceneX& scene, const RenderContext& context, const GLContext& gl, bool floats,
                           RasterImage& image)
{
    const GLContextGuard guard(gl);
    if (!guard)
        return false;
    PaintQuality quality;
    quality.samples = std::clamp(context.aaLevel, 1, 8);
    quality.layers = 16;
    quality.floats = floats;
    quality.mipmaps = context.highQualityTextures;
    quality.mode = context.glRenderMode;
    const PixelArea* part = context.restrictToRect ? &context.outputRect : nullptr;

    MotionPasses passes(scene, context);
    for (int i = 0; i < passes.count(); i++) {
        passes.enter(i);
        const ShadowMapGuard maps{scene};
        if (!prepareRender(scene, context))
            break;
        std::vector<RenderItem> items;
        collectRenderItems(scene, context, false, items);
        const RenderView view = viewOfPicture(*renderCamera(scene, context), context);
        if (paintItems(scene, items, view, quality, image, 1.0 / passes.count(), part))
            return false;
    }
    return true;
}

static void addPass(const RasterImage& pass, float weight, RasterImage& image)
{
    const float* from = reinterpret_cast<const float*>(pass.pixelData());
    float* to = reinterpret_cast<float*>(image.pixelData());
    for (size_t i = 0, count = 4 * size_t(image.width()) * size_t(image.height()); i < count; i++)
        to[i] += from[i] * weight;
}

static void drawInSoftware(SceneX& scene, RenderContext context, RasterImage& image)
{
    context.keepPremultiplied = true;
    context.softness = 0; // all passes are blurred at once
    MotionPasses passes(scene, context);
    if (passes.count() == 1) {
        renderSceneSoftware(image, scene, context);
        return;
    }
    for (int i = 0; i < passes.count() && !renderProgress(i, passes.count()); i++) {
        passes.enter(i);
        RasterImage pass(image.width(), image.height(), ARGBFloat);
        renderSceneSoftware(pass, scene, context);
        addPass(pass, 1 / float(passes.count()), image);
    }
}

// False when there is no window to draw it in.
static bool drawFrame(SceneX& scene, RenderContext context, RasterImage& image)
{
    if (context.rendererType == RenderContext::OpenGL && canUseOpenGL(scene)) {
        bool isDrawn;
        if (context.highQualityGL && glCapability() == 2) {
            const RenderWindow window(image.width(), image.height(), !context.hideRenderWindow);
            if (!window.context()) {
                attentionBox("Unable to create temporary OpenGL render window.");
                return false;
            }
            isDrawn = drawWithOpenGL(scene, context, window.context(), true, image);
        } else {
            context.blurShutter = 0;
            isDrawn = drawWithOpenGL(scene, context, renderGLContext(), false, image);
        }
        if (isDrawn)
            return true;
        image.createPixels(image.width(), image.height(), ARGBFloat);
    }
    drawInSoftware(scene, context, image);
    return true;
}

// ---- After them

static void layOverBackground(RasterImage& image, SceneX& scene, const RenderContext& context)
{
    if (CachedTexture* texture = backgroundTexture(scene, context)) {
        RasterImage picture(image.width(), image.height(), ARGBFloat);
        picture.resampleFrom(*texture->image());
        image.compositeOver(picture, false, true);
    }
    std::vector<ColorF> row(size_t(image.width()));
    const float a = context.background.a;
    for (int y = 0; y < image.height(); y++) {
        image.readRow(y, row.data());
        for (ColorF& color : row)
            color.addBehind(context.background * ColorF{a, a, a, 1});
        image.writeRow(y, row.data());
    }
}

static void finishPixels(RasterImage& image, bool keepPremultiplied)
{
    static constexpr float clear[4] = {};
    const auto inRange = [](float value) { return std::isfinite(value) ? std::clamp(value, 0.0f, 1.0f) : 0; };
    float* pixel = reinterpret_cast<float*>(image.pixelData());
    const float* const end = pixel + 4 * size_t(image.width()) * size_t(image.height());
    bool isOpaque = true;
    for (; pixel < end; pixel += 4) {
        if (!std::memcmp(pixel, clear, sizeof clear)) { // most often; memory that isn't written to costs least
            isOpaque = false;
            continue;
        }
        const float alpha = pixel[0] = inRange(pixel[0]);
        isOpaque = isOpaque && alpha == 1;
        const float share = keepPremultiplied ? 1 : alpha;
        for (int i = 1; i < 4; i++)
            pixel[i] = alpha > 0 ? inRange(pixel[i] / share) : 0;
    }
    image.hasTransparency = !isOpaque;
    image.premultiplied = keepPremultiplied;
}

// ---- The whole

RasterImage* VolmoSceneRenderer::render(SceneX* scene, const RenderContext& context)
{
    const double width = context.outputWidth, height = context.outputHeight;
    if (!scene || !(width >= 1 && width <= INT_MAX && height >= 1 && height <= INT_MAX) ||
        !renderCamera(*scene, context))
        return nullptr;

    setRenderAbort(false, 0);
    std::optional<PatientRender> patience;
    if (context.showBusyCursor) { // not for swatches
        patience.emplace();
        scene->mergeDuplicateImageFiles(nullptr, nullptr, false);
    }
    if (scene == renderHost().currentScene())
        renderHost().applyTrackVisibility();

    auto image = std::make_unique<RasterImage>(int(width), int(height), ARGBFloat);
    image->premultiplied = true;
    if (!drawFrame(*scene, context, *image) || renderProgress(1, 1))
        return nullptr;
    if (context.softness > 0)
        image->blur(context.softness);
    if (context.noAlphaMask)
        layOverBackground(*image, *scene, context);
    finishPixels(*image, context.keepPremultiplied);
    return image.release();
}
