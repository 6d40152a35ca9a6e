#include "modeling/text_attributes.h"

#include "modeling/app_links.h"
#include "modeling/text_block.h"
#include "platform/letters.h"
#include "scene/keywords.h"

#include <algorithm>
#include <cstring>

bool isSpaceCode(int code)
{
    return code == 1 || code == 10 || code == 13 || code == 32;
}

// ---- Attributes

TextAttr::~TextAttr()
{
    if (gdiFont)
        DeleteObject(gdiFont);
}

void TextAttr::assign(const TextAttr& other)
{
    std::strcpy(name, other.name);
    index = other.index;
    alignment = other.alignment;
    size = other.size;
    leading = other.leading;
    spacing = other.spacing;
    widthScale = other.widthScale;
    heightScale = other.heightScale;
    baseShift = other.baseShift;
    kerning = other.kerning;
    emWidthValue = other.emWidthValue;
    rebuildGdiFont();
}

bool TextAttr::equals(const TextAttr& other) const
{
    return !std::strcmp(name, other.name) && alignment == other.alignment && size == other.size &&
           leading == other.leading && spacing == other.spacing && widthScale == other.widthScale &&
           heightScale == other.heightScale && baseShift == other.baseShift && kerning == other.kerning &&
           emWidthValue == other.emWidthValue;
}

double TextAttr::effectiveLeading() const
{
    return leading == AutomaticLeading ? 1.2 * size : leading;
}

double TextAttr::leadingForDisplay() const
{
    return leading == AutomaticLeading ? -1.2 * size : leading;
}

// Calls use(context) with the font selected.
template <class Use>
static void withFont(HFONT font, Use use)
{
    HDC context = GetDC(nullptr);
    HGDIOBJ previous = SelectObject(context, font);
    use(context);
    SelectObject(context, previous);
    ReleaseDC(nullptr, context);
}

HFONT TextAttr::createFont(int pixels) const
{
    const int place = appLinks.findFont ? appLinks.findFont(name, nullptr) : -1;
    const FontRecord* record = appLinks.fontRecord && place >= 0 ? appLinks.fontRecord(place) : nullptr;
    // By the face's own name: a family has faces that its weight and slant don't tell apart, such as "Black Italic".
    return record ? CreateFont(-pixels, 0, 0, 0, 400, FALSE, FALSE, FALSE, DEFAULT_CHARSET, OUT_DEFAULT_PRECIS,
                               CLIP_DFA_DISABLE, DEFAULT_QUALITY, DEFAULT_PITCH, record->faceName)
                  : nullptr;
}

HFONT TextAttr::rebuildGdiFont()
{
    if (gdiFont)
        DeleteObject(gdiFont);
    gdiFont = createFont(int(std::clamp(size, 0.0, 10000.0)));
    if (!gdiFont)
        return nullptr;
    withFont(gdiFont, [this](HDC context) {
        TEXTMETRIC metrics;
        if (!GetTextMetrics(context, &metrics))
            return;
        ascent = metrics.tmAscent;
        descent = metrics.tmDescent;
    });
    return gdiFont;
}

int TextAttr::emWidth()
{
    int width = 0;
    if (rebuildGdiFont())
        withFont(gdiFont, [&](HDC context) { GetCharWidth32W(context, 'M', 'M', &width); });
    return width;
}

int TextAttr::write(CommandIO& io)
{
    io.print("Name \"%s\"\n", Escaped(name).text);
    io.print("Index %d\n", index);
    io.print("Alignment %d\n", alignment);
    io.printNumbers("Size", size);
    io.printNumbers("Leading", leading);
    io.printNumbers("Spacing", spacing);
    io.printNumbers("WidthScale", widthScale);
    io.printNumbers("HeightScale", heightScale);
    io.printNumbers("BaseShift", baseShift);
    io.printNumbers("Kerning", kerning);
    return io.print("EmWidth %d\n", emWidthValue);
}

Registry& TextAttr::keywordTable()
{
    static Registry& table = newKeywordTable({
        {"Name",
         [](CommandIO& io, CommandEnabler& object) {
             auto& attr = static_cast<TextAttr&>(object);
             return io.readToken(attr.name, sizeof attr.name);
         }},
        {"Index", setting<&TextAttr::index>},
        {"Alignment",
         [](CommandIO& io, CommandEnabler& attr) {
             return readValue<int>(io, [&](int value) {
                 static_cast<TextAttr&>(attr).alignment =
                     value >= AlignLeft && value <= AlignJustifyAll ? value : int(AlignLeft);
             });
         }},
        {"Size", setting<&TextAttr::size>},
        {"Leading", setting<&TextAttr::leading>},
        {"Spacing", setting<&TextAttr::spacing>},
        {"WidthScale", setting<&TextAttr::widthScale>},
        {"HeightScale", setting<&TextAttr::heightScale>},
        {"BaseShift", setting<&TextAttr::baseShift>},
        {"Kerning", setting<&TextAttr::kerning>},
        {"EmWidth", setting<&TextAttr::emWidthValue>},
        {"end",
         [](CommandIO& io, CommandEnabler& attr) {
             static_cast<TextAttr&>(attr).rebuildGdiFont();
             return endBlock(io, attr);
         }},
    });
    return table;
}

// ---- Characters

int TextChar::write(CommandIO& io)
{
    io.print("Char %d\n", code);
    io.print("AttrIndex %d\n", attrIndex);
    io.printNumbers("CharPosX", posX);
    io.printNumbers("CharPosY", posY);
    io.printNumbers("CharWidth", width);
    io.printNumbers("CharBaseY", baseY);
    io.printNumbers("CharBaseShift", baseShift);
    return io.print("OrigIndex %d\n", origIndex);
}

Registry& TextChar::keywordTable()
{
    static Registry& table = newKeywordTable({
        {"Char", setting<&TextChar::code>},
        {"AttrIndex",
         [](CommandIO& io, CommandEnabler& character) {
             const Array<CommandEnabler*>& open = io.blockStack();
             const auto* block = open.count() > 1 ? dynamic_cast<TextBlock*>(*open.fromEnd(1)) : nullptr;
             return readValue<int>(io, [&](int i) {
                 if (block && i >= 0 && i < block->attrs.count())
                     static_cast<TextChar&>(character).attrIndex = i;
             });
         }},
        {"CharPosX", setting<&TextChar::posX>},
        {"CharPosY", setting<&TextChar::posY>},
        {"CharWidth", setting<&TextChar::width>},
        {"CharBaseY", setting<&TextChar::baseY>},
        {"CharBaseShift", setting<&TextChar::baseShift>},
        {"OrigIndex", setting<&TextChar::origIndex>},
        {"end", endBlock},
    });
    return table;
}
