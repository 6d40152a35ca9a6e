// Pictures in memory, and copies between them and the windows.
//
// The texts drawn into a picture travel with its pixels, so what a window shows can always be read.
#include "platform/context.h"

#include <algorithm>
#include <cmath>
#include <cstring>

using namespace plat;

namespace
{

// The largest picture in pixels a side: a broken header must not take all memory.
constexpr int kLargestSide = 32767;

void copyTexts(Context& context, const RECT& area, const std::vector<DrawnText>& texts, const RECT& from)
{
    removeTexts(context, area);
    double scaleX = double(area.right - area.left) / (from.right - from.left);
    double scaleY = double(area.bottom - area.top) / (from.bottom - from.top);
    auto place = [&](LONG x, LONG y) {
        return POINT{area.left + LONG(std::lround((x - from.left) * scaleX)),
                     area.top + LONG(std::lround((y - from.top) * scaleY))};
    };
    for (const DrawnText& text : texts) {
        POINT first = place(text.area.left, text.area.top), last = place(text.area.right, text.area.bottom);
        RECT there{first.x, first.y, last.x, last.y};
        if (contains(area, middle(there)))
            noteText(context, there, text.text);
    }
}

// ---- Device-independent bitmaps

// Reads the pixels of a bitmap of 1 to 32 bits. Rows count from the top as seen.
class BitmapReader
{
public:
    // `bits` starts with scan line `firstLine`; only `lines` of them are there.
    BitmapReader(const BITMAPINFO& info, const void* bits, UINT firstLine, UINT lines)
        : m_bits(static_cast<const uint8_t*>(bits)), m_firstLine(firstLine), m_lines(lines)
    {
        const auto* bytes = reinterpret_cast<const uint8_t*>(&info);
        const uint8_t* table = bytes + info.bmiHeader.biSize;
        size_t entry = 4, colours = info.bmiHeader.biClrUsed;
        if (info.bmiHeader.biSize == 12) { // the old header: 16-bit sizes, colours of three bytes
            uint16_t fields[4];
            std::memcpy(fields, bytes + 4, sizeof fields);
            m_width = fields[0];
            m_height = fields[1];
            m_depth = fields[3];
            entry = 3;
            colours = 0;
        } else {
            m_width = info.bmiHeader.biWidth;
            m_height = std::abs(info.bmiHeader.biHeight);
            m_topDown = info.bmiHeader.biHeight < 0;
            m_depth = info.bmiHeader.biBitCount;
        }
        if (m_depth <= 8) {
            size_t most = size_t(1) << m_depth;
            colours = colours ? std::min(colours, most) : most;
            for (size_t i = 0; i < colours; ++i, table += entry)
                m_colours[i] = uint32_t(table[0]) | uint32_t(table[1]) << 8 | uint32_t(table[2]) << 16;
        }
        m_pitch = (size_t(m_width) * size_t(m_depth) + 31) / 32 * 4;
    }

    bool valid() const
    {
        return m_width > 0 && m_height > 0 &&
               (m_depth == 1 || m_depth == 4 || m_depth == 8 || m_depth == 24 || m_depth == 32);
    }
    int width() const { return m_width; }
    int height() const { return m_height; }

    // Null when the row isn't among the lines given.
    const uint8_t* row(int y) const
    {
        int64_t line = int64_t(m_topDown ? y : m_height - 1 - y) - m_firstLine;
        return line >= 0 && line < m_lines ? m_bits + size_t(line) * m_pitch : nullptr;
    }
    uint32_t pixel(const uint8_t* row, int x) const
    {
        if (m_depth >= 24) {
            const uint8_t* p = row + x * (m_depth / 8);
            return uint32_t(p[0]) | uint32_t(p[1]) << 8 | uint32_t(p[2]) << 16;
        }
        int bit = x * m_depth;
        return m_colours[row[bit / 8] >> (8 - m_depth - bit % 8) & ((1 << m_depth) - 1)];
    }

private:
    const uint8_t* m_bits;
    int64_t m_firstLine, m_lines;
    int m_width = 0, m_height = 0, m_depth = 0;
    bool m_topDown = false;
    size_t m_pitch = 0;
    uint32_t m_colours[256] = {};
};

// ---- Scaling

// Which source pixels make up each target pixel along one axis, and with what share.
struct Share {
    int first;
    std::vector<float> weights;
};

std::vector<Share> sharesOf(int from, int to)
{
    std::vector<Share> shares(size_t(std::max(to, 0)));
    double scale = double(from) / to;
    for (int i = 0; i < to; ++i) {
        Share& share = shares[size_t(i)];
        if (scale > 1) { // smaller: what the pixel covers
            double start = i * scale, end = std::min<double>((i + 1) * scale, from);
            share.first = int(start);
            for (int k = share.first; k < end; ++k)
                share.weights.push_back(
                    float((std::min<double>(k + 1, end) - std::max<double>(k, start)) / (end - start)));
        } else { // larger: between the two nearest middles
            double at = std::clamp((i + 0.5) * scale - 0.5, 0.0, from - 1.0);
            share.first = std::min(int(at), std::max(from - 2, 0));
            float second = float(at - share.first);
            share.weights = {1 - second};
            if (second > 0)
                share.weights.push_back(second);
        }
    }
    return shares;
}

// The pixels of `from`, rows from the top; three channels each.
struct Channels {
    int width, height;
    std::vector<float> values;
    float* at(int x, int y) { return &values[(size_t(y) * size_t(width) + size_t(x)) * 3]; }
};

std::unique_ptr<Surface> scaled(const Surface& from, int width, int height)
{
    auto result = std::make_unique<Surface>(width, height);
    std::vector<Share> columns = sharesOf(from.width(), width), rows = sharesOf(from.height(), height);
    Channels narrow{width, from.height(), std::vector<float>(size_t(width) * size_t(from.height()) * 3)};
    for (int y = 0; y < narrow.height; ++y)
        for (int x = 0; x < width; ++x) {
            const Share& share = columns[size_t(x)];
            const uint8_t* p = from.row(y) + share.first * from.pixelBytes();
            for (float weight : share.weights) {
                for (int c = 0; c < 3; ++c)
                    narrow.at(x, y)[c] += weight * p[c];
                p += from.pixelBytes();
            }
        }
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            float sum[3] = {};
            int row = rows[size_t(y)].first;
            for (float weight : rows[size_t(y)].weights) {
                for (int c = 0; c < 3; ++c)
                    sum[c] += weight * narrow.at(x, row)[c];
                ++row;
            }
            for (int c = 0; c < 3; ++c)
                result->row(y)[x * 4 + c] = uint8_t(sum[c] + 0.5f);
        }
    return result;
}

// A copy of what a context shows in an area; black where it shows nothing.
std::unique_ptr<Surface> pictureOf(Context& from, const RECT& area)
{
    auto picture = std::make_unique<Surface>(area.right - area.left, area.bottom - area.top);
    const DrawTarget& target = from.target();
    for (int y = 0; y < picture->height(); ++y)
        for (int x = 0; x < picture->width(); ++x) {
            if (from.kind == Context::Screen) {
                picture->setPixel(x, y, toPixel(screenPixel(area.left + x, area.top + y)));
            } else {
                int sx = area.left + x + target.origin.x, sy = area.top + y + target.origin.y;
                if (target.surface && contains(target.surface->area(), sx, sy))
                    picture->setPixel(x, y, target.surface->pixel(sx, sy));
            }
        }
    return picture;
}

}

HBITMAP CreateDIBSection(HDC, const BITMAPINFO* info, UINT, void** bits, HANDLE, DWORD)
{
    if (!info)
        return nullptr;
    const BITMAPINFOHEADER& header = info->bmiHeader;
    if ((header.biBitCount != 24 && header.biBitCount != 32) || header.biWidth < 0 || header.biWidth > kLargestSide ||
        std::abs(int64_t(header.biHeight)) > kLargestSide) {
        SetLastError(ERROR_INVALID_PARAMETER);
        return nullptr;
    }
    auto object = std::make_unique<DrawObject>();
    object->kind = DrawObject::Bitmap;
    object->surface =
        std::make_unique<Surface>(header.biWidth, std::abs(header.biHeight), header.biBitCount, header.biHeight > 0);
    if (bits)
        *bits = object->surface->memory();
    return static_cast<HBITMAP>(addObject(std::move(object)));
}

int SetDIBitsToDevice(HDC handle, int x, int y, DWORD w, DWORD h, int sx, int sy, UINT firstLine, UINT lines,
                      const void* bits, const BITMAPINFO* info, UINT)
{
    Context* context = contextOf(handle);
    if (!context || !bits || !info)
        return 0;
    BitmapReader reader(*info, bits, firstLine, lines);
    if (!reader.valid())
        return 0;
    int64_t right = std::min<int64_t>(int64_t(sx) + w, reader.width());
    int64_t bottom = std::min<int64_t>(int64_t(sy) + h, reader.height());
    RECT from = common({sx, sy, LONG(right), LONG(bottom)}, {0, 0, reader.width(), reader.height()});
    if (isEmpty(from))
        return 0;
    RECT area = moved(from, x - sx, y - sy);
    const DrawTarget& target = context->target();
    int dx = area.left + target.origin.x - from.left, dy = area.top + target.origin.y - from.top;
    forVisible(*context, area, [&](Surface& surface, int row, int left, int right) {
        const uint8_t* source = reader.row(row - dy);
        for (int column = left; source && column < right; ++column)
            surface.setPixel(column, row, reader.pixel(source, column - dx));
    });
    const Surface* known = Surface::ofMemory(bits);
    copyTexts(*context, area, known ? known->texts() : std::vector<DrawnText>(), from);
    return int(lines);
}

BOOL BitBlt(HDC to, int x, int y, int w, int h, HDC from, int sx, int sy, DWORD mode)
{
    return StretchBlt(to, x, y, w, h, from, sx, sy, w, h, mode);
}

BOOL StretchBlt(HDC to, int x, int y, int w, int h, HDC from, int sx, int sy, int sw, int sh, DWORD mode)
{
    Context *target = contextOf(to), *source = contextOf(from);
    if (!target || !source || w <= 0 || h <= 0 || sw <= 0 || sh <= 0)
        return FALSE;
    // Through a copy: both contexts may show the same image.
    RECT area{x, y, x + w, y + h}, fromArea{sx, sy, sx + sw, sy + sh};
    std::unique_ptr<Surface> picture = pictureOf(*source, fromArea);
    if (w != sw || h != sh)
        picture = scaled(*picture, w, h);
    POINT origin = target->target().origin;
    forVisible(*target, area, [&](Surface& surface, int row, int left, int right) {
        for (int column = left; column < right; ++column) {
            uint32_t pixel = picture->pixel(column - origin.x - x, row - origin.y - y);
            surface.setPixel(column, row, mode == SRCINVERT ? surface.pixel(column, row) ^ pixel : pixel);
        }
    });
    if (mode != SRCINVERT) {
        std::vector<DrawnText> texts;
        const DrawTarget& shown = source->target();
        if (shown.surface)
            texts = shown.surface->texts();
        copyTexts(*target, area, texts, moved(fromArea, shown.origin.x, shown.origin.y));
    }
    return TRUE;
}

COLORREF GetPixel(HDC handle, int x, int y)
{
    constexpr COLORREF kNone = 0xFFFFFFFF;
    Context* context = contextOf(handle);
    if (!context)
        return kNone;
    if (context->kind == Context::Screen)
        return screenPixel(x, y);
    const DrawTarget& target = context->target();
    x += target.origin.x;
    y += target.origin.y;
    return target.surface && target.visible.contains(x, y) ? toPixel(target.surface->pixel(x, y)) : kNone;
}
