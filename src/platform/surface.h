// Images and clip regions: what all drawing ends in.
//
// Every top-level window is one Surface. A window in it draws through a context (context.h) that knows which part of
// that surface the window owns, so overlapping windows never overwrite one another. Nothing here knows how windows are
// stacked: windowTarget(), answered by painting.cpp, tells it.
#pragma once

#include "platform/api.h"

#include <cstdint>
#include <string>
#include <vector>

namespace plat
{

// ---- Rectangles. Right and bottom lie one past the last pixel; without width or height a rectangle is empty.

constexpr bool isEmpty(const RECT& r)
{
    return r.left >= r.right || r.top >= r.bottom;
}
constexpr bool contains(const RECT& r, int x, int y)
{
    return x >= r.left && x < r.right && y >= r.top && y < r.bottom;
}
constexpr bool contains(const RECT& outer, const RECT& inner)
{
    return inner.left >= outer.left && inner.right <= outer.right && inner.top >= outer.top &&
           inner.bottom <= outer.bottom;
}
constexpr POINT middle(const RECT& r)
{
    return {r.left + (r.right - r.left) / 2, r.top + (r.bottom - r.top) / 2};
}
constexpr bool contains(const RECT& r, POINT p)
{
    return contains(r, p.x, p.y);
}
RECT common(const RECT&, const RECT&); // all 0 when they don't touch
RECT hull(const RECT&, const RECT&);   // the smallest that holds both; an empty one counts for nothing
RECT moved(const RECT&, int dx, int dy);

// ---- A set of pixels

class Region
{
public:
    Region() = default;
    explicit Region(const RECT& area);
    explicit Region(std::vector<RECT> bands); // ordered as rects() tells; none empty

    bool empty() const { return m_rects.empty(); }
    const RECT& bounds() const { return m_bounds; }
    // Disjoint; in bands of equal top and bottom from the top down, each from left to right.
    const std::vector<RECT>& rects() const { return m_rects; }
    bool contains(int x, int y) const;

    void add(const Region&);
    void subtract(const Region&);
    void intersect(const Region&);
    void move(int dx, int dy);

private:
    template <class Keep>
    void combine(const Region&, Keep keep);
    void findBounds();

    std::vector<RECT> m_rects;
    RECT m_bounds{};
};

// ---- An image with the texts drawn into it

struct DrawnText {
    RECT area;        // what the text covers; it belongs to the place of its middle
    std::string text; // UTF-8
};

class Surface
{
public:
    // Black. `bits` is 24 or 32; rows are padded to 4 bytes and lie in memory as asked.
    Surface(int width, int height, int bits = 32, bool bottomUp = false);
    ~Surface();
    Surface(const Surface&) = delete;
    Surface& operator=(const Surface&) = delete;

    int width() const { return m_width; }
    int height() const { return m_height; }
    RECT area() const { return {0, 0, m_width, m_height}; }
    int pixelBytes() const { return m_pixelBytes; }                // 3 or 4: blue, green, red (, 0)
    uint8_t* row(int y) { return m_top + ptrdiff_t(y) * m_pitch; } // from the top, as seen
    const uint8_t* row(int y) const { return m_top + ptrdiff_t(y) * m_pitch; }
    uint8_t* memory() { return m_memory.data(); }

    // Pixels are 0x00RRGGBB. The point must lie inside.
    uint32_t pixel(int x, int y) const;
    void setPixel(int x, int y, uint32_t);
    void fillRow(int y, int left, int right, uint32_t);

    // A new size; what both sizes have in common stays, the rest is black.
    void resize(int width, int height);

    // Texts drawn. Painting over the middle of a text removes it.
    const std::vector<DrawnText>& texts() const { return m_texts; }
    void addText(const RECT& area, std::string text);
    void removeTexts(const RECT& area);

    // The rectangles changed since the last call, for the outlet that shows this image. Few, and they may overlap.
    std::vector<RECT> takeChanges();
    void change(const RECT& area);

    // The image whose memory this is, or null: so texts travel with bits that a program copies by address.
    static Surface* ofMemory(const void* bits);

private:
    void allocate(int width, int height);

    int m_width = 0, m_height = 0, m_pixelBytes = 4;
    bool m_bottomUp = false;
    ptrdiff_t m_pitch = 0;
    uint8_t* m_top = nullptr;
    std::vector<uint8_t> m_memory;
    std::vector<DrawnText> m_texts;
    std::vector<RECT> m_changes;
};

constexpr uint32_t toPixel(COLORREF c) // and back
{
    return (c & 0xFF) << 16 | (c & 0xFF00) | (c >> 16 & 0xFF);
}

// ---- Where a window's drawing lands

struct DrawTarget {
    Surface* surface = nullptr; // null: dead, hidden or without area; drawing is lost
    POINT origin{};             // of the client area, on the surface
    Region visible;             // the pixels that the window owns, on the surface
};

// Answered by painting.cpp. `overChildren`: its children's pixels count as its own.
DrawTarget windowTarget(HWND, bool overChildren);
// Grows with every change of place, size, order, visibility or life of any window: contexts then ask anew.
extern unsigned windowLayout;
// A pixel of the whole screen as seen, 0x00BBGGRR; all ones outside.
COLORREF screenPixel(int x, int y);

}
