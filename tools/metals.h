// Metals and glass. They look real by what they mirror: the photos of rooms that come with the program.
#pragma once

#include "core/folders.h"
#include "document/app.h"
#include "scene/image_file.h"
#include "scene/image_map.h"
#include "scene/material.h"
#include "scene/scene.h"

#include <cstring>
#include <stdexcept>
#include <string>

struct Metal {
    const char* name;
    ColorF color; // their own: most of what is seen is mirrored
    double transparency, sharpness, brightness;
    const char* room;
    double reflectivity;
};
inline constexpr Metal metals[] = {
    {"Gold", {0.2f, 0.1f, 0.02f, 1}, 0, 30, 0.5, "Gold", 0.85},
    {"Silver", {0.3f, 0.3f, 0.31f, 1}, 0, 30, 0.5, "Studio", 0.75},
    {"Copper", {0.2f, 0.08f, 0.04f, 1}, 0, 30, 0.5, "Copper", 0.85},
    {"Chrome", {0.02f, 0.02f, 0.03f, 1}, 0, 30, 0.5, "Studio", 1},
    {"Glass", {0.05f, 0.3f, 0.35f, 1}, 0.8, 60, 0.8, "Studio", 0.4},
};

// Its photo is looked for in the user's "Quorvane Environments".
inline MaterialX& addMetal(SceneX& scene, const char* name)
{
    for (const Metal& metal : metals) {
        if (std::strcmp(metal.name, name))
            continue;
        auto& material = *new MaterialX(&scene, name);
        material.setDiffuse(metal.color);
        material.setSpecular(metal.sharpness, metal.brightness);
        material.setTransparency(metal.transparency);
        material.setReflectivity(metal.reflectivity);
        FilePath path;
        userDocumentsPath(path, productFolder, "Quorvane Environments");
        path.append((std::string(metal.room) + ".jpg").c_str());
        auto* map = new ImageMap(&scene, "ImageMap.1");
        map->setImagePath(path);
        material.setReflectionMap(map->name());
        material.flags |= MaterialX::ReflectionMapFlag;
        return material;
    }
    throw std::invalid_argument(name);
}

// Each user has the photos in a folder of his own. No machine has them here: so they are looked for, and found.
inline void forgetPhotoPlaces(SceneX& scene)
{
    for (int i = 0; i < scene.imageFileCount(); i++) {
        char name[256];
        scene.imageFileAt(i)->path().getFileName(name, 255);
        scene.imageFileAt(i)->setPath((std::string("Z:\\Quorvane Environments\\") + name).c_str());
    }
}
