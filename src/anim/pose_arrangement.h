// How a pose arranges its objects: shuffled, in a shape, spread, scattered, scaled, turned and moved.
#pragma once

#include "anim/anim_settings.h"
#include "anim/anim_units.h"

void arrange(const AnimPoseSettings& settings, const AnimUnits& units, Array<AnimState>& states);
