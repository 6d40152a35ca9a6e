// The software path: makes the shadow maps of all lights, then shades what the tile rasteriser finds in each pixel.
#pragma once

#include "render/render_context.h"

#include <memory>

class Camera;
class LightX;
class RasterImage;
class SceneX;
class ShadowMap;

// Draws the frame into the image. 0; whether it was stopped is told by the abort flag (see render_progress.h).
int renderSceneSoftware(RasterImage& image, SceneX& scene, const RenderContext& settings);

// Before a frame of any path: directions and, with shadows on, shadow maps of all lights. Polls the progress for each
// light; false when the render was stopped. The maps must be released, also after an exception.
bool prepareRender(SceneX& scene, const RenderContext& settings);
void releaseShadowMaps(SceneX& scene);
struct ShadowMapGuard {
    SceneX& scene;
    ~ShadowMapGuard() { releaseShadowMaps(scene); }
};

// Null for a light that casts none, and when there is nothing to cast one.
std::unique_ptr<ShadowMap> buildShadowMap(SceneX& scene, LightX& light, const RenderContext& settings);

// The pieces of work of a frame. Each answers 0, or -1 when the render was stopped.
struct ShadowBandJob {
    SceneX& scene;
    Camera& camera; // the light's
    RenderContext settings;
    ShadowMap& map;
    PixelArea band;
};
struct RenderTileJob {
    RasterImage& image;
    SceneX& scene;
    RenderContext settings;
};
int renderShadowBand(const ShadowBandJob& job);
int renderImageBand(const RenderTileJob& job);
