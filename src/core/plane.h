// The plane a·x + b·y + c·z + d = 0 with a unit normal. All four are 0 when it couldn't be made.
#pragma once

#include "core/array.h"
#include "core/vectors.h"

inline double lengthSquared(const Vec3& v)
{
    return dot(v, v);
}

struct Plane {
    double a = 0, b = 0, c = 0, d = 0;

    Vec3 normal() const { return {a, b, c}; }

    // Both answer 0, or -1 for points that span no plane.
    int setFromPoints(const Vec3& p0, const Vec3& p1, const Vec3& p2);
    int fitPolygon(const Array<Vec3>& points) // the average plane of a polygon's corners
    {
        return fitCorners(points.count(), [&](int i) { return points[i]; });
    }
    template <class CornerAt>
    int fitCorners(int n, CornerAt cornerAt)
    {
        Vec3 sum, centre;
        Vec3 p = n > 0 ? cornerAt(n - 1) : Vec3();
        for (int i = 0; i < n; i++) {
            const Vec3 q = cornerAt(i);
            sum += Vec3((p.z + q.z) * (p.y - q.y), (q.x + p.x) * (p.z - q.z), (q.y + p.y) * (p.x - q.x));
            centre += q;
            p = q;
        }
        return setFromNormal(sum, centre * (1.0 / std::max(n, 1)));
    }

private:
    int setFromNormal(const Vec3& normal, const Vec3& point);
};
