// The mesh that is drawn and exported: every distinct combination of position, texture coordinate and normal that a
// corner uses is one packed vertex, and a polygon has a single list of packed vertices.
//
// It is filled through GeometryInterface with separate numbering, or with packed vertices and polygons directly. The
// source tables are only needed meanwhile: clearSourceArrays() drops them.
#pragma once

#include "core/array.h"
#include "core/mesh_table.h"
#include "core/plane.h"
#include "core/vectors.h"

#include <functional>
#include <unordered_map>

struct ClipPolygon;
class Matrix4;

// OpenGL's interleaved format T2F_N3F_V3F: the drawing hands over the table as it stands.
struct PackedVertex {
    float u = 0, v = 0;
    float nx = 0, ny = 0, nz = 0;
    float x = 0, y = 0, z = 0;

    bool operator==(const PackedVertex&) const = default;
};
static_assert(sizeof(PackedVertex) == 32);

struct PackedPolygon {
    int kind = MeshFace;
    int count = 0;      // corners
    int firstIndex = 0; // where they begin in the index list
    int group = 0;
    int altGroup = 0; // a second group number; all producers store the same one
    int flags = -1;
};

class PackedObjDB : public GeometryInterface
{
public:
    enum Flags { HasTexCoords = 1, HasNormals = 2 };
    // Answers whether the faces of a group (that is, of its material) are meant.
    using GroupTest = std::function<bool(int group)>;

    Array<PackedVertex> vertices;
    Array<int> indices; // of all polygons
    Array<PackedPolygon> polygons;
    Box3 bounds;   // of welded vertices only
    int flags = 0; // Flags; survives clear()

    int addVertex(const Vec3& position) override;
    int addNormal(const Vec3& normal) override;
    int addTexCoord(const Vec3& uv) override;
    // Answers -1 and adds nothing when a position doesn't exist. Texture coordinates and normals that don't are zero.
    int addPolygon(int kind, int group, int nV, const int* v, int nT, const int* t, int nN, const int* n,
                   int flags) override;

    // These count and read packed vertices.
    int vertexCount() const override;
    int texCoordCount() const override; // 0 while no corner had one
    int normalCount() const override;   // the same
    int polygonCount() const override;
    Vec3& getVertex(Vec3& out, int i) const override;
    Vec3& getTexCoord(Vec3& out, int i) const override;
    Vec3& getNormal(Vec3& out, int i) const override;
    void getPolygon(int i, int* kind, int* group, int* nV, int* vOut, int* nT, int* tOut, int* nN, int* nOut,
                    int* flags) const override;
    // Always reports all three lists: they are one.
    void getPolygonRefs(int i, int* kind, int* group, int* nV, const int** v, int* nT, const int** t, int* nN,
                        const int** n, int* flags) const override;

    int addPackedVertex(float x, float y, float z, float u, float v, float nx, float ny, float nz);
    int addPackedPolygon(int count, const int* cornerIndices, int group, int altGroup, int polygonFlags);
    PackedPolygon* polygonAt(int i); // null when there is none
    const PackedPolygon* polygonAt(int i) const;
    Plane polygonPlane(int i) const;

    void clear();             // all but the flags
    void clearSourceArrays(); // the source tables, and the memory of welded vertices
    // Makes one packed vertex of each source position, but only when no polygon has made any.
    void packUnreferencedVertices();

    // The packed vertex with exactly these values: an earlier welded one, or a new one.
    int addWeldedVertex(const Vec3& position, const Vec3& normal, const Vec3& uvw);

    // New normals: faces that meet at less than the angle share theirs, also when others link them. A vertex on a
    // crease is split. A negative angle means 89.9 degrees.
    void smoothNormals(double creaseAngleDegrees);

    // Far to near, as seen from a point in the coordinates that the matrix leads to.
    void sortPolygonsByDistance(const Vec3& point, const Matrix4& objectMatrix);
    // Texture coordinates from the light: u = v = how much a corner of a cartoon material faces it.
    void setCartoonCoordinates(const GroupTest& isCartoon, const Vec3& lightDirection, const Matrix4& matrix);

    // Becomes a copy of another mesh, with its faces cut into cells of this size; 0 doesn't cut along that axis.
    // Lines and points are left out.
    void copyClipped(const PackedObjDB& source, const double cellSize[3], const GroupTest& staysWhole);
    void addClippedPolygon(const ClipPolygon& piece);

private:
    // What a position's corners used. Further combinations of one position are linked in m_keyChain.
    struct CornerKey {
        int texIndex = -1;
        int normalIndex = -1;
        int packedIndex = -1;
        int next = -1;
    };
    struct VertexHash {
        size_t operator()(const PackedVertex& vertex) const;
    };

    int resolveCorner(int p, int t, int n);
    int packVertex(int p, int t, int n);

    Array<Vec3f> m_positions;
    Array<Vec3f> m_normals;
    Array<Vec2f> m_texCoords;
    Array<CornerKey> m_keys; // one per position
    Array<CornerKey> m_keyChain;
    std::unordered_map<PackedVertex, int, VertexHash> m_welded;
};
