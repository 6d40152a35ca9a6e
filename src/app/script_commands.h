// The application's own commands for test scripts (see platform/script.h).
//
//   command PANEL ID VALUE [TYPE]   sends a command to an open panel (PanelId), or with -1 to the set-up window
//   frame N                         shows that frame
//   scene FILE                      writes the lines of a project; nothing in the scene changes
#pragma once

void addScriptCommands();
