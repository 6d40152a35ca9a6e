// Poses and transitions: where their objects are at each frame.
#include "anim/anim_globals.h"
#include "anim/anim_pose.h"
#include "anim/anim_track.h"
#include "anim/anim_transition.h"
#include "anim/seeds.h"
#include "anim/show_frame.h"
#include "member_text.h"
#include "modeling/character_profile.h"
#include "modeling/extruded_object.h"
#include "modeling/profile_sequence.h"
#include "near.h"
#include "scene/primitive_object.h"
#include "scene/scene.h"

#include <cmath>
#include <functional>
#include <gtest/gtest.h>

// A track with some objects in a row, 100 apart.
struct Row {
    explicit Row(int count = 3)
    {
        for (int i = 0; i < count; i++) {
            Object* object = new ObjectP(&scene, ("box" + std::to_string(i)).c_str());
            object->transform().setTranslation({i * 100 - (count - 1) * 50.0, 0, 0});
            objects.append(object);
        }
        track.setAssociatedObjects(objects);
    }

    AnimPose& pose(int first, int last) { return static_cast<AnimPose&>(add(PoseSegment, first, last)); }
    AnimTransition& transition(int first, int last)
    {
        return static_cast<AnimTransition&>(add(TransitionSegment, first, last));
    }
    AnimTrackSegment& add(int kind, int first, int last)
    {
        return *track.segment(track.insertSegment(objects, Array<SceneMember*>(), kind, first, last));
    }

    Transform& at(int i) { return static_cast<Object*>(objects[i])->transform(); }
    Matrix4 matrix(int i) { return at(i).matrix(); }
    Array<SceneMember*> only(int i)
    {
        Array<SceneMember*> out;
        out.append(objects[i]);
        return out;
    }

    SceneX scene;
    Array<SceneMember*> objects;
    AnimTrack& track = *new AnimTrack(&scene, "Object Track");
};

TEST(Seeds, GiveKnownValues)
{
    EXPECT_NEAR(unitRandom(7, 0), 0.1848940, 1e-7);
    EXPECT_NEAR(unitRandom(7, 1), 0.2181594, 1e-7);
    EXPECT_NEAR(unitRandom(7, 2), 0.4327688, 1e-7);
}

TEST(Animation, PoseArrangesItsObjects)
{
    Row row;
    AnimPose& pose = row.pose(0, 9);
    pose.settings.spread = 50;
    pose.settings.globalCenterRotation = {0, 0, 90};
    pose.settings.moveDistance = 30;
    pose.settings.moveDirectionVector = {0, 1, 0};
    row.track.evaluateAt(4);
    expectNear(row.at(0).translation(), {0, -120, 0}, 1e-5);
    expectNear(row.at(2).translation(), {0, 180, 0}, 1e-5);
    EXPECT_EQ(row.at(0).rotation(), Vec3(0, 0, 90));
}

TEST(Animation, TwoLinesHaveRoomInEachDistribution)
{
    for (int type = AnimPoseSettings::HorizontalLine; type <= AnimPoseSettings::Square; type++) {
        Row row(10);
        for (int i = 0; i < 10; i++)
            row.at(i).setTranslation({i % 5 * 100.0, i / 5 * -120.0, 0});
        row.track.setAssociatedObjects(Array<SceneMember*>());
        row.track.setAssociatedObjects(row.objects);
        AnimPoseSettings& settings = row.pose(0, 9).settings;
        settings.distributeType = type;
        settings.distributeParam1 = type <= AnimPoseSettings::VerticalLine; // one line, or as wide as high
        settings.distributeParam2 = 0;
        settings.distributeParam2b = 360;
        row.track.evaluateAt(0);
        for (int i = 1; i < 10; i++)
            EXPECT_GT(length(row.at(i).translation() - row.at(i - 1).translation()), 90) << type << " " << i;
    }
}

// Objects start one after the other, each on an arch.
TEST(Animation, TransitionCascades)
{
    Row row;
    row.pose(0, 9);
    AnimPose& moved = row.pose(20, 29);
    moved.settings.moveDistance = 60;
    moved.settings.moveDirectionVector = {1, 0, 0};
    AnimTransition& transition = row.transition(10, 19);
    transition.sequence.overlap = 0;
    transition.path.bowAmount = 50;
    const struct {
        double frame;
        Vec3 places[3];
    } cases[] = {
        {14, {{-40, 0, 0}, {21.8182, 27.2890, 0}, {100, 0, 0}}},
        {-5, {{-100, 0, 0}, {0, 0, 0}, {100, 0, 0}}},
        {9, {{-100, 0, 0}, {0, 0, 0}, {100, 0, 0}}},
        {20, {{-40, 0, 0}, {60, 0, 0}, {160, 0, 0}}},
        {500, {{-40, 0, 0}, {60, 0, 0}, {160, 0, 0}}},
    };
    for (const auto& c : cases) {
        row.track.evaluateAt(c.frame);
        for (int i = 0; i < 3; i++)
            expectNear(row.at(i).translation(), c.places[i], 1e-4, std::to_string(c.frame).c_str());
    }
    row.track.evaluateAt(9.5); // between two segments
    EXPECT_GT(row.at(0).translation().x, -100);
    EXPECT_EQ(row.at(1).translation(), Vec3(0, 0, 0));

    row.track.deleteSegment(1); // the pose before a gap holds
    row.track.evaluateAt(15);
    EXPECT_EQ(row.at(0).translation(), Vec3(-100, 0, 0));
}

// Poses over the frames 0 to 9 and 20 to 29, the second one 60 further, and a transition between them
struct Way : Row {
    Way()
    {
        pose(0, 9);
        AnimPose& moved = pose(20, 29);
        moved.settings.moveDistance = 60;
        moved.settings.moveDirectionVector = {1, 0, 0};
        moved.settings.localCenterRotation = {0, 0, 100};
    }
    AnimTransition& way = transition(10, 19);
};

TEST(Animation, ObjectsStartInTheirOrder)
{
    using S = AnimSequenceParams;
    const struct {
        int launchType;
        int first;
    } cases[] = {{S::Birth, 0},       {S::ReverseBirth, 2}, {S::Selection, 1},   {S::ReverseSelection, 2},
                 {S::TopToBottom, 1}, {S::BottomToTop, 2},  {S::LeftToRight, 0}, {S::RightToLeft, 2}};
    for (const auto& c : cases) {
        Way row;
        AnimPose& start = static_cast<AnimPose&>(*row.track.segment(0));
        row.track.evaluateAt(0);
        row.at(1).setTranslation({0, 10, 0});
        row.at(2).setTranslation({100, -10, 0});
        start.storePlacements(0, row.objects);
        row.scene.select(row.objects[1]);
        row.scene.addToSelection(row.objects[2], false);
        row.way.sequence.launchType = c.launchType;
        row.way.sequence.overlap = 0;
        row.track.evaluateAt(11);
        for (int i = 0; i < 3; i++)
            EXPECT_EQ(row.at(i).translation().x > i * 100 - 100, i == c.first) << c.launchType << " " << i;
    }
    Way row;
    row.way.length = 7;
    row.way.sequence.startEase = row.way.sequence.endEase = 50;
    row.way.sequence.easeAmount = 100;
    row.track.evaluateAt(11); // a quarter of the time
    EXPECT_NEAR(row.at(1).translation().x, 60 * 0.125, 1e-9);
}

// Whatever happens on the way: it begins and ends as the poses want it.
TEST(Animation, ActionsFitBetweenThePoses)
{
    for (int type = AnimPathAction::NoAction; type <= AnimPathAction::FreeOffsetTumble; type++) {
        Way row;
        CameraX* camera = new CameraX(&row.scene, "view");
        camera->setMode(Camera::TRANSFORM);
        camera->transform().setTranslation({500, 300, 200});
        AnimPath& path = row.way.path;
        path.setShape(50, 90, AnimPath::RandomSpread, 30, 40, 80, AnimPath::Alternating, 60, 70, 20, 30, 45);
        AnimPathAction& action = row.way.action;
        action.actionType = type;
        action.amount1 = 800;
        action.amount2 = action.amount3 = action.amount4 = 70;
        for (const auto& [pose, way] : {std::pair(9.0, 9.000001), {20.0, 19.999999}}) {
            row.track.evaluateAt(pose);
            const Matrix4 there = row.matrix(1);
            row.track.evaluateAt(way);
            EXPECT_LT(distance(row.matrix(1), there), 1e-3) << type << " " << way;
        }
        row.track.evaluateAt(14.5);
        const Vec3 front = row.matrix(1).axis(2);
        const Vec3 place = row.at(1).translation();
        if (type == AnimPathAction::FaceCamera)
            expectNear(front, unit(Vec3(500, 300, 200) - place), 1e-5);
        if (type != AnimPathAction::Follow3D)
            continue;
        action.amount2 = 100;
        row.track.evaluateAt(14.5);
        const Vec3 ahead = row.matrix(1).axis(2);
        row.track.evaluateAt(14.51);
        expectNear(ahead, unit(row.at(1).translation() - place), 0.01);
    }
}

// However the way leads, whichever side looks ahead, and whether it overshoots: from moment to moment an object turns
// only a little, and its top stays up where nothing else is asked for.
TEST(Animation, ObjectsFollowTheirWayWithoutAFlip)
{
    using Action = AnimPathAction;
    const Vec3 ways[] = {{0, 0, 1}, {0, 0, -1}, {1, 0, 0}, {-1, 0, 0}, {0, 1, 0}, unit(Vec3(-2, 1, 2))};
    for (int type : {Action::Follow2D, Action::Follow3D})
        for (int face = Action::Front; face <= Action::Right; face++)
            for (const Vec3& way : ways)
                for (float overshoot : {0.f, 60.f}) {
                    Row row(1);
                    row.pose(0, 9);
                    AnimPose& moved = row.pose(50, 59);
                    moved.settings.moveDistance = 400;
                    moved.settings.moveDirectionVector = way;
                    AnimTransition& transition = row.transition(10, 49);
                    transition.path.bowAmount = 40;
                    transition.path.endOvershoot = overshoot;
                    transition.action.actionType = type;
                    transition.action.faceValue = face;
                    transition.action.amount2 = 100;
                    const bool staysUp =
                        face <= Action::Back || (type == Action::Follow3D && face >= Action::Left && !way.y);
                    double farthest = 0, lowest = 1;
                    Matrix4 before = row.matrix(0);
                    for (double frame = 9; frame <= 50; frame += 0.05) {
                        row.track.evaluateAt(frame);
                        const Matrix4 now = row.matrix(0);
                        for (int axis : {0, 1, 2})
                            farthest = std::max(farthest, length(now.axis(axis) - before.axis(axis)));
                        lowest = std::min(lowest, now.axis(1).y);
                        before = now;
                    }
                    SCOPED_TRACE(std::to_string(type) + " side " + std::to_string(face) + " to " +
                                 std::to_string(way.x) + " " + std::to_string(way.y) + " " + std::to_string(way.z));
                    EXPECT_LT(farthest, 0.2);
                    EXPECT_TRUE(!staysUp || lowest > -0.01) << lowest;
                }
}

TEST(Animation, ObjectsFaceTheCameraUpright)
{
    Row row;
    row.pose(0, 9);
    row.pose(20, 29);
    row.transition(10, 19).action.actionType = AnimPathAction::FaceCamera;
    CameraX* camera = new CameraX(&row.scene, "view");
    camera->setMode(Camera::TRANSFORM);
    for (int degrees = 0; degrees < 360; degrees += 15) {
        const double angle = degrees * M_PI / 180;
        camera->transform().setTranslation({1000 * std::sin(angle), 364, 1000 * std::cos(angle)});
        row.track.evaluateAt(14.5);
        EXPECT_GT(row.matrix(1).axis(1).y, 0.9) << degrees;
        EXPECT_GT(dot(row.matrix(1).axis(2), unit(camera->transform().translation())), 0.99) << degrees;
    }
}

// The camera passes behind an object that still turns to it, or already back: it goes on to the same side.
TEST(Animation, ObjectsFollowACameraThatPassesBehind)
{
    for (double first : {178.0, 160.0}) {
        Row row(1);
        row.pose(0, 9);
        row.pose(50, 59);
        row.transition(10, 49).action.actionType = AnimPathAction::FaceCamera;
        CameraX* camera = new CameraX(&row.scene, "view");
        Array<SceneMember*> cameras;
        cameras.append(camera);
        AnimTrack& view = *new AnimTrack(&row.scene, "Camera Track", AnimTrack::CameraTrack);
        view.setCameraList(cameras);
        for (int i : {0, 1}) {
            camera->setTumbleLeftRight(first + 22 * i);
            view.insertSegment(Array<SceneMember*>(), cameras, PoseSegment, 50 * i, 50 * i + 9);
        }
        view.insertSegment(Array<SceneMember*>(), cameras, TransitionSegment, 10, 49);

        Matrix4 before = row.matrix(0);
        for (double frame = 9; frame <= 50; frame += 0.05) {
            view.evaluateAt(frame);
            row.track.evaluateAt(frame);
            const Matrix4 now = row.matrix(0);
            EXPECT_LT(length(now.axis(0) - before.axis(0)), 0.1) << first << " " << frame;
            before = now;
        }
    }
}

// An object passes its place once, by that part of the way, and comes back.
TEST(Animation, PathsOvershootOnce)
{
    const struct {
        float start, end;
        int turns;
    } cases[] = {{0, 0, 0}, {0, 30, 1}, {0, 100, 1}, {30, 0, 1}, {100, 360, 2}};
    for (const auto& c : cases) {
        Way row;
        row.way.path.startOvershoot = c.start;
        row.way.path.endOvershoot = c.end;
        double least = 0, most = 0, last = 0, step = 0;
        int turns = 0;
        for (double frame = 9; frame <= 20; frame += 0.01) {
            row.track.evaluateAt(frame);
            const double x = row.at(1).translation().x;
            turns += (x - last) * step < 0;
            step = std::abs(x - last) > 1e-9 ? x - last : step;
            last = x;
            least = std::min(least, x);
            most = std::max(most, x);
        }
        SCOPED_TRACE(std::to_string(c.start) + " " + std::to_string(c.end));
        EXPECT_EQ(turns, c.turns);
        EXPECT_NEAR(least, -60 * c.start / 360, 0.1);
        EXPECT_NEAR(most, 60 + 60 * c.end / 360, 0.1);
    }
}

static void setPivot(Transform& transform, const Vec3& origin)
{
    const Matrix4 held = transform.matrix();
    transform.setOrigin(origin);
    transform.setMatrix(held);
}

// What is moved by hand stays there, whatever the pose does to the object.
TEST(Animation, PosesKeepWhatWasMovedByHand)
{
    using S = AnimPoseSettings;
    const struct {
        const char* name;
        std::function<void(AnimPose&)> set;
    } cases[] = {
        {"plain", [](AnimPose&) {}},
        {"spread", [](AnimPose& p) { p.settings.spread = 50; }},
        {"center", [](AnimPose& p) { p.settings.moveToCenter = true; }},
        {"shuffle", [](AnimPose& p) { p.settings.shuffleType = -1; }},
        {"scatter", [](AnimPose& p) { p.settings.randomizeDistance = 50; }},
        {"turned",
         [](AnimPose& p) {
             p.settings.localCenterRotation = {20, 370, -40};
         }},
        {"all turned",
         [](AnimPose& p) {
             p.settings.globalCenterRotation = {20, 30, -40};
         }},
        {"sized",
         [](AnimPose& p) {
             p.settings.localScale = {50, 200, -100};
         }},
        {"all sized",
         [](AnimPose& p) {
             p.settings.globalScale = {50, 200, 100};
         }},
        {"lines", [](AnimPose& p) { p.settings.distributeType = S::VerticalLine; }},
        {"circle", [](AnimPose& p) { p.settings.distributeType = S::CircleY; }},
        {"square", [](AnimPose& p) { p.settings.distributeType = S::Square; }},
        {"cylinder", [](AnimPose& p) { p.settings.distributeType = S::CylinderWrap; }},
        {"group",
         [](AnimPose& p) {
             Array<SceneMember*> objects;
             p.elementObjects(objects);
             objects.removeRange(2, 1);
             p.groupObjects(p.track.scene(), "Pair", objects, true);
             p.settings.localCenterRotation = {0, 30, 0};
         }},
        {"tumbling",
         [](AnimPose& p) {
             p.action.actionType = AnimPathAction::PoseFreeTumble;
             p.action.amount1 = 500;
         }},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        Row row;
        setPivot(row.at(1), {3, 4, 5});
        AnimPose& pose = row.pose(0, 9);
        row.pose(20, 29).settings.spread = 10;
        c.set(pose);
        Matrix4 before[3], later[3];
        row.track.evaluateAt(25);
        for (int i = 0; i < 3; i++)
            later[i] = row.matrix(i);
        row.track.evaluateAt(4);
        for (int i = 0; i < 3; i++)
            before[i] = row.matrix(i);

        row.at(1).setTranslation({7, 80, 9});
        row.at(1).setRotation({10, 200, 30});
        row.at(1).setScale({2, 2, 3});
        const Matrix4 byHand = row.matrix(1);
        pose.storePlacements(4, row.only(1));
        row.track.evaluateAt(25);
        for (int i = 0; i < 3; i++)
            EXPECT_LT(distance(row.matrix(i), later[i]), 1e-5);
        row.track.evaluateAt(4);
        EXPECT_LT(distance(row.matrix(1), byHand), 1e-5);
        EXPECT_LT(distance(row.matrix(0), before[0]) + distance(row.matrix(2), before[2]), 1e-5);
        EXPECT_TRUE(row.track.hasPoseTweaks());

        pose.resetElementTweaks();
        row.track.evaluateAt(4);
        EXPECT_LT(distance(row.matrix(1), before[1]), 1e-5);
    }
}

// A new outline or another node above it don't move an object, turned by hand as it is.
TEST(Animation, ObjectsStayWithAnotherPivotOrParent)
{
    Row row;
    AnimPose& pose = row.pose(0, 9);
    row.pose(20, 29);
    row.track.evaluateAt(0);
    row.at(1).setRotation({0, 0, 40});
    row.at(1).setTranslation({5, 6, 7});
    pose.storePlacements(0, row.only(1));
    Object& object = *row.scene.objectAt(1);
    const Matrix4 before = object.worldMatrix();

    setPivot(row.at(1), {30, 10, 0});
    row.track.evaluateAt(0);
    EXPECT_LT(distance(object.worldMatrix(), before), 1e-5);

    Group* group = new Group(&row.scene, "Node");
    group->transform().setTranslation({100, 0, 0});
    group->transform().setRotation({0, 30, 0});
    object.setParent(group->ref());
    row.track.evaluateAt(0);
    EXPECT_LT(distance(object.worldMatrix(), before), 1e-5);
    group->transform().setTranslation({200, 0, 0}); // it takes along what it holds
    row.track.evaluateAt(0);
    EXPECT_NEAR(object.worldMatrix().translation().x, before.translation().x + 100, 1e-5);
    row.track.evaluateAt(25);
    EXPECT_NEAR(object.worldMatrix().translation().x, 100, 1e-5);
}

// Every setting differs from its default.
static const char trackText[] = R"(name "Logo"
trackType 2
vis off
solo ghost
lock on
selected 1
object "box0"
home 1.000000 2.000000 3.000000 -100.000000 0.000000 0.000000 0.000000 10.000000 0.000000 1.000000 1.000000 2.000000
object "box1"
home 0.000000 0.000000 0.000000 0.000000 0.000000 0.000000 0.000000 0.000000 0.000000 1.000000 1.000000 1.000000
object "box2"
home 0.000000 0.000000 0.000000 100.000000 0.000000 0.000000 0.000000 0.000000 0.000000 1.000000 1.000000 1.000000
camera "view"
begin AnimPose
animVersion "4.0"
frameStart -5
length 20
description "It's here"
selected 1
current 1
begin AnimPoseSettings
moveToCenter 1
spread 40.000000
shuffleType 2
shuffleSeed 12
distributeType 10194
distributeSize 150.000000
distributeParam1 20.000000
distributeParam2 30.000000
distributeParam2b 270.000000
distributeMenu1 10207
distributeCheck1 0
randomizeDistance 25.000000
randomizeSeed 9
moveXYZ 1
moveDistance 17.000000
moveDirection 90.000000 45.000000
moveDirectionVector 0.000000 1.000000 0.000000
localScale 90.000000 110.000000 120.000000
globalScale 80.000000 120.000000 70.000000
localCenterRotation 0.000000 45.000000 0.000000
globalCenterRotation 10.000000 20.000000 30.000000
end AnimPoseSettings
begin AnimPathAction
actionType 10242
startTime 10.000000
endTime 90.000000
amount1 400.000000
amount2 30.000000
amount3 2.000000
amount4 3.000000
useCommonCenter 1
faceValue 10162
randomSeed 77
end AnimPathAction
begin AnimVis
visType 2
startTime 20.000000
endTime 60.000000
end AnimVis
element "box2" 1 0 1
tweak 1.000000 2.000000 3.000000 0.000000 0.000000 50.000000 1.000000 1.000000 1.500000
element "box0" 1 0 0
startOffset 10.000000 20.000000 30.000000 5.000000 0.000000 0.000000 2.000000 2.000000 2.000000
element "view" 1 1 0
cameraState 1 1 "#12" 36.000000 200.000000 1.000000 2.000000 3.000000 4.000000 5.000000 6.000000 70.000000 8.000000 9.000000 10.000000
element "box1" 0 1 0
group "Pair" 1
member "box2"
member "box0"
end AnimPose
begin AnimTransition
animVersion "4.0"
frameStart 15
length 30
description ""
selected 0
current 0
doAutoSmooth 0
begin AnimSmoothingParams
startSmooth 50.000000
endSmooth 60.000000
end AnimSmoothingParams
begin AnimSequenceParams
minimizeRotations 1
launchType 10109
launchSeed 5
overlap 30
startGaps 20
endGaps 10
clumps 2
startEase 30
endEase 40
easeAmount 80
end AnimSequenceParams
begin AnimPath
bowAmount 50.000000
bowAmount2 80.000000
bowAmountStyle 6
bowCenter 20.000000
bowDirection 30.000000
bowDirection2 90.000000
bowDirectionStyle 4
startOvershoot 40.000000
endOvershoot 50.000000
startPinch 60.000000
endPinch 70.000000
twist 80.000000
bowAmountSeed 21
bowDirectionSeed 22
end AnimPath
begin AnimPathAction
actionType 10152
startTime 10.000000
endTime 90.000000
amount1 400.000000
amount2 50.000000
amount3 0.000000
amount4 0.000000
useCommonCenter 0
faceValue 10166
randomSeed 0
end AnimPathAction
begin AnimVis
visType 3
startTime 0.000000
endTime 50.000000
end AnimVis
element "box0" 1 1 1
element "box1" 1 1 0
element "box2" 1 1 0
launch "box1"
launch "box0"
launch "box2"
end AnimTransition
begin AnimPose
animVersion "3.0"
frameStart 45
length 1
description ""
selected 0
current 0
)";

TEST(Animation, TracksComeBackFromTheirText)
{
    std::string text = trackText;
    AnimPoseSettings settings;
    AnimPathAction action;
    AnimVis vis;
    for (CommandEnabler* record : std::initializer_list<CommandEnabler*>{&settings, &action, &vis})
        text +=
            "begin " + std::string(record->className()) + "\n" + textOf(*record) + "end " + record->className() + "\n";
    text += "element \"box0\" 1 1 0\nelement \"box1\" 1 1 0\nelement \"box2\" 1 1 0\nend AnimPose\n";
    Row first, second;
    for (Row* row : {&first, &second}) {
        new CameraX(&row->scene, "view");
        row->at(0).setOrigin({1, 2, 3});
        row->track.setAssociatedObjects(Array<SceneMember*>());
    }
    EXPECT_EQ(readInto(first.track, text), "");
    EXPECT_EQ(textOf(first.track), text);
    // A copy, evaluated at once and in another order, looks the same.
    AnimTrack copy(&second.scene, first.track, CopyOver);
    EXPECT_EQ(textOf(copy), text);
    for (int k = 0; k < 50; k++)
        copy.evaluateAt(k * 17 % 50 - 3.5);
    for (int k = 0; k < 50; k++) {
        const double frame = k * 29 % 50 - 4.5;
        first.track.evaluateAt(frame);
        copy.evaluateAt(frame);
        for (int i = 0; i < 3; i++) {
            EXPECT_LT(distance(first.matrix(i), second.matrix(i)), 1e-9) << frame;
            EXPECT_EQ(first.scene.objectAt(i)->opacity, second.scene.objectAt(i)->opacity) << frame;
        }
    }
}

TEST(Animation, ScenesKeepTheirAnimation)
{
    Way row;
    row.way.groupObjects(&row.scene, "All", row.objects, false);
    row.track.propagateSegments(1);
    row.scene.animGlobals()->setFrameEnd(77);
    showFrame(&row.scene, 14.5);
    row.scene.writeAll = 1;

    SceneX loaded;
    EXPECT_EQ(readInto(loaded, textOf(row.scene) + "\nend SceneX"), "");
    ASSERT_EQ(loaded.trackCount(), 1);
    EXPECT_EQ(textOf(*loaded.trackAt(0)), textOf(row.track));
    EXPECT_EQ(loaded.animGlobals()->frameEnd(), 77);
    showFrame(&loaded, 17);
    showFrame(&row.scene, 17);
    EXPECT_EQ(currentAnimationSeconds, 17 / 30.0);
    for (int i = 0; i < 3; i++)
        EXPECT_LT(distance(loaded.objectAt(i)->worldMatrix(), row.matrix(i)), 1e-5);

    // What isn't saved follows the frame; what is saved stays.
    row.way.vis.visType = AnimVis::FadeOff;
    const Matrix4 before = row.matrix(0);
    showFrame(&row.scene, 12, true);
    EXPECT_LT(row.scene.objectAt(0)->opacity, 1);
    EXPECT_EQ(distance(row.matrix(0), before), 0);

    // Profile sequences show their beginning before the animation, whatever was shown last.
    showFrame(&row.scene, -5);
    EXPECT_EQ(sequenceFrame, 0);
}

TEST(Animation, SeedsChangeOnlyWhenAsked)
{
    setFreshSeedState(1);
    Row row(20);
    AnimPose& pose = row.pose(0, 9);
    AnimPoseSettings settings;
    settings.shuffleType = -1;
    settings.shuffleSeed = 0;
    pose.applySettings(settings);
    row.track.evaluateAt(0);
    const Vec3 shuffled = row.at(3).translation();
    settings = pose.settings;
    settings.moveDistance = 10;
    pose.applySettings(settings);
    row.track.evaluateAt(0);
    expectNear(row.at(3).translation(), shuffled + Vec3(0, 0, 10), 1e-9);
    settings.shuffleSeed = 0;
    pose.applySettings(settings);
    row.track.evaluateAt(0);
    EXPECT_NE(row.at(3).translation().x, shuffled.x);

    AnimPath path;
    path.bowAmount2 = 100;
    path.bowAmountStyle = AnimPath::RandomSpread;
    path.renewStyleSeeds(false, false, 5);
    const double value = path.amountOf(2);
    path.renewStyleSeeds(false, true, 5);
    EXPECT_EQ(path.amountOf(2), value);
    path.renewStyleSeeds(true, false);
    path.renewStyleSeeds(false, false, 5);
    EXPECT_NE(path.amountOf(2), value);
}

TEST(Animation, CamerasRunSmoothlyThroughTheirPoses)
{
    SceneX scene;
    CameraX* camera = new CameraX(&scene, "Camera");
    AnimTrack& track = *new AnimTrack(&scene, "Camera Track", AnimTrack::CameraTrack);
    Array<SceneMember*> cameras;
    cameras.append(camera);
    track.setCameraList(cameras);
    for (int i = 0; i < 3; i++) {
        camera->setDistance(100 * (i + 1));
        track.insertSegment(Array<SceneMember*>(), cameras, PoseSegment, i * 30, i * 30);
    }
    for (int frame : {1, 31})
        static_cast<AnimTransition*>(
            track.segment(track.insertSegment(Array<SceneMember*>(), cameras, TransitionSegment, frame, frame + 28)))
            ->doAutoSmooth = true;
    EXPECT_TRUE(track.segment(0)->isCameraSegment());
    camera->setProjection(Camera::ORTHOGRAPHIC); // the lens isn't animated
    camera->setLensType("0");
    for (const auto& [frame, distance] : {std::pair(0, 100.0), {15, 150.0}, {45, 250.0}, {60, 300.0}, {99, 300.0}}) {
        track.evaluateAt(frame);
        EXPECT_NEAR(camera->getDistance(), distance, 1e-9) << frame;
        char lens[8];
        camera->getLensType(lens);
        EXPECT_STREQ(lens, "0");
        EXPECT_EQ(camera->getProjection(), Camera::ORTHOGRAPHIC);
    }
}

// Letters share one placement; only their pivots differ. What was done to a text by hand also holds for new letters.
TEST(Animation, NewLettersFollowTheText)
{
    Row row(2);
    for (int i = 0; i < 2; i++) {
        row.at(i) = Transform();
        row.at(i).setOrigin({i * 50.0, 0, 0});
    }
    row.track.setAssociatedObjects(Array<SceneMember*>());
    row.track.setAssociatedObjects(row.objects);
    AnimPose* poses[2] = {&row.pose(0, 9), &row.pose(20, 29)};
    const Matrix4 byHand[2] = {
        Matrix4().setEulerRotation(0, 0, 30) * Matrix4().setTranslation(5, 80, 0),
        Matrix4().setEulerRotation(0, 50, 0) * Matrix4().setTranslation(0, -80, 9),
    };
    for (int k = 0; k < 2; k++) {
        for (int i = 0; i < 2; i++)
            row.at(i).setMatrix(byHand[k]);
        poses[k]->storePlacements(k * 20, row.objects);
    }
    AnimTrack before(&row.scene, row.track, CopyOver);

    // As the text dialog does it: made where it lies in the text, put on the track, then placed like the others.
    Placement rest;
    ASSERT_TRUE(row.track.restPlacement(row.objects[0], rest));
    Object* letter = new ObjectP(&row.scene, "letter");
    letter->transform().setOrigin({100, 0, 0});
    row.objects.append(letter);
    for (AnimPose* pose : poses)
        pose->addElement(letter, row.objects[1], true);
    row.track.insertAssociatedObjects(row.only(2), row.objects[1], true);
    for (int i = 0; i < 3; i++) {
        row.at(i).setMatrix(rest.transform().matrix());
        for (AnimPose* pose : poses)
            pose->storeTransform(row.objects[i], row.at(i), &row.scene, true, false, true);
    }
    for (int k = 0; k < 2; k++) {
        row.track.evaluateAt(20 * k);
        for (int i = 0; i < 3; i++)
            EXPECT_LT(distance(row.matrix(i), byHand[k]), 1e-5) << k << " " << i;
    }
    const std::string changed = textOf(row.track);
    AnimTrack after(&row.scene, row.track, CopyOver);
    row.track.assign(before); // undo
    EXPECT_EQ(row.track.associatedCount(), 2);
    row.track.assign(after);
    EXPECT_EQ(textOf(row.track), changed);

    poses[0] = static_cast<AnimPose*>(row.track.segment(0));
    poses[0]->resetElementTweaks();
    row.track.evaluateAt(0);
    for (int i = 0; i < 3; i++)
        EXPECT_LT(distance(row.matrix(i), Matrix4()), 1e-5);
}

// "Set As Starting Position" survives the clearing of the track; what was only moved by hand doesn't.
TEST(Animation, ObjectsReturnToTheirHome)
{
    for (const bool setAsStart : {false, true}) {
        Row row;
        AnimPose& pose = row.pose(0, 9);
        row.at(0).setTranslation({1, 2, 3});
        pose.storePlacements(0, row.only(0));
        if (setAsStart) {
            pose.captureCurrentPositions();
            pose.resetElementTweaks();
        }
        row.track.deleteSegment(0);
        row.track.evaluateAt(0);
        EXPECT_EQ(row.at(0).translation(), Vec3(1, 2, 3)); // nothing moves it
        row.pose(0, 9);
        row.track.evaluateAt(0);
        EXPECT_EQ(row.at(0).translation(), setAsStart ? Vec3(1, 2, 3) : Vec3(-100, 0, 0));
    }
}

TEST(Animation, TimecodesComeBack)
{
    SceneX scene;
    AnimGlobals& globals = *scene.animGlobals();
    char text[32];
    for (const float rate : {24.f, 25.f, 29.97f, 30.f}) {
        globals.setFramesPerSecond(rate);
        int wrong = 0;
        for (int frame = -10; frame <= 200000; frame++) {
            globals.frameToTimecode(frame, text);
            wrong += globals.timecodeToFrame(text) != frame;
        }
        EXPECT_EQ(wrong, 0) << rate;
    }
    for (const auto& [frame, expected] : {std::pair(45, "01:15"), {1845, "01:01:15"}, {108045, "1:00:01:15"}}) {
        globals.frameToTimecode(frame, text);
        EXPECT_STREQ(text, expected);
    }
    globals.setFramesPerSecond(29.97f);
    globals.frameToTimecode(107892, text);
    EXPECT_STREQ(text, "1:00:00:00"); // as on the ruler
    globals.setFramesPerSecond(30);
    EXPECT_EQ(globals.timecodeToFrame("12"), 12);
    EXPECT_EQ(globals.timecodeToFrame("none"), 0);
    EXPECT_EQ(globals.timecodeToFrame("99999999999:0"), 10000000);
}

static std::string structureOf(const AnimTrackSegment& segment)
{
    Array<String> lines;
    segment.structureLines(lines);
    std::string out;
    for (const String& line : lines)
        out += std::string(line.begin(), line.end()) + "|";
    return out;
}

TEST(Animation, GroupsGoTogether)
{
    Row row;
    SceneX& scene = row.scene;
    AnimPose& pose = row.pose(0, 9);
    AnimPose& next = row.pose(20, 29);
    Array<SceneMember*> pair = row.objects;
    pair.removeRange(0, 1);
    ASSERT_TRUE(pose.groupObjects(&scene, "Pair", pair, true));
    row.track.propagateSegments(0);
    scene.select(row.objects[2]);
    EXPECT_EQ(structureOf(pose), " a  box0| a  *Pair| an box1| ansbox2|");
    EXPECT_EQ(structureOf(next), "ia  ( box0 )|ia  ( *Pair )|ian box1|iansbox2|");

    // They stand where they stood, and turn as one.
    row.track.evaluateAt(0);
    Group* group = scene.findGroup("Pair");
    ASSERT_TRUE(group);
    EXPECT_EQ(scene.objectAt(1)->parent(), group);
    EXPECT_EQ(row.at(2).translation(), Vec3(100, 0, 0));
    pose.settings.localCenterRotation = {0, 0, 90};
    pose.modified = true;
    row.track.evaluateAt(0);
    expectNear(row.at(1).translation(), {50, -50, 0}, 1e-5);

    // Moved by hand, the group hands its placement on.
    group->transform().setTranslation({0, 0, 7});
    Array<SceneMember*> selection;
    selection.append(group);
    pose.storePlacements(0, selection);
    row.track.evaluateAt(0);
    EXPECT_EQ(group->transform().translation(), Vec3());
    expectNear(row.at(1).translation(), {50, -50, 7}, 1e-5);

    // Turned, then sized, they look at once as they do when the marker comes back.
    group->transform().setRotation({0, 0, 30});
    pose.storePlacements(0, selection);
    group->transform().setScale({2, 1, 1});
    pose.storePlacements(0, selection);
    row.track.evaluateAt(0);
    const Matrix4 shown = row.matrix(1);
    row.track.evaluateAt(25);
    row.track.evaluateAt(0);
    EXPECT_LT(distance(row.matrix(1), shown), 1e-5);

    // A copied track gets a group of its own; without members both go.
    AnimTrack* copy = new AnimTrack(&scene, "Copy", row.track);
    EXPECT_EQ(structureOf(*copy->segment(0)), " a  box0| a  *Pair.1| an box1| ansbox2|");
    delete copy;
    EXPECT_EQ(scene.findGroup("Pair"), group);
    pose.makeIndependent(selection);
    row.track.propagateSegments(0);
    row.track.tidyGroups();
    EXPECT_EQ(scene.groupCount(), 0);
    EXPECT_EQ(scene.objectAt(1)->parent(), static_cast<DAGNode*>(scene.root()));
}

TEST(Animation, AHardGroupStaysWholeBetweenThePoses)
{
    Row row;
    AnimPose& start = row.pose(0, 9);
    row.at(0).setRotation({45, 30, 0});
    row.at(1).setRotation({90, 20, 0});
    row.at(2).setRotation({-90, 0, 0});
    row.at(2).setTranslation({100, 30, 0.01});
    start.captureCurrentPositions();
    AnimPose& end = row.pose(20, 29);
    AnimTrackSegment& way = row.transition(10, 19);
    end.settings.globalScale = {50, 50, 50};
    for (AnimTrackSegment* segment : {static_cast<AnimTrackSegment*>(&start), &way})
        segment->groupObjects(&row.scene, "Logo", row.objects, true);
    const auto towardsFirst = [&](int i) {
        Matrix4 back;
        invertMatrix(back, row.matrix(0));
        return row.matrix(i) * back;
    };
    row.track.evaluateAt(0);
    const Matrix4 second = towardsFirst(1), third = towardsFirst(2);
    for (const Vec3& turn : {Vec3(40, 170, 0), Vec3(0, 180, 0), Vec3(0, 360, 0)}) {
        end.settings.globalCenterRotation = turn;
        end.modified = true;
        for (int frame = 10; frame <= 20; frame++) {
            row.track.evaluateAt(frame);
            EXPECT_LT(distance(towardsFirst(1), second) + distance(towardsFirst(2), third), 1e-3)
                << turn.y << " " << frame;
        }
    }

    // Turned each in its place, they keep their places.
    end.settings = {};
    end.settings.localCenterRotation = {0, 180, 0};
    end.modified = true;
    row.track.evaluateAt(14);
    expectNear(row.at(2).translation(), {100, 30, 0.01}, 1e-4);
}

TEST(Animation, AnObjectLeavesTheGroupsOfItsOldTrack)
{
    Row row;
    ASSERT_TRUE(row.pose(0, 9).groupObjects(&row.scene, "All", row.objects, true));
    row.track.evaluateAt(0);
    row.track.removeObject(row.objects[2]->ref());
    AnimTrack& other = *new AnimTrack(&row.scene, "Other");
    other.setAssociatedObjects(row.only(2));
    other.insertSegment(row.only(2), Array<SceneMember*>(), PoseSegment, 0, 9);
    other.evaluateAt(0);
    EXPECT_EQ(row.scene.objectAt(2)->parent(), static_cast<DAGNode*>(row.scene.root()));
    EXPECT_EQ(row.scene.objectAt(1)->parent(), row.scene.findGroup("All"));
}

TEST(Animation, TextsAreGroupedByTheirWords)
{
    SceneX scene;
    TextBlock* text = new TextBlock(&scene, "Title");
    Array<SceneMember*> letters;
    for (const char c : std::string("to be")) {
        text->insertChar(letters.count(), c, TextAttr());
        ProfileT* profile = new ProfileT(&scene, "ProfileT", text, letters.count());
        ObjectX* letter = new ObjectX(&scene, std::string(1, c).c_str());
        letter->setProfile(profile->name());
        letters.append(letter);
    }
    AnimTrack& track = *new AnimTrack(&scene, "Object Track");
    track.setAssociatedObjects(letters);
    AnimTrackSegment& pose = *track.segment(track.insertSegment(letters, Array<SceneMember*>(), PoseSegment, 0, 9));
    pose.groupTextBy(3, letters[0]);
    EXPECT_EQ(structureOf(pose), " a  *Title Group .1| an t| an o| an  | a  *Title Group .2| an b| an e|");
    pose.groupTextBy(4, letters[4]);
    EXPECT_EQ(pose.groups.count(), 0);
}

TEST(Animation, SegmentsFindTheirPlace)
{
    Row row;
    row.pose(0, 29);
    row.pose(40, 59);
    EXPECT_EQ(row.track.insertSegment(row.objects, Array<SceneMember*>(), PoseSegment, 10, 12), -1);
    EXPECT_EQ(row.transition(30, 99).length, 10); // cut before the next one
    EXPECT_EQ(row.transition(40, 39).length, 0);
    const struct {
        int frame;
        bool backward;
        int index;
    } cases[] = {{-1, true, -1}, {-1, false, 0}, {35, true, 1}, {40, true, 3}, {60, true, 3}, {60, false, -1}};
    for (const auto& c : cases) {
        int index;
        row.track.findSegment(c.frame, c.backward, &index);
        EXPECT_EQ(index, c.index) << c.frame;
    }
}
