#include "core/mesh_tools.h"

#include <algorithm>
#include <cstdio>
#include <tuple>

void PolygonBuilder::reset()
{
    m_group = -1;
    m_positions.clear();
    m_texCoords.clear();
    m_normals.clear();
}

int PolygonBuilder::commit() const
{
    return m_target.addPolygon(m_kind, m_group, m_positions.count(), m_positions.begin(), m_texCoords.count(),
                               m_texCoords.begin(), m_normals.count(), m_normals.begin(), -1);
}

int UnifiedVertex::compare(const Comparable& other) const
{
    const auto& b = static_cast<const UnifiedVertex&>(other);
    const auto order = std::tie(position, texCoord, normal) <=> std::tie(b.position, b.texCoord, b.normal);
    return order < 0 ? -1 : order > 0;
}

UniqueComparables::UniqueComparables(const Array<Comparable*>& items)
{
    Array<int> order;
    for (int i = 0; i < items.count(); i++)
        order.append(i);
    order.sort([&](int a, int b) { return items[a]->compare(*items[b]); });
    map.setCount(items.count());
    for (int i : order) {
        if (distinct.count() == 0 || (*distinct.fromEnd(0))->compare(*items[i]) != 0)
            distinct.append(items[i]);
        map[i] = distinct.count() - 1;
    }
}

void quadrangulate(const GeometryInterface& source, GeometryInterface& destination, int maxSides)
{
    printf("quadrangulating to %d sides.\n", maxSides);
    copyVertexTables(source, destination);
    if (maxSides < 3)
        return;
    PolygonRecord polygon;
    for (int i = 0; i < source.polygonCount(); i++) {
        readPolygon(source, i, polygon);
        const int corners = polygon.positions.count();
        for (int second = 1; second + 1 < corners; second += maxSides - 2) {
            // The first corner takes the place before the piece's others.
            const int n = std::min(maxSides, corners - second + 1);
            const auto piece = [&](Array<int>& list) -> const int* {
                if (list.count() == 0)
                    return nullptr;
                list[second - 1] = list[0];
                return list.at(second - 1);
            };
            const int *v = piece(polygon.positions), *t = piece(polygon.texCoords), *normals = piece(polygon.normals);
            destination.addPolygon(polygon.kind, polygon.group, n, v, t ? n : 0, t, normals ? n : 0, normals, -1);
        }
    }
}

void extractGroup(const GeometryInterface& source, GeometryInterface& destination, int group)
{
    Array<int> newVertex, newTexCoord, newNormal;
    newVertex.setCount(source.vertexCount());
    newTexCoord.setCount(source.texCoordCount());
    newNormal.setCount(source.normalCount());
    for (Array<int>* map : {&newVertex, &newTexCoord, &newNormal})
        std::fill(map->begin(), map->end(), -1);

    PolygonRecord polygon;
    for (int i = 0; i < source.polygonCount(); i++) {
        readPolygon(source, i, polygon);
        if (polygon.group != group)
            continue;
        const auto renumber = [](Array<int>& list, Array<int>& map, auto add) {
            for (int& index : list) {
                if (index < 0 || index >= map.count())
                    continue; // of a texture coordinate or normal that doesn't exist
                if (map[index] < 0)
                    map[index] = add(index);
                index = map[index];
            }
        };
        Vec3 value;
        renumber(polygon.positions, newVertex,
                 [&](int j) { return destination.addVertex(source.getVertex(value, j)); });
        renumber(polygon.texCoords, newTexCoord,
                 [&](int j) { return destination.addTexCoord(source.getTexCoord(value, j)); });
        renumber(polygon.normals, newNormal, [&](int j) { return destination.addNormal(source.getNormal(value, j)); });
        destination.addPolygon(polygon.kind, 0, polygon.positions.count(), polygon.positions.begin(),
                               polygon.texCoords.count(), polygon.texCoords.begin(), polygon.normals.count(),
                               polygon.normals.begin(), polygon.flags);
    }
}

void unifyVertices(const GeometryInterface& source, GeometryInterface& destination)
{
    struct Face {
        int firstCorner, count, group;
    };
    Array<Face> faces;
    Array<UnifiedVertex> corners;
    PolygonRecord polygon;
    for (int i = 0; i < source.polygonCount(); i++) {
        readPolygon(source, i, polygon);
        const int n = polygon.positions.count();
        if (polygon.kind != MeshFace || n < 3)
            continue;
        faces.append({corners.count(), n, polygon.group});
        for (int j = 0; j < n; j++) {
            UnifiedVertex corner;
            corner.position = polygon.positions[j];
            corner.texCoord = polygon.texCoords.count() ? polygon.texCoords[j] : -1;
            corner.normal = polygon.normals.count() ? polygon.normals[j] : -1;
            corners.append(corner);
        }
    }

    Array<Comparable*> items;
    for (UnifiedVertex& corner : corners)
        items.append(&corner);
    const UniqueComparables unique(items);
    for (const Comparable* item : unique.distinct) {
        const auto& corner = static_cast<const UnifiedVertex&>(*item);
        Vec3 position, texCoord, normal;
        destination.addVertex(source.getVertex(position, corner.position));
        destination.addTexCoord(corner.texCoord < 0 ? Vec3() : source.getTexCoord(texCoord, corner.texCoord));
        destination.addNormal(corner.normal < 0 ? Vec3() : source.getNormal(normal, corner.normal));
    }
    for (const Face& face : faces) {
        const int* indices = unique.map.at(face.firstCorner);
        destination.addPolygon(MeshFace, face.group, face.count, indices, face.count, indices, face.count, indices, -1);
    }
}
