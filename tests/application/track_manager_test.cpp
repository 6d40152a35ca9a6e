// What tracks say about their objects, and what keeps every object on its track.
#include "anim/anim_globals.h"
#include "anim/anim_track.h"
#include "application.h"
#include "document/camera_manager.h"
#include "document/default_scene.h"
#include "document/member_names.h"
#include "document/object_manager.h"
#include "member_text.h"
#include "play.h"
#include "scene/object.h"
#include "scene/scene.h"
#include "views/view_manipulator.h"

#include <gtest/gtest.h>

class Tracks : public testing::Test
{
protected:
    Object& newSolid()
    {
        application.app->objectManager->createPrimitive(nullptr, true);
        return *scene.objectAt(scene.objectCount() - 1);
    }

    TestApplication application;
    SceneX& scene = application.scene();
    VolmoTrackManager& tracks = *application.app->trackManager;
};

TEST_F(Tracks, HideTheirObjects)
{
    Object &object = newSolid(), &other = newSolid();
    AnimTrack &track = *tracks.trackOfObject(&object), &otherTrack = *tracks.trackOfObject(&other);
    enum { On, Off, Ghost };
    const struct {
        int vis, solo, otherSolo;
        bool shown, renderable;
    } cases[] = {
        {On, Off, Off, true, true},   {Off, Off, Off, false, false}, {On, On, Off, true, true},
        {On, Off, On, false, false},  {On, Off, Ghost, true, false}, {On, Ghost, On, true, true},
        {Off, On, Off, false, false},
    };
    for (const auto& c : cases) {
        track.vis = c.vis;
        track.solo = c.solo;
        otherTrack.solo = c.otherSolo;
        tracks.applyTrackVisibility();
        const std::string what =
            std::to_string(c.vis) + " " + std::to_string(c.solo) + " " + std::to_string(c.otherSolo);
        EXPECT_EQ(tracks.isObjectShown(&object), c.shown) << what;
        EXPECT_EQ(tracks.isObjectRenderable(&object), c.renderable) << what;
        EXPECT_EQ(object.isVisible(), c.renderable) << what;
    }
    track.vis = track.lock = On;
    EXPECT_FALSE(tracks.objectSelectable(&object));
    EXPECT_TRUE(tracks.objectSelectable(&other));

    track.solo = Off;
    tracks.applyTrackVisibility();
    other.transform().setTranslation({5000, 0, 0});
    otherTrack.vis = Off;
    application.app->cameraManager->fitAll(false);
    EXPECT_LT(length(scene.cameraAt(0)->getTarget()), 1);

    for (const int solo : {Ghost, On}) { // a new object is shown: without a timeline nobody could do that later
        otherTrack.solo = solo;
        EXPECT_TRUE(tracks.isObjectRenderable(&newSolid())) << solo;
    }
}

TEST_F(Tracks, BeginWithAPoseOfOneSecond)
{
    const struct {
        int start, end;
        float rate;
        int first, last;
    } cases[] = {{0, 300, 24, 0, 23}, {0, 10, 24, 0, 10}, {50, 300, 30, 50, 79}};
    for (const auto& c : cases) {
        scene.animGlobals()->setFrameStart(c.start);
        scene.animGlobals()->setFrameEnd(c.end);
        scene.animGlobals()->setFramesPerSecond(c.rate);
        const AnimTrackSegment& pose = *tracks.trackOfObject(&newSolid())->segment(0);
        EXPECT_EQ(pose.frameStart, c.first);
        EXPECT_EQ(pose.lastFrame(), c.last);
    }
    tracks.setCurrentTime(-5); // without a timeline frames stay in the range
    EXPECT_EQ(tracks.currentFrame(), 50);
    tracks.storeCurrentFrame(400); // but for the one where a timeline has left the marker
    tracks.setCurrentTime(400);
    EXPECT_EQ(tracks.currentFrame(), 400);
}

// Edits hold at poses. Between them the user is told why not, once.
TEST_F(Tracks, TakeUpEditsAtPoses)
{
    Object &object = newSolid(), &other = newSolid();
    for (Object* each : {&object, &other}) {
        AnimTrack& track = *tracks.trackOfObject(each);
        Array<SceneMember*> held;
        held.append(each);
        track.insertSegment(held, Array<SceneMember*>(), PoseSegment, 60, 89);
        track.insertSegment(held, Array<SceneMember*>(), TransitionSegment, 30, 59);
        scene.addToSelection(each, true);
    }
    const auto moveAt = [&](int frame) {
        tracks.setCurrentTime(frame);
        object.transform().setTranslation({100, 0, 0});
        application.finishMove();
        return object.transform().translation().x;
    };
    EXPECT_EQ(moveAt(60), 100);
    double x = 0;
    play([&] { x = moveAt(45); }, "expect \"*can only be adjusted at Poses*\" text active\nanswer OK");
    EXPECT_NEAR(x, 50, 5);
    tracks.setCurrentTime(0);
    EXPECT_EQ(object.transform().translation().x, 0);
    EXPECT_EQ(moveAt(200), 100); // the last pose holds

    AnimTrack& track = *tracks.trackOfObject(&object);
    track.segments.clear();
    object.transform().setTranslation({33, 0, 0});
    application.finishMove();
    Array<SceneMember*> held;
    held.append(&object);
    track.insertSegment(held, Array<SceneMember*>(), PoseSegment, 0, 29);
    tracks.setCurrentTime(0);
    EXPECT_EQ(object.transform().translation().x, 33);
}

TEST_F(Tracks, RefusedEditsLeaveNoStep)
{
    Object& object = newSolid();
    CameraX& camera = *scene.cameraAt(0);
    tracks.addTrack("Camera Track", Array<SceneMember*>(), AnimTrack::CameraTrack);
    for (int i = 0; AnimTrack* track = tracks.trackAt(i); i++) {
        Array<SceneMember*> held, cameras;
        (i ? held : cameras).append(i ? static_cast<SceneMember*>(&object) : &camera);
        track->insertSegment(held, cameras, PoseSegment, 60, 89);
        track->insertSegment(held, cameras, TransitionSegment, 30, 59);
    }
    scene.select(&object);
    ViewManipulator tools(&camera, {0, 400, 300, 0});
    const struct {
        int target, mode, frame, steps;
        const char* answer;
    } cases[] = {
        {ViewManipulator::Members, ViewManipulator::Track, 60, 1, ""},
        {ViewManipulator::Members, ViewManipulator::Track, 45, 0, "answer OK"},
        {ViewManipulator::CameraTarget, ViewManipulator::Tumble, 60, 1, ""},
        {ViewManipulator::CameraTarget, ViewManipulator::Tumble, 45, 0, "answer Cancel"},
        {ViewManipulator::CameraTarget, ViewManipulator::Zoom, 45, 0, "answer Cancel"},
    };
    const auto drag = [&] {
        tools.begin(100, 100, false, false, false);
        tools.drag(150, 120, false, false, false);
        tools.end(false, false);
    };
    for (const auto& c : cases) {
        tracks.setCurrentTime(c.frame);
        clearUndoHistory(&scene);
        tools.setTarget(c.target);
        tools.setMode(c.mode);
        play(drag, c.answer);
        EXPECT_EQ(application.undoSteps(), c.steps) << c.target << " " << c.mode << " " << c.frame;
    }

    clearUndoHistory(&scene);
    tracks.trackAt(0)->lock = 0; // which holds the camera of the scene alone
    drag();
    EXPECT_EQ(application.undoSteps(), 0);
    tools.setView(scene.findCamera("profile_cam"), {0, 400, 300, 0});
    drag();
    EXPECT_EQ(application.undoSteps(), 1);
}

// Objects go with the groups that the user puts them into.
TEST_F(Tracks, FollowGroups)
{
    char name[256];
    groupTagName(2, name);
    Group& group = *new Group(&scene, name);
    Object& object = newSolid();
    application.app->objectManager->putIntoGroup(2, &object, false, true);
    group.transform().setTranslation({100, 0, 0});
    scene.select(&group);
    application.finishMove();
    tracks.setCurrentTime(20);
    EXPECT_EQ(object.worldMatrix().translation().x, 100);
    scene.select(&object);
    object.transform().setTranslation({7, 0, 0});
    application.finishMove();
    group.transform().setTranslation({200, 0, 0});
    tracks.setCurrentTime(0);
    EXPECT_EQ(object.worldMatrix().translation().x, 207);
}

TEST_F(Tracks, KeepTheViewOfACameraTrack)
{
    newSolid();
    CameraX& camera = *scene.cameraAt(0);
    tracks.addTrack("Camera Track", Array<SceneMember*>(), AnimTrack::CameraTrack);
    EXPECT_EQ(scene.trackAt(0)->trackType, AnimTrack::CameraTrack);
    const Vec3 before = camera.getEye();
    application.app->cameraManager->applyViewPreset(TopView, true);
    tracks.checkEditAtPose(true, false, false, nullptr, nullptr, true);
    const Vec3 chosen = camera.getEye();
    EXPECT_GT(length(chosen - before), 1);
    tracks.setCurrentTime(10);
    EXPECT_LT(length(camera.getEye() - chosen), 1e-6);
    application.app->sceneManager->undo();
    tracks.setCurrentTime(0);
    EXPECT_LT(length(camera.getEye() - before), 1e-6);
}

// Scenes may come without tracks, or with damaged ones.
TEST_F(Tracks, AreMendedWhenASceneIsRead)
{
    Object &object = newSolid(), &other = newSolid();
    Array<SceneMember*> both;
    both.append(&object);
    both.append(&other);
    auto* damaged = new AnimTrack(&scene, "damaged");
    damaged->setAssociatedObjects(both);
    scene.deleteMember(tracks.trackOfObject(&other));
    delete &other; // without a word to the tracks
    Object& orphan = newSolid();
    scene.deleteMember(tracks.trackOfObject(&orphan));
    play([&] { tracks.checkTracksOnLoad(); },
         "expect \"*Empty object slot in Animation Track 'damaged'*\" text active\nanswer OK\n"
         "expect \"*Double-found object 'Primitive.1' in Animation Track 'damaged'*\" text active\nanswer OK");
    EXPECT_EQ(tracks.trackOfObject(&object), damaged);
    EXPECT_EQ(damaged->associatedCount(), 1);
    ASSERT_TRUE(tracks.trackOfObject(&orphan));
    EXPECT_TRUE(tracks.isAnimated(&orphan));

    new Group(&scene, "group");
    const std::string entries = "object \"group\"\nobject \"" + std::string(object.name()) + "\"\nobject \"gone\"\n";
    readInto(*damaged, entries + entries);
    play([&] { tracks.checkTracksOnLoad(); },
         "expect \"*Empty object slot in Animation Track 'damaged'*\" text active\nanswer OK\n"
         "expect \"*Double-found object 'Primitive.1' in Animation Track 'damaged'*\" text active\nanswer OK");
    EXPECT_EQ(damaged->associatedCount(), 1);
}
