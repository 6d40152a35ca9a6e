// The software path: shadow maps, and how the surfaces of a pixel are put together.
#include "near.h"
#include "render_scene.h"

#include "render/fragment_shading.h"
#include "render/line_renderer.h"
#include "render/render_progress.h"
#include "render/shadow_map.h"
#include "render/software_render.h"
#include "scene/shading.h"

#include <cmath>
#include <gtest/gtest.h>

namespace
{

std::unique_ptr<RasterImage> render(RenderScene& scene)
{
    auto image = std::make_unique<RasterImage>(int(scene.context.outputWidth), int(scene.context.outputHeight),
                                               ARGBFloat, 0, true);
    renderSceneSoftware(*image, scene, scene.context);
    return image;
}

}

TEST(ShadowMaps, HoldTheMiddleBetweenTheNearestSurfaces)
{
    RenderScene scene;
    scene.light.transform().setRotation({}); // shines along -z
    scene.add(PrimitiveCube, {40, 40, 100}, {}, "defaultMtl");
    scene.add(PrimitivePlane, {40, 40, 0}, {100, 0, 0}, "defaultMtl"); // nothing behind it
    const int count = scene.objectCount();
    scene.add(PrimitivePlane, {20, 40, 0}, {20, 0, 0}, "defaultMtl");   // as a ground in which the cube stands
    scene.add(PrimitivePlane, {6, 40, 0}, {0, 0, 49.95}, "defaultMtl"); // nearly in the cube's front
    scene.add(PrimitiveCube, {6, 20, 40}, {10, 0, 20}, "defaultMtl");   // inside the cube
    scene.add(PrimitivePlane, {4, 20, 0}, {-5, 0, 40}, "defaultMtl");   // as well
    scene.context.shadowMapSize = 64;
    const std::unique_ptr<ShadowMap> map = buildShadowMap(scene, scene.light, scene.context);
    ASSERT_TRUE(map);
    double x0, y0, z0, x1, y1, z1;
    map->bounds(x0, y0, z0, x1, y1, z1);
    EXPECT_NEAR(x1 - x0, 140, 1e-6);
    EXPECT_NEAR(y1 - y0, 40, 1e-6);
    EXPECT_NEAR(z1, 105, 1e-6); // the box and a twentieth in front of it
    for (const auto& [column, depth] : {std::pair(16, 50.0), {5, 55.0}, {7, 14.0}, {9, 55.0}, {13, 14.0}})
        EXPECT_NEAR(map->depths()[size_t(32 * 64 + column)], depth, 1e-3) << column;
    EXPECT_EQ(map->depths()[32 * 64 + 60], 0);

    for (int type : {LightX::POINT, LightX::AMBIENT}) {
        scene.light.setType(type);
        EXPECT_FALSE(buildShadowMap(scene, scene.light, scene.context));
    }
    scene.light.setType(LightX::DIRECTIONAL);
    while (scene.objectCount() > count)
        delete scene.objectAt(count);
    delete scene.objectAt(0);
    EXPECT_FALSE(buildShadowMap(scene, scene.light, scene.context)) << "a flat scene";
    delete scene.objectAt(0);
    EXPECT_FALSE(buildShadowMap(scene, scene.light, scene.context)) << "an empty scene";
    EXPECT_EQ(scene.cameraCount(), 1);
}

// The shadow's corner lies where the ray through the cube's corner meets the floor.
TEST(ShadowMaps, ShadowsLieWhereTheLightIsStopped)
{
    const struct {
        const char* what;
        int type;
        Vec3 turn, place;
        double shift = 0; // of everything
    } cases[] = {{"aslant", LightX::DIRECTIONAL, {-45, 0, 0}, {}},
                 {"with a roll", LightX::DIRECTIONAL, {-45, 20, 35}, {}},
                 {"from above", LightX::DIRECTIONAL, {-90, 0, 0}, {}},
                 {"spot", LightX::SPOT, {-90, 0, 0}, {30, 200, 20}},
                 {"spot with a roll, far from the origin", LightX::SPOT, {-90, 30, 0}, {30, 200, 20}, 2000}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        RenderScene scene;
        LightX& light = scene.light;
        light.setType(c.type);
        light.setAngles(35, 35);
        light.transform().setRotation(c.turn);
        light.transform().setTranslation(c.place + Vec3(c.shift, 0, 0));
        light.setShadowSoftness(1);
        light.setShadowDarkness(1);
        scene.add(PrimitiveCube, {40, 40, 40}, {c.shift, 30, 0}, "defaultMtl");
        scene.add(PrimitivePlane, {300, 300, 0}, {c.shift, 0, 0}, "defaultMtl", {-90, 0, 0});
        scene.context.shadows = true;
        scene.context.shadowMapSize = 512;
        ASSERT_TRUE(prepareRender(scene, scene.context));
        ASSERT_TRUE(light.getShadowMap());
        const double cell = 300.0 * (c.type == LightX::SPOT ? 1 : 1.5) / 512; // at most, on the floor

        // The outline of the shadow: the eight corners thrown onto the floor
        Box2 shadow;
        for (int i = 0; i < 8; i++) {
            const Vec3 corner(i & 1 ? 20 : -20, i & 2 ? 50 : 10, i & 4 ? 20 : -20);
            const Vec3 toLight = c.type == LightX::SPOT ? c.place - corner : light.getDirection();
            const Vec3 foot = corner - toLight * (corner.y / toLight.y);
            shadow.extend(foot.x, foot.z);
        }
        Box2 found;
        for (double x = -140; x <= 140; x += 0.25)
            for (double z = -140; z <= 140; z += 0.25)
                if (light.shadowFactor({x + c.shift, 0, z}, {0, 1, 0}) < 0.5)
                    found.extend(x, z);
        for (double difference :
             {found.xmin - shadow.xmin, found.xmax - shadow.xmax, found.ymin - shadow.ymin, found.ymax - shadow.ymax})
            EXPECT_NEAR(difference, 0, 1.5 * cell + 0.25); // lit up to the border of the map, too
        releaseShadowMaps(scene);
        EXPECT_EQ(light.getShadowMap(), nullptr);
    }
}

// As those of a logo: slanting light leaves one of them through its side, and is in the next by then.
TEST(ShadowMaps, ShapesInOnePlaneDontDarkenEachOther)
{
    RenderScene scene;
    scene.light.transform().setRotation({-38, -72, 0});
    scene.light.setShadowDarkness(1);
    for (double x : {-40, 0, 40})
        scene.add(PrimitiveCube, {60, 100, 20}, {x, 0, x / 4000}, "defaultMtl");
    scene.add(PrimitiveCube, {10, 40, 20}, {5, 0, -0.5}, "defaultMtl"); // hidden
    scene.context.shadows = true;
    ASSERT_TRUE(prepareRender(scene, scene.context));
    for (double x = -60; x <= 60; x += 0.7)
        for (double y = -40; y <= 40; y += 0.7)
            ASSERT_NEAR(scene.light.shadowFactor({x, y, 10.01}, {0, 0, 1}), 1, 0.01) << x << ", " << y;

    scene.add(PrimitiveCube, {20, 20, 20}, {0, 0, 5}, "defaultMtl"); // sticks out
    ASSERT_TRUE(prepareRender(scene, scene.context));
    const double side = scene.light.getDirection().x > 0 ? -1 : 1;
    EXPECT_NEAR(scene.light.shadowFactor({11 * side, 0, 10.01}, {0, 0, 1}), 0, 0.01);
    EXPECT_NEAR(scene.light.shadowFactor({-11 * side, 0, 10.01}, {0, 0, 1}), 1, 0.01);

    scene.light.transform().setRotation({-38, -42, 0});
    scene.add(PrimitiveCube, {1800, 900, 10}, {0, 0, -100}, "defaultMtl"); // thin for its width
    scene.add(PrimitiveCube, {100, 100, 10}, {0, 300, -100}, "defaultMtl");
    scene.add(PrimitiveCube, {20, 200, 10}, {0, 300, -110}, "defaultMtl"); // a post behind it
    ASSERT_TRUE(prepareRender(scene, scene.context));
    for (double x = -100; x <= 100; x += 3)
        EXPECT_NEAR(scene.light.shadowFactor({x, 300, -94.99}, {0, 0, 1}), 1, 0.01) << x;
    releaseShadowMaps(scene);
}

TEST(ShadowMaps, TheShadowOfABallHalfInAWallHasNoSharpEnd)
{
    RenderScene scene;
    scene.light.setShadowDarkness(1);
    scene.add(PrimitivePlane, {300, 300, 0}, {}, "defaultMtl");
    scene.add(PrimitiveSphere, {30, 30, 30}, {}, "defaultMtl");
    scene.context.shadows = true;
    scene.context.shadowMapSize = 512;
    ASSERT_TRUE(prepareRender(scene, scene.context));
    const auto litAt = [&](int degrees) {
        const double angle = degrees * M_PI / 180;
        return scene.light.shadowFactor({31 * std::cos(angle), 31 * std::sin(angle), 0}, {0, 0, 1});
    };
    for (int i = 0; i < 360; i++)
        EXPECT_NEAR(litAt(i), litAt(i + 1), 0.15) << i;
    releaseShadowMaps(scene);
}

// Not even thick ones
TEST(ShadowMaps, LinesDontDarkenLines)
{
    RenderScene scene;
    scene.light.setShadowDarkness(1);
    scene.light.transform().setRotation({-38, -42, 0});
    scene.material("wire", {1, 0, 0, 1}, MaterialX::WIREFRAME).setLineWidth(20);
    for (double x : {-51, 51})
        scene.add(PrimitiveCube, {100, 100, 20}, {x, 0, 0}, "wire");
    scene.context.shadows = true;
    scene.context.shadowMapSize = 256;
    const auto expectLit = [&](double lit) {
        ASSERT_TRUE(prepareRender(scene, scene.context));
        for (double x = -100; x <= 100; x += 10)
            for (double y : {-50, 50})
                EXPECT_NEAR(scene.light.shadowFactor({x, y, 10}, {0, 0, 1}), lit, 0.01) << x << ", " << y;
    };
    expectLit(1);
    scene.add(PrimitivePlane, {1000, 1000, 0}, {0, 0, 100}, "defaultMtl"); // before them
    expectLit(0);
    releaseShadowMaps(scene);
}

// Also a sharp one, and without a pattern
TEST(ShadowMaps, ShadowsFadeWithTheirObject)
{
    RenderScene scene;
    scene.light.transform().setRotation({-90, 0, 0});
    scene.light.setShadowSoftness(1);
    scene.light.setShadowDarkness(1);
    scene.add(PrimitiveCube, {40, 40, 40}, {0, 30, 0}, "defaultMtl").opacity = 0.3;
    scene.add(PrimitivePlane, {300, 300, 0}, {}, "defaultMtl", {-90, 0, 0});
    scene.context.shadows = true;
    ASSERT_TRUE(prepareRender(scene, scene.context));
    for (double x = -15; x <= 15; x += 0.7)
        for (double z = -15; z <= 15; z += 0.7)
            ASSERT_NEAR(scene.light.shadowFactor({x, 0, z}, {0, 1, 0}), 0.7, 0.03) << x << ", " << z;
    releaseShadowMaps(scene);
}

TEST(SoftwareRender, PutsSurfacesTogether)
{
    RenderScene scene;
    scene.context.outputWidth = scene.context.outputHeight = 30;
    scene.camera.setTumbleLeftRight(0);
    scene.camera.setTumbleUpDown(0);
    scene.material("red", {1, 0, 0, 1}, MaterialX::ABSOLUTE).setTransparency(0.5);
    scene.material("blue", {0, 0, 1, 1}, MaterialX::ABSOLUTE).setTransparency(0.5);
    scene.material("matte", {}, MaterialX::MATTE);
    scene.add(PrimitivePlane, {100, 100, 0}, {}, "red");
    expectColor(pixel(*render(scene), 15, 15), ColorF{1, 0, 0, 0.5f});
    scene.context.keepPremultiplied = true;
    expectColor(pixel(*render(scene), 15, 15), ColorF{0.5f, 0, 0, 0.5f});

    scene.add(PrimitivePlane, {100, 100, 0}, {0, 0, -1}, "blue");
    expectColor(pixel(*render(scene), 15, 15), ColorF{0.5f, 0, 0.25f, 0.75f});
    scene.objectAt(1)->opacity = 0.5;
    expectColor(pixel(*render(scene), 15, 15), ColorF{0.5f, 0, 0.125f, 0.625f});

    // A matte surface behind the red one hides the blue one, and is told besides.
    scene.add(PrimitivePlane, {100, 100, 0}, {0, 0, -0.5}, "matte");
    const auto image = render(scene);
    expectColor(pixel(*image, 15, 15), ColorF{0.5f, 0, 0, 0.5f});
    EXPECT_NEAR(image->matte[15 * 30 + 15], 0.5, 1e-6);
    EXPECT_EQ(image->matte[0], 0);

    // The coverage alone, of the first surface that isn't clear
    LineRenderer renderer(scene, scene.context, nullptr);
    const RenderTile& tile = renderer.tile(0);
    std::vector<ElementInterpRecord> records(size_t(tile.elements.count()));
    for (int i = 0; i < tile.elements.count(); i++) {
        ElementKey key = tile.elements[i].key;
        scene.objectAt(tile.elements[i].object)->interpolateElements(key, records[size_t(i)]);
    }
    ColorF color;
    double matte = 0;
    bool drawn = false;
    int first = -1;
    shadeFragments(color, tile.fragments(15, 15), {}, records, false, matte, drawn, true, &first);
    expectColor(color, ColorF{0, 0, 0, 0.5f});
    EXPECT_EQ(tile.elements[first].object, 0);
}

TEST(SoftwareRender, StopsAtTheNextPoll)
{
    RenderScene scene;
    scene.add(PrimitivePlane, {400, 400, 0}, {}, "defaultMtl");
    scene.context.shadows = true;
    setRenderProgressCallback([](void*, int done, int) { setRenderAbort(done == 5, 7); }, nullptr);
    const auto image = render(scene);
    setRenderProgressCallback(nullptr, nullptr);
    EXPECT_EQ(renderAbortCode(), 7);
    EXPECT_EQ(pixel(*image, 5, 299).a, 1); // tiles begin at the lower left
    EXPECT_EQ(pixel(*image, 200, 5).a, 0);
    EXPECT_EQ(scene.light.getShadowMap(), nullptr);
    setRenderAbort(false, 0);
}
