#include "platform/fonts.h"

#include <fontconfig/fontconfig.h>

#include <algorithm>
#include <cmath>
#include <map>
#include <memory>
#include <strings.h>
#include <tuple>

namespace plat
{

namespace
{

// The names that nobody finds on this system, each with the fonts that take its place, best first.
struct StandIn {
    const char *name, *first, *second;
    bool stored; // scenes hold this name
};
constexpr StandIn kStandIns[] = {{"Arial", "Liberation Sans", "DejaVu Sans Condensed", true},
                                 {"Times New Roman", "Liberation Serif", "DejaVu Serif", true},
                                 {"Courier New", "Liberation Mono", "DejaVu Sans Mono", true},
                                 {"MS Sans Serif", "Liberation Sans", "DejaVu Sans Condensed", false},
                                 {"Helvetica", "Liberation Sans", "DejaVu Sans Condensed", false}};

bool same(const std::string& a, const std::string& b)
{
    return strcasecmp(a.c_str(), b.c_str()) == 0;
}

// Fonts give each name in several languages, in an order that depends on the user's own. The last English one is the
// most exact: "DejaVu Sans Condensed" follows "DejaVu Sans".
std::string englishName(FcPattern* font, const char* names, const char* languages)
{
    std::string found, any;
    FcChar8 *name, *language;
    for (int i = 0; FcPatternGetString(font, names, i, &name) == FcResultMatch; ++i) {
        std::string text = reinterpret_cast<const char*>(name);
        if (any.empty())
            any = text;
        if (FcPatternGetString(font, languages, i, &language) == FcResultMatch &&
            std::string(reinterpret_cast<const char*>(language)).starts_with("en"))
            found = text;
    }
    return found.empty() ? any : found;
}

// Variable fonts give all their styles one name. The regular face, which comes first, keeps it, since scenes hold it;
// another style goes into the name. What is then still there twice was installed twice.
std::vector<FontFace> withUniqueNames(std::vector<FontFace> fonts)
{
    std::vector<FontFace> unique;
    std::map<std::pair<bool, std::string>, std::string> styles; // by kind of outline and full name
    for (FontFace& face : fonts) {
        const auto known = styles.find({face.trueType, face.fullName});
        if (known != styles.end() && known->second != face.style && !face.fullName.ends_with(face.style))
            face.fullName += " " + face.style;
        if (styles.try_emplace({face.trueType, face.fullName}, face.style).second)
            unique.push_back(std::move(face));
    }
    return unique;
}

std::vector<FontFace> readFonts()
{
    std::vector<FontFace> fonts;
    std::unique_ptr<FcPattern, void (*)(FcPattern*)> all(
        FcPatternBuild(nullptr, FC_OUTLINE, FcTypeBool, FcTrue, nullptr), FcPatternDestroy);
    std::unique_ptr<FcObjectSet, void (*)(FcObjectSet*)> fields(
        FcObjectSetBuild(FC_FAMILY, FC_FAMILYLANG, FC_FULLNAME, FC_FULLNAMELANG, FC_STYLE, FC_STYLELANG, FC_FILE,
                         FC_INDEX, FC_WEIGHT, FC_SLANT, FC_FONTFORMAT, FC_VARIABLE, nullptr),
        FcObjectSetDestroy);
    std::unique_ptr<FcFontSet, void (*)(FcFontSet*)> set(FcFontList(nullptr, all.get(), fields.get()),
                                                         FcFontSetDestroy);
    for (int i = 0; set && i < set->nfont; ++i) {
        FcPattern* pattern = set->fonts[i];
        FcChar8 *file, *format;
        int index = 0, slant = FC_SLANT_ROMAN;
        double weight = FC_WEIGHT_REGULAR;
        FcPatternGetInteger(pattern, FC_INDEX, 0, &index);
        // A variable font is listed as a whole, too, and its further instances: they have an upper half in their index.
        FcBool variable = FcFalse;
        FcPatternGetBool(pattern, FC_VARIABLE, 0, &variable);
        if (FcPatternGetString(pattern, FC_FILE, 0, &file) != FcResultMatch || variable || index >> 16)
            continue;
        FcPatternGetInteger(pattern, FC_SLANT, 0, &slant);
        FcPatternGetDouble(pattern, FC_WEIGHT, 0, &weight);
        FontFace face;
        face.family = englishName(pattern, FC_FAMILY, FC_FAMILYLANG);
        face.fullName = englishName(pattern, FC_FULLNAME, FC_FULLNAMELANG);
        if (face.fullName.empty())
            face.fullName = face.family;
        face.style = englishName(pattern, FC_STYLE, FC_STYLELANG);
        face.path = reinterpret_cast<const char*>(file);
        if (face.path.ends_with(".woff") || face.path.ends_with(".woff2")) // packed for web pages: titles can't read it
            continue;
        face.index = index;
        face.weight = int(std::lround(FcWeightToOpenTypeDouble(weight)));
        face.italic = slant != FC_SLANT_ROMAN;
        face.trueType = FcPatternGetString(pattern, FC_FONTFORMAT, 0, &format) == FcResultMatch &&
                        std::string(reinterpret_cast<const char*>(format)) == "TrueType";
        fonts.push_back(std::move(face));
    }
    auto rank = [](const FontFace& f) {
        return std::tuple(f.italic, std::abs(f.weight - 400), !f.trueType, f.fullName, f.path, f.index);
    };
    std::sort(fonts.begin(), fonts.end(), [&](const FontFace& a, const FontFace& b) {
        int order = strcasecmp(a.family.c_str(), b.family.c_str());
        return order ? order < 0 : rank(a) < rank(b);
    });
    return withUniqueNames(std::move(fonts));
}

// The face of a family that has the style, else its regular one. Null when there is no such family.
const FontFace* faceOf(const std::string& family, bool bold, bool italic)
{
    auto distance = [bold](const FontFace& face) { return std::abs(face.weight - (bold ? 700 : 400)); };
    const FontFace *regular = nullptr, *best = nullptr;
    for (const FontFace& face : installedFonts()) {
        if (!same(face.family, family))
            continue;
        if (!regular)
            regular = &face;
        if (face.bold() == bold && face.italic == italic && (!best || distance(face) < distance(*best)))
            best = &face;
    }
    return best ? best : regular;
}

// Cuts " Bold", " Italic" or both from the end of a name and adds what they say to the style.
std::string withoutStyle(std::string name, bool& bold, bool& italic)
{
    for (auto [word, flag] : {std::pair(" Italic", &italic), {" Bold", &bold}}) {
        size_t length = std::string(word).size();
        if (name.size() > length && same(name.substr(name.size() - length), word)) {
            name.resize(name.size() - length);
            *flag = true;
        }
    }
    return name;
}

}

const std::vector<FontFace>& installedFonts()
{
    static const std::vector<FontFace> fonts = readFonts();
    return fonts;
}

const FontFace* findFont(const std::string& name, int weight, bool italic)
{
    bool bold = weight >= 600;
    const std::vector<FontFace>& fonts = installedFonts();
    const auto named = std::ranges::find_if(fonts, [&](const FontFace& face) { return same(face.fullName, name); });
    if (named != fonts.end() && !bold && !italic) // even when a family has the name of another's face
        return &*named;
    if (const FontFace* face = faceOf(name, bold, italic))
        return face;
    if (named != fonts.end()) // "Some Font Regular" names the family as well
        return named->bold() || named->italic ? &*named : faceOf(named->family, bold, italic);
    std::string family = withoutStyle(name, bold, italic);
    const StandIn* standIn = &kStandIns[0];
    for (const StandIn& s : kStandIns)
        if (same(s.name, family))
            standIn = &s;
    for (const char* substitute : {standIn->first, standIn->second})
        if (const FontFace* face = faceOf(substitute, bold, italic))
            return face;
    return installedFonts().empty() ? nullptr : &installedFonts().front();
}

FontFace fontWith(char32_t character)
{
    const std::unique_ptr<FcCharSet, void (*)(FcCharSet*)> characters(FcCharSetCreate(), FcCharSetDestroy);
    FcCharSetAddChar(characters.get(), character);
    const std::unique_ptr<FcPattern, void (*)(FcPattern*)> wanted(
        FcPatternBuild(nullptr, FC_FAMILY, FcTypeString, "sans-serif", FC_CHARSET, FcTypeCharSet, characters.get(),
                       FC_OUTLINE, FcTypeBool, FcTrue, nullptr),
        FcPatternDestroy);
    FcConfigSubstitute(nullptr, wanted.get(), FcMatchPattern);
    FcDefaultSubstitute(wanted.get());
    FcResult result;
    const std::unique_ptr<FcPattern, void (*)(FcPattern*)> found(FcFontMatch(nullptr, wanted.get(), &result),
                                                                 FcPatternDestroy);
    FontFace face;
    FcChar8* file;
    if (found && FcPatternGetString(found.get(), FC_FILE, 0, &file) == FcResultMatch) {
        face.path = reinterpret_cast<const char*>(file);
        FcPatternGetInteger(found.get(), FC_INDEX, 0, &face.index);
    }
    return face;
}

std::vector<std::string> standInFamilies()
{
    std::vector<std::string> names;
    for (const StandIn& s : kStandIns)
        if (s.stored && !faceOf(s.name, false, false))
            names.push_back(s.name);
    return names;
}

}
