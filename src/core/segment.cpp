#include "core/segment.h"

#include <algorithm>
#include <cmath>

void Segment2::set(const Vec2& p, const Vec2& q)
{
    origin = p;
    direction = q - p;
    normal = lengthSquared() > 0.00001 ? unit(leftOf(direction)) : Vec2{1, 0};
    c = -dot(normal, origin);
}

double Segment2::projectParameter(const Vec2& p) const
{
    const double size = lengthSquared();
    return size > 0 ? dot(direction, p - origin) / size : 0;
}

void Segment2::offsetCopy(Segment2& out, double distance) const
{
    out = *this;
    out.origin = origin + normal * distance;
    out.c = -dot(normal, out.origin);
}

bool Segment2::intersectSegment(const Segment2& other, double* t) const
{
    const double d0 = signedDistance(other.origin), d1 = signedDistance(other.pointAt(1));
    if (d0 == d1)
        return false;
    const double along = d0 / (d0 - d1);
    if (along < 0 || along > 1)
        return false;

    const double e0 = other.signedDistance(origin), e1 = other.signedDistance(pointAt(1));
    if (std::abs(e0 - e1) < 0.00001)
        return false;
    const double place = e0 / (e0 - e1);
    if (place < 0 || place > 1)
        return false;
    if (t)
        *t = place;
    return true;
}

bool Segment2::intersectLine(const Segment2& other, Vec2& point) const
{
    const double e0 = other.signedDistance(origin), e1 = other.signedDistance(pointAt(1));
    if (std::abs(e0 - e1) < 0.00001)
        return false;
    point = pointAt(e0 / (e0 - e1));
    return true;
}

double pointSegmentDistance(const Vec2& a, const Vec2& p, const Vec2& b, double* t)
{
    const Vec2 way = b - a;
    const double size = dot(way, way);
    *t = size < 0.001 ? 0 : std::clamp(dot(way, p - a) / size, 0.0, 1.0);
    return length(a + way * *t - p);
}
