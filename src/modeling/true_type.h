// Reads a TrueType font, or the member of a collection that bears the font's name, into glyph records.
#pragma once

#include "modeling/font.h"
#include "modeling/font_stream.h"

namespace Quorvane
{

class TrueTypeFontParser : public Font::Parser
{
public:
    using Parser::Parser;
    void parse(const char* path) override; // a file that can't be used leaves the font without characters

private:
    // Offsets count from the start of the file; what lies beyond its end reads as 0.
    struct Table {
        unsigned tag;
        unsigned offset;
        unsigned length;
    };
    struct CharacterMap {
        int platform;
        int encoding;
        int format;
        unsigned offset;
    };
    // Points numbered as in the file, and per contour the number behind its last one.
    struct Outline {
        Array<GlyphPoint> points;
        Array<int> ends;
        int measured = 0;     // the glyph whose advance and bearing it has: its own, or one that it is composed of
        bool isBlank = false; // by intention: else one without points is damaged
    };

    void seek(unsigned base, unsigned offset = 0);
    void readDirectory();
    const Table* findTable(const char* tag) const; // null when the font hasn't got it
    bool isNamed();
    bool chooseMember();

    void readCharacterMaps(const Table& cmap);
    int lookUp(const CharacterMap& map, int code);
    int glyphOfCode(int code);

    void readGlyph(int glyph, Outline& out, int depth);
    void readSimpleGlyph(int contours, Outline& out);
    void readComposedGlyph(Outline& out, int depth);

    FontByteStream* m_in = nullptr;
    Array<Table> m_tables;
    Array<CharacterMap> m_maps;
    int m_glyphCount = 0;
    bool m_longOffsets = false;
    int m_open[8] = {}; // the glyphs being read, outermost first
};

}
