// Renders twelve frames of an animated scene, evenly spaced, into one picture:
//     contact_sheet FILE OUT.png [FIRST LAST]
// FILE is a project file or the text of a scene, such as tests/data/flying_title.txt or waving_flag.txt. Without
// frames, the whole timeline is shown.
#include "anim/anim_globals.h"
#include "anim/show_frame.h"
#include "picture_file.h"
#include "render/scene_renderer.h"
#include "render/texture.h"
#include "scene_file.h"
#include "swatches/preset_library.h"

#include <cstdlib>
#include <memory>

static constexpr int columns = 4, rows = 3, width = 320, height = 180;

// Over grey, with a line at the left and above
static void putFrame(const Picture& frame, Picture& sheet, int column, int row)
{
    for (int y = 0; y < height; y++)
        for (int x = 0; x < width; x++) {
            const uint8_t* from = &frame.rgba[size_t(y * width + x) * 4];
            uint8_t* to = &sheet.rgba[size_t((row * height + y) * sheet.width + column * width + x) * 4];
            const int alpha = from[3], grey = x && y ? 60 : 120;
            for (int i = 0; i < 3; i++)
                to[i] = uint8_t((from[i] * alpha + grey * (255 - alpha)) / 255);
        }
}

int main(int argc, char** argv)
{
    initStartupResources(); // the bevels
    SceneX scene;
    if (argc < 3 || !readSceneFile(scene, argv[1])) {
        std::fprintf(stderr, "contact_sheet FILE OUT.png [FIRST LAST], where FILE holds a scene with a camera\n");
        return 2;
    }
    static TextureCache textures;
    setSceneTextures([] { return &textures; });
    TextureCache::setMovieReading(true);
    const double first = argc > 3 ? std::atof(argv[3]) : scene.animGlobals()->frameStart();
    const double last = argc > 4 ? std::atof(argv[4]) : scene.animGlobals()->frameEnd();

    Picture sheet{columns * width, rows * height,
                  std::vector<uint8_t>(size_t(columns * width * rows * height * 4), 255)};
    VolmoSceneRenderer renderer;
    for (int i = 0; i < columns * rows; i++) {
        showFrame(&scene, first + (last - first) * i / (columns * rows - 1));
        RenderContext context;
        renderer.preparePreviewRender(context, &scene, width, height);
        if (const std::unique_ptr<RasterImage> image{renderer.render(&scene, context)})
            putFrame(pictureOf(*image), sheet, i % columns, i / columns);
    }
    return savePicture(sheet, argv[2]) ? 0 : 1;
}
