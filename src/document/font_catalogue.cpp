#include "document/font_catalogue.h"

#include "core/feedback.h"
#include "platform/api.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <string_view>
#include <strings.h>

namespace
{

// ---- Family, weight and slant

// The end of a full name that stands for the plain face: "Georgia Regular" begins a family named "Georgia".
constexpr std::string_view regularEnd = " Regular";

struct Family {
    std::string name, regularFace; // its full name
};

std::vector<Family> installedFamilies()
{
    std::vector<Family> families;
    const auto collect = [](const ENUMLOGFONTEX* entry, const TEXTMETRIC*, DWORD type, LPARAM list) {
        auto& families = *reinterpret_cast<std::vector<Family>*>(list);
        const char* face = entry->elfFullName;
        const bool wanted = type == TRUETYPE_FONTTYPE && *face != '@'; // those with @ are for vertical writing
        if (wanted && std::ranges::find(families, face, &Family::regularFace) == families.end())
            families.push_back({entry->elfLogFont.lfFaceName, face});
        return 1;
    };
    LOGFONT all{};
    all.lfCharSet = DEFAULT_CHARSET;
    all.lfPitchAndFamily = DEFAULT_PITCH;
    HDC screen = GetDC(nullptr);
    EnumFontFamiliesEx(screen, &all, collect, reinterpret_cast<LPARAM>(&families), 0);
    ReleaseDC(nullptr, screen);
    return families;
}

size_t lengthWithoutRegular(const std::string& name)
{
    const size_t length = name.size() - std::min(name.size(), regularEnd.size());
    return length > 2 && !strcasecmp(name.c_str() + length, regularEnd.data()) ? length : name.size();
}

bool beginsWith(const char* text, const std::string& start, size_t length)
{
    return !strncasecmp(text, start.c_str(), length);
}

// Reads the words at the end of a face's name: "Bold Italic".
void readStyle(std::string_view style, FontRecord& font)
{
    constexpr struct {
        std::string_view word;
        int weight;
    } weights[] = {{"Thin", 100},     {"ExtraLight", 200}, {"UltraLight", 200}, {"Light", 300},     {"Plain", 0},
                   {"Standard", 0},   {"Roman", 0},        {"Regular", 400},    {"Medium", 500},    {"SemiBold", 600},
                   {"DemiBold", 600}, {"Demibold", 600},   {"Bold", 700},       {"ExtraBold", 800}, {"UltraBold", 800},
                   {"Heavy", 900},    {"Black", 900}};
    while (!style.empty()) {
        const size_t start = style.find_last_of(' ') + 1; // 0 without a blank
        const std::string_view word = style.substr(start);
        style = style.substr(0, start ? start - 1 : 0);
        const auto* known =
            std::find_if(std::begin(weights), std::end(weights), [&](const auto& entry) { return entry.word == word; });
        if (word == "Italic" || word == "Oblique")
            font.italic = true;
        else if (known == std::end(weights))
            return;
        else if (known->weight)
            font.weight = known->weight;
    }
}

void findFamily(const std::vector<Family>& families, FontRecord& font)
{
    const std::string* family = nullptr;
    for (const auto& [own, name] : families)
        if (beginsWith(font.faceName, name, name.size()) && (!family || name.size() > family->size()))
            family = &name;
    for (size_t i = 0; !family && i < families.size(); i++)
        if (const std::string& name = families[i].regularFace;
            beginsWith(font.faceName, name, lengthWithoutRegular(name)))
            family = &name;
    std::snprintf(font.family, sizeof font.family, "%s", family ? family->c_str() : font.faceName);
    if (family && strcasecmp(font.faceName, family->c_str()))
        readStyle(font.faceName + lengthWithoutRegular(*family), font);
}

// ---- The list of installed fonts

// "Georgia Regular" is Georgia in menus, but a family may be named "Times New Roman".
std::string withoutPlainWord(std::string name, const std::vector<Family>& families)
{
    if (name.ends_with("Roman") && std::ranges::find(families, name, &Family::name) != families.end())
        return name;
    for (std::string_view word : {"Plain", "Regular", "Standard", "Roman"})
        if (name.size() > word.size() && name.ends_with(word)) {
            name.resize(name.size() - word.size());
            if (name.back() == ' ' || name.back() == '-')
                name.pop_back();
            break;
        }
    return name;
}

// Calls add(name, path) for every face.
template <class Add>
void forEachFace(Add add)
{
    HKEY key;
    if (RegOpenKeyEx(HKEY_LOCAL_MACHINE, "SOFTWARE\\Microsoft\\Windows NT\\CurrentVersion\\Fonts", 0, KEY_READ, &key))
        return;
    std::vector<char> name(256), path(256);
    for (DWORD i = 0;;) {
        DWORD nameSize = DWORD(name.size()), pathSize = DWORD(path.size());
        const LONG result = RegEnumValue(key, i, name.data(), &nameSize, nullptr, nullptr,
                                         reinterpret_cast<BYTE*>(path.data()), &pathSize);
        if (result == ERROR_MORE_DATA) {
            name.resize(2 * name.size());
            path.resize(2 * path.size());
            continue;
        }
        if (result)
            break;
        add(std::string(name.data()), path.data());
        i++;
    }
    RegCloseKey(key);
}

}

std::vector<FontRecord> findInstalledFonts()
{
    BusyCursor busy;
    const std::vector<Family> families = installedFamilies();
    std::vector<FontRecord> fonts;
    forEachFace([&](std::string name, const char* path) {
        const size_t end = name.find("(TrueType)");
        if (end == name.npos || std::string_view(path).ends_with(".otf"))
            return;
        name.resize(name.find_last_not_of(' ', end - 1) + 1);
        FontRecord font;
        std::snprintf(font.path, sizeof font.path, "%s", path);
        std::snprintf(font.faceName, sizeof font.faceName, "%s", name.empty() ? "[Unknown]" : name.c_str());
        std::snprintf(font.menuName, sizeof font.menuName, "%s", withoutPlainWord(font.faceName, families).c_str());
        findFamily(families, font);
        fonts.push_back(font);
    });
    std::stable_sort(fonts.begin(), fonts.end(),
                     [](const FontRecord& a, const FontRecord& b) { return std::strcmp(a.menuName, b.menuName) < 0; });
    restoreArrowCursor();
    return fonts;
}

// ---- Names in the menu

std::string fontFamilyName(const char* menuName)
{
    static constexpr std::string_view styleWords[] = {
        "Bold",     "Book",    "Black",       "Plain",    "Regular",   "Condensed", "Light",    "Compressed",
        "Ultra",    "Medium",  "Italic",      "Caps",     "Small",     "Roman",     "Demi",     "A",
        "Allegro",  "Alt",     "Alternate",   "Andante",  "Antique",   "BT",        "BE",       "Bd",
        "Bdlt",     "Bld",     "CE",          "Cn",       "Cnd",       "Cond",      "Corsiva",  "DV",
        "Dfr",      "Elite",   "Exp",         "Expert",   "Ext",       "Extra",     "Extended", "Face",
        "Gothic",   "Grande",  "Handwriting", "Heavy",    "Heavyface", "Hvy",       "Inline",   "Kursiv",
        "MT",       "Md",      "Mdm",         "Mono",     "Narrow",    "Neue",      "New",      "Oblique",
        "Oldstyle", "Oldface", "Ornaments",   "OsF",      "Out",       "Outline",   "Poster",   "Recut",
        "Round",    "Rounded", "Roundhand",   "SC",       "Script",    "Semi",      "Semibold", "Slanted",
        "Solid",    "Sorts",   "Square",      "Standard", "Swash",     "Thick",     "Titling",  "Volante",
        "Wide"};

    // A word of style may be glued to the one before it, as in "Futura-BoldOblique". It only goes when a separate one
    // goes, too: "Gill SansMT" keeps its end.
    std::string name = menuName, kept = name;
    while (true) {
        const size_t gap = name.find_last_of(" -");
        if (gap == name.npos || gap == 0)
            break;
        const std::string_view word = std::string_view(name).substr(gap + 1);
        const auto* style = std::find_if(std::begin(styleWords), std::end(styleWords),
                                         [&](std::string_view ending) { return word.ends_with(ending); });
        if (style == std::end(styleWords))
            break;
        const bool glued = word.size() > style->size();
        name.resize(glued ? name.size() - style->size() : gap);
        if (!glued)
            kept = name;
    }
    const auto isDigit = [&](size_t i) { return kept[i] >= '0' && kept[i] <= '9'; };
    const auto isLetter = [&](size_t i) { return (kept[i] | 32) >= 'a' && (kept[i] | 32) <= 'z'; };
    if (kept.starts_with("Copperplate") && kept.size() == 15 && isDigit(11) && isDigit(12) && isLetter(13) &&
        isLetter(14))
        kept = "Copperplate";
    return kept;
}

std::string fontStyleLabel(const char* familyName, const char* menuName)
{
    const char* style = menuName + std::min(std::strlen(familyName), std::strlen(menuName));
    if (!*style)
        return "Plain";
    return *style == ' ' || *style == '-' ? style + 1 : style;
}
