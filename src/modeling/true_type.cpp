#include "modeling/true_type.h"

#include "core/feedback.h"
#include "modeling/text_attributes.h"
#include "platform/encoding.h"

#include <algorithm>
#include <climits>
#include <cstring>

namespace
{

// 16.16 times whole number, rounded half away from zero.
int fixedMul(int p, int q)
{
    long long product = static_cast<long long>(p) * q, size = (std::llabs(product) + 32768) >> 16;
    return static_cast<int>(std::clamp<long long>(product < 0 ? -size : size, INT_MIN, INT_MAX));
}

unsigned tagOf(const char* tag)
{
    unsigned value = 0;
    for (int i = 0; i < 4; i++)
        value = value << 8 | static_cast<unsigned char>(tag[i]);
    return value;
}

}

namespace Quorvane
{

void TrueTypeFontParser::parse(const char* path)
{
    FontByteStream in(path);
    m_in = &in;
    if (in.readU32() == tagOf("ttcf")) {
        if (!chooseMember())
            return;
    } else {
        seek(0);
        readDirectory();
    }

    const Table *maxp = findTable("maxp"), *cmap = findTable("cmap"), *head = findTable("head"),
                *hhea = findTable("hhea"), *hmtx = findTable("hmtx");
    if (!findTable("name") || !maxp || !cmap || !head || !hhea || !findTable("loca") || !findTable("glyf"))
        return;
    seek(maxp->offset, 4);
    m_glyphCount = in.readU16();
    readCharacterMaps(*cmap);

    seek(head->offset, 18);
    int unitsPerEm = in.readU16();
    if (unitsPerEm == 0)
        return;
    font.unitsPerEm = unitsPerEm;
    in.skip(16);
    for (int* side : {&font.xMin, &font.yMin, &font.xMax, &font.yMax})
        *side = in.readS16();
    in.skip(6);
    m_longOffsets = in.readU16() != 0;

    seek(hhea->offset, 34);
    const int metricCount = in.readU16();
    BusyCursor cursor;
    GlyphRecord *carriageReturn = nullptr, *space = nullptr;
    font.glyphs.setCount(font.slotCount());
    for (int slot = 0; slot < font.slotCount(); slot++) {
        if (slot % 100 == 0)
            cursor.step();
        GlyphRecord& record = font.glyphs[slot];
        record.code = font.codeOfSlot(slot);
        const int glyph = glyphOfCode(record.code);
        if (glyph == 0) // stands for what is missing
            continue;
        Outline outline;
        readGlyph(glyph, outline, 0);
        const bool isDamaged = outline.ends.count() == 0 && !outline.isBlank && !isSpaceCode(record.code);
        if (isDamaged) // as missing as one without a glyph
            continue;
        int start = 0;
        for (int end : outline.ends) {
            record.contours[record.contours.addOne()].appendRange(outline.points.at(start), end - start);
            start = end;
        }
        if (hmtx && metricCount > 0) {
            // The last glyphs may share one advance; only their bearings follow.
            const int metric = std::min(outline.measured, metricCount - 1);
            seek(hmtx->offset, 4 * metric);
            record.advance = in.readU16();
            if (outline.measured > metric)
                seek(hmtx->offset, 4 * metricCount + 2 * (outline.measured - metricCount));
            record.leftBearing = in.readS16();
        }
        if (record.code == 13)
            carriageReturn = &record;
        if (record.code == 32)
            space = &record;
    }
    if (space && carriageReturn && space->advance == 0)
        space->advance = carriageReturn->advance;
    restoreArrowCursor();
}

// ---- Tables

void TrueTypeFontParser::seek(unsigned base, unsigned offset)
{
    m_in->seek(static_cast<int>(std::min<unsigned long long>(0ull + base + offset, INT_MAX)));
}

void TrueTypeFontParser::readDirectory()
{
    m_tables.clear();
    m_in->skip(4);
    const int count = m_in->readU16();
    m_in->skip(6);
    for (int i = 0; i < count && m_in->hasMore(); i++) {
        unsigned tag = m_in->readU32();
        m_in->skip(4);
        unsigned offset = m_in->readU32();
        m_tables.append({tag, offset, m_in->readU32()});
    }
}

const TrueTypeFontParser::Table* TrueTypeFontParser::findTable(const char* tag) const
{
    for (const Table& table : m_tables)
        if (table.tag == tagOf(tag))
            return &table;
    return nullptr;
}

// Leaves the tables of the member that bears the font's name.
bool TrueTypeFontParser::chooseMember()
{
    m_in->skip(4);
    const int count = static_cast<int>(std::min(m_in->readU32(), 0xFFFFu));
    Array<unsigned> offsets;
    for (int i = 0; i < count && m_in->hasMore(); i++)
        offsets.append(m_in->readU32());
    for (unsigned offset : offsets) {
        seek(offset);
        readDirectory();
        if (isNamed())
            return true;
    }
    return false;
}

// Whether one of the full names, in any language, is the font's.
bool TrueTypeFontParser::isNamed()
{
    const Table* names = findTable("name");
    if (!names)
        return false;
    seek(names->offset, 2);
    const int count = m_in->readU16();
    const unsigned strings = names->offset + m_in->readU16();
    for (int i = 0; i < count && m_in->hasMore(); i++) {
        seek(names->offset, 6 + 12 * i);
        const int platform = m_in->readU16();
        m_in->skip(4);
        const int id = m_in->readU16(), length = m_in->readU16(), offset = m_in->readU16();
        if (id != 4)
            continue;
        const int step = platform == 1 ? 1 : 2; // two bytes a character, but for the Mac
        seek(strings, offset);
        std::u16string name;
        for (int k = 0; k < length / step; k++)
            name += static_cast<char16_t>(step == 2 ? m_in->readU16() : m_in->readByte());
        if (plat::textInside(plat::utf8FromUtf16(name)) == font.name())
            return true;
    }
    return false;
}

// ---- Characters

void TrueTypeFontParser::readCharacterMaps(const Table& cmap)
{
    seek(cmap.offset, 2);
    const int count = m_in->readU16();
    for (int i = 0; i < count && m_in->hasMore(); i++) {
        seek(cmap.offset, 4 + 8 * i);
        CharacterMap map;
        map.platform = m_in->readU16();
        map.encoding = m_in->readU16();
        map.offset = cmap.offset + m_in->readU32();
        seek(map.offset);
        map.format = m_in->readU16();
        if (map.format == 0 || map.format == 4 || map.format == 6 || (map.format == 2 && count == 1))
            m_maps.append(map);
    }
}

int TrueTypeFontParser::glyphOfCode(int code)
{
    const auto byte = static_cast<unsigned char>(code);
    const int character = code < 256 ? int(plat::unicodeOf(byte)) : code;
    const int macCode = code < 256 ? plat::macCodeOf(byte) : 0;
    // What is tried in turn. Symbol fonts have their own range of Unicode.
    const struct {
        int platform, encoding, code;
    } ways[] = {{3, 1, character}, {0, -1, character}, {3, 0, code < 256 ? 0xF000 + code : 0}, {1, -1, macCode}};
    for (const auto& way : ways)
        for (const CharacterMap& map : m_maps)
            if (way.code && map.format != 2 && map.platform == way.platform &&
                (way.encoding < 0 || map.encoding == way.encoding))
                if (int glyph = lookUp(map, way.code))
                    return glyph;
    return m_maps.count() && m_maps[0].format == 2 ? lookUp(m_maps[0], code) : 0;
}

int TrueTypeFontParser::lookUp(const CharacterMap& map, int code)
{
    FontByteStream& in = *m_in;
    auto at = [&](unsigned offset) {
        seek(map.offset, offset);
        return in.readU16();
    };
    int glyph = 0;
    if (map.format == 0 && code < 256) {
        seek(map.offset, 6 + code);
        glyph = in.readByte();
    } else if (map.format == 2 && code < 256 && at(6 + 2 * code) == 0) {
        // Only the characters of one byte, which the first subheader describes.
        int subheaders = 0;
        for (int i = 0; i < 256; i++)
            subheaders = std::max(subheaders, at(6 + 2 * i) / 8 + 1);
        glyph = at(518 + 8 * subheaders + 2 * code);
    } else if (map.format == 4) {
        const int doubled = at(6); // twice the number of segments
        int segment = 0;
        while (segment < doubled && at(14 + segment) < code)
            segment += 2;
        const int start = at(16 + doubled + segment);
        if (segment >= doubled || code < start)
            return 0;
        const int delta = at(16 + 2 * doubled + segment);
        const unsigned rangePlace = 16 + 3 * doubled + segment;
        const int range = at(rangePlace);
        if (range == 0xFFFF) // some fonts end their last segment so
            return 0;
        glyph = range ? at(rangePlace + range + 2 * (code - start)) : code;
        if (glyph || !range)
            glyph = (glyph + delta) & 0xFFFF;
    } else if (map.format == 6) {
        const int i = code - at(6);
        if (i >= 0 && i < at(8))
            glyph = at(10 + 2 * i);
    }
    return glyph < m_glyphCount ? glyph : 0;
}

// ---- Glyphs

void TrueTypeFontParser::readGlyph(int glyph, Outline& out, int depth)
{
    const int deepest = sizeof m_open / sizeof m_open[0];
    if (glyph >= m_glyphCount || depth == deepest || std::find(m_open, m_open + depth, glyph) != m_open + depth)
        return;
    out.measured = glyph;
    m_open[depth] = glyph;
    const Table &loca = *findTable("loca"), &glyf = *findTable("glyf");
    unsigned place[2];
    seek(loca.offset, (m_longOffsets ? 4 : 2) * glyph);
    for (unsigned& p : place)
        p = m_longOffsets ? m_in->readU32() : 2 * m_in->readU16();
    const unsigned blankSize = 12; // at most: its head
    out.isBlank = place[1] >= place[0] && place[1] - place[0] <= blankSize;
    if (place[1] <= place[0] || place[0] >= glyf.length)
        return;
    seek(glyf.offset, place[0]);
    const int contours = m_in->readS16();
    m_in->skip(8); // the box
    if (contours == -1)
        return readComposedGlyph(out, depth);
    if (contours > 0)
        readSimpleGlyph(contours, out);
    if (unsigned(m_in->tell()) > glyf.offset + place[1]) { // damaged: it took the bytes of others
        out.points.clear();
        out.ends.clear();
    }
}

void TrueTypeFontParser::readSimpleGlyph(int contours, Outline& out)
{
    enum { OnCurve = 1, ShortX = 2, ShortY = 4, Repeat = 8, SameX = 16, SameY = 32 };
    FontByteStream& in = *m_in;
    for (int i = 0; i < contours && in.hasMore(); i++)
        out.ends.append(in.readU16() + 1);
    if (!std::is_sorted(out.ends.begin(), out.ends.end())) // in a damaged file any bytes may be taken for a glyph
        out.ends.clear();
    if (out.ends.count() == 0) // or the file is cut off
        return;
    const int count = *out.ends.fromEnd(0);
    in.skip(in.readU16()); // instructions
    Array<unsigned char> flags;
    while (flags.count() < count && in.hasMore()) {
        const unsigned char flag = static_cast<unsigned char>(in.readByte());
        for (int n = flag & Repeat ? in.readByte() : 0; n >= 0 && flags.count() < count; n--)
            flags.append(flag);
    }
    flags.setCount(count);
    out.points.setCount(count);
    auto readCoordinates = [&](int GlyphPoint::*coordinate, int isShort, int isSame) {
        int value = 0;
        for (int i = 0; i < count; i++) {
            if (flags[i] & isShort)
                value += flags[i] & isSame ? in.readByte() : -in.readByte();
            else if (!(flags[i] & isSame))
                value += in.readS16();
            out.points[i].*coordinate = value;
        }
    };
    readCoordinates(&GlyphPoint::x, ShortX, SameX);
    readCoordinates(&GlyphPoint::y, ShortY, SameY);
    for (int i = 0; i < count; i++)
        out.points[i].onCurve = flags[i] & OnCurve;
}

void TrueTypeFontParser::readComposedGlyph(Outline& out, int depth)
{
    enum { Words = 1, Distances = 2, Scale = 8, More = 32, TwoScales = 64, Matrix = 128, ItsMetrics = 512 };
    FontByteStream& in = *m_in;
    const int mostPoints = 65535; // that the format can count
    out.isBlank = true;
    for (int flags = More; flags & More && in.hasMore() && out.points.count() <= mostPoints;) {
        flags = in.readU16();
        const int glyph = in.readU16();
        int argument[2];
        for (int& a : argument) {
            a = flags & Words ? in.readU16() : in.readByte();
            if (flags & Distances) // else the numbers of two points that shall meet
                a = flags & Words ? static_cast<short>(a) : static_cast<signed char>(a);
        }
        // 16.16 fixed-point numbers
        int a = 65536, b = 0, c = 0, d = 65536;
        if (flags & Scale)
            a = d = in.readS16() * 4;
        else if (flags & TwoScales) {
            a = in.readS16() * 4;
            d = in.readS16() * 4;
        } else if (flags & Matrix)
            for (int* value : {&a, &b, &c, &d})
                *value = in.readS16() * 4;

        const int next = in.tell();
        Outline piece;
        readGlyph(glyph, piece, depth + 1);
        in.seek(next);
        out.isBlank &= piece.isBlank;
        if (flags & ItsMetrics)
            out.measured = piece.measured;
        if (flags & (Scale | TwoScales | Matrix))
            for (GlyphPoint& p : piece.points)
                p = {fixedMul(a, p.x) + fixedMul(c, p.y), fixedMul(b, p.x) + fixedMul(d, p.y), p.onCurve};
        int dx = argument[0], dy = argument[1];
        if (!(flags & Distances)) {
            auto pointOf = [](const Outline& o, int i) { return i < o.points.count() ? o.points[i] : GlyphPoint(); };
            const GlyphPoint to = pointOf(out, dx), from = pointOf(piece, dy);
            dx = to.x - from.x;
            dy = to.y - from.y;
        }
        const int first = out.points.count();
        for (int end : piece.ends)
            out.ends.append(first + end);
        for (const GlyphPoint& p : piece.points)
            out.points.append({p.x + dx, p.y + dy, p.onCurve});
    }
}

}
