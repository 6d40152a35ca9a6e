// Outlines of curves: joins, flattening, places along them.
#include "member_text.h"

#include "core/segment.h"
#include "modeling/outline.h"

#include <gtest/gtest.h>

#include <chrono>
#include <cmath>

namespace
{

using Points = std::vector<Vec2>;

Curve2 curve(Curve2::Type type, const Points& points)
{
    Curve2 c;
    c.type = type;
    for (const Vec2& p : points)
        c.appendPoint(p.x, p.y);
    c.updateLength();
    return c;
}

InputProfile2 outline(std::initializer_list<Curve2> curves)
{
    InputProfile2 result;
    result.contours.addOne();
    for (const Curve2& c : curves)
        result.contours[0].curves.append(c);
    result.setupHandles();
    return result;
}

Points pointsOf(const Shape2DB& flat, int polygon)
{
    Points points;
    for (int i : flat.polygon(polygon).points)
        points.push_back(*flat.point(i));
    return points;
}

}

TEST(Outline, JoinsAreSmoothOrCreased)
{
    // Two straight curves that meet at 10 or at 90 degrees, flattened with a crease angle of 30.
    for (auto [end, expected] : {std::pair(Vec2{20, 10 * std::tan(M_PI / 18)}, 3), {Vec2{10, 10}, 4}}) {
        Shape2DB flat;
        outline({curve(Curve2::Linear, {{0, 0}, {10, 0}}), curve(Curve2::Linear, {{10, 0}, end})})
            .flattenAdaptive(1, 30, flat);
        ASSERT_EQ(flat.polygonCount(), 1);
        EXPECT_EQ(flat.polygon(0).points.count(), expected);
        EXPECT_EQ(flat.polygon(0).kind, Shape2Polygon::Open);
    }
    // A circle closes without a repeated point, a square keeps its corners.
    const double k = 5.523;
    Shape2DB circle, square;
    outline({curve(Curve2::Bezier, {{10, 0}, {10, k}, {k, 10}, {0, 10}}),
             curve(Curve2::Bezier, {{0, 10}, {-k, 10}, {-10, k}, {-10, 0}}),
             curve(Curve2::Bezier, {{-10, 0}, {-10, -k}, {-k, -10}, {0, -10}}),
             curve(Curve2::Bezier, {{0, -10}, {k, -10}, {10, -k}, {10, 0}})})
        .flattenAdaptive(0.1, 30, circle);
    EXPECT_EQ(circle.polygon(0).kind, Shape2Polygon::Closed);
    EXPECT_EQ(pointsOf(circle, 0).size() % 4, 0u);
    outline({curve(Curve2::Linear, {{0, 0}, {1, 0}, {1, 1}, {0, 1}, {0, 0}})}).flattenAdaptive(1, 30, square);
    EXPECT_EQ(square.polygon(0).kind, Shape2Polygon::Closed);
    EXPECT_EQ(pointsOf(square, 0).size(), 8u);
}

TEST(Outline, FlattenedCurvesStayWithinTheTolerance)
{
    const Curve2 wave = curve(Curve2::Bezier, {{0, 0}, {40, 90}, {60, -90}, {100, 0}});
    for (double tolerance : {2.0, 0.2, 0.01}) {
        Array<Vec2> points, normals;
        wave.flattenAdaptive(tolerance, points, normals);
        for (int i = 0; i <= 1000; i++) {
            Vec2 p;
            wave.pointAt(i / 1000.0, p);
            double nearest = 1e9, t;
            for (int k = 1; k < points.count(); k++)
                nearest = std::min(nearest, pointSegmentDistance(points[k - 1], p, points[k], &t));
            EXPECT_LT(nearest, tolerance);
        }
    }
}

TEST(Outline, CuspsAndLoopsEnd)
{
    const auto start = std::chrono::steady_clock::now();
    for (const Points& points : {Points{{0, 0}, {100, 100}, {0, 100}, {100, 0}},
                                 {{0, 0}, {90, 90}, {-90, 90}, {0, 0}},
                                 {{0, 0}, {50, 0}, {50, 0}, {0, 0}},
                                 {{5, 5}, {5, 5}, {5, 5}, {5, 5}}}) {
        const Curve2 c = curve(Curve2::Bezier, points);
        Array<Vec2> flat, normals;
        EXPECT_EQ(c.flattenAdaptive(0, flat, normals), 0);
        EXPECT_LE(flat.count(), 4098);
        EXPECT_TRUE(std::isfinite(c.length));
    }
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(1));
}

TEST(Outline, NormalsSurviveHandlesOnTheirEnds)
{
    // The curve leaves upwards and arrives from the left, whatever lies on its ends.
    const Curve2 c = curve(Curve2::Bezier, {{0, 0}, {0, 0}, {0, 10}, {10, 10}});
    const Curve2 d = curve(Curve2::Bezier, {{0, 0}, {0, 10}, {10, 10}, {10, 10}});
    Vec2 p, normal;
    c.pointAt(0, p, &normal);
    EXPECT_NEAR(normal.x, -1, 1e-9);
    d.pointAt(1, p, &normal);
    EXPECT_NEAR(normal.x, 0, 1e-9);
    EXPECT_NEAR(normal.y, 1, 1e-9);
    // A fraction that rounds past the end is the end.
    const Curve2 line = curve(Curve2::Linear, {{0, 0}, {3, 4}, {3, 4}});
    line.pointAt(1 + 1e-12, p, &normal);
    EXPECT_EQ(p, (Vec2{3, 4}));
}

TEST(Outline, DrawnPathsAreCleanedUp)
{
    Curve2 line = curve(Curve2::Linear, {{0, 0}, {0.05, 0}, {10, 0}, {10.1, 0}, {10.15, 0}});
    EXPECT_EQ(line.removeDuplicatePoints(), 2);
    EXPECT_EQ(line.point(0), (Vec2{0.05, 0}));
    EXPECT_EQ(line.point(2), (Vec2{10.15, 0}));

    InputProfile2 bevel = outline({curve(Curve2::Linear, {{0, 100}, {5, 50}, {0.3, 0.2}})});
    bevel.normalizeBevel();
    EXPECT_EQ(bevel.contours[0].curves[0].point(0), (Vec2{0, 0}));
    EXPECT_EQ(bevel.contours[0].curves[0].point(2), (Vec2{0, 100}));
}

TEST(Outline, PlacesAreFractionsOfTheLength)
{
    const InputProfile2 path = outline({curve(Curve2::Linear, {{0, 0}, {10, 0}, {10, 10}}),
                                        curve(Curve2::Bezier, {{10, 10}, {20, 10}, {30, 10}, {40, 10}})});
    const CompositeCurve2& contour = path.contours[0];
    Array<double> breaks;
    contour.breakParams(breaks);
    const double expected[] = {0, 0.2, 0.4, 1};
    ASSERT_EQ(breaks.count(), 4);
    for (int i = 0; i < 4; i++)
        EXPECT_NEAR(breaks[i], expected[i], 1e-6);
    Vec2 p{10.4, 9.8};
    double t;
    EXPECT_TRUE(contour.paramOfPoint(p, 1, t));
    EXPECT_NEAR(t, 0.4, 1e-6);
    EXPECT_EQ(p, (Vec2{10, 10}));
    contour.pointAt(0.7, p);
    EXPECT_NEAR(p.x, 25, 1e-3);
}

TEST(Outline, TextReadsBackTheSame)
{
    InputProfile2 written = outline({curve(Curve2::Linear, {{0, 0}, {10, 0}, {10, 10}}),
                                     curve(Curve2::Bezier, {{10, 10}, {5, 12}, {1, 8}, {0, 0}})});
    written.contours.append(written.contours[0]);
    const std::string text = textOf(written);
    InputProfile2 read;
    EXPECT_EQ(readInto(read, text), "");
    read.setupHandles();
    EXPECT_EQ(textOf(read), text);
    EXPECT_TRUE(read.contours[1].closed);
    EXPECT_GT(read.contours[1].curves[1].length, 10);
    EXPECT_NE(readInto(read, "begin Curve2\n"), "");
}
