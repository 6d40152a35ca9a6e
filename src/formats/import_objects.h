// What all readers of model files share: a mesh in the order of the file, its parts, and the scene's objects made of
// them.
#pragma once

#include "core/byte_reader.h"
#include "core/file.h"
#include "core/packed_mesh.h"
#include "core/text.h"
#include "formats/model_formats.h"
#include "formats/names_in_file.h"
#include "scene/transform.h"

#include <string>
#include <string_view>
#include <unordered_map>

class MaterialX;
class ObjectP;

// 0 in place of what is no number
double asFinite(double value);
Vec3 asFinite(const Vec3f& v);

// Lists as a file gives them: a face may come before what it refers to, and may refer to what never comes.
struct FileMesh {
    struct Corner {
        int point, texCoord, normal; // -1: none
    };
    struct Polygon {
        int kind, group;
        int firstCorner, count;
    };
    Array<Vec3f> points, texCoords, normals;
    Array<Corner> corners;
    Array<Polygon> polygons;

    void beginPolygon(int group, int kind = MeshFace) { polygons.append({kind, group, corners.count(), 0}); }
    void addCorner(int point, int texCoord = -1, int normal = -1)
    {
        corners.append({point, texCoord, normal});
        polygons.fromEnd(0)->count++;
    }
    void reverseCorners(); // of the last polygon
    // For files whose corners have one number for all. Nothing without texture coordinates or normals.
    void pairTexCoords();
    void pairNormals();

    // Adds the polygons whose points all exist, but no face of fewer than three corners. Texture coordinates and
    // normals that only some corners of a polygon have are left out.
    void addTo(GeometryInterface& mesh) const;
};

// Takes a mesh apart by the groups of its polygons, in their order.
class MeshParts
{
public:
    explicit MeshParts(const PackedObjDB& mesh); // which must outlive this
    bool next(int& group, PackedObjDB& part);    // false at the end. The part's own groups are 0

private:
    const PackedObjDB& m_mesh;
    Array<int> m_polygons; // sorted by group
    int m_next = 0;
    Array<int> m_newIndex; // of the mesh's vertices; -1 between two parts
};

struct ImportedObject {
    std::string name;         // as the file gives it
    std::string material;     // the scene's; empty: "defaultMtl"
    double shadingAngle = -1; // for a mesh without normals; below 0: the default. One with normals keeps them
    bool smoothed = false;    // the mesh has normals, but they were made at that angle
    Transform placement;      // in the world
    bool centrePivot = true;
    bool convexFaces = true; // faces of more than three corners are cut into convex ones
};

// One import: its objects belong together, and each knows the file and its own name in there.
class ObjectImport
{
public:
    ObjectImport(const char* path, int format, DAGNode& parent, Members& created);

    // Null, and no object, for a mesh without polygons.
    ObjectP* add(const ImportedObject& object, PackedObjDB&& mesh);
    // With the settings of a new material. When the name is taken it gets another one.
    MaterialX& newMaterial(std::string_view name);
    // The one that an object takes which names it so: the file's, or one of that name and colour that was there before,
    // as the file may have come from it and can't tell all of it. Empty: there is none.
    std::string materialNamed(std::string_view name) const;

    SceneX& scene;

private:
    const char* m_path;
    int m_format;
    DAGNode& m_parent;
    Members& m_created;
    String m_relatedKey;
    NamesInFile m_names;                                          // of the objects
    std::unordered_map<std::string, std::string> m_materialNames; // in the scene, by those in the file
};

// Reads a binary file with the reader of its format. 0, or -1 when it can't be read.
template <class Reader>
int readModel(const char* path, int format, DAGNode& parent, Members& created)
{
    std::string bytes;
    if (!readWholeFile(path, bytes))
        return -1;
    ObjectImport import(path, format, parent, created);
    Reader reader(import);
    reader.read(ByteReader(bytes));
    reader.makeObjects();
    return 0;
}

// A name from a file as the scene's members can have it: in Windows-1252, at most 255 characters
std::string memberName(std::string_view name);
