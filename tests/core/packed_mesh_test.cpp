// The packed mesh: corners that share vertices, faces cut into cells, smooth normals.

#include "core/mesh_tools.h"
#include "core/packed_mesh.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <map>
#include <random>
#include <vector>

namespace
{

using Triangle = std::array<Vec3, 3>;

struct Surface {
    const char* name;
    std::vector<Triangle> faces;
};

Surface cone()
{
    Surface cone{"cone", {}};
    constexpr int sides = 40;
    const auto rim = [](int i) { return Vec3(std::cos(2 * M_PI * i / sides), std::sin(2 * M_PI * i / sides), 0); };
    for (int i = 0; i < sides; i++)
        cone.faces.push_back({rim(i), rim(i + 1), Vec3(0, 0, 2)});
    return cone;
}

// With smooth slopes and sharp ridges
Surface ground()
{
    Surface ground{"ground", {}};
    const auto at = [](int x, int y) { return Vec3(x, y, 2 * std::abs(std::sin(x * 0.7)) + std::cos(y * 0.5)); };
    for (int x = 0; x < 12; x++)
        for (int y = 0; y < 12; y++) {
            ground.faces.push_back({at(x, y), at(x + 1, y), at(x + 1, y + 1)});
            ground.faces.push_back({at(x, y), at(x + 1, y + 1), at(x, y + 1)});
        }
    return ground;
}

Vec3 normalOf(const Triangle& face)
{
    Vec3 normal;
    normalizeVec3(normal, cross(face[1] - face[0], face[2] - face[0]));
    return normal;
}

// The normal at each corner of each face, smoothed in a mesh that takes the faces in this order.
std::vector<Triangle> smoothed(const Surface& surface, const std::vector<int>& order, bool shareVertices)
{
    PackedObjDB mesh;
    std::vector<Vec3> known;
    for (int face : order) {
        PolygonBuilder builder(mesh);
        for (const Vec3& corner : surface.faces[face]) {
            size_t i = std::find(known.begin(), known.end(), corner) - known.begin();
            if (i == known.size() || !shareVertices) {
                i = mesh.addVertex(corner);
                known.push_back(corner);
            }
            builder.addVertexIndex(int(i));
        }
        builder.commit();
    }
    mesh.smoothNormals(40);

    std::vector<Triangle> normals(order.size());
    for (size_t i = 0; i < order.size(); i++)
        for (int corner = 0; corner < 3; corner++)
            mesh.getNormal(normals[order[i]][corner], mesh.indices[mesh.polygons[i].firstIndex + corner]);
    return normals;
}

int addSquare(GeometryInterface& mesh, double size)
{
    PolygonBuilder builder(mesh);
    for (const Vec3& p : {Vec3(0, 0, 0), Vec3(size, 0, 0), Vec3(size, size, 0), Vec3(0, size, 0)}) {
        builder.addVertexIndex(mesh.addVertex(p));
        builder.addTexCoordIndex(mesh.addTexCoord(p));
        builder.addNormalIndex(mesh.addNormal(Vec3(0, 0, 1)));
    }
    return builder.commit();
}

const PackedObjDB::GroupTest noGroup = [](int) { return false; };

}

TEST(PackedMesh, SmoothNormalsDoNotDependOnHowTheMeshWasMade)
{
    for (const Surface& surface : {cone(), ground()}) {
        std::vector<int> order(surface.faces.size());
        for (size_t i = 0; i < order.size(); i++)
            order[i] = int(i);
        const std::vector<Triangle> expected = smoothed(surface, order, true);

        // No seam where two faces meet at less than the angle, and no smoothing across all the others
        const double cosLimit = std::cos(40 * M_PI / 180);
        int creases = 0;
        for (size_t a = 0; a < order.size(); a++)
            for (size_t b = 0; b < a; b++)
                for (int i = 0; i < 9; i++) {
                    if (surface.faces[a][i / 3] != surface.faces[b][i % 3])
                        continue;
                    const double difference = length(expected[a][i / 3] - expected[b][i % 3]);
                    const bool smooth = dot(normalOf(surface.faces[a]), normalOf(surface.faces[b])) >= cosLimit;
                    ASSERT_LT(smooth ? difference : 0, 1e-6) << surface.name << " faces " << a << ", " << b;
                    creases += difference > 0.1;
                }
        EXPECT_EQ(creases > 0, surface.name == std::string("ground"));

        std::mt19937 random(1);
        for (int round = 0; round < 10; round++) {
            std::shuffle(order.begin(), order.end(), random);
            const std::vector<Triangle> normals = smoothed(surface, order, round % 2);
            for (size_t face = 0; face < normals.size(); face++)
                for (int i = 0; i < 3; i++)
                    ASSERT_LT(length(normals[face][i] - expected[face][i]), 1e-5) << surface.name << " face " << face;
        }
    }
}

TEST(PackedMesh, CornersShareVerticesByTheirNumbers)
{
    PackedObjDB mesh;
    const int corners[] = {0, 1, 2}, texCoords[] = {0, 0, 0}, otherNormals[] = {0, 1, 1}, missing[] = {0, 1, 3};
    for (int i = 0; i < 3; i++)
        mesh.addVertex(Vec3(i, i * i, 0));
    mesh.addTexCoord(Vec3(0.5, 0.25, 7));
    mesh.addNormal(Vec3(0, 0, 1));
    mesh.addPolygon(MeshFace, 5, 3, corners, 3, texCoords, 3, texCoords, 9);
    EXPECT_EQ(mesh.vertexCount(), 3);
    mesh.addPolygon(MeshFace, 5, 3, corners, 3, texCoords, 3, otherNormals, 9); // a normal that doesn't exist is zero
    mesh.addPolygon(MeshFace, 5, 3, corners, 3, texCoords, 3, otherNormals, 9);
    EXPECT_EQ(mesh.vertexCount(), 5);
    EXPECT_EQ(mesh.addPolygon(MeshFace, 5, 3, missing, 0, nullptr, 0, nullptr, 9), -1);
    EXPECT_EQ(mesh.addPolygon(MeshFace, 5, 3, corners, 2, texCoords, 0, nullptr, 9), 3); // too short a list is dropped

    Vec3 uv;
    EXPECT_EQ(mesh.getTexCoord(uv, 0), Vec3(0.5, 0.25, 0));
    PolygonRecord polygon;
    readPolygon(mesh, 0, polygon);
    EXPECT_EQ(polygon.group, 5);
    EXPECT_EQ(polygon.flags, 9);
    EXPECT_EQ(polygon.texCoords.count(), 3);
}

TEST(PackedMesh, FacesAreCutIntoCells)
{
    struct Case {
        double square, cell;
        int faces, vertices;
    };
    // The third last is tiny, but its corners are apart all the same. The others have too many cells and stay whole.
    for (const Case& c :
         {Case{1, 0.5, 4, 9}, {1, 0, 1, 4}, {1, 0.3, 16, 25}, {0.02, 0.5, 1, 4}, {1e6, 0.5, 1, 4}, {1e30, 0.5, 1, 4}}) {
        PackedObjDB source, cut;
        addSquare(source, c.square);
        const double cell[3] = {c.cell, c.cell, 0};
        cut.copyClipped(source, cell, noGroup);
        EXPECT_EQ(cut.polygonCount(), c.faces) << c.square << " " << c.cell;
        EXPECT_EQ(cut.vertexCount(), c.vertices) << c.square << " " << c.cell;
        EXPECT_NEAR(cut.bounds.xmax / c.square, 1, 1e-6);
        for (const PackedVertex& vertex : cut.vertices) {
            EXPECT_NEAR(vertex.u, vertex.x, 1e-6);
            EXPECT_EQ(vertex.nz, 1);
        }
        cut.copyClipped(source, cell, [](int) { return true; });
        EXPECT_EQ(cut.polygonCount(), 1);
    }
}

TEST(MeshTools, PolygonsOfAnyLengthAreSplitPickedAndUnified)
{
    constexpr int sides = 5000;
    ObjDB mesh;
    addSquare(mesh, 1);
    PolygonBuilder wheel(mesh);
    wheel.setGroup(7);
    for (int i = 0; i < sides; i++)
        wheel.addVertexIndex(mesh.addVertex(Vec3(std::cos(2 * M_PI * i / sides), std::sin(2 * M_PI * i / sides), 0)));
    wheel.commit();

    PackedObjDB fans;
    quadrangulate(mesh, fans, 4);
    EXPECT_EQ(fans.polygonCount(), 1 + (sides - 2) / 2);
    PolygonRecord last;
    readPolygon(fans, fans.polygonCount() - 1, last);
    EXPECT_EQ(last.positions.count(), 4);
    EXPECT_EQ(fans.vertices[last.positions[0]].x, 1); // the wheel's first corner

    ObjDB group, unified;
    extractGroup(mesh, group, 7);
    EXPECT_EQ(group.vertexCount(), sides);
    EXPECT_EQ(group.polygonCount(), 1);
    unifyVertices(mesh, unified);
    EXPECT_EQ(unified.normalCount(), sides + 4);
    readPolygon(unified, 1, last);
    EXPECT_EQ(last.group, 7);
    EXPECT_TRUE(last.positions.equals(last.normals));
}
