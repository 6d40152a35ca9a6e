#include "formats/import_objects.h"

#include "core/convex_pieces.h"
#include "platform/encoding.h"
#include "scene/material.h"
#include "scene/primitive_object.h"
#include "scene/scene.h"

#include <algorithm>
#include <cmath>
#include <numeric>

double asFinite(double value)
{
    return std::isfinite(value) ? value + 0.0 : 0; // of a negative zero the positive one
}

Vec3 asFinite(const Vec3f& v)
{
    return {asFinite(v.x), asFinite(v.y), asFinite(v.z)};
}

// ---- Meshes

void FileMesh::reverseCorners()
{
    std::reverse(corners.at(polygons.fromEnd(0)->firstCorner), corners.end());
}

void FileMesh::pairTexCoords()
{
    if (texCoords.count())
        for (Corner& corner : corners)
            corner.texCoord = corner.point;
}

void FileMesh::pairNormals()
{
    if (normals.count())
        for (Corner& corner : corners)
            corner.normal = corner.point;
}

void FileMesh::addTo(GeometryInterface& mesh) const
{
    // The mesh may hold others already: its own numbers count.
    int firstPoint = 0, firstTexCoord = 0, firstNormal = 0;
    for (int i = 0; i < points.count(); i++)
        firstPoint = mesh.addVertex(asFinite(points[i])) - i;
    for (int i = 0; i < normals.count(); i++)
        firstNormal = mesh.addNormal(asFinite(normals[i])) - i;
    for (int i = 0; i < texCoords.count(); i++)
        firstTexCoord = mesh.addTexCoord(asFinite(texCoords[i])) - i;

    Array<int> v, t, n;
    for (const Polygon& polygon : polygons) {
        v.clear();
        t.clear();
        n.clear();
        for (int i = polygon.firstCorner; i < polygon.firstCorner + polygon.count; i++) {
            const Corner& corner = corners[i];
            if (corner.point < 0 || corner.point >= points.count())
                break;
            v.append(firstPoint + corner.point);
            if (corner.texCoord >= 0 && corner.texCoord < texCoords.count())
                t.append(firstTexCoord + corner.texCoord);
            if (corner.normal >= 0 && corner.normal < normals.count())
                n.append(firstNormal + corner.normal);
        }
        const int count = v.count();
        if (count == polygon.count && count >= (polygon.kind == MeshFace ? 3 : 1))
            mesh.addPolygon(polygon.kind, polygon.group, count, v.begin(), t.count() == count ? count : 0, t.begin(),
                            n.count() == count ? count : 0, n.begin(), -1);
    }
}

MeshParts::MeshParts(const PackedObjDB& mesh) : m_mesh(mesh)
{
    m_polygons.setCount(mesh.polygons.count());
    std::iota(m_polygons.begin(), m_polygons.end(), 0);
    m_polygons.sort([&](int a, int b) { return mesh.polygons[a].group - mesh.polygons[b].group; });
    m_newIndex.setCount(mesh.vertices.count());
    std::fill(m_newIndex.begin(), m_newIndex.end(), -1);
}

bool MeshParts::next(int& group, PackedObjDB& part)
{
    if (m_next == m_polygons.count())
        return false;
    part.clear();
    part.flags = 0; // a part may lack what others have
    group = m_mesh.polygons[m_polygons[m_next]].group;
    Array<int> used;
    for (; m_next < m_polygons.count() && m_mesh.polygons[m_polygons[m_next]].group == group; m_next++) {
        PackedPolygon polygon = m_mesh.polygons[m_polygons[m_next]];
        const int* corners = m_mesh.indices.at(polygon.firstIndex);
        polygon.firstIndex = part.indices.count();
        polygon.group = polygon.altGroup = 0;
        for (int i = 0; i < polygon.count; i++) {
            int& index = m_newIndex[corners[i]];
            if (index < 0) {
                const PackedVertex& vertex = m_mesh.vertices[corners[i]];
                index = part.vertices.append(vertex);
                used.append(corners[i]);
                part.flags |= (vertex.u || vertex.v ? PackedObjDB::HasTexCoords : 0) |
                              (vertex.nx || vertex.ny || vertex.nz ? PackedObjDB::HasNormals : 0);
            }
            part.indices.append(index);
        }
        part.polygons.append(polygon);
    }
    for (int vertex : used)
        m_newIndex[vertex] = -1;
    return true;
}

// Lines and point sets stay as they are.
static PackedObjDB withConvexFaces(PackedObjDB&& mesh)
{
    if (std::none_of(mesh.polygons.begin(), mesh.polygons.end(),
                     [](const PackedPolygon& polygon) { return polygon.kind == MeshFace && polygon.count > 3; }))
        return std::move(mesh);
    const PackedPolygon* firstLine =
        std::stable_partition(mesh.polygons.begin(), mesh.polygons.end(),
                              [](const PackedPolygon& polygon) { return polygon.kind == MeshFace; });
    Array<PackedPolygon> lines;
    lines.appendRange(firstLine, int(mesh.polygons.end() - firstLine));
    mesh.polygons.setCount(mesh.polygons.count() - lines.count());

    PackedObjDB out;
    extractPolygon(mesh, out);
    for (const PackedPolygon& line : lines) {
        const int* corners = mesh.indices.at(line.firstIndex);
        out.addPolygon(line.kind, line.group, line.count, corners, mesh.texCoordCount() ? line.count : 0, corners,
                       mesh.normalCount() ? line.count : 0, corners, line.flags);
    }
    out.clearSourceArrays();
    return out;
}

// ---- Objects

std::string memberName(std::string_view name)
{
    std::string out = plat::textInside(std::string(name));
    out.resize(std::min<size_t>(out.find('\0'), std::min<size_t>(out.size(), 255)));
    SceneMember::sanitizeName(out.data());
    return out;
}

ObjectImport::ObjectImport(const char* path, int format, DAGNode& parent, Members& created)
    : scene(*parent.scene()), m_path(path), m_format(format), m_parent(parent), m_created(created),
      m_relatedKey(newRelatedKeyName(&scene))
{
}

ObjectP* ObjectImport::add(const ImportedObject& imported, PackedObjDB&& mesh)
{
    if (imported.convexFaces)
        mesh = withConvexFaces(std::move(mesh));
    if (!mesh.polygonCount())
        return nullptr;
    const std::string name = memberName(imported.name);
    auto* object = new ObjectP(&scene, name.c_str());
    m_created.append(object);
    object->setOrigName(m_names.free(name).c_str());
    object->setRelatedKey(m_relatedKey.cStr());
    object->setModelPath(m_path);
    object->setFileType(m_format);
    if (!imported.material.empty())
        object->setMaterialByName(0, imported.material.c_str(), true);

    object->customMesh() = std::move(mesh);
    object->meshChanged();
    const bool hasNormals = object->customMesh().normalCount();
    const double angle = imported.shadingAngle < 0 ? Object::defaultHardShadingAngle() : imported.shadingAngle;
    object->setHardShadingAngle(hasNormals && !imported.smoothed ? -1 : angle, !hasNormals);
    object->transform() = imported.placement;
    if (imported.centrePivot) {
        const Matrix4 matrix = imported.placement.matrix();
        object->transform().setOrigin(object->geometryBounds(FinalQuality).centre());
        object->transform().setMatrix(matrix);
    }
    if (!m_parent.isRoot())
        object->setParent(m_parent.ref());
    return object;
}

MaterialX& ObjectImport::newMaterial(std::string_view name)
{
    const std::string wanted = memberName(name);
    auto* material = new MaterialX(&scene, wanted.c_str());
    m_materialNames.try_emplace(wanted, material->name());
    return *material;
}

// As far as files tell: some hold whole percents.
static bool looksLike(const MaterialX& a, const MaterialX& b)
{
    const ColorF &c = a.getDiffuse(), &d = b.getDiffuse();
    return std::max({std::abs(c.r - d.r), std::abs(c.g - d.g), std::abs(c.b - d.b)}) < 0.005F &&
           std::abs(a.getTransparency() - b.getTransparency()) < 0.015;
}

std::string ObjectImport::materialNamed(std::string_view name) const
{
    const std::string wanted = memberName(name);
    const MaterialX* present = scene.findMaterial(wanted.c_str());
    const auto made = m_materialNames.find(wanted);
    if (made == m_materialNames.end())
        return present ? wanted : "";
    const MaterialX* own = scene.findMaterial(made->second.c_str());
    return present && own && looksLike(*present, *own) ? wanted : made->second;
}
