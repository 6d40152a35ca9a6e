// The OpenGL drawing: it agrees with the software path, and keeps its place among contexts.
#include "../tools/picture_file.h"
#include "frame_difference.h"
#include "render_scene.h"

#include "render/mesh_store.h"
#include "render/render_host.h"
#include "render/render_progress.h"
#include "render/scene_painter.h"
#include "render/scene_renderer.h"
#include "render/software_render.h"

#include <gtest/gtest.h>

namespace
{

std::unique_ptr<RasterImage> newFrame(const RenderContext& context)
{
    return std::make_unique<RasterImage>(int(context.outputWidth), int(context.outputHeight), ARGBFloat);
}

std::unique_ptr<RasterImage> paint(RenderScene& scene, PaintQuality quality = {})
{
    auto frame = newFrame(scene.context);
    const ShadowMapGuard maps{scene};
    prepareRender(scene, scene.context);
    std::vector<RenderItem> items;
    collectRenderItems(scene, scene.context, quality.forView, items);
    quality.samples = scene.context.aaLevel;
    const GLContextGuard guard(renderGLContext());
    EXPECT_EQ(paintItems(scene, items, viewOfPicture(scene.camera, scene.context), quality, *frame), 0);
    return frame;
}

ColorF waves(double x, double y)
{
    const float height = float(0.5 + 0.25 * std::sin(40 * x) + 0.25 * std::sin(40 * y));
    return {height, height, height, 1};
}

}

// The limits hold for whole frames of 400 × 300 pixels at level 3.
TEST(ScenePainter, AgreesWithTheSoftwarePath)
{
    const auto addMap = [](RenderScene& s, const char* name, MaterialX::Map map, int flag, bool alpha, auto colorAt) {
        s.addMap(name, alpha, colorAt);
        MaterialX& material = s.material("mapped", {0.7f, 0.7f, 0.7f, 1});
        material.setMap(map, name);
        material.flags |= flag;
    };
    const auto ramp = [](double x, double y) { return ColorF{float(x), float(y), float(1 - x), 1}; };
    const struct {
        const char* name;
        double mean, most, sameAlpha;
        std::function<void(RenderScene&)> make;
    } cases[] = {
        {"text", 0.2, 2, 99.5, [](RenderScene& s) { s.addText("AB"); }},
        {"text with shadow", 0.4, 6, 99.5,
         [](RenderScene& s) {
             s.addText("AB");
             s.addFloor("defaultMtl");
             s.context.shadows = true;
         }},
        {"soft shadow of a spot", 0.4, 6, 99.5,
         [](RenderScene& s) {
             s.add(PrimitiveCube, {50, 50, 50}, {}, "defaultMtl");
             s.addFloor("defaultMtl");
             s.context.shadows = true;
             s.light.setType(LightX::SPOT);
             s.light.setShadowSoftness(20);
             s.light.setFalloff(LightX::LINEAR);
             s.light.setDistance(700);
             s.light.transform().setRotation({-60, 0, 0});
             s.light.transform().setTranslation({0, 260, 150});
             auto* ambient = new LightX(&s, "ambient");
             ambient->setType(LightX::AMBIENT);
             ambient->setIntensity(0.2);
         }},
        {"styles", 0.5, 8, 99,
         [](RenderScene& s) {
             s.material("glass", {0.5f, 0.7f, 1, 1}).setTransparency(0.5);
             s.material("matte", {}, MaterialX::MATTE);
             s.material("cartoon", {0.2f, 0.8f, 0.3f, 1}, MaterialX::CARTOON);
             s.material("wire", {1, 0, 0, 1}, MaterialX::WIREFRAME).setLineWidth(2);
             s.add(PrimitiveCube, {60, 60, 60}, {0, 0, -40}, "defaultMtl");
             s.add(PrimitiveSphere, {40, 40, 40}, {0, 0, 40}, "glass");
             s.add(PrimitiveCube, {40, 40, 40}, {-70, 0, 0}, "defaultMtl").opacity = 0.5;
             s.add(PrimitivePlane, {30, 60, 0}, {40, 0, 80}, "matte");
             s.add(PrimitiveSphere, {30, 30, 30}, {80, 0, 0}, "cartoon");
             s.add(PrimitiveCube, {40, 40, 40}, {-60, 60, 0}, "wire");
         }},
        {"many layers", 0.5, 8, 99,
         [](RenderScene& s) {
             s.plain.setTransparency(0.7);
             for (int i = 0; i < 5; i++)
                 s.add(PrimitiveSphere, {40, 40, 40}, {20.0 * i - 40, 0, -30.0 * i}, "defaultMtl");
         }},
        {"glass on a solid object of its form", 0.2, 2, 99.5,
         [](RenderScene& s) {
             s.material("glass", {0, 0, 1, 1}).setTransparency(0.5);
             for (const char* material : {"glass", "defaultMtl"})
                 s.add(PrimitiveCube, {60, 60, 60}, {}, material);
         }},
        {"hidden lines", 0.5, 8, 99,
         [](RenderScene& s) {
             s.plain.style = MaterialX::HIDDENLINE;
             s.plain.setLineWidth(4);
             MaterialX& filled = s.material("filled", {0, 0, 0.6f, 1}, MaterialX::HIDDENLINE);
             filled.setUseHiddenFillMaterial(true);
             s.addText("O");
             s.add(PrimitiveSphere, {30, 30, 30}, {60, 0, 0}, "defaultMtl");
             s.add(PrimitiveCube, {50, 50, 50}, {-50, 0, -60}, "filled");
         }},
        {"shadow catcher", 0.4, 6, 99,
         [](RenderScene& s) {
             s.material("catcher", {}, MaterialX::SHADOW_CATCHER);
             s.add(PrimitiveSphere, {30, 30, 30}, {}, "defaultMtl");
             s.addFloor("catcher");
             s.add(PrimitivePlane, {400, 400, 0}, {}, "catcher", {0, -60, 0}); // along the light
             s.context.shadows = true;
         }},
        {"close planes on a ground that reaches behind the eye", 0.2, 2, 99.5,
         [](RenderScene& s) {
             s.material("blue", {0, 0, 1, 1});
             s.add(PrimitivePlane, {100, 60, 0}, {}, "defaultMtl");
             s.add(PrimitivePlane, {100, 60, 0}, {0, 0, -0.02}, "blue");
             s.add(PrimitivePlane, {4000, 4000, 0}, {0, -40, 0}, "defaultMtl", {-90, 0, 0});
         }},
        {"picture", 0.4, 3, 99.5,
         [&](RenderScene& s) {
             addMap(s, "ramp", MaterialX::ColorMap, MaterialX::ColorMapFlag, false, ramp);
             s.add(PrimitivePlane, {160, 120, 0}, {}, "mapped", {-45, 0, 0});
         }},
        {"lines of a picture", 0.2, 2, 99.5,
         [&](RenderScene& s) {
             addMap(s, "ramp", MaterialX::ColorMap, MaterialX::ColorMapFlag, false, ramp);
             s.findMaterial("mapped")->style = MaterialX::WIREFRAME;
             s.findMaterial("mapped")->setLineWidth(4);
             s.add(PrimitiveCube, {90, 90, 90}, {}, "mapped");
         }},
        {"clear picture", 0.4, 3, 97,
         [&](RenderScene& s) {
             const auto disc = [](double x, double y) {
                 return ColorF{1, float(x), 0, float(std::clamp(4 - 10 * std::hypot(x - 0.5, y - 0.5), 0.0, 1.0))};
             };
             addMap(s, "disc", MaterialX::ColorMap, MaterialX::ColorMapFlag, true, disc);
             addMap(s, "disc", MaterialX::TransparencyMap, MaterialX::TransparencyMapFlag, true, disc);
             s.add(PrimitiveCube, {90, 90, 90}, {}, "mapped");
             s.add(PrimitiveSphere, {20, 20, 20}, {}, "defaultMtl");
         }},
        {"bumps", 0.8, 8, 99.5,
         [&](RenderScene& s) {
             addMap(s, "waves", MaterialX::BumpMap, MaterialX::BumpMapFlag, false, waves);
             s.findMaterial("mapped")->setBumpDepth(0.5);
             s.add(PrimitiveSphere, {50, 50, 50}, {50, 0, 0}, "mapped");
             s.add(PrimitiveCube, {60, 60, 60}, {-50, 0, 0}, "mapped");
         }},
        {"reflections", 0.4, 4, 99.5,
         [&](RenderScene& s) {
             addMap(s, "sky", MaterialX::ReflectionMap, MaterialX::ReflectionMapFlag, false, [](double x, double y) {
                 return ColorF{float(0.5 + 0.5 * std::sin(6 * M_PI * x)), float(y), 0.3f, 1};
             });
             s.findMaterial("mapped")->setReflectivity(0.7);
             s.add(PrimitiveSphere, {50, 50, 50}, {50, 0, 0}, "mapped");
             s.add(PrimitiveCube, {60, 60, 60}, {-50, 0, 0}, "mapped");
         }},
        {"mirrored, seen in parallel", 0.2, 2, 99.5,
         [](RenderScene& s) {
             s.camera.setProjection(Camera::ORTHOGRAPHIC);
             s.camera.setOrthoWidth(250);
             s.camera.setDistance(9000);
             s.material("lines", {0, 0, 0.6f, 1}, MaterialX::HIDDENLINE).setUseHiddenFillMaterial(true);
             s.add(PrimitiveSphere, {20, 20, 20}, {0, 50, 0}, "lines");
             s.add(PrimitiveCube, {60, 60, 60}, {-50, 0, 0}, "defaultMtl").transform().setScale({-1, 1.5, 1});
             s.add(PrimitiveSphere, {40, 40, 40}, {40, 0, 0}, "defaultMtl");
         }},
        {"from inside", 0.2, 2, 99.5,
         [](RenderScene& s) {
             s.camera.setDistance(30);
             s.plain.flags |= MaterialX::TransparencyFlag;
             s.add(PrimitiveCube, {200, 200, 200}, {}, "defaultMtl");
             s.add(PrimitiveSphere, {8, 8, 8}, {}, "defaultMtl");
         }},
    };
    std::printf("%-28s %8s %8s %8s\n", "", "mean", "99 %", "alpha");
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        RenderScene scene;
        c.make(scene);
        const auto painted = paint(scene, {.layers = 16});
        auto expected = newFrame(scene.context);
        scene.context.keepPremultiplied = true;
        renderSceneSoftware(*expected, scene, scene.context);
        const FrameDifference found = frameDifference(*painted, *expected);
        std::printf("%-28s %8.3f %8.2f %8.2f\n", c.name, found.mean, found.most, found.sameAlpha);
        EXPECT_GT(frameDifference(*expected, *newFrame(scene.context)).mean, 1) << "an empty picture";
        EXPECT_LE(found.mean, c.mean);
        EXPECT_LE(found.most, c.most);
        EXPECT_GE(found.sameAlpha, c.sameAlpha);
        for (RasterImage* frame : {painted.get(), expected.get()})
            if (HasFailure()) {
                frame->premultiplied = true;
                frame->unpremultiplyAlpha();
                savePicture(pictureOf(*frame),
                            testing::TempDir() + c.name + (frame == painted.get() ? ".png" : "_expected.png"));
            }
    }
}

// As in the window, however large the photo is
TEST(ScenePainter, LinesAndBumpsGrowWithThePicture)
{
    RenderScene scene;
    scene.material("lines", {0, 0, 0.6f, 1}, MaterialX::HIDDENLINE).setUseHiddenFillMaterial(true);
    scene.findMaterial("lines")->setLineWidth(4);
    scene.addMap("waves", false, waves);
    scene.plain.setBumpMap("waves");
    scene.plain.setBumpDepth(1);
    scene.plain.flags |= MaterialX::BumpMapFlag;
    scene.add(PrimitiveSphere, {50, 50, 50}, {-60, 0, 0}, "lines");
    scene.add(PrimitiveCube, {80, 80, 80}, {60, 0, 0}, "defaultMtl");
    for (const int type : {RenderContext::Software, RenderContext::OpenGL}) {
        scene.context.rendererType = type;
        const auto render = [&](int scale) {
            scene.context.outputWidth = 800 * scale;
            scene.context.outputHeight = 600 * scale;
            return std::unique_ptr<RasterImage>(VolmoSceneRenderer().render(&scene, scene.context));
        };
        RasterImage small(800, 600, ARGBFloat);
        small.resampleFrom(*render(2));
        EXPECT_LT(frameDifference(small, *render(1)).mean, 0.5) << type;
    }
}

TEST(ScenePainter, ViewsShowWhatRendersHide)
{
    RenderScene scene;
    const ColorF blue{0, 0.2f, 0.8f, 1}, clear{};
    MaterialX& material = scene.material("m", blue);
    material.flags = MaterialX::DiffuseFlag | MaterialX::TransparencyFlag | MaterialX::ColorMapFlag;
    scene.addMap("green", false, [](double, double) { return ColorF{0, 1, 0, 1}; });
    scene.camera.setTumbleLeftRight(0);
    scene.camera.setTumbleUpDown(0);
    scene.light.transform().setRotation({});
    scene.add(PrimitivePlane, {100, 100, 0}, {}, "m");
    const struct {
        int style, mode;
        bool forView, hasMap;
        ColorF color;
    } cases[] = {
        {MaterialX::STANDARD, RenderContext::Textured, true, false, blue},
        {MaterialX::STANDARD, RenderContext::Textured, true, true, {0, 1, 0, 1}},
        {MaterialX::STANDARD, RenderContext::Shaded, true, true, blue},
        {MaterialX::STANDARD, RenderContext::Wireframe, true, false, clear},
        {MaterialX::SHADOW_CATCHER, RenderContext::Textured, false, false, clear},
        {MaterialX::SHADOW_CATCHER, RenderContext::Textured, true, false, {0.1f, 0.1f, 0.1f, 0.2f}},
        {MaterialX::CARTOON, RenderContext::Textured, true, false, {0.5f, 0.6f, 0.9f, 1}},
        {MaterialX::MATTE, RenderContext::Textured, true, false, clear},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << "style " << c.style << ", mode " << c.mode << ", view " << c.forView);
        material.style = c.style;
        material.setColorMap(c.hasMap ? "green" : nullptr);
        material.flags |= MaterialX::ColorMapFlag;
        const auto frame = paint(scene, {.mode = c.mode, .forView = c.forView});
        const ColorF found = pixel(*frame, 210, 160);
        EXPECT_NEAR(found.r, c.color.r, 0.01);
        EXPECT_NEAR(found.g, c.color.g, 0.01);
        EXPECT_NEAR(found.b, c.color.b, 0.01);
        EXPECT_NEAR(found.a, c.color.a, 0.01);
        if (c.mode == RenderContext::Wireframe) {
            EXPECT_GT(frameDifference(*frame, *newFrame(scene.context)).mean, 0.5);
        }
    }
}

// Tracks can hide their objects, or leave them as ghosts beside the soloed ones.
TEST(ScenePainter, ShowsWhatTheTracksSay)
{
    struct Tracks : RenderHost {
        explicit Tracks(SceneX& scene) : scene(scene) { setRenderHost(this); }
        ~Tracks() override { setRenderHost(nullptr); }
        SceneX* currentScene() override { return &scene; }
        bool isObjectShown(Object&) override { return shown; }
        bool isObjectRenderable(Object&) override { return renderable; }
        SceneX& scene;
        bool shown = true, renderable = true;
    };
    RenderScene scene;
    scene.add(PrimitiveSphere, {50, 50, 50}, {}, "defaultMtl").opacity = 0.8;
    Tracks tracks(scene);
    const struct {
        bool shown, renderable, forView;
        double opacity; // 0: not in the list
    } cases[] = {{true, true, true, 0.8}, {true, true, false, 0.8}, {true, false, true, 0.2},
                 {true, false, false, 0}, {false, false, true, 0},  {false, false, false, 0}};
    for (const auto& c : cases) {
        tracks.shown = c.shown;
        tracks.renderable = c.renderable;
        std::vector<RenderItem> items;
        collectRenderItems(scene, scene.context, c.forView, items);
        EXPECT_NEAR(items.empty() ? 0 : items[0].opacity, c.opacity, 1e-9) << &c - cases;
    }
}

TEST(ScenePainter, LaysItsPictureOverAWindow)
{
    WNDCLASSEX c{};
    c.lpfnWndProc = DefWindowProc;
    c.lpszClassName = "Plain";
    RegisterClassEx(&c);
    const HWND window = CreateWindowEx(0, "Plain", "", WS_VISIBLE, 0, 0, 500, 400, nullptr, nullptr, nullptr, nullptr);
    const GLContext context = attachGLContext(window);
    ASSERT_TRUE(context);
    RenderScene scene;
    scene.material("m", {1, 0, 0, 1}, MaterialX::ABSOLUTE).setTransparency(0.5);
    scene.add(PrimitiveCube, {50, 50, 50}, {}, "m"); // front and back show
    std::vector<RenderItem> items;
    collectRenderItems(scene, scene.context, true, items);
    {
        const GLContextGuard guard(context);
        glClearColor(0, 0, 1, 1);
        glClear(GL_COLOR_BUFFER_BIT);
        glEnable(GL_SCISSOR_TEST);
        glScissor(0, 0, 1, 1);
        EXPECT_EQ(paintItemsOver(scene, items, viewOfPicture(scene.camera, scene.context), {.forView = true}, 50, 30),
                  0);
        EXPECT_TRUE(glIsEnabled(GL_SCISSOR_TEST));
        uint8_t found[4];
        for (const auto& [x, y, red] : {std::array{250, 180, 191}, {60, 40, 0}, {20, 20, 0}}) {
            glReadPixels(x, y, 1, 1, GL_RGBA, GL_UNSIGNED_BYTE, found);
            EXPECT_NEAR(found[0], red, 1);
            EXPECT_NEAR(found[2], 255 - red, 1);
        }
    }
    EXPECT_EQ(wglGetCurrentContext(), nullptr);
    wglDeleteContext(context.context);
    DestroyWindow(window);
}

TEST(ScenePainter, UploadsEachMeshOnce)
{
    RenderScene scene;
    Object& cube = scene.add(PrimitiveCube, {50, 50, 50}, {}, "defaultMtl");
    paint(scene);
    const int before = meshUploads();
    cube.transform().setTranslation({10, 0, 0});
    scene.camera.setTumbleLeftRight(50);
    paint(scene);
    EXPECT_EQ(meshUploads(), before);
    static_cast<ObjectP&>(cube).setPrimVal1(70);
    paint(scene);
    EXPECT_GT(meshUploads(), before);
}

TEST(ScenePainter, OutlivesTheSharedContexts)
{
    RenderScene scene;
    scene.addMap("ramp", false, [](double x, double y) { return ColorF{float(x), float(y), 0, 1}; });
    scene.plain.setColorMap("ramp");
    scene.plain.flags |= MaterialX::ColorMapFlag;
    scene.add(PrimitiveCube, {80, 80, 80}, {}, "defaultMtl");
    const auto first = paint(scene);
    deleteSharedGLContexts();
    const auto second = paint(scene);
    EXPECT_GT(frameDifference(*first, *newFrame(scene.context)).mean, 1);
    EXPECT_EQ(frameDifference(*first, *second).mean, 0);
}

TEST(ScenePainter, DrawsPartsAndStops)
{
    RenderScene scene;
    scene.add(PrimitivePlane, {400, 400, 0}, {}, "defaultMtl"); // wider than the picture
    scene.context.outputWidth = 1500;
    scene.context.outputHeight = 100;
    const GLContextGuard guard(renderGLContext());
    std::vector<RenderItem> items;
    collectRenderItems(scene, scene.context, false, items);
    const RenderView view = viewOfPicture(scene.camera, scene.context);

    auto frame = newFrame(scene.context);
    const PixelArea part{700, 10, 1300, 60}; // over the border of two tiles
    paintItems(scene, items, view, {.samples = 3}, *frame, 0.5, &part);
    for (const auto& [x, row, alpha] :
         {std::tuple{700, 10, 0.5}, {1300, 60, 0.5}, {699, 30, 0.0}, {1301, 30, 0.0}, {1000, 61, 0.0}})
        EXPECT_NEAR(pixel(*frame, x, 99 - row).a, alpha, 0.001) << x << " " << row;

    setRenderProgressCallback([](void*, int, int) { setRenderAbort(true, 0); }, nullptr);
    frame = newFrame(scene.context);
    EXPECT_EQ(paintItems(scene, items, view, {.samples = 3}, *frame), 0);
    setRenderProgressCallback(nullptr, nullptr);
    setRenderAbort(false, 0);
    EXPECT_EQ(pixel(*frame, 100, 50).a, 1);
    EXPECT_EQ(pixel(*frame, 1400, 50).a, 0);
}
