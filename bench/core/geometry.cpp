// Caps and meshes: the time for twice the size, and against simple passes over the same data.
#include "core/packed_mesh.h"
#include "core/poly_shape.h"
#include "ratio.h"

#include <cmath>
#include <cstdio>
#include <memory>

// A ring whose rim and hole have a hundred waves.
static PolyShape2 wavyRing(int corners, int copies = 1)
{
    PolyShape2 shape;
    for (int copy = 0; copy < copies; copy++)
        for (bool hole : {false, true}) {
            Array<Vec2> loop;
            for (int i = 0; i < corners / 2; i++) {
                const double angle = (hole ? -4 : 4) * M_PI * i / corners;
                const double radius = (hole ? 300 : 500) + 20 * std::cos(100 * angle);
                loop.append({radius * std::cos(angle), radius * std::sin(angle)});
            }
            shape.addLoop(loop, loop);
        }
    return shape;
}

static BenchWork cutIntoPieces(int corners)
{
    return {[ring = wavyRing(corners)] {
        PolyShape2 shape = ring;
        shape.buildGrid();
        for (Array<int> piece; shape.extractConvexPiece(piece, 256) > 0;)
            keep(piece);
    }};
}

static BenchWork mergeRing(int corners, int copies = 1)
{
    return {[ring = wavyRing(corners, copies)] {
        PolyShape2 shape = ring;
        shape.mergeOverlaps();
        keep(shape);
    }};
}

// A hatched field
static BenchWork mergeBars(int count)
{
    PolyShape2 shape;
    for (int i = 0; i < count; i++) {
        Array<Vec2> bar;
        for (const Vec2& corner : {Vec2{0, 0}, Vec2{500, 0}, Vec2{500, 0.5}, Vec2{0, 0.5}})
            bar.append(corner + Vec2{0, double(i)});
        shape.addLoop(bar, bar);
    }
    return {[shape] {
        PolyShape2 merged = shape;
        merged.mergeOverlaps();
        keep(merged);
    }};
}

static BenchWork smoothGrid(int rows)
{
    auto mesh = std::make_shared<PackedObjDB>();
    constexpr int columns = 400;
    for (int y = 0; y <= rows; y++)
        for (int x = 0; x <= columns; x++)
            mesh->addPackedVertex(float(x), float(y), 0, 0, 0, 0, 0, 0);
    for (int y = 0; y < rows; y++)
        for (int x = 0; x < columns; x++) {
            const int first = y * (columns + 1) + x;
            const int face[] = {first, first + 1, first + columns + 2, first + columns + 1};
            mesh->addPackedPolygon(4, face, 0, 0, -1);
        }
    return {[mesh] { mesh->smoothNormals(30); }};
}

static RatioBenchmark pieces(
    "convex pieces of a wavy ring of 8,000 corners / of 2,000", 16, [] { return cutIntoPieces(8000); },
    [] { return cutIntoPieces(2000); });
static RatioBenchmark merging(
    "union of a wavy ring of 8,000 corners / of 2,000", 8, [] { return mergeRing(8000); },
    [] { return mergeRing(2000); });
static RatioBenchmark copies(
    "union of 30 equal rings / of one", 30, [] { return mergeRing(2000, 30); }, [] { return mergeRing(2000); });
static RatioBenchmark bars(
    "union of 8,000 bars / of 2,000", 12, [] { return mergeBars(8000); }, [] { return mergeBars(2000); });
static RatioBenchmark smoothing(
    "smooth normals of 160,000 faces / of 16,000", 20, [] { return smoothGrid(400); }, [] { return smoothGrid(40); });
