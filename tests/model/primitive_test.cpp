// Primitive solids: their meshes, and the objects that hold them.
#include "core/place_finder.h"
#include "member_text.h"
#include "scene/material.h"
#include "scene/primitive_object.h"
#include "scene/scene.h"
#include "scene/undo_history.h"

#include <gtest/gtest.h>

#include <array>
#include <map>

static PrimitiveSettings solid(int kind, double a, double b, double c, int segments = 10)
{
    PrimitiveSettings settings;
    settings.kind = kind;
    settings.primVal1 = a;
    settings.primVal2 = b;
    settings.primVal3 = c;
    settings.segments = segments;
    return settings;
}

static PackedObjDB built(const PrimitiveSettings& settings)
{
    PackedObjDB mesh;
    buildPrimitive(settings, mesh);
    return mesh;
}

static Vec3 position(const PackedVertex& v)
{
    return {v.x, v.y, v.z};
}

static double volume(const PackedObjDB& mesh)
{
    double sum = 0;
    for (const PackedPolygon& polygon : mesh.polygons)
        for (int k = 2; k < polygon.count; k++) {
            const int* corners = mesh.indices.at(polygon.firstIndex);
            const auto at = [&](int i) { return position(mesh.vertices[corners[i]]); };
            sum += dot(at(0), cross(at(k - 1), at(k))) / 6;
        }
    return sum;
}

// How many edges have no neighbour that runs the other way.
static int openEdges(const PackedObjDB& mesh)
{
    PlaceFinder places(mesh.vertices);
    std::map<std::pair<int, int>, int> balance;
    for (const PackedPolygon& polygon : mesh.polygons)
        for (int i = 0; i < polygon.count; i++) {
            const int a = places.placeOf(mesh.indices[polygon.firstIndex + i]);
            const int b = places.placeOf(mesh.indices[polygon.firstIndex + (i + 1) % polygon.count]);
            balance[{std::min(a, b), std::max(a, b)}] += a < b ? 1 : b < a ? -1 : 0;
        }
    return int(std::count_if(balance.begin(), balance.end(), [](const auto& edge) { return edge.second != 0; }));
}

// Those of flat solids are the normals of their faces.
static void expectNormalsOutward(const PackedObjDB& mesh, bool isFlat)
{
    for (int i = 0; i < mesh.polygonCount(); i++) {
        const Vec3 face = mesh.polygonPlane(i).normal();
        for (int k = 0; k < mesh.polygons[i].count; k++) {
            const PackedVertex& v = mesh.vertices[mesh.indices[mesh.polygons[i].firstIndex + k]];
            const Vec3 normal(v.nx, v.ny, v.nz);
            ASSERT_NEAR(length(normal), 1, 1e-5);
            ASSERT_TRUE(face == Vec3() || dot(face, normal) > (isFlat ? 0.9999 : 0.3)) << "polygon " << i;
        }
    }
}

TEST(PrimitiveMesh, SolidsAreClosedAndHaveTheirVolume)
{
    const struct {
        PrimitiveSettings settings;
        double volume;
    } cases[] = {
        {solid(PrimitiveSphere, 50, 50, 50), 508819},      {solid(PrimitiveCube, 100, 50, 20), 100000},
        {solid(PrimitiveCylinder, 50, 100, 50), 776457},   {solid(PrimitiveCone, 50, 100, 50), 258819},
        {solid(PrimitiveTorus, 100, 100, 30), 1753485},    {solid(PrimitivePyramid3, 100, 100, 100), 108253},
        {solid(PrimitivePyramid4, 100, 100, 100), 333333},
    };
    for (const auto& [settings, expected] : cases) {
        SCOPED_TRACE(settings.kind);
        PackedObjDB mesh = built(settings);
        EXPECT_NEAR(volume(mesh), expected, 1);
        EXPECT_EQ(openEdges(mesh), 0);
        expectNormalsOutward(mesh, settings.kind == PrimitiveCube || settings.kind >= PrimitivePyramid3);

        PrimitiveSettings smoothed = settings;
        smoothed.hardShadingAngle = 40;
        smoothed.segments = 1;
        mesh = built(smoothed);
        EXPECT_EQ(openEdges(mesh), 0);
        EXPECT_GT(volume(mesh), expected * 0.3);
    }
}

TEST(PrimitiveMesh, Counts)
{
    const auto with = [](PrimitiveSettings settings, auto change) {
        change(settings);
        return settings;
    };
    const PrimitiveSettings plane = solid(PrimitivePlane, 10, 10, 0, 2);
    const auto meshType = [&](int type) { return with(plane, [=](PrimitiveSettings& s) { s.meshType = type; }); };
    const struct {
        PrimitiveSettings settings;
        int vertices, polygons;
    } cases[] = {
        {solid(PrimitiveSphere, 1, 1, 1, 1), 15, 8},
        {solid(PrimitiveSphere, 1, 1, 1, 10), 325, 288},
        {solid(PrimitiveSphere, 1, 1, 1, 11), 325, 288},
        {solid(PrimitiveTorus, 1, 1, 1, 10), 65 * 25, 64 * 24},
        {solid(PrimitiveCylinder, 1, 1, 1, 2), 6 * 9 + 20, 5 * 8 + 16},
        {solid(PrimitiveDisk, 1, 1, 1), 0, 0},
        {with(plane, [](PrimitiveSettings& s) { s.gridColumns = 63, s.gridRows = 47; }), 64 * 48, 63 * 47},
        {meshType(0), 9, 4},
        {meshType(1), 9, 8},
        {meshType(2), 9, 8},
        {meshType(3), 9, 0},
        {meshType(4), 9, 4},
        {meshType(5), 9, 8},
        {meshType(6), 9, 0},
    };
    for (const auto& [settings, vertices, polygons] : cases) {
        const PackedObjDB mesh = built(settings);
        EXPECT_EQ(mesh.vertexCount(), vertices) << settings.kind << ' ' << settings.meshType;
        EXPECT_EQ(mesh.polygonCount(), polygons) << settings.kind << ' ' << settings.meshType;
    }

    // The faces of a cube have their switches and their material slots; the texture can be turned over.
    PrimitiveSettings cube = solid(PrimitiveCube, 2, 2, 2, 1);
    std::fill_n(cube.faceOn, 6, 0);
    cube.faceOn[0] = cube.faceOn[5] = cube.flipV = 1;
    const PackedObjDB mesh = built(cube);
    ASSERT_EQ(mesh.polygonCount(), 2);
    EXPECT_EQ(mesh.polygonPlane(0).normal(), Vec3(0, 0, 1));
    EXPECT_EQ(mesh.polygons[0].group, 0);
    EXPECT_EQ(mesh.polygonPlane(1).normal(), Vec3(1, 0, 0));
    EXPECT_EQ(mesh.polygons[1].group, 5);
    EXPECT_EQ(mesh.vertices[0].v, 1);
}

TEST(PrimitiveObject, KeepsItsValuesSound)
{
    SceneX scene;
    ObjectP object(&scene, "object");
    EXPECT_EQ(object.geometry(FinalQuality)->vertexCount(), 0); // a model without a mesh
    const struct {
        int kind;
        Vec3 values;
        int parts;
    } cases[] = {
        {PrimitiveSphere, {10, 10, 10}, 0},   {PrimitivePlane, {10, 20, 30}, 0},    {PrimitiveCube, {10, 20, 30}, 6},
        {PrimitiveCylinder, {10, 20, 10}, 3}, {PrimitiveCone, {10, 20, 10}, 2},     {PrimitiveTorus, {10, 20, 30}, 0},
        {PrimitivePyramid3, {10, 20, 10}, 4}, {PrimitivePyramid4, {10, 20, 10}, 5}, {99, {10, 20, 30}, 0},
    };
    for (const auto& [kind, values, parts] : cases) {
        SCOPED_TRACE(kind);
        object.setPrimitiveType(kind);
        object.setPrimVal1(10);
        object.setPrimVal2(20);
        object.setPrimVal3(30);
        EXPECT_EQ(Vec3(object.primVal1(), object.primVal2(), object.primVal3()), values);
        for (int i = 0; i < 6; i++) {
            object.setFaceOn(i, false);
            EXPECT_EQ(object.isClosed(), i >= parts);
            object.setFaceOn(i, true);
        }
    }

    object.setPrimitiveType(PrimitivePlane);
    object.setSmoothnessPreview(0.4);
    object.setSmoothnessRender(1e9);
    EXPECT_EQ(object.segmentCount(PreviewQuality), 1);
    EXPECT_EQ(object.segmentCount(FinalQuality), 500);
    object.setSmoothnessRender(7.9);
    EXPECT_EQ(object.geometry(FinalQuality)->polygonCount(), 49);
    EXPECT_EQ(object.displayGeometry(FlatQuality), nullptr);
    object.setMeshType(1); // a cloth: one mesh for all qualities
    EXPECT_EQ(object.geometry(FinalQuality), object.geometry(PreviewQuality));
    EXPECT_EQ(object.geometry(FinalQuality)->polygonCount(), 2);
}

// Two triangles that meet at a right angle, without normals or texture.
static void fillModel(ObjectP& model, float size = 1)
{
    PackedObjDB& mesh = model.customMesh();
    mesh = PackedObjDB();
    for (const Vec3f& p : {Vec3f{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}})
        mesh.addPackedVertex(p.x * size, p.y * size, p.z * size, 0, 0, 0, 0, 0);
    for (const auto& corners : {std::array{0, 1, 2}, {0, 3, 1}})
        mesh.addPackedPolygon(3, corners.data(), 0, 0, -1);
    model.meshChanged();
}

TEST(PrimitiveObject, FollowsItsModel)
{
    SceneX scene;
    ObjectP model(&scene, "model"), reloaded(&scene, "reloaded");
    fillModel(model);
    fillModel(reloaded, 5);
    EXPECT_EQ(model.worldBounds().xmax, 1);
    ASSERT_NE(model.elementInterp(FinalQuality), nullptr);

    model.replaceGeometry(reloaded);
    EXPECT_EQ(model.worldBounds().xmax, 5);
    EXPECT_EQ(model.elementInterp(FinalQuality)->points->count(), 6); // the crease has vertices for each face
    EXPECT_EQ(reloaded.customMesh().vertexCount(), 4);

    // With -1 a mesh keeps the normals of its file.
    const auto normal = [&] { return model.customMesh().vertices[0].nz; };
    model.customMesh().vertices[0].nz = 0.5f;
    model.setHardShadingAngle(-1, true);
    EXPECT_EQ(normal(), 0.5f);
    reloaded.customMesh() = model.customMesh();
    model.setHardShadingAngle(100, true);
    EXPECT_NE(normal(), 0.5f);
    model.setHardShadingAngle(-1, true); // they are gone: it is smoothed like one without
    EXPECT_EQ(normal(), 1);
    model.setHardShadingAngle(100, true);
    model.replaceGeometry(reloaded);
    EXPECT_EQ(normal(), 0.5f);

    model.applySphericalTexCoords();
    const PackedVertex& right = model.customMesh().vertices[1];
    EXPECT_NEAR(right.u, 0.75, 1e-6);
    EXPECT_NEAR(right.v, 0.5, 1e-6);
    model.customMesh().vertices[1].u = 9;
    model.applySphericalTexCoords(); // only once
    EXPECT_EQ(right.u, 9);
}

TEST(PrimitiveObject, GoesBackToASnapshot)
{
    SceneX scene;
    for (const char* name : {"old", "new"})
        new MaterialX(&scene, name);
    auto *solid = new ObjectP(&scene, "solid"), *model = new ObjectP(&scene, "model"),
         *reloaded = new ObjectP(&scene, "reloaded");
    solid->setPrimitiveType(PrimitiveSphere);
    solid->setMaterialByName(0, "old", true);
    fillModel(*model);
    fillModel(*reloaded, 5);

    auto* snapshot = new SceneX; // as undo steps hold it: copies in mode 5
    for (ObjectP* object : {solid, model})
        new ObjectP(snapshot, *object, CopyShared);
    UndoHistory& history = scene.undoHistory();
    history.setLevel(history.claimLevel(), 3, 1, snapshot);
    history.current++;

    EXPECT_GT(solid->geometry(FinalQuality)->polygonCount(), 0); // for the first time
    solid->setMaterialByName(0, "new", true);
    model->replaceGeometry(*reloaded);
    EXPECT_EQ(model->worldBounds().xmax, 5);
    scene.deleteUnusedMembers();

    solid->assignFrom(*snapshot->findObject<ObjectP>("solid"));
    model->assignFrom(*snapshot->findObject<ObjectP>("model"));
    EXPECT_GT(solid->geometry(FinalQuality)->polygonCount(), 0);
    EXPECT_EQ(solid->material(0, true), scene.findMaterial("old"));
    EXPECT_EQ(model->worldBounds().xmax, 1);
}

TEST(PrimitiveObject, CopiesTakeMaterialsByTheirMode)
{
    const struct {
        int mode;
        bool sameScene, known;
        const char* name;
        double transparency;
        int materials;
    } cases[] = {
        // the scene has a "gold" with transparency 0.25, the source one with 0.5
        {0, false, true, "gold", 0.5, 1},  {0, false, false, "gold", 0.5, 1}, {1, false, true, "gold", 0.25, 1},
        {1, false, false, "gold", 0.5, 1}, {3, false, true, "gold", 0.25, 1}, {2, false, true, "gold.1", 0.5, 2},
        {0, true, true, "gold", 0.5, 1},   {2, true, true, "gold.1", 0.5, 2}, {5, false, true, "gold", 0.5, 1},
    };
    for (const auto& [mode, sameScene, known, name, transparency, materials] : cases) {
        SCOPED_TRACE(mode * 100 + sameScene * 10 + known);
        SceneX scene, away;
        SceneX& from = sameScene ? scene : away;
        (new MaterialX(&from, "gold"))->setTransparency(0.5);
        if (!sameScene && known)
            (new MaterialX(&scene, "gold"))->setTransparency(0.25);
        ObjectP source(&from, "source");
        source.setMaterialByName(2, "gold", true);
        ObjectP copy(&scene, source, CopyMode(mode));
        ASSERT_NE(copy.material(2, true), nullptr);
        EXPECT_STREQ(copy.material(2, true)->name(), name);
        EXPECT_EQ(copy.material(2, true)->getTransparency(), transparency);
        EXPECT_EQ(copy.material(2, true)->scene(), mode == 5 ? &from : &scene);
        EXPECT_EQ(scene.materialCount(), materials);
        EXPECT_STREQ(copy.materialRef(0, true)->name(), "defaultMtl");
    }
}

TEST(PrimitiveObject, ComesBackFromText)
{
    SceneX scene, other;
    ObjectP solid(&scene, "solid"), model(&scene, "model");
    solid.setPrimitiveType(PrimitiveTorus);
    solid.setPrimVal1(10);
    solid.setPrimVal2(20);
    solid.setPrimVal3(5);
    solid.setFaceOn(2, false);
    solid.setSmoothnessPreview(7.5);
    solid.setSmoothnessRender(33);
    solid.setHardShadingAngle(30, false);
    solid.setMaterialByName(3, "gold", true);
    solid.setFileType(FormatFBX);
    scene.select(&solid);
    model.setModelPath((std::string(250, 'x') + "\"a\".3ds").c_str());
    model.setFileType(Format3DS);
    model.setOrigName("a \"model\"");
    PackedObjDB& mesh = model.customMesh();
    for (int i = 0; i < 20000; i++)
        mesh.addPackedVertex(float(i), 0, 1, 0, i == 7, 0, 0, i == 8);
    Array<int> corners;
    for (int i = 19999; i >= 5; i--)
        corners.append(i);
    mesh.addPackedPolygon(3, corners.begin(), -1, -1, -1);
    mesh.addPackedPolygon(corners.count(), corners.begin(), 2, 2, -1); // longer than a line of the stream

    for (ObjectP* object : {&solid, &model}) {
        const std::string text = textOf(*object);
        ObjectP copy(&other, "copy");
        EXPECT_EQ(readInto(copy, text + "end ObjectP"), "");
        EXPECT_EQ(textOf(copy), text);
        EXPECT_EQ(copy.customMesh().vertexCount(), object == &model ? 19995 : 0);
        EXPECT_EQ(copy.customMesh().flags, object == &model ? 3 : 0);
    }
}

TEST(GeometryText, ReadsBothVocabularies)
{
    const std::string lists = "v 0 0 0\n v 1 0 0\n v 0 1 0\n vn 0 0 1\n vt 0.5 0.5 0\n";
    const struct {
        std::string text;
        int polygons, vertices, flags;
        bool fails;
    } cases[] = {
        {lists + "f3 4 0// 1// 2//", 1, 3, 0, false},
        {lists + "f3 4 0//0 1//0 2//0", 1, 3, 2, false},
        {lists + "f3 4 0/0/ 1/0/ 2/0/", 1, 3, 1, false},
        {lists + "fn 3 4 0/0/0 1/0/0 2/0/0", 1, 3, 3, false},
        {lists + "f3 4 0/0/7 1/0/7 2/0/7", 1, 3, 3, false}, // no such normal
        {lists + "p 4 0//\n l2 4 0// 1//", 2, 2, 0, false},
        {lists + "l2 4 0// 1/0", 0, 0, 0, true},
        {lists + "l2 4 0// 1", 0, 0, 0, true},
        {lists + "f3 4 0// 1// 3//", 0, 0, 0, true},
        {lists + "f3 4 0// 1// -1//", 0, 0, 0, true},
        {lists + "fn -1 4 0//", 0, 0, 0, true},
        {lists + "pn 2000000000 4 0//", 0, 0, 0, true},
        {"pv 0 0 0 0 0 0 0 0\n pf3 1 0 0 0", 1, 1, 0, false},
        {"pv 0 0 0 0 1 0 0 1\n pfn 1 1 0", 1, 1, 3, false},
        {"pv 0 0 0 0 0 0 0 1e300", 0, 0, 0, true},
        {"pv 0 0 0 0 0 0 0 0\n pf3 1 0 0 1", 0, 1, 0, true},
        {"pv 0 0 0 0 0 0 0 0\n pf3 1 0 0 -1", 0, 1, 0, true},
        {"pfn 0 1", 0, 0, 0, true},
    };
    for (const auto& [text, polygons, vertices, flags, fails] : cases) {
        SceneX scene;
        ObjectP model(&scene, "model");
        const std::string message = readInto(model, "begin GeometryCmd\n" + text + "\nend GeometryCmd\nend ObjectP");
        EXPECT_EQ(!message.empty(), fails) << text << '\n' << message;
        const PackedObjDB& mesh = model.customMesh();
        EXPECT_EQ(mesh.polygonCount(), polygons) << text;
        EXPECT_EQ(mesh.vertexCount(), vertices) << text;
        EXPECT_EQ(mesh.flags, flags) << text;
        model.worldBounds();
        model.elementInterp(FinalQuality);
    }
}
