// The OpenGL drawing of frames and views.
#include "ratio.h"

#include "../../tests/render_scene.h"
#include "render/mesh_store.h"
#include "render/scene_painter.h"

#include <cmath>
#include <cstddef>
#include <memory>

static BenchWork frame(int level)
{
    auto scene = std::make_shared<RenderScene>();
    scene->addText("AB");
    scene->light.updateDirection();
    scene->context.outputWidth = 1920;
    scene->context.outputHeight = 1080;
    auto image = std::make_shared<RasterImage>(1920, 1080, ARGBFloat);
    return {[=] {
        const GLContextGuard guard(renderGLContext());
        std::vector<RenderItem> items;
        collectRenderItems(*scene, scene->context, false, items);
        const RenderView view = viewOfPicture(scene->camera, scene->context);
        paintItems(*scene, items, view, {.samples = level, .layers = 16}, *image);
    }};
}

static RatioBenchmark levels(
    "text at 1920 × 1080 in OpenGL, level 5 / level 1", 25, [] { return frame(5); }, [] { return frame(1); });

// ---- Views

namespace
{
// A hilly land of 200,000 triangles in a window of 600 × 400 pixels. The camera moves on with every draw.
struct LandView : RenderScene {
    LandView()
    {
        constexpr int side = 317;
        PackedObjDB& mesh = land.customMesh();
        mesh.flags = PackedObjDB::HasNormals;
        for (int i = 0; i < side * side; i++) {
            const float x = float(i % side) / 2 - 80, z = float(i / side) / 2 - 80;
            mesh.addPackedVertex(x, 10 * std::sin(x / 9) * std::cos(z / 7), z, 0, 0, 0, 1, 0);
            if (i % side == side - 1 || i / side == side - 1)
                continue;
            const int corners[2][3] = {{i, i + side, i + 1}, {i + 1, i + side, i + side + 1}};
            mesh.addPackedPolygon(3, corners[0], 0, 0, -1);
            mesh.addPackedPolygon(3, corners[1], 0, 0, -1);
        }
        land.setMaterialByName(0, "defaultMtl", true);
        land.meshChanged();
        light.updateDirection();
        context.outputWidth = 600;
        context.outputHeight = 400;
    }
    RenderView nextView()
    {
        camera.setTumbleLeftRight(camera.getTumbleLeftRight() + 1);
        collectRenderItems(*this, context, true, items);
        glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
        return viewOfPicture(camera, context);
    }

    ObjectP& land = *new ObjectP(this, "land");
    std::vector<RenderItem> items;
    const HWND window = CreateWindowEx(0, "STATIC", "", 0, 0, 0, 600, 400, nullptr, nullptr, nullptr, nullptr);
    const GLContextGuard guard{attachGLContext(window)};
};
}

static BenchWork paintedView()
{
    auto view = std::make_shared<LandView>();
    return {[=] {
        paintItemsOver(*view, view->items, view->nextView(), {.forView = true});
        glFinish();
    }};
}

// The same buffers in one colour
static BenchWork bareView()
{
    auto view = std::make_shared<LandView>();
    return {[=] {
        const RenderView seen = view->nextView();
        const StoredMesh& mesh = meshStore().mesh(view->items[0], MeshStore::Triangles);
        const Matrix4 toEye = view->items[0].world * seen.toEye;
        glMatrixMode(GL_PROJECTION);
        glLoadIdentity();
        glFrustum(seen.left, seen.right, seen.bottom, seen.top, 1, 1000);
        glMatrixMode(GL_MODELVIEW);
        glLoadMatrixd(&toEye.m[0][0]);
        glEnable(GL_DEPTH_TEST);
        glEnableClientState(GL_VERTEX_ARRAY);
        glBindBuffer(GL_ARRAY_BUFFER, mesh.vertices.get());
        glVertexPointer(3, GL_FLOAT, sizeof(PackedVertex), reinterpret_cast<const void*>(offsetof(PackedVertex, x)));
        glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, mesh.triangles.get());
        glDrawElements(GL_TRIANGLES, mesh.triangleRanges[0].count, GL_UNSIGNED_INT, nullptr);
        glFinish();
    }};
}

static RatioBenchmark views("view of 200,000 triangles / their buffers drawn in one colour", 5, paintedView, bareView);
