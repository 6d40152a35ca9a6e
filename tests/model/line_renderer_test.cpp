// The tile rasteriser: what every pixel shows, and to what share.
#include "render/line_renderer.h"
#include "scene/camera.h"
#include "scene/material.h"
#include "scene/primitive_object.h"
#include "scene/scene.h"

#include <cmath>
#include <functional>
#include <gtest/gtest.h>

class Rasterizer : public testing::Test
{
protected:
    Rasterizer()
    {
        camera.setDistance(200);
        context.outputWidth = context.outputHeight = 300;
    }

    ObjectP& add(int kind, double a, double b, double c, const char* materialName, const Vec3& place = {})
    {
        auto& object = *new ObjectP(&scene, "object");
        object.setPrimitiveType(kind);
        object.setPrimVal1(a);
        object.setPrimVal2(b);
        object.setPrimVal3(c);
        object.transform().setTranslation(place);
        if (!scene.findMaterial(materialName))
            new MaterialX(&scene, materialName);
        for (int slot = 0; slot < 6; slot++)
            object.setMaterialByName(slot, materialName, true);
        object.connectPorts();
        object.pushPortSettings();
        return object;
    }

    // Calls visit(x, y, fragments) for each pixel that shows something.
    void draw(const std::function<void(int, int, const Fragment*)>& visit)
    {
        LineRenderer renderer(scene, context, nullptr);
        for (int i = 0; i < renderer.tileCount(); i++) {
            tile = &renderer.tile(i);
            for (int y = tile->y0; y <= tile->y1; y++)
                for (int x = tile->x0; x <= tile->x1; x++)
                    if (const Fragment* list = tile->fragments(x, y))
                        visit(x, y, list);
            renderer.releaseTile(i);
        }
    }
    static double sumOf(const Fragment* list) { return list ? list->weight + sumOf(list->next) : 0; }
    int objectOf(const Fragment& fragment) const
    {
        return tile->elements[fragment.element < -1 ? -2 - fragment.element : fragment.element].object;
    }

    SceneX scene;
    CameraX& camera = *new CameraX(&scene, "dflt_cam");
    RenderContext context;
    RenderTile* tile = nullptr;
};

TEST_F(Rasterizer, NeighboursShareEverySample)
{
    ObjectP& plane = add(PrimitivePlane, 100, 100, 0, "m");
    plane.setMeshType(1); // triangles
    plane.setGrid(71, 71);
    plane.transform().setRotation({0, 0, 17});
    for (int level : {1, 3, 5}) {
        context.aaLevel = level;
        double area = 0;
        int whole = 0;
        draw([&](int, int, const Fragment* list) {
            const double sum = sumOf(list);
            EXPECT_LE(sum, 1 + 1e-9);
            whole += sum > 1 - 1e-9;
            area += sum;
            for (const Fragment* f = list; f; f = f->next) {
                EXPECT_GE(std::min({f->u, f->v, 1 - f->u - f->v}), -1e-6);
                EXPECT_EQ(f->behind, nullptr);
            }
        });
        const double side = 100 / (200 * 0.7) * 300; // of the plane in pixels
        EXPECT_NEAR(area, side * side, 0.005 * side * side);
        EXPECT_GT(whole, (side - 3) * (side - 3)) << "a gap between triangles";
    }
}

TEST_F(Rasterizer, OpaqueSurfacesEndTheChain)
{
    add(PrimitivePlane, 60, 60, 0, "clear", {0, 0, 10});
    add(PrimitivePlane, 60, 60, 0, "clear", {0, 0, 20});
    add(PrimitivePlane, 60, 60, 0, "hiding", {15, 0, 0});
    add(PrimitivePlane, 60, 60, 0, "clear", {0, 0, -10});
    for (int i = 0; i < 4; i++)
        scene.objectAt<ObjectP>(i)->setGrid(1, 1);
    scene.findMaterial("clear")->setTransparency(0.5);
    for (int style : {MaterialX::STANDARD, MaterialX::MATTE}) {
        scene.findMaterial("hiding")->style = style;
        std::vector<int> left, right;
        draw([&](int x, int y, const Fragment* list) {
            if (y != 150 || (x != 110 && x != 170))
                return;
            for (const Fragment* f = list; f; f = f->behind) {
                (x == 110 ? left : right).push_back(objectOf(*f));
                EXPECT_NEAR(f->weight, 1, 1e-9);
                EXPECT_EQ(f->next, nullptr);
            }
        });
        EXPECT_EQ(left, (std::vector{1, 0, 3}));
        EXPECT_EQ(right, (std::vector{1, 0, 2}));
    }
    // What lies behind a part of a pixel weighs no more than that part.
    draw([&](int, int, const Fragment* list) {
        for (const Fragment* f = list; f; f = f->next)
            EXPECT_LE(sumOf(f->behind), f->weight + 1e-9);
    });
}

TEST_F(Rasterizer, BackSidesShowOnlyOnOpenObjects)
{
    ObjectP& cube = add(PrimitiveCube, 40, 40, 40, "m");
    const auto countBacks = [&] {
        int backs = 0;
        draw([&](int, int, const Fragment* f) { backs += tile->elements[f->element].key.back; });
        return backs;
    };
    EXPECT_EQ(countBacks(), 0);
    cube.transform().setScale({-1, 1, 1}); // mirrored: its faces run the other way round
    EXPECT_EQ(countBacks(), 0);
    cube.setFaceOn(0, false); // open to the eye
    EXPECT_GT(countBacks(), 1000);
}

// The lengths of the dark pieces along the way from the middle of the picture to a border
static std::vector<double> strokes(const std::vector<double>& dark, int side, double angle)
{
    std::vector<double> out;
    double sum = 0;
    const double step = 0.25;
    for (double r = 0; r < side / 2 - 1; r += step) {
        const int x = int(side / 2 + r * std::cos(angle)), y = int(side / 2 + r * std::sin(angle));
        const double value = dark[size_t(y * side + x)];
        if (value > 0)
            sum += value * step;
        else if (sum > 0)
            out.push_back(std::exchange(sum, 0));
    }
    return out;
}

TEST_F(Rasterizer, HiddenLinesAreClosedCurvesOfEvenWidth)
{
    for (int kind : {PrimitiveSphere, PrimitiveTorus}) {
        ObjectP& object = add(kind, 40, 40, 10, "lines");
        object.setSmoothnessRender(80);
        object.transform().setRotation({90, 0, 0});
        MaterialX& material = *scene.findMaterial("lines");
        material.style = MaterialX::HIDDENLINE;
        material.setLineWidth(4);
        material.setThickenSilhouette(false);
        std::vector<double> dark(300 * 300);
        draw([&](int x, int y, const Fragment* list) { dark[size_t(y * 300 + x)] = sumOf(list); });
        const size_t curves = kind == PrimitiveSphere ? 1 : 2;
        double sum = 0;
        for (int i = 0; i < 40; i++) {
            const std::vector<double> found = strokes(dark, 300, i * M_PI / 20 + 0.01);
            ASSERT_EQ(found.size(), curves) << "kind " << kind << " at " << i;
            for (double width : found) {
                EXPECT_NEAR(width, 4, 1) << "kind " << kind << " at " << i;
                sum += width;
            }
        }
        EXPECT_NEAR(sum / 40 / double(curves), 4, 0.15);
        delete &object;
    }
}

TEST_F(Rasterizer, LinesBehindAFaceAreHidden)
{
    ObjectP& cube = add(PrimitiveCube, 40, 40, 40, "lines");
    cube.transform().setRotation({30, 40, 0});
    MaterialX& material = *scene.findMaterial("lines");
    material.setThickenSilhouette(false);
    const auto darkness = [&](int style) {
        material.style = style;
        double sum = 0;
        draw([&](int, int, const Fragment* list) {
            for (const Fragment* f = list; f; f = f->next)
                sum += f->element >= 0 ? f->weight : 0;
        });
        return sum;
    };
    const double all = darkness(MaterialX::WIREFRAME), seen = darkness(MaterialX::HIDDENLINE);
    EXPECT_NEAR(seen / all, 9 / 12.0, 0.05); // edges
    material.setUseHiddenFillMaterial(true);
    EXPECT_NEAR(darkness(MaterialX::HIDDENLINE), seen, 0.02 * seen);
}

TEST_F(Rasterizer, WorksFromWithinAnObject)
{
    ObjectP& cube = add(PrimitiveCube, 100, 100, 100, "m", {3, 7, 190});
    cube.setFaceOn(4, false); // open behind the eye, so that its inside shows
    cube.transform().setRotation({0, 20, 0});
    int pixels = 0;
    draw([&](int, int, const Fragment* list) {
        pixels += sumOf(list) > 1 - 1e-9;
        for (int i = 0; i < 4; i++)
            EXPECT_TRUE(std::isfinite(list->cornerU[i] + list->cornerV[i]));
    });
    EXPECT_GT(pixels, 80000);

    context.restrictToRect = true;
    context.outputRect = {10, 10, 20, 50};
    EXPECT_EQ(LineRenderer(scene, context, nullptr).tileCount(), 2);
    context.outputWidth = 0;
    EXPECT_EQ(LineRenderer(scene, context, nullptr).tileCount(), 0);
}

TEST_F(Rasterizer, TheDepthPassListsTheTwoNearestSurfaces)
{
    add(PrimitiveCube, 40, 40, 40, "m");
    add(PrimitivePlane, 80, 80, 0, "clear", {0, 0, -50});
    scene.findMaterial("clear")->setTransparency(0.5);
    camera.setProjection(Camera::ORTHOGRAPHIC);
    camera.setOrthoWidth(100);
    context.outputWidth = context.outputHeight = 100;
    LineRenderer renderer(scene, context, &camera, true);
    std::vector<std::vector<float>> found(100 * 100);
    for (int i = 0; i < renderer.tileCount(); i++) {
        RenderTile& part = renderer.tile(i);
        for (int y = part.y0; y <= part.y1; y++)
            for (int x = part.x0; x <= part.x1; x++)
                for (const DepthHit* hit = part.depths(x, y); hit; hit = hit->next)
                    found[size_t(y * 100 + x)].push_back(hit->depth);
    }
    EXPECT_EQ(found[50 * 100 + 50], (std::vector{180.0f, 220.0f}));
    EXPECT_EQ(found[50 * 100 + 75], (std::vector{250.0f}));
    EXPECT_EQ(found[50 * 100 + 5], (std::vector<float>{}));
    // A pixel stands for its lower left corner: the cube reaches from 30 to 70.
    EXPECT_EQ(found[50 * 100 + 31].size(), 2);
    EXPECT_EQ(found[50 * 100 + 71].size(), 1);
}
