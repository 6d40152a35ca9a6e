// Reading drawings of many shapes.
#include "formats/illustrator_reader.h"
#include "ratio.h"
#include "scene/scene.h"
#include "temporary_file.h"

#include <cstdio>
#include <string>

// Many small shapes, each with a colour of its own, as an expanded gradient is
static BenchWork readShapes(int count)
{
    const Path path = temporaryFile(("shapes_" + std::to_string(count) + ".ai").c_str());
    FILE* file = std::fopen(path->c_str(), "w");
    std::fprintf(file, "%%!PS-Adobe-3.0\n%%%%EndSetup\n");
    for (int i = 0; i < count; i++)
        std::fprintf(file, "0 %f 1 0 k\n%d 0 m\n%d 5 %d 9 %d 9 c\n%d 9 l\n%d 0 l\nf\n", double(i) / count, i, i, i + 2,
                     i + 4, i + 9, i);
    std::fprintf(file, "%%%%PageTrailer\n");
    std::fclose(file);
    struct Reading {
        SceneX scene;
        AIParser reader{scene};
    };
    auto reading = std::make_shared<std::unique_ptr<Reading>>();
    return {[reading, path] {
                (*reading)->reader.setFileName(path->c_str());
                keep((*reading)->reader.parse(false));
            },
            [reading] { *reading = std::make_unique<Reading>(); }};
}

static RatioBenchmark shapes(
    "Illustrator file of 40,000 paths / 10,000", 8, [] { return readShapes(40000); }, [] { return readShapes(10000); });
