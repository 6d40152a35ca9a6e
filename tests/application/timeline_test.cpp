// The rows of the timeline: segments, names and buttons, used with the mouse.
#include "member_text.h"
#include "near.h"
#include "play.h"
#include "text_files.h"
#include "timeline_rows.h"

#include "anim/anim_transition.h"
#include "document/camera_manager.h"
#include "document/default_scene.h"
#include "document/undo.h"
#include "timeline/track_manager.h"
#include "ui/loops.h"
#include "views/selection_tools.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <set>

class Timeline : public testing::Test, protected TimelineRows
{
protected:
    // Where a script finds a frame of a row, or a column beside it
    std::string at(const VolmoTrackControl& row, int frame, int x = 1) const
    {
        const qvPoint p = row.mapPointTo({row.frameSpanRect(frame, frame).left() + x, 10}, *timeline);
        return point(p.x(), p.y());
    }
    std::string beside(int row, int x) const { return point(x, 39 + 19 * (row - timeline->firstVisibleRow())); }
    static std::string point(int x, int y)
    {
        return " class:VolmoMultiTrackControl " + std::to_string(x) + " " + std::to_string(y) + "\n";
    }
    static std::string drag(const std::string& from, const std::string& to)
    {
        return "wait 600\npress" + from + "move" + to + "release" + to;
    }
    // The selected segments of all rows; "*" marks the current one
    std::string selection() const
    {
        std::string out;
        for (int i = 0; const VolmoTrackControl* row = timeline->trackControl(i); i++)
            for (int k = 0; k < row->segmentControlCount(); k++)
                if (const VolmoTrackSegmentControl& s = *row->segmentControl(k); s.isSelected())
                    out += " " + std::to_string(i) + ":" + std::to_string(k) + (s.isCurrent() ? "*" : "");
        return out;
    }
};

static constexpr int eye = 15, solo = 35, lock = 55, name = 120; // columns

TEST_F(Timeline, ClicksSelectSegments)
{
    VolmoTrackControl& a = addTrack("A", "P0-29 T30-59 P60-89 T90-119 P120-149");
    VolmoTrackControl& b = addTrack("B", "P0-29 T30-59 P60-89");
    const struct {
        const char* keys;
        std::string press;
        const char* selected;
    } clicks[] = {
        {"", at(a, 70), " 0:2*"},
        {"Shift", at(a, 130), " 0:2* 0:3 0:4"},
        {"Shift", at(a, 5), " 0:0 0:1 0:2* 0:3 0:4"},
        {"Shift", at(a, 5), " 0:1 0:2* 0:3 0:4"},
        {"Shift", at(a, 100), " 0:1 0:2*"},
        {"Shift", at(b, 40), " 0:1 0:2* 1:1"},
        {"Shift", at(a, 70), " 0:1* 1:1"},
        {"Shift", at(a, 40), " 1:1*"},
        {"", at(b, 70), " 1:2*"},
        {"Alt", at(a, 70), " 0:2*"},
        {"", at(b, 200), ""},
    };
    for (const auto& click : clicks) {
        const std::string keys = click.keys;
        play("wait 600\n" + (keys.empty() ? "" : "hold " + keys + "\n") + "click" + click.press +
             (keys.empty() ? "" : "let " + keys + "\n"));
        EXPECT_EQ(selection(), click.selected) << keys << " click" << click.press;
    }
    EXPECT_EQ(undoSteps(), 0);

    play("wait 600\nhold Ctrl\nclick" + at(a, 70) + "let Ctrl\n");
    EXPECT_EQ(scene().selectionCount(), 1);
    a.track.lock = 0;
    play(drag(at(a, 70), at(a, 170)));
    EXPECT_EQ(text(a), "P0-29 T30-59 P60-89 T90-119 P120-149");
}

// A camera's pose has one frame. It lies over its neighbours, which hold the mouse while the pointer is over them.
TEST_F(Timeline, NarrowPosesCanBeHit)
{
    VolmoTrackControl& row = addTrack("Camera Track", "P0-0 T1-49 P50-50 T51-99 P100-100", AnimTrack::CameraTrack);
    scene().animGlobals()->setVisibleFrameEnd(800);
    timeline->layoutSegments();
    for (int from : {40, 60}) {
        play("move" + at(row, from) + "wait 600\nclick" + at(row, 50, 2));
        EXPECT_EQ(selection(), " 0:2*");
        play("wait 600\nclick" + at(row, 10));
    }
    play("wait 600\ndouble" + at(row, 50, 2) + "type \"ab\"\nmove" + at(row, 45) + "move" + at(row, 56) + "click" +
         at(row, 56) + "type \"c\"\nkey Enter"); // a click into the text goes on typing
    EXPECT_EQ(std::string(row.track.segment(2)->description).size(), 3u);
}

TEST_F(Timeline, SegmentsAreDragged)
{
    scene().animGlobals()->setVisibleFrameEnd(100); // 8 pixels for each
    scene().animGlobals()->setFrameEnd(60);
    const std::string start = "P0-9 T10-29 P30-39";
    addTrack("Row", start.c_str());
    const struct {
        const char* keys;
        int from, pixels; // from the left edge of a frame
        int to, morePixels;
        const char* result;
    } drags[] = {
        {"", 35, 1, 35, 4, "P0-9 T10-29 P30-39"}, // a trembling hand
        {"", 5, 1, 5, -40, "P0-9 T10-29 P30-39"}, // nothing lies before the first frame
        {"", 35, 1, 45, 1, "P0-9 T10-39 P40-49"},
        {"", 35, 1, 15, 1, "P0-9 P10-19"},        // without its transition
        {"", 30, 1, 25, 1, "P0-9 T10-24 P25-39"}, // its start
        {"", 40, -2, 50, -2, "P0-9 T10-29 P30-49"},
        {"", 10, 1, 0, -9, "P0-0 T1-29 P30-39"},   // no pose is lost
        {"", 5, 1, 65, 1, "P30-39 T40-59 P60-69"}, // over the last one
        {"Alt", 35, 1, 65, 1, "P0-9 T10-29 P30-39 T40-59 P60-69"},
        {"Alt", 35, 1, 40, 1, "P0-9 T10-29 P30-39"},     // there is no room
        {"Shift", 40, -2, 59, -2, "P0-9 T10-29 P30-59"}, // to the end of the range
    };
    for (const auto& d : drags) {
        const int undos = undoSteps();
        const std::string keys = d.keys;
        const VolmoTrackControl& row = *timeline->trackControl(0); // undo makes it anew
        play((keys.empty() ? "" : "hold " + keys + "\n") +
             drag(at(row, d.from, d.pixels), at(row, d.to, d.morePixels)) + (keys.empty() ? "" : "let " + keys + "\n"));
        EXPECT_EQ(text(row), d.result) << keys << " from " << d.from << " to " << d.to;
        EXPECT_EQ(undoSteps(), undos + (d.result != start));
        if (undoSteps() > undos)
            app->sceneManager->undo();
        ASSERT_EQ(text(*timeline->trackControl(0)), start);
    }
}

TEST_F(Timeline, ADragOutAndBackChangesNothing)
{
    const VolmoTrackControl& row = addTrack("Row", "P0-29 T30-59 P60-89 T90-119 P120-149");
    for (const int frame : {10, 40, 75, 130, 60, 90})
        play("wait 600\npress" + at(row, frame) + "move" + at(row, 5) + "move" + at(row, 300) + "move" +
             at(row, frame) + "release" + at(row, frame));
    EXPECT_EQ(text(row), "P0-29 T30-59 P60-89 T90-119 P120-149");
    play("wait 600\nhold Alt\n" + drag(at(row, 60), at(row, 40)) + "let Alt\n"); // an edge that isn't selected
    EXPECT_EQ(text(row), "P0-29 T30-59 P60-89 T90-119 P120-149");
}

TEST_F(Timeline, AltScalesFromBothSidesOfABorder)
{
    addTrack("Row", "P0-29 T30-59 P60-89 T90-119 P120-149");
    for (const int side : {-2, 2}) {
        const VolmoTrackControl& row = *timeline->trackControl(0); // undo makes it anew
        tracks.updateSegmentSelection(row.segmentControl(2), true, false, false);
        play("wait 600\nhold Alt\n" + drag(at(row, 60, side), at(row, 40, side)) + "let Alt\n");
        EXPECT_EQ(text(row), "P0-29 T30-39 P40-89 T90-119 P120-149") << side;
        app->sceneManager->undo();
    }
}

// By edges and bodies, over two rows, with Shift and Alt, in a few large steps
TEST_F(Timeline, NoPoseIsLostInAnyDrag)
{
    for (const char* name : {"A", "B"}) {
        VolmoTrackControl& row = addTrack(name, "P10-29 T30-59 P60-89 T90-99 P100-129 P130-149 T150-179 P180-180");
        for (const auto& segment : row.track.segments)
            if (segment->segmentKind() == PoseSegment)
                segment->setDescription((name + std::to_string(segment->frameStart)).c_str());
    }
    const auto poses = [&](int row) {
        std::multiset<std::string> out;
        for (const auto& segment : timeline->trackControl(row)->track.segments)
            if (segment->segmentKind() == PoseSegment)
                out.insert(segment->description);
        return out;
    };
    std::mt19937 random(3);
    const auto upTo = [&](int n) { return int(random() % unsigned(n + 1)); };
    for (int i = 0; i < 400; i++) {
        const std::multiset<std::string> before[] = {poses(0), poses(1)};
        const std::string old = text(*timeline->trackControl(0)) + " / " + text(*timeline->trackControl(1));
        const int keys = upTo(7);
        const bool shift = keys == 6, alt = keys == 7;
        const auto somewhere = [&] { return point(200 + upTo(600), upTo(1) ? 39 : 58); };
        std::string script = "wait 600\n";
        if (!upTo(2)) // another selection, maybe over both rows
            script += "click" + somewhere() + "wait 600\nhold Shift\nclick" + somewhere() + "let Shift\nwait 600\n";
        script += shift ? "hold Shift\n" : alt ? "hold Alt\n" : "";
        script += "press" + somewhere();
        for (int step = upTo(3); step >= 0; step--)
            script += "move" + somewhere();
        script += "release" + somewhere();
        script += shift ? "let Shift\n" : alt ? "let Alt\n" : "";
        play(script);
        for (int r : {0, 1}) {
            const std::multiset<std::string> after = poses(r);
            const bool allThere = std::includes(after.begin(), after.end(), before[r].begin(), before[r].end());
            ASSERT_TRUE(alt ? allThere : after == before[r]) << old << "\n"
                                                             << script << "\n"
                                                             << text(*timeline->trackControl(r));
            const Array<std::unique_ptr<AnimTrackSegment>>& segments = timeline->trackControl(r)->track.segments;
            for (int k = 0; k < segments.count(); k++) {
                const AnimTrackSegment& s = *segments[k];
                const bool isPose = s.segmentKind() == PoseSegment;
                ASSERT_TRUE(
                    s.length > 0 && s.frameStart >= 0 &&
                    (isPose || (k > 0 && k < segments.count() - 1 && segments[k - 1]->segmentKind() == PoseSegment)) &&
                    (k == 0 || segments[k - 1]->lastFrame() + 1 == s.frameStart))
                    << old << "\n"
                    << script << "\n"
                    << text(*timeline->trackControl(r));
            }
        }
    }
}

TEST_F(Timeline, UndoEndsADrag)
{
    addTrack("Row", "P0-29 T30-59 P60-89");
    addTrack("Row", "P0-29");
    tracks.recordUndo();
    addStep("undo", [&] { app->sceneManager->undo(); });
    const VolmoTrackControl& row = *timeline->trackControl(0);
    const std::string to = at(row, 120);
    play("press" + at(row, 70) + "move" + to + "undo\nmove" + to + "release" + to);
    EXPECT_EQ(text(*timeline->trackControl(0)), "P0-29 T30-59 P60-89");
    EXPECT_EQ(timeline->rowCount(), 2);
}

TEST_F(Timeline, WithShiftTheRulerMeetsTheSegments)
{
    const VolmoTrackControl& row = addTrack("Row", "P0-29 T30-59 P60-89");
    const auto onRuler = [&](int frame) {
        const qvPoint p = row.mapPointTo({row.frameSpanRect(frame, frame).left(), 0}, *timeline);
        return point(p.x(), 15);
    };
    for (const char* keys : {"Shift", ""}) {
        const std::string shift = keys;
        play((shift.empty() ? "" : "hold Shift\n") + drag(onRuler(0), onRuler(57)) +
             (shift.empty() ? "" : "let Shift\n"));
        EXPECT_EQ(timeline->ruler().currentFrame(), shift.empty() ? 57 : 60);
        play(drag(onRuler(timeline->ruler().currentFrame()), onRuler(0)));
    }
    timeline->ruler().setInPoint(20);
    timeline->ruler().setOutPoint(58);
    play("hold Shift\n" + drag(onRuler(21), onRuler(57)) + "let Shift\n"); // 60 is near, but behind the other end
    EXPECT_NEAR(timeline->ruler().inPoint(), 56, 2);
}

// ---- Names and buttons

TEST_F(Timeline, RowsAreDraggedByTheirNames)
{
    addTrack("Camera Track", "P0-0", AnimTrack::CameraTrack);
    for (int i = 1; i < 30; i++)
        addTrack(std::to_string(i).c_str(), "P0-9");
    timeline->setFrame({0, 0, 1016, 29 + 16 + 1 + 5 * 19});
    ASSERT_EQ(timeline->visibleRowCount(), 5);
    const auto order = [&](int first, int last) {
        std::string out;
        for (int i = first; i <= last; i++) {
            EXPECT_EQ(&timeline->trackControl(i)->track, tracks.trackAt(i));
            out += std::string(tracks.trackAt(i)->name()) + " ";
        }
        return out;
    };
    // A held pointer goes on scrolling while the program's own loop runs.
    addStep("close", [] { endModal(); });
    const auto play = [&](const std::string& script) { ::play([&] { runModal(window); }, script + "close"); };
    const std::string below = point(name, 135), above = point(name, 22);

    play("press" + beside(2, name) + "move" + below + "wait 8000\n");
    EXPECT_EQ(timeline->firstVisibleRow(), 25);
    const std::string before27 = point(name, 29 + 2 * 19 + 3);
    play("move" + before27 + "release" + before27);
    EXPECT_EQ(order(1, 3) + order(24, 28), "1 3 4 25 26 2 27 28 ");

    play("wait 600\npress" + beside(26, name) + "move" + above + "wait 8000\nrelease" + above); // above the camera's
    EXPECT_EQ(order(0, 3) + order(25, 27), "Camera Track 2 1 3 25 26 27 ");
    EXPECT_EQ(undoSteps(), 2);

    for (const std::string& nowhere : {beside(2, name), beside(1, 300)}) // on itself, and beside the names
        play(drag(beside(2, name), nowhere));
    play(drag(beside(0, name), beside(3, name)));
    EXPECT_EQ(order(0, 3), "Camera Track 2 1 3 ");
    EXPECT_EQ(undoSteps(), 2);
}

TEST_F(Timeline, RowsMadeAnewStayWhereTheyWere)
{
    for (int i = 0; i < 20; i++)
        addTrack(("T" + std::to_string(i)).c_str(), "P0-29");
    timeline->layoutRows(4);
    tracks.clearTimelineRows(false);
    tracks.rebuildTimelineRows(); // as after an undo
    EXPECT_EQ(timeline->rowCount(), 20);
    EXPECT_EQ(timeline->firstVisibleRow(), 4);
}

TEST_F(Timeline, ButtonsAreSweptOver)
{
    addTrack("Camera Track", "P0-0", AnimTrack::CameraTrack);
    for (int i = 1; i < 13; i++)
        addTrack(std::to_string(i).c_str(), "P0-9");
    const auto states = [&](int AnimTrack::*field) {
        std::string out;
        for (int i = 0; const AnimTrack* track = tracks.trackAt(i); i++)
            out += char('0' + track->*field);
        return out;
    };
    play("press" + beside(2, eye) + "move" + beside(6, eye) + "move" + beside(11, eye) + "release" + beside(11, eye));
    EXPECT_EQ(states(&AnimTrack::vis), "0011111111110");
    play("wait 600\npress" + beside(12, solo) + "move" + beside(0, solo) + "release" + beside(0, solo));
    EXPECT_EQ(states(&AnimTrack::solo), "1011111111110");                  // neither hidden ones nor the camera
    play("wait 600\nclick" + beside(1, solo) + "click" + beside(1, solo)); // ghost, off
    EXPECT_EQ(states(&AnimTrack::solo), "1111111111110");
    play("wait 600\npress" + beside(0, lock) + "move" + beside(1, lock) + "release" + beside(1, lock));
    EXPECT_EQ(states(&AnimTrack::lock), "0011111111111");
    EXPECT_EQ(undoSteps(), 5);
}

TEST_F(Timeline, NamesAndLabelsAreKept)
{
    VolmoTrackControl& a = addTrack("A", "P0-29 T30-59 P60-89");
    VolmoTrackControl& b = addTrack("B", "P0-29");
    const std::string longName(200, 'x');
    const struct {
        std::string typed, leave;
        const char* name;
    } names[] = {
        {"Title", "key Enter", "Title"},
        {"Say \\\"hi\\\"", "click" + beside(1, name), "Say _hi_"},
        {longName, "click" + at(b, 50), longName.c_str()},
        {"B", "key Enter\nanswer ok", longName.c_str()}, // is taken
        {"Other", "key Escape", longName.c_str()},
        {"", "key Backspace\nkey Enter", longName.c_str()}, // none at all
    };
    int undos = 0;
    for (const auto& c : names) {
        const std::string old = a.track.name();
        play("wait 600\ndouble" + beside(0, name) + "type \"" + c.typed + "\"");
        tracks.setCurrentTime(10); // the scene is playing
        timeline->redrawRows();
        play(c.leave);
        EXPECT_STREQ(a.track.name(), c.name);
        EXPECT_EQ(undoSteps(), undos += old != c.name);
    }

    const AnimTrackSegment& segment = *a.track.segment(1);
    play("wait 600\ndouble" + at(a, 40) + "type \"Fly \\\"in\\\"\"\nclick" + beside(1, name));
    EXPECT_STREQ(segment.description, "Fly 'in'");
    play("wait 600\ndouble" + at(a, 40) + "type \"gone\"\nkey Escape");
    EXPECT_STREQ(segment.description, "Fly 'in'");
    EXPECT_EQ(undoSteps(), undos + 1);
    play("wait 600\ndouble" + at(a, 40) + "key Backspace\nkey Enter");
    EXPECT_STREQ(segment.description, "");
    play("wait 600\ndouble" + at(a, 40) + "type \"new\"");
    tracks.clearRange(&a, 0, 100); // the segment goes while its label is being typed
    play("key Enter");
    EXPECT_EQ(text(a), "");
}

// ---- What the track manager does with rows and segments

TEST_F(Timeline, RepairLeavesOneTransitionInEachGap)
{
    const struct {
        const char *before, *after;
        bool isNews; // moving the ends of a transition isn't
    } cases[] = {
        {"P0-29 P40-59", "P0-29 T30-39 P40-59", true},
        {"T0-9 P10-19 T20-29", "P10-19", true},
        {"P0-9 T10-14 T15-30 P31-40", "P0-9 T10-30 P31-40", true},
        {"P0-9 T12-40 P50-59", "P0-9 T10-49 P50-59", false},
        {"P0-9 T10-29 P30-39", "P0-9 T10-29 P30-39", false},
    };
    for (const auto& c : cases) {
        VolmoTrackControl& row = addTrack("Row", c.before);
        EXPECT_EQ(tracks.repairSegments(), c.isNews) << c.before;
        EXPECT_EQ(text(row), c.after);
        EXPECT_FALSE(tracks.repairSegments());
        timeline->removeRow(row);
    }
}

TEST_F(Timeline, AnotherFrameRateLeavesNeitherGapNorOverlap)
{
    const VolmoTrackControl& row = addTrack("Row", "P0-0 T1-28 P29-30 T31-31 P32-61 T62-100 P101-101");
    for (const double factor : {24 / 30.0, 15 / 24.0, 30 / 15.0}) {
        tracks.scaleAllSegments(factor);
        for (int i = 1; i < row.track.segmentCount(); i++)
            EXPECT_EQ(row.track.segment(i)->frameStart, row.track.segment(i - 1)->lastFrame() + 1) << text(row);
    }
    EXPECT_EQ(row.track.segmentCount(), 7);
}

TEST_F(Timeline, SegmentsAreInsertedFlippedAndDeleted)
{
    VolmoTrackControl& row = addTrack("Row", "P0-9 T10-29 P30-49");
    EXPECT_EQ(tracks.insertPose(&row, 5, 20, -1, false), -1);
    EXPECT_EQ(tracks.insertPose(&row, 60, 69, 0, true), 0);
    EXPECT_EQ(selection(), " 0:3*");
    row.track.segment(0)->setDescription("First");

    tracks.updateSegmentSelection(row.segmentControl(0), true, false, false);
    EXPECT_EQ(tracks.flipSegments(), -1); // a single one
    tracks.updateSegmentSelection(row.segmentControl(2), true, true, false);
    EXPECT_EQ(tracks.flipSegments(), 0);
    EXPECT_EQ(text(row), "P0-19 T20-39 P40-49 P60-69");
    EXPECT_STREQ(row.track.segment(2)->description, "First");

    tracks.updateSegmentSelection(row.segmentControl(1), true, false, false);
    tracks.deleteSelectedSegments(); // a transition alone stays
    EXPECT_EQ(text(row), "P0-19 T20-39 P40-49 P60-69");
    tracks.updateSegmentSelection(row.segmentControl(2), true, false, false);
    tracks.deleteSelectedSegments();
    EXPECT_EQ(text(row), "P0-19 T20-59 P60-69");
    tracks.clearRange(&row, 10, 30);
    EXPECT_EQ(text(row), "P60-69");
}

TEST_F(Timeline, RowsAreSelectedInRanges)
{
    for (int i = 0; i < 8; i++)
        addTrack("Row", "P0-9 T10-9 T10-19 P20-29");
    const auto selected = [&] {
        std::string out;
        for (int i = 0; timeline->trackControl(i); i++)
            out += timeline->trackControl(i)->isSelected() ? std::to_string(i) : "";
        return out;
    };
    const struct {
        int row;
        bool extend;
        const char* rows;
    } cases[] = {{5, false, "5"}, {6, true, "56"}, {3, true, "3456"}, {4, true, "34"}, {1, false, "1"}};
    for (const auto& c : cases) {
        tracks.selectTrackRows(timeline->trackControl(c.row), c.extend);
        EXPECT_EQ(selected(), c.rows);
    }

    VolmoTrackControl* row = timeline->trackControl(2);
    tracks.updateSegmentSelection(row->segmentControl(0), true, false, false);
    for (const char* expected : {" 2:2*", " 2:3*", ""}) { // those without frames are passed over
        tracks.selectNextSegment(row, false);
        EXPECT_EQ(selection(), expected);
    }

    timeline->trackControl(2)->track.lock = 0;
    tracks.selectAllSegmentsOfRow(2);
    EXPECT_EQ(selection(), "");
    tracks.selectAllSegmentsOfRow(3); // the animation controls show the first one, and so change all
    EXPECT_EQ(selection(), " 3:0* 3:1 3:2 3:3");
}

// The click selects a group, which is on no track itself.
TEST_F(Timeline, CtrlAndAClickInTheViewSelectTheTrackOfAGroup)
{
    VolmoTrackControl &a = addTrack("A", "P0-29"), &b = addTrack("B", "P0-29");
    Array<SceneMember*> cube;
    cube.append(ObjectP::makeCube(&scene(), "cube", 20, 20, 20));
    tracks.addObjectsToTrack(0, cube, nullptr, true);
    a.track.segment(0)->groupObjects(&scene(), "Word", cube, true);
    tracks.setCurrentTime(0); // which puts it there
    tracks.selectTrackRows(&b, false);
    selectAtPixel(*scene().cameraAt(0), 100, 100, 50, 50, {.control = true});
    EXPECT_TRUE(a.isSelected());
    EXPECT_EQ(scene().primarySelection(), cube[0]);
}

// ---- Presets

TEST_F(Timeline, PresetsAreAppliedToOtherTracks)
{
    const char* folder = "Object Animations";
    VolmoCameraManager& cameras = *app->cameraManager;
    cameras.applyLensPreset(WideAngleLens, false);
    VolmoTrackControl& source = addTrack("Source", "P10-19 T20-49 P50-59");
    auto& transition = static_cast<AnimTransition&>(*source.track.segment(1));
    transition.sequence.overlap = 30;
    transition.setDescription("Fly \"in\"");
    tracks.selectTrackRows(&source, false);
    play([&] { EXPECT_EQ(tracks.saveAnimationPreset("Flight", folder), 0); }, "answer Track\n");
    Array<String> names;
    tracks.listPresetFiles(folder, names);
    ASSERT_EQ(names.count(), 1);

    VolmoTrackControl& row = addTrack("Row", "P100-109");
    tracks.selectTrackRows(&row, false);
    tracks.storeCurrentFrame(50);
    cameras.applyLensPreset(PortraitLens, false);
    EXPECT_EQ(tracks.loadAnimationPreset("Flight", folder), 0);
    EXPECT_EQ(text(row), "P50-59 T60-89 P90-99 P100-109");
    cameras.refreshAfterLoad(); // sets the lens that the camera names
    EXPECT_EQ(currentLens(), 28);
    EXPECT_EQ(static_cast<AnimTransition&>(*row.track.segment(1)).sequence.overlap, 30);
    EXPECT_STREQ(row.track.segment(1)->description, "Fly 'in'");

    const struct {
        double frame;
        const char *answer, *result;
    } overlaps[] = {
        {110, "", "P50-59 T60-89 P90-99 P100-109 P110-119 T120-149 P150-159"},
        {20, "Cancel", "P50-59 T60-89 P90-99 P100-109 P110-119 T120-149 P150-159"},
        {20, "Scale", "P20-25 T26-43 P44-49"},
        {0, "Clear", "P0-9 T10-39 P40-49"},
    };
    for (const auto& c : overlaps) {
        tracks.storeCurrentFrame(c.frame);
        play([&] { tracks.loadAnimationPreset("Flight", folder); },
             *c.answer ? std::string("answer ") + c.answer + "\n" : "");
        EXPECT_EQ(text(row).substr(0, std::strlen(c.result)), c.result) << c.frame;
    }
}

// Groups, settings of single objects and the order in which they start are those of the preset, pose by pose.
TEST_F(Timeline, APresetComesBackToItsOwnTrack)
{
    VolmoTrackControl& row = addTrack("Row", "P0-9 T10-29 P30-39 T40-59 P60-69");
    Array<SceneMember*> spheres;
    for (int i = 0; i < 4; i++)
        spheres.append(new ObjectP(&scene(), "Sphere"));
    tracks.addObjectsToTrack(0, spheres, nullptr, true);
    row.track.segment(0)->groupObjects(&scene(), "Word", spheres, true);
    row.track.propagateSegments(0);
    row.track.segment(2)->makeIndependent(spheres);
    row.track.segment(2)->setAnimated(spheres, false);
    row.track.propagateSegments(2);
    auto& transition = static_cast<AnimTransition&>(*row.track.segment(1));
    for (int i : {3, 1, 0, 2})
        transition.launchOrder.append(spheres[i]->ref());

    tracks.selectTrackRows(&row, false);
    play([&] { tracks.saveAnimationPreset("Words", "Object Animations"); }, "answer Track\n");
    const std::string before = textOf(row.track);
    for (int round = 0; round < 2; round++) {
        EXPECT_EQ(tracks.loadAnimationPreset("Words", "Object Animations", true), 0);
        EXPECT_EQ(textOf(row.track), before);
    }

    // Not what another title has of it, whose letters happen to have the same names
    row.track.removeObject(spheres[3]->ref());
    EXPECT_EQ(tracks.loadAnimationPreset("Words", "Object Animations", true), 0);
    for (const auto& segment : row.track.segments)
        EXPECT_EQ(segment->groups.count(), 0);
    EXPECT_EQ(static_cast<AnimTransition&>(*row.track.segment(1)).launchOrder.count(), 0);
}

TEST_F(Timeline, APresetMovesAnotherTitleAsAWhole)
{
    VolmoTrackControl &source = addTrack("Source", "P0-9 T10-29 P30-39"), &row = addTrack("Row", "P0-9");
    const auto addSpheres = [&](int track, int count) {
        Array<SceneMember*> all;
        while (count--)
            all.append(new ObjectP(&scene(), "Sphere"));
        tracks.addObjectsToTrack(track, all, nullptr, true);
        tracks.trackAt(track)->associatedObjects(all);
        return all;
    };
    source.track.segment(0)->groupObjects(&scene(), "Title", addSpheres(0, 1), true);
    source.track.propagateSegments(0);
    for (AnimElement& element : source.track.segment(2)->elements)
        element.tweak.move = {0, 200, 0};
    tracks.selectTrackRows(&source, false);
    play([&] { tracks.saveAnimationPreset("Turn", "Object Animations"); }, "answer Track\n");

    const Array<SceneMember*> title = addSpheres(1, 3); // of more letters, and selected
    EXPECT_EQ(tracks.loadAnimationPreset("Turn", "Object Animations", true), 0);
    ASSERT_EQ(text(row), "P0-9 T10-29 P30-39");
    for (const auto& segment : row.track.segments) {
        ASSERT_EQ(segment->groups.count(), 1);
        EXPECT_EQ(segment->groups[0].members.count(), title.count());
        EXPECT_TRUE(segment->groups[0].hard);
        EXPECT_TRUE(segment->groups[0].group == row.track.segment(0)->groups[0].group);
        EXPECT_FALSE(segment->groups[0].group == source.track.segment(0)->groups[0].group);
    }
    for (const AnimElement& element : row.track.segment(2)->elements)
        EXPECT_EQ(element.tweak.move.y, 200) << element.target.name();
}

TEST_F(Timeline, WhatWasTurnedByHandTurnsAnotherTitleAsAWhole)
{
    VolmoTrackControl &source = addTrack("Source", "P0-9 T10-29 P30-39"), &row = addTrack("Row", "P0-9");
    const auto addSpheres = [&](int track, int count) { // beside the one that is there
        Array<SceneMember*> all;
        for (int i = 1; i < count; i++) {
            all.append(new ObjectP(&scene(), "Sphere"));
            static_cast<Object*>(all[i - 1])->transform().setTranslation({i * 100.0, 0, 0});
        }
        tracks.addObjectsToTrack(track, all, nullptr, true);
        tracks.trackAt(track)->associatedObjects(all);
        return all;
    };
    scene().clearSelection();
    tracks.setCurrentTime(35);
    const Array<SceneMember*> first = addSpheres(0, 6);
    for (SceneMember* sphere : first) {
        Transform& place = static_cast<Object*>(sphere)->transform();
        place.setTranslation({100, place.translation().x - 100, 50});
        place.setRotation({0, 0, 90});
        scene().addToSelection(sphere, true);
    }
    finishMove();
    tracks.selectTrackRows(&source, false);
    play([&] { tracks.saveAnimationPreset("Turn", "Object Animations"); }, "answer Track\n");

    tracks.setCurrentTime(0);
    const Array<SceneMember*> title = addSpheres(1, 5);
    tracks.selectTrackRows(&row, false);
    EXPECT_EQ(tracks.loadAnimationPreset("Turn", "Object Animations", true), 0);
    tracks.setCurrentTime(35);
    for (int i = 0; i < title.count(); i++)
        expectNear(static_cast<Object*>(title[i])->transform().translation(), {50, i * 100.0 - 50, 50}, 1e-3);

    // Back on the first title, a letter that was lifted stands where it stood.
    Transform& lifted = static_cast<Object*>(first[0])->transform();
    lifted.setTranslation({100, -100, 90});
    scene().select(first[0]);
    finishMove();
    tracks.selectTrackRows(&source, false);
    play([&] { tracks.saveAnimationPreset("Lifted", "Object Animations"); }, "answer Track\n");
    tracks.setCurrentTime(0);
    EXPECT_EQ(tracks.loadAnimationPreset("Lifted", "Object Animations", true), 0);
    tracks.setCurrentTime(35);
    expectNear(lifted.translation(), {100, -100, 90}, 1e-3);

    // With another letter it turns as a whole.
    tracks.setCurrentTime(0);
    auto* added = new ObjectP(&scene(), "Sphere");
    added->transform().setTranslation({600, 0, 0});
    Array<SceneMember*> joining;
    joining.append(added);
    tracks.addObjectsToTrack(0, joining, nullptr, true);
    EXPECT_EQ(tracks.loadAnimationPreset("Turn", "Object Animations", true), 0);
    tracks.setCurrentTime(35);
    expectNear(added->transform().translation() - lifted.translation(), {0, 600, 0}, 1e-3);
}

TEST_F(Timeline, DamagedPresetsChangeNothing)
{
    const char* folder = "Object Animations";
    VolmoTrackControl& row = addTrack("Row", "P10-19 T20-49 P50-59");
    tracks.selectTrackRows(&row, false);
    play([&] { tracks.saveAnimationPreset("Good", folder); }, "answer Track\n");
    FilePath good, bad;
    userPresetPath(folder, "Good", good);
    userPresetPath(folder, "Bad", bad);
    const std::string preset = TextFiles::read(plat::toLinux(good));
    std::string newer = preset;
    newer.replace(newer.find("4.0"), 3, "4.5");
    tracks.storeCurrentFrame(200);
    for (const std::string& damaged : {std::string("garbage"), std::string(), newer,
                                       preset.substr(0, preset.size() / 2), preset.substr(0, preset.size() - 20)}) {
        TextFiles::write(plat::toLinux(bad), damaged);
        for (const bool replace : {false, true}) {
            play([&] { EXPECT_NE(tracks.loadAnimationPreset("Bad", folder, replace), 0); }, "answer ok\n");
            EXPECT_EQ(text(row), "P10-19 T20-49 P50-59");
        }
    }
    EXPECT_EQ(tracks.renamePreset(folder, "Good", "../Good"), -1);
    EXPECT_EQ(tracks.renamePreset(folder, "Good", "GOOD"), 0);
    EXPECT_EQ(tracks.renamePreset(folder, "GOOD", "Bad"), 0);
    Array<String> names;
    tracks.listPresetFiles(folder, names);
    ASSERT_EQ(names.count(), 1);
    EXPECT_EQ(TextFiles::read(plat::toLinux(bad)), preset);
}

TEST_F(Timeline, SettingsOfASegmentArePresetsToo)
{
    VolmoTrackControl& row = addTrack("Row", "P0-9 T10-29 P30-39 T40-49 P50-59");
    auto &first = static_cast<AnimTransition&>(*row.track.segment(1)),
         &second = static_cast<AnimTransition&>(*row.track.segment(3));
    first.sequence.clumps = 3;
    first.path.bowAmount = 40;
    first.action.actionType = AnimPathAction::SpinY;
    tracks.updateSegmentSelection(row.segmentControl(1), true, false, false);
    EXPECT_EQ(tracks.savePosePreset(&row, "Pose"), -1); // it is none
    EXPECT_EQ(tracks.saveTransitionPreset(&row, "Way"), 0);
    EXPECT_EQ(tracks.savePathActionPreset(&row, "Spin"), 0);
    tracks.updateSegmentSelection(row.segmentControl(3), true, false, false);
    EXPECT_EQ(tracks.loadTransitionPreset(&row, "Way"), 0);
    EXPECT_EQ(tracks.loadPathActionPreset(&row, "Spin"), 0);
    EXPECT_EQ(tracks.loadPathActionPreset(&row, "None"), -1);
    FilePath spin;
    userPresetPath("Path Action Presets", "Spin", spin);
    TextFiles::write(plat::toLinux(spin), "garbage");
    play([&] { EXPECT_EQ(tracks.loadPathActionPreset(&row, "Spin"), -1); }, "answer ok\n");
    EXPECT_EQ(second.sequence.clumps, 3);
    EXPECT_EQ(second.path.bowAmount, 40);
    EXPECT_EQ(second.action.actionType, AnimPathAction::SpinY);
}
