// The names that Type 1 fonts give their glyphs.
#pragma once

#include "core/text.h"

// The name of a Windows-1252 character, empty without one. Some have a second name, to be looked for first: 39 and 96
// are straight quotes, but older fonts keep the curly ones there.
String windowsGlyphName(int code, bool second = false);

// The name in Adobe's StandardEncoding, by which accented letters name their pieces; empty without one.
String standardGlyphName(int code);
