// What the tests of outlines measure: areas, and whether the convex pieces of a shape are sound.
#pragma once

#include "core/poly_shape.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

inline double signedArea(const Array<Vec2>& loop)
{
    double sum = 0;
    for (int i = 0; i < loop.count(); i++)
        sum += cross(loop[i], loop[(i + 1) % loop.count()]);
    return sum / 2;
}

inline double shapeArea(const PolyShape2& shape)
{
    double sum = 0;
    for (const Array<Vec2>& loop : LoopList(shape))
        sum += signedArea(loop);
    return sum;
}

inline void addOutline(PolyShape2& shape, const Array<Vec2>& loop)
{
    shape.addLoop(loop, loop);
}

struct PieceReport {
    int pieces = 0;
    int dented = 0;   // pieces that aren't convex or run clockwise
    int leftOver = 0; // links that no piece took
    double area = 0;
    double growth = 0; // links at the end for each at the start
};

// Takes the shape apart.
inline PieceReport takePieces(PolyShape2 shape, Array<Array<Vec2>>* out = nullptr)
{
    PieceReport report;
    Box2 box;
    for (const Vec2& p : shape.points)
        box.extend(p.x, p.y);
    const double extent = std::max({box.xmax - box.xmin, box.ymax - box.ymin, 1.0}), slack = 1e-8 * extent;
    const int linksBefore = shape.links.count();

    shape.buildGrid();
    Array<int> corners;
    while (shape.extractConvexPiece(corners, 256) > 0) {
        Array<Vec2> piece;
        for (int corner : corners)
            piece.append(shape.points[corner]);
        bool dented = signedArea(piece) < -slack * extent;
        const int n = piece.count();
        for (int i = 0; i < n; i++) {
            const Vec2 a = piece[(i + 1) % n] - piece[i], b = piece[(i + 2) % n] - piece[(i + 1) % n];
            dented = dented || cross(a, b) < -slack * (length(a) + length(b));
        }
        report.pieces++;
        report.dented += dented;
        report.area += signedArea(piece);
        if (out)
            out->append(piece);
    }
    for (int i = 0; i < shape.links.count(); i++)
        report.leftOver += shape.isLive(i);
    report.growth = double(shape.links.count()) / std::max(linksBefore, 1);
    return report;
}
