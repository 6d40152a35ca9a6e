// Shows a whole scene at a frame, also without the managers.
#pragma once

#include "scene/globals.h"

// With `unsavedOnly`, what the scene's text holds stays as it is: the placements, and the cloth of flags.
void showFrame(SceneX* scene, double frame, bool unsavedOnly = false);
