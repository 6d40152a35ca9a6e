#include "modeling/curve.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <utility>

namespace
{

const double Near = 0.1;                // drawn points this near count as one
const double SmallestStep = 1.0 / 4096; // of a Bezier parameter, when flattening refines a cusp

double distance(const Vec2& a, const Vec2& b)
{
    return std::sqrt(dot(b - a, b - a));
}

// From p to the line through a and b, or to a when they lie at one place.
double lineDistance(const Vec2& a, const Vec2& p, const Vec2& b)
{
    Vec2 way = b - a;
    double l = std::sqrt(dot(way, way));
    return l > 1e-9 ? std::fabs(cross(way, p - a)) / l : distance(a, p);
}

struct Sample {
    double t;
    Vec2 point, normal;
};

}

void Curve2::reset()
{
    flags = 0;
    type = Empty;
    length = 0;
    points.clear();
}

void Curve2::setPoint(int i, double x, double y)
{
    if (i < 0 || i >= points.count())
        return;
    points[i].x = x;
    points[i].y = y;
}

void Curve2::appendPoint(double x, double y)
{
    points.append({x, y});
}
void Curve2::insertPointAfter(int i, double x, double y)
{
    points.insertAfter({x, y}, i);
}
void Curve2::scale(double sx, double sy)
{
    for (CurvePoint& p : points) {
        p.x *= sx;
        p.y *= sy;
    }
}

void Curve2::translate(double dx, double dy)
{
    for (CurvePoint& p : points) {
        p.x += dx;
        p.y += dy;
    }
}

void Curve2::reverse()
{
    std::reverse(points.begin(), points.end());
    bool head = has(AttachedHead);
    set(AttachedHead, has(AttachedTail));
    set(AttachedTail, head);
}

bool Curve2::isDegenerate() const
{
    return points.count() < (type == Bezier ? 4 : 2);
}

void Curve2::pointAt(double t, Vec2& out, Vec2* normal) const
{
    out = {};
    const int n = points.count();
    if (type == Bezier && n > 0) {
        static Array<Vec2> p; // de Casteljau's levels
        p.setCount(n);
        for (int i = 0; i < n; i++)
            p[i] = point(i);
        for (int last = n - 1; last > 1; last--)
            for (int i = 0; i < last; i++)
                p[i] = p[i] * (1 - t) + p[i + 1] * t;
        if (n == 1) {
            out = p[0];
            return;
        }
        out = p[0] * (1 - t) + p[1] * t;
        if (!normal)
            return;
        // Where a handle lies on its end point, the way begins towards the next point that doesn't.
        const double tiny = 1e-12;
        Vec2 way = p[1] - p[0];
        for (int i = 1; dot(way, way) < tiny && i < n; i++)
            if (t <= 0)
                way = point(i) - point(0);
            else if (t >= 1)
                way = point(n - 1) - point(n - 1 - i);
            else
                way = point(n - 1) - point(0);
        *normal = leftOf(unit(way));
    } else if (type == Linear && n > 1) {
        const double target = t * length;
        double before = 0;
        int lastWay = -1;
        for (int i = 1; i < n; i++) {
            double l = distance(point(i - 1), point(i));
            if (l == 0)
                continue;
            lastWay = i;
            if (target <= before + l) {
                double u = (target - before) / l;
                out = point(i - 1) * (1 - u) + point(i) * u;
                if (normal)
                    *normal = leftOf(unit(point(i) - point(i - 1)));
                return;
            }
            before += l;
        }
        if (target > before + 1e-9) // only rounding may lead past the end
            return;
        out = point(n - 1);
        if (normal && lastWay > 0)
            *normal = leftOf(unit(point(lastWay) - point(lastWay - 1)));
    }
}

void Curve2::updateLength()
{
    length = 0;
    if (type == Linear)
        for (int i = 1; i < points.count(); i++)
            length += distance(point(i - 1), point(i));
    if (type != Bezier || points.count() < 2)
        return;
    // Chords of more and more samples, until no three of them make a sharp turn. A cusp always does.
    for (int n = 17;; n += 32) {
        Vec2 p[3];
        double chord[2] = {};
        length = 0;
        bool fine = true;
        for (int i = 0; i < n && fine; i++) {
            p[0] = p[1];
            p[1] = p[2];
            pointAt(double(i) / (n - 1), p[2]);
            if (i == 0)
                continue;
            chord[0] = chord[1];
            chord[1] = distance(p[1], p[2]);
            length += chord[1];
            double straight = distance(p[0], p[2]);
            fine = i < 3 || n >= 1009 || !(chord[0] + chord[1] - straight > 0.1 * straight);
        }
        if (fine)
            return;
    }
}

int Curve2::removeDuplicatePoints()
{
    const int n = points.count();
    if (type == Bezier) {
        for (int i = 0; i < n; i++) // a loop may have only one handle that stands out
            if (distance(point(0), point(i)) >= Near)
                return 0;
        reset();
        return n;
    }
    if (type != Linear)
        return 0;
    int kept = n;
    for (int i = n - 1; i >= 0; i--)
        if (kept == n || distance(point(i), point(kept)) > Near)
            points[--kept] = points[i];
    points.removeRange(0, kept, true);
    if (points.count() > 1)
        return kept;
    reset();
    return n;
}

bool Curve2::locate(Vec2& p, double tolerance, double& way) const
{
    const int n = points.count();
    auto snaps = [&](int i) {
        if (distance(point(i), p) > tolerance)
            return false;
        p = point(i);
        return true;
    };
    if (type == Linear) {
        for (int i = way != 0; i < n; i++) {
            if (i > 0)
                way += distance(point(i - 1), point(i));
            if (snaps(i))
                return true;
        }
    } else if (type == Bezier && n > 0) {
        if (way == 0 && snaps(0))
            return true;
        way += length;
        return snaps(n - 1);
    }
    return false;
}

void Curve2::collectBreakParams(double start, double total, Array<double>& params) const
{
    auto add = [&](double way) { params.append(total > 0 ? way / total : 0); };
    if (start == 0)
        params.append(0);
    if (type == Linear)
        for (int i = 1; i < points.count(); i++)
            add(start += distance(point(i - 1), point(i)));
    else if (type == Bezier)
        add(start + length);
}

int Curve2::flattenAdaptive(double tolerance, Array<Vec2>& outPoints, Array<Vec2>& outNormals) const
{
    outPoints.clear();
    outNormals.clear();
    if (type != Linear && type != Bezier)
        return type == Empty ? 0 : -1;
    if (isDegenerate())
        return 0;
    if (type == Bezier)
        flattenBezier(tolerance, outPoints, outNormals);
    else
        for (int i = 1; i < points.count(); i++)
            for (int end : {i - 1, i}) {
                outPoints.append(point(end));
                outNormals.append(leftOf(point(i) - point(i - 1)));
            }
    const Vec2 first = outPoints[0], last = *outPoints.fromEnd(0);
    if (has(Closed) && distance(first, last) > 0.01) {
        outPoints.append(first);
        outNormals.append(type == Linear ? leftOf(first - last) : outNormals[0]);
    }
    return 0;
}

void Curve2::flattenBezier(double tolerance, Array<Vec2>& outPoints, Array<Vec2>& outNormals) const
{
    static Array<Sample> samples, finer;
    auto sampleAt = [&](double t) {
        Sample s{t, {}, {}};
        pointAt(t, s.point, &s.normal);
        return s;
    };
    auto isOff = [&](int i) {
        return lineDistance(samples[i - 1].point, samples[i].point, samples[i + 1].point) > tolerance;
    };
    samples.clear();
    for (int i = 0; i < points.count(); i++) {
        samples.append(sampleAt(double(i) / (points.count() - 1)));
        int last = samples.count() - 1;
        if (last > 1 && !isOff(last - 1))
            samples.removeRange(last - 1, 1);
    }
    for (bool changed = true; changed;) {
        changed = false;
        finer.clear();
        finer.append(samples[0]);
        bool off = false;
        for (int i = 1; i < samples.count(); i++) {
            bool before = off;
            off = i + 1 < samples.count() && isOff(i);
            double from = samples[i - 1].t, to = samples[i].t;
            if ((before || off) && to - from >= 2 * SmallestStep) {
                finer.append(sampleAt((from + to) / 2));
                changed = true;
            }
            finer.append(samples[i]);
        }
        std::swap(samples, finer);
    }
    for (const Sample& s : samples) {
        outPoints.append(s.point);
        outNormals.append(s.normal);
    }
}

// ---- Command text

int Curve2::write(CommandIO& io)
{
    if (type != Linear && type != Bezier && type != Empty)
        return -1;
    io.print("type %s\n", type == Linear ? "Linear" : type == Bezier ? "Bezier" : "Empty");
    if (type == Empty)
        return 0;
    for (const CurvePoint& p : points)
        io.printNumbers("p", p.x, p.y);
    io.print("attachedHead %d\n", has(AttachedHead));
    io.print("attachedTail %d\n", has(AttachedTail));
    io.print("closed %d\n", has(Closed));
    return 0;
}

namespace
{

template <Curve2::Flag flag>
int readFlag(CommandIO& io, CommandEnabler& object)
{
    int on;
    if (io.readInt(on))
        return -1;
    if (on)
        static_cast<Curve2&>(object).set(flag, true);
    return 0;
}

int readType(CommandIO& io, CommandEnabler& object)
{
    char word[64];
    if (io.readToken(word, sizeof word))
        return -1;
    for (auto [name, type] :
         {std::pair("Linear", Curve2::Linear), {"Bezier", Curve2::Bezier}, {"Empty", Curve2::Empty}})
        if (!std::strcmp(word, name)) {
            static_cast<Curve2&>(object).type = type;
            return 0;
        }
    return -1;
}

int readPoint(CommandIO& io, CommandEnabler& object)
{
    double p[2];
    if (io.readVec2(p))
        return -1;
    static_cast<Curve2&>(object).appendPoint(p[0], p[1]);
    return 0;
}

int readEnd(CommandIO& io, CommandEnabler& object)
{
    static_cast<Curve2&>(object).updateLength();
    return endBlock(io, object);
}

}

Registry& Curve2::keywordTable()
{
    static Registry& table = newKeywordTable({{"type", readType},
                                              {"p", readPoint},
                                              {"attachedHead", readFlag<AttachedHead>},
                                              {"attachedTail", readFlag<AttachedTail>},
                                              {"closed", readFlag<Closed>},
                                              {"end", readEnd}});
    return table;
}
