// How an undo step grows with the scene.
#include "ratio.h"

#include "document/undo.h"
#include "modeling/character_profile.h"
#include "modeling/extruded_object.h"
#include "scene/material.h"
#include "scene/scene.h"

#include <memory>
#include <string>

// A text of `count` letters, each with a style of its own, and steps for one of them
static BenchWork recording(int count, bool sharesProfiles)
{
    auto scene = std::make_shared<SceneX>();
    new MaterialX(scene.get(), "defaultMtl");
    auto* text = new TextBlock(scene.get(), "text");
    for (int i = 0; i < count; i++) {
        const std::string name = "text A." + std::to_string(i);
        auto* letter = new ObjectX(scene.get(), name.c_str());
        letter->setStyle((new ObjectXStyle(scene.get(), (name + "-style ").c_str()))->name());
        letter->setProfile((new ProfileT(scene.get(), ("ProfileT." + std::to_string(i)).c_str(), text, i))->name());
    }
    return {[=] {
        for (int i = 0; i < 100; i++)
            recordUndoChangeOne(scene->objectAt(count / 2), sharesProfiles);
    }};
}

static RatioBenchmark shared(
    "undo step for a letter of 600 / of 6, placement", 3, [] { return recording(600, true); },
    [] { return recording(6, true); });
static RatioBenchmark whole(
    "undo step for a letter of 600 / of 6, with style and outline", 3, [] { return recording(600, false); },
    [] { return recording(6, false); });
