// Drawing contexts, and the pens, brushes, fonts and bitmaps that are selected into them.
#pragma once

#include "platform/surface.h"

#include <memory>
#include <optional>
#include <utility>
#include <vector>

namespace plat
{

struct Typeface; // a font at one size, see text.cpp

struct DrawObject {
    enum Kind { Pen, Brush, Font, Bitmap, Clip } kind = Pen;
    bool none = false;                  // a pen or brush that draws nothing
    bool hatched = false;               // a brush of lines; the gaps have the background colour
    int width = 1;                      // of a pen
    uint32_t colour = 0;                // of a pen or brush, 0x00RRGGBB
    const Typeface* typeface = nullptr; // of a font
    std::unique_ptr<Surface> surface;   // of a bitmap
    Region region;                      // of a clip region

    HGDIOBJ handle = nullptr;
    int selections = 0;   // contexts that use it; stock objects count one more
    bool deleted = false; // goes as soon as nobody uses it
};

// Stock objects beside the public ones: what a new context starts with.
enum : int { DEFAULT_FONT = 13, EMPTY_BITMAP = 100 };

HGDIOBJ addObject(std::unique_ptr<DrawObject>);
bool isSelected(const Typeface&);                           // into a context; a stock font always counts
DrawObject* objectOf(const void* handle, DrawObject::Kind); // null when dead, empty or of another kind

struct Context {
    enum Kind { Screen, Window, Memory } kind = Memory;
    HWND window = nullptr;
    bool overChildren = false;
    std::optional<Region> update; // what a paint pass may touch, in client coordinates

    DrawObject* selected[4] = {}; // by kind, Pen to Bitmap; never null
    std::optional<Region> clip;   // the program's own, in client coordinates
    POINT position{}, brushOrigin{};
    COLORREF textColour = 0, backColour = 0xFFFFFF;
    bool opaque = true; // texts are drawn on the background colour

    struct Point {
        double x, y;
    };
    using Figure = std::vector<Point>; // a polygon
    bool inPath = false;               // between BeginPath and EndPath
    std::vector<Figure> path;

    Context();
    ~Context();
    Context(const Context&) = delete;
    Context& operator=(const Context&) = delete;

    const DrawObject& pen() const { return *selected[DrawObject::Pen]; }
    const DrawObject& brush() const { return *selected[DrawObject::Brush]; }
    const Typeface& typeface() const { return *selected[DrawObject::Font]->typeface; }
    DrawObject* select(DrawObject&); // answers the object replaced

    // Where drawing lands now; `visible` is already cut with the clip regions.
    const DrawTarget& target();
    void clipChanged() { m_known = false; } // also after another bitmap was selected

private:
    DrawTarget m_target;
    unsigned m_layout = 0;
    bool m_known = false;
};

Context* contextOf(HDC); // null for an empty or dead handle

// Calls draw(surface, y, left, right) for every row of every piece of `area` (client coordinates) that may be drawn on.
template <class Draw>
void forVisible(Context& context, const RECT& area, Draw draw)
{
    const DrawTarget& target = context.target();
    if (!target.surface)
        return;
    RECT wanted = moved(area, target.origin.x, target.origin.y);
    for (const RECT& piece : target.visible.rects()) {
        RECT r = common(piece, wanted);
        if (isEmpty(r))
            continue;
        for (LONG y = r.top; y < r.bottom; ++y)
            draw(*target.surface, y, r.left, r.right);
        if (context.kind == Context::Window)
            target.surface->change(r);
    }
}

HBRUSH greyBrush(int value); // made once for each value; never delete it
void fillArea(Context&, const RECT&, const DrawObject& brush);
// Texts whose middle lies in the visible part of `area` are painted over.
void removeTexts(Context&, const RECT& area);
// Notes a text that was drawn in `area`, unless its middle is hidden.
void noteText(Context&, const RECT& area, std::string utf8);

// A window's context for a while.
class ClientContext
{
public:
    explicit ClientContext(HWND window) : m_window(window), m_context(GetDC(window)) {}
    ~ClientContext() { ReleaseDC(m_window, m_context); }
    ClientContext(const ClientContext&) = delete;
    ClientContext& operator=(const ClientContext&) = delete;
    operator HDC() const { return m_context; }

private:
    HWND m_window;
    HDC m_context;
};

// The same for a paint pass.
class PaintContext
{
public:
    explicit PaintContext(HWND window) : m_window(window) { BeginPaint(window, &m_paint); }
    ~PaintContext() { EndPaint(m_window, &m_paint); }
    PaintContext(const PaintContext&) = delete;
    PaintContext& operator=(const PaintContext&) = delete;
    operator HDC() const { return m_paint.hdc; }

private:
    HWND m_window;
    PAINTSTRUCT m_paint{};
};

// Selects an object for a while, and the old one back whatever happens.
class Selection
{
public:
    Selection(HDC context, HGDIOBJ object) : m_context(context), m_old(SelectObject(context, object)) {}
    ~Selection() { SelectObject(m_context, m_old); }
    Selection(const Selection&) = delete;
    Selection& operator=(const Selection&) = delete;

private:
    HDC m_context;
    HGDIOBJ m_old;
};

}
