// What the time goes into when the image host puts a stored title into a photo of 1920 × 1080 pixels:
//     replay_times SCENE.qvp
//
// The whole is one run of the image host, from its start to the written file. The steps of the filter are taken one by
// one in this process, by the same calls; what they leave of the whole is the host's own.
#include "../tests/host_picture.h"
#include "app/plug.h"
#include "document/app.h"
#include "document/scene_manager.h"
#include "host/host_image.h"
#include "host/tiled_output.h"
#include "images/image.h"
#include "landscape.h"
#include "own_settings.h"
#include "platform/own.h"
#include "render/scene_renderer.h"
#include "render/texture.h"
#include "scene/object.h"
#include "scene/scene.h"

#include <chrono>
#include <memory>

namespace fs = std::filesystem;

constexpr int width = 1920, height = 1080;

template <class Work>
static double secondsOf(Work work)
{
    const auto start = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

int main(int argc, char** argv)
{
    if (argc != 2) {
        std::fprintf(stderr, "replay_times SCENE.qvp\n");
        return 2;
    }
    const OwnSettings settings;
    setenv("QV_OUTLET", "none", 1);
    const fs::path scene = fs::absolute(argv[1]), host = fs::read_symlink("/proc/self/exe").parent_path() / "imagehost";
    const std::string photo = settings.folder / "photo.png";
    savePicture(paintLandscape(width, height), photo);
    const std::string command = "'" + host.string() + "' --replay --scene '" + scene.string() + "' " + photo;
    int failed = 0;
    const double whole = secondsOf([&] { failed = std::system((command + " >/dev/null").c_str()); });
    if (failed)
        return 1;

    std::string report;
    const auto add = [&](const char* what, double seconds) {
        char line[80];
        std::snprintf(line, sizeof line, "%-28s %6.0f ms\n", what, 1000 * seconds);
        report += line;
    };
    add("from start to written file", whole);
    double rest = whole;
    const auto take = [&](const char* what, auto work) {
        const double seconds = secondsOf(work);
        add(what, seconds);
        rest -= seconds;
    };

    const std::unique_ptr<VolumoraPlug> plug(newVolumoraPlug(3));
    take("  start-up, scene", [&] {
        plug->start(0);
        getApp()->sceneManager->loadScene(plat::fromLinux(scene.c_str()).c_str(), false, false, false, true);
    });
    VolmoSceneManager& scenes = *getApp()->sceneManager;
    HostPicture picture(width, height, 3, 8);
    const SelectionBox all{0, 0, width - 1, height - 1};
    take("  background", [&] {
        std::unique_ptr<RasterImage> background = hostImageToBackground(picture.record, all);
        scenes.setBackgroundImage(background->name, nullptr, true);
        scenes.textureCache->addExternalImage(background.release(), 0, false);
        scenes.renderer->setFrameSize(width, height, true);
    });
    take("  meshes", [&] {
        for (int i = 0; i < scenes.currentScene->objectCount(); i++)
            scenes.currentScene->objectAt(i)->geometry(FinalQuality);
    });
    std::unique_ptr<RasterImage> frame;
    take("  rendering", [&] { frame.reset(plug->renderFrame(true)); });
    take("  output of tiles", [&] { writeTiles(picture.record, *frame, all); });
    add("  the host and its files", rest);
    plug->destroyApp();
    std::printf("%s", report.c_str()); // at the end: meshes print lines of their own
    return 0;
}
