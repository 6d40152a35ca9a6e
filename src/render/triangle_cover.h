// Which samples of a picture a triangle covers, and what lies there.
//
// All is computed from functions that are linear on the screen, even for a triangle that reaches behind the eye, so no
// triangle is ever clipped. Two triangles with a common edge compute exactly opposite values along it: each sample
// belongs to one of them.
#pragma once

#include "render/render_view.h"

#include <algorithm>
#include <cmath>

// A point in pixels, times w: its distance from the eye, or 1 in a parallel view
struct CoverPoint {
    double x = 0, y = 0, w = 1, distance = 0;

    CoverPoint() = default;
    CoverPoint(const RenderView& view, const Vec3& eyePoint)
        : w(view.perspective ? -eyePoint.z : 1), distance(-eyePoint.z)
    {
        x = (eyePoint.x - view.left * w) / (view.right - view.left) * view.width;
        y = (eyePoint.y - view.bottom * w) / (view.top - view.bottom) * view.height;
    }
};

// Where the point lies on the screen that divides the way from a to b in space
inline Vec2 mixPoints(const CoverPoint& a, const CoverPoint& b, double t)
{
    const double w = a.w + t * (b.w - a.w);
    return Vec2{a.x + t * (b.x - a.x), a.y + t * (b.y - a.y)} * (1 / w);
}

// In pixels; everywhere for what reaches before the near distance, nowhere for what lies wholly there
struct CoverBounds {
    double xmin = 1e30, xmax = -1e30, ymin = 1e30, ymax = -1e30;

    void add(const RenderView& view, const CoverPoint& p)
    {
        if (view.perspective && p.distance < view.nearClip) {
            m_isCut = true;
            return;
        }
        const double x = p.x / p.w, y = p.y / p.w;
        xmin = std::min(xmin, x);
        xmax = std::max(xmax, x);
        ymin = std::min(ymin, y);
        ymax = std::max(ymax, y);
    }
    void finish()
    {
        if (m_isCut && xmin <= xmax)
            xmin = ymin = -1e30, xmax = ymax = 1e30;
    }

private:
    bool m_isCut = false;
};

// The samples of a part of the picture, row after row
struct SampleGrid {
    int x, y, width, height; // in pixels, from the lower left corner of the picture
    int samples;             // along a pixel
    double offset;           // of a sample within its share of the pixel: 0.5 is the middle

    int columns() const { return width * samples; }
    int count() const { return width * height * samples * samples; }
    double placeX(int column) const { return x + (column + offset) / samples; }
    double placeY(int row) const { return y + (row + offset) / samples; }
};

class TriangleCover
{
public:
    // `retreat`: the triangle lies further from the eye, by its depth slope over so many pixels.
    TriangleCover(const RenderView& view, const CoverPoint& p0, const CoverPoint& p1, const CoverPoint& p2,
                  double retreat = 0)
    {
        const CoverPoint* points[3] = {&p0, &p1, &p2};
        for (int i = 0; i < 3; i++) { // edge i lies opposite to corner i
            const CoverPoint &from = *points[(i + 1) % 3], &to = *points[(i + 2) % 3];
            m_edges[i] = {from.y * to.w - from.w * to.y, from.w * to.x - from.x * to.w, from.x * to.y - from.y * to.x};
        }
        const double volume = p0.x * m_edges[0].a + p0.y * m_edges[0].b + p0.w * m_edges[0].c;
        if (!(std::abs(volume) > 0) || !std::isfinite(volume))
            return;
        m_scale = 1 / std::abs(volume);
        for (int i = 0; i < 3; i++) {
            Linear& edge = m_edges[i];
            if (volume < 0)
                edge = {-edge.a, -edge.b, -edge.c};
            // Of the distance's reciprocal; in a parallel view of the negative distance
            const double share = view.perspective ? m_scale : -m_scale * points[i]->distance;
            m_key = {m_key.a + share * edge.a, m_key.b + share * edge.b, m_key.c + share * edge.c};
        }
        m_key.c -= retreat * std::max(std::abs(m_key.a), std::abs(m_key.b));
        for (const CoverPoint* point : points)
            m_bounds.add(view, *point);
        m_bounds.finish();
    }

    // The weights of corners 0 and 1 at a place on the screen. Nothing changes where the triangle's plane isn't seen.
    void weightsAt(const Vec2& place, Vec2& weights) const
    {
        const double e0 = m_edges[0].at(place), e1 = m_edges[1].at(place), sum = e0 + e1 + m_edges[2].at(place);
        if (m_scale > 0 && sum > 0)
            weights = {e0 / sum, e1 / sum};
    }

    // Calls visit(sample, key) for each sample between the clip distances. The key grows towards the eye: it is 1 /
    // distance, or -distance in a parallel view.
    template <class Visit>
    void visit(const SampleGrid& grid, const RenderView& view, Visit visit) const
    {
        if (!(m_scale > 0))
            return;
        const double farKey = view.perspective ? 1 / view.farClip : -view.farClip;
        const double nearKey = view.perspective ? 1 / view.nearClip : -view.nearClip;
        const auto index = [&](double place, int start, int count) { // the sample before or at a place
            return int(std::clamp((place - start) * grid.samples - grid.offset, -1.0, double(count)));
        };
        const int rows = grid.height * grid.samples, columns = grid.columns();
        const int lastRow = std::min(index(m_bounds.ymax, grid.y, rows) + 1, rows - 1);
        for (int row = std::max(index(m_bounds.ymin, grid.y, rows), 0); row <= lastRow; row++) {
            const double y = grid.placeY(row);
            double left = m_bounds.xmin, right = m_bounds.xmax, base[3];
            for (int i = 0; i < 3; i++) {
                base[i] = m_edges[i].b * y + m_edges[i].c;
                if (m_edges[i].a > 0)
                    left = std::max(left, -base[i] / m_edges[i].a);
                else if (m_edges[i].a < 0)
                    right = std::min(right, -base[i] / m_edges[i].a);
            }
            const double keyBase = m_key.b * y + m_key.c;
            // One more at both ends: the tests decide.
            const int last = std::min(index(right, grid.x, columns) + 1, columns - 1);
            for (int column = std::max(index(left, grid.x, columns), 0); column <= last; column++) {
                const double x = grid.placeX(column);
                if (!m_edges[0].holds(x, base[0]) || !m_edges[1].holds(x, base[1]) || !m_edges[2].holds(x, base[2]))
                    continue;
                const double key = m_key.a * x + keyBase;
                if (key >= farKey && key <= nearKey)
                    visit(row * columns + column, float(key));
            }
        }
    }

private:
    struct Linear {
        double a = 0, b = 0, c = 0;

        double at(const Vec2& p) const { return a * p.x + (b * p.y + c); }
        // Inside the edge; of what lies on it, one of both sides gets it.
        bool holds(double x, double base) const
        {
            const double value = a * x + base;
            return value > 0 || (value == 0 && (a > 0 || (a == 0 && b > 0)));
        }
    };

    Linear m_edges[3];  // 0 at the edge, above it inside
    double m_scale = 0; // 0: the triangle has no area
    Linear m_key;
    CoverBounds m_bounds;
};
