// Shows every control of the toolkit. With QV_SCRIPT=tools/gallery.txt it shoots pictures of them and ends.
#include "gallery.h"

int main()
{
    gallery::Gallery gallery;
    gallery.window->show();
    runMainLoop();
}
