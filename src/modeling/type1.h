// Reads a Type 1 font, in its text form (.pfa) or its binary form (.pfb), into glyph records.
#pragma once

#include "modeling/font.h"
#include "modeling/font_stream.h"

namespace Quorvane
{

class Type1FontParser : public Font::Parser
{
public:
    using Parser::Parser;
    void parse(const char* path) override;

private:
    using Bytes = Array<unsigned char>;

    struct Program { // a glyph's drawing commands
        String name;
        Bytes commands;
    };

    void readFile(FontByteStream& in, Bytes& text, Bytes& secret);
    void readText(const Bytes& text);
    void readPrograms(const Bytes& secret);
    String nameOfCode(int code, bool second) const;
    const Program* programOf(const String& name) const;

    // Where a glyph's pen is, in the units of the file.
    struct Pen {
        int x = 0, y = 0;
        int originX = 0, originY = 0; // of a piece of an accented letter
        bool contourOpen = false;
        bool inFlex = false; // moves are then collected as points of a flat curve
        int commandsLeft = 1000000;
        Array<int> stack, otherStack;
        GlyphRecord* glyph = nullptr;
    };

    void run(const Bytes& commands, Pen& pen, int depth);
    void execute(int command, Pen& pen, int depth);
    void line(Pen& pen, int dx, int dy);
    void curve(Pen& pen, int ax, int ay, int bx, int by, int cx, int cy);
    void addPoint(Pen& pen, bool onCurve);
    void addAccent(Pen& pen, int bearing, int dx, int dy, int letter, int accent, int depth);

    Array<String> m_names; // of the file's own encoding, by code; empty when it has none
    double m_matrix[6] = {1, 0, 0, 1, 0, 0};
    Array<Bytes> m_subroutines;
    Array<Program> m_programs;
};

}
