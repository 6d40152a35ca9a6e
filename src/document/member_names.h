// Names of scene members: taken ones, typed ones, and the tags of the default groups.
#pragma once

#include "document/scene_manager.h"

#include <string>

bool sceneHasName(SceneX* scene, const char* name);

std::string stemOf(const char* name); // box.1: box

// Whether a name that the user typed can be used for a new member or swatch. If not, asks for another one, which then
// replaces it; false: the user gave up. A name in use by a swatch file of that kind counts as taken, too.
bool checkNewName(char name[256], SwatchKind kind);
bool askForName(const char* message, char name[256]); // a dialog; false on Cancel and for an empty text

// Gives a preset the name that the user typed, together with its file. False: it keeps its name, since the text is
// empty, the same, or the user gave up.
bool renamePreset(VolmoStyle& preset, SwatchKind kind, const std::string& typed);

void groupTagName(int n, char out[256]); // of default group n; see also Object::groupNumber
