#include "core/vectors.h"

#include <algorithm>
#include <cmath>

bool Vec2::differs(const Vec2& other) const
{
    return std::abs(x - other.x) >= 1e-6 || std::abs(y - other.y) >= 1e-6;
}

void normalizeVec3(Vec3& out, const Vec3& v, double* oldLength)
{
    const double size = length(v);
    if (oldLength)
        *oldLength = size;
    out = size > 0 ? Vec3(v.x / size, v.y / size, v.z / size) : v;
}

void normalizeVec3f(Vec3f& out, const Vec3f& v, float* oldLength)
{
    Vec3 unit;
    double size;
    normalizeVec3(unit, Vec3(v), &size);
    if (oldLength)
        *oldLength = float(size);
    out = Vec3f(unit);
}

double wrapDegrees(double angle)
{
    if (!std::isfinite(angle))
        return 0;
    const double rest = std::fmod(angle, 360);
    const double wrapped = rest < 0 ? rest + 360 : rest;
    return wrapped < 360 ? wrapped + 0.0 : 0; // a tiny negative angle rounds up to 360
}

static void extendAxis(double& min, double& max, double value)
{
    min = std::min(min, value);
    max = std::max(max, value);
}

void Box2::extend(double x, double y)
{
    extendAxis(xmin, xmax, x);
    extendAxis(ymin, ymax, y);
}

void Box3::extend(const Vec3& p)
{
    extendAxis(xmin, xmax, p.x);
    extendAxis(ymin, ymax, p.y);
    extendAxis(zmin, zmax, p.z);
}

void Box3::merge(const Box3& box)
{
    xmin = std::min(xmin, box.xmin);
    xmax = std::max(xmax, box.xmax);
    ymin = std::min(ymin, box.ymin);
    ymax = std::max(ymax, box.ymax);
    zmin = std::min(zmin, box.zmin);
    zmax = std::max(zmax, box.zmax);
}

void Box3::corners(Vec3 out[8]) const
{
    for (int i = 0; i < 8; i++)
        out[i] = Vec3(i & 1 ? xmax : xmin, i & 2 ? ymax : ymin, i & 4 ? zmax : zmin);
}
