#include "modeling/type1.h"

#include "modeling/glyph_names.h"

#include <algorithm>
#include <climits>
#include <cmath>
#include <cstdio>
#include <cstring>

namespace Quorvane
{

// ---- The file: clear text, then an encrypted part

static void decrypt(Array<unsigned char>& bytes, unsigned short key, int skip)
{
    for (unsigned char& byte : bytes) {
        const unsigned char cipher = byte;
        byte = static_cast<unsigned char>(cipher ^ (key >> 8));
        key = static_cast<unsigned short>((cipher + key) * 52845u + 22719u);
    }
    bytes.removeRange(0, std::clamp(skip, 0, bytes.count()));
}

static int hexDigit(int c)
{
    return c >= '0' && c <= '9'   ? c - '0'
           : c >= 'a' && c <= 'f' ? c - 'a' + 10
           : c >= 'A' && c <= 'F' ? c - 'A' + 10
                                  : -1;
}

void Type1FontParser::parse(const char* path)
{
    FontByteStream in(path);
    if (!in.hasMore())
        return fail("Unable to open file for reading.");
    font.unitsPerEm = 1000;
    Bytes text, secret;
    readFile(in, text, secret);
    if (font.failed())
        return;
    if (text.count() < 2 || std::memcmp(text.begin(), "%!", 2))
        return fail("Invalid Type 1 font (3).");
    if (secret.count() == 0)
        return fail("Unable to locate font outline data.");
    readText(text);
    readPrograms(secret);

    for (int slot = 0; slot < font.slotCount(); slot++) {
        const int code = font.codeOfSlot(slot);
        const Program* program = programOf(nameOfCode(code, true));
        if (!program)
            program = programOf(nameOfCode(code, false));
        if (!program)
            continue;
        GlyphRecord& glyph = font.glyphs[font.glyphs.addOne()];
        glyph.code = code;
        Pen pen;
        pen.glyph = &glyph;
        run(program->commands, pen, 0);
    }
}

void Type1FontParser::readFile(FontByteStream& in, Bytes& text, Bytes& secret)
{
    const int first = in.readByte();
    if (first == 128) { // the binary form: segments with their kind and length
        for (int mark = first; mark == 128; mark = in.readByte()) {
            const int kind = in.readByte();
            if (kind != 1 && kind != 2)
                break;
            unsigned length = 0;
            for (int shift = 0; shift < 32; shift += 8)
                length |= static_cast<unsigned>(in.readByte()) << shift;
            Bytes& target = kind == 1 ? text : secret;
            if (kind == 1 && secret.count()) // only zeros and the end follow
                break;
            const int n = static_cast<int>(std::min<unsigned>(length, in.size() - in.tell())), old = target.count();
            target.grow(n);
            in.read(target.at(old), n);
        }
    } else if (first == '%') {
        text.append('%');
        text.grow(in.size() - 1);
        in.read(text.at(1), text.count() - 1);
        const char mark[] = "eexec";
        unsigned char* place = std::search(text.begin(), text.end(), mark, mark + 5);
        if (place == text.end())
            return;
        // In the text form the rest is in hexadecimal digits.
        int high = -1;
        for (const unsigned char* c = place + 5; c < text.end(); c++) {
            const int digit = hexDigit(*c);
            if (digit < 0)
                continue;
            if (high >= 0)
                secret.append(static_cast<unsigned char>(high << 4 | digit));
            high = high < 0 ? digit : -1;
        }
        text.setCount(static_cast<int>(place - text.begin()));
    } else
        return fail("Invalid Type 1 font (2).");
    decrypt(secret, 55665, 4);
}

void Type1FontParser::readText(const Bytes& text)
{
    FontByteStream in(text.begin(), text.count());
    while (in.hasMore()) {
        const String token = in.readToken();
        if (token == "/FontMatrix") {
            String numbers;
            while (in.hasMore() && in.readByte() != '[') {
            }
            for (int c = 0; numbers.count() < 100 && in.hasMore() && (c = in.readByte()) != ']';)
                numbers.append(static_cast<char>(c));
            double m[6];
            if (std::sscanf(numbers.cStr(), "%lf %lf %lf %lf %lf %lf", &m[0], &m[1], &m[2], &m[3], &m[4], &m[5]) == 6)
                for (int i = 0; i < 6; i++)
                    m_matrix[i] = m[i] * 1000;
        } else if (token == "/Encoding") {
            const String kind = in.readToken();
            font.encodingKind = kind == "StandardEncoding" ? 0 : kind == "ISOLatin1Encoding" ? 1 : 2;
            // dup 65 /Alpha put, or dup 65/Alpha put
            for (String word; font.encodingKind == 2 && in.hasMore() && !(word == "def") && !(word == "readonly");) {
                word = in.readToken();
                if (!(word == "dup"))
                    continue;
                const String code = in.readToken();
                const int slash = code.lastIndexOf('/');
                const String name = slash < 0 ? in.readToken() : code.substring(slash, code.count() - 1);
                if (code.toInt() < 0 || code.toInt() > 255 || name.count() < 2)
                    continue;
                m_names.setCount(256);
                m_names[code.toInt()] = name.substring(1, name.count() - 1);
            }
        }
    }
}

void Type1FontParser::readPrograms(const Bytes& secret)
{
    FontByteStream in(secret.begin(), secret.count());
    int skipped = 4;
    // "LENGTH RD " and that many bytes, where RD may have another name.
    auto readCommands = [&](Bytes& out) {
        const int length = in.readToken().toInt();
        in.readToken();
        in.readByte();
        out.setCount(std::clamp(length, 0, in.size() - in.tell()));
        in.read(out.begin(), out.count());
        decrypt(out, 4330, skipped);
    };
    enum { Nothing, Subroutines, Glyphs } reading = Nothing;
    for (String before, token; in.hasMore(); before = token) {
        token = in.readToken();
        if (token == "/lenIV")
            skipped = in.readToken().toInt();
        else if (token == "/Subrs")
            reading = Subroutines;
        else if (token == "/CharStrings")
            reading = Glyphs;
        else if (reading == Subroutines && before == "dup") { // in some fonts "dup /CharStrings" ends them
            const int number = token.toInt();
            if (number < 0 || number > 65535)
                continue;
            m_subroutines.setCount(std::max(m_subroutines.count(), number + 1));
            readCommands(m_subroutines[number]);
        } else if (reading == Glyphs && token.count() > 1 && token[0] == '/') {
            Program& program = m_programs[m_programs.addOne()];
            program.name = token.substring(1, token.count() - 1);
            readCommands(program.commands);
        } else if (reading == Glyphs && token == "end")
            break;
    }
}

String Type1FontParser::nameOfCode(int code, bool second) const
{
    if (font.encodingKind == 2 && m_names.count())
        return !second && code >= 0 && code < m_names.count() ? m_names[code] : String();
    if (font.encodingKind == 1 && (code > 126 || second))
        return String();
    return windowsGlyphName(code, second);
}

const Type1FontParser::Program* Type1FontParser::programOf(const String& name) const
{
    for (const Program& program : m_programs)
        if (!name.isEmpty() && program.name == name)
            return &program;
    return nullptr;
}

// ---- Drawing commands

void Type1FontParser::run(const Bytes& commands, Pen& pen, int depth)
{
    const unsigned char *c = commands.begin(), *end = commands.end();
    auto next = [&] { return c < end ? *c++ : 0; };
    while (c < end && pen.commandsLeft-- > 0) {
        const int v = next();
        if (v >= 32 && v <= 246)
            pen.stack.append(v - 139);
        else if (v >= 247 && v <= 250)
            pen.stack.append((v - 247) * 256 + next() + 108);
        else if (v >= 251 && v <= 254)
            pen.stack.append(-(v - 251) * 256 - next() - 108);
        else if (v == 255) {
            unsigned number = 0;
            for (int i = 0; i < 4; i++)
                number = number << 8 | next();
            pen.stack.append(static_cast<int>(number));
        } else
            execute(v == 12 ? 256 + next() : v, pen, depth);
    }
}

void Type1FontParser::execute(int command, Pen& pen, int depth)
{
    enum {
        VMoveTo = 4,
        RLineTo = 5,
        HLineTo = 6,
        VLineTo = 7,
        RRCurveTo = 8,
        ClosePath = 9,
        CallSubr = 10,
        Return = 11,
        HSbw = 13,
        RMoveTo = 21,
        HMoveTo = 22,
        VHCurveTo = 30,
        HVCurveTo = 31,
        Seac = 256 + 6,
        Sbw = 256 + 7,
        Div = 256 + 12,
        CallOtherSubr = 256 + 16,
        Pop = 256 + 17,
        SetCurrentPoint = 256 + 33
    };
    Array<int>& stack = pen.stack;
    auto s = [&](int i) { return i < stack.count() ? stack[i] : 0; };
    auto pop = [](Array<int>& from) {
        const int value = from.count() ? *from.fromEnd(0) : 0;
        if (from.count())
            from.setCount(from.count() - 1);
        return value;
    };
    switch (command) {
    case HSbw:
    case Sbw: {
        const bool both = command == Sbw;
        pen.x = pen.originX + s(0);
        pen.y = pen.originY + (both ? s(1) : 0);
        if (pen.glyph->advance == 0) { // an accent's own measures don't count
            pen.glyph->leftBearing = static_cast<int>(std::lround(m_matrix[0] * s(0)));
            pen.glyph->advance = static_cast<int>(std::lround(m_matrix[0] * s(both ? 2 : 1)));
        }
        break;
    }
    case RMoveTo:
    case HMoveTo:
    case VMoveTo: {
        // Within a flex both coordinates stay on the stack.
        const int dy = command == HMoveTo ? 0 : pop(stack), dx = command == VMoveTo ? 0 : pop(stack);
        if (pen.inFlex) {
            stack.append(dx);
            stack.append(dy);
        } else {
            pen.x += dx;
            pen.y += dy;
            pen.contourOpen = false;
        }
        break;
    }
    case RLineTo:
        line(pen, s(0), s(1));
        break;
    case HLineTo:
        line(pen, s(0), 0);
        break;
    case VLineTo:
        line(pen, 0, s(0));
        break;
    case RRCurveTo:
        curve(pen, s(0), s(1), s(2), s(3), s(4), s(5));
        break;
    case VHCurveTo:
        curve(pen, 0, s(0), s(1), s(2), s(3), 0);
        break;
    case HVCurveTo:
        curve(pen, s(0), 0, s(1), s(2), 0, s(3));
        break;
    case ClosePath:
        pen.contourOpen = false;
        break;
    case CallSubr: {
        const int number = pop(stack);
        if (number > 2) {
            if (number < m_subroutines.count() && depth < 11)
                run(m_subroutines[number], pen, depth + 1);
            return;
        }
        // The first three draw a flex, an almost flat curve given by seven moves.
        if (number == 1 && !pen.inFlex) {
            pen.inFlex = true;
            stack.clear();
        } else if (number == 0 && pen.inFlex) {
            pen.inFlex = false;
            if (stack.count() == 17) { // the first two moves count as one; the last three values aren't needed
                curve(pen, s(0) + s(2), s(1) + s(3), s(4), s(5), s(6), s(7));
                curve(pen, s(8), s(9), s(10), s(11), s(12), s(13));
            }
            stack.clear();
        }
        return;
    }
    case Div: {
        const long long b = pop(stack), a = pop(stack);
        stack.append(b ? static_cast<int>(std::min<long long>(a / b, INT_MAX)) : INT_MAX);
        return;
    }
    case CallOtherSubr: {
        pop(stack);
        pen.otherStack.clear();
        for (int n = pop(stack); n > 0 && stack.count(); n--)
            pen.otherStack.append(pop(stack));
        return;
    }
    case Pop:
        stack.append(pen.otherStack.count() ? pop(pen.otherStack) : -1);
        return;
    case Return:
        return;
    case SetCurrentPoint:
        pen.x = pen.originX + s(0);
        pen.y = pen.originY + s(1);
        break;
    case Seac:
        addAccent(pen, s(0), s(1), s(2), s(3), s(4), depth);
        break;
    }
    if (!pen.inFlex)
        stack.clear();
}

void Type1FontParser::line(Pen& pen, int dx, int dy)
{
    if (!pen.contourOpen)
        addPoint(pen, true);
    pen.x += dx;
    pen.y += dy;
    addPoint(pen, true);
}

void Type1FontParser::curve(Pen& pen, int ax, int ay, int bx, int by, int cx, int cy)
{
    if (!pen.contourOpen)
        addPoint(pen, true);
    const int steps[3][2] = {{ax, ay}, {bx, by}, {cx, cy}};
    for (int i = 0; i < 3; i++) {
        pen.x += steps[i][0];
        pen.y += steps[i][1];
        addPoint(pen, i == 2);
    }
}

void Type1FontParser::addPoint(Pen& pen, bool onCurve)
{
    Array<Array<GlyphPoint>>& contours = pen.glyph->contours;
    if (!pen.contourOpen)
        contours.addOne();
    pen.contourOpen = true;
    const double* m = m_matrix;
    const int x = static_cast<int>(std::lround(m[0] * pen.x + m[2] * pen.y + m[4]));
    const int y = static_cast<int>(std::lround(m[1] * pen.x + m[3] * pen.y + m[5]));
    contours.fromEnd(0)->append({x, y, onCurve});
    font.xMin = std::min(font.xMin, x);
    font.xMax = std::max(font.xMax, x);
    font.yMin = std::min(font.yMin, y);
    font.yMax = std::max(font.yMax, y);
}

// An accented letter: two other glyphs, the accent moved so that its left bearing comes to dx.
void Type1FontParser::addAccent(Pen& pen, int bearing, int dx, int dy, int letter, int accent, int depth)
{
    const int left = pen.x;
    const Program* pieces[] = {programOf(standardGlyphName(letter)), programOf(standardGlyphName(accent))};
    for (int i : {0, 1}) {
        if (!pieces[i] || depth >= 11)
            continue;
        Pen piece;
        piece.glyph = pen.glyph;
        piece.commandsLeft = pen.commandsLeft;
        if (i == 1) {
            piece.originX = left + dx - bearing;
            piece.originY = dy;
        }
        run(pieces[i]->commands, piece, depth + 1);
        pen.commandsLeft = piece.commandsLeft;
    }
}

}
