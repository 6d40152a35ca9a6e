// Points and rectangles in whole pixels; y grows downwards.
#pragma once

#include "platform/api.h"

class qvPoint
{
public:
    constexpr qvPoint() = default;
    constexpr qvPoint(int x, int y) : m_x(x), m_y(y) {}
    constexpr qvPoint(const POINT& p) : m_x(p.x), m_y(p.y) {}

    constexpr int x() const { return m_x; }
    constexpr int y() const { return m_y; }
    constexpr void set(int x, int y) { m_x = x, m_y = y; }
    constexpr void offset(int dx, int dy) { m_x += dx, m_y += dy; }
    constexpr bool operator==(const qvPoint&) const = default;

    constexpr POINT toPOINT() const { return {m_x, m_y}; }

private:
    int m_x = 0, m_y = 0;
};

class qvRect
{
public:
    // What stays where it is when a size changes: left or top edge, right or bottom edge, the middle.
    enum Anchor { Near, Far, Middle };

    constexpr qvRect() = default;
    constexpr qvRect(int left, int top, int right, int bottom)
        : m_left(left), m_top(top), m_right(right), m_bottom(bottom)
    {
    }
    constexpr qvRect(const RECT& r) : qvRect(r.left, r.top, r.right, r.bottom) {}

    constexpr int left() const { return m_left; }
    constexpr int top() const { return m_top; }
    constexpr int right() const { return m_right; }
    constexpr int bottom() const { return m_bottom; }
    constexpr int width() const { return m_right - m_left; }
    constexpr int height() const { return m_bottom - m_top; }
    constexpr int area() const { return width() * height(); }
    constexpr int centerX() const { return m_left + width() / 2; }
    constexpr int centerY() const { return m_top + height() / 2; }
    constexpr bool operator==(const qvRect&) const = default;

    constexpr void set(int left, int top, int right, int bottom) { *this = qvRect(left, top, right, bottom); }
    constexpr void setXYWH(int x, int y, int w, int h) { *this = qvRect(x, y, x + w, y + h); }
    constexpr void setLeft(int x) { m_left = x; }
    constexpr void setTop(int y) { m_top = y; }
    constexpr void setRight(int x) { m_right = x; }
    constexpr void setBottom(int y) { m_bottom = y; }
    void setWidth(int w, Anchor anchor = Near);
    void setHeight(int h, Anchor anchor = Near);
    void growWidth(int d, Anchor anchor = Near) { setWidth(width() + d, anchor); }
    void growHeight(int d, Anchor anchor = Near) { setHeight(height() + d, anchor); }
    constexpr void inset(int dx, int dy) { m_left += dx, m_right -= dx, m_top += dy, m_bottom -= dy; }

    constexpr void offset(int dx, int dy) { m_left += dx, m_right += dx, m_top += dy, m_bottom += dy; }
    constexpr void moveTo(int x, int y) { offset(x - m_left, y - m_top); }
    constexpr void moveLeftTo(int x) { offset(x - m_left, 0); }
    constexpr void moveTopTo(int y) { offset(0, y - m_top); }
    constexpr void moveToOrigin() { moveTo(0, 0); }
    constexpr void centerOn(int x, int y) { offset(x - centerX(), y - centerY()); }

    void unite(const qvRect& other);     // the smallest rectangle around both; an empty one counts too
    void intersect(const qvRect& other); // 0, 0, 0, 0 when they have no pixel in common

    constexpr bool contains(const qvPoint& p) const // the right and bottom edges count as inside
    {
        return m_left <= p.x() && p.x() <= m_right && m_top <= p.y() && p.y() <= m_bottom;
    }
    bool intersectsLine(const qvPoint& from, const qvPoint& to) const; // edges count here too

    constexpr RECT toRECT() const { return {m_left, m_top, m_right, m_bottom}; }

private:
    int m_left = 0, m_top = 0, m_right = 0, m_bottom = 0;
};
