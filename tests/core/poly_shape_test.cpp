// Outlines: union, tiles and convex pieces of random shapes whose corners, edges and cuts all fall onto each other, and
// the single steps on small ones.

#include "outline_checks.h"

#include "core/convex_pieces.h"
#include "core/mesh_table.h"

#include <gtest/gtest.h>

#include <random>
#include <vector>

namespace
{

using Loop = Array<Vec2>;

Loop loopOf(std::initializer_list<Vec2> points)
{
    Loop loop;
    for (const Vec2& p : points)
        loop.append(p);
    return loop;
}

Loop box(double x0, double y0, double x1, double y1)
{
    return loopOf({{x0, y0}, {x1, y0}, {x1, y1}, {x0, y1}});
}

Loop reversed(Loop loop)
{
    std::reverse(loop.begin(), loop.end());
    return loop;
}

PolyShape2 shapeOf(const std::vector<Loop>& loops)
{
    PolyShape2 shape;
    for (const Loop& loop : loops)
        addOutline(shape, loop);
    return shape;
}

class Dice
{
public:
    explicit Dice(unsigned seed) : m_random(seed) {}
    int operator()(int below) { return int(m_random() % unsigned(below)); }

private:
    std::mt19937 m_random;
};

// Rectangles, triangles and circles, counter-clockwise, with corners on whole numbers from 0 to 20.
Loop randomLoop(Dice& dice)
{
    for (;;) {
        Loop loop;
        const Vec2 corner{double(dice(16)), double(dice(16))};
        switch (dice(3)) {
        case 0:
            loop = box(corner.x, corner.y, corner.x + 1 + dice(4), corner.y + 1 + dice(4));
            break;
        case 1:
            for (int i = 0; i < 3; i++)
                loop.append({double(dice(21)), double(dice(21))});
            break;
        default:
            const int n = 5 + dice(12), radius = 2 + dice(4);
            for (int i = 0; i < n; i++) {
                const double angle = 2 * M_PI * i / n;
                const Vec2 p{std::round(10 + corner.x / 3 + radius * std::cos(angle)),
                             std::round(10 + corner.y / 3 + radius * std::sin(angle))};
                if (loop.count() == 0 || (p != *loop.fromEnd(0) && p != loop[0]))
                    loop.append(p);
            }
        }
        if (signedArea(loop) < 0)
            loop = reversed(loop);
        if (loop.count() > 2 && signedArea(loop) > 0.4)
            return loop;
    }
}

// The length of a scan line that lies inside at least one loop.
double filledLength(const std::vector<Loop>& loops, double y)
{
    std::vector<std::pair<double, int>> crossings;
    for (const Loop& loop : loops)
        for (int i = 0; i < loop.count(); i++) {
            const Vec2 a = loop[i], b = loop[(i + 1) % loop.count()];
            if ((a.y > y) != (b.y > y))
                crossings.emplace_back(a.x + (b.x - a.x) * (y - a.y) / (b.y - a.y), a.y > y ? 1 : -1);
        }
    std::sort(crossings.begin(), crossings.end());
    double sum = 0;
    for (size_t i = 0, wound = 0; i < crossings.size(); i++) {
        wound += size_t(crossings[i].second);
        if (wound > 0 && i + 1 < crossings.size())
            sum += crossings[i + 1].first - crossings[i].first;
    }
    return sum;
}

std::vector<Loop> loopsOf(const PolyShape2& shape)
{
    const LoopList list(shape);
    return {list.begin(), list.end()};
}

}

TEST(PolyShape, UnionOfShapesOnOneGridIsCutIntoPiecesAndTiles)
{
    constexpr int rounds = 4000;
    int failures = 0;
    for (int round = 0; round < rounds && failures < 5; round++) {
        Dice dice(round);
        std::vector<Loop> loops;
        for (int i = 2 + dice(8); i > 0; i--)
            loops.push_back(randomLoop(dice));
        PolyShape2 shape = shapeOf(loops);
        shape.mergeOverlaps();

        const std::vector<Loop> merged = loopsOf(shape);
        bool sound = true;
        for (double y = 0.13; y < 21; y += 0.377)
            sound = sound && std::abs(filledLength(loops, y) - filledLength(merged, y)) < 0.1;
        const double area = shapeArea(shape);
        const PieceReport whole = takePieces(shape);
        shape.sliceAtGrid(1 + dice(5), 1 + dice(5), 0, 0, false);
        const PieceReport tiles = takePieces(shape);
        for (const PieceReport& report : {whole, tiles})
            sound = sound && !report.dented && !report.leftOver && std::abs(report.area - area) < 0.001;
        failures += !sound;
        EXPECT_TRUE(sound) << "round " << round << ": area " << area << ", pieces " << whole.area << " ("
                           << whole.dented << " dented, " << whole.leftOver << " left), tiles " << tiles.area << " ("
                           << tiles.dented << " dented, " << tiles.leftOver << " left)";
    }
}

namespace
{

// A face whose holes hang on its rim, and on each other, by doubled edges.
class HoledFace
{
public:
    explicit HoledFace(Dice& dice) : m_dice(dice)
    {
        const int columns = 1 + dice(5);
        m_area = columns * 10.0 * height;
        addEdge({0, 0});
        for (int column = 0; column < columns; column++) {
            const Vec2 foot{column * 10 + 5.0, 0};
            if (const int holes = dice(4)) {
                addEdge(foot);
                addHole(foot.x, 5, holes);
                addEdge(foot);
            }
        }
        addEdge({columns * 10.0, 0});
        addEdge({columns * 10.0, height});
        addEdge({0, height});
        std::rotate(loop.begin(), loop.begin() + dice(loop.count()), loop.end());
    }

    Loop loop;
    double area() const { return m_area; }

private:
    static constexpr double height = 35;

    // Now and then with extra points, which are the same in both directions.
    void addEdge(const Vec2& to)
    {
        if (loop.count()) {
            const Vec2 from = *loop.fromEnd(0);
            const int parts = 1 + int(std::abs(from.x + to.x + 3 * (from.y + to.y))) % 3;
            for (int i = 1; i < parts; i++)
                loop.append(from.x + from.y < to.x + to.y ? from + (to - from) * (double(i) / parts)
                                                          : to + (from - to) * (double(parts - i) / parts));
        }
        loop.append(to);
    }

    // Clockwise from its lowest corner. The next hole hangs on its highest one.
    void addHole(double x, double y, int holes)
    {
        const int half = 2 + m_dice(5);
        Loop hole;
        for (int i = 0; i < 2 * half; i++) {
            const double angle = -M_PI / 2 - M_PI * i / half, radius = 1 + m_dice(30) / 10.0;
            hole.append(Vec2{x, y} + Vec2{i % half ? std::cos(angle) : 0, std::sin(angle)} * radius);
        }
        m_area += signedArea(hole);
        for (int i = 0; i < hole.count(); i++) {
            addEdge(hole[i]);
            if (i == half && holes > 1) {
                addHole(x, y + 10, holes - 1);
                addEdge(hole[i]);
            }
        }
        addEdge(hole[0]);
    }

    Dice& m_dice;
    double m_area;
};

Vec3 newellNormal(const Array<Vec3>& corners) // twice the area long
{
    Vec3 sum;
    for (int i = 0; i < corners.count(); i++)
        sum += cross(corners[i], corners[(i + 1) % corners.count()]);
    return sum;
}

}

TEST(PolyShape, FacesWithHolesOnDoubledEdgesKeepTheirArea)
{
    for (int round = 0; round < 2000; round++) {
        Dice dice(round);
        const HoledFace face(dice);
        // On a slanted plane
        const Vec3 right(0.6, 0, 0.8), up(-0.64, 0.6, 0.48);
        ObjDB mesh, pieces;
        Array<int> corners;
        for (const Vec2& p : face.loop)
            corners.append(mesh.addVertex(right * p.x + up * p.y));
        mesh.addPolygon(MeshFace, 3, corners.count(), corners.begin(), 0, nullptr, 0, nullptr, -1);
        extractPolygon(mesh, pieces);

        double area = 0;
        int dented = 0;
        for (int i = 0; i < pieces.polygonCount(); i++) {
            PolygonRecord piece;
            readPolygon(pieces, i, piece);
            ASSERT_EQ(piece.group, 3);
            Array<Vec3> positions;
            positions.setCount(piece.positions.count());
            for (int j = 0; j < positions.count(); j++)
                pieces.getVertex(positions[j], piece.positions[j]);
            area += dot(newellNormal(positions), cross(right, up)) / 2;
            for (int j = 0, n = positions.count(); j < n; j++) {
                const Vec3 a = positions[(j + 1) % n] - positions[j],
                           b = positions[(j + 2) % n] - positions[(j + 1) % n];
                dented += dot(cross(a, b), cross(right, up)) < -1e-6;
            }
        }
        ASSERT_NEAR(area, face.area(), 1e-6 * face.area()) << "round " << round;
        ASSERT_EQ(dented, 0) << "round " << round;
    }
}

namespace
{

struct UnionCase {
    const char* name;
    std::vector<Loop> loops;
    double area;
};

const UnionCase unionCases[] = {
    {"overlapping squares", {box(0, 0, 2, 2), box(1, 1, 3, 3)}, 7},
    {"hole that runs like its rim", {box(0, 0, 10, 10), box(4, 4, 6, 6)}, 96},
    {"island in a hole", {box(0, 0, 10, 10), box(2, 2, 8, 8), box(4, 4, 6, 6)}, 68},
    {"bar that begins inside a stroke", {box(0, 0, 4, 10), loopOf({{2, 4}, {9, 4}, {9, 6}, {2, 6}})}, 50},
    {"hole that begins on the rim's corner", {box(0, 0, 10, 10), loopOf({{10, 10}, {2, 9}, {2, 2}, {9, 2}})}, 44},
    {"letter drawn twice",
     {box(0, 0, 10, 10), reversed(box(4, 4, 6, 6)), box(0, 0, 10, 10), reversed(box(4, 4, 6, 6))},
     96},
    {"ring on a disc", {box(0, 0, 10, 10), box(0, 0, 10, 10), box(4, 4, 6, 6)}, 100},
    {"rings across each other",
     {box(0, 0, 10, 10), reversed(box(2, 2, 8, 8)), box(6, 3, 12, 9), reversed(box(7, 4, 11, 8))},
     78},
    {"bar across a ring that lies in another one and was drawn the other way round",
     {box(0, 0, 10, 10), reversed(box(2, 2, 8, 8)), reversed(box(3, 3, 7, 7)), box(4, 4, 6, 6), box(5, 4.5, 12, 5.5)},
     80},
    {"stroke drawn twice in part", {loopOf({{0, 0}, {5, 0}, {9, 0}, {9, 4}, {5, 4}, {0, 4}}), box(5, 0, 9, 4)}, 36},
};

}

TEST(PolyShape, NestingTellsHolesFromStrokes)
{
    for (const UnionCase& c : unionCases) {
        PolyShape2 shape = shapeOf(c.loops);
        shape.orientLoops();
        shape.mergeOverlaps();
        EXPECT_NEAR(shapeArea(shape), c.area, 0.05) << c.name;
    }
    PolyShape2 hole = shapeOf({reversed(box(0, 0, 1, 1))});
    hole.mergeOverlaps();
    EXPECT_EQ(hole.links.count(), 0);
}

TEST(PolyShape, CutsInterpolateTheValuesOfNewCorners)
{
    PolyShape2 shape = shapeOf({box(0, 0, 4, 4)}); // its values are its points
    PolyShape2 marked = shape;
    shape.sliceAtGrid(2, 0, 1, 0, false);
    std::vector<double> areas;
    for (const Loop& loop : loopsOf(shape))
        areas.push_back(signedArea(loop));
    std::sort(areas.begin(), areas.end());
    EXPECT_EQ(areas, (std::vector<double>{4, 4, 8}));

    marked.sliceAtGrid(2, 2, 0, 0, true);
    EXPECT_EQ(loopsOf(marked).size(), 1u);
    EXPECT_EQ(marked.links.count(), 8);
    for (const PolyShape2* cut : {&shape, &marked})
        EXPECT_TRUE(cut->values.equals(cut->points));
    EXPECT_EQ(marked.sliceAtGrid(1e-9, 0, 0, 0, true), 0); // ends
}

TEST(PolyShape, LoopsAreReadInPartsAndCleaned)
{
    Loop circle;
    for (int i = 0; i < 600; i++)
        circle.append(Vec2{std::cos(i * M_PI / 300), std::sin(i * M_PI / 300)} * 1000);
    PolyShape2 shape = shapeOf({circle, box(0, 0, 1, 1)});
    Array<int> part;
    std::vector<int> sizes;
    while (shape.extractLoop(part, 300))
        sizes.push_back(part.count());
    EXPECT_EQ(sizes, (std::vector<int>{300, 300, 4}));

    // An abandoned loop is none of the next one's business.
    PolyShape2 other = shapeOf({circle});
    other.extractLoop(part, 10);
    other.reset();
    addOutline(other, box(0, 0, 1, 1));
    EXPECT_EQ(other.extractLoop(part, 10), 1);
    EXPECT_EQ(part.count(), 4);

    PolyShape2 spiky = shapeOf({loopOf({{0, 0}, {4, 0}, {4, 0.0005}, {4, 4}, {9, 4}, {4, 4}, {2, 4}, {0, 4}})});
    spiky.mergeNearVertices(0.001);
    spiky.removeCollinear(0.001);
    spiky.compact();
    EXPECT_EQ(spiky.links.count(), 4);
    EXPECT_EQ(spiky.points.count(), 4);
}

TEST(PolyShape, SharpDoubledCornersAreCutBack)
{
    // A needle 10 long with a tip of 11 degrees, which stands twice
    PolyShape2 shape = shapeOf({loopOf({{0, -1}, {10, 0}, {10, 0}, {0, 1}})});
    shape.chamferCorners(80, 2);
    const std::vector<Loop> loops = loopsOf(shape);
    ASSERT_EQ(loops.size(), 1u);
    ASSERT_EQ(loops[0].count(), 6);
    double right = 0;
    for (const Vec2& p : loops[0])
        right = std::max(right, p.x);
    EXPECT_NEAR(right, 10 - 2 * 10 / std::sqrt(101), 1e-9);

    shape = shapeOf({loopOf({{0, -1}, {10, 0}, {10, 0}, {0, 1}})});
    shape.chamferCorners(80, 1e6); // no further than half its edges
    const Loop cut = loopsOf(shape)[0];
    for (const Vec2& p : cut)
        EXPECT_TRUE(p.x >= 0 && p.x <= 5 && std::abs(p.y) <= 1) << p.x << " " << p.y;

    const PolyShape2 before = shape = shapeOf({box(0, 0, 4, 4)});
    shape.chamferCorners(80, 2); // no corner is doubled
    EXPECT_TRUE(shape.points.equals(before.points));
}

TEST(PolyShape, OutlinesThatCrossThemselvesAreTakenApartToo)
{
    for (int round = 0; round < 2000; round++) {
        Dice dice(round);
        Loop loop;
        for (int i = 3 + dice(60); i > 0; i--)
            loop.append({double(dice(15)), double(dice(15))});
        PolyShape2 shape = shapeOf({loop});
        shape.buildGrid();
        double area = 0;
        for (Array<int> piece; shape.takePiece(piece);) {
            Loop corners;
            for (int corner : piece)
                corners.append(shape.points[corner]);
            area += signedArea(corners);
        }
        // Parts that run the other way round count below 0.
        ASSERT_NEAR(area, signedArea(loop), 1e-9) << "round " << round;
    }
}
