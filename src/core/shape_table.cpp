#include "core/shape_table.h"
#include "core/segment.h"

#include <algorithm>

void Shape2DB::clear()
{
    m_points.clear();
    m_normals.clear();
    m_texCoords.clear();
    m_polygons.clear();
}

int Shape2DB::addPoint(const Vec2& point)
{
    return m_points.append(point);
}

int Shape2DB::addNormal(const Vec2& normal)
{
    return m_normals.append(normal);
}

int Shape2DB::addTexCoord(const Vec2& texCoord)
{
    return m_texCoords.append(texCoord);
}

int Shape2DB::addPolygon(int kind, int group, int nP, const int* p, int nT, const int* t, int nN, const int* n)
{
    Shape2Polygon& polygon = m_polygons[m_polygons.addOne()];
    polygon.kind = kind;
    polygon.group = group;
    polygon.points.appendRange(p, nP);
    polygon.texCoords.appendRange(t, nT);
    polygon.normals.appendRange(n, nN);
    return m_polygons.count() - 1;
}

int Shape2DB::pointCount() const
{
    return m_points.count();
}

int Shape2DB::texCoordCount() const
{
    return m_texCoords.count();
}

int Shape2DB::normalCount() const
{
    return m_normals.count();
}

int Shape2DB::polygonCount() const
{
    return m_polygons.count();
}

const Vec2* Shape2DB::point(int i) const
{
    return m_points.at(i);
}

const Vec2* Shape2DB::texCoord(int i) const
{
    return m_texCoords.at(i);
}

const Vec2* Shape2DB::normal(int i) const
{
    return m_normals.at(i);
}

const Shape2Polygon& Shape2DB::polygon(int i) const
{
    return m_polygons[i];
}

void Shape2DB::getPolygon(int i, int* kind, int* group, int* nP, int* pOut, int* nT, int* tOut, int* nN,
                          int* nOut) const
{
    const Shape2Polygon& polygon = m_polygons[i];
    *kind = polygon.kind;
    *group = polygon.group;
    *nP = polygon.points.count();
    *nT = polygon.texCoords.count();
    *nN = polygon.normals.count();
    std::copy_n(polygon.points.begin(), *nP, pOut);
    std::copy_n(polygon.texCoords.begin(), *nT, tOut);
    std::copy_n(polygon.normals.begin(), *nN, nOut);
}

Box2& Shape2DB::polygonBounds(Box2& out, int i) const
{
    out = Box2();
    for (int point : m_polygons[i].points)
        out.extend(m_points[point].x, m_points[point].y);
    return out;
}

double Shape2DB::segmentLength(const Shape2Polygon& polygon, int corner) const
{
    return length(m_points[polygon.points[corner + 1]] - m_points[polygon.points[corner]]);
}

void Shape2DB::measurePolygon(int i)
{
    if (i < 0 || i >= m_polygons.count() || m_polygons[i].kind == Shape2Polygon::NoOutline)
        return;
    Shape2Polygon& polygon = m_polygons[i];
    polygon.length = 0;
    for (int corner = 0; corner + 1 < polygon.points.count(); corner++)
        polygon.length += segmentLength(polygon, corner);
}

Shape2DB::Place Shape2DB::nearestPlace(const Shape2Polygon& polygon, const Vec2& p) const
{
    Place best;
    double bestDistance = 1e300, before = 0;
    for (int corner = 0; corner + 1 < polygon.points.count(); corner++) {
        double t;
        const double distance =
            pointSegmentDistance(m_points[polygon.points[corner]], p, m_points[polygon.points[corner + 1]], &t);
        if (distance < bestDistance) {
            bestDistance = distance;
            best = {corner, t, before};
        }
        before += segmentLength(polygon, corner);
    }
    return best;
}

int Shape2DB::nearestPoint(int i, const Vec2& p, Vec2& outPoint, Vec2& outNormal) const
{
    const Shape2Polygon& polygon = m_polygons[i];
    if (polygon.kind == Shape2Polygon::NoOutline || polygon.points.count() == 0)
        return -1;
    const Place place = nearestPlace(polygon, p);
    const auto interpolate = [&](const Array<Vec2>& table, const Array<int>& list) {
        const auto value = [&](int corner) { return corner < list.count() ? table[list[corner]] : Vec2(); };
        return place.t > 0 ? value(place.corner) * (1 - place.t) + value(place.corner + 1) * place.t
                           : value(place.corner);
    };
    outPoint = interpolate(m_points, polygon.points);
    outNormal = unit(interpolate(m_normals, polygon.normals));
    return 0;
}

int Shape2DB::lengthFraction(int i, const Vec2& p, double* out) const
{
    const Shape2Polygon& polygon = m_polygons[i];
    if (polygon.kind == Shape2Polygon::NoOutline)
        return -1;
    *out = 0;
    if (polygon.length > 0) {
        const Place place = nearestPlace(polygon, p);
        *out = (place.before + place.t * segmentLength(polygon, place.corner)) / polygon.length;
    }
    return 0;
}

int Shape2DB::extractSpan(int i, double from, double to, Array<Vec2>& out) const
{
    if (i < 0 || i >= m_polygons.count() || m_polygons[i].kind == Shape2Polygon::NoOutline)
        return -1;
    const Shape2Polygon& polygon = m_polygons[i];
    const int segments = polygon.points.count() - 1;
    double before = 0;
    bool begun = false;
    for (int corner = 0; corner < segments; corner++) {
        const double size = segmentLength(polygon, corner);
        const bool isLast = corner + 1 == segments;
        const auto reaches = [&](double fraction) { return isLast || before + size >= fraction * polygon.length; };
        const auto pointAt = [&](double fraction) {
            const double t = size > 0 ? std::clamp((fraction * polygon.length - before) / size, 0.0, 1.0) : 0;
            return m_points[polygon.points[corner]] * (1 - t) + m_points[polygon.points[corner + 1]] * t;
        };
        if (begun)
            out.append(m_points[polygon.points[corner]]);
        if (!begun && reaches(from)) {
            out.append(pointAt(from));
            begun = true;
        }
        if (begun && reaches(to)) {
            out.append(pointAt(to));
            break;
        }
        before += size;
    }
    return 0;
}
