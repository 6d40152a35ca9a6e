// For the letters of a title, which are shown whole.
#pragma once

#include "platform/api.h"

constexpr UINT DT_NOCLIP = 0x100; // DrawText draws beyond the rectangle, too

namespace plat
{

// Where a character leaves ink in the font of the context, seen from the point of its baseline where it is drawn.
RECT inkOf(HDC, UINT character);

}
