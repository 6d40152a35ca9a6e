#include "modeling/outline.h"

#include "modeling/app_links.h"

#include <cmath>
#include <cstring>

void InputProfile2::scale(double sx, double sy)
{
    for (CompositeCurve2& contour : contours)
        contour.scale(sx, sy);
}

void InputProfile2::translate(double dx, double dy)
{
    for (CompositeCurve2& contour : contours)
        contour.translate(dx, dy);
}

int InputProfile2::flattenAdaptive(double tolerance, double creaseAngle, Geo2Interface& target) const
{
    for (int i = 0; i < contours.count(); i++)
        if (int result = contours[i].flattenAdaptive(tolerance, creaseAngle, i, target))
            return result;
    return 0;
}

// ---- Handles

static void setupKinds(Curve2& curve, bool isFirst)
{
    Array<CurvePoint>& p = curve.points;
    const int n = p.count();
    if (curve.type == Curve2::Bezier && n == 3) { // quadratic
        CurvePoint a = p[0], m = p[1], b = p[2];
        p[1].x = a.x + 2 * (m.x - a.x) / 3;
        p[1].y = a.y + 2 * (m.y - a.y) / 3;
        curve.insertPointAfter(1, b.x + 2 * (m.x - b.x) / 3, b.y + 2 * (m.y - b.y) / 3);
        return;
    }
    for (int k = 0; k < n; k++) {
        bool handle = curve.type == Curve2::Bezier && (n == 4 ? k == 1 || k == 2 : n == 2 && k == !isFirst);
        p[k].kind = handle ? CurvePoint::CornerHandle : CurvePoint::Anchor;
    }
}

// The handle on the other side of an anchor: it may lie on the neighbouring curve. Null when there is none.
static CurvePoint* oppositeHandle(CompositeCurve2& contour, int curve, int k)
{
    const int n = contour.curves.count(), opposite = k % 3 == 1 ? k - 2 : k + 2;
    Curve2* owner = &contour.curves[curve];
    int i = opposite;
    if (opposite < 0 || opposite >= owner->pointCount()) {
        owner = &contour.curves[(curve + (opposite < 0 ? n - 1 : 1)) % n];
        if (owner->type != Curve2::Bezier || owner->pointCount() < 2)
            return nullptr;
        i = opposite < 0 ? owner->pointCount() - 2 : 1;
    }
    CurvePoint& handle = owner->points[i];
    return handle.kind == CurvePoint::Anchor ? nullptr : &handle;
}

void InputProfile2::setupHandles()
{
    auto direction = [](const CurvePoint& from, const CurvePoint& to) {
        return unit(Vec2{to.x - from.x, to.y - from.y});
    };
    for (CompositeCurve2& contour : contours) {
        for (int j = 0; j < contour.curves.count(); j++)
            setupKinds(contour.curves[j], j == 0);
        for (int j = 0; j < contour.curves.count(); j++) {
            Array<CurvePoint>& p = contour.curves[j].points;
            for (int k = 0; k < p.count() && contour.curves[j].type == Curve2::Bezier; k++) {
                int anchor = k % 3 == 1 ? k - 1 : k + 1;
                CurvePoint* opposite = k % 3 && anchor < p.count() ? oppositeHandle(contour, j, k) : nullptr;
                if (!opposite)
                    continue;
                Vec2 turn = direction(p[anchor], p[k]) - direction(*opposite, p[anchor]);
                p[k].kind = opposite->kind =
                    dot(turn, turn) < 0.01 * 0.01 ? CurvePoint::SmoothHandle : CurvePoint::CornerHandle;
            }
        }
        contour.detectJoins();
    }
}

// ---- Bevels

// Whether an open contour was drawn from the back to the front.
static bool runsDown(const CompositeCurve2& contour)
{
    const Curve2 *first = nullptr, *last = nullptr;
    for (const Curve2& curve : contour.curves)
        if (curve.pointCount()) {
            first = first ? first : &curve;
            last = &curve;
        }
    if (!first || contour.closed)
        return false;
    double start = first->points[0].y, end = last->points.fromEnd(0)->y;
    return start >= 0 && end >= 0 && start > end;
}

void InputProfile2::normalizeBevel()
{
    for (const CompositeCurve2& contour : contours)
        if (runsDown(contour)) {
            for (CompositeCurve2& any : contours)
                any.reverse();
            break;
        }
    snapBevelEnds();
}

void InputProfile2::snapBevelEnds()
{
    for (CompositeCurve2& contour : contours)
        for (Curve2& curve : contour.curves) {
            for (CurvePoint& p : curve.points) {
                bool front = p.y >= -0.5 && p.y <= 0.5, back = p.y >= 99.95 && p.y <= 100.5;
                if (std::fabs(p.x) <= 0.5 && (front || back)) {
                    p.x = 0;
                    p.y = front ? 0 : 100;
                }
            }
            curve.updateLength();
        }
}

void InputProfile2::placeholderBox()
{
    clear();
    contours.addOne();
    for (auto [low, high] : {Vec2{0, 0.9}, Vec2{0.1, 0.8}}) {
        Curve2 square;
        for (Vec2 p : {Vec2{low, low}, Vec2{high, low}, Vec2{high, high}, Vec2{low, high}, Vec2{low, low}})
            square.appendPoint(p.x, p.y);
        contours[0].curves.append(square);
    }
}

int contourPolygon(const Shape2DB& geometry, int contour)
{
    for (int i = 0; i < geometry.polygonCount(); i++)
        if (geometry.polygon(i).group == contour + 1)
            return i;
    return -1;
}

// ---- Command text

int InputProfile2::write(CommandIO& io)
{
    for (CompositeCurve2& contour : contours)
        if (int result = contour.writeBlock(io))
            return result;
    return 0;
}

// Every polygon of a model file becomes a closed contour of its x and y.
static int readObjFile(CommandIO& io, CommandEnabler& object)
{
    char path[260];
    ObjDB mesh;
    if (io.readToken(path, sizeof path) || !appLinks.readObj || appLinks.readObj(mesh, path) < 0)
        return -1;
    PolygonRecord polygon;
    for (int i = 0; i < mesh.polygonCount(); i++) {
        readPolygon(mesh, i, polygon);
        CompositeCurve2 contour;
        Curve2& curve = contour.curves[contour.curves.addOne()];
        for (int vertex : polygon.positions) {
            Vec3 p;
            mesh.getVertex(p, vertex);
            curve.appendPoint(p.x, p.y);
        }
        curve.set(Curve2::Closed, true);
        curve.updateLength();
        contour.closed = true;
        static_cast<InputProfile2&>(object).contours.append(std::move(contour));
    }
    return 0;
}

Registry& InputProfile2::keywordTable()
{
    static Registry& table =
        newKeywordTable({{"begin",
                          [](CommandIO& io, CommandEnabler& object) {
                              char word[64];
                              if (io.readToken(word, sizeof word) || std::strcmp(word, "CompositeCurve2"))
                                  return -1;
                              auto& contours = static_cast<InputProfile2&>(object).contours;
                              io.pushBlock(&contours[contours.addOne()]);
                              return 0;
                          }},
                         {"end",
                          [](CommandIO& io, CommandEnabler& object) {
                              static_cast<InputProfile2&>(object).setupHandles();
                              return endBlock(io, object);
                          }},
                         {"infileObj", readObjFile},
                         {"infileIllustrator", [](CommandIO& io, CommandEnabler&) { // nothing is taken from such a file
                              char path[260];
                              io.readToken(path, sizeof path);
                              return -1;
                          }}});
    return table;
}
