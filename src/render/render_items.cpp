#include "render/render_items.h"

#include "render/render_context.h"
#include "render/render_host.h"
#include "render/render_view.h"
#include "render/texture.h"
#include "scene/camera.h"
#include "scene/image_map.h"
#include "scene/material.h"
#include "scene/object_ports.h"
#include "scene/primitive_object.h"
#include "scene/scene.h"

#include <algorithm>

CameraX* renderCamera(SceneX& scene, const RenderContext& context)
{
    if (CameraX* named = scene.findCamera(context.camera.name()))
        return named;
    CameraX* usual = scene.findCamera("dflt_cam");
    return usual ? usual : scene.cameraAt(0);
}

CachedTexture* backgroundTexture(SceneX& scene, const RenderContext& context)
{
    TextureCache* textures = context.useBackgroundMedia ? sceneTextures() : nullptr;
    const ImageMap* map = scene.findImageMap("defaultBGImageMap");
    CachedTexture* texture = textures ? textures->textureFor(map, currentAnimationSeconds, false) : nullptr;
    return texture && texture->image() ? texture : nullptr;
}

// ---- Surfaces

static bool isSeeThrough(const MaterialX& material, double opacity)
{
    return opacity < 1 || material.style == MaterialX::SHADOW_CATCHER ||
           (material.flags & MaterialX::TransparencyFlag && material.getTransparency() > 0) ||
           material.usableMap(MaterialX::TransparencyMap);
}

static RenderSurface surfaceOf(Object& object, int group, double opacity)
{
    RenderSurface surface;
    surface.group = group;
    surface.material = object.materialOrDefault(group, true);
    if (!surface.material)
        return surface;
    const int style = surface.material->style;
    if (style == MaterialX::WIREFRAME || style == MaterialX::HIDDENLINE) {
        surface.lines = surface.material;
        surface.clearLines = isSeeThrough(*surface.lines, opacity);
        surface.material = surface.lines->hiddenFillMaterial();
    }
    if (surface.material)
        surface.kind = style == MaterialX::MATTE                  ? SurfaceKind::Matte
                       : isSeeThrough(*surface.material, opacity) ? SurfaceKind::SeeThrough
                                                                  : SurfaceKind::Opaque;
    else if (style == MaterialX::HIDDENLINE)
        surface.kind = SurfaceKind::LineHider;
    return surface;
}

const RenderSurface* RenderItem::surface(int group) const
{
    const auto found = std::lower_bound(surfaces.begin(), surfaces.end(), group,
                                        [](const RenderSurface& s, int wanted) { return s.group < wanted; });
    return found != surfaces.end() && found->group == group ? &*found : nullptr;
}

static void findSurfaces(RenderItem& item)
{
    std::vector<int> groups;
    for (const PackedPolygon& polygon : item.mesh->polygons)
        if (groups.empty() || groups.back() != polygon.group)
            groups.push_back(polygon.group);
    std::sort(groups.begin(), groups.end());
    groups.erase(std::unique(groups.begin(), groups.end()), groups.end());
    for (int group : groups) {
        item.surfaces.push_back(surfaceOf(*item.object, group, item.opacity));
        if (const MaterialX* lines = item.surfaces.back().lines) {
            const double extra = lines->getThickenSilhouette() ? lines->getLineWidth2() : 0;
            item.lineWidth = std::max({item.lineWidth, lines->getLineWidth() + extra, 0.01});
        }
    }
}

// ---- Objects

static bool isSelectedWithParents(const DAGNode* node)
{
    while (node && !node->isSelected())
        node = node->parent();
    return node;
}

// How much of an object shows; 0: nothing.
static double shownOpacity(Object& object, const RenderContext& context, bool forView)
{
    const auto& whole = static_cast<DAGNode&>(*object.scene()->selectableAncestor(&object)); // a part hides with it
    if (!whole.isEnabled() || (!forView && !whole.isVisible()) ||
        (context.selectedOnly && !isSelectedWithParents(&object)))
        return 0;
    RenderHost& host = renderHost();
    if (object.scene() != host.currentScene())
        return object.opacity;
    if (!forView)
        return host.isObjectRenderable(object) ? object.opacity : 0;
    if (!host.isObjectShown(object))
        return 0;
    return host.isObjectRenderable(object) ? object.opacity : object.opacity / 4; // a ghost beside the soloed ones
}

// Closed meshes hide their inside. Models may have holes, and a flag is a model.
static bool hasTwoSides(Object& object)
{
    const auto* primitive = dynamic_cast<ObjectP*>(&object);
    const int kind = primitive ? primitive->primitiveType() : PrimitiveNull;
    return kind == PrimitiveCustom || kind == PrimitivePlane || kind == PrimitiveDisk || !object.isClosed() ||
           object.needsBackFaces(true);
}

void collectRenderItems(SceneX& scene, const RenderContext& context, bool forView, std::vector<RenderItem>& out)
{
    // All meshes first: making one may move the object's pivot, or fill the mesh of another object.
    out.clear();
    for (int i = 0; i < scene.objectCount(); i++) {
        RenderItem item;
        item.object = scene.objectAt(i);
        item.objectIndex = i;
        item.opacity = shownOpacity(*item.object, context, forView);
        item.quality = forView ? item.object->pickQuality(PreviewQuality) : FinalQuality;
        if (!(item.opacity > 0))
            continue;
        item.object->geometry(item.quality);
        out.push_back(std::move(item));
    }
    std::erase_if(out, [](RenderItem& item) {
        item.mesh = item.object->geometry(item.quality, &item.stamp);
        return !item.mesh || !item.mesh->polygonCount();
    });
    for (RenderItem& item : out) {
        item.world = item.object->worldMatrix();
        item.bounds = item.object->qualityWorldBounds(item.quality);
        item.bothSides = hasTwoSides(*item.object);
        findSurfaces(item);
    }
}

std::vector<Vec3> eyePoints(const RenderItem& item, const RenderView& view)
{
    const Matrix4 toEye = item.world * view.toEye;
    std::vector<Vec3> points;
    points.reserve(size_t(item.mesh->vertexCount()));
    for (const PackedVertex& v : item.mesh->vertices)
        points.push_back(Vec3(v.x, v.y, v.z) * toEye);
    return points;
}

bool isSeenFromBehind(const RenderItem& item, const NormalTransform& normals, const RenderView& view,
                      const int corners[3])
{
    Vec3 points[3], normal;
    for (int i = 0; i < 3; i++) {
        const PackedVertex& v = item.mesh->vertices[corners[i]];
        points[i] = Vec3(v.x, v.y, v.z) * item.world;
        normal += normals({v.nx, v.ny, v.nz});
    }
    const Vec3 side = cross(points[1] - points[0], points[2] - points[0]);
    const Vec3 toEye = view.perspective ? view.eye() - points[0] : view.toWorld.axis(2);
    return (dot(side, toEye) < 0) != (dot(side, normal) < 0);
}
