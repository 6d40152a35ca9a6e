// Finished frames, by all paths.
#include "frame_difference.h"
#include "near.h"
#include "play.h"
#include "render_scene.h"

#include "anim/anim_pose.h"
#include "anim/anim_track.h"
#include "render/render_host.h"
#include "render/render_progress.h"
#include "render/scene_renderer.h"
#include "ui/gl_context.h"
#include "ui/gl_window.h"

#include <cmath>
#include <fstream>
#include <gtest/gtest.h>

namespace
{

// Calls visit() for each path that a frame can take.
void forEachPath(RenderScene& scene, const std::function<void()>& visit)
{
    const struct {
        const char* name;
        int type, capability;
    } paths[] = {{"software", RenderContext::Software, 2},
                 {"OpenGL", RenderContext::OpenGL, 2},
                 {"OpenGL in 8 bits", RenderContext::OpenGL, 1}};
    for (const auto& path : paths) {
        SCOPED_TRACE(path.name);
        scene.context.rendererType = path.type;
        limitGLCapability(path.capability);
        visit();
    }
    limitGLCapability(2);
}

std::unique_ptr<RasterImage> render(RenderScene& scene)
{
    return std::unique_ptr<RasterImage>(VolmoSceneRenderer().render(&scene, scene.context));
}

}

TEST(FinishedFrame, HasStraightColoursOnUntouchedGround)
{
    RenderScene scene;
    scene.material("defaultMtl", {1, 1, 1, 1}, MaterialX::ABSOLUTE);
    scene.addText("AB");
    scene.context.outputWidth = 400.9;
    forEachPath(scene, [&] {
        const auto frame = render(scene);
        ASSERT_TRUE(frame);
        EXPECT_EQ(frame->width(), 400);
        EXPECT_TRUE(frame->hasTransparency);
        int edges = 0, clear = 0;
        for (int y = 0; y < 300; y++)
            for (int x = 0; x < 400; x++) {
                const ColorF color = pixel(*frame, x, y);
                edges += color.a > 0 && color.a < 1;
                clear += color == ColorF();
                ASSERT_TRUE(color == ColorF() || (color.r == 1 && color.g == 1 && color.b == 1 && color.a > 0))
                    << x << " " << y << ": " << color.r << " " << color.a;
            }
        EXPECT_GT(edges, 500);
        EXPECT_GT(clear, 50000);
    });
}

TEST(FinishedFrame, WithoutObjectsOrCamera)
{
    RenderScene scene;
    forEachPath(scene, [&] {
        const auto frame = render(scene);
        ASSERT_TRUE(frame);
        for (int i = 0; i < 400 * 300 * 4; i++)
            ASSERT_EQ(reinterpret_cast<float*>(frame->pixelData())[i], 0);
    });
    for (double size : {0.0, 0.9, -5.0, double(NAN), 1e300}) {
        scene.context.outputHeight = size;
        EXPECT_FALSE(render(scene)) << size;
    }
    scene.context.outputWidth = scene.context.outputHeight = 2e9;
    EXPECT_THROW(render(scene), std::bad_alloc);
    EXPECT_EQ(VolmoSceneRenderer().render(nullptr, scene.context), nullptr);
    SceneX blind;
    EXPECT_EQ(VolmoSceneRenderer().render(&blind, {}), nullptr);
}

TEST(FinishedFrame, IsNullWhenStopped)
{
    RenderScene scene;
    scene.addText("AB");
    forEachPath(scene, [&] {
        setRenderProgressCallback([](void*, int done, int) { setRenderAbort(done > 0, 0); }, nullptr);
        EXPECT_FALSE(render(scene));
        setRenderProgressCallback(nullptr, nullptr);
        EXPECT_TRUE(render(scene)) << "the next one";

        scene.context.showBusyCursor = true;
        plat::playScript("escape-at 2");
        EXPECT_FALSE(render(scene)) << "Escape";
        Sleep(1); // lets go of it
        scene.context.showBusyCursor = false;
    });
}

TEST(FinishedFrame, DependsLittleOnThePath)
{
    RenderScene scene;
    scene.addMap("ramp", false, [](double x, double y) { return ColorF{float(x), float(y), 0.5f, 1}; });
    scene.plain.setColorMap("ramp");
    scene.plain.flags |= MaterialX::ColorMapFlag;
    scene.add(PrimitiveSphere, {40, 40, 40}, {0, 10, 0}, "defaultMtl");
    scene.addFloor("defaultMtl");
    scene.context.shadows = true;
    scene.context.softness = 1;
    scene.context.keepPremultiplied = true;
    const auto expected = render(scene);
    EXPECT_TRUE(expected->premultiplied);

    scene.context.rendererType = RenderContext::OpenGL;
    for (int capability : {2, 1, 0}) {
        limitGLCapability(capability);
        std::unique_ptr<RasterImage> frame;
        {
            const GLContextGuard guard(sharedGLContext());
            frame = render(scene);
            EXPECT_EQ(wglGetCurrentContext(), sharedGLContext().context);
        }
        const FrameDifference found = frameDifference(*frame, *expected);
        std::printf("capability %d: mean %.3f, 99 %% within %.2f, same alpha %.2f %%\n", capability, found.mean,
                    found.most, found.sameAlpha);
        EXPECT_LE(found.mean, capability == 2 ? 0.4 : capability == 1 ? 1 : 0);
        EXPECT_LE(found.most, capability ? 6 : 0);
        EXPECT_GE(found.sameAlpha, 99);
        deleteSharedGLContexts(); // after a run of the filter; the next one begins anew
        EXPECT_EQ(frameDifference(*render(scene), *frame).mean, 0);
    }
    limitGLCapability(2);
}

// A picture file's first row is shown at the top.
TEST(FinishedFrame, ShowsPicturesUpright)
{
    const std::string path = testing::TempDir() + "corner.tga";
    const uint8_t file[18 + 3 * 6] = {0, 0, 2, 0, 0, 0, 0, 0, 0, 0, 0, 0, 3, 0, 2, 0, 24, 0x20, 0, 0, 255}; // red first
    std::ofstream(path, std::ios::binary).write(reinterpret_cast<const char*>(file), sizeof file);
    RenderScene scene;
    scene.material("picture", {}, MaterialX::ABSOLUTE).setColorMap("map");
    scene.findMaterial("picture")->flags |= MaterialX::ColorMapFlag;
    (new ImageMap(&scene, "map"))->setImagePath(FilePath(path.c_str()));
    scene.add(PrimitivePlane, {150, 100, 0}, {}, "picture");
    scene.camera.setTumbleLeftRight(0);
    scene.camera.setTumbleUpDown(0);
    forEachPath(scene, [&] {
        const auto frame = render(scene);
        ASSERT_TRUE(frame);
        const int left = 200 - 140, right = 200 + 140, top = 150 - 93, bottom = 150 + 93; // just within the plane
        expectColor(pixel(*frame, left, top), {1, 0, 0, 1}, 0.05);
        for (const auto& [x, y] : {std::pair{right, top}, {left, bottom}, {right, bottom}})
            expectColor(pixel(*frame, x, y), {0, 0, 0, 1}, 0.05);
    });
}

TEST(FinishedFrame, LiesOverItsBackground)
{
    RenderScene scene;
    scene.material("red", {1, 0, 0, 1}, MaterialX::ABSOLUTE).setTransparency(0.5);
    scene.add(PrimitivePlane, {60, 60, 0}, {}, "red");
    scene.context.noAlphaMask = true;
    scene.context.background = {0, 0, 1, 1};
    scene.addMap("defaultBGImageMap", true, [](double, double y) { return ColorF{0, 1, 0, y > 0.5 ? 1.0f : 0.0f}; });
    for (bool withPicture : {false, true}) {
        scene.context.useBackgroundMedia = withPicture;
        forEachPath(scene, [&] {
            const auto frame = render(scene);
            ASSERT_TRUE(frame);
            EXPECT_FALSE(frame->hasTransparency);
            expectColor(pixel(*frame, 5, 5), withPicture ? ColorF{0, 1, 0, 1} : ColorF{0, 0, 1, 1}, 0.005);
            expectColor(pixel(*frame, 5, 295), {0, 0, 1, 1}, 0.005);
            expectColor(pixel(*frame, 200, 170), {0.5f, 0, 0.5f, 1}, 0.005);
        });
    }
}

TEST(FinishedFrame, BlursWhatMoves)
{
    RenderScene scene;
    scene.material("white", {1, 1, 1, 1}, MaterialX::ABSOLUTE);
    Object& plane = scene.add(PrimitivePlane, {40, 40, 0}, {}, "white");
    scene.camera.setTumbleLeftRight(0);
    scene.camera.setTumbleUpDown(0);
    AnimTrack& track = *new AnimTrack(&scene, "track");
    Array<SceneMember*> objects;
    objects.append(&plane);
    track.setAssociatedObjects(objects);
    for (int first : {0, 1}) { // at frame 1 it has jumped to the right
        auto* pose = static_cast<AnimPose*>(
            track.segment(track.insertSegment(objects, Array<SceneMember*>(), PoseSegment, first, first)));
        pose->settings.moveDistance = 60 * first;
        pose->settings.moveDirectionVector = {1, 0, 0};
    }
    scene.context.blurPasses = 4;
    scene.context.blurPhase = -0.5; // one of the passes comes after the jump
    scene.context.blurShutter = 2;
    const double seconds = currentAnimationSeconds;
    forEachPath(scene, [&] {
        const bool isSharp = scene.context.rendererType == RenderContext::OpenGL && glCapability() == 1;
        const auto frame = render(scene);
        ASSERT_TRUE(frame);
        EXPECT_NEAR(pixel(*frame, 200, 150).a, isSharp ? 1 : 0.75, 0.001);
        EXPECT_NEAR(pixel(*frame, 200 + 114, 150).a, isSharp ? 0 : 0.25, 0.001);
        EXPECT_EQ(plane.transform().translation(), Vec3());
        EXPECT_EQ(currentAnimationSeconds, seconds);
    });
}

TEST(FinishedFrame, StandsBrokenLights)
{
    RenderScene scene;
    scene.add(PrimitiveCube, {60, 60, 60}, {}, "defaultMtl");
    scene.context.shadows = true;
    scene.context.shadowMapSize = 64;
    scene.light.setDistance(0);
    scene.light.setAngles(0, 0);
    for (int type : {LightX::POINT, LightX::DIRECTIONAL, LightX::SPOT})
        for (int falloff : {LightX::ABRUPT, LightX::LINEAR, LightX::INVERSE_SQUARE}) {
            scene.light.setType(type);
            scene.light.setFalloff(falloff);
            forEachPath(scene, [&] {
                const auto frame = render(scene);
                ASSERT_TRUE(frame);
                EXPECT_EQ(pixel(*frame, 200, 150).a, 1);
            });
        }
}

// Its window is smaller than the screen, whatever the picture's size; the user is told when there is none.
TEST(SceneRenderer, DrawsInAWindowOfTheApplication)
{
    struct Host : RenderHost {
        Host() { setRenderHost(this); }
        ~Host() override { setRenderHost(nullptr); }
        bool hasRenderWindows() override { return true; }
        qvGLWindow* makeRenderWindow(const qvRect& area, const char* title, const ColorF&) override
        {
            frame = area;
            return fails ? nullptr : new qvGLWindow(area, nullptr, title, qvWindow::Popup | qvWindow::Hidden);
        }
        qvRect frame;
        bool fails = false;
    } host;
    RenderScene scene;
    scene.add(PrimitiveCube, {50, 50, 50}, {}, "defaultMtl");
    scene.context.outputWidth = 5000;
    scene.context.outputHeight = 50;
    scene.context.rendererType = RenderContext::OpenGL;
    const auto frame = render(scene);
    ASSERT_TRUE(frame);
    EXPECT_EQ(pixel(*frame, 2500, 25).a, 1);
    EXPECT_EQ(host.frame, qvRect(0, screenHeight() - 50, screenWidth(), screenHeight()));

    host.fails = true;
    play([&] { EXPECT_FALSE(render(scene)); },
         "expect \"*create temporary OpenGL render window*\" text active\nanswer OK");
}

TEST(SceneRenderer, KeepsTheHostsFrame)
{
    VolmoSceneRenderer renderer(true);
    EXPECT_TRUE(renderer.current.shadows);
    renderer.setFrameSize(800, 600, false);
    renderer.setPixelAspectPreset(3);
    EXPECT_EQ(renderer.current.fullWidth, 800);
    EXPECT_EQ(renderer.current.pixelAspect, 1.2);
    EXPECT_EQ(renderer.pixelAspectPreset(), 3);
    renderer.setFrameSize(333, 222, true);
    renderer.setFrameSize(640, 480, false);
    renderer.setPixelAspectPreset(3);
    EXPECT_EQ(renderer.current.outputWidth, 333);
    EXPECT_EQ(renderer.current.pixelAspect, 1);

    for (int item = 1; item <= 17; item++) {
        renderer.setAntiAliasPreset(item);
        EXPECT_EQ(renderer.antiAliasPreset(), item);
    }
    EXPECT_EQ(renderer.current.aaLevel, 5);
    EXPECT_EQ(renderer.current.softness, 1.5);
    renderer.setAntiAliasPreset(18);
    EXPECT_EQ(renderer.antiAliasPreset(), 17);
}
