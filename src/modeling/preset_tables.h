// The built-in preset library as command text. resources/make_presets.cpp writes the tables at build time.
#pragma once

// Lines of table i, ended by a null pointer: 0 the 107 bevel profiles in library order, 1 "sphere", 2 "lightIcon",
// 3 "directionIcon", 4 the default extrusion style with the object and the profile that show it.
const char* const* presetTable(int i);

// 50 x 50 grey levels behind a swatch, bottom row first: 0 materials, 1 lights.
const unsigned char* swatchLevels(int i);
