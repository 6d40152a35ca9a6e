// Cinema 4D, version 5 (.c4d): objects with their place, points and faces, and materials.
//
// Chunks have a number for their kind and a length; those inside an object or a material end with an empty one. Numbers
// have their high byte first. The z axis is the other way round than ours.
#include "core/byte_reader.h"
#include "core/replacing_file.h"
#include "formats/byte_writer.h"
#include "formats/export_sections.h"
#include "formats/import_objects.h"
#include "scene/material.h"
#include "scene/object.h"
#include "scene/primitive_object.h"
#include "ui/picture.h"

#include <algorithm>
#include <cmath>

namespace
{

enum ChunkId {
    EndOfList = 0,
    ViewSettings = 2000,
    RenderSettings = 4000,
    ObjectChunk = 5020,
    ObjectPlace = 5021,
    ObjectStart = 5100,
    PointList = 5600,
    Triangles = 5601,
    Quads = 5602,
    Smoothing = 5612,
    TextureTag = 5616,
    TexCoordList = 5618,
    SelectionTag = 5629,
    WideTriangles = 5653,
    WideQuads = 5654,
    MaterialChunk = 5703,
    MaterialName = 5704,
    DiffuseColor = 5900,
    TransparencyColor = 5902,
    SpecularColor = 5908
};
constexpr int version = 5190, oldestVersion = 5000;
constexpr int previewSize = 1458; // bytes

// ---- Writing

template <class Write>
void chunk(ByteWriter& out, int id, Write write)
{
    out.be32(uint32_t(id));
    out.withLength32(write);
}

void endList(ByteWriter& out)
{
    chunk(out, EndOfList, [] {});
}

void writeText(ByteWriter& out, const std::string& text)
{
    out.be16(uint32_t(text.size()));
    out.text(text);
}

void writeNumbers(ByteWriter& out, std::initializer_list<uint32_t> numbers)
{
    for (uint32_t number : numbers)
        out.be32(number);
}

void writeFloats(ByteWriter& out, std::initializer_list<double> numbers)
{
    for (double number : numbers)
        out.beFloat(number);
}

void writeBytes(ByteWriter& out, std::initializer_list<int> numbers)
{
    for (int number : numbers)
        out.byte(number);
}

void writeVector(ByteWriter& out, const Vec3& v)
{
    writeFloats(out, {v.x, v.y, v.z});
}

Vec3 inFile(const Vec3& v)
{
    return {v.x, v.y, -v.z};
}

// A grey ball of 64 × 64 pixels
void encodeBall(Array<uint8_t>& out)
{
    constexpr int size = 64;
    const qvPicture ball(size, size, 24);
    for (int row = 0; row < size; row++)
        for (int column = 0; column < size; column++) {
            const double x = (column + 0.5) / (size / 2) - 1, y = 1 - (row + 0.5) / (size / 2);
            const double depth = 0.85 - x * x - y * y;
            const double light = depth < 0 ? 0 : std::max(0.1, (y - x + std::sqrt(depth) * 1.5) / 2.2);
            std::fill_n(ball.pixelAddress(column, row), 3, uint8_t(std::min(light * 230, 255.0)));
        }
    ball.encodeJpeg(75, out);
}

// The picture that stands for every material. Its place has a fixed size: a comment behind the first segment fills it.
std::string previewPicture()
{
    Array<uint8_t> ball;
    encodeBall(ball);
    std::string out(reinterpret_cast<const char*>(ball.begin()), size_t(ball.count()));
    const size_t markerAndLength = 4, firstSegment = 4;
    const size_t room = previewSize - std::min<size_t>(out.size(), previewSize);
    if (room >= markerAndLength && out.size() > firstSegment + 2) {
        ByteWriter comment;
        comment.be16(0xFFFE);
        comment.be16(uint32_t(room - 2));
        comment.zeros(room - markerAndLength);
        out.insert(firstSegment + size_t(uint8_t(out[4]) << 8 | uint8_t(out[5])), comment.bytes);
    }
    out.resize(previewSize);
    return out;
}

// What follows the colour in each channel of a material: its strength, and no texture
void writeChannelRest(ByteWriter& out)
{
    out.beFloat(1);
    writeText(out, "");
    out.beFloat(0);
    out.be32(2);
    writeFloats(out, {0.5, 0.5, 0.5});
    writeNumbers(out, {0xFFFFFFFF, 0, 0, 0, 0, 1, 0});
}

void writeMaterial(ByteWriter& out, const MaterialX& material, const std::string& picture)
{
    double sharpness, brightness;
    material.getSpecular(sharpness, brightness);
    chunk(out, MaterialChunk, [&] {
        chunk(out, MaterialName, [&] {
            writeText(out, material.name());
            writeBytes(out, {1, 0, 0, 0, 0, 0, 0, 0, 1, 0, 0, 0, 1});
            out.be32(previewSize);
            out.text(picture);
        });
        chunk(out, DiffuseColor, [&] {
            const ColorF& color = material.getDiffuse();
            writeFloats(out, {color.r, color.g, color.b});
            writeChannelRest(out);
        });
        chunk(out, SpecularColor, [&] {
            writeFloats(out, {1, 1, 1});
            writeChannelRest(out);
            writeFloats(out, {1 - sharpness / 200, brightness});
            out.be32(0);
        });
        endList(out);
    });
}

void writeFaces(ByteWriter& out, const SectionMesh& part, int corners)
{
    const bool wide = part.vertices.count() > 0xFFFF;
    const auto count = std::count_if(part.faces.begin(), part.faces.end(),
                                     [&](const PackedPolygon* face) { return face->count == corners; });
    if (!count)
        return;
    chunk(out, corners == 4 ? (wide ? WideQuads : Quads) : (wide ? WideTriangles : Triangles), [&] {
        writeNumbers(out, {uint32_t(count), 0});
        for (const PackedPolygon* face : part.faces)
            for (int i = 0; i < face->count && face->count == corners; i++)
                wide ? out.be32(uint32_t(part.corner(*face, i))) : out.be16(uint32_t(part.corner(*face, i)));
    });
}

void writeObject(ByteWriter& out, const PackedObjDB& mesh, const ExportSection& section, const Transform& transform,
                 const Matrix4& world, int materialTag, double shadingAngle)
{
    const SectionMesh part(mesh, section.group);
    const Vec3 pivot = transform.origin();
    chunk(out, ObjectChunk, [&] {
        chunk(out, ObjectStart, [] {});
        chunk(out, ObjectPlace, [&] {
            writeNumbers(out, {section.group != 0, 4});
            writeVector(out, inFile(pivot * world));
            writeVector(out, inFile(world.axis(0)));
            writeVector(out, inFile(world.axis(1)));
            writeVector(out, -inFile(world.axis(2)));
            writeVector(out, inFile(pivot));
            writeVector(out, transform.scale());
            writeVector(out, inFile(transform.rotation()));
            writeText(out, section.name);
        });
        writeFaces(out, part, 4);
        writeFaces(out, part, 3);
        chunk(out, TexCoordList, [&] {
            writeNumbers(out, {uint32_t(part.vertices.count()), 0});
            out.be16(0);
            for (int vertex : part.vertices)
                writeFloats(out, {mesh.vertices[vertex].u, mesh.vertices[vertex].v});
        });
        chunk(out, PointList, [&] {
            writeNumbers(out, {uint32_t(part.vertices.count()), 0});
            Vec3 point;
            for (int vertex : part.vertices)
                writeVector(out, inFile(mesh.getVertex(point, vertex) - pivot));
        });
        if (section.group > 0)
            chunk(out, SelectionTag, [&] { writeNumbers(out, {0, 0}); });
        chunk(out, Smoothing, [&] {
            writeNumbers(out, {0, 0});
            out.beFloat(shadingAngle * 3.14159265358979 / 180 * 5);
        });
        chunk(out, TextureTag, [&] {
            writeNumbers(out, {0, 0});
            writeFloats(out, {0, 0, 0, 100, 100, 100, 0, 0, 0, 0, 0, 1, 1});
            writeBytes(out, {1, 0, 0});
            writeNumbers(out, {2, uint32_t(materialTag)});
        });
        endList(out);
    });
}

// A camera and a render size, as a new document has them
void writeSettings(ByteWriter& out)
{
    chunk(out, ViewSettings, [&] {
        writeFloats(out, {600, 400, -600, 1, 1, 1, 0.7853982, -0.43633235, 0, 50});
        writeNumbers(out, {0, 0, 3});
        writeFloats(out, {1, 0, 0, 0});
        out.be32(5);
        writeBytes(out, {0, 0, 0, 0, 0, 1, 1, 0, 0, 0, 1, 1});
        out.be32(25);
        writeFloats(out, {0, 1});
        writeNumbers(out, {0, 0, 0, 5});
        for (int i = 0; i < 5; i++)
            writeBytes(out, {1, 1, 1, 0});
    });
    chunk(out, RenderSettings, [&] {
        writeNumbers(out, {3, 320, 240, 3, 1, 6, 2, 2, 2, 0, 6, 6, 0, 0, 25});
        writeText(out, "");
        writeText(out, "");
        writeNumbers(out, {0, 3, 0, 0, 0, 0, 0});
        writeBytes(out, {0, 1});
        out.be32(4);
        out.beFloat(1);
        writeBytes(out, {1, 1, 1, 1, 1, 0, 0, 0, 0});
        writeFloats(out, {4, 3, 1, 1, 1, 0.15, 0, 1, 0, 1});
        writeNumbers(out, {0, 36, 3});
    });
}

}

int write_c4d(const char* path, const Members& objects, const ModelOptions& options)
{
    WaitCursor cursor(5000);
    ReplacingFile file(path);
    if (file.openWrite())
        return -1;
    ByteWriter out;
    out.text("MC50");
    out.be32(0);
    out.text("DOK5");
    out.be32(version);
    const size_t headerSize = out.bytes.size();
    const std::string picture = previewPicture();
    Array<const MaterialX*> materials;
    materials.append(nullptr); // the place of the default material, which isn't written
    forEachMesh(objects, options.quality, [&](const ExportMesh& source) {
        for (int slot = 0; slot < materialSlots; slot++) {
            const MaterialX* material = source.object.material(slot, true);
            if (material && std::string_view(material->name()) != "defaultMtl" && materials.indexOf(material) < 0) {
                materials.append(material);
                writeMaterial(out, *material, picture);
            }
        }
        return true;
    });
    const bool complete = forEachMesh(objects, options.quality, [&](const ExportMesh& source) {
        const PackedObjDB mesh = withFewerCorners(source.mesh, 4);
        cursor.count(mesh.polygonCount());
        Matrix4 world = source.object.worldMatrix();
        const Transform& transform = source.object.transform();
        const auto sections = sectionsOf({source.object, mesh, source.frame});
        for (const ExportSection& section : sections) {
            const int tag = std::max(0, materials.indexOf(section.material));
            writeObject(out, mesh, section, transform, world, tag, options.hardShadingAngle);
            world.setIdentity(); // the other sections go along with the first one
        }
        return !sections.empty();
    });
    writeSettings(out);
    endList(out);
    out.putBe32(4, uint32_t(out.bytes.size() - headerSize));
    if (!complete) {
        printf("write_c4d: no geometry to export!\r\n");
        return -1;
    }
    return out.commit(file);
}

// ---- Reading

namespace
{

// Walks through chunks until the end marker. The upper byte of their number tells a level.
template <class Handle>
void forEachChunk(ByteReader& in, Handle handle)
{
    while (!in.atEnd()) {
        const int id = int(in.be32() & 0xFFFFFF);
        const uint32_t length = in.be32();
        if ((id == EndOfList && !length) || !in.holds(length))
            return;
        handle(id, in.part(length));
    }
}

Vec3f readVector(ByteReader& in)
{
    const float x = in.beFloat(), y = in.beFloat(), z = in.beFloat();
    return {x, y, z};
}

Vec3f mirrored(const Vec3f& v)
{
    return {v.x, v.y, -v.z};
}

std::string_view readText(ByteReader& in)
{
    const int length = in.be16();
    return in.take(uint64_t(length));
}

void skipChannelRest(ByteReader& in)
{
    readText(in);
    in.skip(4 + 4 + 12 + 7 * 4);
}

std::string readMaterial(ByteReader in, ObjectImport& import)
{
    std::string name;
    Vec3f color;
    double transparency = 0, sharpness = 200, brightness = 0;
    forEachChunk(in, [&](int id, ByteReader chunk) {
        if (id == MaterialName) {
            name = readText(chunk);
        } else if (id == DiffuseColor) {
            color = readVector(chunk);
        } else if (id == TransparencyColor) {
            readVector(chunk);
            transparency = chunk.beFloat();
        } else if (id == SpecularColor) {
            readVector(chunk);
            chunk.beFloat();
            skipChannelRest(chunk);
            sharpness = (1 - chunk.beFloat()) * 200;
            brightness = chunk.beFloat();
        }
    });
    MaterialX& material = import.newMaterial(name);
    const auto diffuse = Vec3f(asFinite(color));
    material.setDiffuse({diffuse.x, diffuse.y, diffuse.z, 1});
    material.setTransparency(asFinite(transparency));
    material.setSpecular(asFinite(sharpness), asFinite(brightness));
    return material.name();
}

struct ObjectInFile {
    std::string name;
    Vec3f position, axes[3], pivot, scale, rotation;
    FileMesh mesh;
    uint32_t materialTag = 0;
};

void readPlace(ByteReader in, ObjectInFile& object)
{
    in.skip(8);
    for (Vec3f* v : {&object.position, &object.axes[0], &object.axes[1], &object.axes[2], &object.pivot})
        *v = mirrored(readVector(in));
    const Vec3f& third = object.axes[2];
    object.axes[2] = {-third.x, -third.y, -third.z};
    object.scale = readVector(in);
    object.rotation = mirrored(readVector(in));
    object.name = readText(in);
}

void readFaces(ByteReader in, FileMesh& mesh, int corners, bool wide)
{
    const uint32_t count = in.be32();
    in.skip(4);
    for (uint32_t i = 0; i < count && !in.atEnd(); i++) {
        mesh.beginPolygon(0);
        for (int j = 0; j < corners; j++) {
            const int point = wide ? int(in.be32()) : in.be16();
            mesh.addCorner(point, mesh.texCoords.count() ? point : -1);
        }
    }
}

ObjectInFile readObject(ByteReader in)
{
    ObjectInFile object;
    FileMesh& mesh = object.mesh;
    forEachChunk(in, [&](int id, ByteReader chunk) {
        if (id == ObjectPlace) {
            readPlace(chunk, object);
        } else if (id == Triangles || id == WideTriangles) {
            readFaces(chunk, mesh, 3, id == WideTriangles);
        } else if (id == Quads || id == WideQuads) {
            readFaces(chunk, mesh, 4, id == WideQuads);
        } else if (id == TextureTag) {
            chunk.skip(8 + 13 * 4 + 3 + 4);
            object.materialTag = chunk.be32();
        } else if (id == PointList) {
            const uint32_t count = chunk.be32();
            chunk.skip(4);
            for (uint32_t i = 0; i < count && !chunk.atEnd(); i++)
                mesh.points.append(mirrored(readVector(chunk)));
        } else if (id == TexCoordList) {
            const uint32_t count = chunk.be32();
            chunk.skip(4 + 2);
            for (uint32_t i = 0; i < count && !chunk.atEnd(); i++) {
                const float u = chunk.beFloat(), v = chunk.beFloat();
                mesh.texCoords.append({u, v, 0});
            }
        }
    });
    return object;
}

// The sections of an object have one name up to their number. Only the first one tells the object's place.
class SectionPlaces
{
public:
    Matrix4 placeOf(const ObjectInFile& object)
    {
        const size_t end = object.name.rfind("-Section ");
        const std::string stem = end == std::string::npos ? "" : object.name.substr(0, end);
        const Vec3 position = asFinite(object.position);
        Matrix4 matrix;
        const bool unturned = asFinite(object.axes[0]) == matrix.axis(0) &&
                              asFinite(object.axes[1]) == matrix.axis(1) && asFinite(object.axes[2]) == matrix.axis(2);
        if (!stem.empty() && stem == m_stem && unturned && position == asFinite(object.pivot))
            return m_place;
        m_stem = stem;
        m_place.setFrame(position, asFinite(object.axes[0]), asFinite(object.axes[1]), asFinite(object.axes[2]));
        return m_place;
    }

private:
    std::string m_stem;
    Matrix4 m_place;
};

}

int read_c4d(const char* path, DAGNode& parent, Members& created)
{
    std::string bytes;
    if (!readWholeFile(path, bytes))
        return -1;
    ByteReader in(bytes);
    const bool known = in.take(4) == "MC50" && (in.be32(), in.take(4)) == "DOK5";
    if (!known || int(in.be32()) < oldestVersion)
        return -1;
    WaitCursor cursor(20);
    ObjectImport import(path, FormatC4D, parent, created);
    std::vector<std::string> materials;
    SectionPlaces places;
    forEachChunk(in, [&](int id, ByteReader chunk) {
        cursor.count();
        if (id == MaterialChunk)
            materials.push_back(readMaterial(chunk, import));
        if (id != ObjectChunk)
            return;
        const ObjectInFile source = readObject(chunk);
        ImportedObject object;
        object.name = source.name;
        object.centrePivot = object.convexFaces = false;
        if (source.materialTag > 0 && source.materialTag <= materials.size())
            object.material = materials[source.materialTag - 1];
        object.placement.setRotation(asFinite(source.rotation));
        object.placement.setScale(asFinite(source.scale));
        object.placement.setMatrix(places.placeOf(source));
        PackedObjDB mesh;
        source.mesh.addTo(mesh);
        mesh.clearSourceArrays();
        import.add(object, std::move(mesh));
    });
    return 0;
}
