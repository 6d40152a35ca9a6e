// 3D text in lines: where they break, how they are aligned, and that the characters are drawn where they stand.
#include "modeling/app_links.h"
#include "modeling/text_layout.h"
#include "scene/scene.h"
#include "ui/device.h"
#include "ui/picture.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstring>
#include <string>
#include <vector>

static TextAttr textIn(const char* family, int alignment = AlignLeft)
{
    static FontRecord font;
    std::strcpy(font.faceName, family);
    appLinks.findFont = [](const char*, bool*) { return 0; };
    appLinks.fontRecord = [](int) -> const FontRecord* { return &font; };
    TextAttr attr;
    attr.size = 100;
    attr.alignment = alignment;
    attr.emWidthValue = attr.emWidth();
    return attr;
}

// Every character is 60 units wide.
static TextAttr monospaced(int alignment = AlignLeft)
{
    return textIn("Liberation Mono", alignment);
}

// '|' is a carriage return, '_' a blank, '^' a line feed.
static void type(TextBlock& block, const std::string& text, const TextAttr& attr)
{
    for (char c : text)
        block.insertChar(block.charCount(), c == '|' ? 13 : c == '_' ? ' ' : c == '^' ? 10 : c, attr);
}

// The lines with their widths
static std::string linesOf(const TextBlock& block, const std::string& text)
{
    std::string out;
    for (int i = 0; i < block.lines.count(); i++) {
        const size_t first = size_t(block.lines[i].firstChar);
        const size_t end = i + 1 < block.lines.count() ? size_t(block.lines[i + 1].firstChar) : text.size();
        out +=
            (i ? " " : "") + text.substr(first, end - first) + ":" + std::to_string(std::lround(block.lines[i].width));
    }
    return out;
}

TEST(TextLayout, BreaksLines)
{
    const struct {
        const char *text, *lines;
    } cases[] = {
        {"", ":0"},
        {"ab_cd", "ab_cd:300"},             // exactly fits
        {"ab_cde", "ab_:120 cde:180"},      // the blank before the break doesn't count
        {"abcdefg_h", "abcdefg_:420 h:60"}, // a word that is too long stays whole
        {"_abcde", "_:0 abcde:300"},
        {"abcde_", "abcde_:360"}, // a blank at the margin begins no line
        {"abcde_|f", "abcde_|:300 f:60"},
        {"||ab|", "|:0 |:0 ab|:120 :0"},
        {"a^b^|", "a^b^|:120 :0"},                    // line feeds take no room
        {"ab__|__abcde", "ab__|:120 __:0 abcde:300"}, // each line counts its own blanks
    };
    SceneX scene;
    for (const auto& [text, lines] : cases) {
        TextBlock block(&scene, "text");
        block.maxWidth = 305;
        type(block, text, monospaced());
        layoutTextBlock(block);
        EXPECT_EQ(linesOf(block, text), lines);
    }
}

// Fonts have whole pixels, text has none.
TEST(TextLayout, SmallTextIsSpacedLikeLarge)
{
    SceneX scene;
    TextBlock block(&scene, "text");
    TextAttr attr = monospaced();
    attr.size = 12;
    attr.rebuildGdiFont();
    type(block, "abcdefghijk", attr);
    layoutTextBlock(block);
    EXPECT_NEAR(block.chars[10].posX - block.chars[0].posX, 10 * 7.2, 0.01);
}

TEST(TextLayout, AlignsLines)
{
    // The left edge of each visible character, from the left margin
    const struct {
        int alignment;
        const char* text;
        std::vector<double> places;
    } cases[] = {
        {AlignLeft, "ab|c", {0, 60, 0}},
        {AlignCenter, "ab|c", {90, 150, 120}},
        {AlignRight, "ab|c", {180, 240, 240}},
        {AlignJustify, "a_b_cd_e|f", {0, 240, 0, 60, 180, 0}}, // the last line of a paragraph stays
        {AlignJustify, "a_b", {0, 120}},
        {AlignJustifyAll, "a_b_cd_e|fgh", {0, 240, 0, 60, 240, 0, 120, 240}},
        {AlignJustifyAll, "a", {0}},
    };
    SceneX scene;
    for (const auto& [alignment, text, places] : cases) {
        TextBlock block(&scene, "text");
        block.maxWidth = 305;
        type(block, text, monospaced(alignment));
        for (int pass = 0; pass < 2; pass++) { // the second one finds the widened characters
            layoutTextBlock(block);
            std::vector<double> found;
            for (const TextChar& character : block.chars)
                if (!character.isSpace())
                    found.push_back(character.posX - 2.5 + 305 / 2.0);
            EXPECT_EQ(found, places) << text << " aligned " << alignment;
        }
    }
}

TEST(TextLayout, StacksLines)
{
    SceneX scene;
    TextBlock block(&scene, "text");
    TextAttr small = monospaced(), large = small, tight = small;
    large.size = 200;
    tight.leading = 10;
    large.rebuildGdiFont();
    type(block, "a|b", small);
    type(block, "C|", large);
    type(block, "d", tight);
    block.attrAt(5)->baseShift = 50;
    layoutTextBlock(block);
    EXPECT_EQ(block.chars[0].posY, 120);
    EXPECT_EQ(block.chars[2].posY, 120 + 240); // by the largest character
    const int shift = block.lines[2].height / 2;
    EXPECT_NEAR(block.chars[5].posY, 120 + 240 + 10 - shift, 1);
    EXPECT_NEAR(block.chars[5].baseShift, shift, 1);
    EXPECT_LT(block.lines[2].height, 150); // not that of the return before it
    EXPECT_TRUE(block.lines[1].hardBreak);
}

// A combining accent has no width, and stands before the place where it is drawn.
TEST(TextLayout, DrawsAccentsWhole)
{
    SceneX scene;
    TextAttr attr = textIn("DejaVu Sans");
    for (double scale : {100.0, 150.0}) {
        attr.widthScale = scale;
        int ink[2] = {};
        for (bool accent : {false, true}) {
            TextBlock block(&scene, "text");
            type(block, "e", attr);
            if (accent)
                block.insertChar(1, 0x301, attr);
            qvPicture picture(200, 200, 32);
            qvDevice device(picture);
            device.fillRect({0, 0, 200, 200}, qvColor(0xFFFF, 0xFFFF, 0xFFFF));
            const TextDrawing drawing{device.dc(), 0, 0, 0};
            layoutTextBlock(block, block.lines, 200, attr, &drawing);
            for (int i = 0; i < 200 * 200; i++)
                ink[accent] += *picture.pixelAddress(i % 200, i / 200) < 128;
        }
        EXPECT_GT(ink[1] - ink[0], 1.2 * scale) << scale;
    }
}

TEST(TextLayout, DrawsWhereCharactersStand)
{
    SceneX scene;
    TextBlock block(&scene, "text");
    TextAttr attr = monospaced(), wide = attr;
    wide.widthScale = 200;
    type(block, "H", attr);
    type(block, "H", wide);
    type(block, "^H", attr);

    qvPicture picture(320, 160, 32);
    qvDevice device(picture);
    device.fillRect({0, 0, 320, 160}, qvColor(0xFFFF, 0xFFFF, 0xFFFF));
    const TextDrawing drawing{device.dc(), 0, 0, 0};
    layoutTextBlock(block, block.lines, 305, attr, &drawing);
    const auto isDark = [&](int x) {
        for (int y = 0; y < 160; y++)
            if (*picture.pixelAddress(x, y) < 128)
                return true;
        return false;
    };
    std::vector<int> edges; // where ink begins and ends
    for (int x = 1; x < 320; x++)
        if (isDark(x) != isDark(x - 1))
            edges.push_back(x);
    ASSERT_EQ(edges.size(), 6u);
    EXPECT_NEAR(edges[3] - edges[2], 2 * (edges[1] - edges[0]), 3);
    EXPECT_EQ(edges[5] - edges[4], edges[1] - edges[0]);
    EXPECT_EQ(edges[4] - edges[0], 180);
}
