// 3D Studio (.3ds): triangles with materials.
//
// A file is a tree of chunks. Each begins with a number for its kind and its whole length; numbers have their low byte
// first. Its z axis points up: our (x, y, z) is (x, -z, y) there.
#include "core/byte_reader.h"
#include "core/replacing_file.h"
#include "formats/byte_writer.h"
#include "formats/export_sections.h"
#include "formats/import_objects.h"
#include "modeling/extruded_object.h"
#include "modeling/profile_sequence.h"
#include "scene/material.h"
#include "scene/primitive_object.h"
#include "ui/alerts.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdio>
#include <map>
#include <vector>

namespace
{

enum ChunkId {
    MainChunk = 0x4D4D,
    EditorChunk = 0x3D3D,
    MaterialChunk = 0xAFFF,
    MaterialName = 0xA000,
    MaterialDiffuse = 0xA020,
    MaterialSpecular = 0xA030,
    MaterialShininess = 0xA040,
    MaterialTransparency = 0xA050,
    ColorFloats = 0x0010,
    ColorBytes = 0x0011,
    LinearColorFloats = 0x0013,
    PercentInteger = 0x0030,
    PercentFloat = 0x0031,
    NamedObject = 0x4000,
    TriangleMesh = 0x4100,
    PointList = 0x4110,
    FaceList = 0x4120,
    FaceMaterial = 0x4130,
    TexCoordList = 0x4140,
    SmoothGroups = 0x4150,
    MeshMatrix = 0x4160
};
constexpr int headerSize = 6;

// ---- Writing

// What `write` adds, as a chunk
template <class Write>
void chunk(ByteWriter& out, int id, Write write)
{
    const size_t start = out.bytes.size();
    out.le16(uint32_t(id));
    out.le32(0);
    write();
    out.putLe32(start + 2, uint32_t(out.bytes.size() - start));
}

void writeText(ByteWriter& out, const std::string& text)
{
    out.text(text);
    out.byte(0);
}

void writeColor(ByteWriter& out, int id, const ColorF& color)
{
    chunk(out, id, [&] {
        chunk(out, ColorBytes, [&] {
            for (float channel : {color.r, color.g, color.b})
                out.byte(byteOfFraction(channel));
        });
    });
}

void writePercent(ByteWriter& out, int id, double fraction)
{
    chunk(out, id, [&] { chunk(out, PercentInteger, [&] { out.le16(uint32_t(byteOfFraction(fraction, 100))); }); });
}

void writeMaterial(ByteWriter& out, const MaterialX& material)
{
    double sharpness, brightness;
    material.getSpecular(sharpness, brightness);
    chunk(out, MaterialChunk, [&] {
        chunk(out, MaterialName, [&] { writeText(out, material.name()); });
        writeColor(out, MaterialDiffuse, material.getDiffuse());
        writeColor(out, MaterialSpecular, {1, 1, 1, 1});
        writePercent(out, MaterialShininess, brightness);
        writePercent(out, MaterialTransparency, material.getTransparency());
    });
}

// Names have ten characters at most, with the number of a sequence's frame.
std::string shortName(const ExportMesh& mesh)
{
    const auto ending = [](int frame) { return "." + std::to_string(frame); };
    const std::string name = mesh.object.name();
    const size_t room = 10 - std::min<size_t>(10, ending(mesh.frame ? sequenceFrameCount : 1).size());
    return name.substr(0, room) + (mesh.frame ? ending(mesh.frame) : "");
}

// Readers smooth between faces that have a bit in common, wherever these meet. Here that is where their corners share a
// normal: each such spot gives its faces a bit, which no face has that they meet at a sharp edge. One bit for all that
// hangs together smoothly wouldn't do: round edges join the front of a letter with each of its sides.
std::vector<uint32_t> smoothGroupsOf(const PackedObjDB& triangles)
{
    using Values = std::array<float, 3>;
    struct Spot {
        std::vector<size_t> faces;
        uint32_t groups = 0; // of any of them
    };
    using Spots = std::map<Values, Spot>; // of one place, by their normals
    std::map<Values, Spots> places;
    struct Corner {
        Spots* place;
        Spot* spot;
    };
    std::vector<std::array<Corner, 3>> faces;
    for (const PackedPolygon& triangle : triangles.polygons) {
        auto& corners = faces.emplace_back();
        for (int i = 0; i < 3; i++) {
            const PackedVertex& vertex = triangles.vertices[triangles.indices[triangle.firstIndex + i]];
            Spots& place = places[{vertex.x, vertex.y, vertex.z}];
            corners[size_t(i)] = {&place, &place[{vertex.nx, vertex.ny, vertex.nz}]};
            corners[size_t(i)].spot->faces.push_back(faces.size() - 1);
        }
    }

    std::vector<uint32_t> groups(faces.size());
    for (const auto& [place, spots] : places)
        for (const auto& [normal, spot] : spots) {
            uint32_t common = ~0U, barred = 0;
            for (size_t face : spot.faces) {
                common &= groups[face];
                for (const Corner& corner : faces[face])
                    for (const auto& [otherNormal, other] : *corner.place)
                        barred |= &other == corner.spot ? 0 : other.groups;
            }
            if (common)
                continue;
            const uint32_t lowestFree = ~barred ? ~barred & (barred + 1) : 1; // there is nearly always one
            for (size_t face : spot.faces) {
                groups[face] |= lowestFree;
                for (const Corner& corner : faces[face])
                    corner.spot->groups |= lowestFree;
            }
        }
    return groups;
}

void writeFaces(ByteWriter& out, const ExportMesh& mesh, const PackedObjDB& triangles, bool mirrored)
{
    out.le16(uint32_t(triangles.polygonCount()));
    Array<int> facesOf[materialSlots];
    for (int i = 0; i < triangles.polygonCount(); i++) {
        const PackedPolygon& face = triangles.polygons[i];
        const int* corners = triangles.indices.at(face.firstIndex);
        for (int corner : {corners[0], corners[mirrored ? 2 : 1], corners[mirrored ? 1 : 2]})
            out.le16(uint32_t(corner));
        out.le16(0xFFFF);
        if (face.group >= 0 && face.group < materialSlots)
            facesOf[face.group].append(i);
    }
    for (int slot = 0; slot < materialSlots; slot++) {
        const MaterialX* material = mesh.object.material(slot, true);
        if (!material || !facesOf[slot].count())
            continue;
        chunk(out, FaceMaterial, [&] {
            writeText(out, material->name());
            out.le16(uint32_t(facesOf[slot].count()));
            for (int face : facesOf[slot])
                out.le16(uint32_t(face));
        });
    }
    chunk(out, SmoothGroups, [&] {
        for (uint32_t group : smoothGroupsOf(triangles))
            out.le32(group);
    });
}

void writeMesh(ByteWriter& out, const ExportMesh& mesh, const PackedObjDB& triangles, bool bake)
{
    const ExportPlace place(mesh.object, bake);
    chunk(out, NamedObject, [&] {
        writeText(out, shortName(mesh));
        chunk(out, TriangleMesh, [&] {
            chunk(out, PointList, [&] {
                out.le16(uint32_t(triangles.vertexCount()));
                for (int i = 0; i < triangles.vertexCount(); i++) {
                    const Vec3 p = place.point(triangles, i);
                    for (double value : {p.x, -p.z, p.y})
                        out.leFloat(value);
                }
            });
            if (triangles.texCoordCount())
                chunk(out, TexCoordList, [&] {
                    out.le16(uint32_t(triangles.vertexCount()));
                    for (const PackedVertex& vertex : triangles.vertices) {
                        out.leFloat(vertex.u);
                        out.leFloat(vertex.v);
                    }
                });
            chunk(out, FaceList, [&] { writeFaces(out, mesh, triangles, place.mirrored); });
            chunk(out, MeshMatrix, [&] {
                for (int i = 0; i < 12; i++)
                    out.leFloat(i < 9 && i % 4 == 0);
            });
        });
    });
}

}

int write_3ds(const char* path, const Members& objects, const ModelOptions& options)
{
    WaitCursor cursor(1);
    ReplacingFile file(path);
    if (file.openWrite())
        return -1;
    ByteWriter out;
    bool fits = true;
    chunk(out, MainChunk, [&] {
        chunk(out, EditorChunk, [&] {
            Array<const MaterialX*> materials;
            forEachMesh(objects, options.quality, [&](const ExportMesh& mesh) {
                for (int slot = 0; slot < materialSlots; slot++)
                    if (const MaterialX* material = mesh.object.material(slot, true))
                        if (materials.indexOf(material) < 0)
                            materials.append(material);
                return true;
            });
            for (const MaterialX* material : materials)
                writeMaterial(out, *material);
            fits = forEachMesh(objects, options.quality, [&](const ExportMesh& mesh) {
                cursor.count();
                const PackedObjDB triangles = withFewerCorners(mesh.mesh, 3);
                if (std::max(triangles.polygonCount(), triangles.vertexCount()) >= 0xFFFF)
                    return false;
                writeMesh(out, mesh, triangles, options.bake);
                return true;
            });
        });
    });
    if (fits)
        return out.commit(file);
    attentionBox("Warning: This export contains more data per object than the file format supports. Use settings that "
                 "create fewer polygons or export to a different file format.");
    return 0;
}

// ---- Reading

namespace
{

struct FileMaterial {
    std::string name = "unknown";
    ColorF diffuse{0, 0, 0, 1};
    double shininess = 0, transparency = 0;
};

struct NamedMesh {
    std::string name;
    FileMesh mesh;
};

class ThreeDsReader
{
public:
    ThreeDsReader(ObjectImport& import) : m_import(import) {}

    void read(ByteReader file);
    void makeObjects();

private:
    void readScene(ByteReader in, bool inEditor);
    void readMaterial(ByteReader in);
    void readObject(ByteReader in);
    void readMesh(ByteReader in, FileMesh& mesh);
    void readFaces(ByteReader in, FileMesh& mesh);

    WaitCursor m_cursor{50};
    ObjectImport& m_import;
    std::vector<std::string> m_materials; // as the file names them
    std::unordered_map<std::string, int> m_materialIndex;
    std::vector<NamedMesh> m_meshes;
};

// Walks through chunks until the end, or until one can't be true.
template <class Handle>
void forEachChunk(ByteReader in, Handle handle)
{
    while (!in.atEnd()) {
        const int id = in.le16();
        const uint32_t length = in.le32();
        if (length < headerSize || !in.holds(length - headerSize))
            return;
        handle(id, in.part(length - headerSize));
    }
}

void ThreeDsReader::read(ByteReader file)
{
    const int id = file.le16();
    const uint32_t length = file.le32();
    if ((id == MainChunk || id == EditorChunk) && length >= headerSize)
        readScene(file.part(length - headerSize), id == EditorChunk);
}

// Some programs leave the editor's chunk out and put its parts into the main one.
void ThreeDsReader::readScene(ByteReader in, bool inEditor)
{
    forEachChunk(in, [&](int id, ByteReader chunk) {
        m_cursor.count();
        if (id == MaterialChunk)
            readMaterial(chunk);
        else if (id == NamedObject)
            readObject(chunk);
        else if (id == EditorChunk && !inEditor)
            readScene(chunk, true);
    });
}

double readFraction(ByteReader in, double before)
{
    forEachChunk(in, [&](int id, ByteReader chunk) {
        if (id == PercentInteger)
            before = chunk.le16() / 100.0;
        else if (id == PercentFloat)
            before = chunk.leFloat();
    });
    return asFinite(before);
}

void readColor(ByteReader in, ColorF& color)
{
    forEachChunk(in, [&](int id, ByteReader chunk) {
        for (float* channel : {&color.r, &color.g, &color.b}) {
            if (id == ColorBytes)
                *channel = float(chunk.byte()) / 255;
            else if (id == ColorFloats || id == LinearColorFloats)
                *channel = chunk.leFloat();
            *channel = float(asFinite(*channel));
        }
    });
}

void ThreeDsReader::readMaterial(ByteReader in)
{
    FileMaterial material;
    forEachChunk(in, [&](int id, ByteReader chunk) {
        if (id == MaterialName)
            material.name = chunk.zeroEnded();
        else if (id == MaterialDiffuse)
            readColor(chunk, material.diffuse);
        else if (id == MaterialShininess)
            material.shininess = readFraction(chunk, material.shininess);
        else if (id == MaterialTransparency)
            material.transparency = readFraction(chunk, material.transparency);
    });
    MaterialX& made = m_import.newMaterial(material.name);
    made.setDiffuse(material.diffuse);
    made.setTransparency(material.transparency);
    made.setSpecular(50, std::clamp(material.shininess, 0.0, 1.0)); // some programs write other units
    m_materialIndex.try_emplace(material.name, int(m_materials.size()));
    m_materials.push_back(material.name);
}

void ThreeDsReader::readObject(ByteReader in)
{
    const std::string name(in.zeroEnded());
    forEachChunk(in, [&](int id, ByteReader chunk) {
        if (id != TriangleMesh)
            return;
        m_meshes.emplace_back().name = name;
        readMesh(chunk, m_meshes.back().mesh);
    });
}

// From 0 to 1. What lies far outside means nothing.
float texCoordInRange(float value)
{
    if (!(std::abs(value) <= 1e10F))
        return 0;
    return value > 1 ? value - std::ceil(value) + 1 : value < 0 ? value - std::floor(value) : value;
}

void ThreeDsReader::readMesh(ByteReader in, FileMesh& mesh)
{
    forEachChunk(in, [&](int id, ByteReader chunk) {
        if (id == PointList) {
            for (int n = chunk.le16(); n > 0 && !chunk.atEnd(); n--) {
                const float x = chunk.leFloat(), y = chunk.leFloat(), z = chunk.leFloat();
                mesh.points.append({x, z, -y});
            }
        } else if (id == TexCoordList && !mesh.texCoords.count()) {
            for (int n = chunk.le16(); n > 0 && !chunk.atEnd(); n--) {
                const float u = chunk.leFloat(), v = chunk.leFloat();
                mesh.texCoords.append({texCoordInRange(u), texCoordInRange(v), 0});
            }
        } else if (id == FaceList) {
            readFaces(chunk, mesh);
        }
    });
    mesh.pairTexCoords();
}

void ThreeDsReader::readFaces(ByteReader in, FileMesh& mesh)
{
    const int first = mesh.polygons.count();
    for (int n = in.le16(); n > 0 && !in.atEnd(); n--) {
        mesh.beginPolygon(0);
        for (int i = 0; i < 3; i++)
            mesh.addCorner(in.le16());
        in.le16(); // which edges show
    }
    forEachChunk(in, [&](int id, ByteReader chunk) {
        if (id != FaceMaterial)
            return;
        const auto material = m_materialIndex.find(std::string(chunk.zeroEnded()));
        const int group = material == m_materialIndex.end() ? 0 : material->second;
        for (int n = chunk.le16(); n > 0 && !chunk.atEnd(); n--) {
            const int face = first + chunk.le16();
            if (face < mesh.polygons.count())
                mesh.polygons[face].group = group;
        }
    });
}

void ThreeDsReader::makeObjects()
{
    int number = 1;
    for (const NamedMesh& source : m_meshes) {
        PackedObjDB mesh, part;
        source.mesh.addTo(mesh);
        MeshParts parts(mesh);
        for (int material; parts.next(material, part); number++) {
            ImportedObject object;
            object.name = source.name.empty() ? "Object " + std::to_string(number) : source.name;
            if (!m_materials.empty())
                object.material = m_import.materialNamed(m_materials[size_t(material)]);
            m_import.add(object, std::move(part));
        }
    }
}

}

int read_3ds(const char* path, DAGNode& parent, Members& created)
{
    return readModel<ThreeDsReader>(path, Format3DS, parent, created);
}
