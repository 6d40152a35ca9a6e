// Electric Image (.fac): groups of faces, each with its place and colours.
//
// Chunks have a name of four letters and a length; those called FORM hold a type and further chunks. Numbers have their
// high byte first, but for the long reals. The z axis is the other way round than ours.
#include "core/byte_reader.h"
#include "core/replacing_file.h"
#include "formats/byte_writer.h"
#include "formats/export_sections.h"
#include "formats/import_objects.h"
#include "scene/material.h"
#include "scene/object.h"
#include "scene/primitive_object.h"
#include "scene/scene.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <deque>
#include <limits>
#include <vector>

namespace
{

constexpr int longestName = 31;
constexpr int exponentBias = 16383, largestExponent = 0x7FFF;

// By the number of points, how many bytes tell one
int indexWidth(int points)
{
    return points < 0x100 ? 1 : points <= 0xFFFF ? 2 : points <= 0xFFFFFF ? 3 : 4;
}

Vec3 mirrored(const Vec3& v)
{
    return {v.x, v.y, 0 - v.z}; // 0 stays 0
}

// The same placement where z runs the other way. (Twice: as before.)
Matrix4 mirrored(const Matrix4& matrix)
{
    const Matrix4 mirror = Matrix4().setScale(1, 1, -1);
    return mirror * matrix * mirror;
}

// ---- Writing

// Twelve bytes: the mantissa with its first bit, two zeros, then sign and exponent; low bytes first
void writeReal(ByteWriter& out, double value)
{
    int exponent = 0;
    const double fraction = std::isfinite(value) ? std::frexp(std::abs(value), &exponent) : 0; // 0.5 to 1
    const auto mantissa = uint64_t(std::ldexp(fraction, 64));
    out.le32(uint32_t(mantissa));
    out.le32(uint32_t(mantissa >> 32));
    out.le16(0);
    out.le16(mantissa ? uint32_t(exponent - 1 + exponentBias) | (value < 0 ? 0x8000U : 0) : 0);
}

void writeReals(ByteWriter& out, const Vec3& v)
{
    for (double value : {v.x, v.y, v.z})
        writeReal(out, value);
}

void writeReals(ByteWriter& out, const Matrix4& matrix)
{
    for (const auto& row : matrix.m)
        for (double value : row)
            writeReal(out, value);
}

void writeColor(ByteWriter& out, const ColorF& color)
{
    for (float channel : {color.a, color.r, color.g, color.b})
        out.byte(byteOfFraction(channel, 255.99));
}

ColorF grey(double level, float alpha = 1)
{
    return {float(level), float(level), float(level), alpha};
}

template <class Write>
void form(ByteWriter& out, const char* type, Write write)
{
    out.chunk("FORM", [&] {
        out.text(type);
        write();
    });
}

struct FactSection {
    const PackedObjDB& mesh;
    const SectionMesh& part;
    const ExportSection& section;
    const Transform& transform;
    Matrix4 world, local;
    int furtherSections; // of the same object, told by the first
};

void writeInfo(ByteWriter& out, const FactSection& source)
{
    Box3 box;
    Vec3 point;
    for (int vertex : source.part.vertices)
        box.extend(mirrored(source.mesh.getVertex(point, vertex)));

    out.be32(uint32_t(source.part.vertices.count()));
    out.be32(uint32_t(source.part.faces.count()));
    out.be32(0);
    for (double value : {box.xmin, box.ymin, box.zmin, box.xmax, box.ymax, box.zmax})
        out.beFloat(value);
    out.be32(0x24600007);
    const std::string name = source.section.name.substr(0, longestName);
    out.byte(int(name.size()));
    out.text(name);
    out.zeros(size_t(longestName) - name.size() + 4 + 2);
    for (const Matrix4& matrix : {source.world, source.local}) {
        const Matrix4 inFile = mirrored(matrix);
        Matrix4 forNormals;
        invertMatrix(forNormals, inFile);
        transposeMatrix(forNormals, forNormals);
        writeReals(out, inFile);
        writeReals(out, mirrored(forNormals));
    }
    out.be32(uint32_t(source.furtherSections));
    out.be32(uint32_t(source.furtherSections));
    out.be32(0);
}

void writeLinks(ByteWriter& out, const Transform& transform, bool isFirstSlot)
{
    const Vec3 pivot = mirrored(transform.origin());
    out.be16(isFirstSlot ? 0 : 9);
    out.zeros(12 * 12);
    writeReals(out, pivot);
    writeReals(out, isFirstSlot ? -pivot : Vec3());
    out.zeros(6 * 12);
    writeReals(out, Matrix4());
    out.be32(0xC0000001);
    writeReals(out, isFirstSlot ? transform.scale() : Vec3(1, 1, 1));
}

void writePlace(ByteWriter& out, const Transform& transform, bool isFirstSlot)
{
    if (!isFirstSlot) {
        for (const Vec3& v : {Vec3(), Vec3(), Vec3(), Vec3(1, 1, 1)})
            writeReals(out, v);
        return;
    }
    const Vec3 angles = nearestEuler(transform.rotationMatrix(), {}, "yxz");
    writeReals(out, mirrored(transform.translation() + transform.origin()));
    writeReals(out, Vec3());
    writeReals(out, -mirrored(angles));
    writeReals(out, transform.scale());
}

void writeMaterial(ByteWriter& out, const MaterialX& material)
{
    double sharpness, brightness;
    material.getSpecular(sharpness, brightness);
    const ColorF white = grey(1), clear = grey(material.getTransparency());
    ColorF diffuse = material.getDiffuse();
    diffuse.a = 1;
    out.be16(10);
    writeColor(out, diffuse);
    writeColor(out, white);
    writeColor(out, grey(brightness));
    out.beFloat(sharpness);
    writeColor(out, clear);
    out.beFloat(0);
    writeColor(out, grey(brightness));
    writeColor(out, grey(0, 0));
    out.zeros(2 * 4);
    writeColor(out, clear);
    writeColor(out, white);
    out.beFloat(1);
    out.beFloat(1);
}

// Each face as pieces of four corners; of an odd number of corners, three are left for the last one.
void writeFaces(ByteWriter& out, const SectionMesh& part, const ColorF& color)
{
    const int width = indexWidth(part.vertices.count());
    const auto writeCorner = [&](int number) { // from 1
        for (int shift = (width - 1) * 8; shift >= 0; shift -= 8)
            out.byte(number >> shift);
    };
    for (const PackedPolygon* face : part.faces)
        for (int i = 1; i + 1 < face->count; i += 2) {
            out.be16(0);
            writeColor(out, color);
            writeCorner(part.corner(*face, 0) + 1);
            writeCorner(part.corner(*face, i) + 1);
            writeCorner(part.corner(*face, i + 1) + 1);
            writeCorner(i + 2 < face->count ? part.corner(*face, i + 2) + 1 : 0);
        }
}

void writeGroup(ByteWriter& out, const FactSection& source)
{
    const MaterialX* material = source.section.material;
    const bool isFirstSlot = source.section.group == 0;
    form(out, "GRUP", [&] {
        form(out, "GHDR", [&] {
            out.chunk("GINF", [&] { writeInfo(out, source); });
            out.chunk("GLNK", [&] { writeLinks(out, source.transform, isFirstSlot); });
            out.chunk("GSTR", [&] { writePlace(out, source.transform, isFirstSlot); });
            if (material)
                out.chunk("GATR", [&] { writeMaterial(out, *material); });
        });
        const auto table = [&](const char* id, auto valueOf) {
            out.chunk(id, [&] {
                for (int vertex : source.part.vertices) {
                    const Vec3 v = valueOf(source.mesh.vertices[vertex]);
                    for (double value : {v.x, v.y, v.z})
                        out.beFloat(value);
                }
            });
        };
        table("CORD", [](const PackedVertex& vertex) { return Vec3(vertex.x, vertex.y, -vertex.z); });
        table("NVRT", [](const PackedVertex& vertex) { return Vec3(vertex.nx, vertex.ny, -vertex.nz); });
        table("TVRT", [](const PackedVertex& vertex) { return Vec3(vertex.u, vertex.v, 0); });
        ColorF color = material ? material->getDiffuse() : grey(0.5);
        color.a = 1;
        out.chunk("ELEM", [&] { writeFaces(out, source.part, color); });
    });
}

}

int write_fact(const char* path, const Members& objects, const ModelOptions& options)
{
    WaitCursor cursor(5000);
    ReplacingFile file(path);
    if (file.openWrite())
        return -1;
    ByteWriter out;
    form(out, "3DFL", [&] {
        form(out, "FHDR", [&] {
            out.chunk("TVER", [&] {
                out.be32(0);
                out.be32(0xB663F22F);
            });
        });
        forEachMesh(objects, options.quality, [&](const ExportMesh& source) {
            cursor.count(source.mesh.polygonCount());
            const Transform& transform = source.object.transform();
            Matrix4 local = transform.matrix();
            const auto sections = sectionsOf(source);
            int further = int(sections.size()) - 1;
            for (const ExportSection& section : sections) {
                const SectionMesh part(source.mesh, section.group, true);
                writeGroup(out, {source.mesh, part, section, transform, source.object.worldMatrix(), local, further});
                local.setIdentity();
                further = 0;
            }
            if (sections.empty())
                printf("write_fact: no geometry to export!\n");
            return true;
        });
    });
    return out.commit(file);
}

// ---- Reading

namespace
{

double readReal(ByteReader& in)
{
    const uint64_t mantissa = in.le64();
    in.le16();
    const int end = in.le16();
    const int exponent = end & largestExponent;
    const double size = exponent == largestExponent ? std::numeric_limits<double>::infinity()
                                                    : std::ldexp(double(mantissa), exponent - exponentBias - 63);
    return end & 0x8000 ? -size : size;
}

Vec3 readReals(ByteReader& in)
{
    const double x = readReal(in), y = readReal(in), z = readReal(in);
    return {x, y, z};
}

bool isFinite(const Vec3& v)
{
    return std::isfinite(v.x + v.y + v.z);
}

// One that can't be a placement counts as the identity.
Matrix4 readMatrix(ByteReader& in)
{
    Matrix4 matrix, inverse;
    bool finite = true;
    for (auto& row : matrix.m)
        for (double& value : row) {
            value = readReal(in);
            finite = finite && std::isfinite(value);
        }
    inverse = matrix;
    return finite && inverse.invert() == 0 ? mirrored(matrix) : Matrix4();
}

ColorF readColor(ByteReader& in)
{
    ColorF color;
    for (float* channel : {&color.a, &color.r, &color.g, &color.b})
        *channel = float(in.byte()) / 255;
    return color;
}

struct FactMaterial {
    ColorF diffuse, ambient;
    double transparency;
};

struct FactGroup {
    std::string name;
    bool isNamed = false; // by the file
    Transform placement;
    std::vector<FactMaterial> materials; // the last one counts
    FileMesh mesh;
};

class FactReader
{
public:
    explicit FactReader(ObjectImport& import) : m_import(import) { newGroup("FACT default"); }

    void read(ByteReader in);
    void makeObjects();

private:
    void newGroup(const std::string& name);
    void readChunk(std::string_view id, ByteReader in);
    void readInfo(ByteReader in);
    void readPlace(ByteReader in);
    void readMaterial(ByteReader in);
    void readFaces(ByteReader in);

    WaitCursor m_cursor{1000};
    ObjectImport& m_import;
    std::deque<FactGroup> m_groups; // the first one takes what stands outside of all groups
};

// Forms that are known are entered: their chunks follow like others.
void FactReader::read(ByteReader in)
{
    while (!in.atEnd()) {
        m_cursor.count();
        const std::string_view id = in.take(4);
        const uint32_t size = in.be32();
        if (id != "FORM") {
            readChunk(id, in.part(size));
            continue;
        }
        const std::string_view type = in.take(4);
        if (type == "GRUP")
            newGroup("FACT group" + std::to_string(m_groups.size()));
        else if (type != "3DFL" && type != "GHDR")
            in.skip(std::max(size, 4U) - 4);
    }
}

void FactReader::newGroup(const std::string& name)
{
    m_groups.emplace_back().name = name;
}

void FactReader::readChunk(std::string_view id, ByteReader in)
{
    FileMesh& mesh = m_groups.back().mesh;
    if (in.atEnd())
        return;
    if (id == "GINF")
        readInfo(in);
    else if (id == "GSTR")
        readPlace(in);
    else if (id == "GATR")
        readMaterial(in);
    else if (id == "CORD" || id == "NVRT")
        for (; in.holds(12) && !in.atEnd();) {
            const float x = in.beFloat(), y = in.beFloat(), z = in.beFloat();
            if (id == "CORD")
                mesh.points.append({x, y, -z});
            else
                mesh.normals.append(Vec3f(unit({x, y, -z}))); // files hold them in any length
        }
    else if (id == "DCOR")
        for (; in.holds(24) && !in.atEnd();) {
            const double x = in.beDouble(), y = in.beDouble(), z = in.beDouble();
            mesh.points.append({float(x), float(y), float(z)});
        }
    else if (id == "ELEM")
        readFaces(in);
}

void FactReader::readInfo(ByteReader in)
{
    in.skip(3 * 4 + 6 * 4 + 4);
    ByteReader name = in.part(longestName + 1);
    const int length = name.byte();
    if (length) {
        m_groups.back().name = name.take(uint64_t(length));
        m_groups.back().isNamed = true;
    }
    in.skip(4 + 2);
    m_groups.back().placement.setMatrix(readMatrix(in));
}

// Pivot and angles. The placement stays as it is.
void FactReader::readPlace(ByteReader in)
{
    Transform& placement = m_groups.back().placement;
    const Matrix4 matrix = placement.matrix();
    readReals(in);
    const Vec3 pivot = mirrored(readReals(in)), angles = mirrored(readReals(in));
    if (isFinite(pivot))
        placement.setOrigin(pivot);
    if (isFinite(angles))
        placement.setRotation(angles);
    placement.setMatrix(matrix);
}

void FactReader::readMaterial(ByteReader in)
{
    const int flags = in.be16();
    const ColorF first = readColor(in), ambient = readColor(in);
    in.skip(4 + 4); // highlight
    const ColorF transparency = readColor(in);
    in.skip(4 + 4 + 4 + 2 * 4 + 4);
    const ColorF last = readColor(in);
    m_groups.back().materials.push_back({flags & 7 ? first : last, ambient, 1.0 - transparency.a});
}

void FactReader::readFaces(ByteReader in)
{
    FileMesh& mesh = m_groups.back().mesh;
    const int width = indexWidth(mesh.points.count());
    while (!in.atEnd()) {
        if (in.be16() & 0xFF) { // no face
            in.skip(in.be32());
            continue;
        }
        in.skip(4); // colour
        mesh.beginPolygon(0);
        for (int i = 0; i < 4; i++) {
            uint32_t number = 0;
            for (int j = 0; j < width; j++)
                number = number << 8 | uint32_t(in.byte());
            if (number)
                mesh.addCorner(int(number - 1));
        }
    }
}

void FactReader::makeObjects()
{
    for (FactGroup& group : m_groups) {
        if (group.mesh.normals.count() == group.mesh.points.count())
            group.mesh.pairNormals();
        ImportedObject source;
        source.name = group.name;
        source.placement = group.placement;
        source.centrePivot = source.convexFaces = false;
        PackedObjDB mesh;
        group.mesh.addTo(mesh);
        mesh.clearSourceArrays();
        ObjectP* object = m_import.add(source, std::move(mesh));
        if (object && !group.isNamed) { // such names are always numbered
            char name[256];
            std::snprintf(name, sizeof name, "%s", object->name());
            m_import.scene.uniqueName(name);
            object->rename(name);
        }
        if (!object || group.materials.empty())
            continue;
        const FactMaterial& look = group.materials.back();
        MaterialX& material = m_import.newMaterial(object->name() + std::string(" Material"));
        material.setDiffuse(look.diffuse);
        material.setAmbient(look.ambient);
        material.setTransparency(look.transparency);
        object->setMaterialByName(0, material.name(), true);
    }
}

}

int read_fact(const char* path, DAGNode& parent, Members& created)
{
    return readModel<FactReader>(path, FormatFACT, parent, created);
}
