// Binary models, byte by byte: lengths as other programs count them, and chunks that only they write.
#include "../../tools/letter_meshes.h"
#include "../../tools/own_settings.h"
#include "core/byte_reader.h"
#include "extruded_scene.h"
#include "formats/byte_writer.h"
#include "formats/export_sections.h"
#include "formats/model_formats.h"
#include "platform/own.h"
#include "scene/primitive_object.h"
#include "text_files.h"

#include <gtest/gtest.h>

namespace
{

class ModelChunks : public testing::Test, public OwnSettings, public TextFiles
{
protected:
    std::string path() const { return plat::fromLinux((folder / "model").c_str()); }
    std::string written(int (*writeFile)(const char*, const Members&, const ModelOptions&), SceneMember* object)
    {
        Members objects;
        objects.append(object);
        EXPECT_EQ(writeFile(path().c_str(), objects, {}), 0);
        return read(folder / "model");
    }
    Members objectsOf(int (*readFile)(const char*, DAGNode&, Members&), const std::string& bytes)
    {
        write(folder / "model", bytes);
        Members created;
        EXPECT_EQ(readFile(path().c_str(), *scene.root(), created), 0);
        return created;
    }
    ExtrudedScene scene;
};

// A strip of squares that has so many points
void fillStrip(PackedObjDB& mesh, int points)
{
    for (int i = 0; i < points; i++)
        mesh.addPackedVertex(float(i / 2), float(i % 2), 0, 0, 0, 0, 0, 1);
    for (int i = 0; i + 3 < points; i += 2) {
        const int corners[] = {i, i + 2, i + 3, i + 1};
        mesh.addPackedPolygon(4, corners, 0, 0, -1);
    }
}

struct Strip : ObjectX {
    Strip(SceneX* scene, const char* name) : ObjectX(scene, name) { fillStrip(m_strip.mesh, 10); }

protected:
    OutputPort* geometryPort(int) override { return &m_strip; }

private:
    CustomGeometryPort m_strip{"Strip", this};
};

PackedObjDB& meshOf(SceneMember* member)
{
    return static_cast<ObjectP*>(member)->customMesh();
}

}

// A material with a name of 8 letters, an object with one of 13, 10 points and 4 quadrilaterals
TEST_F(ModelChunks, C4dLengths)
{
    new MaterialX(&scene, "Polished");
    scene.style->setMaterial(0, "Polished", true);
    auto* strip = new Strip(&scene, "Box");
    strip->setStyle("defaultObjXStyle");
    const std::string file = written(write_c4d, strip);
    ByteReader in(file);
    in.skip(4);
    EXPECT_EQ(in.be32(), 2508U);
    EXPECT_EQ(file.size(), 2508U + 16);
    in.skip(8 + 4);
    EXPECT_EQ(in.be32(), 1661U); // the material
    in.skip(1661 + 4);
    EXPECT_EQ(in.be32(), 512U); // the object
}

TEST_F(ModelChunks, LwoChunksFillTheFile)
{
    const std::string file = written(write_lwo, ObjectP::makeCube(&scene, "cube", 1, 1, 1));
    ByteReader in(file);
    EXPECT_EQ(in.take(4), "FORM");
    EXPECT_EQ(in.be32(), file.size() - 8);
    in.skip(4);
    int layers = 0;
    while (!in.atEnd()) {
        layers += in.take(4) == "LAYR";
        const uint32_t length = in.be32();
        EXPECT_EQ(length % 2, 0U);
        EXPECT_EQ(in.take(length).size(), length);
    }
    EXPECT_EQ(layers, 6);
}

// The number of points says how many bytes tell one.
TEST_F(ModelChunks, FactIndexWidth)
{
    for (const auto& [points, recordSize] : {std::pair(254, 10), std::pair(256, 14)}) {
        auto* strip = new ObjectP(&scene, "strip");
        fillStrip(strip->customMesh(), points);
        const std::string file = written(write_fact, strip);
        const int faces = points / 2 - 1;
        ByteReader elements(std::string_view(file).substr(file.find("ELEM") + 4));
        EXPECT_EQ(int(elements.be32()), faces * recordSize);
        const Members created = objectsOf(read_fact, file);
        ASSERT_EQ(created.count(), 1);
        EXPECT_EQ(meshOf(created[0]).polygonCount(), faces);
        EXPECT_EQ(meshOf(created[0]).vertices[points - 1].x, float(points / 2 - 1));
    }
}

// Other programs write them in any length, which would show as blotches.
TEST_F(ModelChunks, FactNormals)
{
    auto* strip = new ObjectP(&scene, "strip");
    fillStrip(strip->customMesh(), 10);
    for (PackedVertex& vertex : strip->customMesh().vertices)
        vertex.nz = 1 + vertex.x;
    const Members created = objectsOf(read_fact, written(write_fact, strip));
    ASSERT_EQ(created.count(), 1);
    for (const PackedVertex& vertex : meshOf(created[0]).vertices)
        EXPECT_EQ(vertex.nz, 1);
}

// Others smooth between all faces that have a bit in common. The round edge leads smoothly from the front to every
// side, and still the sides are sharp to each other.
TEST_F(ModelChunks, EdgesIn3ds)
{
    for (const BuiltInBevel& bevel : builtInBevels())
        if (bevel.name == "Round Edges, Small")
            makeProfile(&scene, "round", bevel.outline);
    scene.style->setPerimProfile("round");
    const std::string file = written(write_3ds, scene.object);
    const PackedObjDB mesh = withFewerCorners(*scene.object->geometry(FinalQuality), 3);
    constexpr size_t matrixAtTheEnd = 54;
    ByteReader in(file);
    in.skip(file.size() - matrixAtTheEnd - 4 * size_t(mesh.polygonCount()));
    std::vector<uint32_t> groups;
    for (int i = 0; i < mesh.polygonCount(); i++)
        groups.push_back(in.le32());
    int smooth = 0, sharp = 0, wrong = 0;
    for (int i = 0; i < mesh.indices.count(); i++)
        for (int j = 0; j < i - i % 3; j++) {
            const PackedVertex &a = mesh.vertices[mesh.indices[i]], &b = mesh.vertices[mesh.indices[j]];
            if (a.x != b.x || a.y != b.y || a.z != b.z)
                continue;
            const bool isSmooth = a.nx == b.nx && a.ny == b.ny && a.nz == b.nz;
            (isSmooth ? smooth : sharp)++;
            wrong += isSmooth != bool(groups[size_t(i / 3)] & groups[size_t(j / 3)]);
        }
    EXPECT_GT(smooth, 1000);
    EXPECT_GT(sharp, 1000);
    EXPECT_LE(wrong, 16); // where edges begin at a corner of the front: smooth there, and sharp from there on
}

// As other programs may order them: faces first, and texture coordinates far outside. Chunks within each other are
// harmless.
TEST_F(ModelChunks, StrangeThreeDs)
{
    const auto chunk = [](int id, const std::string& body) {
        ByteWriter out;
        out.le16(uint32_t(id));
        out.le32(uint32_t(body.size() + 6));
        return out.bytes + body;
    };
    ByteWriter faces, points, texCoords;
    for (int number : {2, 0, 1, 2, 0, 0, 1, 9, 0}) // the second one has a point that isn't there
        faces.le16(uint32_t(number));
    points.le16(3);
    for (double value : {0, 0, 0, 1, 0, 0, 0, 0, 1})
        points.leFloat(value);
    texCoords.le16(3);
    for (double value : {1.25, -0.25, 2.0, 1e9, 3e10, 0.5})
        texCoords.leFloat(value);
    const std::string mesh =
        chunk(0x4100, chunk(0x4120, faces.bytes) + chunk(0x4110, points.bytes) + chunk(0x4140, texCoords.bytes));
    const std::string object = chunk(0x4000, std::string("part\0", 5) + mesh);

    ByteWriter shininess;
    shininess.leFloat(60); // in a unit of its own
    const std::string material =
        chunk(0xAFFF, chunk(0xA000, std::string("shiny\0", 6)) + chunk(0xA040, chunk(0x0031, shininess.bytes)));

    const Members created = objectsOf(read_3ds, chunk(0x4D4D, material + object + chunk(0x3D3D, object)));
    ASSERT_EQ(created.count(), 2);
    double sharpness, brightness;
    scene.findMaterial("shiny")->getSpecular(sharpness, brightness);
    EXPECT_EQ(brightness, 1);
    EXPECT_STREQ(static_cast<ObjectP*>(created[1])->origName(), "part.1");
    const PackedObjDB& triangle = meshOf(created[0]);
    ASSERT_EQ(triangle.polygonCount(), 1);
    const float wanted[] = {0.25F, 0.75F, 1, 1, 0, 0.5F};
    for (int i = 0; i < 3; i++) {
        EXPECT_EQ(triangle.vertices[i].u, wanted[i * 2]);
        EXPECT_EQ(triangle.vertices[i].v, wanted[i * 2 + 1]);
    }

    std::string deep(600000, '\0');
    for (size_t i = 0; i < deep.size(); i += 6) {
        const uint32_t length = uint32_t(deep.size() - i);
        const char header[] = {0x3D, 0x3D, char(length), char(length >> 8), char(length >> 16), 0};
        std::copy_n(header, 6, deep.begin() + ptrdiff_t(i));
    }
    EXPECT_EQ(objectsOf(read_3ds, deep).count(), 0);
}

// Flags in the corner counts, chunks with and without a byte to fill them up, tags of parts, and texture coordinates
// that not every point has
TEST_F(ModelChunks, StrangeLwo)
{
    ByteWriter out;
    const auto chunk = [&](const char* id, auto write) {
        out.text(id);
        out.withLength32(write);
    };
    chunk("FORM", [&] {
        out.text("LWO2");
        chunk("TAGS", [&] { out.text(std::string_view("Red\0Blue\0\0", 10)); });
        chunk("ODD ", [&] { out.text("abc"); });
        out.byte(0);
        chunk("ODD ", [&] { out.text("abc"); });
        chunk("PNTS", [&] {
            for (double value : {0, 0, 0, 1, 0, 0, 1, 1, 0, 0, 1, 5})
                out.beFloat(value);
        });
        chunk("POLS", [&] {
            out.text("FACE");
            for (uint32_t number : {0xF403U, 0U, 1U, 2U})
                out.be16(number);
        });
        for (const char* type : {"SURF", "PART"})
            chunk("PTAG", [&] {
                out.text(type);
                out.be16(0);
                out.be16(type[0] == 'S');
            });
        chunk("VMAP", [&] {
            out.text("TXUV");
            out.be16(2);
            out.text(std::string_view("map\0", 4));
            for (int point : {0, 2, 7}) {
                out.be16(uint32_t(point));
                out.beFloat(point + 0.5);
                out.beFloat(0);
            }
        });
        chunk("SURF", [&] {
            out.text(std::string_view("Blue\0\0\0\0", 8));
            out.text("COLR");
            out.withLength16([&] {
                for (double value : {0, 0, 1})
                    out.beFloat(value);
                out.be16(0);
            });
        });
    });
    const Members created = objectsOf(read_lwo, out.bytes);
    ASSERT_EQ(created.count(), 1);
    auto* object = static_cast<ObjectP*>(created[0]);
    EXPECT_STREQ(object->name(), "LWO group");
    ASSERT_TRUE(object->material(0, true));
    EXPECT_EQ(object->material(0, true)->getDiffuse(), (ColorF{0, 0, 1, 1}));
    ASSERT_EQ(object->customMesh().polygonCount(), 1);
    EXPECT_EQ(object->customMesh().polygonPlane(0).normal(), Vec3(0, 0, -1)); // as seen from behind the file's z
    const float wanted[] = {2.5F, 0, 0.5F};
    for (int i = 0; i < 3; i++)
        EXPECT_EQ(object->customMesh().vertices[i].u, wanted[i]);
}
