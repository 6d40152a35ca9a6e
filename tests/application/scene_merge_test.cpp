// Members on their way into another scene: copies, merged scenes, imports, and the names that they take there.
#include "application.h"
#include "extruded_scene.h"
#include "play.h"

#include "anim/anim_globals.h"
#include "anim/anim_track.h"
#include "anim/flag_cluster.h"
#include "core/file_stream.h"
#include "document/member_copy.h"
#include "document/member_names.h"
#include "document/scene_merge.h"
#include "scene/camera.h"
#include "scene/image_map.h"

#include <gtest/gtest.h>

#include <algorithm>

static std::string namesOf(SceneX& scene, int type)
{
    std::string names;
    for (SceneMember* member : scene.members(type))
        names += (names.empty() ? "" : ", ") + std::string(member->name());
    return names;
}

// A sign in a style of its own, in gold with a map. The scenes differ in the sharpness of all that gold.
struct SignScene : SceneX {
    explicit SignScene(double sharpness)
    {
        new MaterialX(this, "defaultMtl");
        auto* map = new ImageMap(this, "leaf");
        map->setDomain(0, sharpness, 0, 1);
        map->setImagePath(FilePath("|photo"));
        auto* gold = new MaterialX(this, "gold");
        gold->setColorMap("leaf");
        gold->setSpecular(sharpness, 1);
        makeProfile(this, "frame", outlineOf({square(sharpness)}));
        auto* style = new ObjectXStyle(this, "shiny");
        style->setMaterial(0, "gold", true);
        style->setDepth(sharpness);
        auto* sign = new ObjectX(this, "sign");
        sign->setProfile("frame");
        sign->setStyle("shiny");
        sign->transform().setTranslation({sharpness, 0, 0});
    }
};

// What a sign consists of: the places where its scene's number must show
static std::string signText(SceneX& scene, const char* name)
{
    auto* sign = scene.findObject<ObjectX>(name);
    MaterialX* gold = sign->style()->material(0, true);
    double sharpness, brightness;
    gold->getSpecular(sharpness, brightness);
    const double values[] = {sign->transform().translation().x, sign->profile()->bounds().xmax, sign->style()->depth(),
                             sharpness, gold->getColorMap()->domain().uMax};
    std::string text;
    for (double value : values)
        text += std::to_string(int(value)) + " ";
    return text;
}

TEST(MergeScene, ConflictsAreSolvedAsAnswered)
{
    const struct {
        int answer; // 0: nobody is asked
        int questions;
        const char *signs, *materials, *old, *added;
    } cases[] = {
        {0, 0, "sign, sign.1", "defaultMtl, gold, gold.1", "20 20 20 20 20 ", "30 30 30 30 30 "},
        {RenameMember, 4, "sign, sign.1", "defaultMtl, gold, gold.1", "20 20 20 20 20 ", "30 30 30 30 30 "},
        {RenameMember | ForAllConflicts, 1, "sign, sign.1", "defaultMtl, gold, gold.1", "20 20 20 20 20 ",
         "30 30 30 30 30 "},
        {ReplaceMember, 4, "sign", "defaultMtl, gold", "30 30 30 30 30 ", nullptr},
        {ReplaceMember | ForAllConflicts, 1, "sign", "defaultMtl, gold", "30 30 30 30 30 ", nullptr},
        {IgnoreMember, 4, "sign", "defaultMtl, gold", "20 20 20 20 20 ", nullptr},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.answer);
        SignScene target(20), source(30);
        int questions = 0;
        ConflictCallback callback;
        if (c.answer)
            callback = [&](SceneMember* existing, SceneMember* incoming) {
                EXPECT_STREQ(existing->className(), incoming->className());
                questions++;
                return c.answer;
            };
        EXPECT_EQ(mergeScene(&target, &source, callback), c.answer & ForAllConflicts ? c.answer : 0);
        EXPECT_EQ(questions, c.questions);
        EXPECT_EQ(namesOf(target, ObjectMember), c.signs);
        EXPECT_EQ(namesOf(target, MaterialMember), c.materials);
        EXPECT_EQ(signText(target, "sign"), c.old);
        if (c.added) {
            EXPECT_EQ(signText(target, "sign.1"), c.added);
        }
    }
}

// A text whose letters stand at x
static void addText(SceneX& scene, const char* name, const std::string& text, double x)
{
    auto* block = new TextBlock(&scene, name);
    for (char c : text) {
        block->insertChar(block->charCount(), c, TextAttr());
        auto* outline = new ProfileT(&scene, "letter", block, block->charCount() - 1);
        outline->setOutline(outlineOf({square(10)}));
        auto* letter = new ObjectX(&scene, (name + std::string(" ") + c).c_str());
        letter->setProfile(outline->name());
        letter->transform().setTranslation({x, 0, 0});
    }
}

// The letters that a text has, with their places
static std::string lettersOf(SceneX& scene, const char* name)
{
    std::string text;
    Array<SceneMember*> letters;
    scene.findTextBlock<TextBlock>(name)->collectCharObjects(letters);
    for (SceneMember* letter : letters)
        text += std::string(1, char(characterProfile(letter)->textChar()->code)) + "@" +
                std::to_string(int(static_cast<Object*>(letter)->transform().translation().x)) + " ";
    return text;
}

TEST(MergeScene, TextsKeepTheirLetters)
{
    SceneX target, source;
    addText(target, "Text", "ABA", 1);
    addText(source, "Text", "BC", 2);
    mergeScene(&target, &source, [](SceneMember*, SceneMember*) { return ReplaceMember; });
    EXPECT_EQ(lettersOf(target, "Text"), "A@1 B@1 A@1 ");
    EXPECT_EQ(lettersOf(target, "Text.1"), "B@2 C@2 ");
}

TEST(MergeScene, TakesTracksFlagsAndSettings)
{
    SceneX target, source;
    for (const char* name : {"one", "two", "three"})
        new AnimTrack(&target, name);
    Array<SceneMember*> objects;
    objects.append(new FlagCluster(&target, "Banner"));
    target.sceneBounds(); // makes the parts
    objects[0] = new FlagCluster(&source, "Banner");
    source.sceneBounds();
    (new AnimTrack(&source, "two"))->setAssociatedObjects(objects);
    source.animGlobals<AnimGlobals>()->setFrameEnd(77);

    mergeScene(&target, &source);
    target.sceneBounds();
    EXPECT_EQ(target.animGlobals<AnimGlobals>()->frameEnd(), 77);
    EXPECT_EQ(target.objectCount(), 2 * source.objectCount());
    ASSERT_EQ(namesOf(target, AnimTrackMember), "two");
    EXPECT_STREQ(target.trackAt(0)->associatedObject(0)->name(), "Banner.1");
}

TEST(RenameForImport, FreesTheNamesThatAreTaken)
{
    SceneX imported, current;
    for (SceneX* scene : {&current, &imported}) {
        new MaterialX(scene, "defaultMtl");
        new ProfileL(scene, "Bevel, Medium");
        new ObjectXStyle(scene, "shiny");
        (new FlagCluster(scene, "Banner"))->geometryBounds(PreviewQuality);
        addText(*scene, "My Text", "A", 0);
    }
    new ObjectXStyle(&imported, "matte");
    renameForImport(&imported, &current);
    EXPECT_EQ(namesOf(imported, TextBlockMember), "My Text.1");
    EXPECT_EQ(namesOf(imported, MaterialMember), "defaultMtl");
    EXPECT_EQ(namesOf(imported, ProfileMember), "Bevel, Medium, letter");
    EXPECT_EQ(namesOf(imported, ObjectXStyleMember), "shiny.1, matte");
    const std::string objects = namesOf(imported, ObjectMember);
    EXPECT_TRUE(objects.starts_with("Banner.1, Banner.1|Flag, Banner.1|Pole1")) << objects;
    EXPECT_TRUE(objects.ends_with("My Text.1 A")) << objects;
}

TEST(CopyMember, TreatsTheNameByTheMode)
{
    const struct {
        CopyMode mode;
        const char *member, *name;
        double sharpness;
    } cases[] = {
        {CopyOver, "gold", "gold", 30},
        {CopyForLibrary, "gold", "gold", 20},
        {CopyForMerge, "gold", "gold.1", 30},
        {CopyOverAcrossScenes, "gold", "gold", 30},
        {CopyShared, "gold", "gold.1", 30},
        {CopyOver, "defaultMtl", "defaultMtl", 80},
        {CopyShared, "defaultMtl", "defaultMtl", 80},
    };
    for (const auto& c : cases) {
        SignScene target(20), source(30);
        source.findMaterial("defaultMtl")->setSpecular(1, 1);
        auto* copy = static_cast<MaterialX*>(copyMemberToScene(&target, source.findMaterial(c.member), c.mode));
        EXPECT_STREQ(copy->name(), c.name) << c.mode;
        double sharpness, brightness;
        copy->getSpecular(sharpness, brightness);
        EXPECT_EQ(sharpness, c.sharpness) << c.mode;
        EXPECT_EQ(copy->scene(), &target);
    }
    SignScene target(20), source(30);
    EXPECT_EQ(cloneMemberByClass(&target, source.findObjectStyle("shiny"), "shiny"), target.findObjectStyle("shiny"));
    EXPECT_STREQ(cloneMemberByClass(&target, source.findObjectStyle("shiny"), "matte")->name(), "matte");
    EXPECT_STREQ(cloneMemberByClass(&target, source.findObjectStyle("shiny"), "gold")->name(), "gold.1");
}

TEST(CopyMember, CamerasTakeTheNameOfTheLensAlong)
{
    SceneX target, source;
    CameraX camera(&source, "camera"), old(&target, "camera");
    camera.setLensType("#135");
    EXPECT_EQ(copyMemberToScene(&target, &camera, CopyOverAcrossScenes), &old);
    char lens[8];
    old.getLensType(lens);
    EXPECT_STREQ(lens, "#135");
}

// Names in use are "sign" in the scene and "gold" among the swatches.
TEST(CheckNewName, AsksUntilTheNameCanBeUsed)
{
    const TestApplication application;
    new MaterialX(&application.scene(), "sign");
    new MaterialX(&application.scene(), "Logo 1.5 gold");
    FilePath swatch;
    VolmoSceneManager::swatchPath(MaterialSwatch, "gold", swatch);
    AFile(swatch.text()).openWrite();
    const struct {
        const char *typed, *script, *name;
        bool accepted;
    } cases[] = {
        {"brass", "", "brass", true},
        {"a/b", "answer ok", "a_b", true},
        {"a/b",
         "expect \"*'a/b' contains illegal characters.*Suggestion: a_b*\" text active\nanswer 1003=a/b ok\nanswer ok",
         "a_b", true},
        {"defaultMtl", "answer ok", "Pick_A_Different_Name", true},
        {"sign", "expect \"*'sign' already exists.*Suggestion: sign.1*\" text active\nanswer ok", "sign.1", true},
        {"gold", "answer ok", "gold.1", true},
        {"Logo 1.5 gold", "answer ok", "Logo 1.5 gold.1", true}, // only a number at the end gives way
        {"sign", "answer cancel", "sign", false},
        {"sign", "answer 1003=a?b ok\nanswer 1003=gold ok\nanswer 1003=brass ok", "brass", true},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.typed);
        char name[256];
        std::strcpy(name, c.typed);
        bool accepted = false;
        play([&] { accepted = checkNewName(name, MaterialSwatch); }, c.script);
        EXPECT_EQ(accepted, c.accepted);
        EXPECT_STREQ(name, c.name);
    }
}

TEST(ReadSceneBlock, TellsWhetherTheSceneIsWhole)
{
    const TestApplication application;
    const std::pair<const char*, bool> cases[] = {
        {"begin MaterialX\nname \"defaultMtl\"\nend MaterialX\nend SceneX\n", true},
        {"begin MaterialX\nname \"defaultMtl\"\nend MaterialX\n", false},
        {"begin MaterialX\nname \"defaultMtl\"\n", false},
        {"begin Nothing\nend SceneX\n", false},
    };
    for (const auto& [text, whole] : cases) {
        AFile file(application.path("scene").c_str());
        file.openWrite();
        file.write(text, int(std::strlen(text)));
        file.close();
        file.openRead();
        SceneX outer, scene;
        AFileIO io(&outer);
        io.setInput(&file);
        EXPECT_EQ(readSceneBlock(io, scene), whole) << text;
        if (whole) {
            EXPECT_TRUE(scene.findMaterial("defaultMtl")->keep);
        }
    }
}
