#include "modeling/material_intervals.h"

#include <cmath>

static constexpr double nearestGap = 0.003; // between two boundaries that the editor sets

static bool isNear(double a, double b)
{
    return std::fabs(a - b) <= 0.001;
}

// ---- One contour

void CurveIntervals::reset()
{
    intervals.clear();
    intervals.append({});
}

int CurveIntervals::boundaryAt(double x) const
{
    for (int i = 0; i + 1 < intervals.count(); i++)
        if (intervals[i].end == x)
            return i;
    return -1;
}

bool CurveIntervals::checkBoundaryMove(int i, double& x) const
{
    if (i > intervals.count() - 2)
        return false;
    if (i >= 0 && intervals[i].start <= x && x <= intervals[i + 1].end) {
        if (x >= intervals[i].start + nearestGap && x <= intervals[i + 1].end - nearestGap)
            return true;
        x = intervals[i].end;
        return false;
    }
    for (const MaterialInterval& interval : intervals)
        if (interval.start <= x && x <= interval.end)
            return x >= interval.start + nearestGap && x <= interval.end - nearestGap;
    return true;
}

int CurveIntervals::split(double x)
{
    for (int i = 0; i < intervals.count(); i++)
        if (intervals[i].start < x && x < intervals[i].end) {
            intervals.insertAfter({x, intervals[i].end, intervals[i].material}, i);
            intervals[i].end = x;
            return 0;
        }
    return -1;
}

int CurveIntervals::merge(int i, int force)
{
    if (i < 0 || i > intervals.count() - 2 || (force < 0 && intervals[i].material != intervals[i + 1].material))
        return -1;
    intervals[i + 1].start = intervals[i].start;
    intervals.removeRange(i, 1);
    return 0;
}

void CurveIntervals::moveBoundary(int i, double x, int material)
{
    if (i < 0 || i > intervals.count() - 2)
        return;
    if (intervals[i].start <= x && x <= intervals[i + 1].end) {
        intervals[i].end = intervals[i + 1].start = x;
        return;
    }
    merge(i, 0);
    if (material >= 0)
        intervals[i].material = material;
    split(x);
}

// What the writer wrote, read in order, rebuilds the list: an interval replaces the start of the one that lies there.
void CurveIntervals::addInterval(const MaterialInterval& interval)
{
    for (int i = 0; i < intervals.count(); i++) {
        MaterialInterval& present = intervals[i];
        const bool startsHere = isNear(present.start, interval.start) || (i == 0 && interval.start <= 0.001);
        if (!startsHere)
            continue;
        if (isNear(present.end, interval.end))
            present.material = interval.material;
        else if (interval.end < present.end) {
            present.start = interval.end;
            intervals.insertAfter(interval, i - 1);
        }
        return;
    }
}

// ---- All contours

CurveIntervals* ProfileProperty::curveIntervals(int curveIndex)
{
    for (CurveIntervals& curve : curves)
        if (curve.curveIndex == curveIndex)
            return &curve;
    return nullptr;
}

int ProfileProperty::addCurve(int curveIndex)
{
    if (curveIntervals(curveIndex))
        return -1;
    CurveIntervals& curve = curves[curves.addOne()];
    curve.curveIndex = curveIndex;
    curve.reset();
    return 0;
}

void ProfileProperty::reset()
{
    curves.clear();
    addCurve(0);
}

// ---- Text

int ProfileProperty::write(CommandIO& io)
{
    for (const CurveIntervals& curve : curves)
        for (const MaterialInterval& interval : curve.intervals)
            io.print("mtlInterval %d %s %d\n", curve.curveIndex, exactNumbers(interval.start, interval.end).c_str(),
                     interval.material);
    return 0;
}

static int readInterval(CommandIO& io, CommandEnabler& object)
{
    auto& property = static_cast<ProfileProperty&>(object);
    int curve;
    MaterialInterval interval;
    if (io.readInt(curve) || io.readDouble(interval.start) || io.readDouble(interval.end) ||
        io.readInt(interval.material))
        return -1;
    if (!(interval.start >= 0 && interval.start < interval.end && interval.end <= 1))
        return -1;
    property.addCurve(curve);
    property.curveIntervals(curve)->addInterval(interval);
    return 0;
}

Registry& ProfileProperty::keywordTable()
{
    static Registry& table = newKeywordTable({
        {"mtlInterval", readInterval},
        {"end",
         [](CommandIO& io, CommandEnabler&) { // behind it stands the name that the owner gave it
             char name[64];
             io.readToken(name, sizeof name);
             io.popBlock();
             return 0;
         }},
    });
    return table;
}
