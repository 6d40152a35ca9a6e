#include "images/image.h"

#include "core/errors.h"
#include "ui/picture.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <new>
#include <vector>

using Row = std::vector<ColorF>;

static Row emptyRow(const RasterImage& image)
{
    return Row(size_t(std::max(image.width(), 0)));
}

// ---- Making

static int kindOf(const RasterFormat& format)
{
    if (format.bits == 8 && (format.channels == 3 || format.channels == 4))
        return format.channels == 3 ? RGB8 : RGBA8;
    if (format.bits == 32 && format.channels == 1)
        return Zero16Opaque;
    throw eBaseError{101};
}

RasterImage::RasterImage(const RasterFormat& format)
    : RasterImage(format.width, format.height, kindOf(format), format.memoryLimit, format.extraPlane)
{
    setName(format.name);
}

RasterImage::RasterImage(int width, int height, int pixelKind, int64_t memoryLimit, bool extraPlane)
{
    createPixels(width, height, pixelKind, memoryLimit);
    if (extraPlane)
        matte = std::make_unique<double[]>(size_t(pixels->width) * size_t(pixels->height));
}

RasterImage::RasterImage(const RasterImage& source, int pixelKind)
    : path(source.path), hasTransparency(source.hasTransparency), premultiplied(source.premultiplied)
{
    std::copy(std::begin(source.name), std::end(source.name), name);
    if (!source.pixels)
        return;
    createPixels(source.width(), source.height(), pixelKind);
    Row row = emptyRow(*this);
    for (int y = 0; y < height(); y++) {
        source.readRow(y, row.data());
        writeRow(y, row.data());
    }
}

RasterImage::RasterImage(int, int bitmapId)
{
    const qvPicture picture(bitmapId);
    if (picture.width() < 1 || picture.height() < 1)
        throw std::bad_alloc();
    createPixels(picture.width(), picture.height(), RGB8);
    for (int y = 0; y < height(); y++)
        for (int x = 0; x < width(); x++)
            std::reverse_copy(picture.pixelAddress(x, y), picture.pixelAddress(x, y) + 3, pixels->at(x, y));
}

void RasterImage::deletePixels()
{
    pixels.reset();
    matte.reset();
}

void RasterImage::reset()
{
    deletePixels();
    setName(nullptr);
    kind = NoPixels;
    hasTransparency = premultiplied = false;
}

void RasterImage::createPixels(int width, int height, int pixelKind, int64_t memoryLimit)
{
    if (!pixelBytes(pixelKind))
        throw std::bad_alloc();
    deletePixels();
    pixels = std::make_unique<PixelBuffer>(width, height, pixelBytes(pixelKind), memoryLimit);
    kind = pixelKind;
}

uint8_t* RasterImage::pixelData() const
{
    return pixels && kind != NoPixels ? pixels->data.data() : nullptr;
}

void RasterImage::setName(const char* text)
{
    std::snprintf(name, sizeof name, "%s", text ? text : "");
    if (text)
        path.assign(text);
}

// ---- Pixels

int RasterImage::putColor(int x, int y, const ColorF& color)
{
    hasTransparency |= color.a < 1;
    return pixels && kind != NoPixels ? pixels->writeColor(kind, x, y, color) : -1;
}

int RasterImage::getColor(int x, int y, ColorF& out) const
{
    uint8_t pixel[16] = {};
    const int result = pixels ? pixels->read(x, y, pixel, pixelBytes(kind)) : -1;
    out = decodePixel(pixels ? kind : NoPixels, pixel);
    return result;
}

void RasterImage::readRow(int y, ColorF* out) const
{
    for (int x = 0; x < width(); x++)
        if (pixels->paged)
            getColor(x, y, out[x]);
        else
            out[x] = decodePixel(kind, pixels->at(x, y));
}

void RasterImage::writeRow(int y, const ColorF* colors)
{
    for (int x = 0; x < width(); x++) {
        hasTransparency |= colors[x].a < 1;
        if (pixels->paged)
            pixels->writeColor(kind, x, y, colors[x]);
        else
            encodePixel(kind, colors[x], pixels->at(x, y));
    }
}

void RasterImage::scanTransparency()
{
    if (kind != RGBA8 && kind != ARGB8 && kind != ARGBFloat)
        return;
    Row row = emptyRow(*this);
    for (int y = 0; y < height() && !hasTransparency; y++) {
        readRow(y, row.data());
        hasTransparency = std::any_of(row.begin(), row.end(), [](const ColorF& c) { return c.a < 1; });
    }
}

int RasterImage::flipVertical()
{
    if (!pixels || kind == NoPixels)
        return -1;
    const size_t stride = size_t(width());
    Row lowRow = emptyRow(*this), highRow = lowRow;
    for (int low = 0, high = height() - 1; low < high; low++, high--) {
        if (pixels->paged) {
            readRow(low, lowRow.data());
            readRow(high, highRow.data());
            writeRow(low, highRow.data());
            writeRow(high, lowRow.data());
        } else {
            std::swap_ranges(pixels->at(0, low), pixels->at(0, low + 1), pixels->at(0, high));
        }
        if (matte)
            std::swap_ranges(&matte[size_t(low) * stride], &matte[size_t(low + 1) * stride],
                             &matte[size_t(high) * stride]);
    }
    return 0;
}

// ---- Colours that hold their alpha, and back

static ColorF multiplied(const ColorF& c)
{
    return c * ColorF{c.a, c.a, c.a, 1};
}

static ColorF divided(const ColorF& c)
{
    return c.a > 0 ? ColorF{c.r / c.a, c.g / c.a, c.b / c.a, c.a} : c;
}

static void convertAlpha(RasterImage& image, bool premultiplied, ColorF (*convert)(const ColorF&))
{
    if (image.premultiplied == premultiplied)
        return;
    image.premultiplied = premultiplied;
    Row row = emptyRow(image);
    for (int y = 0; y < image.height(); y++) {
        image.readRow(y, row.data());
        std::transform(row.begin(), row.end(), row.begin(), convert);
        image.writeRow(y, row.data());
    }
}

void RasterImage::premultiplyAlpha()
{
    convertAlpha(*this, true, multiplied);
}

void RasterImage::unpremultiplyAlpha()
{
    convertAlpha(*this, false, divided);
}

int RasterImage::compositeOver(const RasterImage& background, bool straight, bool flip)
{
    if (!pixels || !background.pixels || width() != background.width() || height() != background.height())
        return -1;
    Row row = emptyRow(*this), behind = row;
    for (int y = 0; y < height(); y++) {
        readRow(y, row.data());
        background.readRow(flip ? height() - 1 - y : y, behind.data());
        for (size_t x = 0; x < row.size(); x++)
            if (straight && !premultiplied)
                row[x].blendOver(behind[x]);
            else
                row[x].addBehind(multiplied(behind[x]));
        writeRow(y, row.data());
    }
    return 0;
}

// ---- Filters

namespace
{

// Which pixels of a source line make up one pixel of the result, and to what share
struct Share {
    int first;
    std::vector<float> weights; // they add up to 1
};

// Line x of `count` lines that a source of `sourceCount` lines is scaled to
Share scaledShare(int x, int count, int sourceCount)
{
    const double step = double(sourceCount) / count, from = x * step, to = from + step;
    Share share{int(from), {}};
    for (int i = share.first; i < std::min(sourceCount, int(std::ceil(to - 1e-9))); i++)
        share.weights.push_back(float((std::min(to, i + 1.0) - std::max(from, double(i))) / step));
    return share;
}

// The lines around line x, of which there are `count`, under a window of twice the radius
Share windowShare(int x, int count, double radius)
{
    const int reach = int(std::ceil(radius - 0.5)), last = std::min(x + reach, count - 1);
    Share share{std::max(x - reach, 0), {}};
    float sum = 0;
    for (int i = share.first; i <= last; i++) {
        const double weight = i == x ? std::min(1.0, 2 * radius) : std::clamp(radius - std::abs(i - x) + 0.5, 0.0, 1.0);
        share.weights.push_back(float(weight));
        sum += share.weights.back();
    }
    for (float& weight : share.weights)
        weight /= sum;
    return share;
}

ColorF weightedSum(const Share& share, const ColorF* line)
{
    ColorF sum;
    for (size_t i = 0; i < share.weights.size(); i++)
        sum = sum + line[size_t(share.first) + i] * share.weights[i];
    return sum;
}

// Filters an image in both directions. Rows must be asked for from the first to the last.
class RowFilter
{
public:
    // With `weighted`, straight colours count by their alpha.
    RowFilter(const RasterImage& source, std::vector<Share> columns, bool weighted)
        : m_source(source), m_columns(std::move(columns)), m_weighted(weighted), m_line(emptyRow(source))
    {
    }

    Row row(const Share& rows)
    {
        while (m_first < rows.first && !m_held.empty()) {
            m_held.erase(m_held.begin());
            m_first++;
        }
        if (m_held.empty())
            m_first = rows.first;
        while (m_held.size() < rows.weights.size())
            m_held.push_back(filteredLine(m_first + int(m_held.size())));

        Row out(m_columns.size());
        for (size_t i = 0; i < rows.weights.size(); i++)
            for (size_t x = 0; x < out.size(); x++)
                out[x] = out[x] + m_held[i][x] * rows.weights[i];
        for (ColorF& color : out) {
            if (color.a > 1 - 1e-6f) // the weights' sum is only nearly 1
                color.a = 1;
            if (m_weighted)
                color = divided(color);
        }
        return out;
    }

private:
    Row filteredLine(int y)
    {
        m_source.readRow(y, m_line.data());
        if (m_weighted)
            std::transform(m_line.begin(), m_line.end(), m_line.begin(), multiplied);
        Row out;
        out.reserve(m_columns.size());
        for (const Share& column : m_columns)
            out.push_back(weightedSum(column, m_line.data()));
        return out;
    }

    const RasterImage& m_source;
    const std::vector<Share> m_columns;
    const bool m_weighted;
    Row m_line;
    std::vector<Row> m_held; // filtered lines of the source, from m_first on
    int m_first = 0;
};

}

void RasterImage::resampleFrom(const RasterImage& source)
{
    if (width() < 1 || source.width() < 1)
        return;
    std::vector<Share> columns;
    for (int x = 0; x < width(); x++)
        columns.push_back(scaledShare(x, width(), source.width()));
    RowFilter filter(source, std::move(columns), hasAlpha() && !source.premultiplied);
    for (int y = 0; y < height(); y++)
        writeRow(y, filter.row(scaledShare(y, height(), source.height())).data());
}

void RasterImage::blur(double radius, const PixelRect& part)
{
    const int left = std::max(part.left, 0), right = std::min(part.right, width());
    const int top = std::max(part.top, 0), bottom = std::min(part.bottom, height());
    if (!(radius > 0) || left >= right || top >= bottom)
        return;
    std::vector<Share> columns;
    for (int x = left; x < right; x++)
        columns.push_back(windowShare(x, width(), radius));
    RowFilter filter(*this, std::move(columns), !premultiplied);
    // A row is overwritten only when the filter has read all rows around it.
    Row line = emptyRow(*this);
    for (int y = top; y < bottom; y++) {
        const Row row = filter.row(windowShare(y, height(), radius));
        readRow(y, line.data());
        std::copy(row.begin(), row.end(), line.begin() + left);
        writeRow(y, line.data());
    }
}

// ---- Pictures

qvPicture* RasterImage::toPicture(const RasterImage* background, qvPicture* target, bool blackEdges, int marginX,
                                  int marginY) const
{
    const int w = std::max(width(), 0), h = std::max(height(), 0);
    if (background && (background->width() != w || background->height() != h))
        background = nullptr;
    if (!target) {
        const int fullWidth = w + 2 * marginX, fullHeight = h + 2 * marginY;
        target = fullWidth < 1 || fullHeight < 1 ? new qvPicture(nullptr) : new qvPicture(fullWidth, fullHeight, 24);
    }
    Row row = emptyRow(*this), behind = row;
    for (int y = 0; y < target->height(); y++) {
        const int imageY = y - marginY;
        const bool hasRow = imageY >= 0 && imageY < h;
        if (hasRow)
            readRow(imageY, row.data());
        if (hasRow && background)
            background->readRow(imageY, behind.data());
        for (int x = 0; x < target->width(); x++) {
            const int imageX = x - marginX;
            uint8_t* pixel = target->pixelAddress(x, y);
            if (!hasRow || imageX < 0 || imageX >= w) {
                if (blackEdges)
                    std::fill_n(pixel, 3, 0);
                continue;
            }
            const ColorF& color = row[size_t(imageX)];
            const ColorF sum = (premultiplied ? color : multiplied(color)) + behind[size_t(imageX)] * (1 - color.a);
            const auto byte = [](float value) {
                return uint8_t(std::clamp(value, 0.0f, 1.0f) * 255 + 0.01f); // so that no stored byte loses one
            };
            pixel[0] = byte(sum.b);
            pixel[1] = byte(sum.g);
            pixel[2] = byte(sum.r);
        }
    }
    return target;
}
