// Logos from Illustrator files, from the dialog to undo.
#include "../tools/typed_text.h"
#include "application.h"
#include "core/file.h"
#include "core/folders.h"
#include "document/object_manager.h"
#include "document/prefs.h"
#include "document/undo.h"
#include "modeling/extruded_object.h"
#include "modeling/outline_profiles.h"
#include "modeling/profile_sequence.h"
#include "panels/bevel_menus.h"
#include "panels/object_panel.h"
#include "play.h"
#include "scene/material.h"
#include "scene/primitive_object.h"
#include "scene/scene.h"
#include "text_files.h"
#include "timeline/track_manager.h"

namespace
{

const char square[] = "0 1 1 0 k\n100 100 m\n200 100 l\n200 200 l\n100 200 l\n100 100 l\nf\n";
const char wide[] = "0 0 0 1 k\n900 100 m\n1300 100 l\n1300 200 l\n900 200 l\n900 100 l\nf\n";

std::string layer(const char* name, const std::string& paths)
{
    return "%AI5_BeginLayer\n1 Lb\n(" + std::string(name) + ") Ln\n" + paths + "LB\n%AI5_EndLayer--\n";
}

struct VectorObjects : testing::Test {
    TestApplication test;
    VolmoObjectManager& manager = *test.app->objectManager;
    SceneX& scene = test.scene();
    TestDialog window;
    VolmoObjectPanel panel{{0, 0, 325, 300}, &window};

    VectorObjects()
    {
        write(
            "logo.ai",
            layer("Red", square) +
                layer("Lines", "1 0 0 0 K\n300 300 m\n400 300 l\n400 350 l\nS\n300 400 m\n400 400 l\n400 500 l\nS\n"));
        write("wide.ai", layer("Red", wide));
        write("empty.ai", layer("Red", "300 300 m\n400 300 l\nn\n"));
    }
    void write(const char* name, const std::string& drawing)
    {
        TextFiles::write(test.folder / name, "%!PS-Adobe-3.0\n%%EndSetup\n" + drawing + "%%PageTrailer\n");
    }
    std::string answer(const char* name) { return "answer folder=" + test.path("") + " file=" + name + " ok\n"; }

    ObjectX& object(int i = 0) { return *scene.objectAt<ObjectX>(i); }
    // Where its outline lies in the world, in whole units
    std::string place(int i = 0)
    {
        object(i).geometry(PreviewQuality); // moves the pivot
        const Box2 outline = object(i).profile()->bounds();
        const Box3 box =
            transformBox({outline.xmin, outline.xmax, outline.ymin, outline.ymax, 0, 0}, object(i).worldMatrix());
        char text[100];
        std::snprintf(text, sizeof text, "%.0f..%.0f %.0f..%.0f", box.xmin, box.xmax, box.ymin, box.ymax);
        return text;
    }
};

}

TEST_F(VectorObjects, OpenedWithColoursAndTakenBackInOneStep)
{
    const auto open = [&] { EXPECT_EQ(manager.openIllustratorFile(true, 0, false, nullptr), 0); };
    play(open, "answer 1006=on folder=" + test.path("") + " file=logo.ai ok");
    ASSERT_EQ(scene.objectCount(), 3);
    EXPECT_STREQ(object().name(), "Object 1");
    EXPECT_EQ(manager.selectedObjectCount(), 3);
    EXPECT_EQ(object(2).relatedKey(), object().relatedKey());
    const std::string opened = place();
    EXPECT_TRUE(opened.starts_with("-150..-50 ")) << opened; // the drawing is 300 wide

    const ObjectXStyle &filled = *object().style(), &line = *object(1).style();
    EXPECT_EQ(filled.partMask(), ObjectXStyle::AllParts);
    EXPECT_EQ(line.partMask(), PerimeterPart | HolePart);
    EXPECT_EQ(filled.material(0, true)->getDiffuse(), (ColorF{1, 0, 0, 1}));
    EXPECT_EQ(line.material(0, true)->getDiffuse(), (ColorF{0, 1, 1, 1}));
    EXPECT_EQ(object(2).style()->material(0, true), line.material(0, true)) << "its colour wasn't set again";

    EXPECT_EQ(undoLastStep(&scene), ObjectMember);
    EXPECT_EQ(scene.objectCount(), 0);
    undoLastStep(&scene);
    EXPECT_EQ(scene.objectCount(), 0);
    redoNextStep(&scene);
    ASSERT_EQ(scene.objectCount(), 3);
    EXPECT_EQ(place(), opened);
    EXPECT_GT(object().geometry(PreviewQuality)->polygonCount(), 0);

    // "Reset" leads back there, also for a copy.
    for (int i : {0, 3}) {
        scene.select(&object(i));
        object(i).transform().setTranslation({70, 80, 90});
        object(i).transform().setRotation({0, 0, 30});
        test.finishMove();
        manager.resetSelectionTransforms();
        test.finishMove();
        EXPECT_EQ(place(i), opened) << i;
        manager.duplicateSelection(nullptr);
    }
}

// Two letters on a plate, cut by a mask: all can be seen, whatever colours the user gives them.
TEST_F(VectorObjects, CoverWhatIsBeforeThemOnThePage)
{
    const std::string mask = "90 90 m\n210 90 l\n210 210 l\nn\n";
    const std::string letters = "110 110 m\n140 110 l\n140 190 l\nf\n160 110 m\n190 110 l\n190 190 l\nf\n";
    write("badge.ai", layer("Red", square + ("q\n" + mask + letters + "Q\n")));
    ASSERT_EQ(manager.importIllustrator(test.path("badge.ai").c_str(), {}, false), 0);
    ASSERT_EQ(scene.objectCount(), 4);
    const auto height = [&](int i) { return object(i).transform().translation().z; };
    EXPECT_LT(height(1), height(0)) << "a mask covers nothing";
    EXPECT_EQ(height(3), height(2)) << "side by side";
    const double above = height(2) - height(0);
    EXPECT_GT(above, 0);
    panel.update(0);
    play("click class:VolmoObjectPanel 9 154\nclick id:19\nkey ctrl+a\ntype 30\nkey Enter"); // opens the pane with Z
    EXPECT_NEAR(height(0), 30, 0.1);
    EXPECT_NEAR(height(2) - height(0), above, 1e-6) << "together";
    object(2).transform().setTranslation({0, 0, 50});
    play("click id:20"); // "Reset" below the position
    EXPECT_NEAR(height(2) - height(0), above, 1e-6) << "flat again, and still to be seen";

    typeText("A", textAttr("Liberation Sans", 20), true);
    ASSERT_EQ(scene.objectCount(), 5);
    object(4).transform().setTranslation({0, 0, 50});
    scene.select(&object(0));
    for (int i = 1; i < 5; i++)
        scene.toggleSelect(&object(i));
    play("click id:19\nkey ctrl+a\ntype 10\nkey Enter");
    EXPECT_GT(height(4), height(2)) << "a title that stood before it";
    EXPECT_NEAR(height(4), 10, 0.2);
}

// What is done to one shape, or to a copy, brings it into no other one's plane.
TEST_F(VectorObjects, KeepTheirOrder)
{
    const std::string plate = "110 110 m\n190 110 l\n190 190 l\nf\n", letter = "150 120 m\n180 120 l\n180 150 l\nf\n";
    write("badge.ai", layer("Red", square + plate + letter));
    ASSERT_EQ(manager.importIllustrator(test.path("badge.ai").c_str(), {}, false), 0);
    ASSERT_EQ(scene.objectCount(), 3);
    const auto height = [&](int i) { return object(i).transform().translation().z; };
    const double first = height(2);
    EXPECT_GT(first, height(1));
    scene.select(&object(2));
    panel.update(0);
    play("click class:VolmoObjectPanel 9 154\nclick id:19\nkey ctrl+a\ntype 30\nkey Enter");
    EXPECT_NEAR(height(2), 30, 1e-6);
    play("click id:19\nkey ctrl+a\ntype 0\nkey Enter");
    EXPECT_EQ(height(2), first) << "put back";
    play("click id:19\nkey ctrl+a\ntype 0.05\nkey Enter");
    EXPECT_EQ(height(2), 0.05) << "before the others, as the user wants";
    manager.centerSelection(false);
    EXPECT_EQ(height(2), first) << "centred";
    for (int i : {0, 1})
        scene.toggleSelect(&object(i));
    manager.duplicateSelection(nullptr);
    ASSERT_EQ(scene.objectCount(), 6);
    manager.centerSelection(false);
    for (int i : {3, 4, 5})
        EXPECT_GT(height(i), first) << "before the whole original";
    const double highest = height(5);
    ASSERT_EQ(manager.importIllustrator(test.path("badge.ai").c_str(), {}, false), 0);
    for (int i : {6, 7, 8})
        EXPECT_GT(height(i), highest) << "before what was there";

    panel.update(0);
    play("click id:22\nkey ctrl+a\ntype 40\nkey Enter");
    const auto place = [&](int i) { return object(i).transform().matrix().translation(); };
    EXPECT_NE(object(8).transform().rotation().y, 0);
    EXPECT_LT(length(place(8) - place(6)), 0.1) << "turned as a whole";
}

// The heights within it can be seen in the panel.
TEST_F(VectorObjects, KeepTheirOrderInALargeLogo)
{
    std::string drawing;
    for (int i = 0; i < 30; i++)
        drawing += wide;
    write("tower.ai", layer("Red", drawing));
    ASSERT_EQ(manager.importIllustrator(test.path("tower.ai").c_str(), {}, false), 0);
    ASSERT_EQ(scene.objectCount(), 30);
    const auto height = [&](int i) { return object(i).transform().translation().z; };
    const double highest = height(29);
    manager.duplicateSelection(nullptr);
    object(59).transform().setTranslation(object(59).transform().translation() + Vec3(0, 0, 0.5));
    const double above = height(59) - height(58);
    manager.centerSelection(false);
    EXPECT_GT(height(30), highest) << "the whole copy lies before the original";
    EXPECT_NEAR(height(59) - height(58), above, 1e-9) << "as the user wants";

    scene.select(&object(29));
    panel.update(0);
    play("click class:VolmoObjectPanel 9 154\nclick id:19\nkey ctrl+a\ntype 30\nkey Enter");
    play("click id:19\nkey ctrl+a\ntype 0\nkey Enter");
    EXPECT_EQ(height(29), highest) << "put back";
}

// A letter was brought forward, moved aside and made thicker.
TEST_F(VectorObjects, ReliefsStayWhole)
{
    write("badge.ai", layer("Red", square + std::string("110 110 m\n140 110 l\n140 190 l\nf\n")));
    ASSERT_EQ(manager.importIllustrator(test.path("badge.ai").c_str(), {}, false), 0);
    ASSERT_EQ(scene.objectCount(), 2);
    Transform &plate = object(0).transform(), &letter = object(1).transform();
    letter.setTranslation(letter.translation() + Vec3(6, 0, 8));
    letter.setScale({1, 1, 2});
    const auto way = [&] { // from the letter's place on the plate
        Matrix4 back;
        invertMatrix(back, plate.matrix());
        return letter.origin() * letter.matrix() * back - letter.origin();
    };
    panel.update(0);
    play("click class:VolmoObjectPanel 9 154"); // opens the pane with the fields
    for (const char* edit :
         {"click id:25\nkey ctrl+a\ntype 50", "click id:22\nkey ctrl+a\ntype 60", "click id:17\nkey ctrl+a\ntype 30",
          "click id:19\nkey ctrl+a\ntype 20", "click id:24", "click id:22\nkey ctrl+a\ntype 40"}) {
        play(std::string(edit) + "\nkey Enter");
        EXPECT_LT(length(way() - Vec3(6, 0, 8)), 0.1) << edit;
        EXPECT_NEAR(letter.scale().z, 2, 1e-6) << edit;
    }
    play("click id:20");
    EXPECT_LT(length(way()), 0.1) << "back on the turned plate";

    for (Transform* place : {&plate, &letter}) { // as older scenes have them: each turned for itself
        *place = Transform();
        place->setOrigin(place == &plate ? Vec3(50, 50, 0) : Vec3(20, 50, 0));
        place->setRotation({0, 50, 0});
    }
    play("click id:22\nkey ctrl+a\ntype 0\nkey Enter");
    EXPECT_LT(length(way()), 0.1) << "and back in the same way";
}

TEST_F(VectorObjects, WordsTurnAboutTheirMiddle)
{
    write("word.ai", layer("Red", square + std::string("300 100 m\n400 100 l\n400 200 l\n300 200 l\nf\n")));
    ASSERT_EQ(manager.importIllustrator(test.path("word.ai").c_str(), {}, false), 0);
    const std::string first = place(0), last = place(1);
    panel.update(0);
    play("click class:VolmoObjectPanel 9 154\nclick id:22\nkey ctrl+a\ntype 180\nkey Enter");
    EXPECT_EQ(place(0), last);
    EXPECT_EQ(place(1), first);
}

// Parts are changed alone, then the same field is set for all. The letters are in their places on the plate again.
TEST_F(VectorObjects, ComeHomeByTypedNumbers)
{
    const std::string letters = "110 110 m\n130 110 l\n130 190 l\nf\n140 110 m\n160 110 l\n160 190 l\nf\n"
                                "170 110 m\n190 110 l\n190 190 l\nf\n";
    write("ground.ai", layer("Red", square));
    write("letters.ai", layer("Red", letters));
    write("badge.ai", layer("Red", square + letters));
    const auto typed = [](int id, const char* number) {
        return "click id:" + std::to_string(id) + "\nkey ctrl+a\ntype " + number + "\nkey Enter\n";
    };
    const std::string raise = "click id:10019 7 3\n", lower = "click id:10019 7 13\n";
    const std::vector<const char*> badge{"badge.ai"}, twoDrawings{"ground.ai", "letters.ai"};
    const struct {
        const char* what;
        std::vector<const char*> files;
        std::vector<int> alone;
        std::string edit, then;
        double height = 0; // of the letters
    } cases[] = {
        {"the first one was tilted", badge, {0}, typed(23, "20"), typed(23, "0")},
        {"another one", badge, {3}, typed(23, "20"), typed(23, "0")},
        {"two as one", badge, {2, 3}, typed(23, "20"), typed(23, "0")},
        {"the first one was sized", badge, {0}, typed(25, "200"), typed(25, "100")},
        {"the plate was raised", badge, {0}, typed(19, "50"), typed(19, "0")},
        {"so was that of two drawings", twoDrawings, {0}, typed(19, "50"), typed(19, "0")},
        {"two drawings of one page", twoDrawings, {}, "", typed(22, "40")},
        {"the plate lies", badge, {0}, typed(21, "90"), typed(22, "30") + typed(22, "0") + typed(21, "0")},
        {"raised letters, by the arrows", badge, {1, 2, 3}, raise, lower + raise, 10},
    };
    panel.update(0);
    for (const auto& c : cases) {
        const int first = scene.objectCount();
        for (const char* name : c.files)
            ASSERT_EQ(manager.importIllustrator(test.path(name).c_str(), {.moveToCenter = false}, false), 0);
        const auto edit = [&](const std::vector<int>& parts, const std::string& script) {
            scene.select(nullptr);
            for (int i : parts)
                scene.toggleSelect(&object(first + i));
            panel.update(0);
            play(script);
        };
        if (!first)
            edit({0}, "click class:VolmoObjectPanel 9 154"); // opens the pane with the fields
        if (!c.alone.empty())
            edit(c.alone, c.edit);
        edit({0, 1, 2, 3}, c.then);
        Matrix4 back;
        invertMatrix(back, object(first).transform().matrix());
        for (int i : {1, 2, 3})
            for (const Vec3& p : {Vec3(110, 110, 0), Vec3(190, 190, 0)}) {
                const Vec3 way = p * object(first + i).transform().matrix() * back - p;
                EXPECT_LT(std::hypot(way.x, way.y), 1e-3) << c.what << i;
                EXPECT_GT(way.z, c.height) << c.what << i;
                EXPECT_LT(way.z, c.height + 0.1) << c.what << i;
            }
    }
}

// Also with a hidden part. Wheels alone turn each for itself, also when a logo is selected with them.
TEST_F(VectorObjects, AModelTurnsAsOne)
{
    TextFiles::write(test.folder / "car.obj", "g body\nv 0 0 0\nv 90 0 0\nv 0 50 9\nf 1 2 3\n"
                                              "g roof\nv 0 50 0\nv 50 50 0\nv 0 80 9\nf 4 5 6\n"
                                              "g front\nv 0 0 0\nv 9 0 0\nv 9 9 9\nf 7 8 9\n"
                                              "g back\nv 80 0 0\nv 90 0 0\nv 80 9 9\nf 10 11 12\n");
    write("badge.ai", layer("Red", square + std::string("110 110 m\n140 110 l\n140 190 l\nf\n")));
    ASSERT_EQ(manager.importModel(test.path("car.obj").c_str(), FormatOBJ, false, 1), 0);
    ASSERT_EQ(manager.importIllustrator(test.path("badge.ai").c_str(), {.moveToCenter = false}, false), 0);
    ASSERT_EQ(scene.objectCount(), 6);
    const auto place = [&](int i) -> Transform& { return scene.objectAt(i)->transform(); };
    const auto distance = [&](int i, int j) {
        return length(place(j).origin() * place(i).matrix() - place(j).origin() * place(j).matrix());
    };
    const auto set = [&](const std::vector<int>& parts, int id, const std::string& number) {
        scene.select(nullptr);
        for (int i : parts)
            scene.toggleSelect(scene.objectAt(i));
        panel.update(0);
        play("click id:" + std::to_string(id) + "\nkey ctrl+a\ntype " + number + "\nkey Enter");
    };
    scene.select(scene.objectAt(0));
    panel.update(0);
    play("click class:VolmoObjectPanel 9 154"); // opens the pane with the fields
    set({2, 3, 4, 5}, 22, "40");
    EXPECT_EQ(place(3).translation(), Vec3());
    EXPECT_LT(distance(4, 5), 0.1);

    scene.select(scene.objectAt(1));
    manager.setSelectionEnabled(false);
    set({0, 2, 3}, 22, "90");
    EXPECT_LT(distance(0, 2) + distance(0, 3), 1e-3);
    set({0, 2}, 17, "50");
    EXPECT_LT(distance(0, 2), 1e-3) << "they move as one";

    scene.select(nullptr);
    for (int i = 0; i < scene.objectCount(); i++) { // all as one
        scene.toggleSelect(scene.objectAt(i));
        place(i).setMatrix(Matrix4().setEulerRotation(0, 0, 30));
    }
    test.finishMove();
    set({2, 4, 5}, 22, "40");
    EXPECT_LT(distance(4, 5), 0.1);
}

// All was turned as one. Then letters above each other have one place, and the shapes of the logo lie a hair apart.
TEST_F(VectorObjects, GoOnAsOneWithATitle)
{
    typeText("A\rA\rAB", textAttr("Liberation Sans", 20), false);
    write("badge.ai", layer("Red", square + std::string("110 110 m\n140 110 l\n140 190 l\nf\n")));
    ASSERT_EQ(manager.importIllustrator(test.path("badge.ai").c_str(), {.moveToCenter = false}, false), 0);
    ASSERT_EQ(scene.objectCount(), 6);
    const auto place = [&](int i) -> Transform& { return scene.objectAt(i)->transform(); };
    scene.select(nullptr);
    for (int i = 0; i < 6; i++) {
        scene.toggleSelect(scene.objectAt(i));
        scene.objectAt(i)->geometry(PreviewQuality); // moves the pivot
        place(i).setMatrix(place(i).matrix() * Matrix4().setEulerRotation(0, 30, 0));
    }
    panel.update(0);
    play("click class:VolmoObjectPanel 9 154\nclick id:21\nkey ctrl+a\ntype 60\nkey Enter");
    EXPECT_NEAR(place(0).rotation().x, 60, 1e-6);
    for (int i = 1; i < 6; i++)
        for (const Vec3& p : {Vec3(), Vec3(100, 0, 0), Vec3(0, 100, 0)})
            EXPECT_LT(length(p * place(i).matrix() - p * place(0).matrix()), 0.1) << i;
}

// One shape was turned, sized and moved before.
TEST_F(VectorObjects, WholesComeBack)
{
    write("word.ai", layer("Red", square + std::string("300 100 m\n400 100 l\n400 200 l\n300 200 l\nf\n")));
    ASSERT_EQ(manager.importIllustrator(test.path("word.ai").c_str(), {}, false), 0);
    const std::string first = place(0), last = place(1);
    Transform& moved = object(1).transform();
    moved.setRotation({0, 0, 30});
    moved.setScale({2, 3, 1});
    moved.setTranslation(moved.translation() + Vec3(300, 0, 0));
    const Matrix4 before = moved.matrix();
    const auto set = [&](int id, const char* value) {
        play("click id:" + std::to_string(id) + "\nkey ctrl+a\ntype " + value + "\nkey Enter");
    };
    panel.update(0);
    play("click class:VolmoObjectPanel 9 154");
    const std::pair<int, const char*> edits[] = {{25, "200"}, {22, "60"}, {22, "0"}, {25, "100"}};
    for (const auto& [id, value] : edits)
        set(id, value);
    for (const Vec3& p : {Vec3(), Vec3(100, 0, 0), Vec3(0, 100, 0), Vec3(0, 0, 100)})
        EXPECT_LT(length(p * moved.matrix() - p * before), 1e-6) << "typed there and back";

    for (int axis : {25, 26})
        set(axis, "-100");
    set(22, "60");
    play("click id:20\nclick id:24\nclick id:28"); // the three resets
    EXPECT_EQ(place(0), first);
    EXPECT_EQ(place(1), last);
    EXPECT_LT(length(moved.rotation()), 1e-6);

    object(0).transform().setRotation({0, 0, 30}); // alone: the other one stays
    play("click id:24");
    EXPECT_EQ(place(0), first);
    EXPECT_EQ(place(1), last);

    object(0).transform().setRotation({0, 30, 0});
    set(27, "300");
    EXPECT_LT(std::abs(object(1).transform().translation().z), 1e-6) << "in line with it";
}

TEST_F(VectorObjects, TurnedWholesComeBack)
{
    write("word.ai", layer("Red", square + std::string("300 100 m\n400 100 l\n400 200 l\n300 200 l\nf\n") +
                                      "500 100 m\n600 100 l\n600 200 l\n500 200 l\nf\n"));
    ASSERT_EQ(manager.importIllustrator(test.path("word.ai").c_str(), {}, false), 0);
    const std::string first = place(0), second = place(1);
    const auto set = [&](int id, const char* value) {
        play("click id:" + std::to_string(id) + "\nkey ctrl+a\ntype " + value + "\nkey Enter");
    };
    panel.update(0);
    play("click class:VolmoObjectPanel 9 154");
    object(0).transform().setRotation({0, 0, -89}); // alone
    const Vec3 middle = object(1).transform().translation();
    set(23, "60");
    EXPECT_LT(length(object(1).transform().translation() - middle), 20) << "they turn about their middle";
    play("click id:24");
    EXPECT_EQ(place(0), first);

    set(22, "60");
    scene.select(&object(0));
    panel.update(0);
    set(22, "0");
    object(2).transform().setTranslation(object(2).transform().translation() + Vec3(0, 50, 0));
    manager.selectByVisibility(true);
    panel.update(0);
    play("click id:24");
    EXPECT_EQ(place(0), first) << "though one was turned back alone, and another one moved";
    EXPECT_EQ(place(1), second);

    set(22, "60");
    const Matrix4 turned = object(0).transform().matrix();
    Array<SceneMember*> shapes;
    for (int i : {0, 1, 2})
        shapes.append(&object(i));
    test.app->trackManager->addObjectsToTrack(-1, shapes, nullptr, true); // where it stands is its home there
    set(18, "90");
    play("click id:20");
    for (const Vec3& p : {Vec3(), Vec3(100, 0, 0), Vec3(0, 0, 100)})
        EXPECT_LT(length(p * object(0).transform().matrix() - p * turned), 1e-6);
}

// The menu of the set-up window goes through the panel.
TEST_F(VectorObjects, StayWhereTheyWereDrawnIfTheUserWants)
{
    const int createObject = 3, fromIllustrator = 1;
    play([&] { panel.sendCommand(createObject, fromIllustrator); },
         "answer 1018=off folder=" + test.path("") + " file=logo.ai ok");
    ASSERT_EQ(scene.objectCount(), 3);
    EXPECT_EQ(place(), "100..200 100..200");
}

TEST_F(VectorObjects, TheUsersEdgesAreBevels)
{
    VolmoPrefs& prefs = *test.app->prefs;
    FilePath folder;
    userDocumentsPath(folder, productFolder, nullptr, true);
    folder.createSubfolder("Custom Edges");
    folder.append("Custom Edges");
    const auto writeEdge = [&](const char* name, const std::string& text) {
        FilePath path = folder;
        path.append(name);
        AFile file(path);
        ASSERT_EQ(file.openWrite(), 0);
        file.write(text.data(), int(text.size()));
    };
    const std::string head = "%!PS-Adobe-3.0\n%%EndSetup\n";
    writeEdge("wave.ai", head + layer("Soft", "0 100 m\n20 50 l\n0.2 0.1 l\nS\n") + layer("Empty", ""));
    writeEdge("notes.txt", "%!PS-Adobe-3");
    prefs.rebuildUserEdgeStyles();
    EXPECT_EQ(prefs.userEdgeStyles->profileCount(), 1);
    Profile* bevel = manager.bevelProfileForMenuIndex(&scene, 0);
    EXPECT_STREQ(bevel->name(), "wave.ai:Soft");
    EXPECT_EQ(bevel->inputOutline()->contours[0].curves[0].point(0).y, 0) << "it runs from the front to the back";
    EXPECT_EQ(bevel->inputOutline()->contours[0].curves[0].pointCount(), 3);

    writeEdge("wave.ai", head + layer("Soft", "0 100 m\n20 50 l\n30 20 l\n0 0 l\nS\n"));
    prefs.rebuildUserEdgeStyles();
    VolmoObjectPanel({0, 0, 325, 500}, &window).refresh(0);
    EXPECT_EQ(bevel->inputOutline()->contours[0].curves[0].pointCount(), 3) << "only the user asks for a new outline";
    for (int i = 0; i < 2; i++) // the second time nothing changes, and no step is recorded
        panel.sendCommand(OutsideBevel, ReloadCustomEdges);
    EXPECT_EQ(bevel->inputOutline()->contours[0].curves[0].pointCount(), 4);
    undoLastStep(&scene);
    EXPECT_EQ(bevel->inputOutline()->contours[0].curves[0].pointCount(), 3);
}

TEST_F(VectorObjects, LayersReloadedAndReplacedInPlace)
{
    write("logo.ai", layer("Red", square) + layer("Wide", wide));
    const std::string file = test.path("logo.ai");
    ASSERT_EQ(manager.importIllustrator(file.c_str(), {.asLayers = true, .moveToCenter = false}, false), 0);
    ASSERT_EQ(scene.objectCount(), 2);
    EXPECT_EQ(place(), "100..200 100..200");
    EXPECT_GT(object(1).transform().translation().z, object().transform().translation().z) << "they may overlap soon";

    // In the drawing the layer has grown to the left, or has moved far.
    const std::pair<const char*, const char*> changes[] = {
        {"100 100 m\n200 100 l\n200 200 l\nf\n40 100 m\n90 100 l\n90 200 l\nf\n", "40..200 100..200"},
        {"1100 100 m\n1200 100 l\n1200 200 l\nf\n", "1100..1200 100..200"}};
    scene.select(&object());
    for (const auto& [shape, there] : changes) {
        write("logo.ai", layer("Red", std::string("0 0 0 0 k\n") + shape) + layer("Wide", wide));
        EXPECT_EQ(manager.reloadSourceFiles(), 0);
        EXPECT_EQ(place(), there);
        undoLastStep(&scene);
        EXPECT_EQ(place(), "100..200 100..200");
    }

    // All layers at once are one step.
    scene.toggleSelect(&object(1));
    write("logo.ai", layer("Red", wide) + layer("Wide", square));
    const std::string places[] = {place(0), place(1)};
    EXPECT_EQ(manager.reloadSourceFiles(), 0);
    for (int i : {0, 1})
        EXPECT_NE(place(i), places[i]);
    undoLastStep(&scene);
    for (int i : {0, 1})
        EXPECT_EQ(place(i), places[i]);

    const std::string before = place(), style = object().style()->name();
    const auto replace = [&](int result) {
        return [&, result] { EXPECT_EQ(manager.replaceIllustratorFile(), result); };
    };
    scene.select(&object());
    play(replace(NoUsablePath), answer("empty.ai") + "expect \"There were no usable*\" text active\nanswer OK");
    EXPECT_EQ(place(), before);
    play(replace(0), answer("wide.ai"));
    EXPECT_EQ(place(), "-50..350 100..200");
    EXPECT_EQ(object().style()->name(), style);
    undoLastStep(&scene);
    EXPECT_EQ(place(), before);
    redoNextStep(&scene);
    EXPECT_EQ(place(), "-50..350 100..200");
}

TEST_F(VectorObjects, LayerCycleAndFailures)
{
    EXPECT_EQ(manager.reloadSourceFiles(), NoCurrentObject);
    EXPECT_EQ(manager.replaceIllustratorFile(), NoCurrentObject);
    const auto open = [&](int result) {
        return [&, result] { EXPECT_EQ(manager.openIllustratorFile(true, 1, false, nullptr), result); };
    };
    play(open(CommandCancelled), "answer cancel");
    play(open(-1), answer("empty.ai") + "expect \"There were no usable*\" text active\nanswer OK");
    EXPECT_EQ(scene.objectCount(), 0);
    play(open(0), answer("logo.ai"));
    ASSERT_EQ(scene.objectCount(), 1);
    auto* cycle = dynamic_cast<ProfileM*>(object().profile());
    ASSERT_TRUE(cycle);
    EXPECT_EQ(cycle->subProfileCount(), 2);

    // The file has moved.
    write("moved.ai", layer("Red", wide));
    std::filesystem::remove(test.folder / "logo.ai");
    const auto reload = [&](int result) { return [&, result] { EXPECT_EQ(manager.reloadSourceFiles(), result); }; };
    play(reload(CommandCancelled),
         "expect \"*Please locate Adobe Illustrator* file: logo.ai*\" text active\nanswer cancel");
    EXPECT_EQ(cycle->subProfileCount(), 2);
    constexpr int reloadButton = 13;
    play([&] { panel.sendCommand(reloadButton); }, "answer cancel\nexpect \"*Please locate*\" last box");
    play(reload(0), answer("moved.ai"));
    EXPECT_EQ(cycle->subProfileCount(), 1);
    undoLastStep(&scene);
    EXPECT_EQ(cycle->subProfileCount(), 2);
}

TEST_F(VectorObjects, LayerCyclesMayBeginWithAnEmptyLayer)
{
    const std::string guides = layer("Guides", "300 300 m\n400 300 l\nn\n");
    write("cycle.ai", guides + layer("Red", square));
    play([&] { EXPECT_EQ(manager.openIllustratorFile(true, 1, false, nullptr), 0); }, answer("cycle.ai"));
    ASSERT_EQ(scene.objectCount(), 1);
    EXPECT_EQ(object().style()->partMask(), ObjectXStyle::AllParts);
    auto& cycle = dynamic_cast<ProfileM&>(*object().profile());
    const auto expect = [&](int layers) {
        EXPECT_EQ(cycle.subProfileCount(), layers);
        EXPECT_TRUE(cycle.subProfile(0));
        test.app->trackManager->setCurrentTime(1); // shows the second one
        EXPECT_EQ(place(), "-50..50 -50..50");
        test.app->trackManager->setCurrentTime(0);
    };
    expect(2);
    write("cycle.ai", guides + layer("Red", square) + layer("Wide", wide));
    EXPECT_EQ(manager.reloadSourceFiles(), 0);
    expect(3);
}

TEST_F(VectorObjects, LayersOfOneNameKeepTheirShapes)
{
    write("twins.ai", layer("Red", square) + layer("Red", wide));
    ASSERT_EQ(manager.importIllustrator(test.path("twins.ai").c_str(), {.asLayers = true}, false), 0);
    ASSERT_EQ(scene.objectCount(), 2);
    const std::string places[] = {place(0), place(1)};
    EXPECT_EQ(manager.reloadSourceFiles(), 0);
    for (int i : {0, 1})
        EXPECT_EQ(place(i), places[i]);
    // Both come from one file, so it is asked for once when it has moved.
    std::filesystem::rename(test.folder / "twins.ai", test.folder / "moved.ai");
    play([&] { EXPECT_EQ(manager.reloadSourceFiles(), CommandCancelled); }, "answer cancel");
    play([&] { EXPECT_EQ(manager.reloadSourceFiles(), 0); }, answer("moved.ai"));
}
