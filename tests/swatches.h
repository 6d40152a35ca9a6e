// Bins of swatches, to be filled by the test.
#pragma once

#include "application.h"
#include "modeling/extrusion_style.h"
#include "scene/light.h"
#include "scene/material.h"
#include "scene/scene.h"
#include "swatches/light_style.h"
#include "swatches/lighting_style.h"
#include "swatches/material_style.h"
#include "swatches/object_style.h"
#include "swatches/style_kinds.h"

#include <gtest/gtest.h>

// A new preset in the next cell
inline VolmoStyle& addPreset(SwatchKind kind, const char* name, float red = 0.5f)
{
    SceneX* scene = sceneOf(kind);
    VolmoStyle* preset = nullptr;
    if (kind == MaterialSwatch) {
        auto* material = new MaterialX(scene, name);
        material->setDiffuse({red, 0, 0, 1});
        preset = new VolmoMaterialStyle(scene, *material, CopyForLibrary);
    } else if (kind == ObjectStyleSwatch) {
        auto* style = new ObjectXStyle(scene, name);
        style->setDepth(red * 100);
        preset = new VolmoObjectStyle(scene, *style, true, CopyForLibrary);
    } else if (kind == LightSwatch) {
        auto* light = new LightX(scene, name);
        light->setIntensity(red);
        preset = new VolmoLightStyle(scene, *light, CopyForLibrary);
    } else {
        SceneX lights;
        (new LightX(&lights, "Light 1"))->setIntensity(red);
        preset = new VolmoLightingStyle(scene, &lights);
        preset->rename(name);
    }
    return *binOf(kind).place(preset, StyleList::NextFreeCell, StyleList::NextFreeCell);
}

// "Gold00 Silver01": names and cells of the placed ones
inline std::string cells(SwatchKind kind)
{
    std::string text;
    const StyleList& bin = binOf(kind);
    for (int i = 0; i < bin.count(); i++)
        if (const VolmoStyle& preset = *bin.at(i); preset.binRow() >= 0)
            text += (text.empty() ? "" : " ") + std::string(preset.name()) + std::to_string(preset.binRow()) +
                    std::to_string(preset.binColumn());
    return text;
}

struct SwatchBins : testing::Test {
    static VolmoStyle& add(SwatchKind kind, const char* name, float red = 0.5f) { return addPreset(kind, name, red); }

    TestApplication application;
    VolmoSceneManager& scenes = *application.app->sceneManager;
    SceneX& scene = application.scene();
};
