// What the artwork is drawn with.
//
// A Picture is a bitmap in the form in which it is stored. Whole pixels (faces, bars, texts) are drawn on its context
// with the platform's own calls. Signs are Shapes: they are drawn several times as large and averaged down, so slanted
// and round edges come out smooth, while edges on whole pixels stay sharp.
//
// Places are in pixels of the finished picture, (0, 0) is its top left corner, and a pixel's middle lies at a half.
// Angles are in degrees, clockwise from 3 o'clock.
#pragma once

#include "platform/api.h"

#include <functional>
#include <string>
#include <vector>

struct Point {
    double x, y;
};
using Points = std::vector<Point>;

constexpr COLORREF grey(int level)
{
    return RGB(level, level, level);
}
COLORREF mix(COLORREF, COLORREF, double part); // part 0: the first one
Point around(Point centre, double radius, double angle);
Points arc(Point centre, double radiusX, double radiusY, double from, double to);

// The greys and colours of the user interface.
constexpr COLORREF Ground = grey(0x8C), FrameGround = grey(0x3C), Ink = grey(0x22), Paper = grey(0xFF),
                   Face = grey(0xB4), OnFace = grey(0x66), Faint = grey(0x88), OnBlue = RGB(45, 98, 232);

// A pen, brush or font of a context for a while.
class Tool
{
public:
    Tool(HDC context, HGDIOBJ tool) : m_context(context), m_old(SelectObject(context, tool)) { DeleteObject(tool); }
    ~Tool() { SelectObject(m_context, m_old); } // only now the tool goes
    Tool(const Tool&) = delete;
    Tool& operator=(const Tool&) = delete;

private:
    HDC m_context;
    HGDIOBJ m_old;
};

// A bitmap with a context to draw on.
class Bitmap
{
public:
    Bitmap(int width, int height); // black
    ~Bitmap();
    Bitmap(const Bitmap&) = delete;
    Bitmap& operator=(const Bitmap&) = delete;

    int width() const { return m_width; }
    int height() const { return m_height; }
    operator HDC() const { return m_context; }
    COLORREF colour(int x, int y) const;
    void setColour(int x, int y, COLORREF);
    void fill(int left, int top, int right, int bottom, COLORREF);
    std::string rows() const; // 24 bits a pixel, from the bottom, padded to 4 bytes

private:
    BYTE* pixel(int x, int y) const { return m_bits + (m_height - 1 - y) * pitch() + x * 3; } // blue, green, red
    int pitch() const { return (m_width * 3 + 3) / 4 * 4; }

    int m_width, m_height;
    HDC m_context;
    HBITMAP m_bitmap;
    BYTE* m_bits;
};

// How much of each pixel is covered. What follows cut() is taken away from what was drawn before it, until add().
class Shape
{
public:
    Shape(int width, int height);
    explicit Shape(const Bitmap& picture) : Shape(picture.width(), picture.height()) {} // to be painted on it

    Shape& polygon(const Points&);
    Shape& box(double left, double top, double right, double bottom);
    Shape& disc(Point centre, double radiusX, double radiusY = 0); // round without a second radius
    Shape& line(const Points&, double width);                      // blunt ends, sharp corners
    Shape& loop(const Points&, double width);                      // the same, closed
    Shape& arrowHead(Point tip, double angle, double length, double width);
    Shape& cut();
    Shape& add();

    int width() const { return m_large.width() / m_fineness; }
    int height() const { return m_large.height() / m_fineness; }
    std::vector<double> coverage() const; // 0 to 1, rows from the top

private:
    int m_fineness;
    Bitmap m_large;
};

class Picture : public Bitmap
{
public:
    Picture(int width, int height, COLORREF ground);

    void paint(const Shape&, COLORREF);
    void paint(const Shape&, const std::function<COLORREF(Point)>&);          // a colour for each pixel's middle
    void line(const std::vector<POINT>&, COLORREF);                           // one pixel wide, with its last pixel
    void stamp(int x, int y, const std::vector<std::string>& rows, COLORREF); // one pixel for each '#'
    void text(const RECT&, const std::string&, COLORREF, int cell = 13, bool bold = false, UINT flags = 0);
};

// A lit ball; `gloss` is how white its highlight is. `matter` tells its colour at a point of its surface, seen from the
// front: x to the right, y down, z towards the viewer, all within the unit ball.
struct Normal {
    double x, y, z;
};
using Matter = std::function<COLORREF(Normal)>;
void paintBall(Picture&, Point centre, double radius, double gloss, const Matter& matter);
void paintBall(Picture&, Point centre, double radius, double gloss, COLORREF);

// Letters of gold with a bevel, standing out of the picture towards the lower right. Sizes are in pixels; `cell` is the
// height of the text's line.
struct Title {
    std::string text;
    RECT area;
    int cell;
    double bevel, depth;
};
void paintTitle(Picture&, const Title&);

void writePhotos(const std::string& folder, const std::vector<std::string>& names);

// Where the finished pictures go.
class Artwork
{
public:
    struct Item {
        int type, id, width, height;
        std::string data; // as the resource file holds it
    };

    void add(int id, const Picture&);
    // Black where `black` covers a pixel, else white where `white` does or a black pixel is near, else clear.
    void addCursor(int id, POINT hotSpot, const Shape& black, const Shape* white = nullptr);
    void addIcon(int id, const Picture&, const Shape& outline);
    const std::vector<Item>& items() const { return m_items; }
    void show(int id, HDC, int x, int y) const; // a bitmap that was added

private:
    void addPixels(int type, int id, POINT hotSpot, int width, int height, const std::vector<uint32_t>& pixels);
    std::vector<Item> m_items;
};

void drawFrames(Artwork&);   // tabs, bars, panes
void drawButtons(Artwork&);  // everything that is pressed
void drawControls(Artwork&); // balls, boxes, knobs, wells, marks
void drawCursors(Artwork&);
void drawPages(Artwork&); // the help page, the about picture, the icons
