#include "modeling/font.h"

#include "modeling/true_type.h"
#include "modeling/type1.h"

#include <cstdio>
#include <cstring>
#include <strings.h>

namespace Quorvane
{

void Font::Parser::fail(const char* message)
{
    font.m_message = message;
}

Font::Font()
{
    setSlots(256);
}

Font::Font(FontFileKind fileKind, const char* name, const char* path, const Array<unsigned short>* codes)
    : kind(fileKind)
{
    std::snprintf(m_name, sizeof m_name, "%s", name);
    std::snprintf(m_path, sizeof m_path, "%s", path);
    if (codes) {
        m_codes = *codes;
        int i = 0;
        while (i < m_codes.count() && m_codes[i] < 'M')
            i++;
        if (i == m_codes.count() || m_codes[i] != 'M')
            m_codes.insertAfter('M', i - 1);
    }
    setSlots(codes ? m_codes.count() : 256);
    if (kind == FontFileKind::TrueType)
        TrueTypeFontParser(*this).parse(path);
    else if (kind == FontFileKind::Type1)
        Type1FontParser(*this).parse(path);
    else
        std::fprintf(stderr, "Unrecognized font file type: %s\n", path);
    if (!failed())
        finish();
}

void Font::setSlots(int count)
{
    m_outlines.setCount(count);
    m_advances.setCount(count);
    m_leftBearings.setCount(count);
}

int Font::slotOfCode(int code) const
{
    if (m_codes.count())
        return code == static_cast<unsigned short>(code) ? m_codes.indexOf(static_cast<unsigned short>(code)) : -1;
    return code >= 0 && code < slotCount() ? code : -1;
}

const InputProfile2& Font::outline(int code) const
{
    return m_outlines[std::max(slotOfCode(code), 0)];
}

bool Font::hasGlyph(int code) const
{
    return advance(code) > 0 || (slotOfCode(code) >= 0 && outline(code).contours.count());
}

double Font::advance(int code) const
{
    int slot = slotOfCode(code);
    return slot < 0 ? 0 : m_advances[slot];
}

double Font::leftBearing(int code) const
{
    int slot = slotOfCode(code);
    return slot < 0 ? 0 : m_leftBearings[slot];
}

// ---- From glyph records to outlines

void Font::finish()
{
    const double scale = 1.0 / unitsPerEm;
    m_height = scale * (yMax - yMin);
    m_width = scale * (xMax - xMin);
    for (const GlyphRecord& glyph : glyphs) {
        int slot = slotOfCode(glyph.code);
        if (slot < 0)
            continue;
        m_advances[slot] = static_cast<float>(scale * glyph.advance);
        m_leftBearings[slot] = static_cast<float>(scale * glyph.leftBearing);
        buildOutline(glyph, m_outlines[slot]);
    }
    m_emWidth = leftBearing('M') + advance('M');
    glyphs.release();
}

void Font::buildOutline(const GlyphRecord& glyph, InputProfile2& outline) const
{
    struct Point {
        double x, y;
        bool onCurve;
    };
    auto middle = [](const Point& a, const Point& b) { return Point{(a.x + b.x) / 2, (a.y + b.y) / 2, true}; };
    const double scale = 1.0 / unitsPerEm;
    outline.clear();
    for (const Array<GlyphPoint>& contour : glyph.contours) {
        // The way round, from a point on the curve back to it.
        int count = contour.count(), start = 0;
        while (count > 1 && contour[count - 1].onCurve && contour[0].onCurve && contour[count - 1].x == contour[0].x &&
               contour[count - 1].y == contour[0].y)
            count--;
        if (count < 3) // a mark for hinting or for accents
            continue;
        while (start < count && !contour[start].onCurve)
            start++;
        Array<Point> p;
        for (int i = 0; i < count; i++) {
            const GlyphPoint& from = contour[(start + i) % count];
            p.append({scale * from.x, scale * from.y, from.onCurve});
        }
        if (start == count)
            p.insertAfter(middle(p[0], p[count - 1]), -1);
        p.append(p[0]);

        CompositeCurve2& out = outline.contours[outline.contours.addOne()];
        auto add = [&](Curve2::Type type, std::initializer_list<Point> points) -> Curve2& {
            Curve2& curve = out.curves[out.curves.addOne()];
            curve.type = type;
            for (const Point& point : points)
                curve.appendPoint(point.x, point.y);
            return curve;
        };
        for (int i = 1; i < p.count(); i++) {
            if (p[i].onCurve) {
                Curve2& line = add(Curve2::Linear, {p[i - 1], p[i]});
                for (; i + 1 < p.count() && p[i + 1].onCurve; i++)
                    line.appendPoint(p[i + 1].x, p[i + 1].y);
            } else if (kind == FontFileKind::Type1 && i + 2 < p.count()) {
                add(Curve2::Bezier, {p[i - 1], p[i], p[i + 1], p[i + 2]});
                i += 2;
            } else {
                // Between two control points lies a point that the file leaves out.
                Point from = p[i - 1].onCurve ? p[i - 1] : middle(p[i - 1], p[i]);
                Point to = p[i + 1].onCurve ? p[i + 1] : middle(p[i], p[i + 1]);
                add(Curve2::Bezier, {from, p[i], to});
                if (p[i + 1].onCurve)
                    i++;
            }
        }
    }
    outline.setupHandles();
}

// ---- Command text: a text block stores the name alone and looks the file up again.

int Font::write(CommandIO& io)
{
    char name[256], path[256];
    std::memcpy(name, m_name, sizeof name);
    std::memcpy(path, m_path, sizeof path);
    escapeQuotes(name);
    escapeQuotes(path);
    io.print("fontName \"%s\"\n", name);
    return io.print("fontInfo \"%s\" %d %d\n", path, 0, 0);
}

Registry& Font::keywordTable()
{
    static Registry& table = newKeywordTable({{"fontName",
                                               [](CommandIO& io, CommandEnabler& object) {
                                                   Font& font = static_cast<Font&>(object);
                                                   return io.readToken(font.m_name, sizeof font.m_name) ? -1 : 0;
                                               }},
                                              {"fontInfo",
                                               [](CommandIO& io, CommandEnabler&) {
                                                   char path[256];
                                                   int unused;
                                                   bool read = !io.readToken(path, sizeof path) &&
                                                               !io.readInt(unused) && !io.readInt(unused);
                                                   return read ? 0 : -1;
                                               }},
                                              {"end", endBlock}});
    return table;
}

}

static bool endsIn(const char* path, const char* a, const char* b)
{
    const char* dot = std::strrchr(path, '.');
    return dot && (!strcasecmp(dot, a) || !strcasecmp(dot, b));
}

bool isType1FontPath(const char* path)
{
    return endsIn(path, ".pfa", ".pfb");
}
bool isTrueTypeFontPath(const char* path)
{
    return endsIn(path, ".ttf", ".ttc");
}
