// The Material Editor, as a user works with it.
#include "panels/material_panel.h"

#include "../tools/typed_text.h"
#include "anim/anim_globals.h"

#include "document/member_names.h"
#include "document/object_manager.h"
#include "document/scene_merge.h"
#include "panel_undo.h"
#include "panels/material_dialogs.h"
#include "scene/image_map.h"
#include "scene/light.h"
#include "scene/primitive_object.h"
#include "swatches/material_manager.h"
#include "swatches/material_style.h"

#include <fstream>
#include <map>
#include <set>

namespace
{

struct MaterialEditor : TestApplication {
    MaterialX& material() const { return *panel.style()->material(); }
    void wear() const // on a ball: only then it is saved with the scene
    {
        scene().select(ObjectP::makeSphere(&scene(), "ball", 50));
        app->trackManager->addTracksForOrphanObjects();
        app->objectManager->setPartMaterialOfSelection(0, material().ref());
    }

    TestDialog window{{0, 0, 325, 268}};
    VolmoMaterialPanel panel{{0, 0, 325, 268}, &window};
};

}

TEST(MaterialPanel, EachActionIsOneStep)
{
    MaterialEditor editor;
    editor.wear();
    const struct {
        const char* script;
        int steps;
    } cases[] = {
        {"click id:14 10 16", 0}, // on the handle
        {"drag id:14 10 16 60 16 3", 1},
        {"hold Shift\ndrag id:12 60 16 90 16 3\nlet Shift", 1},
        {"drag id:11 60 16 90 16 3\ndrag id:11 90 16 60 16 3", 2},
        {"answer color=255,0,0 ok\nclick id:5", 1},
        {"answer cancel\nclick id:5", 0},
        {"click id:34", 1},
        {"click id:32", 0}, // is chosen
        {"click id:1\ntype \"Brass\"\nkey Enter", 1},
        {"click id:1\ntype \"Brass\"\nkey Escape", 0},
        {"click id:1\nkey Tab", 0},
        {"click id:9\nclick id:3", 0}, // no image to use
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.script);
        EXPECT_EQ(stepsRecordedBy(editor, c.script), c.steps);
        editor.panel.reloadMaterial();
    }
}

// What becomes of a material when the editor goes on to another one
TEST(MaterialPanel, KeepsWhatWouldBeMissed)
{
    const char* const edit = "drag id:14 10 16 60 16 3";
    const std::string leave = "choose id:2 \"New Material\"\n";
    const struct {
        std::string script;
        bool worn, stays, inBin;
    } cases[] = {
        {leave, false, false, false},
        {edit + ("\n" + leave) + "expect \"*permanently removed*\" text active\nanswer No", false, false, false},
        {edit + ("\n" + leave) + "answer Yes", false, true, true},
        {edit + std::string("\nchoose id:2 \"Duplicate Material\"\nanswer Yes"), false, true, true},
        {edit + ("\n" + leave), true, true, false},
        {leave, true, true, false},
        {edit + std::string("\nchoose id:2 \"Duplicate Material\"\n") + leave, true, true, false},
        {edit + std::string("\nchoose id:2 \"Save Material To Bin\"\n") + leave, false, true, true},
        {edit + std::string("\nchoose id:2 \"Save Material To Bin\"\nchoose id:2 \"Duplicate Material\"\n") + leave,
         false, true, true}, // the copy isn't missed
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.script);
        MaterialEditor editor;
        const std::string name = editor.material().name();
        if (c.worn)
            editor.wear();
        play(c.script);
        clearUndoHistory(&editor.scene()); // which keeps members, too
        editor.app->sceneManager->updateScene();
        const MaterialX* left = editor.scene().findMaterial(name.c_str());
        ASSERT_EQ(left && left != &editor.material(), c.stays);
        const VolmoStyle* preset = left ? editor.app->materialManager->styleForMaterial(*left) : nullptr;
        EXPECT_EQ(preset && preset->binRow() >= 0, c.inBin);
    }
}

// Undo keeps the style of a deleted title, and the style its material. That one would be missed all the same.
TEST(MaterialPanel, KeepsTheMaterialOfADeletedTitle)
{
    MaterialEditor editor;
    VolmoObjectManager& objects = *editor.app->objectManager;
    VolmoMaterialManager& materials = *editor.app->materialManager;
    typeText("A", textAttr("Liberation Sans", 90), true);
    play("drag id:14 10 16 60 16 3");
    const NamedRef worn = editor.material().ref();
    objects.setPartMaterialOfSelection(0, worn);
    objects.deleteSelection(false);
    play("choose id:2 \"New Material\"\nexpect \"*permanently removed*\" text active\nanswer Yes");
    const VolmoStyle* swatch = materials.styles.findByName(worn);
    ASSERT_TRUE(swatch && swatch->binRow() >= 0);
    materials.selectUnusedStyles();
    EXPECT_TRUE(swatch->selection());

    editor.app->sceneManager->undo();
    materials.selectUnusedStyles();
    EXPECT_FALSE(swatch->selection());
}

// Undo passes over the steps of a material that is gone, and its name is free.
TEST(MaterialPanel, ForgetsWhatIsGone)
{
    MaterialEditor editor;
    SceneX& scene = editor.scene();
    LightX& light = *scene.lightAt<LightX>(1);
    const double before = light.getIntensity();
    recordUndoChangeOne(&light, true);
    light.setIntensity(before / 2);
    play("drag id:14 10 16 60 16 3\nclick id:1\ntype \"Brass\"\nkey Enter\nchoose id:2 \"New Material\"\nanswer No");
    EXPECT_FALSE(sceneHasName(&scene, "Brass"));
    for (int i = 0; i < 2; i++) {
        editor.app->sceneManager->undo();
        EXPECT_EQ(light.getIntensity(), before);
        editor.app->sceneManager->redo();
        EXPECT_EQ(light.getIntensity(), before / 2);
        editor.app->sceneManager->redo(); // nothing is left
    }

    // One that was worn has a preset without a cell.
    editor.wear();
    play("click id:1\ntype \"Brass\"\nkey Enter\nchoose id:2 \"New Material\"");
    EXPECT_TRUE(scene.findMaterial("Brass"));
    editor.app->objectManager->deleteSelection(false);
    editor.app->sceneManager->updateScene();
    EXPECT_TRUE(scene.findMaterial("Brass")); // undo would need it
    clearUndoHistory(&scene);
    editor.app->sceneManager->updateScene();
    EXPECT_FALSE(sceneHasName(&scene, "Brass"));
}

// Undo of an edit that nobody sees goes on to the step that the material is kept for.
TEST(MaterialPanel, UndoFindsAnEarlierMaterialAsItWas)
{
    MaterialEditor editor;
    VolmoObjectManager& objects = *editor.app->objectManager;
    editor.wear();
    const MaterialX& worn = editor.material();
    const std::string name = worn.name();
    objects.setPartMaterialOfSelection(0, editor.scene().reference("defaultMtl"));
    play("drag id:14 10 16 60 16 3\nchoose id:2 \"New Material\"\nanswer No");
    for (int i = 0; i < 2; i++) {
        editor.app->sceneManager->undo();
        EXPECT_EQ(objects.partMaterial(0)->name(), name);
        EXPECT_EQ(worn.getTransparency(), 0);
        editor.app->sceneManager->redo();
        EXPECT_STREQ(objects.partMaterial(0)->name(), "defaultMtl");
        editor.app->sceneManager->redo(); // unseen
    }
}

TEST(MaterialPanel, WellsTakeImagesThatCanBeRead)
{
    MaterialEditor editor;
    char pixel[] = {0, 0, 2, 0, 0, 0, 0, 0, 0, 0, 0, 0, 1, 0, 1, 0, 24, 0, 0, 0, '\xFF'}; // a red one
    const auto store = [&] { std::ofstream(editor.folder / "red.tga", std::ios::binary).write(pixel, sizeof pixel); };
    store();
    std::ofstream(editor.folder / "broken.tga") << "no picture";
    const std::string choose = "click id:20\nanswer folder=" + editor.folder.string() + " type=3 file=";
    const auto imageName = [&] {
        const ImageMap* map = editor.material().getBumpMap();
        return map ? std::filesystem::path(plat::toLinux(map->getImagePath()->text())).filename().string() : "";
    };

    play("drag id:13 66 16 90 16 3\nexpect \"*select a Bump Map*\" text active\nanswer OK");
    EXPECT_GT(editor.material().getBumpDepth(), 0);
    play(choose + "red.tga ok\nexpect \"pixel 255 0 0\" pixel id:20 18 16");
    EXPECT_EQ(imageName(), "red.tga");
    EXPECT_TRUE(editor.panel.style()->isMapEnabled(MaterialX::BumpMap));
    play(choose + "broken.tga ok\nexpect \"*Unable to open*\" text active\nanswer OK\n"
                  "expect \"pixel 255 0 0\" pixel id:20 18 16");
    EXPECT_EQ(imageName(), "red.tga");
    play("click id:22");
    EXPECT_FALSE(editor.panel.style()->isMapEnabled(MaterialX::BumpMap));
    play("click id:20\nanswer cancel\nchoose id:2 \"Clear Map\"");
    EXPECT_EQ(imageName(), "");
    editor.app->sceneManager->undo();
    EXPECT_EQ(imageName(), "red.tga");

    // Chosen again, it is read again.
    const auto green = [&] {
        ColorF color;
        const bool isThere = editor.material().getBumpMap()->samplePixel(0, 0, 0, color);
        return isThere ? color.g : -1;
    };
    EXPECT_EQ(green(), 0);
    std::filesystem::remove(editor.folder / "red.tga");
    checkSceneImages(&editor.scene(), false);
    EXPECT_EQ(green(), -1);
    for (const int level : {51, 255}) {
        pixel[19] = char(level);
        store();
        play(choose + "red.tga ok");
        EXPECT_NEAR(green(), level / 255., 0.01);
    }
}

TEST(MaterialPanel, ShadingsEnableWhatTheyShow)
{
    MaterialEditor editor;
    for (const MaterialX::Map map : {MaterialX::ColorMap, MaterialX::SpecularMap, MaterialX::BumpMap,
                                     MaterialX::TransparencyMap, MaterialX::ReflectionMap})
        editor.panel.style()->setMap(map, "|ExtMap 1", nullptr); // without one it can't be switched on
    editor.panel.update(0);
    const struct {
        const char *label, *disabled;
    } cases[] = {
        {"Standard Color", "10 19 23 27 31 39 "},
        {"Absolute Color", "10 11 12 13 15 16 18 19 20 22 23 27 28 30 31 39 "},
        {"Cartoon Color", "10 19 23 27 31 39 "},
        {"Matte Color", "5 6 7 9 10 11 12 13 14 15 16 18 19 20 22 23 24 26 27 28 30 31 39 "},
        {"Hidden Line", "10 19 23 27 31 "},
    };
    for (const auto& c : cases) {
        play(std::string("click \"text:") + c.label + "\"");
        std::set<int> disabled;
        for (const qvWindow* child : editor.panel.children())
            if (const auto* control = dynamic_cast<const qvControl*>(child); control && control->isDisabled())
                disabled.insert(control->childId());
        std::string ids;
        for (const int id : disabled)
            ids += std::to_string(id) + " ";
        EXPECT_EQ(ids, c.disabled) << c.label;
    }
}

// Also when the editor has gone on to another material
TEST(MaterialPanel, SwatchFilesFollowUndo)
{
    MaterialEditor editor;
    const auto files = [&] {
        FilePath path;
        VolmoSceneManager::swatchPath(MaterialSwatch, "Brass", path);
        std::map<std::string, std::string> texts;
        for (const auto& file :
             std::filesystem::directory_iterator(std::filesystem::path(plat::toLinux(path)).parent_path())) {
            std::ifstream text(file.path(), std::ios::binary);
            texts[file.path().filename()] = {std::istreambuf_iterator<char>(text), {}};
        }
        return texts;
    };
    play("choose id:2 \"Save Material To Bin\"\nclick id:1\ntype \"Brass\"\nkey Enter");
    const auto before = files();
    EXPECT_TRUE(before.count("Brass.qvm"));
    play("click id:1\ntype \"bronze\"\nkey Enter\nclick id:1\ntype \"Bronze\"\nkey Enter\n"
         "answer color=200,100,50 ok\nclick id:5\nchoose id:2 \"New Material\"");
    const auto after = files();
    EXPECT_EQ(after.size(), before.size());
    EXPECT_TRUE(after.count("Bronze.qvm"));
    for (int i = 0; i < 3; i++)
        editor.app->sceneManager->undo();
    EXPECT_TRUE(files() == before);
    for (int i = 0; i < 3; i++)
        editor.app->sceneManager->redo();
    EXPECT_TRUE(files() == after);
}

// Presets may go while the panel shows them.
TEST(MaterialPanel, GoesOnWithoutItsPreset)
{
    MaterialEditor editor;
    editor.app->materialManager->styles.deleteAll();
    play("click id:1\ntype \"Brass\"\nkey Enter\nclick id:3\ndrag id:14 10 16 60 16 3");
    EXPECT_NEAR(editor.material().getTransparency(), 0.44, 0.1) << "of a new material";
}

TEST(MaterialPanel, DialogsSetLinesAndMovies)
{
    MaterialEditor editor;
    MaterialX& material = editor.material();
    material.setLineWidth2(7);
    play("click \"text:Hidden Line\"\nclick id:39\ntype \"3\"\nclick id:4\nclick id:5\n"
         "click id:6\nanswer color=255,0,0 ok\nclick text:OK");
    EXPECT_EQ(material.getLineWidth(), 3);
    EXPECT_EQ(material.getLineWidth2(), 7);
    EXPECT_FALSE(material.getRespondToLighting());
    EXPECT_TRUE(material.getUseHiddenFillMaterial());
    EXPECT_EQ(material.getHiddenFillColor().g, 0);
    play("click id:39\ntype \"999\"\nclick text:Cancel");
    EXPECT_EQ(material.getLineWidth(), 3);
    play("click id:39\ntype \"999\"\nkey Enter");
    EXPECT_EQ(material.getLineWidth(), 20);

    ImageMap movie(&editor.scene(), "movie");
    movie.startTime = 1.005; // between two frames
    const auto edit = [&](const char* script) {
        VolmoTextureOptionsDialog dialog(movie);
        play([&] { dialog.run(); }, script);
        return movie.startTime;
    };
    EXPECT_EQ(edit("click \"text:Hold Last Frame\"\nclick text:OK"), 1.005);
    EXPECT_TRUE(movie.holdLastFrame);
    EXPECT_EQ(edit("type \"soon\"\nclick text:OK"), 1.005);
    EXPECT_EQ(edit("type \"2:00\"\nkey Enter"), 2);
    EXPECT_LT(edit("type \"-1\"\nkey Enter"), 0); // the movie stands still
    EXPECT_EQ(edit("type \"0\"\nkey Enter"), 0);  // and moves again
    movie.startTime = 1.5;
    editor.scene().animGlobals()->setDisplayAsFrames(true);
    EXPECT_EQ(edit("expect \"45\" text id:3\nclick text:OK"), 1.5);
}
