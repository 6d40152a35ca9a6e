// The main view: the scene as the render camera sees it, with more around the frame.
#include "anim/anim_track.h"
#include "render/render_host.h"
#include "render/scene_painter.h"
#include "render/scene_renderer.h"
#include "render/texture.h"
#include "render/view_drawing.h"
#include "scene/light.h"
#include "scene/object.h"
#include "scene/scene.h"

#include <algorithm>
#include <optional>

namespace
{

struct Frame { // the part of the view that a render shows
    Vec2 low, high;

    Vec2 at(double x, double y) const // shares of its size
    {
        return {low.x + x * (high.x - low.x), low.y + y * (high.y - low.y)};
    }
};

Frame frameIn(const ViewDrawing& view, double shape)
{
    const Vec2 middle{view.width / 2.0, view.height / 2.0};
    const bool isWider = double(view.width) / view.height > shape;
    const Vec2 half = isWider ? Vec2{middle.y * shape, middle.y} : Vec2{middle.x, middle.x / shape};
    return {middle - half, middle + half};
}

void drawGround(const ViewDrawing& drawing, const Frame& frame, SceneX& scene, const RenderContext& context)
{
    if (context.alphaCheckers)
        drawing.checkers(frame.low, frame.high);
    if (CachedTexture* texture = backgroundTexture(scene, context))
        drawing.picture(frame.low, frame.high, texture->glTexture());
}

void drawFloor(const ViewDrawing& drawing, const RenderView& view, double y)
{
    for (int i = -1000; i <= 1000; i += 50) {
        drawing.thinLine(view, {double(i), y, -1000}, {double(i), y, 1000}, 0.5);
        drawing.thinLine(view, {-1000, y, double(i)}, {1000, y, double(i)}, 0.5);
    }
}

void drawObjects(SceneX& scene, const RenderContext& context, Camera& camera, const Matrix4& projection,
                 const RenderView& view)
{
    float toEye[16], toClip[16];
    std::copy_n(&view.toEye.m[0][0], 16, toEye);
    std::copy_n(&projection.m[0][0], 16, toClip);
    camera.updateFrustumPlanes(toEye, toClip);
    std::vector<RenderItem> items;
    collectRenderItems(scene, context, true, items);
    std::erase_if(items, [&](const RenderItem& item) { return !camera.isBoxVisible(item.bounds); });

    for (int i = 0; i < scene.lightCount(); i++)
        if (scene.lightAt(i)->isEnabled())
            scene.lightAt(i)->updateDirection();
    PaintQuality quality;
    quality.floats = false;
    quality.forView = true;
    quality.mode = context.glRenderMode;
    quality.mipmaps = context.highQualityTextures;
    paintItemsOver(scene, items, view, quality);
}

// ---- Motion paths

// Where the track has the pivot of a member at a frame, in the world
std::optional<Vec3> placeAt(AnimTrack& track, DAGNode& member, double frame)
{
    const Matrix4 parent = member.parent() ? member.parent()->worldMatrix() : Matrix4();
    Placement placement;
    if (track.placementAt(frame, &member, placement))
        return placement.place() * parent;
    CameraState state;
    Array<SceneMember*> cameras;
    track.cameraObjects(cameras);
    if (cameras.indexOf(&member) < 0 || !track.cameraAt(frame, state))
        return {};
    CameraX camera(member.scene(), "path");
    camera.setState(state, true);
    return camera.transform().matrix().translation() * parent;
}

void drawPath(const ViewDrawing& drawing, const RenderView& view, AnimTrack& track, DAGNode& member, int type)
{
    if (!track.segmentCount())
        return;
    const int first = track.segment(0)->frameStart, last = track.segment(track.segmentCount() - 1)->lastFrame();
    const int steps = std::clamp(last - first, 1, 99);
    std::optional<Vec3> before;
    for (int i = 0; i <= steps; i++) {
        const std::optional<Vec3> place = placeAt(track, member, first + double(last - first) * i / steps);
        if (!place)
            return;
        if (before && type != 1)
            drawing.thinLine(view, *before, *place);
        before = place;
        const Vec3 eye = *place * view.toEye;
        if (type == 2 || -eye.z < view.nearClip)
            continue;
        const Vec3 pixel = view.project(eye);
        drawing.square({pixel.x, pixel.y}, 5, {1, 1, 1, 1});
        drawing.square({pixel.x, pixel.y}, 3, {0, 0, 0, 1});
    }
}

void drawPaths(const ViewDrawing& drawing, const RenderView& view, SceneX& scene, int type)
{
    if (type < 1 || type > 3 || renderHost().isTimelinePlaying())
        return;
    for (SceneMember* member : scene.selection())
        if (member->isDagMember())
            for (int k = 0; k < scene.trackCount(); k++)
                drawPath(drawing, view, *scene.trackAt(k), static_cast<DAGNode&>(*member), type);
}

// ---- Guides and marks

void drawGuides(const ViewDrawing& drawing, const Frame& frame, double shape, const RenderContext& context)
{
    const auto frameInset = [&](double inset) {
        drawing.thinFrame(frame.at(inset, inset), frame.at(1 - inset, 1 - inset));
    };
    const auto across = [&](double y) { drawing.thinLine(frame.at(0, y), frame.at(1, y)); };
    const auto upright = [&](double x) { drawing.thinLine(frame.at(x, 0), frame.at(x, 1)); };
    if (context.actionSafe)
        frameInset(0.05);
    if (context.titleSafe)
        frameInset(0.1);
    if (context.lowerThird)
        across(1.0 / 3);
    if (context.upperThird)
        across(2.0 / 3);
    for (int i = 0; i <= 12 && context.fieldGrid; i++) {
        across(i / 12.0);
        upright(i / 12.0);
    }
    if (context.inside4x3 && shape > 4.0 / 3) {
        upright(0.5 - 2 / (3 * shape));
        upright(0.5 + 2 / (3 * shape));
    }
}

// Their places count from the top left corner.
void drawOverlays(const ViewDrawing& drawing, const RenderContext& c)
{
    const auto at = [&](int x, int y) { return Vec2{x + 0.5, drawing.height - y - 0.5}; };
    if (c.bandX0 != -1 && c.bandY0 != -1 && c.bandX1 != -1 && c.bandY1 != -1)
        drawing.thinFrame(at(c.bandX0, c.bandY0), at(c.bandX1, c.bandY1));
    if (c.dropX != -1 && c.dropY != -1)
        drawing.thinFrame(at(c.dropX, c.dropY), at(c.dropX + c.dropWidth - 1, c.dropY + c.dropHeight - 1));
}

}

void VolmoSceneRenderer::drawPreview(qvGLWindow& window, SceneX* scene, const RenderContext& context, bool)
{
    const ViewDrawing drawing(window, context.background);
    Camera* camera = scene ? renderCamera(*scene, context) : nullptr;
    if (!drawing || !camera)
        return;
    const double shape = context.frameShape();
    const Frame frame = frameIn(drawing, shape);
    ViewWindow seen;
    const Matrix4 projection = camera->projectionFitted(1, 0, 0, shape, &seen);
    RenderView view = viewThrough(*camera, seen, drawing.width, drawing.height);
    view.pixelScale = pixelScaleOf(frame.high.x - frame.low.x, frame.high.y - frame.low.y);

    drawGround(drawing, frame, *scene, context);
    if (context.groundPlane)
        drawFloor(drawing, view, context.groundOffset);
    drawObjects(*scene, context, *camera, projection, view);
    drawPaths(drawing, view, *scene, context.displayPathType);
    drawGuides(drawing, frame, shape, context);
    drawOverlays(drawing, context);
}
