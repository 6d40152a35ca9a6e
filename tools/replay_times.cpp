// What the time goes into when the image host puts a stored title into a photo of 1920 × 1080 pixels:
//     replay_times SCENE.qvp
//
// The whole is one run of the image host, from its start to the written file. The steps of the filter are taken one by
// one in this process, by the same calls; what they leave of the whole is the host's own.
#include "../tests/host_picture.h"
#include "host/app.h"
#include "host/host_image.h"
#include "host/plug.h"
#include "host/tiled_output.h"
#include "landscape.h"
#include "managers/scene_manager.h"
#include "own_settings.h"
#include "platform/own.h"
#include "render/image.h"
#include "render/scene_renderer.h"
#include "render/texture.h"
#include "scene/object.h"
#include "scene/scene.h"

#include <chrono>
#include <memory>

constexpr int width = 1920, height = 1080;

static void print(const char* what, double seconds)
{
    std::printf("%-28s %6.0f ms\n", what, 1000 * seconds);
}

// Answers its seconds.
template <class Work>
static double time(Work work)
{
    const auto start = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

static int runHost(const std::filesystem::path& scene, const std::filesystem::path& folder)
{
    const std::string host = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "imagehost";
    return std::system(("'" + host + "' --replay --scene '" + scene.string() + "' " + (folder / "photo.png").string() +
                        " " + (folder / "result.png").string() + " >/dev/null").c_str());
}

int main(int argc, char** argv)
{
    if (argc != 2) {
        std::fprintf(stderr, "replay_times SCENE.qvp\n");
        return 2;
    }
    const OwnSettings settings;
    setenv("QV_OUTLET", "none", 1);
    const std::filesystem::path scene = std::filesystem::absolute(argv[1]);
    savePicture(paintLandscape(width, height), settings.folder / "photo.png");
    int failed;
    double rest = time([&] { failed = runHost(scene, settings.folder); });
    if (failed)
        return 1;
    print("from start to written file", rest);

    const auto step = [&](const char* what, auto work) {
        const double seconds = time(work);
        print(what, seconds);
        rest -= seconds;
    };
    const std::unique_ptr<VolumoraPlug> plug(newVolumoraPlug(3));
    HostPicture photo(width, height, 3, 8);
    const SelectionBox all{0, 0, width - 1, height - 1};
    std::unique_ptr<RasterImage> picture;
    step("  start-up and scene", [&] {
        plug->start(0);
        getApp()->sceneManager->loadScene(plat::fromLinux(scene.c_str()).c_str(), false, false, false, true);
    });
    VolmoSceneManager& scenes = *getApp()->sceneManager;
    step("  photo as background", [&] {
        std::unique_ptr<RasterImage> background = hostImageToBackground(photo.record, all);
        scenes.setBackgroundImage(background->name, nullptr, true);
        scenes.textureCache->addExternalImage(background.release(), 0, false);
        scenes.renderer->setFrameSize(width, height, true);
    });
    step("  meshes", [&] {
        for (int i = 0; i < scenes.currentScene->objectCount(); i++)
            scenes.currentScene->objectAt(i)->geometry(FinalQuality);
    });
    step("  rendering", [&] { picture.reset(plug->renderFrame(true)); });
    step("  output of tiles", [&] { writeTiles(photo.record, *picture, all); });
    print("  the host and its files", rest);
    plug->destroyApp();
    return 0;
}
