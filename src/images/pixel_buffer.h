// The pixels of an image, row after row: pixel (x, y) lies at the index y × width + x.
//
// A picture that exceeds its memory limit lies in a temporary file instead, of which only the tiles in use are held.
#pragma once

#include "core/color.h"
#include "core/global_buffer.h"

#include <cstdio>
#include <list>
#include <memory>
#include <vector>

enum PixelKind {
    RGB8 = 0,
    RGBA8 = 1,
    ARGB8 = 2,
    ARGB16 = 3,
    Zero16 = 4, // this and the next: 16 bytes that are always zero
    Zero16Opaque = 5,
    ARGBFloat = 6,
    NoPixels = 7
};

int pixelBytes(int kind); // 0 for NoPixels and unknown kinds
ColorF decodePixel(int kind, const void* pixel);
void encodePixel(int kind, const ColorF& color, void* pixel);

class PagedPixelStore
{
public:
    PagedPixelStore(int width, int height, int pixelSize, int64_t memoryLimit); // in bytes
    ~PagedPixelStore();

    // The place must lie in the picture. 0, or -1 when its tile can't be had: then nothing is copied.
    int writePixel(int x, int y, const void* pixel);
    int readPixel(int x, int y, void* out);

private:
    static constexpr int tileSide = 128;
    struct Tile {
        std::vector<uint8_t> pixels;
        int index;
        bool changed = false;
    };

    uint8_t* pixelAt(int x, int y, bool forWriting); // null without its tile
    Tile* tileAt(int index);
    bool writeOut(Tile& tile);

    int m_pixelSize, m_columns;
    size_t m_tileBytes, m_maxTiles;
    FILE* m_file = nullptr;                        // without a name; made when the first tile must go
    std::list<Tile> m_tiles;                       // the last used one first
    std::vector<std::list<Tile>::iterator> m_held; // by index; end() for those that aren't held
    std::vector<bool> m_written;                   // these have bytes in the file
};

class PixelBuffer
{
public:
    // Pixels start at zero. A width or height below 1 makes an empty buffer, a memory limit of 0 is none. Throws
    // std::bad_alloc.
    PixelBuffer(int width, int height, int pixelSize, int64_t memoryLimit = 0);

    // All of these answer 0, or -1 when the place lies outside: then the nearest pixel of the edge is meant. An empty
    // buffer stays as it is and answers -1.
    //
    // Bytes as they are stored; floats lie as a, r, g, b.
    int readPixelRGB8(int x, int y, uint8_t out[3]) const { return read(x, y, out, 3); }
    int readPixelRGBA8(int x, int y, uint8_t out[4]) const { return read(x, y, out, 4); }
    int readPixelFloat(int x, int y, float out[4]) const { return read(x, y, out, 16); }
    int writePixelRGB8(int x, int y, const uint8_t rgb[3]) { return write(x, y, rgb, 3); }
    int writePixelFloat(int x, int y, const float argb[4]) { return write(x, y, argb, 16); }
    // A colour, in the layout of one kind of image
    int writeColor(int kind, int x, int y, const ColorF& color);
    int writeColorRGB8(int x, int y, const ColorF& color) { return writeColor(RGB8, x, y, color); }
    int writeColorRGBA8(int x, int y, const ColorF& color) { return writeColor(RGBA8, x, y, color); }
    int writeColorARGB8(int x, int y, const ColorF& color) { return writeColor(ARGB8, x, y, color); }
    int writeColorARGB16(int x, int y, const ColorF& color) { return writeColor(ARGB16, x, y, color); }
    int writeColorZero16(int x, int y, const ColorF& color) { return writeColor(Zero16, x, y, color); }
    int writeColorARGBFloat(int x, int y, const ColorF& color) { return writeColor(ARGBFloat, x, y, color); }

    int read(int x, int y, void* out, int size) const; // of a smaller pixel as much as there is
    int write(int x, int y, const void* pixel, int size);

    // The address of a pixel that lies in the buffer, when it isn't paged.
    uint8_t* at(int x, int y) const
    {
        return data.data() + (size_t(y) * size_t(width) + size_t(x)) * size_t(pixelSize);
    }

    const int width, height, pixelSize;
    GlobalBuffer data;                      // empty while the pixels are paged
    std::unique_ptr<PagedPixelStore> paged; // or null

private:
    int clampPlace(int& x, int& y) const;
};
