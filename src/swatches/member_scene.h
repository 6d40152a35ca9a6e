// A member with all that it refers to, taken out of its scene: what swatches store, and how two members are compared.
#pragma once

#include "scene/globals.h"

#include <memory>
#include <string>

class CommandEnabler;
class SceneMember;

// Copies in a new scene of that name, which writes all of them. Names of pictures differ from scene to scene: here they
// are numbered in order, so that what looks the same has the same text.
std::unique_ptr<SceneX> sceneOfMember(SceneMember& member, const char* name);

// The text of such a scene, with the paths of pictures, but without their thumbnails. Members with the same text look
// the same, whatever their own names are.
std::string contentOf(SceneMember& member);

std::string savedText(CommandEnabler& object); // as in a file that holds nothing else
