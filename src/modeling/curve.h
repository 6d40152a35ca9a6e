// One run of an outline: a polyline or one Bezier curve. Contours (contour.h) string curves together, outlines
// (outline.h) hold contours.
#pragma once

#include "core/array.h"
#include "core/command_io.h"
#include "core/vectors.h"

struct CurvePoint {
    enum Kind : short { Anchor = 0, SmoothHandle = 1, CornerHandle = 2 };

    double x = 0;
    double y = 0;
    short kind = Anchor; // set by InputProfile2::setupHandles, not saved

    bool operator==(const CurvePoint&) const = default;
};

class Curve2 : public CommandEnabler
{
public:
    // Bezier is one curve over all points: anchor, handle, handle, anchor.
    enum Type : short { Linear = 0, Bezier = 2, Empty = 4 };
    // The curve starts where the one before it ends; it ends where the next one starts; it closes on itself.
    enum Flag : short { AttachedHead = 1, AttachedTail = 2, Closed = 4 };

    short flags = 0;
    short type = Linear;
    Array<CurvePoint> points;
    double length = 0; // trusted by everything below: call updateLength() after points have moved

    Curve2() = default;
    Curve2(const Curve2&) = default;
    Curve2& operator=(const Curve2&) = default;
    Curve2& assign(const Curve2& other) { return *this = other; }
    void reset(); // Empty, without flags and points

    bool has(Flag flag) const { return flags & flag; }
    void set(Flag flag, bool on) { flags = on ? flags | flag : flags & ~flag; }

    int pointCount() const { return points.count(); }
    Vec2 point(int i) const { return Vec2{points[i].x, points[i].y}; }
    void setPoint(int i, double x, double y); // nothing without that point
    void appendPoint(double x, double y);
    void insertPointAfter(int i, double x, double y); // -1 is the front

    void scale(double sx, double sy);
    void translate(double dx, double dy);
    void reverse(); // the attached flags change places

    bool isDegenerate() const; // too few points to be drawn

    // t runs over the parameter of a Bezier curve and over the length of a polyline. The normal is the unit vector to
    // the left of the way; it may be null, and stays as it is on a curve without geometry, whose point is (0, 0).
    void pointAt(double t, Vec2& point, Vec2* normal = nullptr) const;

    void updateLength();
    // Drops points within 0.1 of the next one; what is left without extent becomes Empty. Answers how many went.
    int removeDuplicatePoints();

    // Moves the point onto a vertex within the tolerance and adds the way to it to the distance; otherwise adds the
    // whole length and answers false. A distance above 0 means that an earlier curve ends at the first vertex.
    bool locate(Vec2& point, double tolerance, double& distance) const;
    // Appends where the vertices lie, as fractions of a contour of length `total` on which this curve begins at
    // `start`.
    void collectBreakParams(double start, double total, Array<double>& params) const;

    // Points with a normal each; the normals of straight segments are as long as the segment. A polyline repeats its
    // inner vertices, once with the normal of each side. 0, or -1 for an unknown type.
    int flattenAdaptive(double tolerance, Array<Vec2>& outPoints, Array<Vec2>& outNormals) const;

    int write(CommandIO& io) override;
    Registry& keywordTable() override;
    const char* className() const override { return "Curve2"; }

private:
    void flattenBezier(double tolerance, Array<Vec2>& outPoints, Array<Vec2>& outNormals) const;
};
