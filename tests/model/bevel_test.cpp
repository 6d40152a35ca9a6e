// The steps from an outline to a bevelled body, on shapes that can be checked by hand.
#include "../tools/letter_meshes.h"

#include "modeling/wall_fronts.h"

#include <gtest/gtest.h>

#include <cmath>
#include <map>
#include <set>
#include <tuple>

namespace
{

Ring ring(std::initializer_list<Vec2> points)
{
    Ring r;
    for (const Vec2& p : points)
        r.append(p);
    return r;
}

Ring withDoubledCorners(const Ring& r)
{
    Ring doubled;
    for (const Vec2& p : r)
        for (int i = 0; i < 2; i++)
            doubled.append(p);
    return doubled;
}

PolyShape2 faceOf(std::initializer_list<Ring> loops)
{
    PolyShape2 face;
    Ring normals;
    for (const Ring& loop : loops) {
        loopVertexNormals(loop, normals);
        face.addLoop(loop, normals);
    }
    return face;
}

InputProfile2 straightProfile(std::initializer_list<Vec2> points)
{
    InputProfile2 profile;
    profile.contours.addOne();
    Curve2& curve = profile.contours[0].curves[profile.contours[0].curves.addOne()];
    for (const Vec2& p : points)
        curve.appendPoint(p.x, p.y);
    curve.updateLength();
    return profile;
}

BevelCurve sample(const InputProfile2& profile, const BevelOptions& options, const CurveIntervals* intervals,
                  int expected)
{
    Shape2DB flat;
    profile.flattenAdaptive(0.5, 30, flat);
    BevelCurve curve;
    EXPECT_EQ(sampleBevelCurve(options, profile, flat, 0, intervals, curve), expected);
    return curve;
}

}

TEST(Bevel, RingsMoveSideways)
{
    const struct {
        const char* what;
        Ring from;
        double distance;
        Ring to;
    } cases[] = {
        {"square", ring({{0, 0}, {10, 0}, {10, 10}, {0, 10}}), 2, ring({{-2, -2}, {12, -2}, {12, 12}, {-2, 12}})},
        {"square inward", ring({{0, 0}, {10, 0}, {10, 10}, {0, 10}}), -2, ring({{2, 2}, {8, 2}, {8, 8}, {2, 8}})},
        {"L", ring({{0, 0}, {20, 0}, {20, 10}, {10, 10}, {10, 20}, {0, 20}}), 2,
         ring({{-2, -2}, {22, -2}, {22, 12}, {12, 12}, {12, 22}, {-2, 22}})},
        {"hole", ring({{0, 0}, {0, 10}, {10, 10}, {10, 0}}), 2, ring({{2, 2}, {2, 8}, {8, 8}, {8, 2}})},
    };
    for (const auto& c : cases)
        for (bool doubled : {false, true}) {
            Ring out;
            offsetRing(doubled ? withDoubledCorners(c.from) : c.from, c.distance, out);
            for (int i = 0; i < out.count(); i++)
                EXPECT_LT(length(out[i] - c.to[doubled ? i / 2 : i]), 0.05) << c.what << " " << i;
        }
    // A hole that is too small closes.
    Ring out;
    offsetRing(ring({{0, 0}, {0, 10}, {10, 10}, {10, 0}}), 6, out);
    for (const Vec2& p : out)
        EXPECT_EQ(p, (Vec2{5, 5}));
}

TEST(Bevel, FaceIsGrownAndItsCornersAreDoubled)
{
    const InputProfile2 square = straightProfile({{0, 0}, {10, 0}, {10, 10}, {0, 10}, {0, 0}});
    Shape2DB flat;
    square.flattenAdaptive(0.5, 30, flat);
    for (auto [offset, low] : {std::pair(0.0, -0.03), {-0.5, 0.5}, {2.0, -2.0}}) {
        PolyShape2 face;
        FaceOptions options;
        options.frontFaceOffset = offset;
        buildFace(options, flat, face);
        EXPECT_EQ(face.links.count(), 8);
        Box2 box;
        for (const Vec2& p : face.points)
            box.extend(p.x, p.y);
        EXPECT_NEAR(box.xmin, low, 0.005);
        EXPECT_NEAR(box.ymax, 10 - low, 0.005);
    }
}

TEST(Bevel, SpursOfTheOutlineAreLeftOut)
{
    // The left side runs past the corner and back.
    const InputProfile2 outline =
        straightProfile({{0, 100}, {0.1, 50}, {0.1, 50.5}, {0.2, 0}, {100, 0}, {100, 100}, {0, 100}});
    Shape2DB flat;
    outline.flattenAdaptive(0.5, 30, flat);
    PolyShape2 face;
    buildFace({}, flat, face);
    ASSERT_EQ(LoopList(face).count(), 1);
    EXPECT_EQ(LoopList(face)[0].count(), 2 * 4); // hard corners
}

// An outline in one stroke that crosses itself: both halves are filled, wherever the points lie.
TEST(Bevel, CrossedOutlinesAreFilled)
{
    const struct {
        const char* what;
        std::initializer_list<Vec2> points;
        double area;
    } cases[] = {
        {"bow tie", {{0, 0}, {100, 100}, {100, 0}, {0, 100}, {0, 0}}, 5000},
        {"uneven bow tie", {{0, 0}, {90, 60}, {90, 0}, {0, 60}, {0, 0}}, 2700},
        {"with a point in the crossing", {{0, 0}, {50, 50}, {100, 100}, {100, 0}, {50, 50}, {0, 100}, {0, 0}}, 5000},
        {"three in a row",
         {{0, 0}, {20, 20}, {40, 0}, {60, 20}, {60, 0}, {40, 20}, {20, 0}, {0, 20}, {0, 0}},
         100 + 200 + 200 + 100},
        {"loop in a stroke", {{0, 0}, {60, 0}, {60, 40}, {20, 40}, {20, -20}, {0, -20}, {0, 0}}, 40 * 40 + 20 * 20},
    };
    for (const auto& c : cases) {
        Shape2DB flat;
        straightProfile(c.points).flattenAdaptive(0.5, 30, flat);
        PolyShape2 face;
        buildFace({}, flat, face);
        double area = 0;
        for (const Ring& loop : LoopList(face))
            for (int i = 0; i < loop.count(); i++)
                area += cross(loop[i], loop[(i + 1) % loop.count()]) / 2;
        EXPECT_NEAR(area, c.area, 0.01 * c.area + 5) << c.what;
    }

    // A curve that crosses itself is as smooth as any other: its bevel makes no spikes.
    InputProfile2 eight = straightProfile({});
    for (int i = 0; i <= 80; i++) {
        const double a = 2 * M_PI * i / 80, d = 1 + std::sin(a) * std::sin(a);
        eight.contours[0].curves[0].appendPoint(80 * std::cos(a) / d, 80 * std::sin(a) * std::cos(a) / d);
    }
    eight.contours[0].curves[0].updateLength();
    Shape2DB flat;
    eight.flattenAdaptive(0.05, 40, flat);
    PolyShape2 face;
    buildFace({}, flat, face);
    const Array<BevelCurve> medium = bevelCurves(straightProfile({{0, 0}, {10, 10}, {10, 90}, {0, 100}}));
    PackedObjDB mesh;
    sweepBevels({}, face, medium, medium, mesh);
    Box2 box;
    for (const PackedVertex& v : mesh.vertices)
        box.extend(v.x, v.y);
    EXPECT_NEAR(box.xmax, 82, 0.1);
    EXPECT_NEAR(box.ymax, 28.3 + 2, 0.1);
}

TEST(Bevel, NarrowPlacesBreakUpInward)
{
    // Two squares joined by a bar of width 2, and a frame whose right side is that thin.
    const Array<Ring> joined = LoopList(faceOf({ring({{0, 0},
                                                      {10, 0},
                                                      {10, 4},
                                                      {20, 4},
                                                      {20, 0},
                                                      {30, 0},
                                                      {30, 10},
                                                      {20, 10},
                                                      {20, 6},
                                                      {10, 6},
                                                      {10, 10},
                                                      {0, 10}})}));
    const Array<Ring> frame =
        LoopList(faceOf({ring({{0, 0}, {32, 0}, {32, 30}, {0, 30}}), ring({{10, 10}, {10, 20}, {30, 20}, {30, 10}})}));
    for (auto [loops, distance, count, area] : {std::tuple(joined, 0.5, 1, 162 + 11.0),
                                                {joined, 2.0, 2, 72.0},
                                                {frame, 0.5, 2, 31 * 29 - 21 * 11.0},
                                                {frame, 2.0, 1, 28 * 26 - 22 * 14.0}}) {
        Array<Ring> left;
        shrinkLoops(loops, distance, left);
        EXPECT_EQ(left.count(), count);
        double sum = 0;
        for (const Ring& r : left)
            for (int i = 0; i < r.count(); i++)
                sum += cross(r[i], r[(i + 1) % r.count()]) / 2;
        EXPECT_NEAR(sum, area, 0.1);
    }
}

TEST(Bevel, CapsAreFlatAndMirrored)
{
    PackedObjDB mesh;
    CapOptions options;
    options.depth = 10;
    buildCaps(options, faceOf({ring({{0, 0}, {100, 0}, {100, 50}, {0, 50}})}), mesh);
    ASSERT_EQ(mesh.vertexCount(), 8);
    ASSERT_EQ(mesh.polygonCount(), 2);
    EXPECT_EQ(mesh.vertices[0], (PackedVertex{0, 0, 0, 0, 1, 0, 0, 5}));
    EXPECT_EQ(mesh.vertices[4], (PackedVertex{1, 0, 0, 0, -1, 0, 0, -5}));
    for (int i = 0; i < 4; i++)
        EXPECT_EQ(mesh.indices[i] + 4, mesh.indices[7 - i]);

    // Tiles: four columns of two, numbered; none without a size.
    for (auto [size, pieces] : {std::pair(25.0, 8), {0.0, 1}}) {
        options.meshingOn = true;
        options.tileWidth = options.tileHeight = size;
        options.parts = FrontPart;
        buildCaps(options, faceOf({ring({{0, 0}, {100, 0}, {100, 50}, {0, 50}})}), mesh);
        EXPECT_EQ(mesh.polygonCount(), pieces);
        std::set<int> tiles;
        for (const PackedPolygon& polygon : mesh.polygons)
            tiles.insert(polygon.flags);
        EXPECT_EQ(int(tiles.size()), pieces);
    }
}

TEST(Bevel, SamplesCarryMaterials)
{
    const InputProfile2 side = straightProfile({{0, 0}, {0, 100}});
    EXPECT_EQ(sample(side, {}, nullptr, 0).points.count(), 2);
    EXPECT_EQ(sample(side, {20, 1, 5}, nullptr, 0).points.count(), 6);

    CurveIntervals intervals;
    intervals.intervals.append({0, 0.5, 1});
    intervals.intervals.append({0.5, 1, 2});
    const BevelCurve bands = sample(side, {}, &intervals, 0);
    ASSERT_EQ(bands.points.count(), 3);
    EXPECT_NEAR(bands.points[1].y, 0.5, 1e-9);
    EXPECT_NEAR(bands.params[1], 0.5, 1e-9);
    EXPECT_EQ(bands.materials[0], 1);
    EXPECT_EQ(bands.materials[1], 2);
    // While the boundary is dragged, the two bands are one.
    intervals.dragBoundary = 0;
    EXPECT_EQ(sample(side, {}, &intervals, 0).materials[0], 2);
    intervals.dragBoundary = -1;
    intervals.intervals[1].end = 0.9;
    sample(side, {}, &intervals, -1);
}

TEST(Bevel, SidesRunAroundTheLoops)
{
    const PolyShape2 face =
        faceOf({ring({{0, 0}, {40, 0}, {40, 40}, {0, 40}}), ring({{10, 10}, {10, 30}, {30, 30}, {30, 10}})});
    const Array<BevelCurve> flat = bevelCurves(straightProfile({{0, 0}, {0, 100}}));
    PackedObjDB mesh;
    SweepOptions options;
    options.parts = PerimeterPart;
    sweepBevels(options, face, flat, flat, mesh);
    ASSERT_EQ(mesh.vertexCount(), 10);
    EXPECT_EQ(mesh.polygonCount(), 4);
    for (int i = 0; i < 10; i++) {
        EXPECT_FLOAT_EQ(mesh.vertices[i].u, (i % 5) / 4.0f);
        EXPECT_FLOAT_EQ(mesh.vertices[i].v, i < 5);
        EXPECT_FLOAT_EQ(mesh.vertices[i].z, i < 5 ? 10 : -10);
    }
    EXPECT_NEAR(mesh.vertices[0].nx, -std::sqrt(0.5), 1e-6); // out of the corner

    mesh.clear();
    options.parts = HolePart;
    sweepBevels(options, face, flat, flat, mesh);
    ASSERT_EQ(mesh.vertexCount(), 10);
    EXPECT_FLOAT_EQ(mesh.vertices[0].u, 1);
    EXPECT_FLOAT_EQ(mesh.vertices[4].u, 0);
}

// A bevel that is drawn closed becomes a tube: its last ring is its first.
TEST(Bevel, ClosedBevelsAreTubes)
{
    const PolyShape2 face = faceOf({ring({{0, 0}, {40, 0}, {40, 40}, {0, 40}})});
    for (bool closed : {true, false}) {
        InputProfile2 circle = straightProfile({});
        for (int i = 0; i <= (closed ? 16 : 12); i++)
            circle.contours[0].curves[0].appendPoint(20 * std::sin(i * M_PI / 8), 50 - 20 * std::cos(i * M_PI / 8));
        circle.contours[0].curves[0].updateLength();
        const Array<BevelCurve> curves = bevelCurves(circle);
        PackedObjDB mesh;
        sweepBevels({}, face, curves, curves, mesh);
        const int rings = curves[0].points.count();
        std::set<int> used;
        for (int corner : mesh.indices)
            used.insert(corner * rings / mesh.vertexCount());
        EXPECT_EQ(int(used.size()), closed ? rings - 1 : rings);
    }
}

// A sharp corner keeps its point, and a thin hole its place.
TEST(Bevel, SidesReachAsFarAsTheirCorners)
{
    const Array<BevelCurve> medium = bevelCurves(straightProfile({{0, 0}, {10, 10}, {10, 90}, {0, 100}}));
    for (double degrees : {12.0, 20.0, 22.0, 23.0, 60.0}) {
        const double half = degrees / 2 * M_PI / 180;
        PackedObjDB mesh;
        sweepBevels({}, faceOf({ring({{0, 0}, {-100, 100 * std::tan(half)}, {-100, -100 * std::tan(half)}})}), medium,
                    medium, mesh);
        float right = 0;
        for (const PackedVertex& v : mesh.vertices)
            right = std::max(right, v.x);
        EXPECT_NEAR(right, 2 / std::sin(half), 0.01) << degrees;
    }

    InputProfile2 outline = straightProfile({{0, 0}, {100, 0}, {100, 100}, {0, 100}, {0, 0}});
    outline.contours.append(
        straightProfile({{51.042, 34.353}, {51.411, 40.262}, {52.261, 54.052}, {51.769, 46.173}, {51.042, 34.353}})
            .contours[0]);
    Shape2DB flat;
    outline.flattenAdaptive(0.2, 40, flat);
    PolyShape2 square;
    buildFace({}, flat, square);
    PackedObjDB mesh;
    sweepBevels({}, square, medium, medium, mesh);
    for (const PackedVertex& v : mesh.vertices)
        EXPECT_TRUE(v.x > -2.1 && v.x < 102.1 && v.y > -2.1 && v.y < 102.1) << v.x << ", " << v.y;
}

// A bar of width 10 whose bevel goes 6 inward: its sides meet in the middle, and its ends in hips.
TEST(Bevel, WallsMeetInTheMiddle)
{
    const PolyShape2 bar = faceOf({ring({{0, 0}, {50, 0}, {50, 10}, {0, 10}})});
    for (const std::initializer_list<Vec2>& profile :
         {std::initializer_list<Vec2>{{-30, -25}, {0, 0}, {0, 100}}, {{0, 0}, {-30, 30}, {0, 60}, {0, 100}}}) {
        PackedObjDB mesh;
        const Array<BevelCurve> curves = bevelCurves(straightProfile(profile));
        sweepBevels({}, bar, curves, curves, mesh);
        int ridge = 0;
        for (const PackedVertex& v : mesh.vertices) {
            EXPECT_GE(v.x, 0);
            EXPECT_LE(v.x, 50);
            const float depth = std::min({v.x, 50 - v.x, v.y, 10 - v.y});
            EXPECT_LT(depth, 5.01);
            if (depth > 4.99) {
                ridge++;
                EXPECT_NEAR(v.y, 5, 0.01);
            }
        }
        EXPECT_GT(ridge, 3);
    }
}

// The walls of a notch meet in a crease. A round bevel stays smooth up to there, and has no faces behind it.
TEST(Bevel, WallsAreSmoothUpToTheirCrease)
{
    const InputProfile2 outline =
        straightProfile({{0, 0}, {100, 0}, {100, 60}, {60, 60}, {51, 20}, {49, 20}, {40, 60}, {0, 60}, {0, 0}});
    Shape2DB flat;
    outline.flattenAdaptive(0.2, 40, flat);
    PolyShape2 face;
    buildFace({}, flat, face);
    const BuiltInBevel round = builtInBevels()[85];
    ASSERT_EQ(round.name, "Semicircle");
    const PackedObjDB mesh = extrude(face, bevelCurves(round.outline), {.parts = PerimeterPart});
    std::map<std::pair<long, long>, float> slopes; // by place
    int shared = 0;
    for (const PackedPolygon& polygon : mesh.polygons) {
        int onCrease = 0;
        for (int i = 0; i < polygon.count; i++) {
            const PackedVertex& v = mesh.vertices[mesh.indices[polygon.firstIndex + i]];
            if (std::fabs(v.x - 50) > 0.01)
                continue;
            onCrease++;
            const auto [known, isNew] = slopes.try_emplace({std::lround(v.y * 100), std::lround(v.z * 100)}, v.nz);
            shared += !isNew;
            EXPECT_NEAR(v.nz, known->second, 0.01) << v.y << ", " << v.z;
        }
        EXPECT_LT(onCrease, polygon.count) << "a face between the walls";
    }
    EXPECT_GT(shared, 20);
}
