// Objects: what the drawing, the renderer and picking get from a mesh.
#include "near.h"
#include "scene/material.h"
#include "test_model.h"

#include <gtest/gtest.h>

// A square from (0, 0) to (2, 2) at a height; u and v run along x and y.
static void addSquare(Model& model, float z, int group = 0)
{
    model.addFace(
        {{0, 0, 0, 0, 1, 0, 0, z}, {1, 0, 0, 0, 1, 2, 0, z}, {1, 1, 0, 0, 1, 2, 2, z}, {0, 1, 0, 0, 1, 0, 2, z}},
        group);
}

TEST(Object, TrianglesFollowThePlacement)
{
    SceneX scene;
    auto *material = new MaterialX(&scene, "bumpy"), *fallback = new MaterialX(&scene, "defaultMtl");
    material->flags |= MaterialX::ColorMapFlag | MaterialX::BumpMapFlag;
    Model model(&scene, "model", "bumpy");
    addSquare(model, 1);

    ElementKey key;
    key.triangle = 1; // corners 0, 2 and 3
    ElementInterpRecord record;
    EXPECT_EQ(model.interpolateElements(key, record), -1); // no data fetched yet
    ASSERT_NE(model.elementInterp(FinalQuality), nullptr);
    ASSERT_EQ(model.interpolateElements(key, record), 0);
    expectNear(Vec3(record.position.origin), {0, 2, 1});
    expectNear(Vec3(record.position.edge2), {2, 0, 0});

    // Turned by a quarter, halved along its own x axis and moved.
    model.transform().setRotation({0, 90, 0});
    model.transform().setScale({0.5, 1, 1});
    model.transform().setTranslation({0, 0, 10});
    key.back = 1;
    model.elementInterp(FinalQuality);
    ASSERT_EQ(model.interpolateElements(key, record), 0);
    const Matrix4 world = model.worldMatrix();
    expectNear(Vec3(record.position.origin), Vec3(0, 2, 1) * world);
    expectNear(Vec3(record.normal.origin), -world.axis(2)); // the back side
    expectNear(Vec3(record.texture.edge2), {1, 0, 0});
    expectNear(Vec3(record.gradientU.origin), world.axis(0) * 2);
    expectNear(Vec3(record.gradientV.origin), world.axis(1));
    EXPECT_EQ(record.material, material);

    delete material;
    ASSERT_EQ(model.interpolateElements(key, record), 0);
    EXPECT_EQ(record.material, fallback);
    expectNear(Vec3(record.texture.edge2), {}); // it has no map
    for (const auto& [polygon, triangle] : {std::pair(1, 0), {0, 2}, {0, -1}, {-1, 0}}) {
        key.polygon = polygon;
        key.triangle = triangle;
        EXPECT_EQ(model.interpolateElements(key, record), -1);
    }
}

// Small models have bumps, too.
TEST(Object, TextureGradientsOfTinyTriangles)
{
    const Vec2 uv[] = {{0, 0}, {1, 0}, {0, 1}};
    for (double size : {1e-5, 1.0, 1e5}) {
        const Vec3 corners[] = {{0, 0, 0}, {size, 0, 0}, {0, size, 0}};
        Vec3 u, v;
        ASSERT_EQ(solveTextureGradients(corners, uv, u, v), 0) << size;
        expectNear(u * size, {1, 0, 0});
        expectNear(v * size, {0, 1, 0});
    }
    const Vec3 flat[] = {{0, 0, 0}, {1, 0, 0}, {2, 0, 0}};
    Vec3 u, v;
    EXPECT_EQ(solveTextureGradients(flat, uv, u, v), -1);
}

TEST(Object, NormalsOfOddPlacements)
{
    const struct {
        Vec3 scale, normal, result;
    } cases[] = {
        {{2, 1, 1}, {1, 1, 0}, {0.5, 1, 0}},
        {{-1, 1, 1}, {1, 1, 0}, {-1, 1, 0}},
        {{1, 1, 0}, {0, 0, 1}, {0, 0, 1}}, // flattened: a face keeps its side
        {{1, 1, 0}, {1, 0, 0}, {0, 0, 0}},
    };
    for (const auto& [scale, normal, result] : cases)
        expectNear(NormalTransform(Matrix4().setScale(scale.x, scale.y, scale.z))(Vec3f(normal)), result);
}

TEST(Object, DisplayGeometryIsMadeOnRequest)
{
    SceneX scene;
    (new MaterialX(&scene, "lines"))->style = MaterialX::WIREFRAME;
    Model model(&scene, "model", "lines");
    addSquare(model, 0);
    addSquare(model, 1, 5);
    EXPECT_EQ(model.displayGeometry(PreviewQuality), nullptr); // never told what to make

    DisplayGeometrySettings settings;
    settings.requests = DisplayGeometrySettings::Once;
    const auto stamp = [&] { return model.findPort("PreviewDisplayGeometry")->changeStamp(); };
    EXPECT_EQ(model.displayGeometry(PreviewQuality, &settings)->polygonCount(), 0);
    settings.requests = DisplayGeometrySettings::CutFaces | DisplayGeometrySettings::GroupEdges;
    settings.cellSize = {1, 1, 0};
    const DisplayGeometry* display = model.displayGeometry(PreviewQuality, &settings);
    EXPECT_EQ(display->polygonCount(), 1 + 4); // line materials stay whole, group 5 has no material
    EXPECT_EQ(display->groupEdges(0).count(), 4);
    EXPECT_EQ(display->groupEdges(5).count(), 8);
    EXPECT_EQ(display->groupEdges(1).count(), 0);

    const int held = stamp();
    model.displayGeometry(PreviewQuality, &settings);
    EXPECT_EQ(stamp(), held);
    addSquare(model, 2);
    EXPECT_EQ(model.displayGeometry(PreviewQuality, &settings)->polygonCount(), 2 + 4);

    Array<Vec3f> facing;
    for (const PackedVertex& v : model.mesh().vertices)
        facing.append({v.x, v.y, v.z});
    settings.requests = DisplayGeometrySettings::Silhouette;
    settings.facing = &facing;
    EXPECT_EQ(model.displayGeometry(PreviewQuality, &settings)->silhouette.count(), 12);
    settings.requests |= DisplayGeometrySettings::Once;
    facing.removeRange(0, 1); // a list that doesn't fit
    EXPECT_EQ(model.displayGeometry(PreviewQuality, &settings)->silhouette.count(), 0);
}

TEST(Object, IsPickedAtTheNearestFace)
{
    SceneX scene;
    Model model(&scene, "model");
    addSquare(model, 0);
    addSquare(model, 1);
    model.transform().setTranslation({10, 0, 0});
    const struct {
        Segment3 segment;
        int polygon;
        double t;
    } cases[] = {
        {{{11, 1, 3}, {11, 1, -1}}, 1, 0.5}, // from above
        {{{11, 1, -1}, {11, 1, 3}}, 0, 0.25}, {{{11, 1, 3}, {11, 1, 0.5}}, 1, 0.8},
        {{{11, 1, 3}, {11, 1, 2}}, -1, 0},    {{{11, 1, 0.2}, {12.5, 1, 0.4}}, -1, 0}, // between the faces
        {{{10, 1, 3}, {10, 1, -1}}, 1, 0.5},                                           // exactly on an edge
        {{{1, 1, 3}, {1, 1, -1}}, -1, 0},                                              // where it stood before it moved
    };
    for (const auto& [segment, polygon, t] : cases) {
        int found;
        double place = 0;
        EXPECT_EQ(model.pickPolygon(segment, found, place, false), polygon >= 0);
        EXPECT_EQ(found, polygon);
        EXPECT_NEAR(place, t, 1e-9);
    }

    // The view's corners: upper left, upper right, lower left, lower right.
    const auto seen = [&](double x) {
        const Vec3 corners[] = {{x, 3, 5},  {x + 1, 3, 5},  {x, 1, 5},  {x + 1, 1, 5},
                                {x, 3, -5}, {x + 1, 3, -5}, {x, 1, -5}, {x + 1, 1, -5}};
        return model.inFrustum(corners, false);
    };
    EXPECT_TRUE(seen(10.5));
    EXPECT_FALSE(seen(1));
}

TEST(Object, Bounds)
{
    SceneX scene;
    Model model(&scene, "model"), empty(&scene, "empty");
    model.addFace({{0, 0, 0, 0, 1, 1, 2, 3}, {0, 0, 0, 0, 1, 3, 6, 3}, {0, 0, 0, 0, 1, 3, 2, 7}});
    Box3 box;
    Vec3 centre;
    model.previewBoundsAround(box, centre, false);
    expectNear({box.xmin, box.ymin, box.zmin}, {-1, 0, -2});
    expectNear({box.xmax, box.ymax, box.zmax}, {1, 4, 2});
    expectNear(centre, {0, 2, 0});

    model.transform().setRotation({0, 0, 90});
    empty.transform().setTranslation({-100, 0, 0});
    box = scene.sceneBounds();
    expectNear({box.xmin, box.ymin, box.zmin}, {-100, 0, 0});
    expectNear({box.xmax, box.ymax, box.zmax}, {-2, 3, 7});
}

TEST(Object, OlderFlatness)
{
    const struct {
        double flatness, fallback, smoothness;
    } cases[] = {
        {0.5, 20, 17.222222}, {3, 50, 10}, {7, 20, 3.3333333}, {12, 50, 50}, {12, 20, 20}, {0, 20, 100},
    };
    for (const auto& [flatness, fallback, smoothness] : cases)
        EXPECT_NEAR(smoothnessFromFlatness(flatness, fallback), smoothness, 1e-6) << flatness;
}
