// The bands of material along a bevel: every contour of a bevel profile is divided into intervals, each with one of the
// style's material slots. Positions are fractions of the flattened contour's length.
//
// Every list runs from 0 to 1 without gaps, and no interval is empty; all operations keep it so.
#pragma once

#include "core/array.h"
#include "core/command_io.h"

struct MaterialInterval {
    double start = 0;
    double end = 1;
    int material = 0;

    bool operator==(const MaterialInterval&) const = default;
};

struct CurveIntervals {
    int dragBoundary = -1; // the boundary that the editor is moving: between intervals i and i + 1
    int editorFields[2] = {-1, -1};
    int curveIndex = -1; // the contour
    Array<MaterialInterval> intervals;

    void reset();                   // one interval of material 0
    int boundaryAt(double x) const; // exactly there; -1 when there is none
    // Whether boundary i may move to x (for i = -1: whether a new one fits there). A place too near to the next
    // boundary puts x back.
    bool checkBoundaryMove(int i, double& x) const;
    int split(double x);         // 0, or -1 when x lies on a boundary
    int merge(int i, int force); // intervals i and i + 1; 0 or -1
    void moveBoundary(int i, double x, int material);
    void addInterval(const MaterialInterval& interval); // for the reader
};

class ProfileProperty : public CommandEnabler
{
public:
    Array<CurveIntervals> curves; // at most one for each contour

    CurveIntervals* curveIntervals(int curveIndex); // null when there are none
    int addCurve(int curveIndex);                   // -1 when it was there
    void reset();                                   // contour 0 with one interval

    int write(CommandIO& io) override;
    Registry& keywordTable() override;
    const char* className() const override { return "ProfileProperty"; }
};
