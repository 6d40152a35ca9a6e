// What a moved object and the edges of a large mesh cost.
#include "ratio.h"
#include "scene/primitive_object.h"
#include "scene/scene.h"

#include <memory>

// A scene with a model: a flat grid of `columns` × `rows` faces.
static std::shared_ptr<SceneX> gridScene(int columns, int rows)
{
    auto scene = std::make_shared<SceneX>();
    PackedObjDB& mesh = (new ObjectP(scene.get(), "grid"))->customMesh();
    for (int y = 0; y <= rows; y++)
        for (int x = 0; x <= columns; x++)
            mesh.addPackedVertex(x, y, 0, 0, 0, 0, 0, 1);
    for (int y = 0; y < rows; y++)
        for (int x = 0; x < columns; x++) {
            const int i = y * (columns + 1) + x, corners[] = {i, i + 1, i + columns + 2, i + columns + 1};
            mesh.addPackedPolygon(4, corners, 0, 0, -1);
        }
    return scene;
}

static void request(Object& model)
{
    keep(model.geometry(FinalQuality));
    keep(model.worldBounds());
}

static RatioBenchmark moved(
    "model of 200,000 faces: 10 moves / first request", 0.1,
    []() -> BenchWork {
        auto scene = gridScene(500, 400);
        request(*scene->objectAt(0));
        return {[scene] {
            for (int i = 0; i < 10; i++) {
                scene->objectAt(0)->transform().setTranslation({double(i), 0, 0});
                request(*scene->objectAt(0));
            }
        }};
    },
    []() -> BenchWork {
        auto scene = gridScene(500, 400);
        return {[scene] { request(*scene->objectAt(0)); }, [scene] { scene->objectAt<ObjectP>(0)->meshChanged(); }};
    });

static BenchWork displayEdges(int columns, int rows)
{
    auto scene = gridScene(columns, rows);
    auto facing = std::make_shared<Array<Vec3f>>();
    for (const PackedVertex& v : scene->objectAt(0)->geometry(FinalQuality)->vertices)
        facing->append({v.x, v.y, 0});
    return {[scene, facing] {
        DisplayGeometrySettings settings;
        using Settings = DisplayGeometrySettings;
        settings.requests = Settings::GroupEdges | Settings::Silhouette | Settings::Once;
        settings.facing = facing.get();
        keep(scene->objectAt(0)->displayGeometry(FinalQuality, &settings));
    }};
}

static RatioBenchmark edges(
    "edges of a grid of 160,000 faces / 16,000", 20, [] { return displayEdges(400, 400); },
    [] { return displayEdges(160, 100); });
