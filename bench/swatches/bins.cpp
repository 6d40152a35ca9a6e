// How the start grows with the user's swatches.
#include "ratio.h"

#include "../tests/application.h"
#include "scene/material.h"
#include "swatches/material_style.h"
#include "swatches/style_kinds.h"
#include "ui/picture.h"

#include <memory>

// The program's start with so many swatches
static BenchWork loading(int count)
{
    auto application = std::make_shared<TestApplication>();
    VolmoSceneManager& scenes = *application->app->sceneManager;
    SceneX* scene = scenes.currentScene.get();
    FilePath path;
    scenes.swatchPath(MaterialSwatch, "Gold", path);
    const std::filesystem::path file = plat::toLinux(path), folder = file.parent_path();
    std::filesystem::remove_all(folder.parent_path()); // what every user begins with
    auto* preset = new VolmoMaterialStyle(scene, *new MaterialX(scene, "Gold"), CopyForLibrary);
    preset->setThumbnail(new qvPicture(50, 50, 24));
    binOf(MaterialSwatch).place(preset, 0, 0);
    scenes.saveSwatchBin(MaterialSwatch, nullptr, false);
    for (int i = 1; i < count; i++)
        std::filesystem::copy_file(file, folder / ("Gold, shade " + std::to_string(i) + ".qvm"));
    return {[application, &scenes] { scenes.loadSwatchBins(true); }, [application, &scenes] { scenes.releaseBins(); }};
}

static RatioBenchmark bins(
    "loading a bin of 400 swatches / of 100", 6, [] { return loading(400); }, [] { return loading(100); });
