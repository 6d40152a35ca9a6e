// The document: names, references, hierarchy, selection, and what survives a purge.
#include "scene/camera.h"
#include "scene/material.h"
#include "scene/scene.h"
#include "scene/undo_history.h"
#include "test_model.h"

#include <gtest/gtest.h>

#include <cstring>
#include <string>

TEST(SceneNames, AreNumberedUntilFree)
{
    SceneX scene, other;
    Group(&scene, "gone"); // only its references would still hold the name
    new Group(&scene, "a.1");
    new Group(&scene, "taken");
    new Group(&other, "taken.1");
    const std::string longName(255, 'x');
    const struct {
        std::string name, result;
    } cases[] = {
        {"box", "box.1"},   {"box.1", "box.2"},   {"object12", "object12.1"},
        {"a.7", "a.2"},     {"123", "123.1"},     {"", "1"},
        {"gone", "gone.1"}, {"taken", "taken.2"}, {longName, longName.substr(2) + ".1"},
    };
    const NamedRef box = scene.reference("box.1"); // a reference holds the name, too
    for (const auto& [name, result] : cases) {
        char text[256];
        std::strcpy(text, name.c_str());
        scene.uniqueNameAgainst(&other, text);
        EXPECT_EQ(text, name == "box" ? "box.2" : result) << name;
    }
}

TEST(SceneNames, StayWithTheirMembers)
{
    SceneX scene;
    const NamedRef early = scene.reference("gold");
    auto *gold = new MaterialX(&scene, "gold"), *second = new MaterialX(&scene, "gold");
    EXPECT_STREQ(second->name(), "gold.1");
    EXPECT_EQ(memberAs<MaterialX>(early), gold);
    EXPECT_EQ(memberAs<CameraX>(early), nullptr);

    gold->rename("old \"gold\"\t");
    EXPECT_STREQ(gold->name(), "old _gold__");
    EXPECT_EQ(early.get(), gold);
    EXPECT_EQ(scene.findMember("gold"), nullptr);
    second->rename("old _gold__"); // held by another one
    EXPECT_STREQ(second->name(), "old _gold__.1");
    second->rename("gold");
    delete second;
    EXPECT_EQ(early.get(), gold);
    delete gold;
    EXPECT_EQ(early.get(), nullptr);

    for (const char* name : {"root", "", "unnamed"}) {
        auto* group = new Group(&scene, name);
        EXPECT_STRNE(group->name(), name);
        EXPECT_EQ(scene.findGroup(group->name()), group);
    }
    EXPECT_EQ(scene.findMember("root"), scene.root());
}

TEST(SceneNames, OutliveTheScene)
{
    auto scene = std::make_unique<SceneX>();
    const NamedRef reference = (new Group(scene.get(), "group"))->ref();
    scene.reset();
    EXPECT_EQ(reference.get(), nullptr);
    EXPECT_STREQ(reference.name(), "group");
}

static void expectNear(const Matrix4& a, const Matrix4& b)
{
    for (int i = 0; i < 16; i++)
        EXPECT_NEAR((&a.m[0][0])[i], (&b.m[0][0])[i], 1e-9) << i;
}

TEST(Hierarchy, KeepsPlacesInTheWorld)
{
    SceneX scene;
    auto *outer = new Group(&scene, "outer"), *inner = new Group(&scene, "inner"), *node = new Group(&scene, "node");
    outer->transform().setRotation({10, 20, 90});
    outer->transform().setScale({2, -1, 0.5});
    inner->transform().setTranslation({5, 0, 0});
    node->transform().setRotation({0, 90, 10});
    const Matrix4 place = node->worldMatrix();

    inner->setParent(outer->ref());
    node->setParentByName("inner");
    expectNear(node->worldMatrix(), place);
    outer->transform().setTranslation({0, 100, 0});
    const Matrix4 moved = node->worldMatrix();
    EXPECT_NEAR(moved.translation().y, place.translation().y + 100, 1e-9);

    delete inner; // its child moves up
    EXPECT_EQ(node->parent(), outer);
    expectNear(node->worldMatrix(), moved);
    auto* camera = new CameraX(&scene, "camera");
    node->setParent(camera->ref());
    camera->setTarget({0, 0, 50}); // its placement is made from its settings
    camera->setTumbleLeftRight(90);
    const Matrix4 carried = node->worldMatrix();
    camera->setDistance(10);
    delete camera;
    EXPECT_NEAR(node->worldMatrix().translation().x, carried.translation().x - 90, 1e-6);
    node->attach("root");
    EXPECT_EQ(outer->childCount(), 0);

    // Far from its group's pivot a node shows the slightest turn.
    auto *turned = new Group(&scene, "turned"), *far = new Group(&scene, "far");
    turned->transform().setRotation({0, 0, 0.39});
    far->transform().setOrigin({550, 25, 0});
    far->setParent(turned->ref());
    EXPECT_LT(length(Vec3(550, 25, 0) * far->worldMatrix() - Vec3(550, 25, 0)), 1e-3);

    // Nodes that stay where they are keep their exact numbers.
    node->transform().setRotation({0, 180, 360});
    auto* still = new Group(&scene, "still");
    node->setParent(still->ref());
    EXPECT_EQ(node->transform().rotation(), Vec3(0, 180, 360));

    new MaterialX(&scene, "material");
    for (const char* parent : {"node", "nobody", "material"}) {
        EXPECT_THROW(still->setParentByName(parent), std::bad_alloc) << parent;
        EXPECT_THROW(still->attach(parent), std::bad_alloc) << parent;
    }
    EXPECT_EQ(still->parent(), scene.root());
}

TEST(Hierarchy, HitsBoxes)
{
    const Box3 box{0, 1, 0, 1, 0, 1};
    const struct {
        Segment3 segment;
        bool hits;
    } cases[] = {
        {{{0.2, 0.2, 0.2}, {0.3, 0.4, 0.5}}, true}, // inside
        {{{-1, 0.5, 0.5}, {0, 0.5, 0.5}}, true},    // ends on a face
        {{{-1, 0.5, 0.5}, {-0.01, 0.5, 0.5}}, false},
        {{{-1, 1.5, 0.5}, {2, 1.5, 0.5}}, false}, // passes beside it
        {{{-1, 0, 0.5}, {1, 2.5, 0.5}}, false},   // passes a corner
        {{{-1, -1, -1}, {2, 2, 2}}, true},
    };
    for (const auto& [segment, hits] : cases)
        EXPECT_EQ(segmentHitsBox(segment, box), hits) << segment.start.x << ' ' << segment.end.x;
}

TEST(Selection, FollowsDeletions)
{
    SceneX scene;
    auto *group = new Group(&scene, "group"), *other = new Group(&scene, "other");
    auto *cluster = new Model(&scene, "cluster"), *pole = new Model(&scene, "pole");
    auto* child = new Model(&scene, "child");
    pole->setParent(cluster->ref());
    pole->selectAsUnit = 0;
    child->setParent(group->ref());

    scene.select(pole);
    EXPECT_TRUE(cluster->isPrimarySelected());
    scene.toggleSelect(pole);
    EXPECT_EQ(scene.selectionCount(), 0);

    scene.addToSelection(group, true);
    scene.addToSelection(other, true);
    scene.addToSelection(cluster, true);
    scene.addToSelection(child, true);
    scene.makePrimarySelection(child);
    EXPECT_EQ(scene.selectionAt(1), group);
    delete other;
    EXPECT_EQ(scene.selectionCount(), 3);
    scene.makePrimary(cluster);
    scene.deleteSelection(); // the child is reached twice
    EXPECT_EQ(scene.selectionCount(), 0);
    EXPECT_EQ(scene.groupCount(), 1);
    ASSERT_EQ(scene.objectCount(), 1);
    EXPECT_EQ(scene.objectAt(0), pole);
    EXPECT_EQ(pole->parent(), scene.root());
}

TEST(Undo, KeepsTheLastSteps)
{
    SceneX scene;
    UndoHistory& history = scene.undoHistory();
    const auto record = [&](const char* name) {
        const int level = history.claimLevel();
        if (level >= 0) {
            history.setLevel(level, 3, 0, new SceneX(name));
            history.current++;
        }
        return level;
    };
    for (const char* name : {"1", "2", "3", "4", "5", "6"})
        record(name);
    EXPECT_EQ(history.current, 5);
    EXPECT_STREQ(history.level(0).snapshot->name(), "2");
    EXPECT_STREQ(history.level(4).snapshot->name(), "6");

    history.current -= 2; // two steps undone
    history.redoCount = 2;
    EXPECT_EQ(record("new"), 3);
    EXPECT_EQ(history.redoCount, 0);
    EXPECT_EQ(history.level(4).snapshot, nullptr);

    history.setLength(0);
    EXPECT_EQ(record("none"), -1);
    history.clearLevel(0);
    history.clearAll();
}

TEST(Purge, LeavesWhatIsUsed)
{
    SceneX scene;
    for (const char* name : {"worn", "spare", "kept", "undone"})
        new MaterialX(&scene, name);
    scene.findMaterial("kept")->keep = 1;
    new Model(&scene, "object", "worn");

    // A step that goes back to another material: its copy of the object refers to this scene.
    UndoHistory& history = scene.undoHistory();
    auto* snapshot = new SceneX;
    (new Model(snapshot, "object"))->materials[0] = scene.reference("undone");
    history.setLevel(history.claimLevel(), 3, 1, snapshot);
    history.current++;

    EXPECT_TRUE(scene.isMemberUsed(scene.findMaterial("worn")));
    EXPECT_FALSE(scene.isMemberUsed(scene.findMaterial("spare")));
    scene.deleteUnusedMembers(1);
    EXPECT_TRUE(scene.findMaterial("worn"));
    EXPECT_TRUE(scene.findMaterial("kept"));
    EXPECT_TRUE(scene.findMaterial("undone"));
    EXPECT_FALSE(scene.findMaterial("spare"));
    history.clearAll();
    scene.deleteUnusedMembers(1);
    EXPECT_FALSE(scene.findMaterial("undone"));
    EXPECT_EQ(scene.materialCount(), 2);
}
