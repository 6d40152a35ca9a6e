// The small scenes in which swatches are pictured. Without a source scene they have lights of their own, else copies of
// the lights that are on there. They need the preset library and throw std::bad_alloc.
#pragma once

#include "scene/globals.h"

#include <memory>

std::unique_ptr<SceneX> makeMaterialPreviewScene(const char* name, SceneX* lightSource = nullptr);    // object "ball"
std::unique_ptr<SceneX> makeDirectionPreviewScene(const char* name, SceneX* lightSource = nullptr);   // "arrow"
std::unique_ptr<SceneX> makeObjectStylePreviewScene(const char* name, SceneX* lightSource = nullptr); // "oStyleObject"
