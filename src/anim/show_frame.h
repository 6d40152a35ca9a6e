// Shows a whole scene at a frame, also without the managers.
#pragma once

#include "scene/globals.h"

// With `unsavedOnly`, what the scene's text holds stays as it is: the placements, and the cloth of flags.
void showFrame(SceneX* scene, double frame, bool unsavedOnly = false);

// Only the clock: the scene's frame, and the time of movies and profile sequences.
void setSceneTime(SceneX& scene, double frame);
