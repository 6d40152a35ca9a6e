#include "render/view_drawing.h"

#include "images/image.h"
#include "render/render_view.h"
#include "ui/device.h"
#include "ui/float_color.h"
#include "ui/gl_window.h"

#include <algorithm>
#include <cmath>

ViewDrawing::ViewDrawing(qvGLWindow& window, const ColorF& background) : m_context(window.context())
{
    const qvRect area = window.clientRect();
    if (window.isHidden() || area.width() < 1 || area.height() < 1)
        return;
    if (!m_context || !glCapability()) {
        qvDevice(&window).fillRect(area, toUiColor(background));
        return;
    }
    m_guard = std::make_unique<GLContextGuard>(m_context);
    if (!*this)
        return;
    width = area.width();
    height = area.height();
    glViewport(0, 0, width, height);
    glClearColor(background.r, background.g, background.b, 1);
    glClear(GL_COLOR_BUFFER_BIT);
    glMatrixMode(GL_MODELVIEW);
    glLoadIdentity();
    glMatrixMode(GL_PROJECTION);
    glLoadIdentity();
    glOrtho(0, width, 0, height, -1, 1);
    glEnable(GL_BLEND);
    glBlendFunc(GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
}

ViewDrawing::~ViewDrawing()
{
    if (*this)
        SwapBuffers(m_context.device);
}

// ---- Shapes

static void setColor(const ColorF& c)
{
    glColor4f(c.r * c.a, c.g * c.a, c.b * c.a, c.a);
}

void ViewDrawing::fill(const Vec2& low, const Vec2& high, const ColorF& color) const
{
    setColor(color);
    glRectd(low.x, low.y, high.x, high.y);
}

void ViewDrawing::checkers(const Vec2& low, const Vec2& high) const
{
    static constexpr double side = 8;
    fill(low, high, {1, 1, 1, 1});
    for (int row = 0; low.y + row * side < high.y; row++)
        for (int column = row % 2; low.x + column * side < high.x; column += 2) {
            const Vec2 corner = low + Vec2{column * side, row * side};
            fill(corner, {std::min(corner.x + side, high.x), std::min(corner.y + side, high.y)}, {0.8f, 0.8f, 0.8f, 1});
        }
}

void ViewDrawing::picture(const Vec2& low, const Vec2& high, unsigned texture) const
{
    setColor({1, 1, 1, 1});
    glBindTexture(GL_TEXTURE_2D, texture);
    glEnable(GL_TEXTURE_2D);
    glBegin(GL_QUADS);
    for (const Vec2& corner : {Vec2{0, 0}, Vec2{1, 0}, Vec2{1, 1}, Vec2{0, 1}}) {
        glTexCoord2d(corner.x, corner.y);
        glVertex2d(corner.x ? high.x : low.x, corner.y ? high.y : low.y);
    }
    glEnd();
    glDisable(GL_TEXTURE_2D);
}

void ViewDrawing::lines(const std::vector<Vec2>& points, const ColorF& color, float thickness) const
{
    setColor(color);
    glLineWidth(thickness);
    glBegin(GL_LINE_STRIP);
    for (const Vec2& p : points)
        glVertex2d(p.x, p.y);
    glEnd();
    glLineWidth(1);
}

void ViewDrawing::circle(const Vec2& middle, double radius, const ColorF& color, float thickness) const
{
    std::vector<Vec2> points;
    for (int i = 0; i <= 32; i++)
        points.push_back(middle + Vec2{std::cos(i * M_PI / 16), std::sin(i * M_PI / 16)} * radius);
    lines(points, color, thickness);
}

void ViewDrawing::square(const Vec2& middle, double side, const ColorF& color, bool isHollow) const
{
    const Vec2 low{std::round(middle.x - side / 2), std::round(middle.y - side / 2)}, high = low + Vec2{side, side};
    if (!isHollow)
        fill(low, high, color);
    else
        lines({low + Vec2{0.5, 0.5},
               {high.x - 0.5, low.y + 0.5},
               high - Vec2{0.5, 0.5},
               {low.x + 0.5, high.y - 0.5},
               low + Vec2{0.5, 0.5}},
              color, 1);
}

void ViewDrawing::ball(const Vec2& middle, int bitmapId) const
{
    const RasterImage image(0, bitmapId);
    const double radius = image.width() / 2.0;
    std::vector<float> pixels;
    for (int y = image.height() - 1; y >= 0; y--) // top row first
        for (int x = 0; x < image.width(); x++) {
            ColorF color;
            image.getColor(x, y, color);
            const float a = float(std::clamp(radius - length({x + 0.5 - radius, y + 0.5 - radius}) + 0.5, 0.0, 1.0));
            pixels.insert(pixels.end(), {color.r * a, color.g * a, color.b * a, a});
        }
    // A place outside the view would suppress the whole picture: it is reached by a step from within.
    glRasterPos2i(0, 0);
    glBitmap(0, 0, 0, 0, float(std::round(middle.x - radius)), float(std::round(middle.y - radius)), nullptr);
    glDrawPixels(image.width(), image.height(), GL_RGBA, GL_FLOAT, pixels.data());
}

// ---- Thin lines

void ViewDrawing::thinLine(const Vec2& from, const Vec2& to, double alpha) const
{
    const Vec2 way = to - from, beside = std::abs(way.x) > std::abs(way.y) ? Vec2{0, -1} : Vec2{1, 0};
    lines({from + beside, to + beside}, {1, 1, 1, float(alpha)}, 1);
    lines({from, to}, {0, 0, 0, float(alpha)}, 1);
}

void ViewDrawing::thinFrame(const Vec2& low, const Vec2& high) const
{
    const Vec2 corners[] = {low, {high.x, low.y}, high, {low.x, high.y}};
    for (int i = 0; i < 4; i++)
        thinLine(corners[i], corners[(i + 1) % 4]);
}

void ViewDrawing::thinLine(const RenderView& view, const Vec3& from, const Vec3& to, double alpha) const
{
    const double nearest = view.perspective ? std::max(view.nearClip, 1.0) : -1e30;
    Vec3 a = from * view.toEye, b = to * view.toEye;
    if (-a.z < nearest && -b.z < nearest)
        return;
    const Vec3 cut = a + (b - a) * ((nearest + a.z) / (a.z - b.z)); // where the line crosses it
    a = -a.z < nearest ? cut : a;
    b = -b.z < nearest ? cut : b;
    const Vec3 start = view.project(a), end = view.project(b);
    thinLine(Vec2{start.x, start.y}, Vec2{end.x, end.y}, alpha);
}
