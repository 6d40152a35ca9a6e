// Reading and writing models, also against another program.
#include "core/file.h"
#include "formats/model_formats.h"
#include "ratio.h"
#include "scene/primitive_object.h"
#include "scene/scene.h"
#include "temporary_file.h"

#include <charconv>
#include <cstdio>
#include <cstdlib>
#include <memory>
#include <string>

// A wavy net of squares with texture coordinates and normals, in so many groups
static Path net(int columns, int rows, int groups, bool triangles)
{
    const Path path = temporaryFile("models_bench.obj");
    FILE* file = std::fopen(path->c_str(), "w");
    for (int y = 0; y <= rows; y++)
        for (int x = 0; x <= columns; x++)
            std::fprintf(file, "v %f %f %f\nvt %f %f\nvn %f %f 0.700000\n", x * 0.1, y * 0.1, (x * y % 7) * 0.01,
                         double(x) / columns, double(y) / rows, (x % 9) * 0.1, (y % 9) * 0.1);
    const int perGroup = columns * rows / groups;
    for (int face = 0; face < columns * rows; face++) {
        if (face % perGroup == 0)
            std::fprintf(file, "g part%d\n", face / perGroup);
        const int a = face / columns * (columns + 1) + face % columns + 1,
                  corners[] = {a, a + 1, a + columns + 2, a + columns + 1};
        const auto write = [&](std::initializer_list<int> list) {
            std::fprintf(file, "f");
            for (int i : list)
                std::fprintf(file, " %d/%d/%d", corners[i], corners[i], corners[i]);
            std::fprintf(file, "\n");
        };
        if (triangles) {
            write({0, 1, 2});
            write({0, 2, 3});
        } else
            write({0, 1, 2, 3});
    }
    std::fclose(file);
    return path;
}

static BenchWork readNet(int groups, bool triangles)
{
    return {[path = net(500, triangles ? 200 : 400, groups, triangles)] {
        SceneX scene;
        Members created;
        read_obj(path->c_str(), *scene.root(), created);
        keep(created.count());
    }};
}

static const bool comparesWithAssimp = [] {
    if (std::system("command -v assimp >/dev/null"))
        return false;
    RatioBenchmark(
        "read an OBJ file of 200,000 triangles / assimp info", 1, [] { return readNet(1, true); },
        []() -> BenchWork {
            return {[path = net(500, 200, 1, true)] {
                keep(std::system(("assimp info " + *path + " --raw >/dev/null").c_str()));
            }};
        });
    return true;
}();

static RatioBenchmark groups(
    "read an OBJ file of 200,000 faces in 4,000 groups / in one", 3, [] { return readNet(4000, false); },
    [] { return readNet(1, false); });

static constexpr int side = 707; // squared: half a million

static RatioBenchmark written(
    "write an OBJ file of 500,000 vertices / std::to_chars", 3,
    []() -> BenchWork {
        auto scene = std::make_shared<SceneX>();
        ObjectP* plane = ObjectP::makePlane(scene.get(), "net", 1000, 700, 0);
        plane->setGrid(side - 1, side - 1);
        plane->geometry(FinalQuality);
        return {[scene, plane, path = temporaryFile("models_bench.obj")] {
            Members objects;
            objects.append(plane);
            keep(write_obj(path->c_str(), objects, {}));
        }};
    },
    []() -> BenchWork {
        return {[] { // position, texture coordinate and normal of each
            char text[64];
            for (int i = 0; i < side * side * 8; i++)
                keep(std::to_chars(text, text + sizeof text, i * 0.0001, std::chars_format::fixed, 6).ptr);
        }};
    });
