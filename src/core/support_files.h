// The support data: shipped beside the plug-in, copied to the user's folders at the first start and at a factory reset.
#pragma once

class FilePath;

constexpr char customEdgesFolder[] = "Custom Edges"; // in the product's folder: drawings of the user's own bevels

// Copies what is missing: swatches, environments and maps into the product's folder in the user's documents, workspaces
// and preferences into the application data. With `force` these and the animation presets are deleted first and all is
// copied anew, but projects and the user's own bevels stay. The folder for these is always made. What can't be copied
// is missing, and the rest goes on. False: `force` finds no support data; then nothing is deleted.
bool installSupportFiles(const char* productFolder, bool force);

// The user's own file of settings or, while a full disk keeps it from him, the one that was shipped.
void settingsPath(FilePath& out, const char* name);
