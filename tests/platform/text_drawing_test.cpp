// Measures, line breaks and fonts. Panels rely on the exact widths: a caption has the room that its text needs.
#include "platform/context.h"
#include "platform/fonts.h"
#include "platform/letters.h"

#include <gtest/gtest.h>

#include <malloc.h>
#include <set>
#include <tuple>

using namespace plat;

namespace
{

// The screen measures; it can't be drawn on.
struct Measure {
    Measure(const char* face, int height, int weight = FW_NORMAL, DWORD clipPrecision = 0)
        : font(CreateFont(height, 0, 0, 0, weight, 0, 0, 0, 0, 0, clipPrecision, 0, 0, face)), dc(nullptr),
          selected(dc, font)
    {
    }
    ~Measure() { DeleteObject(font); }
    int width(const std::string& text) const
    {
        return LOWORD(GetTabbedTextExtent(dc, text.data(), int(text.size()), 0, nullptr));
    }
    HFONT font;
    ClientContext dc;
    Selection selected;
};

}

TEST(TextDrawing, InterfaceFontHasTheSizesThatPanelsExpect)
{
    for (int height : {0, 8, 10, 13}) {
        Measure m("MS Sans Serif", height);
        TEXTMETRIC metrics;
        GetTextMetrics(m.dc, &metrics);
        EXPECT_EQ(metrics.tmAscent, 10) << height;
        EXPECT_EQ(metrics.tmDescent, 3) << height;
        EXPECT_EQ(m.width("Workspace:"), 59) << height;
    }
    // Elsewhere a positive height is that of the cell, a negative one that of the em.
    const struct {
        int height, em;
    } sizes[] = {{16, 14}, {14, 12}, {-14, 14}, {200, 178}, {1, 1}};
    for (auto [height, em] : sizes) {
        Measure m("Arial", height);
        TEXTMETRIC metrics;
        GetTextMetrics(m.dc, &metrics);
        EXPECT_EQ(metrics.tmHeight - metrics.tmInternalLeading, em) << height;
        EXPECT_LE(metrics.tmHeight, height > 1 ? height : 99) << height;
    }
}

TEST(TextDrawing, WideCharactersAndBytesMeasureAlike)
{
    Measure m("Arial", 40);
    int bytes[256], wide[256], euro, cyrillic;
    ASSERT_TRUE(GetCharWidth32(m.dc, 0, 255, bytes));
    ASSERT_TRUE(GetCharWidth32W(m.dc, 0, 255, wide));
    ASSERT_TRUE(GetCharWidth32W(m.dc, 0x20AC, 0x20AC, &euro));
    for (int code = 32; code < 256; ++code)
        EXPECT_EQ(bytes[code], wide[code]) << code;
    EXPECT_EQ(bytes[0x80], euro);
    ASSERT_TRUE(GetCharWidth32W(m.dc, 0x416, 0x416, &cyrillic));
    EXPECT_EQ(m.width("\u0416"), cyrillic); // names that don't fit into bytes stay UTF-8
}

TEST(TextDrawing, OtherFontsLendTheLettersThatOneLacks)
{
    const auto draws = [](const Measure& m, UINT character) {
        const RECT ink = inkOf(m.dc, character);
        return std::tuple(ink.left, ink.top, ink.right, ink.bottom);
    };
    const UINT armenian = 0x531, georgian = 0x10D0;
    const Measure any("Liberation Sans", 40), own("Liberation Sans", 40, FW_NORMAL, CLIP_DFA_DISABLE);
    EXPECT_EQ(draws(own, armenian), draws(own, georgian)); // the box for what is missing
    EXPECT_NE(draws(any, armenian), draws(any, georgian));
    EXPECT_NE(draws(any, armenian), draws(own, armenian));
    EXPECT_EQ(draws(any, 'A'), draws(own, 'A'));
    EXPECT_EQ(draws(any, 0x378), draws(own, 0x378)); // no font has it
}

TEST(TextDrawing, BreaksLinesOnlyWhereTheNextOneHasRoom)
{
    Measure m("MS Sans Serif", 0);
    const int two = m.width("Save Project");
    const struct {
        const char* text;
        int width, height, lines;
        UINT flags = DT_WORDBREAK;
    } cases[] = {
        {"Save Project Data As", two, 100, 2},
        {"Save Project Data As", two - 1, 100, 3},
        {"Save Project Data As", two, 19, 1}, // a few pixels too narrow, and one line high
        {"Save Project Data As", two, 20, 2},
        {"Save Project Data As", two, 100, 1, 0},
        {"Unbreakable", 10, 100, 1},
        {"Unbreakable word", 10, 100, 2},
        {"a\rb\nc\r\nd", 100, 100, 4},
        {"a\r\n\r\nb", 100, 100, 3},
        {"a\r\nb", 100, 100, 1, DT_SINGLELINE},
        {"", 100, 100, 1},
    };
    for (const auto& c : cases) {
        RECT r{0, 0, c.width, c.height};
        EXPECT_EQ(DrawText(m.dc, c.text, -1, &r, c.flags), 13 * c.lines)
            << c.text << " in " << c.width << " x " << c.height;
    }
}

TEST(TextDrawing, ADraggedSizeDoesNotFillTheMemory)
{
    BITMAPINFO info{};
    info.bmiHeader = {40, 9, 9, 1, 32, BI_RGB, 0, 0, 0, 0, 0};
    HBITMAP bitmap = CreateDIBSection(nullptr, &info, DIB_RGB_COLORS, nullptr, nullptr, 0);
    HDC dc = CreateCompatibleDC(nullptr);
    SelectObject(dc, bitmap);
    auto used = [] { return mallinfo2().uordblks + mallinfo2().hblkhd; };
    const size_t before = used();
    for (int size = 20; size <= 400; size++) {
        Measure m("Arial", size);
        const Selection font(dc, m.font);
        RECT r{0, 0, 9, 9};
        DrawText(dc, "Volumora", -1, &r, DT_SINGLELINE);
    }
    EXPECT_LT(used() - before, 30u << 20);
    DeleteDC(dc);
    DeleteObject(bitmap);
}

TEST(TextDrawing, FindsTheFaceThatANameAsksFor)
{
    const struct {
        const char* name;
        int weight;
        bool italic;
        const char* fullName;
    } cases[] = {
        {"Liberation Sans", 400, false, "Liberation Sans"},
        {"liberation sans", 700, true, "Liberation Sans Bold Italic"},
        {"Liberation Serif Bold", 400, false, "Liberation Serif Bold"}, // a full name: just that face
        {"MS Sans Serif", 400, false, "Liberation Sans"},
        {"Helvetica", 700, false, "Liberation Sans Bold"},
        {"Times New Roman Bold Italic", 400, false, "Liberation Serif Bold Italic"},
        {"Courier New Italic", 600, false, "Liberation Mono Bold Italic"},
        {"DejaVu Sans Condensed", 400, false, "DejaVu Sans Condensed"}, // its family has another name as well
        {"No Such Font", 400, true, "Liberation Sans Italic"},
        {"", 400, false, "Liberation Sans"},
    };
    for (const auto& c : cases) {
        const FontFace* face = findFont(c.name, c.weight, c.italic);
        ASSERT_NE(face, nullptr) << "no fonts are installed";
        EXPECT_EQ(face->fullName, c.fullName) << c.name;
    }
}

TEST(TextDrawing, ListsEachFamilyOnceByItsRegularFace)
{
    std::multiset<std::string> names;
    LOGFONT all{};
    all.lfCharSet = DEFAULT_CHARSET;
    EnumFontFamiliesEx(
        ClientContext(nullptr), &all,
        [](const ENUMLOGFONTEX* font, const TEXTMETRIC*, DWORD type, LPARAM names) {
            EXPECT_EQ(type, TRUETYPE_FONTTYPE);
            reinterpret_cast<std::multiset<std::string>*>(names)->insert(font->elfFullName);
            return 1;
        },
        reinterpret_cast<LPARAM>(&names), 0);
    for (const char* one :
         {"Liberation Sans", "Liberation Serif", "DejaVu Sans", "Arial", "Times New Roman", "Courier New"})
        EXPECT_EQ(names.count(one), 1u) << one;
    for (const char* none : {"Liberation Sans Bold", "Arial Bold", "MS Sans Serif"})
        EXPECT_EQ(names.count(none), 0u) << none;
}
