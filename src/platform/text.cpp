// Texts: fonts at a size, their measures, and drawing with grey edges.
//
// All widths are whole pixels computed from the font's own units, never from hinted outlines, so a text measures the
// same on every machine. Glyphs are drawn once per font and size and kept, up to a limit.
#include "platform/context.h"
#include "platform/encoding.h"
#include "platform/fonts.h"
#include "platform/letters.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <string_view>
#include <tuple>
#include <unordered_map>
#include <unordered_set>

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_TRUETYPE_TABLES_H

namespace plat
{

struct Glyph {
    int left = 0, top = 0, width = 0, height = 0; // top: rows above the baseline
    std::vector<uint8_t> cover;                   // 0 to 255 for each pixel
};

struct Typeface {
    FT_Face face = nullptr; // null: the machine has no font; texts have a size all the same
    bool borrows = true;    // from other fonts what this one lacks
    int em = 1;
    TEXTMETRIC metrics{};
    mutable std::unordered_map<char32_t, Glyph> glyphs;
    mutable std::unordered_map<char32_t, int> advances;

    int scaled(double units) const { return int(std::floor(units * em / face->units_per_EM + 0.5)); }
    FT_Face faceWith(char32_t) const; // its own when no font has the character
    int advance(char32_t) const;
    const Glyph& glyph(char32_t) const;
};

namespace
{

constexpr size_t kMostGlyphBytes = 20 << 20;
size_t glyphBytes = 0;

// ---- Fonts

// Files stay open for the life of the process, like the typefaces made of them.
FT_Face openFace(const FontFace& font)
{
    static FT_Library library = [] {
        FT_Library made = nullptr;
        FT_Init_FreeType(&made);
        return made;
    }();
    static auto* faces = new std::map<std::pair<std::string, int>, FT_Face>;
    auto [place, isNew] = faces->try_emplace({font.path, font.index}, nullptr);
    if (isNew && (!library || FT_New_Face(library, font.path.c_str(), font.index, &place->second)))
        place->second = nullptr;
    return place->second;
}

// 0: the font lacks the character. The outlines of titles are found in the same way: in the maps for Unicode, else
// under the codes of symbol fonts, else under those of the Mac.
FT_UInt glyphOf(FT_Face face, char32_t character)
{
    const int byte = byteOf(character);
    const struct {
        FT_Encoding encoding;
        int code;
    } ways[] = {{FT_ENCODING_UNICODE, int(character)},
                {FT_ENCODING_MS_SYMBOL, byte < 0 ? 0 : 0xF000 + byte},
                {FT_ENCODING_APPLE_ROMAN, byte < 0 ? 0 : macCodeOf(uint8_t(byte))}};
    for (const auto& way : ways)
        for (int i = face->num_charmaps - 1; way.code && i >= 0; --i) // the fullest one comes last
            if (face->charmaps[i]->encoding == way.encoding && !FT_Set_Charmap(face, face->charmaps[i]))
                if (const FT_UInt glyph = FT_Get_Char_Index(face, FT_ULong(way.code)))
                    return glyph;
    return 0;
}

// A font that lends the character to those without it. One that has lent before is asked first, so that a word has the
// same look throughout.
FT_Face lenderOf(char32_t character)
{
    static auto* lenders = new std::vector<FT_Face>;
    static auto* missing = new std::unordered_set<char32_t>;
    const auto hasIt = [character](FT_Face face) { return glyphOf(face, character) != 0; };
    if (const auto known = std::ranges::find_if(*lenders, hasIt); known != lenders->end())
        return *known;
    if (missing->count(character))
        return nullptr;
    const FT_Face found = openFace(fontWith(character));
    if (found && FT_IS_SCALABLE(found) && found->units_per_EM && hasIt(found))
        return lenders->emplace_back(found);
    missing->insert(character);
    return nullptr;
}

struct Measures {
    double ascent, descent, lineGap; // in font units
};

Measures measuresOf(FT_Face face)
{
    const auto* os2 = static_cast<const TT_OS2*>(FT_Get_Sfnt_Table(face, FT_SFNT_OS2));
    const auto* header = static_cast<const TT_HoriHeader*>(FT_Get_Sfnt_Table(face, FT_SFNT_HHEA));
    if (!os2 || !header || os2->usWinAscent + os2->usWinDescent == 0)
        return {double(face->ascender), double(-face->descender), 0};
    double beyond = header->Line_Gap - (os2->usWinAscent + os2->usWinDescent - (header->Ascender - header->Descender));
    return {double(os2->usWinAscent), double(os2->usWinDescent), std::max(beyond, 0.0)};
}

Typeface makeTypeface(const std::string& name, int height, int weight, bool italic)
{
    constexpr int kInterfaceCell = 13; // the smallest size that "MS Sans Serif" has
    constexpr int kLargest = 4000;
    if (height == 0 || (name == "MS Sans Serif" && height > 0))
        height = std::max(height, kInterfaceCell);
    height = std::clamp(height, -kLargest, kLargest);

    Typeface type;
    const FontFace* font = findFont(name, weight, italic);
    type.face = font ? openFace(*font) : nullptr;
    if (!type.face || !type.face->units_per_EM) {
        type.face = nullptr;
        type.em = std::abs(height);
        type.metrics = {type.em, type.em, 0, 0, 0, type.em / 2, type.em};
        return type;
    }
    double units = type.face->units_per_EM;
    Measures m = measuresOf(type.face);
    auto cell = [&](int em) { return int(std::ceil(m.ascent * em / units) + std::ceil(m.descent * em / units)); };
    type.em = std::max(std::abs(height), 1);
    while (height > 0 && type.em > 1 && cell(type.em) > height)
        --type.em;

    TEXTMETRIC& metrics = type.metrics;
    metrics.tmAscent = LONG(std::ceil(m.ascent * type.em / units));
    metrics.tmDescent = LONG(std::ceil(m.descent * type.em / units));
    metrics.tmHeight = metrics.tmAscent + metrics.tmDescent;
    metrics.tmInternalLeading = std::max(metrics.tmHeight - type.em, 0);
    metrics.tmExternalLeading = type.scaled(m.lineGap);
    metrics.tmMaxCharWidth = type.scaled(type.face->max_advance_width);
    const auto* os2 = static_cast<const TT_OS2*>(FT_Get_Sfnt_Table(type.face, FT_SFNT_OS2));
    metrics.tmAveCharWidth = os2 && os2->xAvgCharWidth > 0 ? type.scaled(os2->xAvgCharWidth) : type.advance('x');
    return type;
}

// ---- Characters

// In the wide calls, too, the codes 128 to 159 mean Windows-1252: typed characters are stored so.
char32_t characterOf(char32_t code)
{
    return code < 256 ? unicodeOf(uint8_t(code)) : code;
}

std::u32string decoded(const char* text, int length)
{
    std::string_view bytes = length < 0 ? std::string_view(text) : std::string_view(text, size_t(length));
    std::u32string characters;
    if (keptAsUtf8(bytes))
        while (!bytes.empty())
            characters += takeUtf8(bytes);
    for (char c : bytes)
        characters += unicodeOf(uint8_t(c));
    return characters;
}

std::u32string decoded(const WCHAR* text, int length)
{
    std::u16string_view units = length < 0 ? std::u16string_view(text) : std::u16string_view(text, size_t(length));
    std::u32string characters;
    for (size_t i = 0; i < units.size(); ++i) {
        char32_t c = units[i];
        if (c >= 0xD800 && c < 0xDC00 && i + 1 < units.size() && units[i + 1] >= 0xDC00 && units[i + 1] < 0xE000)
            c = 0x10000 + ((c - 0xD800) << 10) + (units[++i] - 0xDC00);
        characters += characterOf(c);
    }
    return characters;
}

// ---- Layout

int widthOf(const Typeface& type, std::u32string_view text)
{
    int width = 0;
    for (char32_t c : text)
        width += c < ' ' ? 0 : type.advance(c);
    return width;
}

// The lines of a text. A line too long for `width` is broken at blanks, but only as long as more than half of the next
// line fits below: a caption a few pixels too narrow would lose a word otherwise.
std::vector<std::u32string_view> linesOf(const Typeface& type, std::u32string_view text, int width, int height,
                                         UINT flags)
{
    if (flags & DT_SINGLELINE)
        return {text};
    int lineHeight = type.metrics.tmHeight;
    std::vector<std::u32string_view> lines;
    while (true) {
        size_t end = text.find_first_of(U"\r\n");
        std::u32string_view line = text.substr(0, end);
        while ((flags & DT_WORDBREAK) && widthOf(type, line) > width &&
               2 * (height - int(lines.size() + 1) * lineHeight) > lineHeight) {
            size_t cut = 0; // the last blank before which everything fits, else the first one
            for (size_t blank = line.find(' ', 1); blank != line.npos; blank = line.find(' ', blank + 1)) {
                if (cut && widthOf(type, line.substr(0, blank)) > width)
                    break;
                cut = blank;
            }
            if (!cut)
                break;
            lines.push_back(line.substr(0, cut));
            line.remove_prefix(std::min(line.find_first_not_of(' ', cut), line.size()));
        }
        lines.push_back(line);
        if (end == text.npos)
            return lines;
        text.remove_prefix(end + (text.substr(end, 2) == U"\r\n" ? 2 : 1));
    }
}

// ---- Drawing

void drawGlyph(Context& context, const Glyph& glyph, int x, int baseline, const RECT& limit, uint32_t colour)
{
    RECT box{x + glyph.left, baseline - glyph.top, x + glyph.left + glyph.width, baseline - glyph.top + glyph.height};
    POINT origin = context.target().origin;
    forVisible(context, common(box, limit), [&](Surface& surface, int y, int left, int right) {
        const uint8_t* row = &glyph.cover[size_t(y - origin.y - box.top) * size_t(glyph.width)];
        for (int px = left; px < right; ++px) {
            uint32_t cover = row[px - origin.x - box.left], under = surface.pixel(px, y), mixed = 0;
            for (int shift = 0; shift < 24; shift += 8) {
                uint32_t from = under >> shift & 255, to = colour >> shift & 255;
                mixed |= (from * (255 - cover) + to * cover + 127) / 255 << shift;
            }
            surface.setPixel(px, y, mixed);
        }
    });
}

void drawLine(Context& context, std::u32string_view line, int x, int top, const RECT& limit)
{
    const Typeface& type = context.typeface();
    int baseline = top + type.metrics.tmAscent;
    if (context.opaque) {
        DrawObject ground;
        ground.colour = toPixel(context.backColour);
        fillArea(context, common({x, top, x + widthOf(type, line), top + type.metrics.tmHeight}, limit), ground);
    }
    for (char32_t c : line) {
        if (c < ' ')
            continue;
        drawGlyph(context, type.glyph(c), x, baseline, limit, toPixel(context.textColour));
        x += type.advance(c);
    }
}

int drawText(Context& context, std::u32string text, const RECT& rect, UINT flags)
{
    const Typeface& type = context.typeface();
    int width = rect.right - rect.left, height = rect.bottom - rect.top, lineHeight = type.metrics.tmHeight;
    std::vector<std::u32string_view> lines = linesOf(type, text, width, height, flags);
    int total = int(lines.size()) * lineHeight;
    constexpr int kFar = 1 << 24;
    const RECT limit = flags & DT_NOCLIP ? RECT{-kFar, -kFar, kFar, kFar} : rect;
    int y = flags & DT_VCENTER ? rect.top + (height - total) / 2 : rect.top;
    RECT covered{};
    for (std::u32string_view line : lines) {
        int lineWidth = widthOf(type, line);
        int x = flags & DT_CENTER ? rect.left + (width - lineWidth) / 2 : rect.left;
        drawLine(context, line, x, y, limit);
        covered = hull(covered, {x, y, x + lineWidth, y + lineHeight});
        y += lineHeight;
    }
    std::string shown;
    for (char32_t c : text)
        appendUtf8(shown, c < ' ' ? ' ' : c);
    if (shown.find_first_not_of(' ') != shown.npos)
        noteText(context, common(covered, limit), std::move(shown));
    return total;
}

}

RECT inkOf(HDC handle, UINT character)
{
    const Context* context = contextOf(handle);
    if (!context)
        return {};
    const Glyph& glyph = context->typeface().glyph(characterOf(character));
    return {glyph.left, -glyph.top, glyph.left + glyph.width, glyph.height - glyph.top};
}

FT_Face Typeface::faceWith(char32_t character) const
{
    const FT_Face lender = borrows && !glyphOf(face, character) ? lenderOf(character) : nullptr;
    return lender ? lender : face;
}

// From the whole glyph: an accented letter may have the width of the plain one, though the font's list says otherwise.
int Typeface::advance(char32_t character) const
{
    const auto [place, isNew] = advances.try_emplace(character, em / 2);
    const FT_Face from = isNew && face ? faceWith(character) : nullptr;
    if (from && !FT_Load_Glyph(from, glyphOf(from, character), FT_LOAD_NO_SCALE))
        place->second = scaled(double(from->glyph->metrics.horiAdvance) * face->units_per_EM / from->units_per_EM);
    return place->second;
}

const Glyph& Typeface::glyph(char32_t character) const
{
    auto [place, isNew] = glyphs.try_emplace(character);
    Glyph& glyph = place->second;
    if (!isNew || !face)
        return glyph;
    const FT_Face from = faceWith(character);
    if (FT_Set_Pixel_Sizes(from, 0, FT_UInt(em)) ||
        FT_Load_Glyph(from, glyphOf(from, character), FT_LOAD_RENDER | FT_LOAD_TARGET_LIGHT | FT_LOAD_NO_BITMAP))
        return glyph;
    const FT_Bitmap& bitmap = from->glyph->bitmap;
    glyph.left = from->glyph->bitmap_left;
    glyph.top = from->glyph->bitmap_top;
    glyph.width = int(bitmap.width);
    glyph.height = int(bitmap.rows);
    for (int y = 0; y < glyph.height; ++y)
        glyph.cover.insert(glyph.cover.end(), bitmap.buffer + y * bitmap.pitch,
                           bitmap.buffer + y * bitmap.pitch + glyph.width);
    // Thin strokes fade on the grey grounds of the interface: half covered pixels get a little more.
    static const auto strengthened = [] {
        std::array<uint8_t, 256> table;
        for (size_t cover = 0; cover < table.size(); cover++)
            table[cover] = uint8_t(std::lround(255 * std::pow(double(cover) / 255.0, 0.8)));
        return table;
    }();
    for (uint8_t& cover : glyph.cover)
        cover = strengthened[cover];
    glyphBytes += glyph.cover.size();
    return glyph;
}

}

using namespace plat;

HFONT CreateFont(int height, int, int, int, int weight, DWORD italic, DWORD, DWORD, DWORD, DWORD, DWORD clipPrecision,
                 DWORD, DWORD, const char* face)
{
    static auto* made = new std::map<std::tuple<std::string, int, int, bool, bool>, Typeface>;
    if (glyphBytes > kMostGlyphBytes) // a size that is dragged makes a font for each step
        for (auto& [key, typeface] : *made)
            if (!isSelected(typeface)) {
                for (const auto& [character, glyph] : typeface.glyphs)
                    glyphBytes -= glyph.cover.size();
                typeface.glyphs.clear();
            }
    const std::string name = textOutside(face ? face : "");
    const bool borrows = !(clipPrecision & CLIP_DFA_DISABLE);
    const std::tuple key(name, height, weight, italic != 0, borrows);
    auto place = made->find(key);
    if (place == made->end()) {
        place = made->emplace(key, makeTypeface(name, height, weight, italic != 0)).first;
        place->second.borrows = borrows;
    }
    auto object = std::make_unique<DrawObject>();
    object->kind = DrawObject::Font;
    object->typeface = &place->second;
    return static_cast<HFONT>(addObject(std::move(object)));
}

int DrawText(HDC handle, const char* text, int length, RECT* rect, UINT flags)
{
    Context* context = contextOf(handle);
    return context && text && rect ? drawText(*context, decoded(text, length), *rect, flags) : 0;
}

int DrawTextExW(HDC handle, WCHAR* text, int length, RECT* rect, UINT flags, void*)
{
    Context* context = contextOf(handle);
    return context && text && rect ? drawText(*context, decoded(text, length), *rect, flags) : 0;
}

DWORD GetTabbedTextExtent(HDC handle, const char* text, int length, int, const int*)
{
    Context* context = contextOf(handle);
    if (!context || !text)
        return 0;
    const Typeface& type = context->typeface();
    int tab = std::max(8 * int(type.metrics.tmAveCharWidth), 1), width = 0;
    for (char32_t c : decoded(text, length))
        width = c == '\t' ? (width / tab + 1) * tab : width + widthOf(type, {&c, 1});
    return DWORD(width & 0xFFFF) | DWORD(type.metrics.tmHeight) << 16;
}

BOOL GetTextMetrics(HDC handle, TEXTMETRIC* metrics)
{
    Context* context = contextOf(handle);
    if (!context || !metrics)
        return FALSE;
    *metrics = context->typeface().metrics;
    return TRUE;
}

BOOL GetCharWidth32W(HDC handle, UINT first, UINT last, int* widths)
{
    Context* context = contextOf(handle);
    if (!context || !widths || last < first)
        return FALSE;
    for (UINT code = first; code <= last; ++code)
        *widths++ = context->typeface().advance(characterOf(code));
    return TRUE;
}

BOOL GetCharWidth32(HDC handle, UINT first, UINT last, int* widths)
{
    return last < 256 && GetCharWidth32W(handle, first, last, widths);
}

int EnumFontFamiliesEx(HDC context, const LOGFONT*,
                       int (*callback)(const ENUMLOGFONTEX*, const TEXTMETRIC*, DWORD, LPARAM), LPARAM parameter, DWORD)
{
    auto report = [&](const std::string& family, const std::string& fullName, int weight, bool italic) {
        ENUMLOGFONTEX entry{};
        entry.elfLogFont.lfWeight = weight;
        entry.elfLogFont.lfItalic = italic;
        entry.elfLogFont.lfCharSet = DEFAULT_CHARSET;
        textInside(family).copy(entry.elfLogFont.lfFaceName, sizeof entry.elfLogFont.lfFaceName - 1);
        textInside(fullName).copy(entry.elfFullName, sizeof entry.elfFullName - 1);
        TEXTMETRIC metrics{};
        GetTextMetrics(context, &metrics);
        return callback(&entry, &metrics, TRUETYPE_FONTTYPE, parameter);
    };
    int answer = 1;
    const FontFace* last = nullptr;
    for (const FontFace& face : installedFonts()) { // the regular face of a family comes first
        if (!answer || !face.trueType || (last && last->family == face.family))
            continue;
        last = &face;
        answer = report(face.family, face.fullName, face.weight, face.italic);
    }
    for (const std::string& name : standInFamilies())
        if (answer)
            answer = report(name, name, FW_NORMAL, false);
    return answer;
}
