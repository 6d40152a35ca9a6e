// Whole frames through the renderer.
#include "ratio.h"

#include "../../tests/render_scene.h"
#include "render/scene_renderer.h"
#include "scene/shading.h"

#include <algorithm>
#include <memory>

using SceneMaker = std::function<void(RenderScene&)>;

static BenchWork frame(int type, int width, int height, const SceneMaker& make)
{
    auto scene = std::make_shared<RenderScene>();
    scene->context.rendererType = type;
    scene->context.outputWidth = width;
    scene->context.outputHeight = height;
    make(*scene);
    return {[=] { std::unique_ptr<RasterImage>(VolmoSceneRenderer().render(scene.get(), scene->context)); }};
}

static RatioBenchmark ratio(const char* name, double limit, int type, int width, int height, const SceneMaker& top,
                            const SceneMaker& bottom)
{
    return {name, limit, [=] { return frame(type, width, height, top); },
            [=] { return frame(type, width, height, bottom); }};
}

static constexpr int software = RenderContext::Software, openGL = RenderContext::OpenGL;

// ---- Empty area

static BenchWork filledImage()
{
    return {[] {
        RasterImage image(3000, 3000, ARGBFloat);
        std::fill_n(reinterpret_cast<float*>(image.pixelData()), 3000 * 3000 * 4, 0.5f);
        keep(image);
    }};
}

static void nothing(RenderScene&) {}
static RatioBenchmark empty1(
    "empty frame of 3000 × 3000 in software / an image filled", 3, [] { return frame(software, 3000, 3000, nothing); },
    filledImage);
static RatioBenchmark empty2(
    "empty frame of 3000 × 3000 in OpenGL / an image filled", 3, [] { return frame(openGL, 3000, 3000, nothing); },
    filledImage);

// The least is steadier than the median, which a difference needs.
static double leastOf(const BenchWork& bench)
{
    double least = 1e9;
    for (int i = 0; i < 9; i++)
        least = std::min(least, secondsOf(bench.work));
    return least;
}

// An object that covers 300 × 300 pixels, of which the frame may have more
static double costOfEmptyArea(int type)
{
    const auto ball = [](double orthoWidth) {
        return [=](RenderScene& scene) {
            scene.camera.setProjection(Camera::ORTHOGRAPHIC);
            scene.camera.setOrthoWidth(orthoWidth);
            scene.add(PrimitiveSphere, {50, 50, 50}, {}, "defaultMtl");
        };
    };
    const double empty = leastOf(frame(type, 3000, 3000, nothing));
    return (leastOf(frame(type, 3000, 3000, ball(1000))) - empty) / leastOf(frame(type, 300, 300, ball(100)));
}

static FigureBenchmark area1("an object in a frame of 3000 × 3000 without its ground, software", "of it alone", 2,
                             [] { return costOfEmptyArea(software); });
static FigureBenchmark area2("the same in OpenGL", "of it alone", 2, [] { return costOfEmptyArea(openGL); });

// ---- Shading

static RatioBenchmark plane(
    "plane of 600 × 600 pixels in software / as many samples shaded", 4,
    [] {
        return frame(software, 600, 600, [](RenderScene& scene) {
            scene.camera.setTumbleLeftRight(0);
            scene.camera.setTumbleUpDown(0);
            scene.add(PrimitivePlane, {400, 400, 0}, {}, "defaultMtl");
        });
    },
    []() -> BenchWork {
        auto scene = std::make_shared<RenderScene>();
        scene->light.updateDirection();
        ShadingSample sample;
        sample.eye = {0, 0, 300};
        sample.normal = {0, 0, 1};
        return {[=]() mutable {
            for (int i = 0; i < 600 * 600; i++)
                keep(scene->plain.shade(sample, false, false));
        }};
    });

static SceneMaker textAtLevel(int level)
{
    return [=](RenderScene& scene) {
        scene.addText("AB");
        scene.context.aaLevel = level;
    };
}
static RatioBenchmark levels =
    ratio("text at 800 × 600 in software, level 5 / level 1", 8, software, 800, 600, textAtLevel(5), textAtLevel(1));

static SceneMaker textWithShadow(int softness)
{
    return [=](RenderScene& scene) {
        scene.addText("AB");
        scene.addFloor("defaultMtl");
        scene.light.setShadowSoftness(softness);
        scene.context.shadows = true;
    };
}
static RatioBenchmark soft1 = ratio("text with its shadow in software, softness 20 / softness 1", 3, software, 800, 600,
                                    textWithShadow(20), textWithShadow(1));
static RatioBenchmark soft2 = ratio("text with its shadow in OpenGL, softness 20 / softness 1", 3, openGL, 800, 600,
                                    textWithShadow(20), textWithShadow(1));

static SceneMaker textOnGround(int style)
{
    return [=](RenderScene& scene) {
        scene.addText("AB");
        scene.material("ground", {1, 1, 1, 1}, style);
        scene.addFloor("ground");
        scene.context.shadows = true;
    };
}
static RatioBenchmark ground =
    ratio("text on a ground of shadows alone in OpenGL / on an opaque ground", 1.2, openGL, 1920, 1080,
          textOnGround(MaterialX::SHADOW_CATCHER), textOnGround(MaterialX::STANDARD));

static BenchWork materialBall(int side)
{
    return frame(software, side, side, [](RenderScene& scene) {
        scene.camera.setProjection(Camera::ORTHOGRAPHIC);
        scene.camera.setOrthoWidth(110);
        scene.add(PrimitiveSphere, {50, 50, 50}, {}, "defaultMtl");
    });
}
static RatioBenchmark ball(
    "material ball of 50 × 50 pixels / of 200 × 200", 0.3, [] { return materialBall(50); },
    [] { return materialBall(200); });
