// What the controls of the Objects panel show of an object, and what they change in all selected ones.
#pragma once

#include "panels/object_panes.h"

class Object;

void showObjectSettings(Controls& controls, Object& object);
void showPlacement(Controls& controls, Object& object); // position, rotation and scale alone

// Carries out a command of one of the controls, with its undo step. It concerns those selected objects that have such a
// setting; the first one is shown.
Edit applyObjectCommand(Controls& controls, const qvEvent& event);
