// Glyphs against FreeType, over all installed fonts.
#include "installed_fonts.h"
#include "text_files.h"

#include "modeling/font.h"
#include "platform/api.h"
#include "platform/letters.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_BBOX_H
#include FT_OUTLINE_H
#include FT_SFNT_NAMES_H
#include <gtest/gtest.h>

#include <cmath>
#include <fstream>
#include <string>
#include <vector>

using Quorvane::Font;
using namespace std::string_literals;

namespace
{

struct Measure {
    double area = 0, xmin = 1e20, xmax = -1e20, ymin = 1e20, ymax = -1e20;

    void add(const Vec2& a, const Vec2& b)
    {
        area += cross(a, b) / 2;
        xmin = std::min(xmin, b.x);
        xmax = std::max(xmax, b.x);
        ymin = std::min(ymin, b.y);
        ymax = std::max(ymax, b.y);
    }
    void add(const Measure& contour)
    {
        if (contour.area == 0) // a single point, as a mark for accents
            return;
        area += contour.area;
        xmin = std::min(xmin, contour.xmin);
        xmax = std::max(xmax, contour.xmax);
        ymin = std::min(ymin, contour.ymin);
        ymax = std::max(ymax, contour.ymax);
    }
};

const int Steps = 64;

Measure measure(const InputProfile2& outline, double scale)
{
    Measure m;
    Shape2DB flat;
    outline.flattenAdaptive(1e-5, 30, flat);
    for (int i = 0; i < flat.polygonCount(); i++) {
        const Array<int>& points = flat.polygon(i).points;
        for (int k = 0; k < points.count(); k++)
            m.add(*flat.point(points[k]) * scale, *flat.point(points[(k + 1) % points.count()]) * scale);
    }
    return m;
}

// The same of FreeType's outline.
Measure measure(FT_Outline& outline)
{
    struct State {
        Measure all, m;
        Vec2 at;
    } state;
    auto point = [](const FT_Vector* v) { return Vec2{double(v->x), double(v->y)}; };
    static auto curve = [](State& s, Vec2 a, Vec2 b, Vec2 end) {
        Vec2 start = s.at;
        for (int i = 1; i <= Steps; i++) {
            double t = double(i) / Steps, u = 1 - t;
            Vec2 p = start * (u * u * u) + a * (3 * t * u * u) + b * (3 * t * t * u) + end * (t * t * t);
            s.m.add(s.at, p);
            s.at = p;
        }
    };
    static auto toPoint = point;
    FT_Outline_Funcs funcs = {[](const FT_Vector* to, void* s) {
                                  State& state = *static_cast<State*>(s);
                                  state.all.add(state.m);
                                  state.m = {};
                                  state.at = toPoint(to);
                                  return 0;
                              },
                              [](const FT_Vector* to, void* s) {
                                  State& state = *static_cast<State*>(s);
                                  state.m.add(state.at, toPoint(to));
                                  state.at = toPoint(to);
                                  return 0;
                              },
                              [](const FT_Vector* c, const FT_Vector* to, void* s) {
                                  State& state = *static_cast<State*>(s);
                                  Vec2 m = toPoint(c), end = toPoint(to);
                                  curve(state, state.at + (m - state.at) * (2.0 / 3), end + (m - end) * (2.0 / 3), end);
                                  return 0;
                              },
                              [](const FT_Vector* a, const FT_Vector* b, const FT_Vector* to, void* s) {
                                  curve(*static_cast<State*>(s), toPoint(a), toPoint(b), toPoint(to));
                                  return 0;
                              },
                              0,
                              0};
    FT_Outline_Decompose(&outline, &funcs, &state);
    state.all.add(state.m);
    return state.all;
}

std::string writeFile(const char* name, const std::string& bytes)
{
    const std::string path = testing::TempDir() + name;
    std::ofstream(path, std::ios::binary) << bytes;
    return path;
}

void putBE32(std::string& bytes, size_t at, unsigned value)
{
    for (int i = 0; i < 4; i++)
        bytes[at + i] = char(value >> (24 - 8 * i));
}

unsigned getBE32(const std::string& bytes, size_t at)
{
    unsigned value = 0;
    for (int i = 0; i < 4; i++)
        value = value << 8 | (unsigned char)bytes[at + i];
    return value;
}

// Where the font's directory has the place of a table
size_t placeOfTable(const std::string& font, const char* tag)
{
    size_t entry = 12;
    while (font.compare(entry, 4, tag))
        entry += 16;
    return entry + 8;
}

// Binds font files together: each keeps its tables, which count from the start of the collection.
std::string collectionOf(const std::vector<std::string>& fonts)
{
    std::string all("ttcf\0\1\0\0", 8);
    all.resize(12 + 4 * fonts.size());
    putBE32(all, 8, fonts.size());
    for (size_t i = 0; i < fonts.size(); i++) {
        std::string font = fonts[i];
        for (int table = 0; table < (unsigned char)font[5]; table++)
            putBE32(font, 20 + 16 * table, getBE32(font, 20 + 16 * table) + all.size());
        putBE32(all, 12 + 4 * i, all.size());
        all += font;
    }
    return all;
}

class FontTest : public testing::Test
{
protected:
    FontTest() { FT_Init_FreeType(&library); }
    ~FontTest() override { FT_Done_FreeType(library); }

    std::string fullName(const std::string& path)
    {
        std::string name;
        FT_Face face;
        if (FT_New_Face(library, path.c_str(), 0, &face))
            return name;
        FT_SfntName record;
        for (unsigned i = 0; i < FT_Get_Sfnt_Name_Count(face); i++)
            if (!FT_Get_Sfnt_Name(face, i, &record) && record.name_id == 4 && record.platform_id == 1)
                name.assign(reinterpret_cast<char*>(record.string), record.string_len);
        FT_Done_Face(face);
        return name;
    }

    FT_Library library;
};

}

TEST_F(FontTest, GlyphsAreThoseOfFreeType)
{
    Array<unsigned short> codes;
    for (int code = 32; code < 592; code++)
        codes.append(static_cast<unsigned short>(code));
    codes.append(0x301);                                                           // combines with the letter before it
    codes.append(0x1EBF);                                                          // an accent on an accented letter
    const char16_t windows[] = u"€\x81‚ƒ„…†‡ˆ‰Š‹Œ\x8DŽ\x8F\x90‘’“”•–—˜™š›œ\x9DžŸ"; // codes 128 to 159
    for (const std::string& path :
         installedFonts([](const char* p) { return isTrueTypeFontPath(p) || isType1FontPath(p); })) {
        FT_Face face;
        if (FT_New_Face(library, path.c_str(), 0, &face))
            continue;
        const bool type1 = isType1FontPath(path.c_str());
        const Font font(type1 ? FontFileKind::Type1 : FontFileKind::TrueType, "", path.c_str(),
                        type1 ? nullptr : &codes);
        if (font.encodingKind == 2) { // symbols under codes of their own
            FT_Done_Face(face);
            continue;
        }
        int found = 0, wrong = 0;
        for (int code : codes) {
            const int glyph = FT_Get_Char_Index(face, code >= 128 && code < 160 ? windows[code - 128] : code);
            if (!glyph || (type1 && code > 255)) {
                wrong += !type1 && font.advance(code) != 0;
                continue;
            }
            FT_Load_Glyph(face, glyph, FT_LOAD_NO_SCALE | FT_LOAD_NO_HINTING);
            const double em = face->units_per_EM;
            const Measure want = measure(face->glyph->outline), got = measure(font.outline(code), em);
            const bool same =
                std::fabs(got.area - want.area) <= 2 + std::fabs(want.area) * 0.002 &&
                (want.area == 0 || (std::fabs(got.xmin - want.xmin) < 2 && std::fabs(got.xmax - want.xmax) < 2 &&
                                    std::fabs(got.ymin - want.ymin) < 2 && std::fabs(got.ymax - want.ymax) < 2)) &&
                std::lround(font.advance(code) * em) == face->glyph->metrics.horiAdvance &&
                font.hasGlyph(code) == (want.area != 0 || face->glyph->metrics.horiAdvance > 0);
            if (!same && wrong++ < 5)
                ADD_FAILURE() << path << " code " << code << ": area " << got.area << " for " << want.area << ", x "
                              << got.xmin << " to " << got.xmax << " for " << want.xmin << " to " << want.xmax
                              << ", advance " << font.advance(code) * em << " for " << face->glyph->metrics.horiAdvance;
            found++;
        }
        EXPECT_EQ(wrong, 0) << path;
        EXPECT_GT(found, 0) << path;
        FT_Done_Face(face);
    }
}

// The list of widths says otherwise, but the parts of the glyph tell which one counts.
TEST_F(FontTest, AccentedLettersMayTakeTheWidthOfThePlainOne)
{
    const std::string path =
        *installedFonts([](const char* p) { return std::string(p).ends_with("LiberationSans-Regular.ttf"); }).begin();
    std::string bytes = TextFiles::read(path);
    FT_Face face;
    ASSERT_EQ(FT_New_Face(library, path.c_str(), 0, &face), 0);
    for (size_t entry = 12; entry < 12 + 16u * (unsigned char)bytes[5]; entry += 16)
        if (!bytes.compare(entry, 4, "hmtx"))
            bytes[getBE32(bytes, entry + 8) + 4 * FT_Get_Char_Index(face, 0xE9)] = 1;
    FT_Done_Face(face);
    const Font font(FontFileKind::TrueType, "", writeFile("wide", bytes).c_str(), nullptr);
    EXPECT_EQ(font.advance(0xE9), font.advance('e'));
}

TEST_F(FontTest, CollectionMemberIsFoundByItsName)
{
    std::vector<std::string> names, files;
    for (const std::string& path : installedFonts(isTrueTypeFontPath))
        if (const std::string name = fullName(path); !name.empty() && files.size() < 3) {
            names.push_back(name);
            files.push_back(path);
        }
    ASSERT_GT(files.size(), 1u);
    // Names may be in any script: in UTF-16, the second font's now begin with another letter.
    std::string second = TextFiles::read(files[1]);
    const size_t table = getBE32(second, placeOfTable(second, "name"));
    const std::string letter = {0, names[1][0]};
    const size_t end = table + getBE32(second, placeOfTable(second, "name") + 4);
    for (size_t at = table + (getBE32(second, table + 2) & 0xFFFF); (at = second.find(letter, at)) < end;)
        second.replace(at, 2, "\x6C\x49");
    names[1].replace(0, 1, "汉");
    const std::string path = writeFile("members.ttc", collectionOf({TextFiles::read(files[0]), second}));
    for (int i : {0, 1}) {
        const Font member(FontFileKind::TrueType, names[i].c_str(), path.c_str(), nullptr);
        const Font alone(FontFileKind::TrueType, "", files[i].c_str(), nullptr);
        EXPECT_GT(member.advance('W'), 0);
        for (int code = 32; code < 256; code++)
            EXPECT_EQ(member.advance(code), alone.advance(code)) << names[i] << " " << code;
    }
    EXPECT_EQ(Font(FontFileKind::TrueType, "Another", path.c_str(), nullptr).advance('W'), 0);
}

// "2 index /CharStrings" ends the subroutines of most Type 1 fonts, "dup /CharStrings" those of others.
TEST_F(FontTest, SubroutinesMayEndWithDup)
{
    const std::string path =
        *installedFonts([](const char* p) { return std::string(p).ends_with("NimbusSans-Regular.pfb"); }).begin();
    std::string bytes = TextFiles::read(path);
    const size_t start = bytes.find("eexec") + 12; // after the line's end and the head of the encrypted segment
    for (bool encrypts : {false, true}) {
        unsigned short key = 55665;
        for (size_t i = start; i < bytes.size(); i++) {
            const unsigned char old = (unsigned char)bytes[i], now = (unsigned char)(old ^ (key >> 8));
            key = (unsigned short)(((encrypts ? now : old) + key) * 52845u + 22719);
            bytes[i] = char(now);
        }
        if (!encrypts)
            bytes.replace(bytes.find("2 index /CharStrings"), 7, "    dup");
    }
    const Font font(FontFileKind::Type1, "", writeFile("dup.pfb", bytes).c_str(), nullptr);
    EXPECT_TRUE(font.hasGlyph('A'));
}

TEST_F(FontTest, CutFilesAreReadAsFarAsTheyGo)
{
    for (bool (*isWanted)(const char*) : {isTrueTypeFontPath, isType1FontPath}) {
        const std::set<std::string> paths = installedFonts(isWanted);
        if (paths.empty())
            continue;
        const std::string bytes = TextFiles::read(*paths.begin());
        const FontFileKind kind = isWanted == isTrueTypeFontPath ? FontFileKind::TrueType : FontFileKind::Type1;
        for (int i = 0; i < 50; i++) {
            const std::string path = writeFile("cut", bytes.substr(0, bytes.size() * i / 50));
            const Font font(kind, "", path.c_str(), nullptr);
            EXPECT_GE(font.advance('A'), 0);
        }
    }
}

TEST_F(FontTest, FilesMayEndInsideOfAGlyph)
{
    std::string bytes = TextFiles::read(*installedFonts(isTrueTypeFontPath).begin());
    size_t outlines = 0;
    for (size_t entry = 12; entry < 12 + 16u * (unsigned char)bytes[5]; entry += 16)
        if (!bytes.compare(entry, 4, "glyf")) { // moved to the end
            outlines = bytes.size();
            bytes += bytes.substr(getBE32(bytes, entry + 8), getBE32(bytes, entry + 12));
            putBE32(bytes, entry + 8, unsigned(outlines));
        }
    ASSERT_GT(outlines, 0u);
    for (size_t end = 2000; end < 4000; end += 5) {
        const std::string path = writeFile("cut", bytes.substr(0, outlines + end));
        const Font font(FontFileKind::TrueType, "", path.c_str(), nullptr);
        EXPECT_GT(font.advance(' '), 0);
    }
}

// Where a damaged table makes any bytes a glyph, there would be gigabytes of points.
TEST_F(FontTest, BytesFromElsewhereAreNoOutline)
{
    const std::string sound = TextFiles::read(*installedFonts(isTrueTypeFontPath).begin());
    for (unsigned shift = 1; shift < 20; shift += 2) {
        std::string bytes = sound;
        const size_t place = placeOfTable(bytes, "glyf");
        putBE32(bytes, place, getBE32(bytes, place) + shift);
        const Font font(FontFileKind::TrueType, "", writeFile("shifted", bytes).c_str(), nullptr);
        int curves = 0;
        for (int code = 0; code < 256; code++)
            for (const CompositeCurve2& contour : font.outline(code).contours)
                curves += contour.curves.count();
        EXPECT_LT(curves, 20000) << shift;
    }
}

// So a placeholder stands for them, and the user is told.
TEST_F(FontTest, DamagedLettersAreMissing)
{
    const std::string sound = TextFiles::read(
        *installedFonts([](const char* p) { return std::string(p).ends_with("LiberationSans-Regular.ttf"); }).begin());
    const size_t place = placeOfTable(sound, "glyf");
    const size_t start = getBE32(sound, place), size = getBE32(sound, place + 4);
    for (const char damage : {'\0', '\x7F', '\xFF'}) {
        std::string bytes = sound;
        bytes.replace(start, size, size, damage);
        const Font font(FontFileKind::TrueType, "", writeFile("damaged", bytes).c_str(), nullptr);
        EXPECT_FALSE(font.hasGlyph('A')) << int(damage);
        EXPECT_FALSE(font.hasGlyph(0xC4)) << int(damage); // is composed of others
        EXPECT_TRUE(font.hasGlyph(' ')) << int(damage);
    }
}

// Symbol fonts have codes of their own. What measures and draws typed texts has to find the same signs there.
TEST_F(FontTest, SignsAreMeasuredAsTheyAreOutlined)
{
    std::string bytes = TextFiles::read(
        *installedFonts([](const char* p) { return std::string(p).ends_with("LiberationSans-Regular.ttf"); }).begin());
    for (const auto& [name, other] : {std::pair("Liberation"s, "Hieroglyph"s),
                                      {"\0L\0i\0b\0e\0r\0a\0t\0i\0o\0n"s, "\0H\0i\0e\0r\0o\0g\0l\0y\0p\0h"s}})
        for (size_t at = 0; (at = bytes.find(name, at)) != bytes.npos;)
            bytes.replace(at, name.size(), other);
    const size_t place = placeOfTable(bytes, "cmap");
    putBE32(bytes, place, unsigned(bytes.size()));
    putBE32(bytes, place + 4, 12 + 458);
    bytes += "\0\0\0\1\0\3\0\0\0\0\0\x0C"s    // one map, for symbols
             "\0\6\1\xCA\0\0\xF0\x20\0\xE0"s; // of 224 codes from F020 on
    for (int glyph = 3; glyph < 227; glyph++)
        bytes += {'\0', char(glyph)};
    const std::string path = writeFile("signs.ttf", bytes);
    ASSERT_TRUE(FcConfigAppFontAddFile(nullptr, reinterpret_cast<const FcChar8*>(path.c_str())));

    const Font font(FontFileKind::TrueType, "", path.c_str(), nullptr);
    const HDC screen = GetDC(nullptr);
    const HFONT drawn = CreateFont(-font.unitsPerEm, 0, 0, 0, 400, FALSE, FALSE, FALSE, DEFAULT_CHARSET, 0,
                                   CLIP_DFA_DISABLE, 0, 0, "Hieroglyph Sans");
    SelectObject(screen, drawn);
    int widths[256];
    GetCharWidth32(screen, 0, 255, widths);
    ReleaseDC(nullptr, screen);
    DeleteObject(drawn);
    for (int code = 32; code < 256; code++)
        EXPECT_EQ(std::lround(font.advance(code) * font.unitsPerEm), widths[code]) << code;
}

TEST_F(FontTest, CodesGetSlots)
{
    Array<unsigned short> codes;
    for (int code : {65, 97})
        codes.append(static_cast<unsigned short>(code));
    const Font font(FontFileKind::TrueType, "", "no such file", &codes);
    EXPECT_EQ(font.slotOfCode('A'), 0);
    EXPECT_EQ(font.slotOfCode('M'), 1);
    EXPECT_EQ(font.slotOfCode('a'), 2);
    EXPECT_EQ(font.slotOfCode('b'), -1);
    EXPECT_EQ(font.advance('b'), 0);
    EXPECT_EQ(Font().slotOfCode(233), 233);
}
