// The 256 numbered colours of DXF files.
#pragma once

#include "core/color.h"

int nearestDxfColor(const ColorF& color); // its number, from 1; the lowest one of equals
ColorF dxfColor(int number);              // black for a number that doesn't exist
