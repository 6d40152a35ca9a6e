// What the editor of the bevel profiles shows in its view. The editor derives from this record and keeps it up to date;
// the renderer draws it.
//
// The view shows a point (x, y) of the hole profile at (x, y), and one of the perimeter profile at (-x - 33, y).
#pragma once

#include "core/array.h"
#include "core/registry.h"
#include "core/vectors.h"

class Profile;
struct CurveIntervals;

struct ViewportBounds {
    int left = 0, right = 100, bottom = 100, top = 0; // in pixels of the view
};

// Where the vertices of an outline lie along one of its contours, as shares of the contour's length.
struct ContourVertexFractions {
    Array<double> fractions{20, 10};
    int contour = -1;
};

struct ProfileEditorState {
    enum Flags {
        VertexSnap = 1,    // vertices are shown, and the pointer snaps to them
        ShowIntervals = 2, // so are the materials and their boundaries
        PointValid = 4,    // `point` and `normal` are a place to show
        MaterialDrag = 8
    };
    enum Part { Perimeter = 0, Hole = 1, NoPart = 2 };
    enum Marker { NoMarker = 0, FrontFaceMarker = 1, BackFaceMarker = 2, IntervalMarker = 3 };

    // The materials along a contour; null without a style.
    CurveIntervals* partProfile(bool perimeter, int contour) const;

    struct Place {
        Vec2 point, normal; // as the profile has them
    };
    // What lies at a fraction of a contour, on the polygon that is shown.
    Place placeAt(Profile& profile, int contour, double fraction) const;

    NamedRef camera; // CameraX
    NamedRef style;  // ObjectXStyle
    ViewportBounds viewport;
    double flattenTolerance = 0.2;
    double unitsPerPixel = 1;
    int mode = 0; // 1 edits boundaries, 2 drops materials, 3 does nothing
    int flags = VertexSnap | ShowIntervals;

    int part = NoPart;
    Vec2 point, normal;
    double fraction = -1; // of `point` on its contour; -1: off the contours
    int contour = -1;
    double grabFraction = 0, boundaryFraction = -1; // where a dragged boundary was, and is
    int boundaryIndex = -1;                         // the interval that starts there, or the one of the marker hit
    int dropMaterial = 0;                           // slot; -2: none
    int markerKind = NoMarker;

    Array<ContourVertexFractions> perimeterVertices, holeVertices;
};
