// Flattened profiles, and the searches behind the operations on outlines.

#include "core/point_grid.h"
#include "core/range_sweep.h"
#include "core/segment.h"
#include "core/shape_table.h"

#include <gtest/gtest.h>

#include <random>
#include <set>

TEST(ShapeTable, MeasuresAlongAPolyline)
{
    Shape2DB table;
    const int corners[] = {0, 1, 2};
    for (const Vec2& p : {Vec2{0, 0}, Vec2{1, 0}, Vec2{1, 1}})
        table.addPoint(p);
    for (const Vec2& n : {Vec2{0, -2}, Vec2{1, -1}, Vec2{2, 0}})
        table.addNormal(n);
    table.addPolygon(Shape2Polygon::Open, 0, 3, corners, 0, nullptr, 3, corners);
    table.addPolygon(Shape2Polygon::NoOutline, 0, 3, corners, 0, nullptr, 3, corners);
    table.addPolygon(Shape2Polygon::Open, 0, 1, corners, 0, nullptr, 1, corners);
    for (int i = 0; i < 3; i++)
        table.measurePolygon(i);
    EXPECT_EQ(table.polygon(0).length, 2);

    struct Case {
        Vec2 from, nearest;
        double fraction;
    };
    for (const Case& c : {Case{{0.5, -1}, {0.5, 0}, 0.25}, {{3, -1}, {1, 0}, 0.5}, {{0, 5}, {1, 1}, 1}}) {
        Vec2 point, normal;
        double fraction;
        EXPECT_EQ(table.nearestPoint(0, c.from, point, normal), 0);
        EXPECT_EQ(table.lengthFraction(0, c.from, &fraction), 0);
        EXPECT_EQ(point, c.nearest);
        EXPECT_EQ(fraction, c.fraction);
        EXPECT_NEAR(length(normal), 1, 1e-12);
    }
    Array<Vec2> span;
    EXPECT_EQ(table.extractSpan(0, 0.25, 0.75, span), 0);
    ASSERT_EQ(span.count(), 3);
    EXPECT_EQ(span[0], (Vec2{0.5, 0}));
    EXPECT_EQ(span[1], (Vec2{1, 0}));
    EXPECT_EQ(span[2], (Vec2{1, 0.5}));

    double fraction;
    EXPECT_EQ(table.lengthFraction(1, {0, 0}, &fraction), -1);
    EXPECT_EQ(table.extractSpan(3, 0, 1, span), -1);
    EXPECT_EQ(table.lengthFraction(2, {5, 5}, &fraction), 0); // a polygon without a length
    EXPECT_EQ(fraction, 0);
}

TEST(SpatialSearch, FindsWhatABruteForceSearchFinds)
{
    std::mt19937 random(1);
    const auto number = [&] { return double(random() % 100); };
    Array<Range1> ranges;
    Array<Vec2> points;
    for (int i = 0; i < 300; i++) {
        const double min = number();
        ranges.append({min, min + double(random() % 12) - 2}); // some are empty
        points.append({number(), number()});
    }
    std::multiset<std::pair<int, int>> expected, found;
    for (int a = 0; a < ranges.count(); a++)
        for (int b = 0; b < a; b++)
            if (ranges[a].overlaps(ranges[b]))
                expected.insert({b, a});
    RangeSweep sweep(ranges);
    for (int a, b; sweep.nextPair(&a, &b);)
        found.insert(std::minmax(a, b));
    EXPECT_EQ(found, expected);
    EXPECT_FALSE((Range1{1, -1}.overlaps({0, 2})));

    BucketGrid2 grid;
    Array<int> items;
    EXPECT_EQ(grid.query(0, 1, 0, 1, items), -1);
    grid.build(points, 7, 9);
    for (int i = 0; i < 100; i++) {
        const double x = number(), y = number();
        grid.query(x, x + 9, y, y + 9, items);
        EXPECT_LT(items.count(), 60);
        for (int point = 0; point < points.count(); point++) {
            const Vec2 offset = points[point] - Vec2{x, y};
            const bool inside = offset.x >= 0 && offset.x <= 9 && offset.y >= 0 && offset.y <= 9;
            EXPECT_TRUE(!inside || items.indexOf(point) >= 0);
        }
    }
}

TEST(Segment, MeetsSegmentsAndLines)
{
    const Segment2 segment({0, 0}, {4, 0}), across({2, -1}, {2, 1}), beyond({9, -1}, {9, 1}), parallel({0, 1}, {4, 1});
    double t = 0;
    Vec2 point;
    EXPECT_TRUE(segment.intersectSegment(across, &t));
    EXPECT_EQ(t, 0.5);
    EXPECT_FALSE(segment.intersectSegment(beyond, nullptr));
    EXPECT_TRUE(segment.intersectLine(beyond, point));
    EXPECT_EQ(point, (Vec2{9, 0}));
    EXPECT_FALSE(segment.intersectLine(parallel, point));
    EXPECT_TRUE(segment.isOnPositiveSide({1, 2}));
    EXPECT_EQ(pointSegmentDistance({0, 0}, {7, 4}, {4, 0}, &t), 5);
    EXPECT_EQ(t, 1);
}
