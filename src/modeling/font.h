// What 3D text needs of a font file: the outline, the advance and the left side bearing of every character, in em
// units.
//
// A Font is built once from its file. A parser of the file's kind (true_type.h, type1.h) fills glyph records in font
// units; finish() turns them into outlines. Each character has a slot: with a code list its place in the list,
// otherwise its code. Codes 128 to 159 mean the characters of Windows-1252, all others Unicode.
#pragma once

#include "core/array.h"
#include "core/command_io.h"
#include "core/text.h"
#include "modeling/outline.h"

enum class FontFileKind { Type1 = 0, TrueType = 1, None = 2 }; // the numbers of the font catalogue

struct GlyphPoint {
    int x = 0;
    int y = 0;
    bool onCurve = true; // else a control point
};

// A glyph between parsing and finish().
struct GlyphRecord {
    int code = 0;
    Array<Array<GlyphPoint>> contours; // a last point at the place of the first doesn't count
    int leftBearing = 0;
    int advance = 0;
};

namespace Quorvane
{

class Font : public CommandEnabler
{
public:
    class Parser
    {
    public:
        explicit Parser(Font& target) : font(target) {}
        virtual ~Parser() = default;
        virtual void parse(const char* path) = 0;

    protected:
        void fail(const char* message); // the text must be static
        Font& font;
    };

    // Without a file: 256 empty slots. A text block reads its fonts this way: only the name is stored.
    Font();
    // For a TrueType font `codes` lists the characters wanted, ascending; 77 ("M") is added. Null: codes 0 to 255.
    Font(FontFileKind kind, const char* name, const char* path, const Array<unsigned short>* codes);

    void assign(const Font& other) { *this = other; }

    int slotOfCode(int code) const;               // -1 when the code isn't in the list
    const InputProfile2& outline(int code) const; // of slot 0 for a code without a slot
    bool hasGlyph(int code) const;  // also one without an outline, or an accent without a width of its own
    double advance(int code) const; // 0 when the font lacks the character
    double leftBearing(int code) const;

    const char* name() const { return m_name; }
    double emWidth() const { return m_emWidth; } // advance and left bearing of "M"
    double height() const { return m_height; }   // of the box round all glyphs
    double width() const { return m_width; }
    bool failed() const { return m_message != nullptr; }
    const char* message() const { return m_message; } // why it failed, or null

    int write(CommandIO& io) override;
    Registry& keywordTable() override;
    const char* className() const override { return "Font"; }

    // ---- For the parsers

    // The characters to fill, by slot.
    int slotCount() const { return m_outlines.count(); }
    int codeOfSlot(int slot) const { return m_codes.count() ? m_codes[slot] : slot; }

    FontFileKind kind = FontFileKind::None;
    int encodingKind = 0;                       // Type 1: 0 standard names, 1 ASCII names, 2 the file's own
    int yMax = 0, yMin = 0, xMax = 0, xMin = 0; // the box, in font units
    int unitsPerEm = 2048;
    Array<GlyphRecord> glyphs; // empty again after finish()

private:
    void setSlots(int count);
    void finish();
    void buildOutline(const GlyphRecord& glyph, InputProfile2& outline) const;

    char m_name[256] = "";
    char m_path[256] = "";
    const char* m_message = nullptr;
    double m_emWidth = 0;
    double m_height = 0;
    double m_width = 0;
    Array<unsigned short> m_codes; // empty: the slot of a code is the code
    Array<InputProfile2> m_outlines;
    Array<float> m_advances;
    Array<float> m_leftBearings;
};

}

bool isType1FontPath(const char* path);    // ends in .pfa or .pfb
bool isTrueTypeFontPath(const char* path); // ends in .ttf or .ttc
