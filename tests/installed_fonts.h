// The font files that test.sh installs. A machine may have others that are right, too, but beyond what tests allow.
#pragma once

#include <fontconfig/fontconfig.h>

#include <algorithm>
#include <set>
#include <string>
#include <string_view>

inline bool isTestFont(std::string_view path)
{
    const std::string_view places[] = {"/dejavu/", "/inter", "/liberation/", "/Nimbus"};
    return std::ranges::any_of(places, [&](std::string_view place) { return path.find(place) != path.npos; });
}

inline std::set<std::string> installedFonts(bool (*isWanted)(const char* path))
{
    std::set<std::string> paths;
    FcPattern* all = FcPatternCreate();
    FcObjectSet* properties = FcObjectSetBuild(FC_FILE, nullptr);
    FcFontSet* fonts = FcFontList(nullptr, all, properties);
    for (int i = 0; fonts && i < fonts->nfont; i++) {
        FcChar8* file;
        if (FcPatternGetString(fonts->fonts[i], FC_FILE, 0, &file) == FcResultMatch &&
            isTestFont(reinterpret_cast<char*>(file)) && isWanted(reinterpret_cast<char*>(file)))
            paths.insert(reinterpret_cast<char*>(file));
    }
    FcFontSetDestroy(fonts);
    FcObjectSetDestroy(properties);
    FcPatternDestroy(all);
    return paths;
}
