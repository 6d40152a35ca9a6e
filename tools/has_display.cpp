// Succeeds where a window can be opened: run.sh asks it, as DISPLAY may name a display that is gone.
#include <X11/Xlib.h>

int main()
{
    return XOpenDisplay(nullptr) ? 0 : 1;
}
