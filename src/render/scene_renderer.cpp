// The renderer's settings. frame_render.cpp renders pictures; preview_view.cpp, profile_view.cpp and lighting_view.cpp
// draw the views.
#include "render/scene_renderer.h"

#include "render/mesh_store.h"
#include "render/surface_shader.h"

#include <algorithm>
#include <cmath>
#include <iterator>

VolmoSceneRenderer::VolmoSceneRenderer(bool shadows)
{
    current.shadows = shadows;
    current.shadowMapSize = 512;
}

void VolmoSceneRenderer::releaseDrawingCache()
{
    const GLContextGuard guard(cleanupGLContext());
    if (guard)
        meshStore().clear();
}

void deleteSharedGLContexts()
{
    if (const GLContext context = cleanupGLContext()) {
        const GLContextGuard guard(context);
        meshStore().clear();
        deleteSurfacePrograms();
    }
    endGLGeneration();
}

// ---- Menu items

static constexpr double pixelAspects[] = {1, 0.9, 1.2, 1.07, 1.42, 1.33, 1.5, 2, 0.95, 1.9};
static constexpr double softnesses[] = {0, 0.6, 1, 1.5}; // of each level from 2 to 5

static bool isNear(double a, double b)
{
    return std::abs(a - b) <= 0.01;
}

void VolmoSceneRenderer::setPixelAspectPreset(int item)
{
    if (item >= 1 && item <= int(std::size(pixelAspects)) && !m_sizeFromHost)
        current.pixelAspect = pixelAspects[item - 1];
}

int VolmoSceneRenderer::pixelAspectPreset() const
{
    const double* found = std::find_if(std::begin(pixelAspects), std::end(pixelAspects),
                                       [&](double aspect) { return isNear(aspect, current.pixelAspect); });
    return found == std::end(pixelAspects) ? 1 : int(found - pixelAspects) + 1;
}

void VolmoSceneRenderer::setAntiAliasPreset(int item)
{
    if (item < 1 || item > 17)
        return;
    current.aaLevel = item == 1 ? 1 : 2 + (item - 2) / 4;
    current.softness = item == 1 ? 0 : softnesses[(item - 2) % 4];
}

int VolmoSceneRenderer::antiAliasPreset() const
{
    for (int item = 2; item <= 17; item++)
        if (current.aaLevel == 2 + (item - 2) / 4 && isNear(current.softness, softnesses[(item - 2) % 4]))
            return item;
    return 1;
}

void VolmoSceneRenderer::setFrameSize(double width, double height, bool fromHost)
{
    if (m_sizeFromHost && !fromHost)
        return;
    m_sizeFromHost = fromHost;
    if (fromHost)
        current.pixelAspect = 1;
    current.outputWidth = current.fullWidth = width;
    current.outputHeight = current.fullHeight = height;
}

// ---- Contexts

static void setOutput(RenderContext& context, double width, double height)
{
    context.outputWidth = width;
    context.outputHeight = height;
    context.restrictToRect = false;
}

// The picture is the whole frame.
static void setFrame(RenderContext& context, double width, double height)
{
    setOutput(context, width, height);
    context.fullWidth = width;
    context.fullHeight = height;
    context.pixelAspect = 1;
}

static void clearOverlays(RenderContext& context)
{
    context.dropX = context.dropY = context.dropWidth = context.dropHeight = -1;
    context.bandX0 = context.bandY0 = context.bandX1 = context.bandY1 = -1;
}

int VolmoSceneRenderer::prepareFinalRender(RenderContext& context, SceneX*, double width, double height,
                                           double pixelAspect)
{
    setOutput(context, width, height);
    clearOverlays(context);
    context.pixelAspect = pixelAspect;
    context.showBusyCursor = true;
    return 2;
}

void VolmoSceneRenderer::preparePreviewRender(RenderContext& context, SceneX* scene, double width, double height)
{
    prepareFinalRender(context, scene, width, height, 1);
    setFrame(context, width, height);
    context.blurShutter = 0; // as in the host's frame
}

void VolmoSceneRenderer::prepareSwatchRender(RenderContext& context, SceneX*, double width, double height)
{
    context = RenderContext();
    context.background = current.background;
    context.middleFrame = true;
    setFrame(context, width, height);
}

void VolmoSceneRenderer::prepareDirectionPreviewRender(RenderContext& context, SceneX* scene, double width,
                                                       double height)
{
    prepareSwatchRender(context, scene, width, height);
    context.keepPremultiplied = true;
    context.highQualityGL = false;
}

void VolmoSceneRenderer::prepareDraftPreview(RenderContext& context, SceneX*, double width, double height)
{
    setOutput(context, width, height);
    context.rendererType = RenderContext::OpenGL;
}

void VolmoSceneRenderer::prepareProfileView(RenderContext& context, SceneX*, double width, double height)
{
    context = current;
    setFrame(context, width, height);
    clearOverlays(context);
    context.rendererType = RenderContext::OpenGL;
    context.displayPathType = 4;
    context.groundPlane = context.alphaCheckers = context.actionSafe = context.titleSafe = false;
    context.lowerThird = context.upperThird = context.fieldGrid = context.inside4x3 = false;
}

void VolmoSceneRenderer::prepareLightingPreview(RenderContext& context, SceneX* scene, double width, double height)
{
    prepareProfileView(context, scene, width, height);
}
