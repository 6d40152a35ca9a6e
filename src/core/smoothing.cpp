// Smooth normals.
//
// Faces that meet at a place are put into groups whose members are linked by small angles. Each group has one normal
// there, and vertices of its own.
#include "core/index_groups.h"
#include "core/packed_mesh.h"
#include "core/place_finder.h"

#include <algorithm>
#include <cmath>

void PackedObjDB::smoothNormals(double creaseAngleDegrees)
{
    const double cosLimit = std::cos((creaseAngleDegrees < 0 ? 89.9 : creaseAngleDegrees) * 0.01745329278);
    const int oldCount = vertices.count();

    // For every corner, the normal of its face and its place. Faces without a normal belong nowhere.
    Array<Vec3> faceNormals;
    Array<int> placeOf;
    faceNormals.setCount(indices.count());
    placeOf.setCount(indices.count());
    std::fill(placeOf.begin(), placeOf.end(), -1);
    PlaceFinder places(vertices);
    for (int i = 0; i < polygons.count(); i++) {
        const Vec3 normal = polygonPlane(i).normal();
        const int first = polygons[i].firstIndex;
        for (int corner = first; corner < first + polygons[i].count && normal != Vec3(); corner++) {
            faceNormals[corner] = normal;
            placeOf[corner] = places.placeOf(indices[corner]);
        }
    }
    IndexGroups cornersAt;
    cornersAt.build(placeOf, oldCount);

    for (PackedVertex& vertex : vertices)
        vertex.nx = vertex.ny = vertex.nz = 0;
    flags |= HasNormals;

    // Which group a vertex belongs to, and its latest copy for another one
    struct Owner {
        int group = -1;
        int copyGroup = -1;
        int copy = -1;
    };
    Array<Owner> owners;
    owners.setCount(oldCount);
    Array<int>& corners = cornersAt.items;
    for (int place = 0; place < oldCount; place++) {
        const int end = cornersAt.start[place + 1];
        for (int first = cornersAt.start[place], groupEnd; first < end; first = groupEnd) {
            groupEnd = first + 1;
            Vec3 normal;
            for (int i = first; i < groupEnd; i++) {
                const Vec3& faceNormal = faceNormals[corners[i]];
                normal += faceNormal;
                for (int j = groupEnd; j < end; j++)
                    if (dot(faceNormal, faceNormals[corners[j]]) >= cosLimit)
                        std::swap(corners[groupEnd++], corners[j]);
            }
            normalizeVec3(normal, normal);
            for (int i = first; i < groupEnd; i++) {
                int& vertex = indices[corners[i]];
                Owner& owner = owners[vertex];
                if (owner.group < 0)
                    owner.group = first;
                if (owner.group != first) {
                    if (owner.copyGroup != first)
                        owner = {owner.group, first, vertices.append(vertices[vertex])};
                    vertex = owner.copy;
                }
                vertices[vertex].nx = float(normal.x);
                vertices[vertex].ny = float(normal.y);
                vertices[vertex].nz = float(normal.z);
            }
        }
    }
}
