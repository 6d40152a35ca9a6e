// Finds and loads a filter plug-in.
#pragma once

#include "host/filter_api.h"

#include <string>

struct Plugin {
    decltype(&PluginMain) main = nullptr;
    uint16_t modes = 0xFFFF; // the image modes it takes, mode 0 in the highest bit
    // How it wants the colours of transparent pictures, without and with a selection: as they are, or laid over white.
    bool overWhite[2] = {false, false};
    bool takes(int mode) const { return mode >= 0 && mode < 16 && modes & 0x8000 >> mode; }
};

// `path` may be empty: then the plug-in beside the program, else the first one in the plug-in folder.
// Throws std::runtime_error when there is none.
Plugin loadPlugin(const std::string& path);
