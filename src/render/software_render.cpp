#include "render/software_render.h"

#include "images/image.h"
#include "render/fragment_shading.h"
#include "render/line_renderer.h"
#include "render/render_progress.h"
#include "render/render_view.h"
#include "render/shadow_map.h"
#include "scene/camera.h"
#include "scene/light.h"
#include "scene/object.h"
#include "scene/scene.h"
#include "scene/shading.h"

#include <algorithm>

int renderSceneSoftware(RasterImage& image, SceneX& scene, const RenderContext& settings)
{
    setRenderAbort(false, 0);
    const ShadowMapGuard guard{scene};
    if (prepareRender(scene, settings) && !renderImageBand({image, scene, settings}) && settings.softness > 0)
        image.blur(settings.softness);
    return 0;
}

// ---- Lights

bool prepareRender(SceneX& scene, const RenderContext& settings)
{
    releaseShadowMaps(scene);
    for (int i = 0; i < scene.lightCount(); i++) {
        LightX& light = *scene.lightAt(i);
        if (light.isEnabled()) {
            light.updateDirection();
            if (settings.shadows && light.isShadowOn())
                light.setShadowMap(buildShadowMap(scene, light, settings).release());
        }
        if (renderProgress(0, 0))
            return false;
    }
    return true;
}

void releaseShadowMaps(SceneX& scene)
{
    for (int i = 0; i < scene.lightCount(); i++) {
        LightX& light = *scene.lightAt(i);
        delete light.getShadowMap();
        light.setShadowMap(nullptr);
    }
}

// Places the light's camera in front of all that may cast a shadow; false when there is nothing.
static bool frameObjects(SceneX& scene, const RenderContext& settings, Camera& camera, Box3& box)
{
    Matrix4 toLight;
    invertMatrix(toLight, camera.transform().matrix());
    std::vector<RenderItem> items;
    collectRenderItems(scene, settings, false, items);
    for (const RenderItem& item : items)
        box.merge(transformBox(item.bounds, toLight));
    const double width = box.xmax - box.xmin, height = box.ymax - box.ymin, depth = box.zmax - box.zmin;
    if (!(width > 0 && height > 0 && depth > 0))
        return false;
    const double margin = 0.05 * depth;
    toLight =
        toLight * Matrix4().setTranslation(-(box.xmin + width / 2), -(box.ymin + height / 2), -(box.zmax + margin));
    box = {-width / 2, width / 2, -height / 2, height / 2, 0, depth + margin};

    Matrix4 place;
    invertMatrix(place, toLight);
    camera.transform().setMatrix(place);
    camera.setProjection(Camera::ORTHOGRAPHIC);
    camera.setOrthoWidth(width);
    camera.setAspect(width / height);
    return true;
}

static bool hasFadingObjects(SceneX& scene)
{
    for (int i = 0; i < scene.objectCount(); i++)
        if (scene.objectAt(i)->opacity > 0 && scene.objectAt(i)->opacity < 1)
            return true;
    return false;
}

std::unique_ptr<ShadowMap> buildShadowMap(SceneX& scene, LightX& light, const RenderContext& settings)
{
    const bool isDirectional = light.getType() == LightX::DIRECTIONAL;
    if (!isDirectional && light.getType() != LightX::SPOT)
        return nullptr;
    CameraX camera(&scene, "shadowmapLight");
    camera.setMode(Camera::TRANSFORM);
    Matrix4 place = light.worldMatrix();
    Box3 box;
    double inner, outer;
    light.getAngles(inner, outer);
    if (isDirectional) {
        std::fill_n(place.m[3], 3, 0);
        camera.transform().setMatrix(place);
        if (!frameObjects(scene, settings, camera, box))
            return nullptr;
    } else {
        camera.transform().setMatrix(place);
        camera.setAperture(1);
        camera.setFieldOfView(std::min(2 * outer, 160.0));
    }

    constexpr int most = 4096, evenSoftness = 6;
    int side = std::clamp(settings.shadowMapSize, 16, most), softness = light.getShadowSoftness();
    if (softness < evenSoftness && hasFadingObjects(scene)) { // cells so small that one doesn't see which are covered
        side = std::min(side * evenSoftness / softness, most);
        softness = evenSoftness;
    }
    auto map = std::make_unique<ShadowMap>(isDirectional, camera.worldMatrix(), side, side, softness);
    if (isDirectional)
        map->setBounds(box.xmin, box.ymin, box.zmin, box.xmax, box.ymax, box.zmax);
    else
        map->setSpot(outer, camera.getLens());
    renderShadowBand({scene, camera, settings, *map, {0, 0, side - 1, side - 1}});
    return map;
}

// A cell holds the middle between the two depths that are listed of the nearest solid. So no side of it lies in its own
// shadow, and what has nothing behind it needs none.
int renderShadowBand(const ShadowBandJob& job)
{
    RenderContext settings;
    settings.outputWidth = job.map.width;
    settings.outputHeight = job.map.height;
    settings.selectedOnly = job.settings.selectedOnly;
    settings.restrictToRect = true;
    settings.outputRect = job.band;
    LineRenderer renderer(job.scene, settings, &job.camera, true);
    for (int i = 0; i < renderer.tileCount(); i++) {
        const RenderTile& tile = renderer.tile(i);
        const PixelArea area = job.band.cut({tile.x0, tile.y0, tile.x1, tile.y1});
        for (int y = area.y0; y <= area.y1; y++)
            for (int x = area.x0; x <= area.x1; x++) {
                const DepthHit* first = tile.depths(x, y);
                if (first && first->next && first->next->depth - first->depth >= 1e-11f)
                    job.map.setDepth(x, y, (first->depth + first->next->depth) / 2);
            }
        renderer.releaseTile(i);
        if (renderProgress(i + 1, 0)) // no share of the picture
            return -1;
    }
    job.map.growCovered();
    return 0;
}

// ---- The picture

static std::vector<ElementInterpRecord> recordsOf(const RenderTile& tile, SceneX& scene)
{
    std::vector<ElementInterpRecord> records(size_t(tile.elements.count()));
    for (int i = 0; i < tile.elements.count(); i++) {
        ElementKey key = tile.elements[i].key;
        scene.objectAt(tile.elements[i].object)->interpolateElements(key, records[size_t(i)]);
    }
    return records;
}

int renderImageBand(const RenderTileJob& job)
{
    const RenderContext& settings = job.settings;
    Camera* camera = renderCamera(job.scene, settings);
    if (!camera)
        return 0;
    LineRenderer renderer(job.scene, settings, camera);
    ShadingSample sample;
    sample.eye = camera->worldMatrix().translation();
    sample.pixelScale = viewOfPicture(*camera, settings).pixelScale;
    for (int i = 0; i < renderer.tileCount(); i++) {
        const RenderTile& tile = renderer.tile(i);
        const std::vector<ElementInterpRecord> records = recordsOf(tile, job.scene);
        PixelArea area{tile.x0, tile.y0, tile.x1, tile.y1};
        if (settings.restrictToRect)
            area = area.cut(settings.outputRect);
        for (int y = area.y0; y <= area.y1; y++) {
            if (renderProgress(i, renderer.tileCount()))
                return -1;
            const int row = job.image.height() - 1 - y;
            for (int x = area.x0; x <= area.x1; x++) {
                const Fragment* list = tile.fragments(x, y);
                if (!list)
                    continue;
                ColorF color;
                double matte = 0;
                bool drawn = false;
                shadeFragments(color, list, sample, records, settings.middleFrame, matte, drawn);
                if (!settings.keepPremultiplied && color.a > 0 && color.a < 1)
                    color = color * ColorF{1 / color.a, 1 / color.a, 1 / color.a, 1};
                job.image.putColor(x, row, color);
                if (job.image.matte)
                    job.image.matte[size_t(row) * size_t(job.image.width()) + size_t(x)] = matte;
            }
        }
        renderer.releaseTile(i);
    }
    return renderProgress(renderer.tileCount(), renderer.tileCount()) ? -1 : 0;
}
