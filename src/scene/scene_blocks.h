// Makes members from the class names in a scene text.
#pragma once

#include "scene/member.h"

// A new member under a temporary name that nothing in the scene uses. Null for a class that no text may name.
SceneMember* makeMember(SceneX* scene, const char* className);

SceneMember* makeAnimGlobals(SceneX* scene);
