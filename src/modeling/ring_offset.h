// Moves a closed outline sideways, one new point for each old one.
#pragma once

#include "core/array.h"
#include "core/vectors.h"

// A closed polygon; the edge from its last point back to the first is part of it. Points may repeat: a hard corner
// comes as two points at one place.
using Ring = Array<Vec2>;

// Moves the ring by the distance to the right of its way, that is, away from the filled side. Outward (a distance above
// 0) it mends what folds back: a run of points that came too near to the ring collapses to where the ring crosses
// itself. Inward it mends nothing; what has passed through itself then runs the wrong way round.
void offsetRing(const Ring& ring, double distance, Ring& out);

// Unit directions of the edges that arrive at and leave each point; edges without length are passed over.
void edgeDirections(const Ring& ring, Ring& arriving, Ring& leaving);
