// A whole 2D outline: what a glyph, a drawn path or a bevel cross-section is before it is flattened and extruded.
#pragma once

#include "modeling/contour.h"

class InputProfile2 : public CommandEnabler
{
public:
    Array<CompositeCurve2> contours;

    InputProfile2() = default;
    InputProfile2(const InputProfile2&) = default;
    InputProfile2& operator=(const InputProfile2&) = default;
    void assign(const InputProfile2& other) { *this = other; } // also from itself

    void clear() { contours.clear(); }
    void scale(double sx, double sy);
    void translate(double dx, double dy);

    // See CompositeCurve2. The first contour that fails ends the work with its result.
    int flattenAdaptive(double tolerance, double creaseAngle, Geo2Interface& target) const;

    // To be run after an outline was read and before it is extruded: makes quadratic curves cubic, tells smooth handles
    // from corners and finds the joins.
    void setupHandles();

    // A bevel runs from (0, 0) at the front to (0, 100) at the back: turns one that was drawn downwards, then snaps.
    void normalizeBevel();
    void snapBevelEnds(); // moves points near (0, 0) and (0, 100) onto them

    // Becomes the frame that stands for a character without a glyph.
    void placeholderBox();

    int write(CommandIO& io) override;
    Registry& keywordTable() override;
    const char* className() const override { return "InputProfile2"; }
};

// The first polygon that a contour was flattened into, or -1: small loops may have been dropped, so the n-th polygon
// need not be contour n.
int contourPolygon(const Shape2DB& geometry, int contour);
