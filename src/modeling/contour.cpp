#include "modeling/contour.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace
{

bool coincide(const Vec2& a, const Vec2& b)
{
    return std::fabs(a.x - b.x) <= 0.0001 && std::fabs(a.y - b.y) <= 0.0001;
}

// Strings the curves' points together and adds a polygon wherever a run of attached curves ends.
class Flattener
{
public:
    Flattener(double creaseAngle, int group, Geo2Interface& target)
        : m_smoothCos(creaseAngle > 0 ? std::cos(std::min(creaseAngle, 180.0) * M_PI / 180) : 1), m_group(group),
          m_target(target)
    {
    }

    void addCurve(const Array<Vec2>& points, const Array<Vec2>& normals)
    {
        const int first = m_points.count() > 0 && isSmooth(normals[0]); // then it shares the vertex
        m_points.appendRange(points.begin() + first, points.count() - first);
        m_normals.appendRange(normals.begin() + first, normals.count() - first);
    }

    void endPolygon(bool closed)
    {
        int n = m_points.count();
        if (closed && n > 1 && isSmooth(m_normals[0]))
            n--;
        double total = 0, way = 0;
        for (int i = 1; i < n; i++)
            total += distance(i);
        Array<int> indexes;
        for (int i = 0; i < n; i++) {
            if (i > 0)
                way += distance(i);
            indexes.append(m_target.addPoint(m_points[i]));
            m_target.addNormal(m_normals[i]);
            m_target.addTexCoord({total > 0 ? 1 - way / total : 1, 0});
        }
        // Callers clear the target first, and every point brings one of each: the three lists are one.
        m_target.addPolygon(closed ? Shape2Polygon::Closed : Shape2Polygon::Open, m_group, n, indexes.begin(), n,
                            indexes.begin(), n, indexes.begin());
        m_points.clear();
        m_normals.clear();
    }

private:
    // Whether the outline goes on from its last point without a crease.
    bool isSmooth(const Vec2& next) const
    {
        return std::min(dot(unit(*m_normals.fromEnd(0)), unit(next)), 1.0) > m_smoothCos;
    }
    double distance(int i) const { return length(m_points[i] - m_points[i - 1]); }

    double m_smoothCos;
    int m_group;
    Geo2Interface& m_target;
    Array<Vec2> m_points, m_normals;
};

}

void CompositeCurve2::clear()
{
    curves.clear();
}

void CompositeCurve2::scale(double sx, double sy)
{
    for (Curve2& curve : curves)
        curve.scale(sx, sy);
}

void CompositeCurve2::translate(double dx, double dy)
{
    for (Curve2& curve : curves)
        curve.translate(dx, dy);
}

void CompositeCurve2::reverse()
{
    for (Curve2& curve : curves)
        curve.reverse();
    std::reverse(curves.begin(), curves.end());
}

double CompositeCurve2::length() const
{
    double total = 0;
    for (const Curve2& curve : curves)
        total += curve.length;
    return total;
}

void CompositeCurve2::detectJoins()
{
    closed = false;
    Array<Curve2*> drawn;
    for (Curve2& curve : curves) {
        curve.flags = 0;
        if (curve.pointCount())
            drawn.append(&curve);
    }
    const int n = drawn.count();
    if (n == 0)
        return;
    const CurvePoint &first = drawn[0]->points[0], &last = *drawn[n - 1]->points.fromEnd(0);
    bool betweenAnchors = first.kind == CurvePoint::Anchor && last.kind == CurvePoint::Anchor;
    if (n == 1) {
        closed = betweenAnchors && drawn[0]->pointCount() >= 3 && coincide({first.x, first.y}, {last.x, last.y});
        drawn[0]->set(Curve2::Closed, closed);
        return;
    }
    bool allJoined = true;
    for (int i = 0; i < n; i++) {
        Curve2 &curve = *drawn[i], &next = *drawn[(i + 1) % n];
        if (coincide(curve.point(curve.pointCount() - 1), next.point(0))) {
            curve.set(Curve2::AttachedTail, true);
            next.set(Curve2::AttachedHead, true);
        } else
            allJoined = false;
    }
    closed = allJoined && betweenAnchors;
}

void CompositeCurve2::cleanUp()
{
    // A damaged drawing may run the same round thousands of times, which would take minutes to unite.
    const auto repeatsLast = [&](int i) {
        return i > 0 && curves[i].type == curves[i - 1].type &&
               std::ranges::equal(curves[i].points, curves[i - 1].points);
    };
    for (int i = curves.count() - 1; i >= 0; i--)
        if ((curves[i].removeDuplicatePoints() && curves[i].type == Curve2::Empty) || repeatsLast(i))
            curves.removeRange(i, 1);
    for (int i = curves.count() - 1; i >= 0; i--) {
        Curve2& curve = curves[i];
        const Curve2& next = curves[(i + 1) % curves.count()];
        if (!curve.pointCount() || !next.pointCount())
            continue;
        int last = curve.pointCount() - 1;
        Vec2 gap = next.point(0) - curve.point(last);
        if (dot(gap, gap) < 0.1 * 0.1)
            curve.setPoint(last, next.points[0].x, next.points[0].y);
    }
    curves.reserve(curves.count());
}

void CompositeCurve2::pointAt(double t, Vec2& point, Vec2* normal) const
{
    point = {};
    const double target = t * length();
    double start = 0;
    const Curve2* last = nullptr;
    for (const Curve2& curve : curves) {
        if (!curve.pointCount())
            continue;
        if (t <= 0 || (t < 1 && curve.length > 0 && target <= start + curve.length)) {
            curve.pointAt(t <= 0 ? 0 : (target - start) / curve.length, point, normal);
            return;
        }
        start += curve.length;
        last = &curve;
    }
    if (last)
        last->pointAt(1, point, normal);
}

bool CompositeCurve2::paramOfPoint(Vec2& point, double tolerance, double& t) const
{
    double way = 0;
    for (const Curve2& curve : curves)
        if (curve.locate(point, tolerance, way)) {
            double total = length();
            t = total > 0 ? way / total : 0;
            return true;
        }
    return false;
}

void CompositeCurve2::breakParams(Array<double>& params) const
{
    double total = length(), start = 0;
    for (const Curve2& curve : curves) {
        curve.collectBreakParams(start, total, params);
        start += curve.length;
    }
}

int CompositeCurve2::flattenAdaptive(double tolerance, double creaseAngle, int contourIndex,
                                     Geo2Interface& target) const
{
    Flattener out(creaseAngle, contourIndex + 1, target);
    int last = curves.count() - 1; // the last one that can be drawn
    while (last > 0 && curves[last].isDegenerate())
        last--;
    static Array<Vec2> points, normals;
    for (int i = 0; i <= last; i++) {
        if (int result = curves[i].flattenAdaptive(tolerance, points, normals))
            return result;
        if (points.count() == 0)
            continue;
        out.addCurve(points, normals);
        const bool closedCurve = curves[i].has(Curve2::Closed);
        if (i == last || closedCurve || !curves[i].has(Curve2::AttachedTail))
            out.endPolygon(closedCurve || closed);
    }
    return 0;
}

// ---- Command text

int CompositeCurve2::write(CommandIO& io)
{
    io.print("closed %d\n", closed);
    for (Curve2& curve : curves)
        if (int result = curve.writeBlock(io))
            return result;
    return 0;
}

Registry& CompositeCurve2::keywordTable()
{
    static Registry& table = newKeywordTable({{"begin",
                                               [](CommandIO& io, CommandEnabler& object) {
                                                   char word[64];
                                                   if (io.readToken(word, sizeof word) || std::strcmp(word, "Curve2"))
                                                       return -1;
                                                   auto& curves = static_cast<CompositeCurve2&>(object).curves;
                                                   io.pushBlock(&curves[curves.addOne()]);
                                                   return 0;
                                               }},
                                              {"closed",
                                               [](CommandIO& io, CommandEnabler& object) {
                                                   int on;
                                                   if (io.readInt(on))
                                                       return -1;
                                                   if (on)
                                                       static_cast<CompositeCurve2&>(object).closed = true;
                                                   return 0;
                                               }},
                                              {"end", endBlock}});
    return table;
}
