// The keys of an X11 keyboard, by the layer's numbers.
#pragma once

#include <X11/X.h>

namespace plat
{

enum { KeyReturn = 13, KeyShift = 16, KeyControl = 17, KeyAlt = 18, KeyEscape = 27, OtherKey = 231 };

int keyOf(KeySym sign); // 0 for one without a number

}
