// The colours of the timeline and the animation controls.
#pragma once

#include "ui/color.h"

inline const qvColor objectPoseColor{24672, 29041, 37265}, objectTransitionColor{40863, 43433, 49858};
inline const qvColor cameraPoseColor{30069, 37265, 28270}, cameraTransitionColor{40606, 47802, 39321};
inline const qvColor lightPoseColor{37265, 33410, 24672}, lightTransitionColor{49858, 46774, 40863};
inline const qvColor presetTryColor{56283, 42662, 42662};
inline const qvColor animBoxGrey{43690, 43690, 43690}, animLineGrey{30069, 30069, 30069};
inline const qvColor animEngraveDark{42662, 42662, 42662}, animEngraveLight{63222, 63222, 63222};
inline const qvColor animCaptionColor{1};
