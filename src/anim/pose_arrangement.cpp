// The first steps only find new places for the units. Then each unit goes to its place with all its members, and is
// scaled and turned there.
#include "anim/pose_arrangement.h"

#include "anim/seeds.h"

#include <algorithm>
#include <cmath>
#include <numeric>

// Exchanges places inside blocks of neighbours.
static void shuffle(Array<Vec3>& places, int type, int seed)
{
    if (type == 0 || type == 1)
        return;
    const int n = places.count(), block = type >= 2 && type <= 5 ? type : n;
    Array<int> order; // whose place each one takes
    order.setCount(n);
    std::iota(order.begin(), order.end(), 0);
    for (int start = 0; start < n; start += block) {
        const int end = std::min(start + block, n);
        for (int i = end - 1; i > start; i--)
            std::swap(order[i], order[start + int(unitRandom(seed, i) * (i - start + 1))]);
        if (std::is_sorted(order.at(start), order.at(end))) // a shuffle must show
            std::rotate(order.at(start), order.at(start) + 1, order.at(end));
    }
    const Array<Vec3> old = places;
    for (int i = 0; i < n; i++)
        places[i] = old[order[i]];
}

// ---- Shapes. Places are relative to the centre.

static double extentOr100(double extent)
{
    return extent < 1 ? 100 : extent;
}

// distributeParam1: number of lines; distributeParam2: the space between them
static void distributeOnLines(const AnimPoseSettings& s, double width, double gapInText, Array<Vec3>& places)
{
    const int n = places.count();
    const int wanted = int(std::clamp(s.distributeParam1, 1.0, double(n)));
    const int perLine = (n + wanted - 1) / wanted, lines = (n + perLine - 1) / perLine;
    const double gap = perLine > 1 ? std::max(width / (perLine - 1), gapInText) * s.distributeSize / 100 : 0;
    for (int i = 0; i < n; i++) {
        const int line = i / perLine, onThisLine = std::min(perLine, n - line * perLine);
        const double along = (i % perLine - (onThisLine - 1) / 2.0) * gap;
        const double across = ((lines - 1) / 2.0 - line) * s.distributeParam2;
        places[i] =
            s.distributeType == AnimPoseSettings::HorizontalLine ? Vec3(along, across, 0) : Vec3(-across, -along, 0);
    }
}

// distributeParam1: how much wider than high, in percent; distributeParam2, 2b: first and last angle
static void distributeOnCircle(const AnimPoseSettings& s, double width, double gapInText, Array<Vec3>& places)
{
    const int n = places.count();
    const double size = std::max(width, (n - 1) * gapInText) * s.distributeSize / 100;
    const double range = s.distributeParam2b - s.distributeParam2;
    const double step = range / std::max(std::abs(range) >= 360 ? n : n - 1, 1);
    const double radius = size / (2 * M_PI) * n / std::max(n - 1, 1), stretch = 1 + s.distributeParam1 / 100;
    for (int i = 0; i < n; i++) {
        const double angle = (s.distributeParam2 + i * step) * M_PI / 180;
        double x = std::sin(angle), y = std::cos(angle);
        if (s.distributeType == AnimPoseSettings::Square) {
            const double larger = std::max(std::abs(x), std::abs(y));
            x /= larger, y /= larger;
        }
        x *= radius * stretch, y *= radius;
        places[i] = s.distributeType == AnimPoseSettings::CircleX   ? Vec3(0, y, x)
                    : s.distributeType == AnimPoseSettings::CircleY ? Vec3(x, 0, y)
                                                                    : Vec3(x, y, 0);
    }
}

// Bends the plane into an arc of distributeSize percent of a whole turn. Answers its radius, 0 when it stays flat.
static double wrapAroundCylinder(const AnimPoseSettings& s, double width, double height, Array<Vec3>& places,
                                 Array<Vec3>& turns)
{
    const bool upright = s.distributeMenu1 == AnimPoseSettings::VerticalBend;
    const double bend = 2 * M_PI * s.distributeSize / 100;
    if (std::abs(bend) < 1e-6)
        return 0;
    const double radius = extentOr100(upright ? height : width) / bend;
    for (int i = 0; i < places.count(); i++) {
        Vec3& place = places[i];
        double& along = upright ? place.y : place.x;
        const double angle = along / radius, degrees = angle * 180 / M_PI;
        along = radius * std::sin(angle);
        place.z -= radius * (1 - std::cos(angle));
        turns[i] = upright ? Vec3(-degrees, 0, 0) : Vec3(0, degrees, 0);
    }
    return radius;
}

// The mean step to the right from one unit to the next. Steps back, to the start of a new line, don't count.
static double gapBetweenNeighbours(const Array<Vec3>& places)
{
    double sum = 0;
    int steps = 0;
    for (int i = 1; i < places.count(); i++)
        if (const double step = places[i].x - places[i - 1].x; step > 0)
            sum += step, steps++;
    return steps ? sum / steps : 0;
}

// Answers how far behind the centre the axis lies about which the whole is turned.
static double distribute(const AnimPoseSettings& s, const Vec3& centre, double gapInText, Array<Vec3>& places,
                         Array<Vec3>& turns)
{
    Box3 box;
    for (Vec3& place : places) {
        place = place - centre;
        box.extend(place);
    }
    const double width = box.xmax - box.xmin, height = box.ymax - box.ymin;
    const double size = extentOr100(std::max(width, height));
    double axis = 0;
    switch (s.distributeType) {
    case AnimPoseSettings::HorizontalLine:
    case AnimPoseSettings::VerticalLine:
        distributeOnLines(s, size, gapInText, places);
        break;
    case AnimPoseSettings::CircleX:
    case AnimPoseSettings::CircleY:
    case AnimPoseSettings::CircleZ:
    case AnimPoseSettings::Square:
        distributeOnCircle(s, size, gapInText, places);
        break;
    case AnimPoseSettings::CylinderWrap:
        axis = wrapAroundCylinder(s, width, height, places, turns);
        break;
    }
    for (Vec3& place : places)
        place += centre;
    return s.distributeCheck1 ? axis : 0;
}

// ---- All steps

void arrange(const AnimPoseSettings& s, const AnimUnits& units, Array<AnimState>& states)
{
    const int n = units.count;
    if (!n)
        return;
    const Array<Vec3> start = units.places(states);
    Array<Vec3> places = start, turns;
    turns.setCount(n);

    Vec3 centre = mean(places);
    if (s.moveToCenter) {
        for (Vec3& place : places)
            place = place - centre;
        centre = Vec3();
    }
    shuffle(places, s.shuffleType, s.shuffleSeed);
    double axis = 0;
    if (s.distributeType != AnimPoseSettings::NoDistribution)
        axis = distribute(s, centre, gapBetweenNeighbours(start), places, turns);
    for (int i = 0; i < n; i++) {
        places[i] += (places[i] - centre) * (s.spread / 100);
        const auto random = [&](int k) { return signedRandom(s.randomizeSeed, 3 * i + k); };
        places[i] += Vec3(random(0), random(1), random(2)) * s.randomizeDistance;
    }

    for (int e = 0; e < states.count(); e++) {
        const int i = units.unitOf[e];
        if (i < 0)
            continue;
        Placement& p = states[e].placement;
        p.translation += places[i] - start[i];
        p.turnAbout(places[i], turns[i]);
        p.sizeAbout(places[i], s.localScale * 0.01);
        p.turnAbout(places[i], s.localCenterRotation);
        p.sizeAbout(centre, s.globalScale * 0.01);
        p.turnAbout(centre - Vec3(0, 0, axis), s.globalCenterRotation);
        p.translation += s.moveDirectionVector * s.moveDistance;
    }
}
