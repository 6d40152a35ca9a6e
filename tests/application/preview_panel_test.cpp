// The 3D preview and the profile viewer in the set-up window, used with mouse and keys.
#include "../tools/typed_text.h"
#include "anim/anim_track.h"
#include "document/camera_manager.h"
#include "document/default_scene.h"
#include "document/undo.h"
#include "modeling/extruded_object.h"
#include "panels/preview_panel.h"
#include "panels/profile_panel.h"
#include "platform/core.h"
#include "play.h"
#include "render/scene_renderer.h"
#include "scene/material.h"
#include "setup_window.h"
#include "swatches/material_manager.h"
#include "views/selection_tools.h"
#include "views/swatch_control.h"

struct Preview : testing::Test {
    SetupWindow window{[] { typeText("Ab", textAttr("Liberation Sans", 90), true); }};
    Volmo3DPanel& panel = window.panel<Volmo3DPanel>(PreviewPanel);
    VolmoSceneManager& manager = *window.app->sceneManager;
    SceneX& scene = window.scene();
    CameraX& camera = *currentCamera();

    std::string latched() // the buttons that are lit
    {
        std::string ids;
        for (qvWindow* child : panel.toolbar().children())
            if (static_cast<qvPictureButton*>(child)->isLatched())
                ids += std::to_string(child->childId() - 10400) + " ";
        return ids;
    }
};

TEST_F(Preview, ToolsAgreeAfterEveryDrag)
{
    using Tool = ViewManipulator;
    const struct {
        int id, mode, target;
    } modes[] = {{10403, ObjectMode, Tool::Members},
                 {10401, CameraMode, Tool::CameraTarget},
                 {10402, LightMode, Tool::LightTarget}};
    const struct {
        int id, tool, mode;
    } tools[] = {{10408, TumbleTool, Tool::Tumble}, {10409, RollTool, Tool::Roll},   {10410, TrackTool, Tool::Track},
                 {10411, DollyTool, Tool::Dolly},   {10412, ScaleTool, Tool::Scale}, {10413, PickTool, Tool::Select},
                 {10414, ZoomTool, Tool::Zoom}};
    for (const auto& mode : modes)
        for (const auto& tool : tools) {
            if (mode.mode == CameraMode && tool.tool == ScaleTool)
                continue;
            // The tool is chosen first: a light keeps it for the time after.
            play("click id:10403\nclick id:" + std::to_string(tool.id) + "\nclick id:" + std::to_string(mode.id));
            for (const char* keys : {"Ctrl", "Space", "Space Ctrl Alt"}) {
                SCOPED_TRACE(testing::Message() << mode.id << " " << tool.id << " " << keys);
                std::istringstream held(keys);
                std::string hold, let;
                for (std::string key; held >> key;) {
                    hold += "hold " + key + "\n";
                    let += "let " + key + "\n";
                }
                const bool isLight = mode.mode == LightMode;
                play(hold + "drag class:VolmoViewer 300 200 340 230 2\n" + let);
                EXPECT_EQ(manager.viewerMode(), mode.mode);
                EXPECT_EQ(manager.viewerTool(), tool.tool);
                EXPECT_EQ(panel.manipulator().target(), mode.target);
                EXPECT_EQ(panel.manipulator().mode(), isLight ? int(Tool::Tumble) : tool.mode);
                EXPECT_EQ(latched(), std::to_string(mode.id - 10400) + " " +
                                         (isLight ? "8" : std::to_string(tool.id - 10400)) + " ");
            }
        }
    play("click id:10401\nclick id:10410\nkey s"); // a camera can't be scaled
    EXPECT_EQ(latched(), "1 10 ");
    play("click id:10403\nclick id:10412\nclick id:10401");
    EXPECT_EQ(latched(), "1 8 ");
}

TEST_F(Preview, ControlsFindTheirPlaceAtEverySize)
{
    const struct {
        int width, height, checkboxX, checkboxY, viewTop, menusY;
        bool hasView;
    } cases[] = {{648, 300, 202, 53, 83, 279, true},
                 {649, 300, 635, 11, 41, 279, true},
                 {900, 300, 883, 11, 41, 279, true},
                 {900, 60, 883, 11, 41, 45, false}};
    for (const auto& test : cases) {
        SCOPED_TRACE(testing::Message() << test.width << " × " << test.height);
        panel.setFrame({0, 0, test.width, test.height});
        const auto frame = [&](int id) {
            for (qvWindow* child : panel.children())
                if (child->childId() == id)
                    return child->frameRect();
            return qvRect();
        };
        EXPECT_EQ(frame(9).left(), test.checkboxX);
        EXPECT_EQ(frame(9).top(), test.checkboxY);
        EXPECT_EQ(frame(2).top(), test.menusY);
        EXPECT_EQ(panel.viewer().isHidden(), !test.hasView);
        if (test.hasView) {
            EXPECT_EQ(panel.viewer().frameRect(), qvRect(0, test.viewTop, test.width, test.height - 26));
        }
    }
}

TEST_F(Preview, MenusAndButtonsChangeWhatTheySay)
{
    const struct {
        const char* view;
        int preset;
    } views[] = {{"Front", FrontView},        {"High Right", HighRightView},
                 {"High Left", HighLeftView}, {"Low Right", LowRightView},
                 {"Low Left", LowLeftView},   {"Right", RightView},
                 {"Left", LeftView},          {"Top", TopView}};
    const auto angles = [&] { return Vec2{camera.getTumbleLeftRight(), camera.getTumbleUpDown()}; };
    for (const auto& [view, preset] : views) {
        window.app->cameraManager->applyViewPreset(preset, false);
        const Vec2 expected = angles();
        camera.setTumbleLeftRight(77);
        play(std::string("choose id:2 \"") + view + "\"");
        EXPECT_EQ(angles(), expected) << view;
    }

    const struct {
        const char *item, *type, *caption;
    } lenses[] = {{"Orthographic", "0", "Orthographic"},
                  {"Fisheye (12mm)", "1", "Fisheye"},
                  {"Wildlife (1000mm)", "6", "Wildlife"},
                  {"Normal (50mm)", "3", "Normal"}};
    for (const auto& [item, type, caption] : lenses) {
        clearUndoHistory(&scene);
        play(std::string("choose id:4 \"") + item + "\"\nexpect \"*" + caption + "*\" text id:4");
        char shown[8];
        camera.getLensType(shown);
        EXPECT_STREQ(shown, type);
        EXPECT_EQ(window.undoSteps(), 1);
    }
    camera.setLensType("#35");
    panel.update(0);
    play("expect \"*35 mm*\" text id:4");

    RenderContext& settings = manager.renderer->current;
    const struct {
        const char* item;
        bool RenderContext::*shown;
    } guides[] = {{"Floor", &RenderContext::groundPlane},       {"Alpha Checkers", &RenderContext::alphaCheckers},
                  {"Action Safe", &RenderContext::actionSafe},  {"Title Safe", &RenderContext::titleSafe},
                  {"Lower Third", &RenderContext::lowerThird},  {"Upper Third", &RenderContext::upperThird},
                  {"12 Field Grid", &RenderContext::fieldGrid}, {"4:3 Inside 16:9", &RenderContext::inside4x3}};
    for (const auto& guide : guides) {
        std::string before, after;
        const auto all = [&] {
            std::string out;
            for (const auto& other : guides)
                out += settings.*other.shown ? '1' : '0';
            return out;
        };
        before = all();
        play(std::string("choose id:3 \"") + guide.item + "\"");
        before[size_t(&guide - guides)] ^= 1;
        EXPECT_EQ(all(), before) << guide.item;
    }

    settings.glRenderMode = RenderContext::Shaded;
    panel.update(0);
    for (int mode : {RenderContext::Textured, RenderContext::Wireframe, RenderContext::Shaded}) {
        play("click id:6");
        EXPECT_EQ(settings.glRenderMode, mode);
    }
    play("click id:9\nclick id:1");
    EXPECT_TRUE(settings.useBackgroundMedia);
    EXPECT_TRUE(manager.objectAxisMode());
}

TEST_F(Preview, ViewsComeBack)
{
    const auto save = [](const char* name, const char* answer) {
        play(std::string("choose id:2 \"Save View...\"\ntype \"") + name + "\"\nkey Enter\n" + answer);
    };
    const auto angle = [&](double degrees) { camera.setTumbleLeftRight(degrees); };
    angle(10);
    save("Mine", "");
    angle(20);
    save("Mine", "answer No");
    play("choose id:2 \"Mine\"");
    EXPECT_EQ(camera.getTumbleLeftRight(), 10);
    angle(20);
    save("Mine", "answer Yes");
    angle(30);
    play("choose id:2 \"Mine\"");
    EXPECT_EQ(camera.getTumbleLeftRight(), 20);

    play("choose id:4 \"Other...\"\ntype \"85\"\nkey Enter\nexpect \"*85 mm*\" text id:4");
    EXPECT_EQ(camera.getLens(), 85);

    // Offline, the camera has a view and a lens beside the animated ones.
    play("click id:5\nchoose id:4 \"Fisheye (12mm)\"");
    angle(40);
    for (bool isOffline : {false, true, false}) {
        play(std::string("click id:5\nexpect \"*") + (isOffline ? "Fisheye" : "85 mm") + "*\" text id:4");
        EXPECT_EQ(camera.getTumbleLeftRight(), isOffline ? 40 : 20);
        EXPECT_EQ(camera.getLens(), isOffline ? 12 : 85);
        EXPECT_EQ(manager.cameraOffline, isOffline);
    }
}

TEST_F(Preview, UndoKnowsNoOfflineViews)
{
    const auto angle = [&] { return camera.getTumbleLeftRight(); };
    const std::string tumble = "click id:10401\nclick id:10408\ndrag class:VolmoViewer 300 120 350 120\n";
    const double first = angle();
    play(tumble);
    EXPECT_EQ(window.undoSteps(), 1);
    const double second = angle();

    play("click id:5\n" + tumble + "choose id:2 \"Fit All\"\nchoose id:4 \"Fisheye (12mm)\"");
    EXPECT_EQ(window.undoSteps(), 1);
    DAGNode& letter = *scene.objectAt(0);
    const Vec3 place = letter.transform().translation();
    play("click id:10403\nclick id:10410\ndrag class:VolmoViewer 300 120 350 120");
    EXPECT_EQ(window.undoSteps(), 2);

    const double offline = angle();
    manager.undo();
    EXPECT_EQ(letter.transform().translation(), place);
    manager.undo();
    EXPECT_EQ(angle(), offline);
    EXPECT_EQ(camera.getLens(), 12);
    EXPECT_TRUE(manager.cameraOffline);
    play("click id:5");
    EXPECT_EQ(angle(), first);
    manager.redo();
    EXPECT_EQ(angle(), second);
}

TEST_F(Preview, MergedCamerasLeaveTheOfflineViewAlone)
{
    const auto angle = [&](double degrees) { camera.setTumbleLeftRight(degrees); };
    const auto expectAngles = [&](double shown, double other) {
        for (const double expected : {shown, other, shown}) {
            EXPECT_EQ(camera.getTumbleLeftRight(), expected);
            play("click id:5");
        }
        play("click id:5");
    };
    qvFileSpec file(window.path("merged.qvp").c_str());
    angle(50);
    ASSERT_EQ(manager.saveProject(file, false), 0);
    angle(10);
    play("click id:5");
    angle(30);
    ASSERT_EQ(manager.importScene(file.path(), true, false), 0);
    expectAngles(30, 50);
    manager.undo();
    expectAngles(30, 10);
    manager.redo();
    expectAngles(30, 50);
}

TEST_F(Preview, CameraTracksKeepTheView)
{
    VolmoTrackManager& tracks = *window.app->trackManager;
    tracks.addTrack("Camera Track", Array<SceneMember*>(), AnimTrack::CameraTrack);
    for (const char* fitsAll : {"choose id:2 \"Fit All\"", "double id:10414"}) {
        camera.setDistance(9000);
        play(fitsAll);
        tracks.setCurrentTime(0);
        EXPECT_LT(camera.getDistance(), 2000) << fitsAll;
    }

    play("choose id:2 \"Save View...\"\ntype Mine\nkey Enter");
    tracks.trackAt(0)->lock = 0;
    camera.setDistance(9000);
    clearUndoHistory(&scene);
    for (const char* item : {"Top", "Mine", "Fit All", "Fit Selected"})
        play(std::string("choose id:2 \"") + item + "\"");
    play("double id:10414");
    EXPECT_EQ(camera.getDistance(), 9000);
    EXPECT_EQ(window.undoSteps(), 0);
    play("click id:5\nchoose id:2 \"Fit All\""); // offline it is free
    EXPECT_LT(camera.getDistance(), 2000);
}

TEST_F(Preview, DoubleClicksOpenTheTextOfALetter)
{
    const qvRect area = panel.viewer().clientRect();
    const int y = area.centerY();
    int left = 0; // of the first letter
    while (left < area.width() && !textAtPixel(camera, area.width(), area.height(), left, y))
        left++;
    bool isOpen = false;
    addStep("look", [&] { isOpen = window.app->objectManager->textDialog; });
    const struct {
        const char* before;
        int x, steps;
        bool opens;
    } cases[] = {
        {"click id:10403\nclick id:10410", left + 5, 0, true}, // the letters are moved
        {"click id:10401\nclick id:10408", left + 5, 0, true}, // the view is turned
        {"click id:10401", left / 2, 0, false},
        {"hold Space", left + 5, 0, false},
        {"let Space\nclick id:10414", left + 5, 2, false}, // last: the view is another one then
    };
    for (const auto& c : cases) {
        clearUndoHistory(&scene);
        play(std::string(c.before) + "\ndouble class:VolmoViewer " + std::to_string(c.x) + " " + std::to_string(y) +
             "\nlook" + (c.opens ? "\nclick text:Cancel" : ""));
        EXPECT_EQ(isOpen, c.opens) << c.before;
        EXPECT_EQ(window.undoSteps(), c.steps) << c.before;
    }

    // Two quick drags from one place
    clearUndoHistory(&scene);
    play("click id:10401\nclick id:10408\nmove class:VolmoViewer");
    POINT at;
    GetCursorPos(&at);
    const auto drags = [&] {
        for (int i = 0; i < 2; i++) {
            plat::input().buttonChanged(VK_LBUTTON, true, at.x, at.y, GetTickCount());
            plat::input().pointerMoved(at.x + 50, at.y);
            plat::input().buttonChanged(VK_LBUTTON, false, at.x + 50, at.y, GetTickCount());
            plat::input().pointerMoved(at.x, at.y);
        }
    };
    play(drags, "look");
    EXPECT_FALSE(isOpen);
    EXPECT_EQ(window.undoSteps(), 2);
}

TEST_F(Preview, KeysWaitWhileTheMouseDrags)
{
    DAGNode& letter = *scene.objectAt(0);
    const Vec3 start = letter.transform().translation();
    const auto move = [&](const char* keys) {
        const Vec3 before = letter.transform().translation();
        play("click id:10403\nclick id:10410\npress class:VolmoViewer 300 120\nmove class:VolmoViewer 320 130\n" +
             std::string(keys) + "release class:VolmoViewer 350 150");
        return letter.transform().translation() - before;
    };
    const Vec3 way = move("");
    EXPECT_GT(length(way), 1);
    EXPECT_LT(length(move("key Delete\nkey ctrl+z\nkey Left\nkey ctrl+n\n") - way), 1e-6);
    EXPECT_EQ(window.undoSteps(), 2);
    play("key Left\nhold Left\nhold Left\nhold Left\nlet Left");
    EXPECT_EQ(window.undoSteps(), 4);
    while (window.undoSteps())
        manager.undo();
    EXPECT_EQ(letter.transform().translation(), start);
}

// A busy program learns of all that the user does at once.
TEST_F(Preview, KeysCountAsTheyWereHeld)
{
    play("click id:10403\nclick id:10410\nmove class:VolmoViewer 300 120");
    DAGNode& letter = *scene.objectAt(0);
    const Vec3 place = letter.transform().translation(), target = camera.getTarget();
    POINT at;
    GetCursorPos(&at);
    const auto key = [](int code, bool down, const char* text = "") {
        plat::input().keyChanged({code, down, false, false, down ? text : ""});
    };
    const auto drag = [&] {
        plat::input().buttonChanged(VK_LBUTTON, true, at.x, at.y, GetTickCount());
        plat::input().pointerMoved(at.x + 50, at.y);
        plat::input().buttonChanged(VK_LBUTTON, false, at.x + 50, at.y, GetTickCount());
    };
    play(
        [&] {
            key(VK_SPACE, true, " ");
            drag();
            key(VK_SPACE, false);
        },
        "");
    EXPECT_EQ(letter.transform().translation(), place);
    EXPECT_GT(length(camera.getTarget() - target), 1);

    play(
        [&] {
            key(VK_CONTROL, true);
            key('Z', true, "z");
            key('Z', false);
            key(VK_CONTROL, false);
            plat::input().buttonChanged(VK_LBUTTON, true, at.x + 99, at.y, GetTickCount()); // no double click
        },
        "release");
    EXPECT_EQ(camera.getTarget(), target);
}

struct Bevels : Preview {
    Bevels() { window.frames().showPanel(ProfilePanel); }

    VolmoProfilePanel& profile = window.panel<VolmoProfilePanel>(ProfilePanel);
    VolmoProfileViewer& view = profile.viewer();

    ObjectXStyle& style(int letter) { return *dynamic_cast<ObjectX&>(*scene.objectAt(letter)).style(); }
    qvPoint pixelOf(double x, double y) const
    {
        const CameraX& shown = *scene.findCamera("profile_cam");
        const qvRect area = view.clientRect();
        const double perUnit = area.height() / shown.getOrthoWidth();
        return qvPoint(int(area.centerX() + (x - shown.getTarget().x) * perUnit),
                       int(area.centerY() - (y - shown.getTarget().y) * perUnit));
    }
    // Of the bevel on the left: a point on it, moved by that many pixels
    qvPoint bevelAt(double fraction, int aside)
    {
        Vec2 p;
        style(0).perimProfile()->inputOutline()->contours[0].pointAt(fraction, p);
        qvPoint pixel = pixelOf(-33 - p.x, p.y);
        pixel.offset(-aside, 0);
        return pixel;
    }
    std::string at(double fraction, int aside = 0)
    {
        const qvPoint pixel = bevelAt(fraction, aside);
        return "class:VolmoProfileViewer " + std::to_string(pixel.x()) + " " + std::to_string(pixel.y()) + "\n";
    }
};

// The other bands and the faces stay as they are, also with a second material.
TEST_F(Bevels, ABandTakesTheMaterialThatIsDroppedOnIt)
{
    window.frames().showPanel(PalettePanel);
    CurveIntervals& bands = *style(0).perimMaterialIntervals(0);
    bands.reset();
    for (double boundary : {0.3, 0.6})
        bands.split(boundary);
    const auto look = [&] {
        std::string names;
        for (const MaterialInterval& band : bands.intervals)
            names += style(0).material(band.material, true)->name() + std::string(" ");
        return names + style(0).material(style(0).frontMaterialIndex(), true)->name();
    };
    const std::string before = look();
    const struct {
        const char* material;
        double fraction;
        const char* look;
    } drops[] = {{"gold", 0.45, "defaultMtl gold defaultMtl defaultMtl"},
                 {"red", 0.8, "defaultMtl gold red defaultMtl"}};
    VolmoSwatchControl swatch({0, 0, 10, 10}, window.frames().frameWindow, 1, MaterialDrag, false, false, false, false);
    for (const auto& drop : drops) {
        swatch.setStyle(window.app->materialManager->addStyleFor(*new MaterialX(&scene, drop.material)), false);
        qvEvent event;
        event.point = bevelAt(drop.fraction, 9);
        ASSERT_TRUE(view.dragEnter(swatch, event));
        view.drop(swatch, event);
        EXPECT_EQ(look(), drop.look);
    }
    manager.undo();
    manager.undo();
    EXPECT_EQ(look(), before);
}

// Each letter has bands of its own until one is edited.
TEST_F(Bevels, AnEditOfBandsIsOneStepForAllLetters)
{
    window.app->objectManager->makeStylesUnique();
    const auto setBands = [&](int letter, std::initializer_list<double> boundaries) {
        CurveIntervals& list = *style(letter).perimMaterialIntervals(0);
        list.reset();
        for (double boundary : boundaries)
            list.split(boundary);
    };
    const auto bands = [&] { // their ends, in tenths
        std::ostringstream out;
        for (int letter : {0, 1}) {
            for (const MaterialInterval& band : style(letter).perimMaterialIntervals(0)->intervals)
                out << std::lround(band.end * 10) << " ";
            out << (letter ? "" : "/ ");
        }
        return out.str();
    };
    setBands(0, {0.3, 0.6});
    setBands(1, {0.9});
    const std::string before = "3 6 10 / 9 10 ";
    ASSERT_EQ(bands(), before);
    play("click id:10428"); // no vertices to snap to

    const struct {
        const char* what;
        std::string gesture, during, after;
    } cases[] = {
        {"a click on a boundary", "press " + at(0.3), before, before},
        {"moved", "press " + at(0.3) + "move " + at(0.5), "5 6 10 / 5 6 10 ", "5 6 10 / 5 6 10 "},
        {"far away at once", "press " + at(0.3) + "move " + at(0.3, 60), "3 6 10 / 3 6 10 ", "6 10 / 6 10 "},
        {"beyond the next one at once", "press " + at(0.3) + "move " + at(0.8), "3 6 10 / 3 6 10 ", "6 8 10 / 6 8 10 "},
        {"onto the next one", "press " + at(0.3) + "move " + at(0.5) + "move " + at(0.6), "5 6 10 / 5 6 10 ", before},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(test.what);
        clearUndoHistory(&scene);
        play(test.gesture);
        EXPECT_EQ(bands(), test.during);
        play("release");
        EXPECT_EQ(bands(), test.after);
        EXPECT_EQ(window.undoSteps(), test.after != before);
        if (window.undoSteps())
            manager.undo();
        EXPECT_EQ(bands(), before);
    }

    // A vertex holds a boundary until it is dragged away, and takes it back.
    play("click id:10428");
    const double vertex = profile.editor().perimeterVertices[0].fractions[1];
    setBands(0, {vertex});
    const std::string held = bands();
    for (const std::string& way : {at(vertex, 1), at(vertex, 20) + "move " + at(vertex)}) {
        clearUndoHistory(&scene);
        play("press " + at(vertex) + "move " + way + "release");
        EXPECT_EQ(bands(), held);
        EXPECT_EQ(window.undoSteps(), 0);
    }
}

TEST_F(Bevels, OfAllSelectedLettersChange)
{
    const int selected = scene.selectionCount();
    play("click id:10429\nclick class:VolmoProfileViewer 5 5"); // the hand
    EXPECT_EQ(scene.selectionCount(), selected);

    const auto ofLetters = [&](const auto& value) {
        std::string out;
        for (int i = 0; i < scene.objectCount(); i++)
            out += std::to_string(value(style(i)));
        return out;
    };

    // On the upright side of the left bevel
    const Box2 bevel = shownProfileStyle()->perimProfile()->bounds();
    const qvPoint side = pixelOf(-33 - bevel.xmax, 40);
    const auto bands = [](ObjectXStyle& style) { return style.perimMaterialIntervals(0)->intervals.count(); };
    play("click id:10432\nclick class:VolmoProfileViewer " + std::to_string(side.x()) + " " + std::to_string(side.y()));
    EXPECT_EQ(ofLetters(bands), "22");
    EXPECT_EQ(window.undoSteps(), 1);
    manager.undo();
    EXPECT_EQ(ofLetters(bands), "11");
    play("choose id:10415 \"Clear all Splits\""); // there are none
    EXPECT_EQ(window.undoSteps(), 0);

    // Beside the front face
    const auto frontMaterial = [](ObjectXStyle& style) { return style.frontMaterialIndex(); };
    qvEvent event;
    event.point = pixelOf(-16.5, 0);
    event.point.offset(0, 9);
    qvPictureButton badge({0, 0, 10, 10}, window.frames().frameWindow, 10809, DockBadgeDrag); // of dock 2
    bool showsOutline = true;
    for (bool drops : {false, true, true}) { // the second one changes nothing
        EXPECT_TRUE(view.dragEnter(badge, event));
        view.dragOver(badge, event, showsOutline);
        drops ? view.drop(badge, event) : view.dragLeave(badge, event);
        EXPECT_EQ(ofLetters(frontMaterial), drops ? "22" : "00");
        EXPECT_EQ(window.undoSteps(), int(drops));
        EXPECT_EQ(profile.toolbar().tool(), VolmoProfileToolbar::BandTool);
        EXPECT_FALSE(profile.editor().flags & ProfileEditorState::MaterialDrag);
    }
    EXPECT_FALSE(showsOutline);
}

// A material that no dock of the palette has goes there first, and the user may refuse that.
TEST_F(Bevels, RefusedMaterialsAreNotDropped)
{
    window.frames().showPanel(PalettePanel);
    window.app->objectManager->makeStylesUnique();
    const std::string gold = (new MaterialX(&scene, "gold"))->name();
    for (int letter : {0, 1}) // which then differ in the last slot
        style(letter).setMaterial(0, gold.c_str(), true);
    style(0).setMaterial(5, gold.c_str(), true);
    window.app->objectManager->selectionChanged();
    VolmoSwatchControl red({0, 0, 10, 10}, window.frames().frameWindow, 1, MaterialDrag, false, false, false, false);
    red.setStyle(window.app->materialManager->addStyleFor(*new MaterialX(&scene, "red")), false);
    qvEvent event;
    event.point = pixelOf(-16.5, 0); // beside the front face
    event.point.offset(0, 9);
    clearUndoHistory(&scene);
    for (const bool agrees : {false, true}) {
        ASSERT_TRUE(view.dragEnter(red, event));
        play([&] { view.drop(red, event); }, agrees ? "answer Yes" : "answer No");
        for (int letter : {0, 1}) {
            EXPECT_STREQ(style(letter).material(1, true)->name(), agrees ? "red" : "defaultMtl");
            EXPECT_EQ(style(letter).frontMaterialIndex(), int(agrees));
        }
        EXPECT_EQ(window.undoSteps(), int(agrees));
        EXPECT_EQ(profile.toolbar().tool(), VolmoProfileToolbar::BandTool);
    }
}

TEST_F(Bevels, AnotherOneFillsTheView)
{
    window.frames().showPanel(ObjectPanel);
    const auto vertices = [&] { return profile.editor().perimeterVertices[0].fractions.count(); };
    const double width = scene.findCamera("profile_cam")->getOrthoWidth();
    const int before = vertices();
    play("choose id:38 \"Pipes and Half Pipes/Half Pipe\"");
    EXPECT_NE(vertices(), before);
    EXPECT_NE(scene.findCamera("profile_cam")->getOrthoWidth(), width);
}
