// 3D meshes: the interface that all producers of geometry write to and all consumers read from, and ObjDB, the table
// that numbers positions, texture coordinates and normals apart.
//
// Vertices are added in the order position, normal, texture coordinate; counts, getters and the index lists of a
// polygon go position, texture coordinate, normal. A texture coordinate is a Vec3 with u in x and v in y.
#pragma once

#include "core/array.h"
#include "core/vectors.h"

// The kinds of polygons, with their stored numbers.
enum MeshPolygonKind { MeshFace = 0, MeshLine = 1, MeshPoints = 2 };

class ObjGroupPools; // the group names of a model file, defined by its reader

class GeometryInterface
{
public:
    virtual ~GeometryInterface() = default;

    // Each answers the index of what was added.
    virtual int addVertex(const Vec3& position) = 0;
    virtual int addNormal(const Vec3& normal) = 0;
    virtual int addTexCoord(const Vec3& uv) = 0;

    // The group is the polygon's material or element group; the flags are kept as they are (most producers pass -1).
    // A texture or normal list that isn't as long as the position list is dropped. With a position that doesn't exist,
    // nothing is added and the answer is -1.
    virtual int addPolygon(int kind, int group, int nV, const int* v, int nT, const int* t, int nN, const int* n,
                           int flags) = 0;

    virtual int vertexCount() const = 0;
    virtual int texCoordCount() const = 0;
    virtual int normalCount() const = 0;
    virtual int polygonCount() const = 0;

    // Each answers `out`.
    virtual Vec3& getVertex(Vec3& out, int i) const = 0;
    virtual Vec3& getTexCoord(Vec3& out, int i) const = 0;
    virtual Vec3& getNormal(Vec3& out, int i) const = 0;

    // Copies the lists into buffers that must be large enough: for polygons from outside use readPolygon. A list that
    // the polygon hasn't got has the count 0. `flags` may be null.
    virtual void getPolygon(int i, int* kind, int* group, int* nV, int* vOut, int* nT, int* tOut, int* nN, int* nOut,
                            int* flags) const = 0;
    // The same with pointers to the stored lists, valid until the next polygon is added.
    virtual void getPolygonRefs(int i, int* kind, int* group, int* nV, const int** v, int* nT, const int** t, int* nN,
                                const int** n, int* flags) const = 0;
};

// One polygon of any length. The texture and normal lists are either empty or as long as the position list.
struct PolygonRecord {
    int kind = MeshFace;
    int group = -1;
    int flags = -1;
    Array<int> positions;
    Array<int> texCoords;
    Array<int> normals;
};

void readPolygon(const GeometryInterface& mesh, int i, PolygonRecord& out);

// Adds all positions, texture coordinates and normals of a mesh, so that its indexes hold in the target too.
void copyVertexTables(const GeometryInterface& source, GeometryInterface& target);

// Hands out room for index lists from large blocks, which live as long as the pool.
class IndexPool
{
public:
    explicit IndexPool(int blockSize = 1024) : m_blockSize(blockSize) {}
    ~IndexPool();
    IndexPool(const IndexPool&) = delete;
    IndexPool& operator=(const IndexPool&) = delete;

    int* store(const int* list, int n); // a copy of the list; null for an empty one before the first block

private:
    Array<int*> m_blocks;
    int m_blockSize;
    int* m_next = nullptr;
    int m_remaining = 0;
};

struct MeshPolygon {
    int kind = MeshFace;
    int group = -1;
    int flags = -1;
    int count = 0;                // corners
    int* vertexIndices = nullptr; // all three lie in the pool of the mesh
    int* texIndices = nullptr;    // null without texture coordinates
    int* normalIndices = nullptr; // null without normals
};

class ObjDB : public GeometryInterface
{
public:
    ObjDB();

    int addVertex(const Vec3& position) override;
    int addNormal(const Vec3& normal) override;
    int addTexCoord(const Vec3& uv) override;
    int addPolygon(int kind, int group, int nV, const int* v, int nT, const int* t, int nN, const int* n,
                   int flags) override;

    int vertexCount() const override;
    int texCoordCount() const override;
    int normalCount() const override;
    int polygonCount() const override;

    // A polygon may name texture coordinates and normals that don't exist: such an index gives the zero vector.
    Vec3& getVertex(Vec3& out, int i) const override;
    Vec3& getTexCoord(Vec3& out, int i) const override;
    Vec3& getNormal(Vec3& out, int i) const override;

    void getPolygon(int i, int* kind, int* group, int* nV, int* vOut, int* nT, int* tOut, int* nN, int* nOut,
                    int* flags) const override;
    void getPolygonRefs(int i, int* kind, int* group, int* nV, const int** v, int* nT, const int** t, int* nN,
                        const int** n, int* flags) const override;

private:
    IndexPool m_pool;
    Array<Vec3> m_vertices;
    Array<Vec3> m_normals;
    Array<Vec3> m_texCoords;
    Array<MeshPolygon> m_polygons;
};
