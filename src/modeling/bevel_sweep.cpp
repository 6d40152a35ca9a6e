// The points of each loop travel on the ways that keep its walls apart (wall_fronts.h), one ring for every sample of
// the bevel, and neighbouring rings are joined by quads. Rings keep their point count, so a quad never has to search
// for its neighbour.
#include "modeling/bevel_sweep.h"

#include "core/place_finder.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <vector>

namespace
{

// A place of a bevel on the object.
struct Station {
    double distance; // from the outline, positive outward
    double y;        // from the front (0) to the back (1)
    double param;
    Vec2 slope;         // a unit vector, or nearly: distance and way to the back, in depths
    bool waits = false; // see stationAt
};

// A bevel curve, measured for one side of an object.
struct Bevel {
    Array<Station> stations;
    Array<int> materials;
    Array<double> outward, inward; // the distances at which it turns, ascending from 0
};

// Whether a bevel begins, or ends, on the border of the cap at y.
bool joinsCap(const Station& end, double y)
{
    return end.distance == 0 && end.y == y;
}

// A bevel that begins in front of the face has its ridge there. The ridge must lie in the middle of the widest stroke,
// or the object would be open: the part in front is as wide as that takes.
bool hasRidge(const BevelCurve& curve, double xScale)
{
    return curve.points.count() && curve.points[0].x * xScale < 0 && curve.points[0].y < 0;
}

void addTurns(const Array<Station>& stations, int sign, Array<double>& turns)
{
    const int n = stations.count();
    turns.append(0);
    auto distance = [&](int i) { return stations[std::clamp(i, 0, n - 1)].distance * sign; };
    for (int i = 0; i < n; i++) {
        const double d = distance(i);
        if (d <= 0)
            continue;
        turns.append(d);
        // A gap that is a little narrower looks different where the bevel runs straight to the back, or turns round.
        if ((i > 0 && d == distance(i - 1) && stations[i].y != stations[i - 1].y) ||
            (d >= distance(i - 1) && d >= distance(i + 1)))
            turns.append(d * 0.9999);
    }
    std::sort(turns.begin(), turns.end());
    turns.setCount(int(std::unique(turns.begin(), turns.end()) - turns.begin()));
}

Bevel measureBevel(const BevelCurve& curve, double depth, double xScale, double deepest)
{
    Bevel bevel;
    bevel.materials = curve.materials;
    double innermost = 0;
    for (const Vec2& p : curve.points)
        innermost = std::max(innermost, -p.x * xScale * depth);
    const double inwardScale = hasRidge(curve, xScale) && innermost > 0 ? deepest / innermost : 1;
    Array<Vec2> points;
    for (int i = 0; i < curve.points.count(); i++) {
        const Vec2& p = curve.points[i];
        const double scale = p.x * xScale < 0 ? xScale * inwardScale : xScale;
        points.append({p.x * scale, p.y});
        bevel.stations.append({p.x * scale * depth, p.y, curve.params[i], {}});
    }
    addTurns(bevel.stations, 1, bevel.outward);
    addTurns(bevel.stations, -1, bevel.inward);
    // Samples that repeat a point have the slope of one side each: a hard edge.
    auto direction = [&](int i) { // of the segment that ends at sample i
        const Vec2 way = i > 0 && i < points.count() ? points[i] - points[i - 1] : Vec2();
        return length(way) > 0.001 ? unit(way) : way;
    };
    for (int i = 0; i < points.count(); i++)
        bevel.stations[i].slope = unit(direction(i) + direction(i + 1));
    return bevel;
}

// Where a point of the loop lies at one sample. When it has stopped before it got there, it waits at its limit: first
// where the bevel leaves it, at last where the bevel returns.
Station stationAt(const Array<Station>& bevel, int sample, const WallPoint& point)
{
    const Station& wanted = bevel[sample];
    if (wanted.distance <= point.outward.limit && wanted.distance >= -point.inward.limit)
        return wanted;
    const double limit = wanted.distance > 0 ? point.outward.limit : -point.inward.limit;
    const int sign = wanted.distance > 0 ? 1 : -1, n = bevel.count();
    auto isBeyond = [&](int i) { return (bevel[i].distance - limit) * sign > 0; };
    int before = sample - 1, behind = sample + 1;
    while (before >= 0 && isBeyond(before))
        before--;
    while (behind < n && isBeyond(behind))
        behind++;
    auto crossing = [&](int free, int stopped) {
        const Station &a = bevel[free], &b = bevel[stopped];
        const double t = (limit - a.distance) / (b.distance - a.distance);
        // The strip that is cut off here has the slope of the place, and so runs on smoothly from the one before.
        const Vec2 slope = stopped == sample ? a.slope + (b.slope - a.slope) * t : wanted.slope;
        return Station{limit, a.y + t * (b.y - a.y), a.param + t * (b.param - a.param), slope, true};
    };
    if (before < 0 && behind == n)
        return {limit, wanted.y, wanted.param, wanted.slope, true};
    const Station leaves = before < 0 ? crossing(behind, behind - 1) : crossing(before, before + 1);
    const Station returns = behind == n ? leaves : crossing(behind, behind - 1);
    return sample == before + 1 ? leaves : returns;
}

// Joins two rings of the same length by quads, but where two sides of the object meet. Corners at one place count as
// one.
void joinRings(int count, int material, int earlier, int later, const Array<char>& meets, PackedObjDB& mesh)
{
    auto isSame = [&](int a, int b) {
        const PackedVertex &p = mesh.vertices[a], &q = mesh.vertices[b];
        return std::fabs(p.x - q.x) < 1e-6f && std::fabs(p.y - q.y) < 1e-6f && std::fabs(p.z - q.z) < 1e-6f;
    };
    for (int k = 0; k + 1 < count; k++) {
        if (meets[k] && meets[k + 1])
            continue;
        int corners[4], n = 0;
        for (int corner : {later + k, later + k + 1, earlier + k + 1, earlier + k})
            if (n == 0 || !isSame(corner, corners[n - 1]))
                corners[n++] = corner;
        if (n > 1 && isSame(corners[n - 1], corners[0]))
            n--;
        if (n > 2)
            mesh.addPackedPolygon(n, corners, material, material, -1);
    }
}

// Whether the last ring of a bevel runs on into the first.
bool closesOnItself(const PackedObjDB& mesh, int first, int count, int samples)
{
    auto at = [&](int ring) {
        const PackedVertex& v = mesh.vertices[first + ring * count];
        return Vec3(v.x, v.y, v.z);
    };
    if (samples < 3)
        return false;
    const Vec3 gap = at(samples - 1) - at(0);
    Vec3 start, end;
    normalizeVec3(start, at(1) - at(0));
    normalizeVec3(end, at(samples - 1) - at(samples - 2));
    return dot(gap, gap) < 0.001 && dot(start, end) > 0.75;
}

void sweepBevel(const Bevel& bevel, double depth, bool isHole, const Array<WallPoint>& points, PackedObjDB& mesh,
                Array<int>& stopped)
{
    const int n = points.count(), samples = bevel.stations.count(), first = mesh.vertices.count();
    Array<char> waited, meets; // per point: at the last sample; at this one too
    waited.setCount(n);
    meets.setCount(n);
    for (int j = 0; j < samples; j++) {
        for (int k = 0; k < n; k++) {
            const WallPoint& point = points[k];
            const Station station = stationAt(bevel.stations, j, point);
            const WallPoint::Path& path = station.distance > 0 ? point.outward : point.inward;
            const Vec2 p = point.place + path.way * std::fabs(station.distance), c = point.normal;
            Vec3 normal(c.x * station.slope.y, c.y * station.slope.y, station.slope.x);
            normalizeVec3(normal, normal);
            mesh.addPackedVertex(float(p.x), float(p.y), float(depth * (0.5 - station.y)),
                                 float(isHole ? 1 - point.u : point.u), float(station.param), float(normal.x),
                                 float(normal.y), float(normal.z));
            meets[k] = waited[k] && station.waits;
            waited[k] = station.waits;
            if (std::fabs(station.distance) > 0.999 * path.limit) // also one that just got there
                stopped.append(mesh.vertices.count() - 1);
        }
        if (j == 0)
            continue;
        const int later = first + j * n;
        const bool closes = j == samples - 1 && closesOnItself(mesh, first, n, samples);
        joinRings(n, bevel.materials[j - 1], later - n, closes ? first : later, meets, mesh);
    }
}

// Sides that meet know the place from their own walls, with small differences. Afterwards they share it. Between two of
// their strips each has the same face, one against the other: these are left out, or a wireframe would show them.
void joinSides(const Array<int>& stopped, int firstPolygon, PackedObjDB& mesh)
{
    Array<PackedVertex> vertices(stopped.count());
    for (int i : stopped)
        vertices.append(mesh.vertices[i]);
    PlaceFinder places(vertices, 0.002);
    Array<int> placeOf; // per vertex of the mesh; -1 where no sides meet
    placeOf.setCount(mesh.vertices.count());
    std::fill(placeOf.begin(), placeOf.end(), -1);
    for (int i = 0; i < stopped.count(); i++) {
        const int place = placeOf[stopped[i]] = places.placeOf(i);
        const PackedVertex& shared = vertices[place];
        PackedVertex& v = mesh.vertices[stopped[i]];
        v.x = shared.x;
        v.y = shared.y;
        v.z = shared.z;
    }

    std::map<std::vector<int>, PackedPolygon*> faces; // by the places of their corners, the least one first
    std::vector<int> corners, reversed;
    for (PackedPolygon* face = mesh.polygons.begin() + firstPolygon; face != mesh.polygons.end(); face++) {
        corners.clear();
        for (int i = 0; i < face->count && (i == 0 || corners.back() >= 0); i++)
            corners.push_back(placeOf[mesh.indices[face->firstIndex + i]]);
        if (corners.back() < 0) // this one doesn't meet another side
            continue;
        std::rotate(corners.begin(), std::min_element(corners.begin(), corners.end()), corners.end());
        reversed = corners;
        std::reverse(reversed.begin() + 1, reversed.end());
        if (const auto other = faces.find(reversed); other != faces.end()) {
            face->count = other->second->count = 0;
            faces.erase(other);
        } else {
            faces.emplace(corners, face);
        }
    }
    const auto end = std::remove_if(mesh.polygons.begin() + firstPolygon, mesh.polygons.end(),
                                    [](const PackedPolygon& face) { return face.count == 0; });
    mesh.polygons.setCount(int(end - mesh.polygons.begin()));
}

// The perimeter or the holes, with their bevel.
struct Side {
    int part;
    const Array<BevelCurve>& curves;
    double xScale;
};

// Calls visit(side, curve) for all bevels that are wanted.
template <class Visit>
void forEachBevel(const SweepOptions& options, const Array<BevelCurve>& perimeter, const Array<BevelCurve>& hole,
                  Visit visit)
{
    for (const Side& side : {Side{PerimeterPart, perimeter, options.perimXScale}, {HolePart, hole, options.holeXScale}})
        if (options.parts & side.part)
            for (const BevelCurve& curve : side.curves)
                visit(side, curve);
}

// By less than a half. Never exactly as far: the last digit would decide which walls meet.
double roundedUp(double distance)
{
    return distance > 0 ? std::exp2(std::ceil(2 * std::log2(1.01 * distance)) / 2) : 0;
}

}

FaceSides::FaceSides(const Options& options, PolyShape2 face)
    : loops([&] {
          Array<int> starts;
          face.collectLoops(starts, depths, true);
          if (options.meshingOn)
              face.sliceAtGrid(options.tileWidth, options.tileHeight, 0, 0, true);
          return LoopList(face); // in the same order
      }()),
      walls(loops, options.outward, options.inward)
{
}

FaceSides::Options sidesFor(const SweepOptions& options, const Array<BevelCurve>& perimeter,
                            const Array<BevelCurve>& hole)
{
    FaceSides::Options sides;
    forEachBevel(options, perimeter, hole, [&](const Side& side, const BevelCurve& curve) {
        for (const Vec2& p : curve.points) {
            const double distance = p.x * side.xScale * options.depth;
            sides.outward = std::max(sides.outward, roundedUp(distance));
            sides.inward = std::max(sides.inward, roundedUp(-distance));
        }
        if (hasRidge(curve, side.xScale))
            sides.inward = FaceWalls::UntilTheyMeet;
    });
    if (options.meshingOn) {
        sides.meshingOn = true;
        sides.tileWidth = options.tileWidth;
        sides.tileHeight = options.tileHeight;
    }
    return sides;
}

void sweepBevels(const SweepOptions& options, const FaceSides& sides, const Array<BevelCurve>& perimeter,
                 const Array<BevelCurve>& hole, PackedObjDB& mesh)
{
    const double deepest = sides.walls.deepest();
    const int capPolygons = mesh.polygons.count();
    Array<int> stopped;          // vertices where sides meet
    Array<Vec2> onFront, onBack; // points on the borders of the caps, which don't know them
    Array<WallPoint> points;
    forEachBevel(options, perimeter, hole, [&](const Side& side, const BevelCurve& curve) {
        const Bevel bevel = measureBevel(curve, options.depth, side.xScale, deepest);
        for (int i = 0; i < sides.loops.count(); i++) {
            if ((sides.depths[i] != 0) != (side.part == HolePart))
                continue;
            sides.walls.follow(i, bevel.outward, bevel.inward, points);
            sweepBevel(bevel, options.depth, sides.depths[i] % 2, points, mesh, stopped);
            if (bevel.stations.count() == 0)
                continue;
            const bool joinsFront = joinsCap(bevel.stations[0], 0), joinsBack = joinsCap(*bevel.stations.fromEnd(0), 1);
            for (const WallPoint& point : points)
                if (point.isAdded) {
                    if (joinsFront)
                        onFront.append(point.place);
                    if (joinsBack)
                        onBack.append(point.place);
                }
        }
    });
    joinSides(stopped, capPolygons, mesh);
    addBorderPoints(onFront, options.depth / 2, capPolygons, mesh);
    addBorderPoints(onBack, -options.depth / 2, capPolygons, mesh);
}

void sweepBevels(const SweepOptions& options, const PolyShape2& face, const Array<BevelCurve>& perimeter,
                 const Array<BevelCurve>& hole, PackedObjDB& mesh)
{
    sweepBevels(options, FaceSides(sidesFor(options, perimeter, hole), face), perimeter, hole, mesh);
}
