#include "swatches/style_kinds.h"

#include "document/app.h"
#include "document/panel_calls.h"
#include "document/undo.h"
#include "scene/scene.h"
#include "swatches/light_manager.h"
#include "swatches/light_style.h"
#include "swatches/lighting_style.h"
#include "swatches/lighting_style_manager.h"
#include "swatches/material_manager.h"
#include "swatches/material_style.h"
#include "swatches/object_style.h"
#include "swatches/object_style_manager.h"

#include <algorithm>
#include <cstring>

const StyleKind styleKinds[4] = {
    {MaterialSwatch, "VolmoMaterialStyle", MaterialMember, MaterialStylePanel, "Material", "Material Swatches", ".qvm"},
    {ObjectStyleSwatch, "VolmoObjectStyle", ObjectXStyleMember, ObjectStylePanel, "Object Style",
     "Object Style Swatches", ".qvs"},
    {LightSwatch, "VolmoLightStyle", LightMember, LightStylePanel, "Light", "Light Swatches", ".qvl"},
    {LightingStyleSwatch, "VolmoLightingStyle", -1, LightingStylePanel, "Lighting Style", "Lighting Style Swatches",
     ".qvi"},
};

const StyleKind& styleKind(SwatchKind kind)
{
    return styleKinds[kind - MaterialSwatch];
}

const StyleKind* styleKindOf(const char* className)
{
    const auto found = std::find_if(std::begin(styleKinds), std::end(styleKinds),
                                    [=](const StyleKind& kind) { return !std::strcmp(kind.className, className); });
    return found == std::end(styleKinds) ? nullptr : found;
}

StyleList& binOf(SwatchKind kind)
{
    const QuorvaneApp& app = *getApp();
    switch (kind) {
    case MaterialSwatch:
        return app.materialManager->styles;
    case ObjectStyleSwatch:
        return app.objectStyleManager->styles;
    case LightSwatch:
        return app.lightManager->styles;
    default:
        return app.lightingStyleManager->styles;
    }
}

SceneX* sceneOf(SwatchKind kind)
{
    VolmoSceneManager& scenes = *getApp()->sceneManager;
    return (kind == LightSwatch ? scenes.lightBinScene : scenes.currentScene).get();
}

std::unique_ptr<VolmoStyle> newPreset(SwatchKind kind, SceneX* scene)
{
    switch (kind) {
    case MaterialSwatch:
        return std::make_unique<VolmoMaterialStyle>(scene);
    case ObjectStyleSwatch:
        return std::make_unique<VolmoObjectStyle>(scene);
    case LightSwatch:
        return std::make_unique<VolmoLightStyle>(scene);
    default:
        return std::make_unique<VolmoLightingStyle>(scene, nullptr);
    }
}

int readPreset(CommandIO& io, SwatchKind kind, SceneX* scene, StyleList& list)
{
    std::unique_ptr<VolmoStyle> preset = newPreset(kind, scene);
    const int depth = io.blockStack().count(), result = io.readBlock(preset.get());
    if (result || io.blockStack().count() > depth) {
        while (io.blockStack().count() > depth)
            io.popBlock(); // the preset goes
        return -1;
    }
    if (preset->hasContent())
        list.place(preset.release(), StyleList::NextFreeCell, StyleList::NextFreeCell);
    return 0;
}

void deletePresets(SwatchKind kind, bool selectedOnly, bool deleteFiles)
{
    VolmoSceneManager& scenes = *getApp()->sceneManager;
    StyleList& bin = binOf(kind);
    for (int i = bin.count() - 1; i >= 0; i--) {
        VolmoStyle* preset = bin.at(i);
        if (selectedOnly && !preset->selection())
            continue;
        if (deleteFiles)
            scenes.deleteSwatchFile(*preset);
        if (kind == MaterialSwatch && getApp()->materialManager->keepShown(*preset))
            continue;
        auto* light = kind == LightSwatch ? memberAs<SceneMember>(preset->memberRef()) : nullptr;
        bin.remove(preset);
        delete light; // nobody else uses it
    }
    if (kind == MaterialSwatch || kind == ObjectStyleSwatch) {
        clearUndoHistory(scenes.currentScene.get()); // it would keep the members
        if (scenes.currentScene)
            scenes.currentScene->deleteUnusedMembers();
    }
    if (deleteFiles) {
        bin.packSlots();
        scenes.saveSwatchBin(kind, nullptr, true);
    }
    updatePanel(styleKind(kind).panel);
}
