// How the walls of a face move sideways without passing through each other.
//
// All walls move at one speed, like fire that eats into a field from its edges. Where two fronts meet, both stop. What
// each wall passes over is a polygon in front of it, and these polygons cover the field without gap or overlap. A bevel
// that follows them stays closed: its sides meet in the middle of a stroke, or of the gap between two strokes, in crisp
// lines.
#pragma once

#include "modeling/ring_offset.h"

#include <memory>

// A point of a loop, and its way to each side. At a distance d, up to the limit, it is at place + way * d.
struct WallPoint {
    struct Path {
        Vec2 way;
        double limit = 0;
    };

    Vec2 place;
    Vec2 normal;          // away from the filled side
    double u = 0;         // the part of the loop's length that lies before it
    bool isAdded = false; // on an edge of the loop
    Path outward, inward;
};

class WallFronts;

class FaceWalls
{
public:
    static constexpr double UntilTheyMeet = 1e20;

    // The loops keep the filled side to their left. The fronts go that far to each side; 0: not at all.
    // A corner round which an inward front would spread by more than `sharpestInward` is cut off, as needles are
    // outward.
    FaceWalls(const Array<Ring>& loops, double outward, double inward, double sharpestInward = 1000);
    ~FaceWalls();

    double deepest() const; // how far some front got inward

    // The points of a loop, and more where fronts meet in front of an edge: at the corners of the lines in which they
    // do, and where these lines pass one of the distances, which ascend. What lies beyond the last distance counts only
    // when there is none. The first point comes again at the end.
    void follow(int loop, const Array<double>& outward, const Array<double>& inward, Array<WallPoint>& points) const;

private:
    const Array<Ring>& m_loops;
    std::unique_ptr<WallFronts> m_outward, m_inward; // null when they don't move
};

// What is left of the filled side when all walls have moved inward by the distance. Narrow places break up, and loops
// that meet become one.
void shrinkLoops(const Array<Ring>& loops, double distance, Array<Ring>& out);
