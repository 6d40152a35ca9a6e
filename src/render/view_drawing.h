// Draws an OpenGL view: its ground, and the lines and marks under and over the scene.
//
// Places are in pixels from the lower left corner. The middle of a pixel lies at a half.
#pragma once

#include "core/color.h"
#include "core/vectors.h"
#include "ui/gl_context.h"

#include <memory>
#include <vector>

class qvGLWindow;
struct RenderView;

class ViewDrawing
{
public:
    // Fills the window with its background. Without OpenGL that is all.
    ViewDrawing(qvGLWindow& window, const ColorF& background);
    ~ViewDrawing(); // shows what was drawn
    ViewDrawing(const ViewDrawing&) = delete;
    ViewDrawing& operator=(const ViewDrawing&) = delete;

    explicit operator bool() const { return m_guard && bool(*m_guard); } // false: there is nothing to draw in
    int width = 0, height = 0;

    void fill(const Vec2& low, const Vec2& high, const ColorF& color) const;
    void checkers(const Vec2& low, const Vec2& high) const; // white and light grey
    void picture(const Vec2& low, const Vec2& high, unsigned texture) const;
    void lines(const std::vector<Vec2>& points, const ColorF& color, float thickness) const; // joined
    void circle(const Vec2& middle, double radius, const ColorF& color, float thickness) const;
    void square(const Vec2& middle, double side, const ColorF& color, bool isHollow = false) const;
    void ball(const Vec2& middle, int bitmapId) const; // a round picture of the resources

    // One pixel wide: dark with a light line beside it, so that it stands out on any ground
    void thinLine(const Vec2& from, const Vec2& to, double alpha = 1) const;
    void thinFrame(const Vec2& low, const Vec2& high) const;
    // Between two points of the world
    void thinLine(const RenderView& view, const Vec3& from, const Vec3& to, double alpha = 1) const;

private:
    GLContext m_context;
    std::unique_ptr<GLContextGuard> m_guard;
};
