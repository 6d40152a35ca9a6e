// The three OpenGL views, as their windows show them.
#include "application.h"
#include "pictures.h"
#include "render_scene.h"

#include "anim/anim_pose.h"
#include "anim/anim_track.h"
#include "core/table_stream.h"
#include "modeling/preset_tables.h"
#include "platform/core.h"
#include "platform/own.h"
#include "render/profile_editor_state.h"
#include "render/render_host.h"
#include "render/scene_renderer.h"
#include "ui/gl_window.h"
#include "views/picking.h"

#include <gtest/gtest.h>

namespace
{

struct View : qvGLWindow {
    View(int width, int height) : qvGLWindow({0, 0, width, height}, nullptr, "View", Popup) { show(); }

    Picture picture()
    {
        const auto& image = *plat::windowOf(handle())->image;
        Picture out{clientRect().width(), clientRect().height(), {}};
        for (int i = 0; i < out.width * out.height; i++) {
            const COLORREF c = plat::toPixel(image.pixel(i % out.width, i / out.width));
            out.rgba.insert(out.rgba.end(), {GetRValue(c), GetGValue(c), GetBValue(c), 255});
        }
        return out;
    }
};

// The built-in objects
struct Library : SceneX, RenderHost {
    Library()
    {
        for (int table : {1, 2}) {
            StringsIO io(this);
            io.setLines(presetTable(table));
            while (io.hasData())
                io.readAll();
        }
        setRenderHost(this);
    }
    ~Library() override { setRenderHost(nullptr); }
    Object* presetObject(const char* name) override { return findObject(name); }
};

}

TEST(Views, MainViewShowsTheFrameAndItsGuides)
{
    RenderScene scene;
    scene.addText("AB", 70);
    scene.addMap("defaultBGImageMap", true, [](double x, double y) {
        return ColorF{0.3f, 0.5f, 1, std::hypot(x - 0.2, y - 0.8) < 0.15 ? 1.0f : 0.0f};
    });
    AnimTrack& track = *new AnimTrack(&scene, "track");
    Array<SceneMember*> letters;
    letters.append(scene.objectAt(0));
    track.setAssociatedObjects(letters);
    for (int frame : {0, 10, 20}) {
        const int i = track.insertSegment(letters, Array<SceneMember*>(), PoseSegment, frame, frame);
        static_cast<AnimPose*>(track.segment(i))->settings.moveDistance = 2 * frame;
        static_cast<AnimPose*>(track.segment(i))->settings.moveDirectionVector = {-0.5, 1, 0};
    }
    scene.select(scene.objectAt(0));

    View view(300, 200);
    scene.camera.setAspect(1.5);
    RenderContext context = VolmoSceneRenderer().current;
    context.fullWidth = 1920;
    context.fullHeight = 1080;
    context.alphaCheckers = context.useBackgroundMedia = context.actionSafe = context.inside4x3 = true;
    context.lowerThird = true;
    context.displayPathType = 3;
    context.groundOffset = -30;
    context.dropX = 200, context.dropY = 120, context.dropWidth = 40, context.dropHeight = 30;
    context.bandX0 = 290, context.bandY0 = 190, context.bandX1 = 250, context.bandY1 = 170;
    VolmoSceneRenderer().prepareDraftPreview(context, &scene, 300, 200);
    VolmoSceneRenderer().drawPreview(view, &scene, context);
    EXPECT_EQ(wglGetCurrentContext(), nullptr);
    expectPicture(view.picture(), "main_view");
}

TEST(Views, PickingMeetsWhatIsDrawn)
{
    const TestApplication application;
    VolmoSceneRenderer& renderer = *application.app->sceneManager->renderer;
    RenderScene scene;
    scene.material("red", {1, 0, 0, 1}, MaterialX::ABSOLUTE);
    scene.add(PrimitiveSphere, {15, 15, 15}, {35, 25, 0}, "red");
    renderer.current.groundPlane = false;
    renderer.current.fullHeight = 1000;
    for (const auto& [width, height] : {std::pair{300, 150}, {200, 200}, {150, 300}})
        for (double shape : {1.0, 16.0 / 9}) {
            SCOPED_TRACE(testing::Message() << width << " × " << height << ", frame " << shape);
            View view(width, height);
            scene.camera.setAspect(double(width) / height);
            renderer.current.fullWidth = 1000 * shape;
            renderer.drawPreview(view, &scene, renderer.current);
            const Picture picture = view.picture();
            int drawn = 0, wrong = 0;
            for (int i = 0; i < width * height; i++) {
                const bool isRed = picture.rgba[size_t(4 * i)] == 255 && !picture.rgba[size_t(4 * i + 1)];
                const int x = i % width, y = height - 1 - i / width;
                drawn += isRed;
                wrong += isRed != bool(pickAtPixel(&scene.camera, width, height, x, y, false, false).object);
            }
            EXPECT_GT(drawn, 100);
            EXPECT_LT(wrong, drawn / 10); // along the edge
        }
}

TEST(Views, ProfileView)
{
    RenderScene scene;
    scene.addText("I");
    auto* style = static_cast<ObjectXStyle*>(scene.findMember("defaultObjXStyle"));
    style->setTrackProfile(false);
    style->setHoleProfile("bevel");
    style->ensurePerimIntervals();
    style->ensureHoleIntervals();
    style->perimMaterialIntervals(0)->split(0.3);
    style->perimMaterialIntervals(0)->split(0.8);
    style->perimMaterialIntervals(0)->intervals[1].material = 2;
    style->perimMaterialIntervals(0)->dragBoundary = 1;
    scene.camera.setProjection(Camera::ORTHOGRAPHIC);
    scene.camera.setTarget({-16.5, 50, 0});
    scene.camera.setTumbleLeftRight(0);
    scene.camera.setTumbleUpDown(0);
    scene.camera.setOrthoWidth(140); // as the height
    scene.camera.setAspect(1.5);

    ProfileEditorState editor;
    editor.style = style->ref();
    EXPECT_EQ(editor.partProfile(true, 0)->intervals.count(), 3);
    editor.perimeterVertices[editor.perimeterVertices.addOne()].contour = 0;
    style->perimProfile()->inputOutline()->contours[0].breakParams(editor.perimeterVertices[0].fractions);
    editor.flags |= ProfileEditorState::PointValid;
    editor.part = ProfileEditorState::Hole;
    editor.point = {10, 40};
    editor.fraction = 0.4;
    View view(300, 200);
    VolmoSceneRenderer renderer;
    renderer.prepareProfileView(scene.context, &scene, 300, 200);
    renderer.drawProfileView(view, &scene, scene.context, &scene.camera, editor);
    expectPicture(view.picture(), "profile_view");
}

TEST(Views, LightingView)
{
    const Library library;
    RenderScene scene;
    scene.camera.setDistance(9);
    scene.camera.setLens(85);
    LightX& spot = *new LightX(&scene, "spot");
    spot.setType(LightX::SPOT);
    spot.setColor({1, 0.5f, 0.2f, 1});
    spot.setAngles(60, 80);
    spot.transform().setRotation({0, -100, 0});
    spot.transform().setTranslation({-9, 0, 1.5});
    View view(120, 120);
    VolmoSceneRenderer renderer;
    renderer.prepareLightingPreview(scene.context, &scene, 120, 120);
    renderer.drawLightingPreview(view, &scene, scene.context, &scene.camera, &scene.light);
    expectPicture(view.picture(), "lighting_view");
}
