#include "core/mesh_table.h"

#include <algorithm>

void readPolygon(const GeometryInterface& mesh, int i, PolygonRecord& out)
{
    const int *v, *t, *n;
    int count, texCount, normalCount;
    mesh.getPolygonRefs(i, &out.kind, &out.group, &count, &v, &texCount, &t, &normalCount, &n, nullptr);
    for (Array<int>* list : {&out.positions, &out.texCoords, &out.normals})
        list->setCount(count);
    mesh.getPolygon(i, &out.kind, &out.group, &count, out.positions.begin(), &texCount, out.texCoords.begin(),
                    &normalCount, out.normals.begin(), &out.flags);
    out.texCoords.setCount(texCount);
    out.normals.setCount(normalCount);
}

void copyVertexTables(const GeometryInterface& source, GeometryInterface& target)
{
    Vec3 value;
    for (int i = 0; i < source.vertexCount(); i++)
        target.addVertex(source.getVertex(value, i));
    for (int i = 0; i < source.texCoordCount(); i++)
        target.addTexCoord(source.getTexCoord(value, i));
    for (int i = 0; i < source.normalCount(); i++)
        target.addNormal(source.getNormal(value, i));
}

IndexPool::~IndexPool()
{
    for (int* block : m_blocks)
        delete[] block;
}

int* IndexPool::store(const int* list, int n)
{
    if (n > m_remaining) {
        const int size = std::max(n, m_blockSize);
        m_blocks.append(nullptr);
        *m_blocks.fromEnd(0) = m_next = new int[size_t(size)];
        m_remaining = size;
    }
    int* const copy = m_next;
    std::copy_n(list, n, copy);
    if (n > 0)
        m_next += n;
    m_remaining -= n;
    return copy;
}

ObjDB::ObjDB() : m_pool(2048), m_vertices(0, 100), m_normals(0, 100), m_texCoords(0, 100), m_polygons(0, 20) {}

int ObjDB::addVertex(const Vec3& position)
{
    return m_vertices.append(position);
}

int ObjDB::addNormal(const Vec3& normal)
{
    return m_normals.append(normal);
}

int ObjDB::addTexCoord(const Vec3& uv)
{
    return m_texCoords.append(uv);
}

int ObjDB::addPolygon(int kind, int group, int nV, const int* v, int nT, const int* t, int nN, const int* n, int flags)
{
    for (int i = 0; i < nV; i++)
        if (v[i] < 0 || v[i] >= m_vertices.count())
            return -1;
    return m_polygons.append({kind, group, flags, nV, m_pool.store(v, nV), nT == nV ? m_pool.store(t, nV) : nullptr,
                              nN == nV ? m_pool.store(n, nV) : nullptr});
}

int ObjDB::vertexCount() const
{
    return m_vertices.count();
}

int ObjDB::texCoordCount() const
{
    return m_texCoords.count();
}

int ObjDB::normalCount() const
{
    return m_normals.count();
}

int ObjDB::polygonCount() const
{
    return m_polygons.count();
}

static Vec3& entryOrZero(Vec3& out, const Array<Vec3>& table, int i)
{
    return out = i >= 0 && i < table.count() ? table[i] : Vec3();
}

Vec3& ObjDB::getVertex(Vec3& out, int i) const
{
    return entryOrZero(out, m_vertices, i);
}

Vec3& ObjDB::getTexCoord(Vec3& out, int i) const
{
    return entryOrZero(out, m_texCoords, i);
}

Vec3& ObjDB::getNormal(Vec3& out, int i) const
{
    return entryOrZero(out, m_normals, i);
}

void ObjDB::getPolygon(int i, int* kind, int* group, int* nV, int* vOut, int* nT, int* tOut, int* nN, int* nOut,
                       int* flags) const
{
    const int *v, *t, *n;
    getPolygonRefs(i, kind, group, nV, &v, nT, &t, nN, &n, flags);
    std::copy_n(v, *nV, vOut);
    std::copy_n(t, *nT, tOut);
    std::copy_n(n, *nN, nOut);
}

void ObjDB::getPolygonRefs(int i, int* kind, int* group, int* nV, const int** v, int* nT, const int** t, int* nN,
                           const int** n, int* flags) const
{
    const MeshPolygon& polygon = m_polygons[i];
    *kind = polygon.kind;
    *group = polygon.group;
    *v = polygon.vertexIndices;
    *t = polygon.texIndices;
    *n = polygon.normalIndices;
    *nV = *v ? polygon.count : 0;
    *nT = *t ? polygon.count : 0;
    *nN = *n ? polygon.count : 0;
    if (flags)
        *flags = polygon.flags;
}
