// LightWave objects (.lwo): layers of polygons, and named surfaces.
//
// Chunks have a name of four letters and a length; numbers have their high byte first. The z axis is the other way
// round than ours, so the corners of a face are, too. Each surface of an object becomes a layer.
#include "core/byte_reader.h"
#include "core/replacing_file.h"
#include "formats/byte_writer.h"
#include "formats/export_sections.h"
#include "formats/import_objects.h"
#include "scene/material.h"
#include "scene/object.h"
#include "scene/primitive_object.h"

#include <algorithm>
#include <cmath>
#include <deque>
#include <map>

namespace
{

constexpr double degree = 3.14159265358979 / 180;
constexpr int mostCorners = 1023; // the upper bits of a corner count are flags

// ---- Writing

// An even number of bytes, with one zero at least
void writeName(ByteWriter& out, const std::string& name)
{
    out.text(name);
    out.zeros(name.size() % 2 ? 1 : 2);
}

void writeIndex(ByteWriter& out, int index)
{
    if (index < 0xFF00)
        out.be16(uint32_t(index));
    else
        out.be32(0xFF000000U | uint32_t(index));
}

void writeVector(ByteWriter& out, const Vec3& v)
{
    for (double value : {v.x, v.y, v.z})
        out.beFloat(value);
}

Vec3 inFile(const Vec3& p)
{
    return {p.x, p.y, -p.z};
}

// The default material only when a face has it.
bool isTagged(const ExportMesh& mesh, int slot, const MaterialX& material)
{
    return std::string_view(material.name()) != "defaultMtl" ||
           std::any_of(mesh.mesh.polygons.begin(), mesh.mesh.polygons.end(),
                       [&](const PackedPolygon& polygon) { return polygon.kind == MeshFace && polygon.group == slot; });
}

Array<const MaterialX*> collectMaterials(const Members& objects, int quality)
{
    Array<const MaterialX*> materials;
    forEachMesh(objects, quality, [&](const ExportMesh& mesh) {
        for (int slot = 0; slot < materialSlots; slot++)
            if (const MaterialX* material = mesh.object.material(slot, true))
                if (materials.indexOf(material) < 0 && isTagged(mesh, slot, *material))
                    materials.append(material);
        return true;
    });
    return materials;
}

void writeLayer(ByteWriter& out, int number, Object& object, const PackedObjDB& mesh, const ExportSection& section,
                int tag, bool bake)
{
    const SectionMesh part(mesh, section.group);
    const ExportPlace place(object, bake);
    out.chunk("LAYR", [&] {
        out.be16(uint32_t(number));
        out.be16(0);
        writeVector(out, inFile(object.transform().origin() * object.worldMatrix()));
        writeName(out, section.name);
        out.be16(0xFFFF); // no parent
    });
    Box3 box;
    out.chunk("PNTS", [&] {
        for (int vertex : part.vertices) {
            const Vec3 point = inFile(place.point(mesh, vertex));
            box.extend(point);
            writeVector(out, point);
        }
    });
    out.chunk("BBOX", [&] {
        writeVector(out, {box.xmin, box.ymin, box.zmin});
        writeVector(out, {box.xmax, box.ymax, box.zmax});
    });
    out.chunk("POLS", [&] {
        out.text("FACE");
        for (const PackedPolygon* face : part.faces) {
            out.be16(uint32_t(face->count));
            for (int i = 0; i < face->count; i++)
                writeIndex(out, part.corner(*face, place.mirrored ? i : face->count - 1 - i));
        }
    });
    out.chunk("PTAG", [&] {
        out.text("SURF");
        for (int i = 0; i < part.faces.count(); i++) {
            writeIndex(out, i);
            out.be16(uint32_t(tag));
        }
    });
    out.chunk("VMAP", [&] {
        out.text("TXUV");
        out.be16(2);
        writeName(out, section.name + ".UVs");
        for (int i = 0; mesh.texCoordCount() && i < part.vertices.count(); i++) {
            writeIndex(out, i);
            out.beFloat(mesh.vertices[part.vertices[i]].u);
            out.beFloat(mesh.vertices[part.vertices[i]].v);
        }
    });
}

void writeSurface(ByteWriter& out, const MaterialX& material, double shadingAngle)
{
    double sharpness, brightness;
    material.getSpecular(sharpness, brightness);
    const auto part = [&](const char* id, std::initializer_list<double> values, bool envelope = true) {
        out.text(id);
        out.withLength16([&] {
            for (double value : values)
                out.beFloat(value);
            out.zeros(envelope ? 2 : 0);
        });
    };
    out.chunk("SURF", [&] {
        writeName(out, material.name());
        out.be16(0); // it builds on no other surface
        const ColorF& color = material.getDiffuse();
        part("COLR", {color.r, color.g, color.b});
        part("DIFF", {1});
        part("TRAN", {material.getTransparency()});
        part("REFL", {material.getReflectivity()});
        part("SPEC", {brightness});
        part("GLOS", {sharpness / 200});
        part("SMAN", {shadingAngle * degree}, false);
    });
}

}

int write_lwo(const char* path, const Members& objects, const ModelOptions& options)
{
    WaitCursor cursor(5000);
    ReplacingFile file(path);
    if (file.openWrite())
        return -1;
    ByteWriter out;
    out.chunk("FORM", [&] {
        out.text("LWO2");
        const Array<const MaterialX*> materials = collectMaterials(objects, options.quality);
        out.chunk("TAGS", [&] {
            for (const MaterialX* material : materials)
                writeName(out, material->name());
        });
        int layers = 0;
        forEachMesh(objects, options.quality, [&](const ExportMesh& source) {
            cursor.count(source.mesh.polygonCount());
            const bool tooMany = std::any_of(source.mesh.polygons.begin(), source.mesh.polygons.end(),
                                             [](const PackedPolygon& polygon) { return polygon.count > mostCorners; });
            const PackedObjDB fewer = tooMany ? withFewerCorners(source.mesh, mostCorners) : PackedObjDB();
            for (const ExportSection& section : sectionsOf(source)) {
                const MaterialX* material = section.group < 0 ? nullptr : source.object.material(section.group, true);
                const int tag = material ? materials.indexOf(material) : 0;
                writeLayer(out, layers++, source.object, tooMany ? fewer : source.mesh, section, tag, options.bake);
            }
            return true;
        });
        for (const MaterialX* material : materials)
            writeSurface(out, *material, options.hardShadingAngle);
    });
    return out.commit(file);
}

// ---- Reading

namespace
{

std::string_view readName(ByteReader& in)
{
    const std::string_view name = in.zeroEnded();
    in.skip(name.size() % 2 ? 0 : 1);
    return name;
}

int readIndex(ByteReader& in)
{
    return in.nextByte() == 0xFF ? int(in.be32() & 0xFFFFFF) : in.be16();
}

// Some programs fill a chunk of odd length up with a zero, and some don't. No name begins with one.
void skipPadding(ByteReader& in, uint32_t length)
{
    if (length % 2 && in.nextByte() == 0)
        in.byte();
}

class LwoReader
{
public:
    LwoReader(ObjectImport& import) : m_import(import) {}

    void read(ByteReader in);
    void makeObjects();

private:
    struct Layer {
        std::string name = "LWO group";
        FileMesh mesh;
        int lastPolygons = 0; // where those of the last list begin: tags count from there
        bool hasSurfaceTags = false;
    };

    Layer& layer(); // the last one
    void readChunk(std::string_view id, ByteReader in);
    void readPoints(ByteReader in);
    void readPolygons(ByteReader in);
    void readOldPolygons(ByteReader in);
    void readTags(ByteReader in);
    void readTexCoords(ByteReader in);
    void readSurface(ByteReader in);

    WaitCursor m_cursor{200};
    ObjectImport& m_import;
    bool m_old = false; // the form before layers
    std::vector<std::string> m_tags;
    std::map<std::string, double, std::less<>> m_shadingAngles; // by surface, in degrees
    std::deque<Layer> m_layers;
};

void LwoReader::read(ByteReader in)
{
    if (in.take(4) != "FORM")
        return;
    in.be32();
    const std::string_view type = in.take(4);
    m_old = type == "LWOB";
    if (!m_old && type != "LWO2")
        return;
    while (!in.atEnd()) {
        m_cursor.count();
        const std::string_view id = in.take(4);
        const uint32_t length = in.be32();
        readChunk(id, in.part(length));
        skipPadding(in, length);
    }
}

void LwoReader::readChunk(std::string_view id, ByteReader in)
{
    if (in.atEnd())
        return;
    if (id == "LAYR" && !m_old) {
        in.skip(16); // number, flags, pivot
        m_layers.emplace_back().name = readName(in);
    } else if (id == "PNTS") {
        if (m_old)
            m_layers.emplace_back();
        readPoints(in);
    } else if (id == "POLS") {
        m_old ? readOldPolygons(in) : readPolygons(in);
    } else if (id == "PTAG") {
        readTags(in);
    } else if (id == "VMAP") {
        readTexCoords(in);
    } else if (id == "TAGS" || id == "SRFS") {
        while (!in.atEnd())
            m_tags.emplace_back(readName(in));
    } else if (id == "SURF") {
        readSurface(in);
    }
}

LwoReader::Layer& LwoReader::layer()
{
    return m_layers.empty() ? m_layers.emplace_back() : m_layers.back();
}

void LwoReader::readPoints(ByteReader in)
{
    while (!in.atEnd()) {
        const float x = in.beFloat(), y = in.beFloat(), z = in.beFloat();
        layer().mesh.points.append({x, y, -z});
    }
}

void LwoReader::readPolygons(ByteReader in)
{
    FileMesh& mesh = layer().mesh;
    layer().lastPolygons = mesh.polygons.count();
    in.skip(4); // the type: all kinds count as faces
    while (!in.atEnd()) {
        mesh.beginPolygon(0);
        for (int n = in.be16() & mostCorners; n > 0 && !in.atEnd(); n--)
            mesh.addCorner(readIndex(in));
        mesh.reverseCorners();
    }
}

// A surface below 0 says that details follow, polygons like the others.
void LwoReader::readOldPolygons(ByteReader in)
{
    FileMesh& mesh = layer().mesh;
    while (!in.atEnd()) {
        mesh.beginPolygon(0);
        for (int n = in.be16(); n > 0 && !in.atEnd(); n--)
            mesh.addCorner(in.be16());
        mesh.reverseCorners();
        const int surface = int16_t(in.be16());
        mesh.polygons.fromEnd(0)->group = std::abs(surface) - 1;
        if (surface < 0)
            in.be16(); // how many they are
    }
}

void LwoReader::readTags(ByteReader in)
{
    const bool isSurface = in.take(4) == "SURF";
    Layer& target = layer();
    if (target.hasSurfaceTags && !isSurface) // parts and smoothing groups have tags, too
        return;
    target.hasSurfaceTags = isSurface;
    while (!in.atEnd()) {
        const int polygon = target.lastPolygons + readIndex(in), tag = in.be16();
        if (polygon < target.mesh.polygons.count())
            target.mesh.polygons[polygon].group = tag;
    }
}

void LwoReader::readTexCoords(ByteReader in)
{
    FileMesh& mesh = layer().mesh;
    if (mesh.texCoords.count() || in.take(4) != "TXUV")
        return;
    in.be16(); // two numbers each
    readName(in);
    if (in.atEnd())
        return;
    mesh.texCoords.setCount(mesh.points.count());
    while (!in.atEnd()) {
        const int point = readIndex(in);
        const float u = in.beFloat(), v = in.beFloat();
        if (point < mesh.texCoords.count())
            mesh.texCoords[point] = {u, v, 0};
    }
}

void LwoReader::readSurface(ByteReader in)
{
    const std::string_view name = readName(in);
    if (!m_old)
        readName(in); // the surface that it builds on
    MaterialX& material = m_import.newMaterial(name);
    ColorF color = material.getDiffuse();
    double diffuse = 1, reflection = 0, sharpness = 50, brightness = 1, transparency = 0;
    const auto fraction = [&](ByteReader& part) { return m_old ? part.be16() / 256.0 : asFinite(part.beFloat()); };
    while (!in.atEnd()) {
        const std::string_view id = in.take(4);
        const int length = in.be16();
        if (!in.holds(uint64_t(length)))
            break;
        ByteReader part = in.part(uint64_t(length));
        if (id == "COLR")
            for (float* channel : {&color.r, &color.g, &color.b})
                *channel = m_old ? float(part.byte()) / 255 : float(fraction(part));
        else if (id == "DIFF")
            diffuse = fraction(part);
        else if (id == "GLOS")
            sharpness = fraction(part) * 198 + 2;
        else if (id == "REFL")
            reflection = fraction(part);
        else if (id == "SPEC")
            brightness = fraction(part);
        else if (id == "TRAN")
            transparency = fraction(part);
        else if (id == "SMAN")
            m_shadingAngles.emplace(name, asFinite(part.beFloat()) / degree);
        skipPadding(in, uint32_t(length));
    }
    material.setDiffuse({float(color.r * diffuse), float(color.g * diffuse), float(color.b * diffuse), 1});
    material.setReflectivity(reflection);
    material.setTransparency(transparency);
    material.setSpecular(sharpness, brightness);
}

void LwoReader::makeObjects()
{
    int number = 1;
    for (Layer& source : m_layers) {
        source.mesh.pairTexCoords();
        PackedObjDB mesh, part;
        source.mesh.addTo(mesh);
        MeshParts parts(mesh);
        for (int tag; parts.next(tag, part);) {
            if (tag < 0 || tag >= int(m_tags.size()))
                continue;
            ImportedObject object;
            object.name = source.name.empty() ? "Object " + std::to_string(number) : source.name;
            object.material = m_import.materialNamed(m_tags[size_t(tag)]);
            if (const auto angle = m_shadingAngles.find(m_tags[size_t(tag)]); angle != m_shadingAngles.end())
                object.shadingAngle = angle->second;
            m_import.add(object, std::move(part));
            number++;
        }
    }
}

}

int read_lwo(const char* path, DAGNode& parent, Members& created)
{
    return readModel<LwoReader>(path, FormatLWO, parent, created);
}
