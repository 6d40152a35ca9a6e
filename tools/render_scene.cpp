// Renders a project file, or the text of a scene, to a picture:
//     render_scene FILE OUT.png [--size WIDTHxHEIGHT] [--level N] [--softness R] [--opengl] [--shadows]
//                  [--background RRGGBB]
#include "picture_file.h"
#include "render/scene_renderer.h"
#include "render/texture.h"
#include "scene_file.h"
#include "swatches/preset_library.h"

#include <cstdlib>
#include <memory>

int main(int argc, char** argv)
{
    if (argc < 3) {
        std::fprintf(stderr, "render_scene FILE OUT.png [--size WIDTHxHEIGHT] [--level N] [--softness R] [--opengl] "
                             "[--shadows] [--background RRGGBB]\n");
        return 2;
    }
    initStartupResources(); // the bevels
    static TextureCache textures;
    setSceneTextures([] { return &textures; });
    TextureCache::setMovieReading(true);

    VolmoSceneRenderer renderer;
    RenderContext context;
    int width = 640, height = 480;
    for (int i = 3; i < argc; i++) {
        const std::string option = argv[i];
        const char* value = i + 1 < argc ? argv[i + 1] : "";
        if (option == "--opengl")
            context.rendererType = RenderContext::OpenGL;
        else if (option == "--shadows")
            context.shadows = true;
        else if (i++, option == "--size")
            std::sscanf(value, "%dx%d", &width, &height);
        else if (option == "--level")
            context.aaLevel = std::atoi(value);
        else if (option == "--softness")
            context.softness = std::atof(value);
        else if (option == "--background") {
            const long rgb = std::strtol(value, nullptr, 16);
            context.background = {float(rgb >> 16 & 255) / 255, float(rgb >> 8 & 255) / 255, float(rgb & 255) / 255, 1};
            context.noAlphaMask = true;
        }
    }

    SceneX scene;
    if (!readSceneFile(scene, argv[1])) {
        std::fprintf(stderr, "%s holds no scene with a camera.\n", argv[1]);
        return 1;
    }
    renderer.preparePreviewRender(context, &scene, width, height);
    const std::unique_ptr<RasterImage> image(renderer.render(&scene, context));
    return image && savePicture(pictureOf(*image), argv[2]) ? 0 : 1;
}
