// One contour of an outline: an ordered list of curves.
#pragma once

#include "core/shape_table.h"
#include "modeling/curve.h"

class CompositeCurve2 : public CommandEnabler
{
public:
    bool closed = false;
    Array<Curve2> curves;

    CompositeCurve2() = default;
    CompositeCurve2(const CompositeCurve2&) = default;
    CompositeCurve2& operator=(const CompositeCurve2&) = default;
    CompositeCurve2& assign(const CompositeCurve2& other) { return *this = other; }

    void clear();
    void scale(double sx, double sy);
    void translate(double dx, double dy);
    void reverse();
    double length() const;

    // Sets the attached and closed flags from where the curves meet (within 0.0001).
    void detectJoins();
    // After reading a drawn path: drops curves without extent and repeated ones, and closes gaps below 0.1.
    void cleanUp();

    // t is a fraction of the length, but within a Bezier curve of its parameter. As Curve2::pointAt otherwise.
    void pointAt(double t, Vec2& point, Vec2* normal = nullptr) const;
    // Moves the point onto the first vertex within the tolerance and tells where it lies; false without one.
    bool paramOfPoint(Vec2& point, double tolerance, double& t) const;
    void breakParams(Array<double>& params) const; // where the vertices and curve ends lie

    // Adds the contour's polylines to the target. Where two curves meet at less than the crease angle (degrees), they
    // share a vertex; otherwise the vertex comes twice, with the normal of each side. A polygon's group is
    // contourIndex + 1 (contourPolygon finds it). 0, or -1 for a curve of unknown type.
    int flattenAdaptive(double tolerance, double creaseAngle, int contourIndex, Geo2Interface& target) const;

    int write(CommandIO& io) override;
    Registry& keywordTable() override;
    const char* className() const override { return "CompositeCurve2"; }
};
