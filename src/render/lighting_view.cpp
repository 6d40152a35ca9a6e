// The view of the light editor: a grey ball under the scene's lights, and an arrow for each of them.
#include "render/render_host.h"
#include "render/scene_painter.h"
#include "render/scene_renderer.h"
#include "render/view_drawing.h"
#include "scene/light.h"
#include "scene/material.h"
#include "scene/object.h"
#include "scene/scene.h"

#include <algorithm>

static constexpr int shownLights = 8;

// An object of the built-in library as it stands in this view alone
static RenderItem itemOf(Object& object, const Matrix4& world, MaterialX& material, MaterialX* outline = nullptr)
{
    RenderItem item;
    item.object = &object;
    item.quality = FinalQuality;
    item.mesh = object.geometry(item.quality, &item.stamp);
    item.world = world;
    item.bounds = transformBox(object.geometryBounds(item.quality), world);
    item.lineWidth = outline ? outline->getLineWidth() : 0;
    const int group = item.mesh->polygonCount() ? item.mesh->polygons[0].group : 0;
    item.surfaces.push_back({group, SurfaceKind::Opaque, &material, outline});
    return item;
}

// The arrow stands beside the ball, where the light comes from, and points at it. Its tip lies on its y axis.
static Matrix4 placeOfIcon(Object& icon, LightX& light)
{
    Vec3 from = light.getType() == LightX::POINT ? unit(light.worldMatrix().translation()) : light.getDirection();
    if (from == Vec3())
        from = {0, 0, 1};
    const Vec3 y = -from, x = unit(cross(y, std::abs(y.y) < 0.9 ? Vec3(0, 1, 0) : Vec3(1, 0, 0)));
    return Matrix4().setTranslation(-icon.geometryBounds(FinalQuality).centre()) *
           Matrix4().setScale(0.008, 0.008, 0.008) * Matrix4().setFrame(from * 1.45, x, y, cross(x, y));
}

void VolmoSceneRenderer::drawLightingPreview(qvGLWindow& window, SceneX* scene, const RenderContext& context,
                                             Camera* camera, SceneMember* selectedLight)
{
    const ViewDrawing drawing(window, context.background);
    Object* sphere = renderHost().presetObject("sphere");
    Object* icon = renderHost().presetObject("lightIcon");
    if (!drawing || !scene || !camera || !sphere || !icon)
        return;

    SceneX looks;
    std::vector<RenderItem> items{itemOf(*sphere, Matrix4(), *new MaterialX(&looks, "ball"))};
    auto& outline = *new MaterialX(&looks, "outline");
    outline.style = MaterialX::WIREFRAME;
    outline.setRespondToLighting(false);
    outline.setThickenSilhouette(false);
    outline.setLineWidth(2);
    outline.setDiffuse({0, 0, 0, 1});
    for (int i = 0; i < std::min(scene->lightCount(), shownLights); i++) {
        LightX& light = *scene->lightAt(i);
        if (!light.isEnabled())
            continue;
        light.updateDirection();
        if (light.getType() == LightX::AMBIENT)
            continue;
        const auto channel = [&](float value) { return float(std::clamp(value * light.getIntensity(), 0.0, 1.0)); };
        const ColorF& color = light.getColor();
        auto& look = *new MaterialX(&looks, "icon");
        look.style = MaterialX::ABSOLUTE;
        look.setDiffuse({channel(color.r), channel(color.g), channel(color.b), 1});
        items.push_back(itemOf(*icon, placeOfIcon(*icon, light), look, &light == selectedLight ? &outline : nullptr));
    }

    ViewWindow seen;
    camera->projectionForImage(1, double(drawing.width) / drawing.height, 0, 0, &seen);
    PaintQuality quality;
    quality.samples = 2;
    quality.floats = false;
    quality.forView = true;
    quality.lights = shownLights;
    paintItemsOver(*scene, items, viewThrough(*camera, seen, drawing.width, drawing.height), quality);
}
