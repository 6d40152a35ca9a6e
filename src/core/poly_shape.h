// The outlines of one cap as closed loops of links. Operations cut, merge and re-link edges; the points stay in place.
//
// Outer loops run counter-clockwise and holes clockwise. The way from any outline to drawable pieces:
//     orientLoops(), mergeOverlaps()                                 the outline of the union
//     mergeNearVertices(0.001), sliceAtGrid(...), removeCollinear(0.001)
//     buildGrid(), then takePiece() until it gives nothing
#pragma once

#include "core/array.h"
#include "core/point_grid.h"
#include "core/segment.h"
#include "core/vectors.h"

#include <functional>
#include <queue>
#include <vector>

struct LoopLink {
    int pointIndex = -1; // -1: deleted
    int next = -1;       // the following link; -1: none
};

class PolyShape2;

// Loops as lists of points.
class LoopList : public Array<Array<Vec2>>
{
public:
    LoopList() = default;
    explicit LoopList(const PolyShape2& shape); // up to the first broken loop
};

class PolyShape2
{
public:
    // Links are only marked deleted until compact() renumbers them. Several may share a point.
    Array<LoopLink> links;
    Array<Vec2> points;
    // A second value per point (the extrusion's normals), interpolated where edges are cut. One per point, or none.
    Array<Vec2> values;

    // ---- Building and reading (poly_shape.cpp)

    void reset();
    // Both lists have the same length. Answers the loop's last link, or -1 for an empty list.
    int addLoop(const Array<Vec2>& loopPoints, const Array<Vec2>& loopValues);
    void setLoops(const LoopList& loops); // with loopVertexNormals as values

    bool isLive(int link) const { return link >= 0 && link < links.count() && links[link].pointIndex >= 0; }
    const Vec2& pointOf(int link) const { return points[links[link].pointIndex]; }
    bool loopLinks(int start, Array<int>& out) const; // all links of a loop; false when it doesn't close
    // Takes points of the next loop out of the shape, at most `max`; the next call goes on in that loop. 0 when the
    // shape is empty, else 1.
    int extractLoop(Array<int>& out, int max);
    int findPrevLink(int link) const; // -1 when none leads to it

    void reverseLoop(int start); // a broken loop stays
    // Joins the corners by a doubled edge: one loop becomes two, two loops become one.
    void splitLoop(int a, int b);

    void compact(); // drops deleted links and unused points
    void removeCollinear(double tolerance);
    void mergeNearVertices(double tolerance);

    // ---- Nesting (loop_nesting.cpp)

    double loopArea(int start) const; // above 0 for a counter-clockwise loop, 0 for a broken one
    bool isClockwise(int start) const { return loopArea(start) <= 0; }
    bool loopContainsPoint(int start, const Vec2& point) const;
    // The first link of every loop, and how many loops it lies in. A stroke drawn across another one has depth 0, even
    // when it begins inside, and its hole 1. With `orient`, loops at even depths are turned counter-clockwise and
    // others clockwise.
    void collectLoops(Array<int>& starts, Array<int>& depths, bool orient);
    void orientLoops();

    // ---- Union (loop_union.cpp)

    // Leaves the outline of all that lies to the left of some loop. Points move by up to 0.001 and a little more.
    void mergeOverlaps();

    // ---- Cuts (loop_cut.cpp)

    int cutAlongLine(const Segment2& line); // -1 when the shape isn't closed
    void insertLineCrossings(const Segment2& line);
    // Lines at x0 + i·dx and y0 + j·dy, at most 1,000 an axis; a step of 0 or less gives none. Cuts the shape into
    // tiles, or only adds corners where its edges cross a line. -1 when the shape isn't closed.
    int sliceAtGrid(double dx, double dy, double x0, double y0, bool insertOnly);

    // ---- Corners (corner_chamfer.cpp)

    // Cuts sharp doubled corners back along their edges.
    void chamferCorners(double angleDegrees, double distance);

    // ---- Convex pieces (convex_pieces.cpp)

    // To be called before the first piece, and again after any other change.
    void buildGrid();
    // Takes the next piece out of the shape, for drawing: convex, or a whole loop where loops cross. False at the end.
    // A piece that has shrunk to fewer than 3 corners is to be dropped.
    bool takePiece(Array<int>& corners);
    // Cuts off one convex piece of at most `max` corners. 1 with its point indexes, 0 when there is none, -1 for a
    // broken loop. Only a shape whose loops cross leaves links over.
    int extractConvexPiece(Array<int>& out, int max);

private:
    // What the cutting of convex pieces knows of each link.
    struct LinkNote {
        int previous = -1;
        int twin = -1;        // another link at the same place
        int64_t x = 0, y = 0; // the place in whole numbers, so that tests of sides are exact
    };

    // Calls visit(link, next) for each edge. False when the loop doesn't close.
    template <class Visit>
    bool walkLoop(int start, Visit visit) const
    {
        for (int link = start, steps = 0; steps < links.count(); steps++) {
            const int next = links[link].next;
            if (!isLive(next))
                return false;
            visit(link, next);
            if (next == start)
                return true;
            link = next;
        }
        return false;
    }
    void setNext(int link, int next);
    void separateTouchingCorners();
    bool growPiece(int start, int max, Array<int>& piece);
    int linkInTriangle(int first, int last, int next) const;

    int m_halfRead = -1; // where extractLoop goes on
    BucketGrid2 m_grid;
    Array<int> m_gridLinks;  // the link of each grid item
    Array<LinkNote> m_notes; // per link; empty without a grid
    // Where a piece may begin, the first link on top. Elsewhere there was none, and nothing has changed.
    std::priority_queue<int, std::vector<int>, std::greater<>> m_starts;
    int m_linkLimit = 0; // more links than this come from loops that cross
};

// One unit normal per point, to the right of the way: out of a counter-clockwise loop.
void loopVertexNormals(const Array<Vec2>& loop, Array<Vec2>& normals);

// A corner that occurs twice in a row at index a and a + 1: true when it is convex and no wider than the angle of
// cosLimit. Points with a flag don't count. The outputs receive the points at the distance before and behind the
// corner and may be null.
bool sharpCornerTest(const Array<Vec2>& points, const Array<int>& flags, int a, double cosLimit, double distance,
                     Vec2* out1, Vec2* out2);
