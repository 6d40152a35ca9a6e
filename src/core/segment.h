// A 2D segment with its line: the line is normal · p + c = 0, and its positive side is to the left of the direction.
#pragma once

#include "core/vectors.h"

struct Segment2 {
    Vec2 origin;
    Vec2 direction; // end - origin
    Vec2 normal;    // of unit length; (1, 0) for a segment without a direction
    double c = 0;

    Segment2() = default;
    Segment2(const Vec2& p, const Vec2& q) { set(p, q); }
    void set(const Vec2& p, const Vec2& q);

    double signedDistance(const Vec2& p) const { return dot(normal, p) + c; }
    bool isOnPositiveSide(const Vec2& p) const { return signedDistance(p) >= 0; }
    double projectParameter(const Vec2& p) const; // 0 at the origin, 1 at the end
    Vec2 pointAt(double t) const { return origin + direction * t; }
    double lengthSquared() const { return dot(direction, direction); }
    void offsetCopy(Segment2& out, double distance) const; // moved to the left

    // Parallel segments never meet. t is the place along this segment and may be null.
    bool intersectSegment(const Segment2& other, double* t) const;
    bool intersectLine(const Segment2& other, Vec2& point) const; // of the two lines
};

// From p to the segment a-b; t receives the nearest place along it, 0 to 1.
double pointSegmentDistance(const Vec2& a, const Vec2& p, const Vec2& b, double* t);
