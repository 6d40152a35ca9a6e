#include "platform/x11_keys.h"

#include <map>

#include <X11/keysym.h>

namespace plat
{

static const std::map<KeySym, int>& namedKeys()
{
    static const std::map<KeySym, int> keys = {{XK_BackSpace, 8},
                                               {XK_Tab, 9},
                                               {XK_ISO_Left_Tab, 9},
                                               {XK_Return, KeyReturn},
                                               {XK_KP_Enter, KeyReturn},
                                               {XK_Shift_L, KeyShift},
                                               {XK_Shift_R, KeyShift},
                                               {XK_Control_L, KeyControl},
                                               {XK_Control_R, KeyControl},
                                               {XK_Alt_L, KeyAlt},
                                               {XK_Alt_R, KeyAlt},
                                               {XK_Meta_L, KeyAlt},
                                               {XK_Super_L, KeyAlt},
                                               {XK_Super_R, KeyAlt},
                                               {XK_Caps_Lock, 20},
                                               {XK_Escape, KeyEscape},
                                               {XK_space, 32},
                                               {XK_Page_Up, 33},
                                               {XK_Page_Down, 34},
                                               {XK_End, 35},
                                               {XK_Home, 36},
                                               {XK_Left, 37},
                                               {XK_Up, 38},
                                               {XK_Right, 39},
                                               {XK_Down, 40},
                                               {XK_Insert, 45},
                                               {XK_Delete, 46},
                                               {XK_F10, 121},
                                               {XK_KP_Page_Up, 33},
                                               {XK_KP_Page_Down, 34},
                                               {XK_KP_End, 35},
                                               {XK_KP_Home, 36},
                                               {XK_KP_Left, 37},
                                               {XK_KP_Up, 38},
                                               {XK_KP_Right, 39},
                                               {XK_KP_Down, 40},
                                               {XK_KP_Insert, 45},
                                               {XK_KP_Delete, 46}};
    return keys;
}

int keyOf(KeySym sign)
{
    if (auto found = namedKeys().find(sign); found != namedKeys().end())
        return found->second;
    if ((sign >= XK_0 && sign <= XK_9) || (sign >= XK_A && sign <= XK_Z))
        return int(sign);
    return sign >= XK_a && sign <= XK_z ? int(sign - XK_a + XK_A) : 0;
}

}
