// The timeline in the set-up window: playing, poses, presets, and what can be undone.
#include "panels/timeline_panel.h"

#include "../tools/typed_text.h"
#include "document/camera_manager.h"
#include "document/default_scene.h"
#include "document/undo.h"
#include "member_text.h"
#include "panels/animation_layout.h"
#include "play.h"
#include "setup_window.h"
#include "text_files.h"
#include "timeline/track_manager.h"
#include "timeline_rows.h"
#include "ui/alerts.h"

#include <gtest/gtest.h>

#include <regex>
#include <set>

class TimelinePanelTest : public testing::Test, protected SetupWindow
{
protected:
    TimelinePanelTest() : SetupWindow([] { setenv("QV_EXTRA_PANELS", "2", 1); })
    {
        frames().frameWindow->resize(1100, 420);
        frames().showPanel(TimelinePanel); // over the views, which so needn't be drawn
    }
    VolmoTrackControl& row(int i) const { return *tracks.trackControlAt(i); }
    int frame() const { return int(tracks.currentFrame()); }
    void select(int track, int segment = -1)
    {
        tracks.selectTrackRows(&row(track), false);
        tracks.updateSegmentSelection(row(track).segmentControl(segment), segment >= 0, false, false);
    }

    void moveObject(int i) // by hand, at the current frame
    {
        scene().select(scene().objectAt(i));
        scene().objectAt(i)->transform().setTranslation({0, 100, 0});
        finishMove();
    }

    VolmoTrackManager& tracks = *app->trackManager;
};

enum CommandId { AddPose = 10047, PlayAll = 10080 };

// ---- Layout

TEST(AnimationLayout, ShowsFiveRowsAndAllControls)
{
    const auto leafOf = [](const qvFrameTree& tree, int panel) {
        qvFrameTreeNode* found = nullptr;
        tree.forEachLeaf([&](qvFrameTreeNode& leaf) {
            if (std::count(leaf.panelIds.begin(), leaf.panelIds.end(), panel))
                found = &leaf;
        });
        return found;
    };
    for (const qvRect& window : {qvRect(4, 4, 1236, 881), qvRect(4, 4, 1856, 931)})
        for (const bool advanced : {false, true}) {
            qvFrameTree tree;
            tree.initDetached(1, window);
            tree.insert(*tree.root, DockSide::Right, 0.3).panelIds = {LightPanel};
            addAnimationPanels(tree, advanced);
            const qvRect &timeline = leafOf(tree, TimelinePanel)->area,
                         &controls = leafOf(tree, AnimationControlPanel)->area;
            EXPECT_EQ(timeline.height(), 209 + 24);
            EXPECT_EQ(controls.height(), (advanced ? 236 : 71) + 24);
            EXPECT_EQ(timeline.bottom(), controls.top());
            EXPECT_EQ(leafOf(tree, ForcesPanel), leafOf(tree, LightPanel));
            growBottomBand(tree, advanced ? -165 : 165);
            EXPECT_EQ(timeline.height(), 209 + 24);
            EXPECT_EQ(controls.height(), (advanced ? 71 : 236) + 24);
        }
}

// ---- Playback

TEST(Playback, ShowsTheFrameOfTheMoment)
{
    const struct {
        double elapsed;
        int start;
        AtEnd atEnd;
        int frame, state;
    } cases[] = {
        {0, 0, AtEnd::Stops, 0, PlayedFrame::Plays},         {999, 0, AtEnd::Stops, 29, PlayedFrame::Plays},
        {1000, 0, AtEnd::Stops, 30, PlayedFrame::Plays},     {1000, 50, AtEnd::Stops, 80, PlayedFrame::Plays},
        {0, 100, AtEnd::Stops, 0, PlayedFrame::Plays}, // from the end it begins anew,
        {0, 500, AtEnd::Stops, 0, PlayedFrame::Plays}, // and from outside, too
        {3334, 0, AtEnd::Loops, 100, PlayedFrame::Plays},    {3367, 0, AtEnd::Stops, 100, PlayedFrame::Ends},
        {3367, 0, AtEnd::Loops, 0, PlayedFrame::StartsAnew}, {3367, 0, AtEnd::Pauses, 100, PlayedFrame::Waits},
        {5330, 0, AtEnd::Pauses, 100, PlayedFrame::Waits},   {5334, 0, AtEnd::Pauses, 0, PlayedFrame::StartsAnew},
    };
    for (const auto& c : cases) {
        const PlayedFrame played = playedFrame(c.elapsed, c.start, 30, {0, 100}, c.atEnd);
        EXPECT_EQ(played.frame, c.frame) << c.elapsed << " ms from " << c.start;
        EXPECT_EQ(played.state, c.state) << c.elapsed << " ms from " << c.start;
    }
}

TEST_F(TimelinePanelTest, PlaysAndStops)
{
    makeTrack("Row", "P0-29 T30-99 P100-129");
    addStep("question", [&] { alertBox(frames().frameWindow, "Well?", "Yes"); });
    std::vector<int> seen;
    addStep("see", [&] { seen.push_back(frame()); });
    play("key Space\nwait 1000\nsee\n"
         "question\nwait 2000\nsee\nanswer Yes\nwait 1000\nsee\n" // a dialog holds it
         "key Space\nwait 1000\nsee");
    ASSERT_EQ(seen.size(), 4u);
    EXPECT_NEAR(seen[0], 30, 2);
    EXPECT_NEAR(seen[1], seen[0], 1);
    EXPECT_NEAR(seen[2], seen[1] + 30, 3);
    EXPECT_NEAR(seen[3], seen[2], 1);

    frames().showPanel(PreviewPanel);
    for (const char* script : {"wait 800\n", "hold Space\nclick class:VolmoViewer\nhold Space\n"}) { // no taps
        play(std::string("hold Space\n") + script + "let Space");
        EXPECT_EQ(playbackMode(), NotPlaying);
    }
    frames().showPanel(TimelinePanel);
    sendPanelCommand(TimelinePanel, PlayAll);
    EXPECT_EQ(playbackMode(), PlayingAll);
    beginInteraction();
    const int held = frame();
    play("wait 1000");
    EXPECT_EQ(frame(), held);
    endInteraction();
    play("click id:10085"); // the other button goes on with the other range
    EXPECT_EQ(playbackMode(), PlayingWorkRange);
    play("click id:10085");
    EXPECT_EQ(playbackMode(), NotPlaying);
}

// ---- Time

TEST_F(TimelinePanelTest, TypedTimesAreLimited)
{
    const struct {
        const char *typed, *shown;
        int frame;
    } times[] = {
        {"3:10", "0:00:03:10", 100}, {"abc", "0:00:03:10", 100},
        {"-5", "0:00:00:00", 0},     {"99999999999", "92:35:33:10", 10000000},
        {"450", "0:00:15:00", 450}, // behind the last frame, and it stays there
    };
    for (const auto& c : times) {
        play(std::string("click id:10075\ntype \"") + c.typed + "\"\nkey Enter\nexpect \"" + c.shown +
             "\" text id:10075");
        EXPECT_EQ(frame(), c.frame) << c.typed;
    }
    play("click id:10075");
    showTimelineFrame(20); // as while it plays
    play("type \"15:00\"\nkey Enter");
    updatePanel(TimelinePanel);
    EXPECT_EQ(frame(), 450);

    play("click id:10076\ntype \"1:00\"\nkey Enter\nexpect \"0:00:10:00\" text id:10077");
    const AnimGlobals& time = *scene().animGlobals();
    EXPECT_EQ(time.frameStart(), 30);
    EXPECT_EQ(time.frameEnd(), 330);
    EXPECT_EQ(time.workFrameStart(), 30);
    EXPECT_EQ(frame(), 450);
    app->sceneManager->undo();
    EXPECT_EQ(time.frameStart(), 0);
    EXPECT_EQ(time.frameEnd(), 300);
}

TEST_F(TimelinePanelTest, KeysWorkInThePanelAndInTheWindow)
{
    makeTrack("Row", "P0-29 T30-99 P100-129 T130-139 P140-149");
    scene().animGlobals()->setWorkFrameStart(20);
    updatePanel(TimelinePanel);
    const std::string inWindow = "click id:10075\ntype \"1:20\"\nkey Enter\n";
    const std::string inPanel = inWindow + "click id:10075\nkey Escape\n"; // which leaves the focus there
    const struct {
        std::string where, keys;
        int frame;
    } cases[] = {
        {inPanel, "key ctrl+Right", 51},       {inPanel, "key ctrl+shift+Up", 40}, {inPanel, "key Home", 0},
        {inPanel, "key shift+Home", 20},       {inPanel, "key alt+Home", 0},       {inWindow, "key ctrl+Left", 49},
        {inWindow, "key ctrl+shift+Down", 60}, {inWindow, "key Home", 50},         {inWindow, "key alt+shift+Home", 20},
    };
    for (const auto& c : cases) {
        play(c.where + c.keys);
        EXPECT_EQ(frame(), c.frame) << c.where << c.keys;
    }
    showTimelineFrame(500);
    play("key ctrl+Right");
    EXPECT_EQ(frame(), 500);

    select(0, 0);
    scene().select(scene().objectAt(0));
    play(inPanel + "key Delete\nkey Backspace\nkey Left");
    EXPECT_EQ(scene().objectCount(), 1);
    play("key alt+Right"); // the next segment
    EXPECT_EQ(tracks.shownSegment(&row(0)), 1);
    select(0, 2);
    play(inWindow + "key alt+Delete");
    EXPECT_EQ(segmentsOf(row(0)), "P0-29 T30-139 P140-149");
    play(inPanel + "key ctrl+z");
    EXPECT_EQ(segmentsOf(row(0)), "P0-29 T30-99 P100-129 T130-139 P140-149");
}

TEST_F(TimelinePanelTest, TheViewIsZoomedAndScrolled)
{
    makeTrack("Row", "P20-29 T30-99 P100-129");
    showTimelineFrame(60);
    const struct {
        int command, value, type;
        const char* view;
    } cases[] = {
        {10013, 0, qvEvent::Other, "30-180"}, // zoom in
        {10018, 0, qvEvent::LineDown, "31-181"},
        {10018, 0, qvEvent::PageDown, "181-331"},
        {10018, 0, qvEvent::PageDown, "210-360"}, // two seconds behind the last frame
        {10018, 0, qvEvent::LineDown, "210-360"},
        {10018, 0, qvEvent::PageUp, "60-210"},
        {10018, 0, qvEvent::PageUp, "0-150"},
        {10018, 0, qvEvent::LineUp, "0-150"},
        {10018, 100, qvEvent::ThumbPosition, "100-250"},
        {10014, 0, qvEvent::Other, "0-210"},  // zoom out, about the marker
        {10015, 0, qvEvent::Other, "20-130"}, // fit
    };
    const AnimGlobals& time = *scene().animGlobals();
    for (const auto& c : cases) {
        sendPanelCommand(TimelinePanel, c.command, c.value, c.type);
        EXPECT_EQ(std::to_string(time.visibleFrameStart()) + "-" + std::to_string(time.visibleFrameEnd()), c.view)
            << c.command << " " << c.type;
    }
    EXPECT_EQ(frame(), 60);
}

// ---- Poses

// Wherever there is no pose yet: at that frame, without a gap, and all others stay as they are.
TEST_F(TimelinePanelTest, PosesAreAddedAtAnyFrame)
{
    const struct {
        const char* segments;
        int type = AnimTrack::ObjectTrack;
    } cases[] = {
        {""},
        {"P0-29"},
        {"P20-29"},
        {"P0-29 T30-99 P100-129"},
        {"P0-9 P10-19 P20-20 P21-40"},
        {"P0-9 T10-10 P11-19 T20-21 P22-30"},
        {"", AnimTrack::CameraTrack},
        {"P0-0 T1-70 P71-71", AnimTrack::CameraTrack},
        {"P5-5 P6-6 T7-7 P8-8 T9-10 P11-11", AnimTrack::CameraTrack},
        {"P40-49", AnimTrack::CameraTrack},
    };
    app->sceneManager->quietMode = true;
    const auto poses = [](const VolmoTrackControl& row) {
        std::set<std::string> out;
        for (const auto& s : row.track.segments)
            if (s->segmentKind() == PoseSegment)
                out.insert(std::to_string(s->frameStart) + "-" + std::to_string(s->lastFrame()));
        return out;
    };
    for (const auto& c : cases)
        for (int frame = 0; frame < 140; frame++) {
            VolmoTrackControl& row = makeTrack("Row", c.segments, c.type);
            const std::set<std::string> before = poses(row);
            const AnimTrackSegment* old = row.track.segmentAtFrame(frame);
            const bool isTaken = old && old->segmentKind() == PoseSegment;
            tracks.selectTrackRows(&row, false);
            showTimelineFrame(frame);
            sendPanelCommand(TimelinePanel, AddPose);

            SCOPED_TRACE(std::string(c.segments) + " at " + std::to_string(frame) + ": " + segmentsOf(row));
            const std::set<std::string> after = poses(row);
            ASSERT_TRUE(std::includes(after.begin(), after.end(), before.begin(), before.end()));
            ASSERT_EQ(after.size(), before.size() + !isTaken);
            const AnimTrackSegment* made = row.track.segmentAtFrame(frame);
            ASSERT_TRUE(made && made->segmentKind() == PoseSegment && (isTaken || made->frameStart == frame));
            ASSERT_TRUE(isTaken || made->length <= (c.type == AnimTrack::CameraTrack ? 1 : 30));
            for (int i = 1; i < row.track.segmentCount(); i++)
                ASSERT_EQ(row.track.segment(i)->frameStart, row.track.segment(i - 1)->lastFrame() + 1);
            tracks.multiTrack->removeRow(row);
        }
}

// ---- Undo

TEST_F(TimelinePanelTest, ADeletedCameraTrackLeavesTheSameViewAgain)
{
    makeTrack("Camera Track", "P0-0 T1-99 P100-100", AnimTrack::CameraTrack);
    showTimelineFrame(100);
    app->cameraManager->applyViewPreset(TopView, true);
    tracks.checkEditAtPose(true, false, false, nullptr, nullptr, true);
    select(0);
    const CameraX& camera = *scene().cameraAt(0);
    tracks.deleteSelectedTracks(nullptr, false);
    const Vec3 left = camera.getEye();
    app->sceneManager->undo();
    showTimelineFrame(100);
    EXPECT_GT(length(camera.getEye() - left), 1);
    app->sceneManager->redo();
    EXPECT_LT(length(camera.getEye() - left), 1e-6);
}

TEST_F(TimelinePanelTest, TheTitleKeepsItsOwnViewWhileTheCameraIsOffline)
{
    VolmoSceneManager& scenes = *app->sceneManager;
    VolmoCameraManager& cameras = *app->cameraManager;
    qvFileSpec file(path("title.qvp").c_str());
    const std::string damaged = path("damaged.qvp");
    TextFiles::write(plat::toLinux(damaged.c_str()), "Version 4\nnonsense");
    const std::string command = "choose id:10028 ";
    const std::pair<const char*, std::function<void()>> ways[] = {
        {"save and open", [&] { scenes.saveProject(file, false), app->openScene(file.path()); }},
        {"open a damaged one", [&] { play([&] { EXPECT_NE(app->openScene(damaged.c_str()), 0); }, "answer ok"); }},
        {"add a track", [&] { play(command + "\"Add Camera Track\""); }},
        {"reset it", [&] { play(command + "\"Reset Selected Tracks\""); }},
        {"save and load a preset",
         [&] {
             play("choose id:10262 \"Save Preset...\"\ntype Flight\nkey Enter\nanswer Track");
             tracks.deleteSelectedTracks(nullptr, false);
             play("click id:10262\nanswer menu=10279");
         }},
        {"undo that", [&] { scenes.undo(); }},
    };
    for (const auto& [name, go] : ways) {
        scene().cameraAt(0)->setTumbleLeftRight(10);
        cameras.setCameraOffline(true, false, true);
        scene().cameraAt(0)->setTumbleLeftRight(70);
        cameras.applyLensPreset(TelephotoLens, false);
        go();
        cameras.setCameraOffline(false, false, true);
        EXPECT_EQ(scene().cameraAt(0)->getTumbleLeftRight(), 10) << name;
        EXPECT_EQ(currentLens(), 50) << name;
    }
}

TEST_F(TimelinePanelTest, EachActionIsOneStep)
{
    for (const char* name : {"A", "B", "C"})
        makeTrack(name, "P0-29 T30-99 P100-129");
    const auto menu = [](const char* id, const char* item) {
        return std::string("choose id:") + id + " \"" + item + "\"\n";
    };
    select(0);
    for (const char* kind : {"10260", "10262"})
        play(menu(kind, "Save Preset...") + "type \"Flight\"\nkey Enter\nanswer Track\n");
    app->sceneManager->undo(); // the camera had no track

    const std::string timeline = " class:VolmoMultiTrackControl ";
    const auto at = [&](int rowIndex, int frame) {
        const VolmoTrackControl& r = row(rowIndex);
        const qvPoint p = r.mapPointTo({r.frameSpanRect(frame, frame).left() + 1, 10}, *tracks.multiTrack);
        return timeline + std::to_string(p.x()) + " " + std::to_string(p.y()) + "\n";
    };
    const struct {
        const char* name;
        std::function<void()> prepare;
        std::string script;
        int steps;
    } cases[] = {
        {"add pose", [&] { select(0); }, menu("10260", "Add Object Pose"), 1},
        {"double click", [&] { select(1), showTimelineFrame(200); }, "wait 600\ndouble" + at(1, 200), 1},
        {"camera track", {}, menu("10028", "Add Camera Track"), 1},
        {"flip", [&] { tracks.selectAllSegmentsOfRow(0); }, menu("10028", "Flip Selected Segments"), 1},
        {"reset", [&] { select(0); }, menu("10028", "Reset Selected Tracks"), 1},
        {"delete tracks", [&] { select(0); }, menu("10028", "Delete Selected Tracks") + "answer Yes\n", 1},
        {"new track", [&] { scene().select(scene().objectAt(0)); },
         menu("10028", "Move Selected Objects To Track/New Object Track") + "answer Yes\n", 1},
        {"other track", [&] { scene().select(scene().objectAt(0)); },
         menu("10028", "Move Selected Objects To Track/B") + "answer Yes\n", 1},
        {"starting positions", [&] { select(0, 0), showTimelineFrame(10), moveObject(0); },
         menu("10260", "Set As Starting Position"), 1},
        {"arch", [&] { select(0, 1), scene().select(scene().objectAt(0)); }, menu("10260", "Reverse Arch Direction"),
         1},
        {"delete segments", [&] { tracks.selectAllSegmentsOfRow(0); }, "key alt+Delete\n", 1},
        {"preset", [&] { select(1); }, "click id:10260\nanswer menu=10279\n", 1},
        {"append", [&] { select(1); }, menu("10260", "Append Preset/Flight"), 1},
        {"try", [&] { select(1); }, "click id:10261\n", 1},
        {"try a camera's", {}, "click id:10263\n", 1},
        {"copy", [&] { select(1); }, menu("10028", "Duplicate Selected Tracks"), 1},
        {"drag out and back", [&] { tracks.selectAllSegmentsOfRow(1); },
         "press" + at(1, 110) + "move" + at(1, 150) + "move" + at(1, 110) + "release" + at(1, 110), 0},
        {"no room for a copy", [&] { tracks.selectAllSegmentsOfRow(1); },
         "hold Alt\npress" + at(1, 110) + "move" + at(1, 115) + "release" + at(1, 115) + "let Alt\n", 0},
        {"drag in all rows", [&] { tracks.selectAllSegmentsOfRow(-1); },
         "press" + at(1, 110) + "move" + at(1, 150) + "move" + at(1, 160) + "release" + at(1, 160), 1},
        {"eye", {}, "click" + timeline + "15 39\n", 1},
        {"name", {}, "double" + timeline + "120 39\ntype \"New\"\nkey Enter\n", 1},
        {"start", {}, "click id:10076\ntype \"20\"\nkey Enter\n", 1},
        {"clicks",
         {},
         "click" + at(0, 10) + "click" + at(1, 40) + "wait 600\nclick" + at(2, 110) + "key alt+Left\n",
         0},
        {"zoom", {}, "click id:10013\nclick id:10013\nclick id:10014\nclick id:10015\n", 0},
        {"play", {}, "click id:10085\nwait 500\nclick id:10085\n", 0},
        {"select all", {}, menu("10028", "Select All Segments/All Tracks"), 0},
        {"nothing to flip", [&] { select(0); }, menu("10028", "Flip Selected Segments") + "answer ok\n", 0},
        {"nothing to copy",
         [&] {
             for (int i = 0; tracks.trackControlAt(i); i++)
                 row(i).setSelected(false);
         },
         menu("10028", "Duplicate Selected Tracks") + "expect \"*First select a track*\" text active\nanswer ok\n", 0},
        {"taken pose",
         [&] {
             select(0);
             showTimelineFrame(10);
         },
         menu("10260", "Add Object Pose") + "answer ok\n", 0},
    };
    const auto text = [&] { // without what is selected
        scene().markUsedMembers();
        return std::regex_replace(textOf(scene()), std::regex("\n(selected|current) ."), "");
    };
    const std::string original = text();
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        showTimelineFrame(50);
        if (c.prepare)
            c.prepare();
        clearUndoHistory(&scene());
        const std::string before = text();
        play("wait 600\n" + c.script);
        stopPlayback();
        EXPECT_EQ(undoSteps(), c.steps);
        const std::string after = text();
        if (c.steps != 1)
            continue;
        EXPECT_NE(after, before);
        app->sceneManager->undo();
        EXPECT_EQ(text(), before);
        app->sceneManager->redo();
        EXPECT_EQ(text(), after);
        app->sceneManager->undo();
    }
}

// ---- Tracks

// Row i shows track i, and every object is on one track, whatever is done and undone.
TEST_F(TimelinePanelTest, RowsAndObjectsFollow)
{
    const auto expectSound = [&](const std::string& when) {
        SCOPED_TRACE(when);
        ASSERT_EQ(tracks.multiTrack->rowCount(), scene().trackCount());
        for (int i = 0; i < scene().trackCount(); i++)
            EXPECT_EQ(&row(i).track, tracks.trackAt(i));
        for (int i = 0; i < scene().objectCount(); i++) {
            int holders = 0;
            for (int k = 0; k < scene().trackCount(); k++)
                holders += tracks.trackAt(k)->containsObject(scene().objectAt(i));
            EXPECT_EQ(holders, 1) << scene().objectAt(i)->name();
        }
    };
    const auto track = [](const char* item, const char* answer = "") {
        play(std::string("choose id:10028 \"") + item + "\"\n" + answer);
    };
    TextBlock* text = nullptr;
    const struct {
        const char* name;
        std::function<void()> act;
    } actions[] = {
        {"new text", [&] { text = typeText("Ab", textAttr("Liberation Sans", 90), true); }},
        {"longer text", [&] { editText(*text, [](TextBlock& t) { insertText(t, 2, "cd", *t.attrs[0]); }); }},
        {"copy", [&] { select(0), track("Duplicate Selected Tracks"); }},
        {"new track", [&] { scene().select(scene().objectAt(1)), track("New Object Track"); }},
        {"camera", [&] { track("Add Camera Track"); }},
        {"delete", [&] { select(1), track("Delete Selected Tracks", "answer Yes"); }},
    };
    for (const auto& [name, act] : actions) {
        act();
        expectSound(name);
    }
    const int steps = undoSteps();
    for (int round = 0; round < 2; round++) {
        for (int i = 0; i < steps; i++) {
            app->sceneManager->undo();
            expectSound("undone " + std::to_string(i));
        }
        for (int i = 0; i < steps; i++) {
            app->sceneManager->redo();
            expectSound("done again " + std::to_string(i));
        }
    }
}

// ---- Presets

TEST_F(TimelinePanelTest, PresetsHaveSoundNames)
{
    makeTrack("Row", "P0-29 T30-59 P60-89");
    const auto names = [&] {
        Array<String> files;
        tracks.listPresetFiles("Object Animations", files);
        std::set<std::string> out;
        for (const String& file : files)
            out.insert(file.cStr());
        std::string text;
        for (const std::string& name : out)
            text += name + " ";
        return text;
    };
    const struct {
        const char *item, *typed, *answers, *names;
    } cases[] = {
        {"Save Preset...", "Flight", "answer Track", "Flight "},
        {"Save Preset...", "..\\x", "", "Flight "},
        {"Save Preset...", "a:b", "answer Track", "Flight a_b "},
        {"Save Preset...", "A:B", "answer No", "Flight a_b "},
        {"Save Preset...", "FLIGHT", "answer Yes\nanswer Track", "Flight a_b "},
        {"Rename Preset.../Flight", "flight", "", "a_b flight "},
        {"Rename Preset.../flight", "A_b", "answer No", "a_b flight "},
        {"Rename Preset.../flight", "A_b", "answer Yes", "a_b "},
    };
    for (const auto& c : cases) {
        play(std::string("choose id:10260 \"") + c.item + "\"\ntype \"" + c.typed + "\"\nkey Enter\n" + c.answers);
        EXPECT_EQ(names(), c.names) << c.item << " " << c.typed;
    }
    play("choose id:10260 \"Delete Preset/a_b\"\nanswer Yes");
    EXPECT_EQ(names(), "");
    play("click id:10261\nanswer ok\nexpect \"*There are no animation presets.*\" last box");
    makeTrack("Other", "P0-29");
    tracks.deselectAllSegments(nullptr);
    row(0).setSelected(false), row(1).setSelected(false);
    play("choose id:10260 \"Save Preset...\"\nanswer ok\nexpect \"*Please select an object track first.*\" last box");
}

TEST_F(TimelinePanelTest, PresetsChangeOneTrack)
{
    makeTrack("Source", "P0-29 T30-59 P60-89");
    play("choose id:10260 \"Save Preset...\"\ntype \"Flight\"\nkey Enter\nanswer Track");
    for (const char* name : {"A", "B"})
        makeTrack(name, "P20-49");
    showTimelineFrame(30);
    moveObject(1), moveObject(2);
    const auto height = [&](int i, int frame) {
        tracks.setCurrentTime(frame);
        return scene().objectAt(i)->transform().translation().y;
    };
    FilePath good, bad;
    userPresetPath("Object Animations", "Flight", good);
    userPresetPath("Object Animations", "Bad", bad);
    const std::string preset = TextFiles::read(plat::toLinux(good));
    TextFiles::write(plat::toLinux(bad), preset.substr(0, preset.size() / 2));
    select(2);
    const std::string others = textOf(row(0).track) + textOf(row(1).track);

    clearUndoHistory(&scene());
    play("click id:10260\nanswer menu=10279\nanswer Yes\nanswer ok"); // the bad one
    EXPECT_EQ(segmentsOf(row(2)), "P20-49");
    EXPECT_EQ(frame(), 30);
    EXPECT_EQ(height(2, 30), 100);
    EXPECT_EQ(undoSteps(), 0);

    for (const bool keeps : {true, false}) {
        showTimelineFrame(30);
        play(std::string("click id:10260\nanswer menu=10280\nanswer ") + (keeps ? "Yes" : "No"));
        EXPECT_EQ(playbackMode(), PlayingWorkRange);
        stopPlayback();
        EXPECT_EQ(segmentsOf(row(2)), "P0-29 T30-59 P60-89");
        EXPECT_EQ(scene().animGlobals()->workFrameEnd(), 89);
        for (const int frame : {0, 45, 89})
            EXPECT_EQ(height(2, frame), keeps ? 100 : 0) << frame;
        app->sceneManager->undo();
        EXPECT_EQ(segmentsOf(row(2)), "P20-49");
    }
    EXPECT_EQ(textOf(row(0).track) + textOf(row(1).track), others);

    // A copy has the home of its original, but stays beside it.
    scene().select(scene().objectAt(2));
    app->objectManager->duplicateSelection(nullptr);
    const double beside = height(3, 0);
    play("click id:10260\nanswer menu=10280\nanswer Yes");
    stopPlayback();
    EXPECT_EQ(segmentsOf(row(3)), "P0-29 T30-59 P60-89");
    EXPECT_EQ(height(3, 45), beside);
}
