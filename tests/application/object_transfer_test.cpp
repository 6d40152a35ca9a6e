// Objects that are made, copied, and taken from one scene to another: each stands where its source did.
#include "../tools/each_object.h"
#include "anim/anim_track.h"
#include "anim/flag_cluster.h"
#include "application.h"
#include "document/object_file.h"
#include "member_text.h"
#include "modeling/character_profile.h"
#include "modeling/extruded_object.h"
#include "play.h"
#include "scene/image_file.h"
#include "scene/light.h"
#include "timeline_rows.h"

#include <gtest/gtest.h>

#include <cmath>
#include <fstream>
#include <map>
#include <sstream>

class ObjectTransfer : public testing::Test
{
protected:
    TestApplication application;
    VolmoSceneManager& manager = *application.app->sceneManager;
    VolmoObjectManager& objects = *application.app->objectManager;

    SceneX& scene() const { return application.scene(); }
    std::string path(const char* name) const { return application.path(name); }

    // The middle and width of each object in the world, from the one at that position on, and its parent
    std::string places(int first = 0, bool withParents = true)
    {
        std::ostringstream out;
        for (int i = first; i < scene().objectCount(); i++) {
            Object& object = *scene().objectAt(i);
            if (!object.selectAsUnit)
                continue;
            const Box3 box = object.qualityWorldBounds(PreviewQuality);
            out << object.className() << " " << std::lround(box.xmin + box.xmax) << ","
                << std::lround(box.ymin + box.ymax) << "," << std::lround(box.zmin + box.zmax) << " wide "
                << std::lround(box.xmax - box.xmin);
            if (withParents)
                out << " in " << object.parent()->name();
            out << "\n";
        }
        return out.str();
    }

    Group& movedGroup(const char* name)
    {
        Group* group = scene().findGroup(name);
        if (!group)
            group = new Group(&scene(), name);
        group->transform().setTranslation({300, 50, 0});
        group->transform().setRotation({0, 0, 30});
        return *group;
    }
    void expectOneTrackForEach()
    {
        for (int i = 0; i < scene().objectCount(); i++) {
            int holding = 0;
            for (int t = 0; t < scene().trackCount(); t++)
                holding += scene().trackAt(t)->containsObject(scene().objectAt(i));
            EXPECT_EQ(holding, scene().objectAt(i)->selectAsUnit) << scene().objectAt(i)->name();
        }
    }
    // One undo takes back what was made, and redo brings it again.
    void expectOneStep(const std::string& before)
    {
        const std::string after = places();
        expectOneTrackForEach();
        manager.undo();
        EXPECT_EQ(places(), before);
        expectOneTrackForEach();
        manager.redo();
        EXPECT_EQ(places(), after);
        expectOneTrackForEach();
    }
};

TEST_F(ObjectTransfer, SolidsFlagsAndCopies)
{
    objects.createPrimitive(nullptr, true);
    EXPECT_STREQ(scene().objectAt(0)->name(), "Primitive.1");
    expectOneStep("");
    std::string before = places();
    objects.createFlag(nullptr, true);
    EXPECT_STREQ(objects.currentObject()->name(), "Flag.1");
    expectOneStep(before);

    const TextBlock* text = typeText("A B", textAttr("Liberation Sans", 100), true, true);
    const int count = scene().objectCount();
    scene().select(scene().objectAt(count - 1)); // a letter stands for its text
    scene().addToSelection(scene().objectAt(0), true);
    scene().objectAt(count - 1)->setParent(movedGroup("outer").ref());
    scene().objectAt<ObjectX>(count - 1)->style()->setDepth(50);
    before = places();
    const Vec3 offset(0, 1000, 0);
    objects.duplicateSelection(&offset);
    ASSERT_EQ(scene().textBlockCount(), 2);
    EXPECT_EQ(objects.selectedObjectCount(), 4);
    auto& copy = *scene().objectAt<ObjectX>(scene().objectCount() - 1);
    auto& source = *scene().objectAt<ObjectX>(count - 1);
    EXPECT_NE(characterProfile(&copy)->textBlock(), text);
    EXPECT_NE(copy.style(), source.style());
    EXPECT_EQ(copy.style()->depth(), 50);
    EXPECT_EQ(copy.parent(), source.parent());
    EXPECT_LT(length(copy.transform().translation() - source.transform().translation() - offset), 1e-9);
    expectOneStep(before);
}

// A letter brings its text along, a flag its parts, and both the place that their group gave them.
TEST_F(ObjectTransfer, ObjectFilesComeBackTwice)
{
    typeText("AB", textAttr("Liberation Sans", 100), true);
    objects.createFlag(nullptr, true);
    FlagCluster& flag = *static_cast<FlagCluster*>(objects.currentObject());
    const int partCount = flag.parts().count();
    Group& group = movedGroup("outer");
    Array<SceneMember*> exported;
    for (SceneMember* member : {static_cast<SceneMember*>(scene().objectAt(1)), static_cast<SceneMember*>(&flag)}) {
        static_cast<Object*>(member)->attach(group.name());
        exported.append(member);
    }
    const auto show = [&] { application.app->trackManager->setCurrentTime(0); }; // the wind turns the flag
    show();
    const std::string file = path("objects.qvo"), before = places(), there = places(0, false);
    ASSERT_EQ(writeObjectFile(file.c_str(), exported), 0);
    EXPECT_EQ(places(), before);

    for (int i = 0; i < 2; i++) {
        const int first = scene().objectCount();
        Array<SceneMember*> created;
        ASSERT_EQ(readObjectFile(file.c_str(), *scene().root(), created), 0);
        EXPECT_EQ(created.count(), 3);
        show();
        EXPECT_EQ(places(first, false), there);
        EXPECT_EQ(places().substr(0, before.size()), before);
        EXPECT_EQ(scene().textBlockCount(), i + 2);
        auto* copy = dynamic_cast<FlagCluster*>(created[2]);
        ASSERT_TRUE(copy);
        EXPECT_EQ(copy->parts().count(), partCount);
    }

    // Half a file brings nothing, and a full disk leaves the old one.
    std::ifstream whole(application.folder / "objects.qvo", std::ios::binary);
    const std::string text{std::istreambuf_iterator<char>(whole), {}};
    std::ofstream(application.folder / "half.qvo", std::ios::binary) << text.substr(0, text.size() / 2);
    const std::string all = places();
    Array<SceneMember*> created;
    EXPECT_NE(readObjectFile(path("half.qvo").c_str(), *scene().root(), created), 0);
    EXPECT_NE(readObjectFile(path("missing.qvo").c_str(), *scene().root(), created), 0);
    EXPECT_EQ(places(), all);
    EXPECT_EQ(writeObjectFile(path("no folder\\objects.qvo").c_str(), exported), -1);
}

// Layers have the same names in many drawings.
TEST_F(ObjectTransfer, LayerCyclesBringTheirOwnLayers)
{
    Array<SceneMember*> cycle, created;
    cycle.append(makeObject(ObjectKind::LayerCycle, "Logo"));
    const std::string file = path("cycle.qvo"), before = places(0, false);
    setProfileSequenceFrameCount(200);
    ASSERT_EQ(writeObjectFile(file.c_str(), cycle), 0);
    setProfileSequenceFrameCount(300);
    for (SceneMember* profile : scene().members(ProfileMember))
        if (auto* drawing = dynamic_cast<ProfileI*>(profile)) {
            drawing->inputOutline()->translate(500, 0);
            drawing->touch();
        }
    EXPECT_NE(places(0, false), before);
    ASSERT_EQ(readObjectFile(file.c_str(), *scene().root(), created), 0);
    EXPECT_EQ(places(1, false), before);
    EXPECT_EQ(sequenceFrameCount, 300);
    setProfileSequenceFrameCount(30);
}

TEST_F(ObjectTransfer, SceneImportsKeepTheirPlaces)
{
    const auto fill = [&] { // letters that their track holds together, in a moved group
        typeText("AB", textAttr("Liberation Sans", 100), true);
        Group& group = movedGroup("outer");
        Array<SceneMember*> letters;
        for (int i = 0; i < 2; i++) {
            scene().objectAt(i)->setParent(group.ref());
            letters.append(scene().objectAt(i));
        }
        AnimTrackSegment& pose = *scene().trackAt(0)->segment(0);
        pose.groupObjects(&scene(), "together", letters, true);
        application.app->trackManager->setCurrentTime(0);
        scene().objectAt(1)->transform().setTranslation({0, 77, 0});
        application.finishMove();
    };
    fill();
    const std::string source = path("source.qvp"), there = places(0, false);
    EXPECT_STREQ(scene().objectAt(0)->parent()->name(), "together");
    qvFileSpec file(source.c_str());
    ASSERT_EQ(manager.saveProject(file, false), 0);

    enum { Empty, WithGroup, WithLetters };
    for (int target : {Empty, WithGroup, WithLetters}) {
        SCOPED_TRACE(target);
        ASSERT_EQ(manager.loadScene(nullptr, false, false, false, true), 0);
        if (target == WithGroup)
            new Group(&scene(), "outer"); // which stands elsewhere
        else if (target == WithLetters)
            fill();
        const std::string before = places();
        const int first = scene().objectCount();
        const double eye = scene().cameraAt(0)->getEye().x;
        ASSERT_EQ(manager.importScene(source.c_str(), false, true), 0);
        EXPECT_EQ(scene().cameraAt(0)->getEye().x, eye);
        EXPECT_EQ(places(first, false), there);
        EXPECT_EQ(places().substr(0, before.size()), before);
        application.app->trackManager->setCurrentTime(20);
        EXPECT_EQ(places(first, false), there);
        expectOneStep(before);
    }
}

// With their poses, what was moved by hand there, and groups of their own
TEST(TrackCopies, MoveAsTheirSources)
{
    TimelineRows rows;
    SceneX& scene = rows.scene();
    VolmoTrackManager& tracks = rows.tracks;
    typeText("AB", textAttr("Liberation Sans", 100), true);
    AnimTrack& source = *scene.trackAt(0);
    tracks.insertSegment(tracks.trackControlAt(0), PoseSegment, 60, 89, nullptr, false, false);
    tracks.insertSegment(tracks.trackControlAt(0), TransitionSegment, 30, 59, nullptr, false, false);
    Array<SceneMember*> letters;
    source.associatedObjects(letters);
    source.segment(2)->groupObjects(&scene, "together", letters, true);
    tracks.setCurrentTime(60);
    scene.objectAt(0)->transform().setTranslation({200, 0, 0});
    rows.finishMove();

    tracks.selectTrackRows(tracks.trackControlAt(0), false);
    tracks.duplicateSelectedTracks();
    ASSERT_EQ(scene.objectCount(), 4);
    ASSERT_EQ(scene.trackCount(), 2);
    EXPECT_EQ(rows.text(*tracks.trackControlAt(1)), "P0-29 T30-59 P60-89");
    for (int frame : {0, 40, 60, 0}) {
        tracks.setCurrentTime(frame);
        for (int i = 0; i < 2; i++)
            for (const Vec3& p : {Vec3(), Vec3(100, 0, 0), Vec3(0, 100, 0)})
                EXPECT_LT(length(p * scene.objectAt(i)->worldMatrix() - p * scene.objectAt(i + 2)->worldMatrix()), 1e-6)
                    << frame;
    }
    tracks.setCurrentTime(60);
    EXPECT_STREQ(scene.objectAt(0)->parent()->name(), "together");
    EXPECT_NE(scene.objectAt(2)->parent(), scene.objectAt(0)->parent());
}

TEST(SceneImports, AreOneStep)
{
    TimelineRows window;
    VolmoTrackManager& tracks = window.tracks;
    VolmoSceneManager& manager = *window.app->sceneManager;
    const auto fill = [&](const char* text, double lens, int lightTracks) { // with a camera that moves
        typeText(text, textAttr("Liberation Sans", 100), true);
        window.scene().cameraAt(0)->setLens(lens);
        tracks.addTrack("Camera Track", Array<SceneMember*>(), AnimTrack::CameraTrack);
        tracks.setCurrentTime(0);
        for (int i = 0; i < lightTracks; i++)
            tracks.addTrack("Light Track", Array<SceneMember*>(), AnimTrack::LightTrack);
    };
    fill("AB", 20, 1);
    new CameraX(&window.scene(), "second");
    qvFileSpec file(window.path("source.qvp").c_str());
    ASSERT_EQ(manager.saveProject(file, false), 0);
    ASSERT_EQ(manager.loadScene(nullptr, false, false, false, true), 0);
    fill("C", 50, 0);

    const auto state = [&] { // a summary, then all in full
        const SceneX& scene = window.scene();
        int rows = 0;
        while (tracks.trackControlAt(rows))
            rows++;
        std::ostringstream out;
        out << scene.objectCount() << " objects, " << rows << " rows, " << scene.cameraCount() << " cameras, lens "
            << scene.cameraAt(0)->getLens() << "\n";
        for (int type : {CameraMember, ObjectMember, TextBlockMember, AnimTrackMember})
            for (SceneMember* member : scene.members(type))
                out << textOf(*member);
        return out.str();
    };
    const std::string before = state();
    const struct {
        bool cameras, objects;
        const char* after;
    } cases[] = {{true, false, "1 objects, 2 rows, 4 cameras, lens 20\n"},
                 {false, true, "3 objects, 4 rows, 3 cameras, lens 50\n"},
                 {true, true, "3 objects, 4 rows, 4 cameras, lens 20\n"}};
    for (const auto& test : cases) {
        SCOPED_TRACE(test.after);
        clearUndoHistory(&window.scene());
        ASSERT_EQ(manager.importScene(file.path(), test.cameras, test.objects), 0);
        const std::string after = state();
        EXPECT_TRUE(after.starts_with(test.after)) << after.substr(0, after.find('\n'));
        EXPECT_EQ(window.undoSteps(), 1);
        for (int round = 0; round < 2; round++) {
            manager.undo();
            EXPECT_EQ(state(), before);
            manager.redo();
            EXPECT_EQ(state(), after);
        }
        manager.undo();
    }
}

// The first layer cycle of a scene brings its number of frames along. Later ones go by that of the scene.
TEST(SceneImports, LeaveTheClockOfLayerCycles)
{
    const TestApplication application;
    VolmoSceneManager& manager = *application.app->sceneManager;
    makeObject(ObjectKind::LayerCycle, "Logo");
    setProfileSequenceFrameCount(200);
    qvFileSpec file(application.path("source.qvp").c_str());
    ASSERT_EQ(manager.saveProject(file, false), 0);
    ASSERT_EQ(manager.loadScene(nullptr, false, false, false, true), 0);
    for (int own : {30, 300}) {
        setProfileSequenceFrameCount(own);
        ASSERT_EQ(manager.importScene(file.path(), false, true), 0);
        EXPECT_EQ(sequenceFrameCount, own == 30 ? 200 : 300);
    }
    setProfileSequenceFrameCount(30);
}
