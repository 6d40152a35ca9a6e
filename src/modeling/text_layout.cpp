#include "modeling/text_layout.h"

#include "platform/letters.h"
#include "ui/device.h"
#include "ui/picture.h"

#include <algorithm>
#include <cmath>
#include <iterator>

static const int margin = 5; // of the wrap width, kept free on the right
// Fonts have widths in whole pixels, up to 4 % of the size for small text. So all are measured at this one.
static const int measuredSize = 1600;
static const double largestGlyph = 2e7; // pixels. Stretched ones need pictures of their own

// ---- Measuring

namespace
{

// Measures in the fonts of the attributes. Neighbours share an attribute, so the font is asked once for each run, and
// once for each of its characters.
class Ruler
{
public:
    Ruler() = default;
    Ruler(const Ruler&) = delete;
    ~Ruler() { DeleteObject(m_font); }

    // A line as it is with a character of this attribute alone, but for its width.
    const TextLine& lineWith(const TextAttr& attr)
    {
        if (m_attr == &attr)
            return m_line;
        m_attr = &attr;
        std::fill(std::begin(m_advances), std::end(m_advances), Advance());
        TEXTMETRIC metrics{};
        if (attr.gdiFont) {
            SelectObject(m_screen.dc(), attr.gdiFont);
            GetTextMetrics(m_screen.dc(), &metrics);
        }
        m_line.ascent = metrics.tmAscent;
        m_line.depth = metrics.tmDescent + metrics.tmExternalLeading;
        m_line.height = m_line.ascent + m_line.depth;
        m_line.leading = attr.effectiveLeading();
        DeleteObject(m_font);
        m_font = attr.gdiFont ? attr.createFont(measuredSize) : nullptr;
        if (m_font)
            SelectObject(m_screen.dc(), m_font);
        return m_line;
    }

    double advance(const TextAttr& attr, int code)
    {
        lineWith(attr);
        Advance& known = m_advances[code % std::size(m_advances)];
        if (known.code != code) {
            int width = 0;
            if (m_font)
                GetCharWidth32W(m_screen.dc(), UINT(code), UINT(code), &width);
            known = {code, width * attr.size / measuredSize * attr.widthScale / 100};
        }
        return known.width;
    }

private:
    qvDevice m_screen;
    const TextAttr* m_attr = nullptr;
    HFONT m_font = nullptr; // of m_attr, in the measured size
    TextLine m_line;

    struct Advance {
        int code = -1;
        double width = 0;
    } m_advances[256]; // of the characters last seen, by the low byte of the code
};

}

static void raise(TextLine& line, const TextLine& part)
{
    line.height = std::max(line.height, part.height);
    line.ascent = std::max(line.ascent, part.ascent);
    line.depth = std::max(line.depth, part.depth);
    line.leading = std::max(line.leading, part.leading);
}

// ---- Lines

void breakLines(TextBlock& block, Array<TextLine>& lines, int maxWidth, const TextAttr& defaultAttr)
{
    Ruler ruler;
    const int count = block.charCount();
    lines.clear();
    TextLine line = ruler.lineWith(count ? *block.attrAt(0) : defaultAttr);
    line.hardBreak = true;
    double solidWidth = 0; // without the white space at the end
    const auto startLine = [&](const TextLine& next) {
        line.width = solidWidth;
        lines.append(line);
        line = next;
        solidWidth = 0;
    };
    // A line takes its size from its own characters. Until it has one, it has that of the return before it.
    const auto add = [&](const TextLine& part, int firstChar) {
        if (firstChar == line.firstChar) {
            line.height = line.ascent = line.depth = 0;
            line.leading = part.leading;
        }
        raise(line, part);
        line.width += part.width;
    };

    const auto widthOf = [&](int i) {
        const TextAttr& attr = *block.attrAt(i);
        return ruler.advance(attr, block.chars[i].code) + (attr.spacing + attr.kerning) * attr.emWidthValue * 0.001;
    };

    for (int i = 0; i < count;) {
        TextChar& character = block.chars[i];
        const TextAttr& attr = *block.attrAt(i);
        if (character.code == 13) {
            TextLine next = ruler.lineWith(attr);
            line.depth = std::max(line.depth, next.depth);
            character.width = 0;
            next.firstChar = ++i;
            next.hardBreak = true;
            startLine(next);
            continue;
        }
        if (character.isSpace()) { // the codes 1 and 10 take no room
            TextLine space = ruler.lineWith(attr);
            space.width = character.code == ' ' ? ruler.advance(attr, ' ') : 0;
            character.width = character.code == ' ' ? widthOf(i) : 0;
            add(space, i++);
            continue;
        }
        TextLine word;
        word.firstChar = i;
        for (; i < count && !block.chars[i].isSpace(); i++) {
            raise(word, ruler.lineWith(*block.attrAt(i)));
            block.chars[i].width = widthOf(i);
            word.width += block.chars[i].width;
        }
        word.leading = int(word.leading);
        if (word.firstChar != line.firstChar && line.width + word.width > maxWidth - margin) {
            TextLine next;
            next.firstChar = word.firstChar;
            startLine(next);
        }
        add(word, word.firstChar);
        solidWidth = line.width;
    }
    lines.append(line);
}

// ---- Places

// Widens the characters from `first` to `last` until they fill the width: the white space or, with `forceAll`, the
// letters of a single word.
static void justifyRange(int maxWidth, Array<TextChar>& chars, int first, int last, bool forceAll)
{
    while (last >= first && chars[last].isSpace())
        last--;
    int spaces = 0;
    double total = 0;
    for (int i = first; i <= last; i++) {
        spaces += chars[i].isSpace();
        total += chars[i].width;
    }
    const int gaps = spaces ? spaces : forceAll ? last - first : 0;
    const double extra = gaps ? (maxWidth - total - margin) / gaps : 0;
    if (total == 0 || (!spaces && extra < 0))
        return;
    for (int i = first; i < last; i++)
        if (!spaces || chars[i].isSpace())
            chars[i].width += extra;
}

// The cell of a character, seen from where it is drawn, and all ink that goes beyond it
static RECT areaOf(const TextAttr& attr, int code)
{
    const qvDevice screen;
    const HGDIOBJ previous = SelectObject(screen.dc(), attr.gdiFont);
    const RECT ink = plat::inkOf(screen.dc(), UINT(code));
    SelectObject(screen.dc(), previous);
    return {std::min<LONG>(ink.left, 0), std::min<LONG>(ink.top, -attr.ascent), ink.right,
            std::max<LONG>(ink.bottom, attr.descent)};
}

static void drawCharacter(const TextDrawing& drawing, const TextAttr& attr, int code, int x, int baseline)
{
    if (!attr.gdiFont)
        return;
    WCHAR text[] = {WCHAR(code), 0};
    const auto draw = [&](HDC device, int left, int line) {
        const HGDIOBJ previous = SelectObject(device, attr.gdiFont);
        RECT place{left, line - attr.ascent, left, line};
        SetBkMode(device, TRANSPARENT);
        DrawTextExW(device, text, 1, &place, DT_NOPREFIX | DT_NOCLIP, nullptr);
        SelectObject(device, previous);
    };
    if (attr.widthScale == 100 && attr.heightScale == 100)
        return draw(drawing.device, x, baseline);
    // White on black, then stretched: how much of each pixel is ink. The ground gets that much darker.
    const RECT area = areaOf(attr, code);
    const int width = area.right - area.left, height = area.bottom - area.top;
    x += int(area.left * attr.widthScale / 100);
    const int top = int(baseline + area.top * attr.heightScale / 100);
    const int wide = int(width * attr.widthScale / 100), high = int(height * attr.heightScale / 100);
    if (wide < 1 || high < 1 || std::max(double(width) * height, double(wide) * high) > largestGlyph)
        return;
    qvPicture glyph(width, height, 32), ink(wide, high, 32), ground(wide, high, 32);
    const qvDevice glyphDevice(glyph), inkDevice(ink), groundDevice(ground);
    SetTextColor(glyphDevice.dc(), RGB(255, 255, 255));
    draw(glyphDevice.dc(), -area.left, -area.top);
    StretchBlt(inkDevice.dc(), 0, 0, wide, high, glyphDevice.dc(), 0, 0, width, height, SRCCOPY);
    BitBlt(groundDevice.dc(), 0, 0, wide, high, drawing.device, x, top, SRCCOPY);
    for (int row = 0; row < high; row++) {
        const uint8_t* covered = ink.pixelAddress(0, row);
        uint8_t* level = ground.pixelAddress(0, row);
        for (int i = 0; i < 4 * wide; i++)
            level[i] = uint8_t(level[i] * (255 - covered[i]) / 255);
    }
    BitBlt(drawing.device, x, top, wide, high, groundDevice.dc(), 0, 0, SRCCOPY);
}

void placeCharacters(TextBlock& block, Array<TextLine>& lines, int maxWidth, const TextAttr& defaultAttr,
                     const TextDrawing* drawing)
{
    if (drawing)
        SetTextColor(drawing->device, RGB(0, 0, 0));
    int baseline = 0;
    for (int k = 0; k < lines.count(); k++) {
        TextLine& line = lines[k];
        const bool isLast = k + 1 == lines.count();
        const int end = isLast ? block.charCount() : lines[k + 1].firstChar;
        const TextAttr* first = block.attrAt(line.firstChar);
        const int alignment = (first ? first : &defaultAttr)->alignment;
        const double room = maxWidth - line.width - margin;
        line.offsetX = alignment == AlignCenter ? room / 2 : alignment == AlignRight ? room : 0;
        if (alignment == AlignJustifyAll || (alignment == AlignJustify && !isLast && !lines[k + 1].hardBreak))
            justifyRange(maxWidth, block.chars, line.firstChar, end - 1, alignment == AlignJustifyAll);

        baseline += int(line.leading);
        double x = line.offsetX;
        for (int i = line.firstChar; i < end; i++) {
            TextChar& character = block.chars[i];
            const TextAttr& attr = *block.attrAt(i);
            const int shifted = int(baseline - line.height * attr.baseShift / 100);
            character.posX = x + 2.5 - maxWidth / 2.0;
            character.posY = shifted;
            character.baseY = baseline - line.leading;
            character.baseShift = baseline - shifted;
            if (drawing && !character.isSpace())
                drawCharacter(*drawing, attr, character.code, int(std::lround(x)) - drawing->scrollX + margin,
                              shifted + drawing->offsetY - drawing->scrollY + margin);
            x += character.width;
        }
    }
}

// ---- Both

void layoutTextBlock(TextBlock& block, Array<TextLine>& lines, int maxWidth, const TextAttr& defaultAttr,
                     const TextDrawing* drawing)
{
    breakLines(block, lines, maxWidth, defaultAttr);
    placeCharacters(block, lines, maxWidth, defaultAttr, drawing);
}

void layoutTextBlock(TextBlock& block)
{
    layoutTextBlock(block, block.lines, block.maxWidth, TextAttr());
}
