// The settings of a pose in the animation controls: how its objects are arranged, what they do and when they are seen.
#pragma once

#include "panels/panel_kit.h"

class AnimPose;

std::span<const Setting<AnimPose>> poseSettings();
void showPose(Controls& controls, AnimPose& pose); // those of one pane
// One of the five buttons for the direction of the move, which are MoveUp to MoveForward. A second click on
// the last one: backwards
void setMoveDirection(AnimPose& pose, int button, bool backwards);
