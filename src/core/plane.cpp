#include "core/plane.h"

int Plane::setFromPoints(const Vec3& p0, const Vec3& p1, const Vec3& p2)
{
    return setFromNormal(cross(p1 - p0, p2 - p0), p0);
}

int Plane::setFromNormal(const Vec3& normal, const Vec3& point)
{
    double size;
    Vec3 n;
    normalizeVec3(n, normal, &size);
    *this = size > 0 ? Plane{n.x, n.y, n.z, -dot(n, point)} : Plane();
    return size > 0 ? 0 : -1;
}
