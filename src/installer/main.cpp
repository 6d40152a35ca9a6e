// The program "ostrin", which installs the image host with the plug-in.
#include "installer/installer_window.h"

int main()
{
    return WinMain();
}
