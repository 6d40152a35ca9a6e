// Turns one kind of file into another, each told by its extension:
//     convert_model [--layers] [--colors] [--dismantle] [--draft] [--no-bake] IN OUT
// IN is a project, an Illustrator file or a model, OUT a project or a model. --layers makes one object of each layer,
// --dismantle one of each path in a group. Messages go to the error output.
#include "app/plug.h"
#include "document/app.h"
#include "document/camera_manager.h"
#include "document/model_files.h"
#include "document/object_manager.h"
#include "document/scene_manager.h"
#include "own_settings.h"
#include "platform/own.h"

#include <algorithm>
#include <cctype>
#include <cstdio>
#include <filesystem>
#include <memory>
#include <string>

namespace fs = std::filesystem;

static const char* const projectExtension = ".qvp";

static bool read(const fs::path& file, const qvFileSpec::IllustratorOptions& options)
{
    std::string extension = file.extension();
    std::transform(extension.begin(), extension.end(), extension.begin(), ::tolower);
    const std::string path = plat::fromLinux(fs::absolute(file).c_str());
    VolmoObjectManager& objects = *getApp()->objectManager;
    if (extension == projectExtension)
        return !getApp()->sceneManager->loadScene(path.c_str(), false, false, false, false);
    if (extension == ".ai" || extension == ".eps")
        return !objects.importIllustrator(path.c_str(), options, false);
    if (modelFormatOf(extension.c_str()) < 0)
        return !std::fprintf(stderr, "%s: this kind of file can't be read.\n", file.c_str());
    return !objects.importModel(path.c_str(), modelFormatOf(extension.c_str()), false, 1);
}

static bool write(const fs::path& file, const qvFileSpec::ExportOptions& options)
{
    const auto start = fs::file_time_type::clock::now() - std::chrono::milliseconds(10); // the disk's clock is coarse
    const std::string path = plat::fromLinux(fs::absolute(file).c_str());
    int result;
    if (file.extension() == projectExtension) {
        qvFileSpec project(path.c_str());
        result = getApp()->sceneManager->saveProject(project, false);
    } else if (modelFormatOf(path.c_str()) < 0)
        return !std::fprintf(stderr, "%s: this kind of file can't be written.\n", file.c_str());
    else
        result = getApp()->objectManager->exportObjectsTo(path.c_str(), options);
    if (result == NoCurrentObject)
        std::fprintf(stderr, "There are no objects.\n");
    // Some refusals only show a message.
    std::error_code error;
    return !result && fs::last_write_time(file, error) >= start && !error;
}

int main(int argc, char** argv)
{
    qvFileSpec::IllustratorOptions in;
    qvFileSpec::ExportOptions out{.bakeTransforms = true};
    int i = 1;
    for (; i < argc && argv[i][0] == '-'; i++) {
        const std::string option = argv[i];
        if (option == "--layers")
            in.asLayers = true;
        else if (option == "--colors")
            in.useIllustratorColors = true;
        else if (option == "--dismantle")
            in.dismantleGroups = true;
        else if (option == "--draft")
            out.quality = 1;
        else if (option == "--no-bake")
            out.bakeTransforms = false;
        else
            break;
    }
    if (argc - i != 2) {
        std::fprintf(stderr, "convert_model [--layers] [--colors] [--dismantle] [--draft] [--no-bake] IN OUT\n");
        return 2;
    }
    const OwnSettings settings;
    const std::unique_ptr<VolumoraPlug> plug(newVolumoraPlug(3));
    bool done = !plug->start(0);
    if (done) {
        getApp()->cameraManager->updateCameraAspects(4, 3); // of the pictures that render_scene makes
        done = read(argv[i], in) && write(argv[i + 1], out);
    }
    plug->destroyApp();
    return done ? 0 : 1;
}
