// Cloth flags: how the cloth behaves, and the flag as an object of a scene.
#include "anim/anim_globals.h"
#include "anim/anim_pose.h"
#include "anim/anim_track.h"
#include "anim/flag_cluster.h"
#include "anim/flag_unit_manager.h"
#include "anim/show_frame.h"
#include "member_text.h"
#include "platform/own.h"
#include "render/render_context.h"
#include "render/render_host.h"
#include "render/render_items.h"
#include "scene/material.h"
#include "scene/primitive_object.h"
#include "scene/scene.h"

#include <cmath>
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>

namespace
{

struct Weather : RenderHost {
    Weather() { setRenderHost(this); }
    ~Weather() override { setRenderHost(nullptr); }
    double windSpeedAt(int) override { return speed; }
    double windDirAngle() override { return angle; }
    bool simulationOn() override { return on; }

    double speed = 11, angle = -85;
    bool on = true;
};

struct FlagScene : SceneX {
    ObjectP& part(const char* suffix) { return *findObject<ObjectP>((std::string(flag.name()) + suffix).c_str()); }
    const Array<PackedVertex>& clothAt(double frame)
    {
        showFrame(this, frame);
        return cloth();
    }
    const Array<PackedVertex>& cloth()
    {
        flag.geometry(FinalQuality);
        return part("|Flag").geometry(FinalQuality)->vertices;
    }
    void turn(double degrees) { flag.transform().setRotation({0, degrees, 0}); }

    FlagCluster& flag = *new FlagCluster(this, "Flag.1");
    FlagUnit& unit = flag.flagUnit();
};

double difference(const Array<PackedVertex>& a, const Array<PackedVertex>& b)
{
    double most = a.count() == b.count() ? 0 : 1e9;
    for (int i = 0; i < std::min(a.count(), b.count()); i++)
        most = std::max({most, std::abs(double(a[i].x) - b[i].x), std::abs(double(a[i].y) - b[i].y),
                         std::abs(double(a[i].z) - b[i].z)});
    return most;
}

}

TEST(Cloth, HangsWithoutWindAndFliesInIt)
{
    const struct {
        double speed, angle;
        int lockEdge;
        double x, y; // the mean of its free edge, from the middle of the flat cloth
    } cases[] = {{0, -85, FlagUnit::LockLeft, -34, -46},
                 {11, -85, FlagUnit::LockLeft, 23, -12},
                 {11, 85, FlagUnit::LockRight, -24, -12}};
    for (const auto& c : cases) {
        Weather weather;
        weather.speed = c.speed, weather.angle = c.angle;
        FlagScene scene;
        scene.unit.lockEdge = c.lockEdge;
        Vec3 mean;
        for (int frame = 0; frame < 300; frame++) {
            const Array<PackedVertex>& cloth = scene.clothAt(frame);
            for (int row = 0; row < 21; row++) {
                const PackedVertex& v = cloth[row * 21 + (c.lockEdge == FlagUnit::LockLeft ? 20 : 0)];
                mean += Vec3(v.x, v.y, v.z) * (1 / 6300.0);
            }
        }
        EXPECT_NEAR(mean.x, c.x, 5) << c.speed;
        EXPECT_NEAR(mean.y, c.y, 5) << c.speed;
    }
}

TEST(Cloth, LooksTheSameWhateverWasShownBefore)
{
    FlagScene scene, other;
    const Array<PackedVertex> at100 = other.clothAt(100), at99 = other.clothAt(99), at40 = other.clothAt(40);
    for (double before : {99.0, 200.0, 100.5, 0.0}) {
        scene.clothAt(before);
        EXPECT_TRUE(scene.clothAt(100).equals(at100)) << before;
    }
    EXPECT_TRUE(scene.clothAt(40).equals(at40));
    EXPECT_GT(difference(at99, at100), 0.1);
    const Array<PackedVertex>& between = scene.clothAt(99.5);
    EXPECT_NEAR(between[20].x, (at99[20].x + at100[20].x) / 2, 1e-4);

    // What acts on it changes: it is as if it had always been so.
    scene.turn(90);
    other.turn(90);
    other.flag.setChange(Object::SimulateAgain);
    const Array<PackedVertex> turned = other.clothAt(100);
    EXPECT_GT(difference(turned, at100), 10);
    EXPECT_TRUE(scene.clothAt(100).equals(turned));
    Weather weather;
    weather.on = false;
    scene.turn(0);
    EXPECT_TRUE(scene.clothAt(50).equals(turned));
    weather.on = true;
    EXPECT_LT(difference(scene.clothAt(100), at100), 1e-5);
}

TEST(Cloth, TrailsBehindAMovingFlag)
{
    Weather weather;
    weather.speed = 0;
    FlagScene scene;
    Array<SceneMember*> objects, none;
    objects.append(&scene.flag);
    AnimTrack& track = *new AnimTrack(&scene, "Object Track");
    track.setAssociatedObjects(objects);
    track.insertSegment(objects, none, PoseSegment, 0, 9);
    auto& away = static_cast<AnimPose&>(*track.segment(track.insertSegment(objects, none, PoseSegment, 40, 49)));
    track.insertSegment(objects, none, TransitionSegment, 10, 39);
    const Array<PackedVertex> still = scene.clothAt(30);
    away.settings.moveDistance = 600;
    away.settings.moveDirectionVector = {-1, 0, 0};
    track.markModified(1), away.modified = true;
    track.markModified(-1);
    const Array<PackedVertex> moving = scene.clothAt(30);
    EXPECT_GT(moving[20].x, still[20].x + 20);
    EXPECT_EQ(moving[0].x, -32); // held at the pole
    scene.unit.useLocalForces = true;
    scene.flag.setChange(0x820);
    EXPECT_LT(difference(scene.clothAt(30), still), 1e-3);
}

// Each square is cut along one of its diagonals; which one, the folds decide.
TEST(Cloth, IsCutAlongItsFolds)
{
    FlagScene scene;
    Weather weather;
    for (double frame : {0.0, 40.0}) {
        scene.clothAt(frame);
        const PackedObjDB& mesh = *scene.part("|Flag").geometry(FinalQuality);
        double area = 0; // of the texture
        int rising = 0;
        for (const PackedPolygon& polygon : mesh.polygons) {
            const auto corner = [&](int i) -> const PackedVertex& {
                return mesh.vertices[mesh.indices[polygon.firstIndex + i % 3]];
            };
            const double twice = (corner(1).u - corner(0).u) * (corner(2).v - corner(0).v) -
                                 (corner(2).u - corner(0).u) * (corner(1).v - corner(0).v);
            area += std::abs(twice) / 2;
            for (int i = 0; i < 3; i++)
                rising += (corner(i + 1).u - corner(i).u) * (corner(i + 1).v - corner(i).v) > 1e-6;
        }
        EXPECT_NEAR(area, 1, 1e-5);
        EXPECT_GT(rising, 20);
        EXPECT_LT(rising, mesh.polygonCount() - 20);
    }
}

TEST(Flag, StaysSoundWithAnyValues)
{
    const char* const texts[] = {"Mass 0",          "AccuracySteps 0",   "AccuracySteps 1000", "FlagpoleLength 0",
                                 "LockEdge 1",      "LockEdge 99",       "Nu 50\nNv 50",       "Nu 100000\nNv -3",
                                 "Width 0",         "Width 1e300",       "SelfCollision 2",    "SloMo -1",
                                 "AirFriction 1e9", "WindVariation 1e9", "MeshType 7",         "FlagpoleRadius -5",
                                 "Stretch 100",     "LockPoints 1",      "FlagNudge 1e300 0 0"};
    for (const char* text : texts) {
        FlagScene scene;
        scene.animGlobals()->setFrameStart(20);
        EXPECT_EQ(readInto(scene.flag, std::string("begin FlagUnit\nPreRollFrames 20\n") + text +
                                           "\nend FlagUnit\nend ObjectC-FlagCluster"),
                  "");
        const Array<PackedVertex>& cloth = scene.clothAt(30);
        EXPECT_GE(cloth.count(), 4);
        for (const PackedVertex& v : cloth)
            for (float value : {v.x, v.y, v.z, v.nx, v.ny, v.nz})
                ASSERT_LT(std::abs(value), 2e6f) << text;
        const Box3 bounds = scene.sceneBounds();
        EXPECT_LT(bounds.xmax - bounds.xmin, 1e7) << text;
    }
}

TEST(Flag, MakesItsPartsWhateverHasTheirNames)
{
    FlagScene scene;
    new MaterialX(&scene, "Flag.1|Pole1");
    new ObjectP(&scene, "Flag.1|Pole2");
    scene.flag.attach((new ObjectP(&scene, "Flag.1|Flag"))->name());
    scene.connectAllPorts();
    EXPECT_EQ(scene.flag.parts().count(), 9);
    EXPECT_EQ(scene.objectCount(), 11); // it took over the second pole, but not what it hangs under itself
    scene.deleteMember(&scene.flag);
    EXPECT_EQ(scene.objectCount(), 1);
}

// For each way to hold the cloth: which poles and caps there are, and where the cloth's middle is.
TEST(Flag, StandsAtItsPoles)
{
    const struct {
        int lockEdge;
        const char* parts; // the poles, then the caps
        Vec3 cloth;
    } cases[] = {{1, "00000000", {0, 0, 0}},   {2, "10001000", {33, 0, 0}}, {3, "10001000", {-33, 0, 0}},
                 {4, "10001000", {0, -25, 0}}, {5, "10001000", {0, 25, 0}}, {6, "11001010", {0, 0, 0}},
                 {7, "11001010", {0, 0, 0}},   {8, "11111010", {0, 0, 0}}};
    Weather weather;
    weather.on = false;
    FlagScene scene;
    scene.unit.flagNudge = {};
    for (const auto& c : cases) {
        scene.unit.lockEdge = c.lockEdge;
        scene.flag.setChange(0x1800);
        const Box3 bounds = scene.flag.geometryBounds(PreviewQuality);
        std::string parts;
        for (const char* suffix : {"|Pole1", "|Pole2", "|Pole3", "|Pole4", "|Cap1", "|Cap2", "|Cap3", "|Cap4"})
            parts += scene.part(suffix).geometry(PreviewQuality)->polygonCount() ? '1' : '0';
        EXPECT_EQ(parts, c.parts) << c.lockEdge;
        EXPECT_EQ(scene.part("|Flag").transform().translation(), c.cloth) << c.lockEdge;
        const bool upright = c.lockEdge != 1 && c.lockEdge != 4 && c.lockEdge != 5 && c.lockEdge != 7;
        EXPECT_NEAR(bounds.ymax,
                    upright           ? 52
                    : c.lockEdge == 5 ? 49
                    : c.lockEdge == 7 ? 27
                    : c.lockEdge == 4 ? 2
                                      : 24,
                    0.01);
    }
    scene.unit.showFlagpole = false;
    scene.unit.lockEdge = 2;
    scene.flag.setChange(0x1000);
    EXPECT_EQ(scene.flag.geometryBounds(PreviewQuality).xmin, 0);
}

TEST(Flag, ComesBackFromAScene)
{
    FlagScene scene;
    scene.writeAll = 1;
    new MaterialX(&scene, "gold");
    scene.flag.setMaterialByName(2, "gold", true);
    scene.flag.setSmoothnessRender(7);
    scene.unit.flagpolePicture = "a \"pole\".tga";
    scene.unit.bend = 20;
    scene.unit.setPivotOffset(0, 20, 0);
    scene.flag.setChange(0x1800);
    Array<SceneMember*> objects;
    objects.append(&scene.flag);
    AnimTrack& track = *new AnimTrack(&scene, "Object Track");
    track.setAssociatedObjects(objects);
    scene.turn(100 / 3.0);
    const int pose = track.insertSegment(objects, Array<SceneMember*>(), PoseSegment, 0, 100);
    track.segment(pose)->elements[0].tweak.turn = {10 / 7.0, 0, 1e-7};
    track.markModified(-1);
    const Array<PackedVertex> cloth = scene.clothAt(90);

    SceneX loaded;
    EXPECT_EQ(readInto(loaded, textOf(scene) + "end SceneX"), "");
    EXPECT_EQ(loaded.trackCount(), 1);
    EXPECT_EQ(loaded.objectCount(), 10);
    for (int i = 1; i < loaded.objectCount(); i++)
        EXPECT_EQ(loaded.selectableAncestor(loaded.objectAt(i)), loaded.objectAt(0));
    auto& flag = *loaded.objectAt<FlagCluster>(0);
    EXPECT_EQ(textOf(flag), textOf(scene.flag));
    EXPECT_EQ(flag.flagUnit().pivotOffset(), Vec3(0, 20, 0));
    Object& cap = *loaded.findObject("Flag.1|Cap1");
    EXPECT_EQ(flag.partOf(&cap, 9), 2);
    EXPECT_STREQ(cap.materialRef(0, true)->name(), "gold");
    EXPECT_EQ(cap.smoothnessRender, 7);
    showFrame(&loaded, 90);
    EXPECT_TRUE(loaded.findObject("Flag.1|Flag")->geometry(FinalQuality)->vertices.equals(cloth));
}

TEST(Flag, IsCopiedAndHiddenAsAWhole)
{
    FlagScene scene;
    scene.unit.nu = 5;
    new MaterialX(&scene, "red");
    scene.flag.setMaterialByName(0, "red", true);
    scene.turn(30);
    const Matrix4 world = scene.flag.worldMatrix();
    scene.unit.setPivotOffset(7, 8, 9);
    scene.flag.setChange(0x1000);
    scene.sceneBounds();
    EXPECT_EQ(scene.flag.transform().origin(), Vec3(-7, -8, -9));
    EXPECT_LT(rotationDistanceSquared(world, scene.flag.worldMatrix()), 1e-12);
    EXPECT_LT(length(world.translation() - scene.flag.worldMatrix().translation()), 1e-9);

    SceneX target;
    FlagCluster copy(&target, scene.flag, CopyForMerge), plain(&target, "plain");
    plain.copyDefaultMaterials(scene.flag);
    for (FlagCluster* flag : {&copy, &plain}) {
        flag->setTime(0, true);
        Object& cloth = *target.findObject((std::string(flag->name()) + "|Flag").c_str());
        EXPECT_EQ(cloth.geometry(FinalQuality)->vertexCount(), 5 * 21);
        EXPECT_EQ(cloth.material(0, true), target.findMaterial("red"));
    }

    RenderContext context;
    std::vector<RenderItem> items;
    collectRenderItems(scene, context, false, items);
    EXPECT_EQ(items.size(), 3u); // cloth, pole and cap
    scene.flag.setFlag(true, DAGNode::Disabled);
    collectRenderItems(scene, context, false, items);
    EXPECT_EQ(items.size(), 0u);
}

TEST(FlagUnit, HasAFileOfItsOwn)
{
    const std::filesystem::path folder = std::filesystem::path(testing::TempDir()) / "flag_test";
    std::filesystem::create_directory(folder);
    const std::string path = folder / "flag.qvf";
    VolmoFlagUnitManager manager;
    FlagUnit unit, read;
    unit.name = "Old \"Glory\"";
    unit.stretch = 3;
    EXPECT_EQ(manager.readFile(path.c_str(), read), -1);
    ASSERT_EQ(manager.writeFile(path.c_str(), unit), 0);
    ASSERT_EQ(manager.readFile(path.c_str(), read), 0);
    EXPECT_EQ(textOf(read), textOf(unit));

    const struct {
        const char* text;
        int result;
    } cases[] = {{"", -1},
                 {"Version \"Pennato Version 1.0\"\n", -1},
                 {"Version \"Vexilonde Version 1.0\"\nbegin FlagUnit\nStretch 4\nend FlagUnit\n", 0},
                 {"Version \"Pennato Version 2.0\"\nbegin FlagUnit\nStretch 5\nend FlagUnit\n", -2},
                 {"begin FlagUnit\nStretch 6\n", -1},
                 {"begin AnimVis\nvisType 1\n", -1}};
    for (const auto& c : cases) {
        std::ofstream(path) << c.text;
        EXPECT_EQ(manager.readFile(path.c_str(), read), c.result) << c.text;
    }
    EXPECT_EQ(read.stretch, 4);
    FilePath picture;
    for (const char* name : {"", "..", "../flag.qvf", "missing.tga"})
        EXPECT_FALSE(manager.flagpolePicturePath(name, picture)) << name;
    std::filesystem::remove_all(folder);
}

TEST(FlagUnit, FitsItsPole)
{
    const struct {
        int size, lockEdge;
        double width, height, nudge;
    } cases[] = {{2, 2, 46.667, 35, 30}, {1, 4, 20, 15, 0}, {4, 8, 120, 90, 0}, {3, 6, 66.667, 50, 20}};
    for (const auto& c : cases) {
        double width = 64, height = 48, radius = 5;
        Vec3 nudge;
        quickSizeFlag(c.size, c.lockEdge, width, height, 100, radius, nudge);
        EXPECT_NEAR(width, c.width, 0.001);
        EXPECT_NEAR(height, c.height, 0.001);
        EXPECT_EQ(nudge, Vec3(0, c.nudge, 0));
        EXPECT_EQ(radius, 1);
    }
}
