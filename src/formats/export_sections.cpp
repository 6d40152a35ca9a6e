#include "formats/export_sections.h"

#include "core/mesh_tools.h"
#include "core/temporarily.h"
#include "modeling/extruded_object.h"
#include "modeling/profile_sequence.h"
#include "scene/material.h"

#include <algorithm>
#include <cstdio>

bool forEachMesh(const Members& objects, int quality, const std::function<bool(const ExportMesh&)>& write)
{
    const int frameBefore = sequenceFrame;
    const Temporarily<int> shownFrame(sequenceFrame, frameBefore);
    for (SceneMember* member : objects) {
        auto* object = dynamic_cast<Object*>(member);
        if (!object)
            continue;
        const auto* extruded = dynamic_cast<ObjectX*>(object);
        const bool isSequence = extruded && dynamic_cast<ProfileM*>(extruded->profile());
        for (int frame = 1; frame <= (isSequence ? sequenceFrameCount : 1); frame++) {
            sequenceFrame = isSequence ? frame - 1 : frameBefore;
            const PackedObjDB* mesh = object->geometry(quality);
            if (mesh && mesh->polygonCount() && !write({*object, *mesh, isSequence ? frame : 0}))
                return false;
        }
    }
    return true;
}

static std::string numbered(const char* format, int number)
{
    char text[64];
    std::snprintf(text, sizeof text, format, number);
    return text;
}

std::vector<ExportSection> sectionsOf(const ExportMesh& mesh, const SectionNames& names)
{
    bool hasFaces[materialSlots] = {}, hasFacesWithoutSlot = false;
    for (const PackedPolygon& polygon : mesh.mesh.polygons)
        if (polygon.kind == MeshFace && polygon.count >= 3) {
            if (polygon.group == -1)
                hasFacesWithoutSlot = true;
            else if (polygon.group >= 0 && polygon.group < materialSlots)
                hasFaces[polygon.group] = true;
        }
    const std::string frame = mesh.frame ? numbered(names.frame, mesh.frame) : "";
    std::vector<ExportSection> sections;
    for (int group = 0; group < materialSlots; group++)
        if (hasFaces[group])
            sections.push_back({group, mesh.object.name() + frame + numbered(names.section, group + 1),
                                mesh.object.material(group, true)});
    if (sections.empty() && hasFacesWithoutSlot)
        sections.push_back({-1, "Volmo Export" + frame, nullptr});
    return sections;
}

SectionMesh::SectionMesh(const PackedObjDB& mesh, int group, bool meshOrder) : m_mesh(mesh)
{
    numberOf.setCount(mesh.vertices.count());
    std::fill(numberOf.begin(), numberOf.end(), -1);
    for (const PackedPolygon& polygon : mesh.polygons) {
        if (polygon.kind != MeshFace || polygon.group != group || polygon.count < 3)
            continue;
        faces.append(&polygon);
        for (int i = 0; i < polygon.count; i++) {
            const int vertex = mesh.indices[polygon.firstIndex + i];
            if (numberOf[vertex] < 0)
                numberOf[vertex] = vertices.append(vertex);
        }
    }
    if (meshOrder) {
        std::sort(vertices.begin(), vertices.end());
        for (int i = 0; i < vertices.count(); i++)
            numberOf[vertices[i]] = i;
    }
}

PackedObjDB withFewerCorners(const PackedObjDB& mesh, int most)
{
    PackedObjDB out;
    quadrangulate(mesh, out, most);
    out.clearSourceArrays();
    out.polygons.setCount(int(std::remove_if(out.polygons.begin(), out.polygons.end(),
                                             [](const PackedPolygon& polygon) { return polygon.kind != MeshFace; }) -
                              out.polygons.begin()));
    return out;
}

ExportPlace::ExportPlace(Object& object, bool bake)
{
    if (bake)
        matrix = object.worldMatrix();
    mirrored = matrix.volume() < 0;
}

Vec3 ExportPlace::point(const PackedObjDB& mesh, int vertex) const
{
    Vec3 point;
    return mesh.getVertex(point, vertex) * matrix;
}
