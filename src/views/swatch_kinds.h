// What can be done with each kind of swatch: the only way from views and swatches to the managers of the presets.
#pragma once

#include "ui/geometry.h"
#include "views/swatch_control.h"

qvPoint dropMarkSize(int dragKind); // in a view; 0 and 0: such swatches can't be dropped there

// The object under the point takes the preset, or the scene does. Whether anything took it.
bool dropOnView(SwatchDrag kind, VolmoStyle& preset, const qvRect& view, const qvPoint& point, bool alt);
// Without a target (after a double click) the preset is used: edited or applied. Whether anything has happened.
bool dropOnSwatch(SwatchDrag kind, VolmoSwatchControl& source, VolmoSwatchControl* target, bool alt);

void scrollBin(SwatchDrag kind, bool up); // by one row
void repairImages(VolmoStyle& preset);    // asks what to do about its missing images. May delete it
