// What all writers of model files share: the meshes of the scene's objects, and their sections.
//
// A section holds the faces of one material slot. Other programs know one material an object, so each section becomes
// an object of its own there.
#pragma once

#include "core/feedback.h"
#include "core/matrix.h"
#include "core/packed_mesh.h"
#include "formats/model_formats.h"

#include <functional>
#include <string>
#include <vector>

class MaterialX;
class Object;

constexpr int materialSlots = 6;

struct ExportMesh {
    Object& object;
    const PackedObjDB& mesh; // has polygons
    int frame;               // of a sequence of outlines, from 1; else 0
};
// One for each object, and one for each frame of a sequence. False when `write` did so, which ends it.
bool forEachMesh(const Members& objects, int quality, const std::function<bool(const ExportMesh&)>& write);

struct ExportSection {
    int group; // -1: all faces are without a slot
    std::string name;
    const MaterialX* material; // null when the slot is empty
};
struct SectionNames {
    const char* frame = "-Frm%d";
    const char* section = "-Section %d";
};
// Empty when there is no face. A mesh whose faces are all without a slot has one section.
std::vector<ExportSection> sectionsOf(const ExportMesh& mesh, const SectionNames& names = {});

// The faces of a section, with its own numbers for the vertices that they use.
struct SectionMesh {
    // Numbers in the order of the mesh, or else in the order of use
    SectionMesh(const PackedObjDB& mesh, int group, bool meshOrder = false);

    Array<const PackedPolygon*> faces;
    Array<int> vertices; // of the mesh
    Array<int> numberOf; // by vertex of the mesh

    int corner(const PackedPolygon& face, int i) const { return numberOf[m_mesh.indices[face.firstIndex + i]]; }

private:
    const PackedObjDB& m_mesh;
};

// All faces cut to this number of corners. Lines and points are dropped.
PackedObjDB withFewerCorners(const PackedObjDB& mesh, int most);

// Where a point of the mesh stands in the file. A mirrored object would turn inside out: its faces run the other way.
struct ExportPlace {
    ExportPlace(Object& object, bool bake);
    Vec3 point(const PackedObjDB& mesh, int vertex) const;

    Matrix4 matrix; // the identity without `bake`
    bool mirrored;
};
