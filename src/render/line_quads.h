// The lines of WIREFRAME and HIDDENLINE materials, made once for the software and the OpenGL path.
#pragma once

#include "core/vectors.h"

#include <vector>

struct RenderItem;
struct RenderView;

// An edge as a flat quad on the screen, half the line's width to each side and beyond each end.
struct LineQuad {
    Vec3f corners[4]; // in eye coordinates: left and right of the start, right and left of the end

    // The edge goes from one vertex of the mesh to another; the near distance may have cut it to this part. It counts
    // as a piece of the triangle given.
    int start = 0, end = 0;
    float cutStart = 0, cutEnd = 1;
    int polygon = 0, triangle = 0;

    // A point of the quad is shaded as the nearest one of the edge. `along` grows evenly in the picture, from the
    // first two corners to the last two: it is 0 and 1 at the ends of the edge, and less and more beyond them.
    float along[2] = {0, 1};
    float distance[2] = {1, 1};             // of both ends in a perspective view, else 1
    double placeOnEdge(double along) const; // from 0 at `start` to 1 at `end`
    double alongAt(const RenderView& view, const Vec2& pixel) const;
};

// At `samples` × `samples` a pixel no line is thinner than one sample.
void buildLineQuads(const RenderItem& item, const RenderView& view, int samples, std::vector<LineQuad>& out);
