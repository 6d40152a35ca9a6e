// The edges of a mesh that line materials draw.
#include "core/matrix.h"
#include "scene/mesh_edges.h"

#include <gtest/gtest.h>

#include <set>

// Adds a face with vertices of its own, as a box or a bevel has them.
static void addFace(PackedObjDB& mesh, std::initializer_list<Vec3> corners)
{
    Array<int> indices;
    for (const Vec3& p : corners)
        indices.append(mesh.addPackedVertex(float(p.x), float(p.y), float(p.z), 0, 0, 0, 0, 1));
    mesh.addPackedPolygon(indices.count(), indices.begin(), 0, 0, -1);
}

static void addBox(PackedObjDB& mesh)
{
    for (int axis = 0; axis < 3; axis++)
        for (double side : {-1.0, 1.0}) {
            const auto corner = [&](double a, double b) {
                double p[3];
                p[axis] = side, p[(axis + 1) % 3] = a * side, p[(axis + 2) % 3] = b;
                return Vec3(p[0], p[1], p[2]);
            };
            addFace(mesh, {corner(-1, -1), corner(1, -1), corner(1, 1), corner(-1, 1)});
        }
}

static Array<Vec3f> seenFrom(const PackedObjDB& mesh, const Vec3& turn)
{
    const Matrix4 view = Matrix4().setEulerRotation(turn.x, turn.y, turn.z);
    Array<Vec3f> out;
    for (const PackedVertex& v : mesh.vertices)
        out.append(Vec3f(Vec3(v.x, v.y, v.z) * view));
    return out;
}

// Each edge names a triangle that has it.
static void expectTriangles(const PackedObjDB& mesh, const Array<MeshEdge>& edges)
{
    for (const MeshEdge& edge : edges) {
        const int* corners = mesh.indices.at(mesh.polygons[edge.polygon].firstIndex);
        const std::set<int> triangle{corners[0], corners[edge.triangle + 1], corners[edge.triangle + 2]};
        EXPECT_TRUE(triangle.count(edge.start) && triangle.count(edge.end));
    }
}

TEST(MeshEdges, SilhouetteGoesRoundWhatIsSeen)
{
    PackedObjDB box, square, apart;
    addBox(box);
    addFace(square, {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}});
    for (double gap : {0.00005, 0.0005}) // the first lies together with the square, the second doesn't
        addFace(gap < 0.0001 ? square : apart, {{1 + gap, 0, 0}, {2, 0, 0}, {2, 1, 0}, {1 + gap, 1, 0}});
    addFace(apart, {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}});

    const struct {
        const char* what;
        const PackedObjDB& mesh;
        Vec3 turn;
        int edges;
    } cases[] = {
        {"two squares with a common side", square, {0, 0, 0}, 6},
        {"their back", square, {180, 0, 0}, 0},
        {"two squares apart", apart, {0, 0, 0}, 8},
        {"a box, two faces seen", box, {0, 20, 0}, 6},
        {"a box, seen at a corner", box, {30, 40, 0}, 6},
    };
    for (const auto& c : cases) {
        const Array<MeshEdge> edges = silhouetteEdges(c.mesh, seenFrom(c.mesh, c.turn));
        EXPECT_EQ(edges.count(), c.edges) << c.what;
        expectTriangles(c.mesh, edges);
    }
    EXPECT_EQ(silhouetteEdges(box, Array<Vec3f>()).count(), 0);
}

TEST(MeshEdges, BorderOfPolygons)
{
    PackedObjDB strip; // three squares in a row that share their vertices
    for (int i = 0; i < 4; i++)
        for (float y : {0.0f, 1.0f})
            strip.addPackedVertex(float(i), y, 0, 0, 0, 0, 0, 1);
    for (int i = 0; i < 3; i++) {
        const int corners[] = {2 * i, 2 * i + 2, 2 * i + 3, 2 * i + 1};
        strip.addPackedPolygon(4, corners, 0, 0, -1);
    }
    const struct {
        std::initializer_list<int> polygons;
        int edges;
    } cases[] = {{{0, 1, 2}, 8}, {{0, 2}, 8}, {{1}, 4}, {{}, 0}, {{7}, 0}};
    for (const auto& c : cases) {
        Array<int> polygons;
        for (int i : c.polygons)
            polygons.append(i);
        const Array<MeshEdge> edges = boundaryEdges(strip, polygons);
        EXPECT_EQ(edges.count(), c.edges);
        expectTriangles(strip, edges);
    }
}
