// One object of each kind, as the Objects panel tells them apart. There is an application with a scene.
#pragma once

#include "anim/flag_cluster.h"
#include "document/default_scene.h"
#include "document/scene_manager.h"
#include "modeling/character_profile.h"
#include "modeling/extruded_object.h"
#include "modeling/profile_sequence.h"
#include "panels/object_panes.h"
#include "scene/primitive_object.h"
#include "swatches/preset_library.h"
#include "timeline/track_manager.h"
#include "typed_text.h"

// The outline of a built-in bevel, as if it had been read from a layer of a drawing
inline ProfileI& drawing(const char* layer)
{
    auto* profile = new ProfileI(currentScene(), (std::string("Logo.ai:") + layer).c_str());
    profile->setOutline(*PresetLibrary::profile(libraryProfileIndex(layer))->inputOutline());
    profile->setFileName("C:\\Drawings\\Logo.ai");
    profile->setLayerName(layer);
    return *profile;
}

inline ObjectX* extrude(const char* name, Profile& outline)
{
    auto* object = new ObjectX(currentScene(), name);
    object->setProfile(outline.name());
    return object;
}

// The new object is selected, alone. Of a text it is the first letter.
inline Object* makeObject(ObjectKind kind, const char* name)
{
    SceneX* scene = currentScene();
    Object* made = nullptr;
    switch (kind) {
    case ObjectKind::Primitive:
        made = ObjectP::makeCube(scene, name, 100, 100, 100);
        break;
    case ObjectKind::Model: {
        auto* model = new ObjectP(scene, name);
        model->setModelPath("C:\\Models\\Teapot.obj");
        made = model;
        break;
    }
    case ObjectKind::Text: {
        Array<SceneMember*> letters;
        typeText(name, textAttr("", 90), true)->collectCharObjects(letters);
        made = static_cast<Object*>(letters[0]);
        break;
    }
    case ObjectKind::Vector:
        made = extrude(name, drawing("Heart"));
        break;
    case ObjectKind::LayerCycle: {
        auto* sequence = new ProfileM(scene, "sequence");
        for (const char* layer : {"Heart", "Halo"})
            sequence->appendSubProfile(&drawing(layer));
        made = extrude(name, *sequence);
        break;
    }
    case ObjectKind::Flag:
        made = new FlagCluster(scene, name);
        made->geometryBounds(PreviewQuality); // makes its parts
        break;
    }
    scene->select(made);
    getApp()->trackManager->addTracksForOrphanObjects();
    return made;
}
