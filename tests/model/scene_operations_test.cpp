// What works on many members of a scene at once.
#include "modeling/character_profile.h"
#include "modeling/extruded_object.h"
#include "scene/compound_object.h"
#include "scene/image_file.h"
#include "scene/image_map.h"
#include "scene/material.h"
#include "scene/primitive_object.h"
#include "scene/scene.h"
#include "scene/scene_operations.h"

#include <gtest/gtest.h>

#include <cstring>
#include <string>

TEST(SceneOperations, Names)
{
    const struct {
        const char *name, *result;
    } names[] = {{"gold.2", "gold"}, {"a.b.c", "a.b"}, {".hidden", ".hidden"}, {"plain", "plain"}, {"", ""}};
    for (const auto& [name, result] : names) {
        char text[256];
        std::strcpy(text, name);
        stripNameSuffix(text);
        EXPECT_STREQ(text, result);
    }

    SceneX scene;
    EXPECT_EQ(scene.maxNumberAfterPrefix("Object "), 0);
    for (const char* name : {"Object 3", "Object 7a", "Object ", "Object -50", "Input 40"})
        new ObjectP(&scene, name);
    const NamedRef reference = scene.reference("Object 12");
    EXPECT_EQ(scene.maxNumberAfterPrefix("Object "), 12);
    new ObjectP(&scene, "Object 99999999999999999999");
    EXPECT_GT(scene.maxNumberAfterPrefix("Object "), 12);
    EXPECT_EQ(scene.objectIndex("Object 7a"), 1);
    EXPECT_EQ(scene.objectIndex("Object 12"), -1);
    EXPECT_EQ(scene.objectIndex("root"), -1);
}

// An object for each character of a text, a hundred apart; extruded but without an outline.
struct LettersOf {
    LettersOf(SceneX& scene, const char* text) : block(new TextBlock(&scene, "text"))
    {
        for (const char* c = text; *c; c++) {
            TextChar character;
            character.code = static_cast<unsigned char>(*c);
            character.origIndex = block->charCount();
            block->appendChar(character);
            auto* letter = new ObjectX(&scene, std::string(1, *c).c_str());
            letter->setProfile((new ProfileT(&scene, "letter", block, block->charCount() - 1))->name());
            letter->transform().setTranslation({100.0 * block->charCount(), 0, 0});
        }
    }
    TextBlock* block;
};

TEST(SceneOperations, MembersCenter)
{
    SceneX scene;
    Box3 box;
    EXPECT_EQ(membersCenter(scene.members(ObjectMember), &box), Vec3());
    EXPECT_GT(box.xmin, box.xmax);

    LettersOf letters(scene, "A B "); // at 100 to 400
    new MaterialX(&scene, "material");
    auto* group = new Group(&scene, "group");
    group->transform().setTranslation({0, 10, 0});
    Array<SceneMember*> members = scene.members(ObjectMember);
    members.append(group);
    members.appendArray(scene.members(MaterialMember));
    EXPECT_EQ(membersCenter(members, &box), Vec3(150, 5, 0));
    EXPECT_EQ(box.xmax, 300);
}

TEST(SceneOperations, ImageFilesOfOnePathBecomeOne)
{
    SceneX scene;
    const struct {
        const char *file, *path;
    } files[] = {{"a", "x\\still.jpg"},
                 {"b", "x\\movie.mov"},
                 {"c", "x\\still.jpg"},
                 {"d", "x\\movie.mov"},
                 {"e", "x\\still.jpg"}};
    for (const auto& [file, path] : files) {
        (new ImageFile(&scene, file))->setPath(path);
        (new ImageMap(&scene, (std::string("map ") + file).c_str()))->setImageFileName(file);
    }
    int questions = 0;
    bool changed = false;
    const auto giveUp = [&](const char*, FilePath&, qvPicture*&) { return questions++, -3; };
    EXPECT_EQ(scene.mergeDuplicateImageFiles(giveUp, &changed, true), -1);
    EXPECT_EQ(scene.imageFileCount(), 3);
    EXPECT_EQ(questions, 1);
    EXPECT_TRUE(changed);
    for (const auto& [map, file] :
         {std::pair("map a", "a"), {"map b", "b"}, {"map c", "a"}, {"map d", "d"}, {"map e", "a"}})
        EXPECT_EQ(scene.findImageMap(map)->getImageFile(), scene.findImageFile(file)) << map;
    EXPECT_EQ(scene.mergeDuplicateImageFiles(nullptr, nullptr, false), 0);

    ImageMap* host = scene.externalMap(7);
    EXPECT_STREQ(host->getImagePath()->text(), "|ExtMap7");
    EXPECT_EQ(scene.externalMap(7), host);
}

TEST(SceneOperations, StylesOfMembers)
{
    SceneX scene;
    for (const char* style : {"defaultObjXStyle", "wood", "steel"})
        new ObjectXStyle(&scene, style);
    auto* group = new Group(&scene, "group");
    Array<SceneMember*> members;
    members.append(group);
    for (const char* style : {"wood", "steel", "wood", "nothing"}) {
        auto* object = new ObjectX(&scene, "object");
        object->setStyle(style);
        if (members.count() < 3)
            object->setParent(group->ref());
        members.append(object);
    }
    members.append(new ObjectP(&scene, "solid"));
    Array<ObjectXStyle*> styles;
    for (int repeat = 0; repeat < 2; repeat++) {
        scene.collectObjectStyles(members, styles);
        ASSERT_EQ(styles.count(), 3);
        EXPECT_STREQ(styles[0]->name(), "wood");
        EXPECT_STREQ(styles[1]->name(), "steel");
        EXPECT_STREQ(styles[2]->name(), "defaultObjXStyle");
    }
}

TEST(SceneOperations, KeepsSomeObjects)
{
    const struct {
        const char *kept, *text;
        int indexes[2];
    } cases[] = {{"bd", "bd", {0, 1}}, {"ae", "ae", {0, 1}}, {"", nullptr, {}}};
    for (const auto& [kept, text, indexes] : cases) {
        SCOPED_TRACE(kept);
        SceneX scene, other; // only the names count
        LettersOf letters(scene, "abcde");
        auto* flag = new ObjectC(&scene, "flag");
        ObjectP* pole = ObjectP::makeCylinder(&scene, "flag|Pole1", 1, 10);
        flag->addChild(pole->name());
        pole->setParent(flag->ref());
        pole->selectAsUnit = 0;
        pole->setMaterialByName(0, (new MaterialX(&scene, "paint"))->name(), true);
        new MaterialX(&scene, "unused");

        Array<SceneMember*> members;
        for (const char* c = kept; *c; c++)
            members.append(new Group(&other, std::string(1, *c).c_str()));
        if (*kept)
            members.append(new Group(&other, "flag"));
        scene.deleteObjectsNotNamed(members);
        EXPECT_EQ(scene.objectCount(), *kept ? 4 : 0);
        EXPECT_EQ(scene.materialCount(), *kept ? 1 : 0);
        EXPECT_EQ(scene.textBlockCount(), text ? 1 : 0);
        for (int i = 0; text && i < 2; i++) {
            const ProfileT* letter = characterProfile(scene.objectAt(i));
            EXPECT_EQ(letter->charIndex(), indexes[i]);
            EXPECT_EQ(letter->textChar()->code, text[i]);
            EXPECT_EQ(letter->textChar()->origIndex, indexes[i]);
        }
    }
}
