// The part of space that a rectangle of the picture shows, between the near and the far clip distance.
#pragma once

#include "core/mesh_table.h"
#include "core/plane.h"

class ViewFrustum
{
public:
    // The near ends of the rays through the rectangle's four corners, then their far ends: upper left, upper right,
    // lower left, lower right. A rectangle that was dragged to the left or upwards will do, and so will mirrored space.
    explicit ViewFrustum(const Vec3 corners[8]);

    // Whether any part of it lies inside. What only touches a side is outside.
    bool clipPolygon(const Array<Vec3>& points) const;
    bool meshIntersects(const GeometryInterface* mesh) const; // false for null

private:
    Plane m_planes[6]; // the inside is on the negative side
};
