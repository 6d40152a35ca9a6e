// The settings of a transition in the animation controls: when its objects start, the way they take, what they do on it
// and when they are seen.
#pragma once

#include "panels/panel_kit.h"

class AnimTransition;

std::span<const Setting<AnimTransition>> transitionSettings();
void showTransition(Controls& controls, AnimTransition& transition); // those of one pane
