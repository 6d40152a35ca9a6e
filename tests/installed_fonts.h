// The font files of this machine.
#pragma once

#include <fontconfig/fontconfig.h>

#include <set>
#include <string>

inline std::set<std::string> installedFonts(bool (*isWanted)(const char* path))
{
    std::set<std::string> paths;
    FcPattern* all = FcPatternCreate();
    FcObjectSet* properties = FcObjectSetBuild(FC_FILE, nullptr);
    FcFontSet* fonts = FcFontList(nullptr, all, properties);
    for (int i = 0; fonts && i < fonts->nfont; i++) {
        FcChar8* file;
        if (FcPatternGetString(fonts->fonts[i], FC_FILE, 0, &file) == FcResultMatch &&
            isWanted(reinterpret_cast<char*>(file)))
            paths.insert(reinterpret_cast<char*>(file));
    }
    FcFontSetDestroy(fonts);
    FcObjectSetDestroy(properties);
    FcPatternDestroy(all);
    return paths;
}
