// The Objects panel, as a user works with it: the list, each control's undo step, bevels, solids and poses.
#include "panels/object_panel.h"

#include "../tools/each_object.h"
#include "anim/anim_track.h"
#include "panel_undo.h"
#include "panels/bevel_menus.h"

#include <cmath>

namespace
{

struct ObjectEditor : TestApplication {
    // The first one in front, with all panes open
    void select(std::initializer_list<Object*> objects)
    {
        scene().select(nullptr);
        for (Object* object : objects)
            scene().addToSelection(object, true);
        show();
    }
    void show()
    {
        panel.update(0);
        panel.forEachChild([](qvWindow& child) {
            if (auto* pane = dynamic_cast<qvTwirlyPane*>(&child); pane && !pane->isHidden() && !pane->isOpen())
                pane->open();
        });
    }

    TestDialog window{{0, 0, 325, 1060}};
    VolmoObjectPanel panel{{0, 0, 325, 1060}, &window};
};

ObjectP* makeSolid(int kind, double size)
{
    auto* solid = new ObjectP(currentScene(), "Solid");
    solid->setPrimitiveType(kind);
    solid->setPrimVal1(size);
    solid->setPrimVal2(size);
    solid->setPrimVal3(size);
    getApp()->trackManager->addTracksForOrphanObjects();
    return solid;
}

}

TEST(ObjectPanel, EachActionIsOneStepForAllSelected)
{
    struct Case {
        const char* script;
        int steps;
    };
    const auto check = [](ObjectEditor& editor, std::initializer_list<Case> cases) {
        for (const Case& c : cases) {
            SCOPED_TRACE(c.script);
            editor.show();
            EXPECT_EQ(stepsRecordedBy(editor, c.script), c.steps);
        }
    };
    ObjectEditor editor;
    {
        for (const char* bevel : {"Chiseled, Rounded", "Fins, Thin"}) // a scene keeps those that it had
            libraryProfileInScene(&editor.scene(), libraryProfileIndex(bevel));
        Object* outlines[3];
        double depth = 20;
        for (Object*& outline : outlines) {
            outline = makeObject(ObjectKind::LayerCycle, "Outline");
            editor.app->objectManager->makeStylesUnique();
            static_cast<ObjectX*>(outline)->style()->setDepth(depth);
            outline->transform().setTranslation({depth, 1.23456, 0});
            depth *= 2;
        }
        editor.select({outlines[0], outlines[1], outlines[2]});
        editor.app->trackManager->checkEditAtPose(false, true, false, nullptr, nullptr, false); // they stay there
        check(editor, {
                          {"click id:46 34 22", 0},
                          {"drag id:46 34 22 90 22 3", 1},
                          {"hold Shift\ndrag id:46 34 22 90 22 3\nlet Shift", 1},
                          {"click id:46>id:46\ntype \"7\"\nkey Enter", 1},
                          {"click id:46>id:46\ntype \"7\"\nkey Escape", 0},
                          {"click id:46>id:46\nkey Tab\nkey Tab", 0},
                          {"hold Ctrl\nclick id:46>id:46\nclick id:17\nlet Ctrl", 0},
                          {"choose id:38 \"Chiseled/Chiseled, Rounded\"", 1},
                          {"click id:41\nchoose id:42 \"Stacks/Fins, Thin\"", 2},
                          {"click id:48\nclick id:44\ndrag id:45 70 22 90 22 2", 3},
                          {"click id:17\ntype \"55\"\nkey Enter", 1},
                          {"click id:17\ntype \"55\"\nclick id:48", 2},
                          {"click id:10017 7 3", 1},
                          {"click id:20", 1},
                          {"click id:25\ntype \"-100\"\nkey Enter", 1},
                          {"click id:16\ntype \"90\"\nkey Enter", 1},
                          {"click id:29\nclick id:30\ntype \"0.001\"\nkey Enter", 2},
                          {"drag id:36 40 22 90 22 3", 1},
                          {"choose id:204 \"5 Frames\"\nchoose id:205 \"Ping Pong\"", 2},
                          {"click id:206\ntype \"9\"\nkey Enter", 1},
                          {"click id:5", 1},
                          {"click id:8", 1},
                          {"click id:12\ntype \"Logo\"\nkey Enter", 1},
                          {"click id:12\ntype \"Logo\"\nkey Escape", 0},
                          {"click id:12\ntype a\\b\nkey Enter\nclick id:12\ntype a\\b\nkey Enter", 1},
                      });
    }
    editor.select({makeSolid(PrimitiveSphere, 10), makeSolid(PrimitiveCube, 30)});
    check(editor, {{"choose id:301 \"Cone\"", 1}, {"drag id:302 12 22 40 22 3", 1}});
    editor.select({makeSolid(PrimitiveCube, 30)});
    check(editor, {{"click id:306", 1}});
    editor.select({makeObject(ObjectKind::Flag, "Flag")});
    check(editor, {{"drag id:601 49 22 90 22 3", 1},
                   {"choose id:606 \"Large\"", 1},
                   {"choose id:621 \"Limp Flag\"", 1},
                   {"click id:632", 1}});
}

// What is typed is kept within its limits, but a scale may mirror.
TEST(ObjectPanel, FieldsTakeOnlyWhatMakesSense)
{
    ObjectEditor editor;
    auto* outline = static_cast<ObjectX*>(makeObject(ObjectKind::Vector, "Outline"));
    editor.select({outline});
    const struct {
        int id;
        const char *typed, *shown;
    } cases[] = {
        {25, "0", "0.1"},   {25, "-100", "-100"}, {25, "1000000", "10000"}, {30, "0.001", "1"},   {30, "-5", "1"},
        {16, "200", "180"}, {16, "0", "FILE"},    {16, "-5", "FILE"},       {17, "12,5", "12.5"},
    };
    for (const auto& c : cases)
        play("click id:" + std::to_string(c.id) + "\ntype \"" + c.typed + "\"\nkey Enter\nexpect \"" + c.shown +
             "\" text id:" + std::to_string(c.id));
    EXPECT_EQ(outline->transform().scale().x, 100);
    EXPECT_EQ(outline->hardShadingAngle, -1);
}

TEST(ObjectPanel, InfoShowsWhereASolidWasMovedWhileItWasClosed)
{
    ObjectEditor editor;
    editor.scene().select(makeSolid(PrimitiveCube, 10));
    editor.panel.update(0);
    editor.app->objectManager->currentObject()->transform().setTranslation({70, 0, 0});
    editor.panel.onTimeChanged(); // as after each move
    play("click class:VolmoObjectPanel 9 154\nexpect 70 text id:17");
}

// Its letters have a place of their own each, as they were turned about one point.
TEST(ObjectPanel, ATurnedTitleStaysWholeWhereverItIsSent)
{
    ObjectEditor editor;
    TextBlock& text = *typeText("abc", textAttr("", 90), true);
    editor.app->trackManager->addTracksForOrphanObjects();
    editor.app->objectManager->selectTextBlockObjects(text.name(), false);
    Array<SceneMember*> letters;
    text.collectCharObjects(letters);
    const auto matrix = [&](int i) { return static_cast<Object*>(letters[i])->transform().matrix(); };
    Transform turned;
    turned.setRotation({0, 60, 0});
    for (SceneMember* letter : letters)
        static_cast<Object*>(letter)->transform().setMatrix(turned.matrix());
    editor.show();
    const auto expectWhole = [&](const char* edit) {
        play(edit);
        for (int i : {1, 2})
            EXPECT_LT(length(matrix(i).translation() - matrix(0).translation()), 0.01) << edit << i;
    };
    expectWhole("click id:19\ntype \"70\"\nkey Enter");
    EXPECT_GT(length(matrix(0).translation()), 1);
    expectWhole("click id:25\ntype \"200\"\nkey Enter");
    expectWhole("click id:22\ntype \"0\"\nkey Enter");

    turned.setRotation({10, 25, 40}); // by the mouse
    for (SceneMember* letter : letters)
        static_cast<Object*>(letter)->transform().setMatrix(turned.matrix());
    expectWhole("click id:22\ntype \"90\"\nkey Enter"); // many angles tell the same turn then
    expectWhole("click id:21\ntype \"90\"\nkey Enter");
}

// Also when they have one matrix at times, as after a whole turn
TEST(ObjectPanel, LettersThatAreTurnedAloneStayInTheirPlaces)
{
    ObjectEditor editor;
    TextBlock& text = *typeText("abc", textAttr("", 90), true);
    editor.app->objectManager->selectTextBlockObjects(text.name(), false);
    editor.show();
    Array<SceneMember*> letters;
    text.collectCharObjects(letters);
    const Vec3 place = static_cast<Object*>(letters[2])->transform().translation();
    for (const char* edit : {"click id:27\ntype \"200\"", "click id:22\ntype \"360\"", "click id:22\ntype \"400\""}) {
        play(std::string(edit) + "\nkey Enter");
        EXPECT_EQ(static_cast<Object*>(letters[2])->transform().translation(), place) << edit;
    }
}

// Three letters at a pose keep a typed position while the scene's time goes on; between two poses they can't be moved.
TEST(ObjectPanel, TypedPositionsStayInThePoses)
{
    ObjectEditor editor;
    TextBlock& text = *typeText("abc", textAttr("", 90), true);
    VolmoTrackManager& tracks = *editor.app->trackManager;
    tracks.addTracksForOrphanObjects();
    editor.app->objectManager->selectTextBlockObjects(text.name(), false);
    editor.show();
    const auto places = [&] {
        std::string list;
        Array<SceneMember*> letters;
        text.collectCharObjects(letters);
        for (SceneMember* letter : letters)
            list += numberText(std::round(static_cast<Object*>(letter)->transform().translation().y)) + " ";
        return list;
    };
    const auto lookAround = [&] {
        tracks.setCurrentTime(20);
        tracks.setCurrentTime(0);
    };
    const std::string before = places();
    play("click id:18\ntype \"70\"\nkey Enter");
    lookAround();
    EXPECT_EQ(places(), "70 70 70 ");
    editor.app->sceneManager->undo();
    lookAround();
    EXPECT_EQ(places(), before);

    // One message for all letters, and nothing moves.
    AnimTrack& track = *tracks.trackAt(0);
    Array<SceneMember*> letters;
    text.collectCharObjects(letters);
    track.insertSegment(letters, Array<SceneMember*>(), TransitionSegment, 30, 49);
    track.insertSegment(letters, Array<SceneMember*>(), PoseSegment, 50, 60);
    tracks.setCurrentTime(40);
    editor.show();
    for (const char* edit :
         {"click id:18\ntype \"70\"\nkey Enter", "click text:Reset", "click \"text:Move To Center\""}) {
        play(std::string("answer ok\n") + edit + "\nexpect \"*only be adjusted at Poses*--timeline*\" last box");
        EXPECT_EQ(places(), before) << edit;
    }
}

TEST(ObjectPanel, AFlagStaysAtItsPoleWhicheverEdgeIsLocked)
{
    ObjectEditor editor;
    editor.select({makeObject(ObjectKind::Flag, "Flag")});
    const struct {
        const char *edge, *nudge, *pivotOffset;
    } cases[] = {{"Top", "0", "0"}, {"Right", "24", "50"}, {"All Sides", "0", "0"}, {"Left", "24", "50"}};
    for (const auto& c : cases)
        play(std::string("choose id:607 \"") + c.edge + "\"\nexpect " + c.nudge + " text id:610\nexpect " +
             c.pivotOffset + " text id:615>id:615");
}

// Solids keep about their size when they become others.
TEST(ObjectPanel, EachPrimitiveBecomesEachOther)
{
    const char* const names[] = {"Sphere", "Plane", "Cube", "Cylinder", "Cone", "Torus", "Pyramid (3)", "Pyramid (4)"};
    const int alike[] = {0, 1, 2, 3, 3, 4, 5, 5};
    // Of one with the sizes 16, 8 and 4: from each kind (row) to each other one
    const char* const sizes[6][6] = {
        {"16 16 16", "32 32 16", "32 32 32", "16 32 16", "16 16 4", "32 32 32"},
        {"8 8 8", "16 8 4", "16 8 16", "8 8 8", "8 4 2", "16 8 16"},
        {"8 8 8", "16 8 4", "16 8 4", "2 8 2", "8 2 2", "16 8 16"},
        {"16 16 16", "32 8 16", "32 8 32", "16 8 16", "16 16 4", "32 32 32"},
        {"16 16 16", "32 16 4", "32 32 16", "16 32 16", "16 8 4", "32 32 32"},
        {"8 8 8", "16 8 16", "16 8 16", "8 8 8", "8 8 2", "16 8 16"},
    };
    ObjectEditor editor;
    const auto become = [](const char* name) { play(std::string("choose id:301 \"") + name + "\""); };
    for (int from = 0; from < 8; from++)
        for (int to = 0; to < 8; to++) {
            ObjectP& solid = *makeSolid(PrimitiveSphere + from, 16);
            solid.setPrimVal2(8);
            solid.setPrimVal3(4);
            editor.select({&solid});
            become(names[to]);
            EXPECT_EQ(numberText(solid.primVal1()) + " " + numberText(solid.primVal2()) + " " +
                          numberText(solid.primVal3()),
                      sizes[alike[from]][alike[to]])
                << names[from] << " to " << names[to];
        }

    // A box stands for the faces of its name.
    ObjectP &cube = *makeSolid(PrimitiveCube, 10), &cylinder = *makeSolid(PrimitiveCylinder, 10);
    editor.select({&cube, &cylinder});
    play("click text:Left\nclick text:Top");
    EXPECT_EQ(std::string({cylinder.faceOn(0), cylinder.faceOn(1), cylinder.faceOn(2)}), std::string({1, 0, 1}));

    ObjectP& ball = *makeSolid(PrimitiveSphere, 10);
    ObjectP& model = *static_cast<ObjectP*>(makeObject(ObjectKind::Model, "Teapot"));
    editor.select({&ball, &model});
    become("Cube");
    EXPECT_EQ(ball.primVal1(), 20);
    EXPECT_EQ(model.primitiveType(), PrimitiveCustom); // it has a mesh of its own
    become("Sphere");
    EXPECT_EQ(ball.primVal1(), 10);
}

TEST(ObjectPanel, ListHasEveryObject)
{
    ObjectEditor editor;
    SceneX& scene = editor.scene();
    const TextBlock& text = *typeText(" AB", textAttr("", 90), true);
    makeObject(ObjectKind::Flag, "Banner");
    for (const char* name : {"box", "Box"})
        (new ObjectP(&scene, name))->setPrimitiveType(PrimitiveCube);
    for (int i = 0; i < 1100; i++)
        (new ObjectP(&scene, ("object" + std::to_string(i)).c_str()))->setPrimitiveType(PrimitiveCube);
    Object& last = *scene.findObject("object1099");
    last.setFlag(true, DAGNode::Disabled);
    editor.panel.update(0);

    const std::string title = text.name();
    const struct {
        std::string item, shown;
        int selected;
    } cases[] = {
        {"box", "box", 1},
        {"Box", "Box", 1},
        {title + "   /" + title, title, 2},
        {"Banner", "Banner", 1},
        {"object1099", "object1099", 1},
        {"Select All", "All Selected", 1104},
        {"Select Invisible", "object1099", 1},
        {"Deselect All", "None Selected", 0},
    };
    for (const auto& c : cases) {
        play("choose id:2 \"" + c.item + "\"");
        editor.panel.update(0);
        play("expect \"" + c.shown + "\" text id:2");
        EXPECT_EQ(editor.app->objectManager->selectedObjectCount(), c.selected) << c.item;
    }
    play("choose id:2 \"box\"\nhold Shift\nchoose id:2 \"Banner\"\nlet Shift");
    EXPECT_EQ(editor.app->objectManager->selectedObjectCount(), 2);
}

// By the texts of the menu, for the outside and for the holes.
TEST(ObjectPanel, EachBevelCanBeChosen)
{
    ObjectEditor editor;
    auto& outline = *static_cast<ObjectX*>(makeObject(ObjectKind::Vector, "Outline"));
    ObjectXStyle& style = *outline.style();
    style.setTrackProfile(false);
    editor.select({&outline});
    int count = 0;
    for (int item = 1000; const Profile* bevel = bevelOfItem(editor.scene(), item); item++, count++) {
        const std::string name = bevelCaption(bevel);
        for (const int menu : {38, 42}) {
            const std::string target = "id:" + std::to_string(menu);
            play("choose " + target + " \"" + name + "\"\nexpect \"" + name + "\" text " + target);
        }
        EXPECT_EQ(style.perimProfile(), bevel) << name;
        EXPECT_EQ(style.holeProfile(), bevel) << name;
        EXPECT_EQ(bevelItem(bevel), item) << name;
    }
    EXPECT_EQ(count, 107);
    play("choose id:38 \"Pipes and Half Pipes/Half Pipe, Double\"\nexpect \"Half Pipe, Double\" text id:38");
    EXPECT_STREQ(style.perimProfile()->name(), "Bead, Double Edge");

    // One that came from another scene has a number; one of a drawing shows its layer.
    auto* numbered = new ProfileL(&editor.scene(), "Chiseled.1");
    numbered->setLibraryIndex(libraryProfileIndex("Chiseled"));
    numbered->loadOutline();
    style.setPerimProfile(numbered->name());
    style.setHoleProfile(drawing("Halo").name());
    editor.panel.update(0);
    play("expect \"Chiseled\" text id:38\nexpect \"Halo\" text id:42");
}
