// The bar at the top of the set-up window: OK, Cancel and the menus. The commands are those of app/menu_commands.h.
#pragma once

#include "ui/frame_window.h"

// A qvFrameWindow::TopBarBuilder, for a window whose panels stand
void buildMainMenus(qvFrameWindow& window, int x, int y, const qvPicture& barPicture, qvFrameWindow::Controls& buttons,
                    qvFrameWindow::Menus& menus);

void fillWindowMenu(const qvFrameWindow& window); // with the windows that are open now
