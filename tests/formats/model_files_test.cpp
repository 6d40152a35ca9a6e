// Scenes through the files of other programs: the same solids come out, whoever reads them.
#include "../../tools/own_settings.h"
#include "core/mesh_table.h"
#include "extruded_scene.h"
#include "formats/model_formats.h"
#include "platform/own.h"
#include "scene/primitive_object.h"
#include "text_files.h"

#include <cstdlib>
#include <gtest/gtest.h>

namespace
{

struct Format {
    const char* extension;
    int (*write)(const char*, const Members&, const ModelOptions&);
    int (*read)(const char*, DAGNode&, Members&);
};
const Format formats[] = {{"3ds", write_3ds, read_3ds}, {"obj", write_obj, read_obj}};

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

// An extruded frame, a cube and a torus, moved and turned; the cube is mirrored.
struct SampleScene : ExtrudedScene {
    SampleScene()
    {
        style->setPerimProfile("bevel");
        object->transform().setTranslation({50, 20, -30});
        object->transform().setRotation({20, 30, 40});
        ObjectP* cube = ObjectP::makeCube(this, "my cube", 30, 20, 50);
        cube->transform().setScale({-1, 2, 1});
        cube->transform().setTranslation({-80, 0, 10});
        auto* torus = new ObjectP(this, "torus");
        torus->setPrimitiveType(PrimitiveTorus);
        torus->setPrimVal1(40);
        torus->setPrimVal2(10);
        torus->transform().setRotation({70, 0, 10});
        for (Object* member : {static_cast<Object*>(object), static_cast<Object*>(cube), static_cast<Object*>(torus)})
            objects.append(member);
    }
    Members objects;
};

class ModelFiles : public testing::Test, public OwnSettings
{
protected:
    std::string path(const std::string& name) const { return plat::fromLinux((folder / name).c_str()); }
    SampleScene scene;
};

}

TEST_F(ModelFiles, ThereAndBack)
{
    const Solid wanted = solidOf(scene.objects);
    ASSERT_GT(wanted.volume, 0);
    for (const Format& format : formats) {
        SCOPED_TRACE(format.extension);
        const std::string file = path(std::string("model.") + format.extension);
        ASSERT_EQ(format.write(file.c_str(), scene.objects, {}), 0);
        SceneX other;
        Members created;
        ASSERT_EQ(format.read(file.c_str(), *other.root(), created), 0);
        expectSame(solidOf(created), wanted);
    }
}

TEST_F(ModelFiles, OtherProgramsFindTheSameSolids)
{
    if (std::system("assimp version >/dev/null 2>&1"))
        GTEST_SKIP() << "assimp isn't installed";
    const Solid wanted = solidOf(scene.objects);
    for (const Format& format : formats) {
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
