// For the letters of a title, which are shown whole and in no other font than its own.
#pragma once

#include "platform/api.h"

constexpr UINT DT_NOCLIP = 0x100;        // DrawText draws beyond the rectangle, too
constexpr DWORD CLIP_DFA_DISABLE = 0x40; // a clip precision of CreateFont: no other font lends what this one lacks

namespace plat
{

// Where a character leaves ink in the font of the context, seen from the point of its baseline where it is drawn.
RECT inkOf(HDC, UINT character);

}
