#include "core/packed_mesh.h"
#include "core/matrix.h"

#include <algorithm>
#include <bit>

int PackedObjDB::addVertex(const Vec3& position)
{
    m_keys.append({});
    return m_positions.append(Vec3f(position));
}

int PackedObjDB::addNormal(const Vec3& normal)
{
    return m_normals.append(Vec3f(normal));
}

int PackedObjDB::addTexCoord(const Vec3& uv)
{
    return m_texCoords.append({float(uv.x), float(uv.y)});
}

int PackedObjDB::addPolygon(int kind, int group, int nV, const int* v, int nT, const int* t, int nN, const int* n,
                            int polygonFlags)
{
    for (int i = 0; i < nV; i++)
        if (v[i] < 0 || v[i] >= m_positions.count())
            return -1;
    const int firstIndex = indices.count();
    for (int i = 0; i < nV; i++)
        indices.append(resolveCorner(v[i], nT == nV ? t[i] : -1, nN == nV ? n[i] : -1));
    return polygons.append({kind, nV, firstIndex, group, group, polygonFlags});
}

// Equal are corners with the same numbers, not those with the same values.
int PackedObjDB::resolveCorner(int p, int t, int n)
{
    flags |= (t != -1 ? HasTexCoords : 0) | (n != -1 ? HasNormals : 0);
    CornerKey* key = &m_keys[p];
    if (key->packedIndex < 0) {
        *key = {t, n, packVertex(p, t, n), -1};
        return key->packedIndex;
    }
    while (key->texIndex != t || key->normalIndex != n) {
        if (key->next < 0) {
            key->next = m_keyChain.count();
            return m_keyChain[m_keyChain.append({t, n, packVertex(p, t, n), -1})].packedIndex;
        }
        key = &m_keyChain[key->next];
    }
    return key->packedIndex;
}

int PackedObjDB::packVertex(int p, int t, int n)
{
    const Vec2f uv = t >= 0 && t < m_texCoords.count() ? m_texCoords[t] : Vec2f();
    const Vec3f normal = n >= 0 && n < m_normals.count() ? m_normals[n] : Vec3f();
    const Vec3f& position = m_positions[p];
    return addPackedVertex(position.x, position.y, position.z, uv.x, uv.y, normal.x, normal.y, normal.z);
}

int PackedObjDB::vertexCount() const
{
    return vertices.count();
}

int PackedObjDB::texCoordCount() const
{
    return flags & HasTexCoords ? vertices.count() : 0;
}

int PackedObjDB::normalCount() const
{
    return flags & HasNormals ? vertices.count() : 0;
}

int PackedObjDB::polygonCount() const
{
    return polygons.count();
}

Vec3& PackedObjDB::getVertex(Vec3& out, int i) const
{
    return out = {vertices[i].x, vertices[i].y, vertices[i].z};
}

Vec3& PackedObjDB::getTexCoord(Vec3& out, int i) const
{
    return out = {vertices[i].u, vertices[i].v, 0};
}

Vec3& PackedObjDB::getNormal(Vec3& out, int i) const
{
    return out = {vertices[i].nx, vertices[i].ny, vertices[i].nz};
}

void PackedObjDB::getPolygon(int i, int* kind, int* group, int* nV, int* vOut, int* nT, int* tOut, int* nN, int* nOut,
                             int* polygonFlags) const
{
    const int *v, *t, *n;
    getPolygonRefs(i, kind, group, nV, &v, nT, &t, nN, &n, polygonFlags);
    *nT = flags & HasTexCoords ? *nV : 0;
    *nN = flags & HasNormals ? *nV : 0;
    std::copy_n(v, *nV, vOut);
    std::copy_n(t, *nT, tOut);
    std::copy_n(n, *nN, nOut);
}

void PackedObjDB::getPolygonRefs(int i, int* kind, int* group, int* nV, const int** v, int* nT, const int** t, int* nN,
                                 const int** n, int* polygonFlags) const
{
    const PackedPolygon& polygon = polygons[i];
    *kind = polygon.kind;
    *group = polygon.group;
    *nV = *nT = *nN = polygon.count;
    *v = *t = *n = indices.at(polygon.firstIndex);
    if (polygonFlags)
        *polygonFlags = polygon.flags;
}

int PackedObjDB::addPackedVertex(float x, float y, float z, float u, float v, float nx, float ny, float nz)
{
    return vertices.append({u, v, nx, ny, nz, x, y, z});
}

int PackedObjDB::addPackedPolygon(int count, const int* cornerIndices, int group, int altGroup, int polygonFlags)
{
    const int firstIndex = indices.appendRange(cornerIndices, count);
    return polygons.append({MeshFace, count, firstIndex, group, altGroup, polygonFlags});
}

PackedPolygon* PackedObjDB::polygonAt(int i)
{
    return i >= 0 && i < polygons.count() ? &polygons[i] : nullptr;
}

const PackedPolygon* PackedObjDB::polygonAt(int i) const
{
    return i >= 0 && i < polygons.count() ? &polygons[i] : nullptr;
}

Plane PackedObjDB::polygonPlane(int i) const
{
    const int* corners = indices.at(polygons[i].firstIndex);
    Plane plane;
    plane.fitCorners(polygons[i].count, [&](int corner) {
        const PackedVertex& vertex = vertices[corners[corner]];
        return Vec3(vertex.x, vertex.y, vertex.z);
    });
    return plane;
}

void PackedObjDB::clear()
{
    vertices.clear();
    indices.clear();
    polygons.clear();
    bounds = Box3();
    clearSourceArrays();
}

void PackedObjDB::clearSourceArrays()
{
    m_positions.release();
    m_normals.release();
    m_texCoords.release();
    m_keys.release();
    m_keyChain.release();
    m_welded.clear();
}

void PackedObjDB::packUnreferencedVertices()
{
    if (vertices.count() == 0)
        for (int i = 0; i < m_positions.count(); i++)
            resolveCorner(i, -1, -1);
}

size_t PackedObjDB::VertexHash::operator()(const PackedVertex& vertex) const
{
    size_t hash = 0;
    for (float value : {vertex.u, vertex.v, vertex.nx, vertex.ny, vertex.nz, vertex.x, vertex.y, vertex.z})
        hash = (hash ^ std::bit_cast<uint32_t>(value + 0.0f)) * 0x9E3779B97F4A7C15u; // -0 equals 0
    return hash ^ hash >> 32;
}

int PackedObjDB::addWeldedVertex(const Vec3& position, const Vec3& normal, const Vec3& uvw)
{
    const Vec3f p(position), n(normal);
    const PackedVertex vertex = {float(uvw.x), float(uvw.y), n.x, n.y, n.z, p.x, p.y, p.z};
    const auto [place, isNew] = m_welded.try_emplace(vertex, vertices.count());
    if (isNew) {
        bounds.extend(position);
        vertices.append(vertex);
    }
    return place->second;
}

void PackedObjDB::sortPolygonsByDistance(const Vec3& point, const Matrix4& objectMatrix)
{
    Matrix4 inverse;
    invertMatrix(inverse, objectMatrix);
    const Vec3 eye = point * inverse;

    struct Entry {
        float distance;
        PackedPolygon polygon;
    };
    Array<Entry> order;
    for (const PackedPolygon& polygon : polygons) {
        Vec3 sum;
        for (int i = 0; i < polygon.count; i++) {
            const PackedVertex& vertex = vertices[indices[polygon.firstIndex + i]];
            sum += Vec3(vertex.x, vertex.y, vertex.z);
        }
        order.append({polygon.count ? float(length(eye - sum * (1.0 / polygon.count))) : 0, polygon});
    }
    std::stable_sort(order.begin(), order.end(),
                     [](const Entry& a, const Entry& b) { return a.distance > b.distance; });
    for (int i = 0; i < order.count(); i++)
        polygons[i] = order[i].polygon;
}

void PackedObjDB::setCartoonCoordinates(const GroupTest& isCartoon, const Vec3& lightDirection, const Matrix4& matrix)
{
    for (const PackedPolygon& polygon : polygons) {
        if (!isCartoon(polygon.group))
            continue;
        for (int i = 0; i < polygon.count; i++) {
            PackedVertex& vertex = vertices[indices[polygon.firstIndex + i]];
            const Vec3 n(vertex.nx, vertex.ny, vertex.nz);
            Vec3 turned(dot(matrix.axis(0), n), dot(matrix.axis(1), n), dot(matrix.axis(2), n));
            normalizeVec3(turned, turned);
            vertex.u = vertex.v = float(std::clamp(dot(turned, lightDirection), 0.01, 0.99));
        }
    }
}
