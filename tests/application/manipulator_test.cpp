// The mouse tools of the views: what is dragged follows the hand, and one manipulation is one undo step.
#include "../tools/typed_text.h"
#include "anim/anim_track.h"
#include "anim/flag_cluster.h"
#include "application.h"
#include "document/undo.h"
#include "render/render_view.h"
#include "render/scene_renderer.h"
#include "scene/light.h"
#include "scene/primitive_object.h"
#include "scene/scene.h"
#include "views/selection_tools.h"
#include "views/view_manipulator.h"

#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <numbers>

class Manipulator : public testing::Test
{
protected:
    using Tool = ViewManipulator;

    Manipulator()
    {
        camera.setMode(Camera::ORBIT);
        camera.setDistance(400);
        camera.setTumbleLeftRight(30);
        camera.setTumbleUpDown(-20);
        showView(400, 300, 4, 3);
        scene.select(&cube);
    }

    void showView(int viewWidth, int viewHeight, int frameWidth, int frameHeight)
    {
        width = viewWidth;
        height = viewHeight;
        application.app->sceneManager->renderer->setFrameSize(frameWidth * 100, frameHeight * 100, false);
        camera.setAspect(double(width) / height);
        tools.setView(&camera, {0, width, height, 0});
    }

    void choose(int target, int mode)
    {
        tools.setTarget(target);
        tools.setMode(mode);
    }

    // Where the view shows a point, in pixels from the upper left corner
    Vec2 pixelOf(const Vec3& point)
    {
        ViewWindow seen;
        const double shape = application.app->sceneManager->renderer->current.frameShape();
        camera.projectionFitted(1, 0, 0, shape, &seen);
        const RenderView view = viewThrough(camera, seen, width, height);
        const Vec3 pixel = view.project(point * view.toEye);
        return {pixel.x, height - pixel.y};
    }

    void drag(const Vec2& from, const Vec2& way, SelectionKeys keys = {})
    {
        tools.begin(from.x, from.y, keys.shift, keys.control, keys.alt);
        tools.drag(from.x + way.x / 3, from.y + way.y / 2, keys.shift, keys.control, keys.alt);
        tools.drag(from.x + way.x, from.y + way.y, keys.shift, keys.control, keys.alt);
        tools.end(keys.alt, keys.control);
    }

    TestApplication application;
    SceneX& scene = application.scene();
    CameraX& camera = *scene.findCamera("dflt_cam");
    ObjectP& cube = *ObjectP::makeCube(&scene, "cube", 20, 20, 20);
    ViewManipulator tools{&camera, {}};
    int width = 0, height = 0;
};

#define EXPECT_NEAR_PIXEL(a, b)                                                                                        \
    EXPECT_LT(length((a) - (b)), 0.01) << (a).x << " " << (a).y << " for " << (b).x << " " << (b).y

TEST_F(Manipulator, WhatIsDraggedFollowsThePointer)
{
    Group& turned = *new Group(&scene, "turned");
    turned.transform().setRotation({20, 70, 10});
    Group& scaled = *new Group(&scene, "scaled");
    scaled.transform().setScale({3, 0.5, -2});
    scaled.setParent(turned.ref());

    const Vec2 way{60, -30};
    const int views[][2] = {{200, 400}, {300, 300}, {400, 200}}, frames[][2] = {{2, 3}, {16, 9}};
    for (const auto& view : views)
        for (const auto& frame : frames)
            for (int projection : {Camera::PERSPECTIVE, Camera::ORTHOGRAPHIC}) {
                SCOPED_TRACE(testing::Message() << view[0] << " " << frame[0] << " " << projection);
                showView(view[0], view[1], frame[0], frame[1]);
                camera.setProjection(projection);
                choose(Tool::Members, Tool::Track);
                for (DAGNode* parent : std::initializer_list<DAGNode*>{scene.root(), &turned, &scaled}) {
                    cube.setParent(parent->ref());
                    const Vec2 before = pixelOf(cube.worldMatrix().translation());
                    drag({10, 10}, way);
                    EXPECT_NEAR_PIXEL(pixelOf(cube.worldMatrix().translation()), before + way) << parent->name();
                }
                choose(Tool::CameraTarget, Tool::Track);
                const Vec3 point = camera.getTarget();
                const Vec2 before = pixelOf(point);
                drag({10, 10}, way);
                EXPECT_NEAR_PIXEL(pixelOf(point), before + way);

                if (projection == Camera::PERSPECTIVE)
                    for (bool out : {false, true}) {
                        choose(Tool::CameraTarget, Tool::Zoom);
                        const Vec3 place = cube.worldMatrix().translation();
                        const Vec2 pixel = pixelOf(place);
                        const double distance = camera.getDistance();
                        drag(pixel, {}, {.alt = out});
                        EXPECT_NEAR_PIXEL(pixelOf(place), pixel);
                        EXPECT_NEAR(camera.getDistance(), distance * (out ? 2 : 0.5), 1e-6);
                    }
            }
}

TEST_F(Manipulator, OneManipulationIsOneUndoStep)
{
    const auto click = [&] { drag({200, 150}, {}); };
    const auto key = [&](bool isRepeat) { tools.nudge(Tool::Up, false, isRepeat); };
    const struct {
        const char* what;
        int target, mode, steps;
        std::function<void()> act;
    } cases[] = {
        {"clicks", Tool::Members, Tool::Track, 0, [&] { click(), click(), click(); }},
        {"a band", Tool::Members, Tool::Select, 0,
         [&] {
             drag({0, 0}, {400, 300});
         }},
        {"a drag", Tool::Members, Tool::Tumble, 1,
         [&] {
             drag({5, 5}, {50, 20});
         }},
        {"a light", Tool::LightTarget, Tool::Tumble, 1,
         [&] {
             drag({5, 5}, {50, 20});
         }},
        {"the camera", Tool::CameraTarget, Tool::Roll, 1,
         [&] {
             drag({5, 5}, {50, 20});
         }},
        {"a zoom", Tool::CameraTarget, Tool::Zoom, 1, click},
        {"an arrow", Tool::Members, Tool::Scale, 1, [&] { key(false); }},
        {"a held arrow", Tool::Members, Tool::Track, 1, [&] { key(false), key(true), key(true); }},
        {"a held arrow turns a light", Tool::LightTarget, Tool::Tumble, 1, [&] { key(false), key(true); }},
        {"arrows", Tool::CameraTarget, Tool::Dolly, 2, [&] { key(false), key(false); }},
        {"an arrow that goes on after undo", Tool::Members, Tool::Track, 1,
         [&] { key(false), undoLastStep(&scene), key(true); }},
        {"an arrow without a role", Tool::Members, Tool::Select, 0, [&] { key(false); }},
        {"sideways, into the depth", Tool::Members, Tool::Dolly, 0,
         [&] {
             drag({5, 5}, {50, 0});
         }},
        {"there and back", Tool::CameraTarget, Tool::Tumble, 0,
         [&] {
             tools.begin(5, 5, false, false, false);
             tools.drag(50, 9, false, false, false);
             tools.drag(5, 5, false, false, false);
             tools.end(false, false);
         }},
        {"nothing is selected", Tool::Members, Tool::Track, 0,
         [&] {
             scene.select(nullptr), drag({5, 5}, {50, 20}), key(false);
         }},
        {"too near to zoom", Tool::CameraTarget, Tool::Zoom, 0, [&] { camera.setLens(500), click(); }},
    };
    LightX& light = *scene.lightAt(1);
    for (const auto& test : cases) {
        SCOPED_TRACE(test.what);
        scene.select(&cube);
        camera.setDistance(400);
        clearUndoHistory(&scene);
        const Matrix4 place = cube.worldMatrix(), view = camera.worldMatrix(), shine = light.worldMatrix();
        const auto isAsBefore = [&] {
            const auto same = [](const Matrix4& a, const Matrix4& b) { return std::equal(a.m[0], a.m[4], b.m[0]); };
            return same(cube.worldMatrix(), place) && same(camera.worldMatrix(), view) &&
                   same(light.worldMatrix(), shine);
        };
        choose(test.target, test.mode);
        test.act();
        EXPECT_EQ(application.undoSteps(), test.steps);
        EXPECT_EQ(isAsBefore(), test.steps == 0);
        while (application.undoSteps())
            undoLastStep(&scene);
        EXPECT_TRUE(isAsBefore());
    }
}

TEST_F(Manipulator, ShiftScalesTheSameWay)
{
    choose(Tool::Members, Tool::Scale);
    const struct {
        Vec2 way;
        SelectionKeys keys;
        bool wider, higher;
    } cases[] = {
        {{60, -3}, {.shift = true}, true, false},
        {{3, -60}, {.shift = true}, false, true},
        {{60, -55}, {.shift = true}, true, true},
        {{60, -3}, {.shift = true, .control = true}, true, true},
    };
    for (const auto& [way, keys, wider, higher] : cases) {
        cube.transform() = Transform();
        drag({100, 100}, way, keys);
        const Vec3& scale = cube.transform().scale();
        EXPECT_EQ(scale.x > 1.2, wider) << way.x << " " << way.y;
        EXPECT_EQ(scale.y > 1.2, higher) << way.x << " " << way.y;
        if (wider && higher) {
            EXPECT_NEAR(scale.x, scale.y, 1e-6);
        }
    }
}

TEST_F(Manipulator, ClicksAndBandsSelect)
{
    Group& group = *new Group(&scene, "group");
    ObjectP& inGroup = *ObjectP::makeCube(&scene, "in group", 20, 20, 20);
    inGroup.setParent(group.ref());
    inGroup.transform().setTranslation({60, 0, 0});
    ObjectP& hidden = *ObjectP::makeCube(&scene, "hidden", 20, 20, 20);
    hidden.transform().setTranslation({-60, 0, 0});
    hidden.setFlag(true, DAGNode::Disabled);
    choose(Tool::Members, Tool::Select);
    const auto selection = [&] {
        std::string names;
        for (int i = 0; i < scene.selectionCount(); i++)
            names += std::string(scene.selectionAt(i)->name()) + " ";
        return names;
    };
    const Vec2 onCube = pixelOf({}), onGroup = pixelOf({60, 0, 0}), onHidden = pixelOf({-60, 0, 0}), none{};
    const Vec2 all{double(width), double(height)}, aroundCube = onCube - Vec2{8, 8};
    const struct {
        const char* what;
        Vec2 from, way;
        bool shift;
        const char* selected;
    } steps[] = {
        {"a click on an object of a group", onGroup, none, false, "group "},
        {"Shift adds", onCube, none, true, "group cube "},
        {"a selected one comes first", onCube, none, false, "cube group "},
        {"Shift takes away", onGroup, none, true, "cube "},
        {"nothing is there, with Shift", {3, 3}, none, true, "cube "},
        {"a hidden one is like nothing", onHidden, none, false, ""},
        {"a band over all", none, all, false, "cube group "},
        {"a band over empty ground, with Shift", none, {20, 20}, true, "cube group "},
        {"a band from below", aroundCube + Vec2{16, 16}, {-16, -16}, false, "cube "},
    };
    for (const auto& step : steps) {
        drag(step.from, step.way, {.shift = step.shift});
        EXPECT_EQ(selection(), step.selected) << step.what;
    }
    tools.end(false, false); // after a double click: there was no press
    EXPECT_EQ(selection(), "cube ");
}

TEST_F(Manipulator, ArrowsGoByFixedSteps)
{
    const auto reset = [&](int mode) {
        cube.transform() = Transform();
        camera.setState({}, false);
        camera.setMode(mode);
    };
    const auto widthOfCube = [&] { return cube.transform().scale().x; };
    const auto yaw = [&] { return cube.transform().rotation().y; };
    const auto eyeAngle = [&] { return std::atan2(camera.getEye().x, camera.getEye().z) * 180 / std::numbers::pi; };
    const struct {
        const char* what;
        int cameraMode, target, mode;
        Tool::Direction key;
        bool shift;
        std::function<double()> value;
        double expected;
    } cases[] = {
        {"to the right", Camera::ORBIT, Tool::Members, Tool::Track, Tool::Right, true,
         [&] { return cube.transform().translation().x; }, 10},
        {"away", Camera::ORBIT, Tool::Members, Tool::Dolly, Tool::Up, false,
         [&] { return cube.transform().translation().z; }, -1},
        {"turned", Camera::ORBIT, Tool::Members, Tool::Tumble, Tool::Right, false, yaw, 5},
        {"wider", Camera::ORBIT, Tool::Members, Tool::Scale, Tool::Right, false, widthOfCube, 1.01},
        {"nearer", Camera::ORBIT, Tool::CameraTarget, Tool::Dolly, Tool::Up, true, [&] { return camera.getDistance(); },
         90},
        {"the scene is grabbed", Camera::ORBIT, Tool::CameraTarget, Tool::Track, Tool::Right, false,
         [&] { return camera.getTarget().x; }, -1},
        {"the eye goes ahead", Camera::HANDHELD, Tool::CameraTarget, Tool::Dolly, Tool::Up, false,
         [&] { return camera.getEye().z; }, 99},
        {"the eye turns about the target", Camera::LOOKAT, Tool::CameraTarget, Tool::Tumble, Tool::Right, false,
         eyeAngle, -5},
        {"as in orbit", Camera::ORBIT, Tool::CameraTarget, Tool::Tumble, Tool::Right, false,
         [&] { return camera.getTumbleLeftRight(); }, -5},
        {"nothing to tumble", Camera::TRANSFORM, Tool::CameraTarget, Tool::Tumble, Tool::Right, false,
         [&] { return camera.getTumbleLeftRight(); }, 0},
    };
    for (const auto& test : cases) {
        reset(test.cameraMode);
        choose(test.target, test.mode);
        tools.nudge(test.key, test.shift, false);
        EXPECT_NEAR(test.value(), test.expected, 1e-6) << test.what;
    }
}

// The pose hands the place of a moved word on to its letters.
TEST_F(Manipulator, AWordOfAPoseMovesInOneUndoStep)
{
    Array<SceneMember*> letters, free;
    typeText("to b", textAttr("Liberation Sans", 90), true)->collectCharObjects(letters);
    VolmoTrackManager& tracks = *application.app->trackManager;
    AnimTrack& track = *tracks.trackOfObject(letters[0]);
    track.segment(0)->setFrames(0, 9);
    track.insertSegment(letters, Array<SceneMember*>(), TransitionSegment, 10, 19);
    track.insertSegment(letters, Array<SceneMember*>(), PoseSegment, 20, 29);
    track.segment(0)->groupTextBy(3, letters[0]);
    free.append(*letters.fromEnd(0));
    track.segment(0)->makeIndependent(free);
    track.propagateSegments(0);

    const auto places = [&] {
        std::string text;
        for (SceneMember* member : std::initializer_list<SceneMember*>{letters[0], letters[1], free[0], &cube}) {
            const Matrix4 world = static_cast<DAGNode*>(member)->worldMatrix();
            for (int i = 0; i < 16; i++)
                text += std::to_string(std::lround(world.m[i / 4][i % 4] * 1000)) + " ";
        }
        return text;
    };
    const auto thereAndBack = [&] {
        tools.begin(5, 5, false, false, false);
        tools.drag(50, 9, false, false, false);
        tools.drag(5, 5, false, false, false);
        tools.end(false, false);
    };
    const struct {
        const char* what;
        int frame, mode, steps;
        std::function<void()> act;
    } cases[] = {
        {"moved", 5, Tool::Track, 1,
         [&] {
             drag({5, 5}, {50, 20});
         }},
        {"turned", 25, Tool::Tumble, 1,
         [&] {
             drag({5, 5}, {50, 20});
         }},
        {"a held arrow", 5, Tool::Track, 1,
         [&] { tools.nudge(Tool::Up, false, false), tools.nudge(Tool::Up, false, true); }},
        {"there and back", 5, Tool::Tumble, 0, thereAndBack},
        {"between poses", 15, Tool::Track, 0,
         [&] {
             drag({5, 5}, {50, 20});
         }},
    };
    for (SceneMember* beside : std::initializer_list<SceneMember*>{nullptr, free[0], &cube})
        for (const auto& test : cases) {
            SCOPED_TRACE(std::string(test.what) + (beside ? beside->name() : ""));
            tracks.setCurrentTime(test.frame);
            scene.select(static_cast<DAGNode*>(letters[0])->parent());
            scene.addToSelection(beside, true);
            clearUndoHistory(&scene);
            const std::string before = places();
            choose(Tool::Members, test.mode);
            test.act();
            const std::string after = places();
            const int steps = beside == &cube && test.frame == 15 ? 1 : test.steps; // no track holds it
            EXPECT_EQ(application.undoSteps(), steps);
            EXPECT_EQ(after != before, steps > 0);
            application.app->sceneManager->undo();
            EXPECT_EQ(places(), before);
            application.app->sceneManager->redo();
            EXPECT_EQ(places(), after);
        }
}

TEST_F(Manipulator, FlagsAreSelectedAndMovedAsOne)
{
    auto& flag = *new FlagCluster(&scene, "flag"); // made of nine parts, most of them without a mesh
    cube.setFlag(true, DAGNode::Disabled);
    camera.frameAll(0.5, false);
    const auto middle = [&] {
        const Box3 box = flag.worldBounds();
        return pixelOf(box.centre());
    };
    choose(Tool::Members, Tool::Track);
    const Vec2 place = middle(), way{30, 20};
    drag(place, {});
    EXPECT_EQ(scene.primarySelection(), &flag);
    drag(place, way);
    EXPECT_NEAR_PIXEL(middle(), place + way);
}
