#include "document/text_fonts.h"

#include "document/text_manager.h"
#include "modeling/text_block.h"
#include "ui/alerts.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <set>
#include <string>
#include <vector>

static bool isInstalled(const TextAttr& attr)
{
    bool found;
    VolmoTextManager::findFont(attr.name, &found);
    return found;
}

bool hasMissingFont(const TextBlock& block)
{
    return !std::all_of(block.attrs.begin(), block.attrs.end(), [](const auto& attr) { return isInstalled(*attr); });
}

void resolveTextBlockFontIndexes(TextBlock& block)
{
    for (const auto& attr : block.attrs)
        attr->index = VolmoTextManager::findFont(attr->name);
}

bool reportMissingFonts(TextBlock& block, qvWindow* owner, bool show, bool substitute)
{
    std::vector<std::string> missing;
    for (const auto& attr : block.attrs) {
        if (isInstalled(*attr))
            continue;
        if (std::find(missing.begin(), missing.end(), attr->name) == missing.end())
            missing.push_back(attr->name);
        if (substitute) {
            std::strcpy(attr->name, TextAttr().name);
            attr->rebuildGdiFont();
        }
    }
    resolveTextBlockFontIndexes(block);
    if (!show || missing.empty())
        return true;

    const size_t listed = 3;
    std::string message = "Unable to find " + std::to_string(missing.size()) + " font" +
                          (missing.size() == 1 ? "" : "s") + ". A substitute will be used.\rMissing fonts:\r";
    for (size_t i = 0; i < std::min(missing.size(), listed); i++)
        message += "  - " + missing[i] + "\r";
    if (missing.size() > listed)
        message += "    ...";
    return alertBox(owner, message.c_str(), "OK", "Cancel") != 2;
}

// ---- Fonts with outlines

static std::unique_ptr<Quorvane::Font> loadFont(const TextBlock& block, const char* name)
{
    bool found;
    const int place = VolmoTextManager::findFont(name, &found);
    const FontRecord missing, &record = found ? VolmoTextManager::fonts()[size_t(place)] : missing;
    std::set<unsigned short> used;
    for (int i = 0; i < block.charCount(); i++)
        if (!std::strcmp(block.attrAt(i)->name, name))
            used.insert(block.chars[i].code);
    Array<unsigned short> codes;
    for (unsigned short code : used)
        codes.append(code);
    const auto kind = static_cast<FontFileKind>(record.kind);
    return std::make_unique<Quorvane::Font>(kind, name, record.path, kind == FontFileKind::TrueType ? &codes : nullptr);
}

void loadTextBlockFonts(TextBlock& block)
{
    block.fonts.clear();
    for (const auto& attr : block.attrs) { // an older scene's name may not be the one in the font's file
        bool found;
        const int place = VolmoTextManager::findFont(attr->name, &found);
        if (found)
            std::strcpy(attr->name, VolmoTextManager::fonts()[size_t(place)].faceName);
    }
    for (const auto& attr : block.attrs) {
        int i = 0;
        while (i < block.fonts.count() && std::strcmp(block.fonts[i]->name(), attr->name))
            i++;
        if (i == block.fonts.count())
            block.appendFont(loadFont(block, attr->name));
        attr->index = i;
    }
}
