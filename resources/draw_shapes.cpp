// Bitmaps, smooth shapes and lit balls.
#include "draw.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace
{

double dot(Normal a, Normal b)
{
    return a.x * b.x + a.y * b.y + a.z * b.z;
}

// The outline of a line's left side, at half its width: one point for each of the line's own.
Points leftSide(const Points& line, double half, bool closed)
{
    Points side;
    size_t count = line.size();
    auto direction = [&](size_t from) { // of the piece that starts there
        Point a = line[from % count], b = line[(from + 1) % count];
        double length = std::hypot(b.x - a.x, b.y - a.y);
        return Point{(b.x - a.x) / length, (b.y - a.y) / length};
    };
    for (size_t i = 0; i < count; i++) {
        Point in = direction(i || closed ? i + count - 1 : 0), out = direction(i + 1 < count || closed ? i : count - 2);
        double corner = half / (1 + in.x * out.x + in.y * out.y);
        side.push_back({line[i].x + (in.y + out.y) * corner, line[i].y - (in.x + out.x) * corner});
    }
    return side;
}

}

COLORREF mix(COLORREF a, COLORREF b, double part)
{
    auto channel = [&](BYTE from, BYTE to) { return int(std::lround(from + (to - from) * std::clamp(part, 0., 1.))); };
    return RGB(channel(GetRValue(a), GetRValue(b)), channel(GetGValue(a), GetGValue(b)),
               channel(GetBValue(a), GetBValue(b)));
}

Point around(Point centre, double radius, double angle)
{
    return arc(centre, radius, radius, angle, angle)[0];
}

Points arc(Point centre, double radiusX, double radiusY, double from, double to)
{
    Points points;
    int steps = int(std::abs(to - from) / 5) + 1;
    for (int i = 0; i <= steps; i++) {
        double angle = (from + (to - from) * i / steps) * std::numbers::pi / 180;
        points.push_back({centre.x + radiusX * std::cos(angle), centre.y + radiusY * std::sin(angle)});
    }
    return points;
}

// ---- Bitmap

Bitmap::Bitmap(int width, int height) : m_width(width), m_height(height), m_context(CreateCompatibleDC(nullptr))
{
    BITMAPINFO info{};
    info.bmiHeader.biSize = sizeof info.bmiHeader;
    info.bmiHeader.biWidth = width;
    info.bmiHeader.biHeight = height;
    info.bmiHeader.biPlanes = 1;
    info.bmiHeader.biBitCount = 24;
    void* bits = nullptr;
    m_bitmap = CreateDIBSection(m_context, &info, DIB_RGB_COLORS, &bits, nullptr, 0);
    m_bits = static_cast<BYTE*>(bits);
    SelectObject(m_context, m_bitmap);
}

Bitmap::~Bitmap()
{
    DeleteDC(m_context);
    DeleteObject(m_bitmap);
}

COLORREF Bitmap::colour(int x, int y) const
{
    const BYTE* p = pixel(x, y);
    return RGB(p[2], p[1], p[0]);
}

void Bitmap::setColour(int x, int y, COLORREF colour)
{
    BYTE* p = pixel(x, y);
    p[0] = GetBValue(colour);
    p[1] = GetGValue(colour);
    p[2] = GetRValue(colour);
}

void Bitmap::fill(int left, int top, int right, int bottom, COLORREF colour)
{
    RECT area{left, top, right, bottom};
    HBRUSH brush = CreateSolidBrush(colour);
    FillRect(m_context, &area, brush);
    DeleteObject(brush);
}

std::string Bitmap::rows() const
{
    return {reinterpret_cast<const char*>(m_bits), size_t(pitch()) * m_height};
}

// ---- Shape

Shape::Shape(int width, int height) : m_fineness(width > 100 ? 3 : 8), m_large(width * m_fineness, height * m_fineness)
{
    SelectObject(m_large, GetStockObject(NULL_PEN));
    add();
}

Shape& Shape::add()
{
    SelectObject(m_large, GetStockObject(WHITE_BRUSH));
    return *this;
}

Shape& Shape::cut()
{
    SelectObject(m_large, GetStockObject(BLACK_BRUSH));
    return *this;
}

Shape& Shape::polygon(const Points& points)
{
    std::vector<POINT> fine;
    for (Point p : points)
        fine.push_back({LONG(std::lround(p.x * m_fineness)), LONG(std::lround(p.y * m_fineness))});
    Polygon(m_large, fine.data(), int(fine.size()));
    return *this;
}

Shape& Shape::box(double left, double top, double right, double bottom)
{
    return polygon({{left, top}, {right, top}, {right, bottom}, {left, bottom}});
}

Shape& Shape::disc(Point centre, double radiusX, double radiusY)
{
    return polygon(arc(centre, radiusX, radiusY ? radiusY : radiusX, 0, 360));
}

Shape& Shape::line(const Points& points, double width)
{
    Points outline = leftSide(points, width / 2, false), back = leftSide(points, -width / 2, false);
    outline.insert(outline.end(), back.rbegin(), back.rend());
    return polygon(outline);
}

Shape& Shape::loop(const Points& points, double width)
{
    Points outline = leftSide(points, width / 2, true), inner = leftSide(points, -width / 2, true);
    outline.push_back(outline[0]); // the seam is walked twice, so it covers nothing
    outline.push_back(inner[0]);
    outline.insert(outline.end(), inner.rbegin(), inner.rend());
    return polygon(outline);
}

Shape& Shape::arrowHead(Point tip, double angle, double length, double width)
{
    Point foot = around(tip, length, angle + 180);
    return polygon({tip, around(foot, width / 2, angle + 90), around(foot, width / 2, angle - 90)});
}

std::vector<double> Shape::coverage() const
{
    Bitmap small(width(), height());
    StretchBlt(small, 0, 0, width(), height(), m_large, 0, 0, m_large.width(), m_large.height(), SRCCOPY);
    std::vector<double> covered;
    for (int y = 0; y < height(); y++)
        for (int x = 0; x < width(); x++)
            covered.push_back(GetGValue(small.colour(x, y)) / 255.);
    return covered;
}

// ---- Picture

Picture::Picture(int width, int height, COLORREF ground) : Bitmap(width, height)
{
    fill(0, 0, width, height, ground);
}

void Picture::paint(const Shape& shape, COLORREF colour)
{
    paint(shape, [=](Point) { return colour; });
}

void Picture::paint(const Shape& shape, const std::function<COLORREF(Point)>& colourAt)
{
    std::vector<double> covered = shape.coverage();
    for (int y = 0; y < height(); y++)
        for (int x = 0; x < width(); x++)
            if (double part = covered[size_t(y) * width() + x]; part > 0)
                setColour(x, y, mix(colour(x, y), colourAt({x + 0.5, y + 0.5}), part));
}

void Picture::line(const std::vector<POINT>& points, COLORREF colour)
{
    Tool pen(*this, CreatePen(PS_SOLID, 1, colour));
    Polyline(*this, points.data(), int(points.size()));
    setColour(points.back().x, points.back().y, colour);
}

void Picture::stamp(int x, int y, const std::vector<std::string>& rows, COLORREF colour)
{
    for (int i = 0; i < int(rows.size()); i++)
        for (int j = 0; j < int(rows[i].size()); j++)
            if (rows[i][j] == '#')
                setColour(x + j, y + i, colour);
}

void Picture::text(const RECT& area, const std::string& text, COLORREF colour, int cell, bool bold, UINT flags)
{
    Tool font(*this, CreateFont(cell, 0, 0, 0, bold ? FW_BOLD : FW_NORMAL, 0, 0, 0, DEFAULT_CHARSET, OUT_DEFAULT_PRECIS,
                                CLIP_DEFAULT_PRECIS, DEFAULT_QUALITY, DEFAULT_PITCH, "MS Sans Serif"));
    SetBkMode(*this, TRANSPARENT);
    SetTextColor(*this, colour);
    RECT place = area;
    DrawText(*this, text.c_str(), int(text.size()), &place, flags | DT_NOPREFIX);
}

void paintBall(Picture& picture, Point centre, double radius, double gloss, COLORREF colour)
{
    paintBall(picture, centre, radius, gloss, [=](Normal) { return colour; });
}

void paintBall(Picture& picture, Point centre, double radius, double gloss, const Matter& matter)
{
    const Normal light{-0.49, -0.57, 0.66}, half{-0.27, -0.31, 0.91}; // half way between light and viewer
    Shape ball(picture);
    picture.paint(ball.disc(centre, radius), [&](Point p) {
        Normal n{(p.x - centre.x) / radius, (p.y - centre.y) / radius, 0};
        double across = std::hypot(n.x, n.y);
        if (across > 1) // the rim's pixels have their middle outside
            n = {n.x / across, n.y / across, 0};
        n.z = std::sqrt(std::max(0., 1 - n.x * n.x - n.y * n.y));
        double lit = 0.3 + 0.8 * std::max(0., dot(n, light)), shine = std::pow(std::max(0., dot(n, half)), 30);
        COLORREF colour = lit < 1 ? mix(0, matter(n), lit) : mix(matter(n), Paper, lit - 1);
        return mix(colour, Paper, gloss * shine);
    });
}
