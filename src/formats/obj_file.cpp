// Wavefront OBJ (.obj): a text with tables of points, texture coordinates and normals, and polygons that refer to them.
//
// Numbers count from 1 and run on through the whole file; negative ones count back from the last. Its axes are ours.
#include "core/file.h"
#include "formats/export_sections.h"
#include "formats/import_objects.h"
#include "formats/text_lines.h"
#include "scene/object.h"
#include "scene/primitive_object.h"

#include <algorithm>
#include <cstdio>

// ---- Writing

namespace
{

constexpr std::string_view lineEnd = "\r\n";
constexpr int allGroups = -1;

void writeTables(TextFile& out, const ExportMesh& source, bool bake)
{
    const PackedObjDB& mesh = source.mesh;
    out << "# Object '" << source.object.name() << "'" << lineEnd << "#" << lineEnd;
    out << "# " << mesh.vertexCount() << " vertices." << lineEnd;
    out << "# " << mesh.texCoordCount() << " texture vertices." << lineEnd;
    out << "# " << mesh.normalCount() << " normals." << lineEnd;
    out << "# " << mesh.polygonCount() << " polygons." << lineEnd << "#" << lineEnd;

    const ExportPlace place(source.object, bake);
    const auto write = [&](const char* keyword, const Vec3& v) {
        out << keyword << v.x << " " << v.y << " " << v.z << lineEnd;
    };
    for (int i = 0; i < mesh.vertexCount(); i++)
        write("v ", place.point(mesh, i));
    Vec3 value;
    for (int i = 0; i < mesh.texCoordCount(); i++)
        write("vt ", mesh.getTexCoord(value, i));
    Matrix4 turned = place.matrix; // normals don't move, and stay upright on faces that are stretched
    for (int i = 0; i < 3; i++)
        turned.m[3][i] = turned.m[i][3] = 0;
    invertMatrix(turned, turned);
    transposeMatrix(turned, turned);
    for (int i = 0; i < mesh.normalCount(); i++)
        write("vn ", bake ? unit(mesh.getNormal(value, i) * turned) : mesh.getNormal(value, i));
}

struct Offsets {
    int vertex = 1, texCoord = 1, normal = 1;
};

void writeSection(TextFile& out, const PackedObjDB& mesh, std::string name, int group, const Offsets& offsets,
                  bool mirrored)
{
    std::replace(name.begin(), name.end(), ' ', '_');
    out << "#" << lineEnd << "g " << name << lineEnd << "#" << lineEnd;
    const bool hasTexCoords = mesh.texCoordCount(), hasNormals = mesh.normalCount();
    for (const PackedPolygon& polygon : mesh.polygons) {
        if (group != allGroups && polygon.group != group)
            continue;
        constexpr const char* letters[] = {"f", "l", "p"};
        out << (polygon.kind >= MeshFace && polygon.kind <= MeshPoints ? letters[polygon.kind] : "");
        const int* corners = mesh.indices.at(polygon.firstIndex);
        for (int i = 0; i < polygon.count; i++) {
            const int corner = corners[mirrored && polygon.kind == MeshFace ? polygon.count - 1 - i : i];
            out << " " << offsets.vertex + corner;
            if (hasTexCoords)
                out << "/" << offsets.texCoord + corner;
            if (hasNormals)
                out << (hasTexCoords ? "/" : "//") << offsets.normal + corner;
        }
        out << lineEnd;
    }
}

}

int write_obj(const char* path, const Members& objects, const ModelOptions& options)
{
    WaitCursor cursor(5000);
    TextFile out(path);
    if (!out.open()) {
        printf("Cannot open '%s'.\n", path);
        return -1;
    }
    out << "#" << lineEnd << "# *** Quorvane Volumora generated OBJ file ***" << lineEnd << "#" << lineEnd;
    Offsets offsets;
    forEachMesh(objects, options.quality, [&](const ExportMesh& source) {
        const PackedObjDB& mesh = source.mesh;
        cursor.count(mesh.polygonCount());
        writeTables(out, source, options.bake);
        const bool mirrored = ExportPlace(source.object, options.bake).mirrored;
        const auto sections = sectionsOf(source);
        if (sections.empty())
            printf("write_obj: no geometry to export!\n");
        else if (sections[0].group == -1)
            writeSection(out, mesh,
                         source.object.name() + (source.frame ? "-Frame " + std::to_string(source.frame) : ""),
                         allGroups, offsets, mirrored);
        else
            for (const ExportSection& section : sections)
                writeSection(out, mesh, section.name, section.group, offsets, mirrored);
        offsets.vertex += mesh.vertexCount();
        offsets.texCoord += mesh.texCoordCount();
        offsets.normal += mesh.normalCount();
        return true;
    });
    return out.commit();
}

// ---- Reading

namespace
{

class ObjReader
{
public:
    explicit ObjReader(std::string_view text) : m_lines(text) {}
    void read();

    FileMesh mesh;                   // the groups of its polygons are places in the list
    std::vector<std::string> groups; // empty when the file names none

private:
    void readPolygon(int kind, std::string_view words);
    void readCorner(std::string_view word);
    void beginGroup(std::string_view name);

    TextLines m_lines;
    WaitCursor m_cursor{2000};
    std::unordered_map<std::string, int> m_groupIndex;
    int m_group = 0;
};

Vec3f readVector(std::string_view words)
{
    Vec3f v;
    for (float* value : {&v.x, &v.y, &v.z})
        *value = float(decimalOf(takeWord(words)));
    return v;
}

void ObjReader::read()
{
    std::string_view line;
    while (m_lines.next(line)) {
        m_cursor.count();
        const std::string_view keyword = takeWord(line);
        if (keyword == "v")
            mesh.points.append(readVector(line));
        else if (keyword == "vt")
            mesh.texCoords.append(readVector(line));
        else if (keyword == "vn")
            mesh.normals.append(readVector(line));
        else if (keyword == "f" || keyword == "fo")
            readPolygon(MeshFace, line);
        else if (keyword == "l")
            readPolygon(MeshLine, line);
        else if (keyword == "p")
            readPolygon(MeshPoints, line);
        else if (keyword == "g")
            beginGroup(takeWord(line));
    }
}

void ObjReader::beginGroup(std::string_view name)
{
    if (name.empty())
        return;
    const auto [place, isNew] = m_groupIndex.try_emplace(std::string(name), int(groups.size()));
    if (isNew)
        groups.emplace_back(name);
    m_group = place->second;
}

// A backslash at the end of the line continues the polygon on the next one.
void ObjReader::readPolygon(int kind, std::string_view words)
{
    mesh.beginPolygon(m_group, kind);
    for (bool goesOn = true; goesOn;) {
        words = withoutBlanks(words);
        goesOn = !words.empty() && words.back() == '\\';
        if (goesOn)
            words.remove_suffix(1);
        while (true) {
            const std::string_view word = takeWord(words);
            if (word.empty())
                break;
            readCorner(word);
        }
        goesOn = goesOn && m_lines.next(words);
    }
}

std::string_view takePiece(std::string_view& word)
{
    const size_t slash = word.find('/');
    const std::string_view piece = word.substr(0, slash);
    word.remove_prefix(slash == std::string_view::npos ? word.size() : slash + 1);
    return piece;
}

// The place in a table of so many entries; it may lie outside.
int resolve(std::string_view reference, int count)
{
    const int number = integerOf(reference);
    return number > 0 ? number - 1 : number + count;
}

void ObjReader::readCorner(std::string_view word)
{
    const int points = mesh.points.count(), texCoords = mesh.texCoords.count(), normals = mesh.normals.count();
    const int point = resolve(takePiece(word), points);
    if (point < 0 || point >= points) {
        printf("OBJ Import: vertex reference %d out of range !\n", point);
        return;
    }
    int texCoord = -1, normal = -1;
    const std::string_view texPiece = takePiece(word);
    if (!texPiece.empty()) {
        texCoord = resolve(texPiece, texCoords);
        if (texCoord >= texCoords && texCoord < normals) // a normal without its second slash
            normal = std::exchange(texCoord, -1);
        else if (texCoord < 0 || texCoord >= texCoords) {
            printf("OBJ Import: texture vertex reference %d out of range !\n", texCoord);
            texCoord = -1;
        }
    }
    if (!word.empty()) {
        const int reference = resolve(takePiece(word), normals);
        if (reference >= 0 && reference < normals)
            normal = reference;
        else
            printf("OBJ Import: normal reference %d out of range !\n", reference);
    }
    mesh.addCorner(point, texCoord, normal);
}

}

int read_obj(const char* path, DAGNode& parent, Members& created)
{
    std::string text;
    if (!readWholeFile(path, text))
        return -1;
    ObjReader reader(text);
    reader.read();
    if (reader.groups.empty())
        reader.groups.push_back("OBJ default");

    PackedObjDB mesh, part;
    reader.mesh.addTo(mesh);
    const bool smoothed = !mesh.normalCount();
    if (smoothed)
        mesh.smoothNormals(Object::defaultHardShadingAngle());
    ObjectImport import(path, FormatOBJ, parent, created);
    MeshParts parts(mesh);
    for (int group; parts.next(group, part);) {
        ImportedObject object;
        object.name = reader.groups[size_t(group)];
        object.smoothed = smoothed;
        import.add(object, std::move(part));
    }
    printf("OBJ import done.\n");
    return 0;
}

int read_obj_materials(GeometryInterface& mesh, const char* path)
{
    std::string text;
    if (!readWholeFile(path, text))
        return -1;
    ObjReader reader(text);
    reader.read();
    for (FileMesh::Polygon& polygon : reader.mesh.polygons)
        polygon.group = -1;
    reader.mesh.addTo(mesh);
    return 0;
}
