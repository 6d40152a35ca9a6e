// The selection, and what the user does to it.
#include "../tools/typed_text.h"
#include "application.h"
#include "play.h"

#include "anim/flag_cluster.h"
#include "core/errors.h"
#include "document/default_scene.h"
#include "document/prefs.h"
#include "modeling/extruded_object.h"
#include "modeling/outline_profiles.h"
#include "scene/material.h"
#include "scene/primitive_object.h"

#include <gtest/gtest.h>

#include <string>

class ObjectEdits : public testing::Test
{
protected:
    ObjectEdits() { application.app->sceneManager->quietMode = true; }

    ObjectP& sphere(const char* name, const Vec3& place = {})
    {
        auto* object = new ObjectP(&scene, name);
        object->setPrimitiveType(PrimitiveSphere);
        object->setPrimVal1(10);
        object->transform().setTranslation(place);
        return *object;
    }

    std::string selected() const
    {
        Array<Object*> objects;
        manager.selectedObjects(objects);
        std::string names;
        for (Object* object : objects)
            names += std::string(names.empty() ? "" : " ") + object->name();
        return names;
    }

    TestApplication application;
    SceneX& scene = application.scene();
    VolmoObjectManager& manager = *application.app->objectManager;
};

TEST_F(ObjectEdits, SelectedGroupsStandForTheirObjects)
{
    auto* group = new Group(&scene, "group");
    auto* inner = new Group(&scene, "inner");
    inner->attach("group");
    for (const char* name : {"a", "b", "c", "d"})
        sphere(name);
    scene.findObject("b")->attach("group");
    scene.findObject("c")->attach("inner");
    for (SceneMember* member : {scene.findMember("d"), static_cast<SceneMember*>(group), scene.findMember("b")})
        scene.addToSelection(member, true);
    EXPECT_EQ(selected(), "d b"); // one level, and each once
    EXPECT_STREQ(manager.currentObject()->name(), "d");

    scene.findObject("a")->setFlag(true, DAGNode::Disabled);
    manager.selectByVisibility(false);
    EXPECT_EQ(selected(), "a");
    EXPECT_TRUE(manager.selectObjectNamed("c", true));
    EXPECT_TRUE(manager.selectObjectNamed("a", true));
    EXPECT_EQ(selected(), "c");
    EXPECT_FALSE(manager.selectObjectNamed("group", false));
}

TEST_F(ObjectEdits, SelectsTexts)
{
    const TextAttr attr = textAttr("Liberation Sans", 90);
    typeText("AB", attr, false);
    typeText("C", attr, false);
    scene.select(scene.objectAt(1));
    EXPECT_TRUE(manager.selectWholeTextBlocks());
    EXPECT_EQ(selected(), "TextBlock B TextBlock A");
    EXPECT_FALSE(manager.selectWholeTextBlocks());
    EXPECT_TRUE(manager.selectTextBlockObjects("TextBlock.1", false));
    EXPECT_EQ(selected(), "TextBlock.1 C");
    EXPECT_FALSE(manager.selectTextBlockObjects("TextBlock A", false));
}

TEST_F(ObjectEdits, SetOnlyWhatDiffers)
{
    ObjectP &a = sphere("a", {1, 2, 3}), &b = sphere("b", {4, 5, 6});
    scene.select(&a);
    scene.addToSelection(&b, true);
    Transform wanted = a.transform();
    wanted.setTranslation({1.0005, 2, 3});
    manager.applyTransformToSelection(wanted, nullptr);
    EXPECT_EQ(application.undoSteps(), 0);
    EXPECT_EQ(a.transform().translation(), Vec3(1, 2, 3));

    wanted.setTranslation({10, 2, 3});
    wanted.setScale({1, 2, 1});
    manager.applyTransformToSelection(wanted, nullptr);
    EXPECT_EQ(application.undoSteps(), 1);
    EXPECT_EQ(a.transform().translation(), Vec3(10, 2, 3));
    EXPECT_EQ(b.transform().translation(), Vec3(10, 5, 6));
    EXPECT_EQ(b.transform().scale(), Vec3(1, 2, 1));

    wanted.setTranslation({0, 0, 0});
    manager.applyTransformToSelection(wanted, &a);
    EXPECT_EQ(b.transform().translation(), Vec3(10, 5, 6));
}

TEST_F(ObjectEdits, GroupsTakeTheirPivotFromTheFirstObjects)
{
    auto* group = new Group(&scene, "|VOLMO_GROUP1");
    ObjectP& a = sphere("a", {10, 0, 0});
    scene.select(&a);
    scene.addToSelection(&sphere("b", {30, 0, 0}), true);
    manager.putIntoGroup(1, nullptr, true, false);
    EXPECT_EQ(a.parent(), group);
    EXPECT_EQ(manager.currentGroupNumber(), 1);
    EXPECT_NEAR(group->transform().origin().x, 20, 1e-6);
    manager.putIntoGroup(1, &sphere("c", {500, 0, 0}), true, false);
    EXPECT_NEAR(group->transform().origin().x, 20, 1e-6);
    EXPECT_EQ(application.undoSteps(), 2);

    manager.putIntoGroup(7, nullptr, true, false); // there is none
    EXPECT_EQ(application.undoSteps(), 2);
    sphere("|VOLMO_GROUP8");
    EXPECT_THROW(manager.putIntoGroup(8, nullptr, true, false), eVolmoError);
}

TEST_F(ObjectEdits, CentresTheSelectionAsAWhole)
{
    ObjectP &a = sphere("a", {100, 0, 50}), &b = sphere("b", {140, 20, 70});
    scene.select(&a);
    scene.addToSelection(&b, true);
    manager.centerSelection(true);
    EXPECT_EQ(a.transform().translation(), Vec3(-20, -10, 50));
    EXPECT_EQ(b.transform().translation(), Vec3(20, 10, 70));
    manager.centerSelection(false);
    EXPECT_EQ(a.transform().translation(), Vec3(-20, -10, -10));
}

TEST_F(ObjectEdits, DressObjectsOfEveryKind)
{
    typeText("A", textAttr("Liberation Sans", 90), false);
    auto& letter = *scene.objectAt<ObjectX>(0);
    ObjectP& ball = sphere("ball");
    auto* flag = new FlagCluster(&scene, "flag");
    flag->worldBounds();
    const NamedRef gold = (new MaterialX(&scene, "gold"))->ref();
    for (SceneMember* member :
         {static_cast<SceneMember*>(&letter), static_cast<SceneMember*>(&ball), static_cast<SceneMember*>(flag)})
        scene.addToSelection(member, true);
    const auto slot = [](Object& object, int i) { return std::string(object.materialRef(i, true)->name()); };

    const int before = application.undoSteps();
    EXPECT_FALSE(manager.setPartMaterialOfSelection(6, gold));
    EXPECT_EQ(application.undoSteps(), before);
    EXPECT_TRUE(manager.setPartMaterialOfSelection(2, gold));
    for (Object* object : {static_cast<Object*>(&letter), static_cast<Object*>(&ball), static_cast<Object*>(flag)})
        EXPECT_EQ(slot(*object, 2) + slot(*object, 1), "golddefaultMtl") << object->name();
    EXPECT_EQ(manager.partMaterial(2)->name(), std::string("gold"));

    // What is dropped on a pole is worn by all poles.
    EXPECT_TRUE(manager.setPartMaterial(*scene.findObject("flag|Pole1"), 0, gold));
    EXPECT_EQ(slot(*flag, 0) + " " + slot(*flag, 1), "defaultMtl gold");

    manager.resetPartMaterials();
    EXPECT_EQ(slot(letter, 2) + slot(ball, 2) + slot(*flag, 2), "defaultMtldefaultMtldefaultMtl");
    EXPECT_EQ(application.undoSteps(), before + 3);
}

TEST_F(ObjectEdits, AskBeforeDifferentMaterialsAreReplaced)
{
    application.app->sceneManager->quietMode = false;
    ObjectP &a = sphere("a"), &b = sphere("b");
    new MaterialX(&scene, "gold");
    const NamedRef red = (new MaterialX(&scene, "red"))->ref();
    a.setMaterialByName(0, "gold", true);
    scene.select(&a);
    scene.addToSelection(&b, true);
    bool done = true;
    play([&] { done = manager.setPartMaterialOfSelection(3, red); }, "expect \"*number 4*\" text active\nanswer No");
    EXPECT_FALSE(done);
    EXPECT_EQ(application.undoSteps(), 0);
    play([&] { done = manager.setPartMaterialOfSelection(3, red); }, "answer Yes");
    EXPECT_TRUE(done);
    EXPECT_STREQ(b.materialRef(3, true)->name(), "red");
}

TEST_F(ObjectEdits, GiveStyles)
{
    typeText("AB", textAttr("Liberation Sans", 90), false);
    auto &a = *scene.objectAt<ObjectX>(0), &b = *scene.objectAt<ObjectX>(1);
    SceneX bin;
    ObjectXStyle swatch(&bin, "Neon");
    swatch.setDepth(70);

    manager.clearSelection();
    EXPECT_FALSE(manager.applyObjectStyle(&swatch, true));
    scene.select(&a);
    scene.addToSelection(&b, true);
    EXPECT_TRUE(manager.applyObjectStyle(&swatch, true));
    EXPECT_STREQ(a.style()->name(), "Neon");
    EXPECT_EQ(a.style(), b.style());
    EXPECT_EQ(b.style()->depth(), 70);

    manager.makeStylesUnique();
    EXPECT_NE(a.style(), b.style());
    EXPECT_EQ(a.style()->depth(), 70);
    scene.select(&b);
    manager.resetStylesToDefault();
    EXPECT_EQ(b.style()->depth(), 20);
    EXPECT_STREQ(b.style()->perimProfile()->name(), "Bevel, Medium");
    EXPECT_EQ(a.style()->depth(), 70);
}

TEST_F(ObjectEdits, ListTheUsersOwnBevelsFirst)
{
    SceneX& own = *application.app->prefs->userEdgeStyles;
    auto* drawn = new ProfileI(&own, "drawn");
    drawn->setFileName("C:\\edges\\steps.ai");
    drawn->setLayerName("Layer 1");
    const int first = own.profileCount() - 1;
    const Profile* bevel = manager.bevelProfileForMenuIndex(&scene, first);
    EXPECT_STREQ(bevel->name(), "steps.ai:Layer 1");
    EXPECT_EQ(manager.bevelProfileForMenuIndex(&scene, first), bevel);
    EXPECT_EQ(manager.bevelProfileForMenuIndex(&scene, first + 1), libraryProfileInScene(&scene, 0));
    EXPECT_EQ(manager.bevelProfileForMenuIndex(&scene, -1), nullptr);
}
