#include "images/pixel_buffer.h"

#include <algorithm>
#include <cstring>
#include <new>

#include <unistd.h>

// ---- Pixels

int pixelBytes(int kind)
{
    static constexpr int bytes[NoPixels] = {3, 4, 4, 8, 16, 16, 16};
    return kind >= RGB8 && kind < NoPixels ? bytes[kind] : 0;
}

ColorF decodePixel(int kind, const void* pixel)
{
    const auto* bytes = static_cast<const uint8_t*>(pixel);
    uint16_t words[4];
    float floats[4];
    switch (kind) {
    case RGB8:
        return ColorF::fromRGB8(bytes);
    case RGBA8:
        return ColorF::fromRGBA8(bytes);
    case ARGB8:
        return ColorF::fromARGB8(bytes);
    case ARGB16:
        std::memcpy(words, pixel, sizeof words);
        return ColorF::fromARGB16(words);
    case ARGBFloat:
        std::memcpy(floats, pixel, sizeof floats);
        return ColorF::fromARGBFloat(floats);
    default:
        return {};
    }
}

void encodePixel(int kind, const ColorF& color, void* pixel)
{
    auto* bytes = static_cast<uint8_t*>(pixel);
    uint16_t words[4];
    float floats[4];
    switch (kind) {
    case RGB8:
        rgbToRGB8(color, bytes);
        break;
    case RGBA8:
        color.toRGBA8(bytes);
        break;
    case ARGB8:
        color.toARGB8(bytes);
        break;
    case ARGB16:
        color.toARGB16(words);
        std::memcpy(pixel, words, sizeof words);
        break;
    case ARGBFloat:
        color.toARGBFloat(floats);
        std::memcpy(pixel, floats, sizeof floats);
        break;
    default:
        std::memset(pixel, 0, size_t(pixelBytes(kind)));
    }
}

// ---- Paged pixels

PagedPixelStore::PagedPixelStore(int width, int height, int pixelSize, int64_t memoryLimit)
    : m_pixelSize(pixelSize), m_columns((width + tileSide - 1) / tileSide),
      m_tileBytes(size_t(tileSide) * tileSide * size_t(pixelSize)),
      m_maxTiles(std::max<size_t>(size_t(memoryLimit) / m_tileBytes, 1))
{
    const size_t count = size_t(m_columns) * size_t((height + tileSide - 1) / tileSide);
    m_held.resize(count, m_tiles.end());
    m_written.resize(count);
}

PagedPixelStore::~PagedPixelStore()
{
    if (m_file)
        std::fclose(m_file);
}

int PagedPixelStore::writePixel(int x, int y, const void* pixel)
{
    uint8_t* place = pixelAt(x, y, true);
    if (place)
        std::memcpy(place, pixel, size_t(m_pixelSize));
    return place ? 0 : -1;
}

int PagedPixelStore::readPixel(int x, int y, void* out)
{
    const uint8_t* place = pixelAt(x, y, false);
    if (place)
        std::memcpy(out, place, size_t(m_pixelSize));
    return place ? 0 : -1;
}

uint8_t* PagedPixelStore::pixelAt(int x, int y, bool forWriting)
{
    Tile* tile = tileAt(y / tileSide * m_columns + x / tileSide);
    if (!tile)
        return nullptr;
    tile->changed |= forWriting;
    return tile->pixels.data() + (size_t(y % tileSide) * tileSide + size_t(x % tileSide)) * size_t(m_pixelSize);
}

// The tile, now the first of the list. Null when there is neither memory nor room on the disk: then no tile is lost.
PagedPixelStore::Tile* PagedPixelStore::tileAt(int index)
{
    auto& held = m_held[size_t(index)];
    if (held != m_tiles.end()) {
        m_tiles.splice(m_tiles.begin(), m_tiles, held);
        return &*held;
    }

    std::list<Tile> fresh;
    if (m_tiles.size() >= m_maxTiles) {
        const auto last = std::prev(m_tiles.end());
        if (last->changed && !writeOut(*last))
            return nullptr;
        m_held[size_t(last->index)] = m_tiles.end();
        fresh.splice(fresh.begin(), m_tiles, last);
    } else {
        try {
            fresh.push_back({std::vector<uint8_t>(m_tileBytes), index});
        } catch (const std::bad_alloc&) {
            return nullptr;
        }
    }

    Tile& tile = fresh.front();
    tile.index = index;
    tile.changed = false;
    if (!m_written[size_t(index)])
        std::fill(tile.pixels.begin(), tile.pixels.end(), 0);
    else if (pread(fileno(m_file), tile.pixels.data(), m_tileBytes, off_t(index) * off_t(m_tileBytes)) !=
             ssize_t(m_tileBytes))
        return nullptr;
    m_tiles.splice(m_tiles.begin(), fresh);
    held = m_tiles.begin();
    return &tile;
}

bool PagedPixelStore::writeOut(Tile& tile)
{
    if (!m_file)
        m_file = std::tmpfile();
    if (!m_file || pwrite(fileno(m_file), tile.pixels.data(), m_tileBytes, off_t(tile.index) * off_t(m_tileBytes)) !=
                       ssize_t(m_tileBytes))
        return false;
    m_written[size_t(tile.index)] = true;
    return true;
}

// ---- The buffer

PixelBuffer::PixelBuffer(int w, int h, int size, int64_t memoryLimit)
    : width(std::min(w, h) < 1 ? 0 : w), height(std::min(w, h) < 1 ? 0 : h), pixelSize(size)
{
    const int64_t rowBytes = int64_t(width) * size;
    if (!width)
        return;
    if (memoryLimit > 0 && rowBytes > memoryLimit / height)
        paged = std::make_unique<PagedPixelStore>(width, height, size, memoryLimit);
    else if (rowBytes > INT64_MAX / height || !data.allocateZeroed(rowBytes, height))
        throw std::bad_alloc();
}

int PixelBuffer::clampPlace(int& x, int& y) const
{
    if (x >= 0 && x < width && y >= 0 && y < height)
        return 0;
    x = std::clamp(x, 0, width - 1);
    y = std::clamp(y, 0, height - 1);
    return -1;
}

int PixelBuffer::read(int x, int y, void* out, int size) const
{
    if (!width)
        return -1;
    const int result = clampPlace(x, y);
    uint8_t pixel[16] = {};
    if (paged)
        paged->readPixel(x, y, pixel);
    std::memcpy(out, paged ? pixel : at(x, y), size_t(std::min(size, pixelSize)));
    return result;
}

int PixelBuffer::write(int x, int y, const void* pixel, int size)
{
    if (!width)
        return -1;
    const int result = clampPlace(x, y);
    const size_t bytes = size_t(std::min(size, pixelSize));
    if (!paged) {
        std::memcpy(at(x, y), pixel, bytes);
        return result;
    }
    uint8_t whole[16] = {};
    std::memcpy(whole, pixel, bytes);
    paged->writePixel(x, y, whole);
    return result;
}

int PixelBuffer::writeColor(int kind, int x, int y, const ColorF& color)
{
    uint8_t pixel[16];
    encodePixel(kind, color, pixel);
    return write(x, y, pixel, pixelBytes(kind));
}
