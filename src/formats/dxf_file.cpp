// AutoCAD DXF (.dxf): faces of three or four corners, by layer and numbered colour.
//
// The text is a list of pairs, a line with a code and a line with its value. Its z axis points up: our (x, y, z) is
// (x, -z, y) there.
#include "core/file.h"
#include "formats/dxf_colors.h"
#include "formats/export_sections.h"
#include "formats/import_objects.h"
#include "formats/text_lines.h"
#include "scene/material.h"
#include "scene/object.h"
#include "scene/primitive_object.h"

#include <algorithm>

// ---- Writing

namespace
{

constexpr std::string_view lineEnd = "\r\n";
constexpr ColorF noMaterial = {0.5F, 0.5F, 0.5F, 1};

void writeFace(TextFile& out, const PackedObjDB& mesh, const PackedPolygon& face, const ExportPlace& place)
{
    for (int i = 0; i < 4; i++) { // the third corner of a triangle comes twice
        const int corner = std::min(i, face.count - 1);
        const int vertex = mesh.indices[face.firstIndex + (place.mirrored ? face.count - 1 - corner : corner)];
        const Vec3 p = place.point(mesh, vertex);
        out << "1" << i << lineEnd << p.x << lineEnd;
        out << "2" << i << lineEnd << -p.z << lineEnd;
        out << "3" << i << lineEnd << p.y << lineEnd;
    }
}

void writeSection(TextFile& out, const PackedObjDB& mesh, const ExportSection& section, const ColorF& color,
                  const ExportPlace& place)
{
    std::string layer = section.name;
    for (char& c : layer)
        if (std::string_view(" !(),./\\").find(c) != std::string_view::npos)
            c = '_';
    const int colorNumber = nearestDxfColor(color);
    for (const PackedPolygon& face : mesh.polygons) {
        if (face.group != section.group)
            continue;
        out << "0" << lineEnd << "3DFACE" << lineEnd << "  8" << lineEnd << layer << lineEnd;
        out << "62" << lineEnd << "   " << colorNumber << lineEnd;
        writeFace(out, mesh, face, place);
    }
}

}

int write_dxf(const char* path, const Members& objects, const ModelOptions& options)
{
    WaitCursor cursor(5000);
    TextFile out(path);
    if (!out.open())
        return -1;
    for (std::string_view line :
         {"999", "CREATED_BY_QUORVANE_3D-VOLUMORA", "999", "DXF_FILE", "  0", "SECTION", "  2", "ENTITIES"})
        out << line << lineEnd;
    const bool complete = forEachMesh(objects, options.quality, [&](const ExportMesh& source) {
        const PackedObjDB mesh = withFewerCorners(source.mesh, 4);
        cursor.count(mesh.polygonCount());
        const ExportPlace place(source.object, options.bake);
        const auto sections = sectionsOf({source.object, mesh, source.frame}, {.section = "-Sec %d"});
        for (const ExportSection& section : sections)
            writeSection(out, mesh, section, section.material ? section.material->getDiffuse() : noMaterial, place);
        return !sections.empty();
    });
    for (std::string_view line : {"0", "ENDSEC", "   0", "EOF"})
        out << line << lineEnd;
    return complete ? out.commit() : -1;
}

// ---- Reading

namespace
{

class DxfReader
{
public:
    DxfReader(std::string_view text, ObjectImport& import) : m_lines(text), m_import(import) {}

    bool read(); // false for a file with an unfinished face or section
    void makeObjects();

private:
    struct Layer {
        std::string name;
        std::string material;
        PackedObjDB mesh;
    };

    bool beginEntity(std::string_view name);
    void endFace();
    void readValue(int code, std::string_view value);
    void beginLayer(std::string_view name);
    Layer& layer();
    std::string materialFor(std::string_view colorNumber);

    TextLines m_lines;
    WaitCursor m_cursor{5000};
    ObjectImport& m_import;
    std::vector<Layer> m_layers;
    std::unordered_map<std::string, size_t> m_layerIndex;
    std::unordered_map<std::string, std::string> m_materials; // by the text of the colour number

    bool m_inSection = false, m_inEntities = false;
    bool m_inFace = false;
    int m_missing = 0; // coordinates of the face
    Vec3 m_corners[4];
    size_t m_layer = 0;
};

bool DxfReader::read()
{
    std::string_view code, value;
    while (m_lines.next(code)) {
        if (code.empty())
            continue;
        m_cursor.count();
        if (!m_lines.next(value))
            value = {};
        const int number = integerOf(withoutBlanks(code));
        if (number == 0 && !beginEntity(value))
            return false;
        readValue(number, value);
    }
    return !m_missing && !m_inEntities;
}

bool DxfReader::beginEntity(std::string_view name)
{
    if (!m_inSection) {
        m_inSection = name == "SECTION";
        return true;
    }
    if (m_missing)
        return false;
    if (m_inFace)
        endFace();
    m_inFace = m_inEntities && name == "3DFACE";
    if (m_inFace)
        m_missing = 12;
    if (name == "ENDSEC")
        m_inSection = m_inEntities = false;
    return true;
}

void DxfReader::readValue(int code, std::string_view value)
{
    if (code == 2 && m_inSection && value == "ENTITIES")
        m_inEntities = true;
    if (!m_inFace)
        return;
    if (code == 8) {
        beginLayer(value);
    } else if (code == 62) {
        layer().material = materialFor(withoutBlanks(value));
    } else if (code >= 10 && code < 40 && code % 10 < 4) {
        Vec3& corner = m_corners[code % 10];
        const double number = decimalOf(withoutBlanks(value));
        if (code < 20)
            corner.x = number;
        else if (code < 30)
            corner.z = -number;
        else
            corner.y = number;
        m_missing--;
    }
}

void DxfReader::beginLayer(std::string_view name)
{
    const auto [place, isNew] = m_layerIndex.try_emplace(std::string(name), m_layers.size());
    if (isNew)
        m_layers.emplace_back().name = name;
    m_layer = place->second;
}

// A face that names none is on the last one, or on that which every drawing has.
DxfReader::Layer& DxfReader::layer()
{
    if (m_layers.empty())
        beginLayer("0");
    return m_layers[m_layer];
}

std::string DxfReader::materialFor(std::string_view colorNumber)
{
    const auto [place, isNew] = m_materials.try_emplace(std::string(colorNumber));
    if (isNew) {
        MaterialX& material = m_import.newMaterial("DXF color " + place->first);
        material.setDiffuse(dxfColor(integerOf(colorNumber)));
        place->second = material.name();
    }
    return place->second;
}

// Corners at one place become one vertex, so that the surface is whole.
void DxfReader::endFace()
{
    PackedObjDB& mesh = layer().mesh;
    int corners[4];
    for (int i = 0; i < 4; i++)
        corners[i] = mesh.addWeldedVertex(m_corners[i], {}, {});
    mesh.addPackedPolygon(4, corners, 0, 0, -1);
}

void DxfReader::makeObjects()
{
    for (Layer& layer : m_layers) {
        layer.mesh.clearSourceArrays();
        ImportedObject object;
        object.name = layer.name;
        object.material = layer.material;
        object.convexFaces = false;
        m_import.add(object, std::move(layer.mesh));
    }
}

}

int read_dxf(const char* path, DAGNode& parent, Members& created)
{
    std::string text;
    if (!readWholeFile(path, text))
        return -1;
    ObjectImport import(path, FormatDXF, parent, created);
    DxfReader reader(text, import);
    if (!reader.read())
        return -1;
    reader.makeObjects();
    return 0;
}
