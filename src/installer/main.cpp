#include "installer/installer_window.h"

int main()
{
    return WinMain();
}
