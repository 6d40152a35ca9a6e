// The characters of 3D text, and the attributes that runs of them share.
#pragma once

#include "core/command_io.h"
#include "platform/api.h"

// The numbers are stored.
enum TextAlignment {
    AlignLeft = 0,
    AlignCenter = 1,
    AlignRight = 2,
    AlignJustify = 3, // but for the last line of a paragraph
    AlignJustifyAll = 4
};

class TextAttr : public CommandEnabler
{
public:
    static constexpr double AutomaticLeading = -1000;

    TextAttr() { rebuildGdiFont(); }
    TextAttr(const TextAttr& other) { assign(other); }
    TextAttr& operator=(const TextAttr& other)
    {
        assign(other);
        return *this;
    }
    ~TextAttr() override;
    void assign(const TextAttr& other);       // with a GDI font of its own
    bool equals(const TextAttr& other) const; // index and GDI font don't count

    double effectiveLeading() const;
    double leadingForDisplay() const;   // the same, but an automatic one below 0
    HFONT createFont(int pixels) const; // the caller deletes it; null without a catalogue
    HFONT rebuildGdiFont();             // from name and size
    int emWidth();                      // rebuilds the font and measures the letter M

    char name[256] = "Times New Roman"; // the font's name in the catalogue
    int index = 0;                      // and its place there
    int alignment = AlignLeft;          // TextAlignment
    double size = 72;                   // in pixels
    double leading = AutomaticLeading;
    double spacing = 0;                         // thousandths of an em
    double widthScale = 100, heightScale = 100; // percent
    double baseShift = 0;                       // percent of the line's height
    double kerning = 0;                         // thousandths of an em
    int emWidthValue = 72;                      // the em: what emWidth answered when it was set

    HFONT gdiFont = nullptr;
    int ascent = 0, descent = 0; // of the GDI font

    int write(CommandIO& io) override;
    Registry& keywordTable() override;
    const char* className() const override { return "TextAttr"; }
};

bool isSpaceCode(int code); // 1, 10, 13 and 32

class TextChar : public CommandEnabler
{
public:
    bool isSpace() const { return isSpaceCode(code); }

    unsigned short code = 0;
    int attrIndex = 0;
    int origIndex = -1; // the character that it was before an edit; -1: new

    // Where the layout put it
    double posX = 0, posY = 0;
    double width = 0;
    double baseY = 0, baseShift = 0;
    Vec3 placedAt, placedScale{1, 1, 1}; // how its outline was placed. Not saved

    int write(CommandIO& io) override;
    Registry& keywordTable() override;
    const char* className() const override { return "TextChar"; }
};
