// Makes the swatches that every user begins with:
//     starter_swatches FOLDER [SHEET.png]
// FOLDER is emptied first. The sheet shows the pictures of all swatches, at their sizes in the bins.
#include "app/plug.h"
#include "document/app.h"
#include "document/default_scene.h"
#include "metals.h"
#include "modeling/extrusion_style.h"
#include "own_settings.h"
#include "platform/own.h"
#include "scene/light.h"
#include "swatch_sheet.h"
#include "swatches/light_style.h"
#include "swatches/lighting_style.h"
#include "swatches/material_style.h"
#include "swatches/object_style.h"
#include "swatches/preset_library.h"
#include "swatches/style_kinds.h"

#include <cstdio>

namespace fs = std::filesystem;

static void place(SwatchKind kind, VolmoStyle* preset)
{
    binOf(kind).place(preset, StyleList::NextFreeCell, StyleList::NextFreeCell);
}

static void addMaterials(SceneX& scene)
{
    const struct {
        const char* name;
        ColorF color;
    } plain[] = {
        {"White", {0.95f, 0.95f, 0.95f, 1}}, {"Grey", {0.5f, 0.5f, 0.5f, 1}},      {"Black", {0.06f, 0.06f, 0.06f, 1}},
        {"Red", {0.8f, 0.08f, 0.08f, 1}},    {"Orange", {0.95f, 0.45f, 0.05f, 1}}, {"Yellow", {0.98f, 0.85f, 0.1f, 1}},
        {"Green", {0.1f, 0.55f, 0.15f, 1}},  {"Blue", {0.08f, 0.25f, 0.75f, 1}},   {"Purple", {0.45f, 0.15f, 0.6f, 1}},
    };
    const auto add = [&](MaterialX& material) {
        place(MaterialSwatch, new VolmoMaterialStyle(&scene, material, CopyForLibrary));
    };
    for (const auto& [name, color] : plain) {
        auto& material = *new MaterialX(&scene, name);
        material.setDiffuse(color);
        material.setSpecular(20, 0.5);
        add(material);
    }
    for (const Metal& metal : metals)
        add(addMetal(scene, metal.name));
    auto& catcher = *new MaterialX(&scene, "Shadow Catcher");
    catcher.style = MaterialX::SHADOW_CATCHER;
    add(catcher);
}

static void addObjectStyles(SceneX& scene)
{
    for (int i : {0, 8, 10, 18, 24, 31, 61, 72, 98}) { // bevels that look different at this size
        const Profile* bevel = libraryProfileInScene(&scene, i);
        auto& style = *new ObjectXStyle(&scene, (std::string(bevel->name()) + " Style").c_str());
        style.setPerimProfile(bevel->name());
        place(ObjectStyleSwatch, new VolmoObjectStyle(&scene, style, true, CopyForLibrary));
    }
}

static void addLights(SceneX& scene)
{
    SceneX& bin = *sceneOf(LightSwatch);
    const std::pair<const char*, ColorF> lights[] = {
        {"Daylight", {1, 1, 1, 1}}, {"Warm", {1, 0.85f, 0.65f, 1}}, {"Cool", {0.7f, 0.85f, 1, 1}}};
    for (const auto& [name, color] : lights) {
        auto& light = *new LightX(&bin, name, *scene.findLight("Light 1"));
        light.setColor(color);
        place(LightSwatch, new VolmoLightStyle(&bin, light, CopyForLibrary));
    }
    const std::pair<const char*, ColorF> lightings[] = {
        {"Studio", {1, 1, 1, 1}}, {"Evening", {1, 0.7f, 0.45f, 1}}, {"Moonlight", {0.4f, 0.55f, 0.9f, 1}}};
    for (const auto& [name, tint] : lightings) {
        SceneX rig;
        createDefaultLights(&rig, FullRig);
        for (int i = 0; i < rig.lightCount(); i++) {
            const ColorF& color = rig.lightAt(i)->getColor();
            rig.lightAt(i)->setColor({color.r * tint.r, color.g * tint.g, color.b * tint.b, color.a});
        }
        auto* lighting = new VolmoLightingStyle(&scene, &rig);
        lighting->rename(name);
        place(LightingStyleSwatch, lighting);
    }
}

int main(int argc, char** argv)
{
    if (argc < 2) {
        std::fprintf(stderr, "starter_swatches FOLDER [SHEET.png]\n");
        return 2;
    }
    setenv("QV_OUTLET", "none", 1); // no display is needed, and DISPLAY may name one that is gone
    const OwnSettings settings;
    const std::unique_ptr<VolumoraPlug> plug{newVolumoraPlug(3)};
    if (plug->start(0))
        return 1;
    VolmoSceneManager& scenes = *getApp()->sceneManager;
    SceneX& scene = *scenes.currentScene;
    FilePath path;
    scenes.swatchPath(MaterialSwatch, "x", path);
    const fs::path made = fs::path(plat::toLinux(path)).parent_path().parent_path();
    fs::remove_all(made); // the program has begun with the swatches of the last build

    addMaterials(scene);
    addObjectStyles(scene);
    addLights(scene);
    SwatchSheet sheet(340);
    for (const StyleKind& kind : styleKinds)
        for (int i = 0; i < binOf(kind.kind).count(); i++)
            sheet.add(*binOf(kind.kind).at(i));
    forgetPhotoPlaces(scene);
    int result = scenes.saveAllSwatchBins();
    fs::remove_all(argv[1]);
    fs::copy(made, argv[1], fs::copy_options::recursive);
    if (argc > 2 && !savePicture(sheet.picture(), argv[2]))
        result = -1;
    plug->destroyApp();
    return result ? 1 : 0;
}
