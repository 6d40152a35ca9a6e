#include "scene/frustum.h"

#include <utility>

static double sideOf(const Plane& plane, const Vec3& p)
{
    return dot(plane.normal(), p) + plane.d;
}

ViewFrustum::ViewFrustum(const Vec3 corners[8])
{
    static const int sides[6][3] = {{1, 0, 2}, {7, 6, 4}, {6, 2, 0}, {7, 5, 1}, {5, 4, 0}, {7, 3, 2}};
    Vec3 middle;
    for (int i = 0; i < 8; i++)
        middle += corners[i] * 0.125;
    for (int i = 0; i < 6; i++) {
        Plane& plane = m_planes[i];
        plane.setFromPoints(corners[sides[i][0]], corners[sides[i][1]], corners[sides[i][2]]);
        if (sideOf(plane, middle) > 0)
            plane = {-plane.a, -plane.b, -plane.c, -plane.d};
    }
}

bool ViewFrustum::clipPolygon(const Array<Vec3>& points) const
{
    Array<Vec3> rest = points, cut;
    for (const Plane& plane : m_planes) {
        cut.clear();
        for (int i = 0; i < rest.count(); i++) {
            const Vec3 &p = rest[i ? i - 1 : rest.count() - 1], &q = rest[i];
            const double atP = sideOf(plane, p), atQ = sideOf(plane, q);
            if (atP * atQ < 0)
                cut.append(p + (q - p) * (atP / (atP - atQ)));
            if (atQ < 0)
                cut.append(q);
        }
        if (cut.count() < 3)
            return false;
        std::swap(rest, cut);
    }
    return true;
}

bool ViewFrustum::meshIntersects(const GeometryInterface* mesh) const
{
    if (!mesh)
        return false;
    constexpr int AllPlanes = 63;
    Array<unsigned char> inside; // per vertex, a bit for each plane on whose inner side it is
    inside.setCount(mesh->vertexCount());
    int any = 0;
    for (int i = 0; i < inside.count(); i++) {
        Vec3 p;
        mesh->getVertex(p, i);
        for (int k = 0; k < 6; k++)
            inside[i] |= (sideOf(m_planes[k], p) <= 0) << k;
        if (inside[i] == AllPlanes)
            return true;
        any |= inside[i];
    }
    if (any != AllPlanes)
        return false;

    PolygonRecord polygon;
    Array<Vec3> corners;
    for (int i = 0; i < mesh->polygonCount(); i++) {
        readPolygon(*mesh, i, polygon);
        any = 0;
        corners.clear();
        for (int vertex : polygon.positions) {
            any |= inside[vertex];
            mesh->getVertex(corners[corners.addOne()], vertex);
        }
        if (any == AllPlanes && clipPolygon(corners))
            return true;
    }
    return false;
}
