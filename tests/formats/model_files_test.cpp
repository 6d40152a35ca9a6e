// Scenes through the files of other programs: the same solids come out, whoever reads them.
#include "../../tools/own_settings.h"
#include "core/temporarily.h"
#include "extruded_scene.h"
#include "formats/model_formats.h"
#include "full_disk.h"
#include "modeling/profile_sequence.h"
#include "play.h"
#include "scene/primitive_object.h"
#include "text_files.h"

#include <algorithm>
#include <cstdlib>
#include <random>
#include <span>

namespace
{

struct Format {
    const char* extension;
    int (*write)(const char*, const Members&, const ModelOptions&);
    int (*read)(const char*, DAGNode&, Members&);
};
const Format formats[] = {{"3ds", write_3ds, read_3ds}, {"lwo", write_lwo, read_lwo}, {"dxf", write_dxf, read_dxf},
                          {"obj", write_obj, read_obj}, {"c4d", write_c4d, read_c4d}, {"fac", write_fact, read_fact}};
const int knownToOthers = 4; // of them, the first ones

// What tells whether a solid is whole, in its place and right side out
struct Solid {
    Box3 box;
    double area = 0, volume = 0;

    void add(const GeometryInterface& mesh, const Matrix4& matrix)
    {
        const double side = matrix.volume() < 0 ? -1 : 1;
        PolygonRecord face;
        for (int i = 0; i < mesh.polygonCount(); i++) {
            readPolygon(mesh, i, face);
            Array<Vec3> corners;
            Vec3 value;
            for (int vertex : face.positions)
                box.extend(corners[corners.append(mesh.getVertex(value, vertex) * matrix)]);
            for (int j = 2; j < corners.count(); j++) {
                const Vec3 normal = cross(corners[j - 1] - corners[0], corners[j] - corners[0]);
                area += length(normal) / 2;
                volume += side * dot(corners[0], normal) / 6;
            }
        }
    }
};

Solid solidOf(const Members& objects)
{
    Solid solid;
    for (SceneMember* member : objects) {
        auto& object = static_cast<Object&>(*member);
        const PackedObjDB& mesh = *object.geometry(FinalQuality);
        solid.add(mesh, object.worldMatrix());
    }
    return solid;
}

void expectSame(const Solid& found, const Solid& wanted)
{
    const Box3 &a = found.box, &b = wanted.box;
    EXPECT_NEAR(a.xmin, b.xmin, 0.001);
    EXPECT_NEAR(a.xmax, b.xmax, 0.001);
    EXPECT_NEAR(a.ymin, b.ymin, 0.001);
    EXPECT_NEAR(a.ymax, b.ymax, 0.001);
    EXPECT_NEAR(a.zmin, b.zmin, 0.001);
    EXPECT_NEAR(a.zmax, b.zmax, 0.001);
    EXPECT_NEAR(found.area, wanted.area, wanted.area / 10000);
    EXPECT_NEAR(found.volume, wanted.volume, wanted.volume / 10000);
}

const ColorF red = {1, 0, 0, 1};

// An extruded frame with red sides, a cube and a torus, moved and turned; the cube is mirrored.
struct SampleScene : ExtrudedScene {
    SampleScene()
    {
        (new MaterialX(this, "Sides"))->setDiffuse(red);
        Array<MaterialInterval> sides;
        sides.append({0, 1, 1});
        style->setMaterial(1, "Sides", true);
        style->setPerimIntervals(-1, sides);
        style->setPerimProfile("bevel");
        object->transform().setTranslation({50, 20, -30});
        object->transform().setRotation({20, 30, 40});
        ObjectP* cube = ObjectP::makeCube(this, "my cube", 30, 20, 50);
        cube->transform().setScale({-1, 2, 1});
        cube->transform().setTranslation({-80, 0, 10});
        auto* torus = new ObjectP(this, "torus");
        torus->setPrimitiveType(PrimitiveTorus);
        torus->setPrimVal1(40);
        torus->setPrimVal3(10);
        torus->transform().setRotation({70, 0, 10});
        objects.append(object);
        for (ObjectP* solid : {cube, torus}) {
            solid->setSmoothnessRender(12);
            objects.append(solid);
        }
    }
    Members objects;
};

class ModelFiles : public testing::Test, public OwnSettings, public TextFiles
{
protected:
    std::string path(const std::string& name) const { return plat::fromLinux((folder / name).c_str()); }
    SampleScene scene;
};

}

TEST_F(ModelFiles, ComeBackAsTheyWere)
{
    static_cast<Object&>(*scene.objects[1]).setMaterialByName(1, "Sides", true);
    const Solid wanted = solidOf(scene.objects);
    ASSERT_GT(wanted.volume, 0);
    for (const Format& format : formats) {
        SCOPED_TRACE(format.extension);
        ASSERT_EQ(format.write(path("model").c_str(), scene.objects, {}), 0);
        SceneX other;
        Members created;
        ASSERT_EQ(format.read(path("model").c_str(), *other.root(), created), 0);
        expectSame(solidOf(created), wanted);
        const auto redOnes = std::count_if(created.begin(), created.end(), [](SceneMember* member) {
            const MaterialX* material = static_cast<Object*>(member)->material(0, true);
            return material && material->getDiffuse() == red;
        });
        // The frame's sides and a face of the cube
        EXPECT_EQ(redOnes, format.write == write_obj ? 0 : 2); // it has no colours
    }
}

TEST_F(ModelFiles, LwoKeepsTheMaterialsOfPrimitives)
{
    Object& cube = static_cast<Object&>(*scene.objects[1]);
    cube.setMaterialByName(0, "Sides", true);
    ASSERT_EQ(write_lwo(path("model").c_str(), scene.objects, {.hardShadingAngle = 35}), 0);
    SceneX other;
    Members created;
    ASSERT_EQ(read_lwo(path("model").c_str(), *other.root(), created), 0);
    for (SceneMember* member : created)
        EXPECT_NEAR(static_cast<Object*>(member)->hardShadingAngle, 35, 0.001) << member->name();
    const auto redOnes = std::count_if(created.begin(), created.end(), [](SceneMember* member) {
        return static_cast<Object*>(member)->material(0, true)->getDiffuse() == red;
    });
    EXPECT_EQ(redOnes, 2) << "the frame's sides and a face of the cube";
}

TEST_F(ModelFiles, OtherProgramsFindTheSameSolids)
{
    if (std::system("assimp version >/dev/null 2>&1"))
        GTEST_SKIP() << "assimp isn't installed";
    const Solid wanted = solidOf(scene.objects);
    for (const Format& format : std::span(formats, knownToOthers)) {
        SCOPED_TRACE(format.extension);
        const std::string name = std::string("model.") + format.extension;
        ASSERT_EQ(format.write(path(name).c_str(), scene.objects, {}), 0);
        const std::string command =
            "cd '" + folder.string() + "' && assimp export " + name + " seen.obj -fobjnomtl >/dev/null";
        ASSERT_EQ(std::system(command.c_str()), 0);
        ObjDB mesh;
        ASSERT_EQ(read_obj_materials(mesh, path("seen.obj").c_str()), 0);
        Solid seen;
        seen.add(mesh, Matrix4());
        expectSame(seen, wanted);
    }
}

// Each frame is a mesh of its own, and each material a part.
TEST_F(ModelFiles, NamesOfSequences)
{
    makeProfile(&scene, "small frame", outlineOf({square(20), square(10)}));
    auto* sequence = new ProfileM(&scene, "sequence");
    sequence->appendSubProfileByName("frame");
    sequence->appendSubProfileByName("small frame");
    scene.object->rename("My headline");
    scene.object->setProfile("sequence");
    scene.objects.setCount(1);
    const Temporarily<int> frames(sequenceFrameCount, 2), frame(sequenceFrame, 1);
    const char* const names[] = {
        "My headl.1, My headl.1.1, My headl.2, My headl.2.1",
        "My headline-Frm1-Section 1, My headline-Frm1-Section 2, My headline-Frm2-Section 1, My headline-Frm2-Section "
        "2",
        "My_headline-Frm1-Sec_1, My_headline-Frm1-Sec_2, My_headline-Frm2-Sec_1, My_headline-Frm2-Sec_2",
        "My_headline-Frm1-Section_1, My_headline-Frm1-Section_2, My_headline-Frm2-Section_1, "
        "My_headline-Frm2-Section_2"};
    for (int i = 0; i < 4; i++) {
        ASSERT_EQ(formats[i].write(path("model").c_str(), scene.objects, {}), 0);
        SceneX other;
        Members created;
        ASSERT_EQ(formats[i].read(path("model").c_str(), *other.root(), created), 0);
        std::string found;
        for (SceneMember* member : created)
            found += (found.empty() ? "" : ", ") + std::string(static_cast<ObjectP*>(member)->origName());
        EXPECT_EQ(found, names[i]);
        EXPECT_EQ(sequenceFrame, 1);
    }
}

// The objects take the scene's material of the name in the file, unless its colour is another one. A reload finds each
// by its own name there.
TEST_F(ModelFiles, ComeInTwice)
{
    ASSERT_EQ(write_3ds(path("model").c_str(), scene.objects, {}), 0);
    SceneX other;
    Members created;
    for (int i = 0; i < 2; i++)
        ASSERT_EQ(read_3ds(path("model").c_str(), *other.root(), created), 0);
    ASSERT_EQ(created.count(), 8);
    for (int i = 0; i < 4; i++) {
        auto &first = static_cast<ObjectP&>(*created[i]), &second = static_cast<ObjectP&>(*created[i + 4]);
        EXPECT_STREQ(first.origName(), second.origName());
        EXPECT_STRNE(first.name(), second.name());
        EXPECT_EQ(first.material(0, true), second.material(0, true));
        EXPECT_EQ(first.fileType, Format3DS);
        EXPECT_FALSE(first.relatedKey() == second.relatedKey());
    }
    EXPECT_STREQ(static_cast<ObjectP*>(created[1])->origName(), "object.1");
    EXPECT_TRUE(other.findMaterial("Sides.1"));

    scene.findMaterial("Sides")->setDiffuse({0, 1, 0, 1});
    ASSERT_EQ(write_3ds(path("model").c_str(), scene.objects, {}), 0);
    ASSERT_EQ(read_3ds(path("model").c_str(), *other.root(), created), 0);
    EXPECT_EQ(static_cast<Object*>(created[1])->material(0, true)->getDiffuse(), red);
    EXPECT_EQ(static_cast<Object*>(created[9])->material(0, true)->getDiffuse(), (ColorF{0, 1, 0, 1}));
}

// Cut off or changed anywhere, a file gives what can be read of it, and the scene can still be saved.
TEST_F(ModelFiles, DamagedOnesDoNoHarm)
{
    for (SceneMember* member : scene.objects)
        static_cast<Object*>(member)->setSmoothnessRender(2);
    std::mt19937 random(1);
    for (const Format& format : formats) {
        SCOPED_TRACE(format.extension);
        ASSERT_EQ(format.write(path("model").c_str(), scene.objects, {}), 0);
        const std::string sound = read(folder / "model");
        for (int i = 0; i < 100; i++) {
            std::string bytes = sound;
            if (i < 50)
                bytes.resize(bytes.size() * size_t(i) / 50);
            for (int change = 0; change < 10 && i >= 50; change++)
                bytes[random() % bytes.size()] = char(random());
            write(folder / "damaged", bytes);
            SceneX other;
            Members created;
            format.read(path("damaged").c_str(), *other.root(), created);
            for (SceneMember* member : created)
                EXPECT_GT(static_cast<Object*>(member)->geometry(FinalQuality)->polygonCount(), 0);
            EXPECT_EQ(readScene(*std::make_unique<SceneX>(), sceneText(other)), "");
        }
    }
}

TEST_F(ModelFiles, FailuresLeaveTheOldFile)
{
    Members withLines = scene.objects;
    auto* lines = new ObjectP(&scene, "lines");
    lines->customMesh().polygons.append({MeshLine, 0, 0, 0, 0, -1});
    withLines.append(lines);
    for (const Format& format : formats) {
        SCOPED_TRACE(format.extension);
        write(folder / "old", "what was there");
        {
            const FullDisk disk(1000);
            EXPECT_EQ(format.write(path("old").c_str(), scene.objects, {}), -1);
        }
        EXPECT_EQ(read(folder / "old"), "what was there");

        const bool needsFaces = format.write == write_dxf || format.write == write_c4d;
        EXPECT_EQ(format.write(path("old").c_str(), withLines, {}), needsFaces ? -1 : 0);
        EXPECT_EQ(read(folder / "old") == "what was there", needsFaces);
    }
}

TEST_F(ModelFiles, TooLargeFor3ds)
{
    auto* grid = new ObjectP(&scene, "grid");
    PackedObjDB& mesh = grid->customMesh();
    const int size = 200;
    for (int i = 0; i <= size * (size + 2); i++)
        mesh.addPackedVertex(float(i % (size + 1)), float(i / (size + 1)), 0, 0, 0, 0, 0, 1);
    for (int i = 0; i < size * size; i++) {
        const int corner = i / size * (size + 1) + i % size;
        const int corners[] = {corner, corner + 1, corner + size + 2, corner + size + 1};
        mesh.addPackedPolygon(4, corners, 0, 0, -1);
    }
    grid->meshChanged();
    scene.objects.append(grid);
    write(folder / "old", "what was there");
    int result = -1;
    play([&] { result = write_3ds(path("old").c_str(), scene.objects, {}); },
         "expect \"*more data per object than the file format supports*\" text active\nanswer OK");
    EXPECT_EQ(result, 0);
    EXPECT_EQ(read(folder / "old"), "what was there");
}
