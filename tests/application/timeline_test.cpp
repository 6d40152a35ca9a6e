// The rows of the timeline: segments, names and buttons, used with the mouse.
#include "application.h"
#include "member_text.h"
#include "play.h"

#include "anim/anim_globals.h"
#include "anim/anim_track.h"
#include "managers/track_manager.h"
#include "managers/undo.h"
#include "scene/primitive_object.h"
#include "scene/scene.h"
#include "views/track_timeline.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <set>

// A window with nothing but the timeline. Each track holds an object.
class Timeline : public testing::Test
{
protected:
    Timeline() : window({0, 0, 1016, 300}), timeline(qvRect(0, 0, 1016, 300), &window)
    {
        tracks.multiTrack = &timeline;
        application.scene().animGlobals()->setVisibleFrameEnd(400);
    }
    ~Timeline() override { tracks.multiTrack = nullptr; }

    // "P0-9 T10-29": a pose and a transition
    VolmoTrackControl& addTrack(const char* name, const char* segments, int type = AnimTrack::ObjectTrack)
    {
        Array<SceneMember*> objects;
        if (type == AnimTrack::ObjectTrack)
            objects.append(new ObjectP(&application.scene(), "Sphere"));
        AnimTrack* track = tracks.addTrack(name, objects, type, true, false, false);
        VolmoTrackControl& row = *timeline.trackControl(application.scene().members(AnimTrackMember).indexOf(track));
        char kind;
        for (int first, last, n; std::sscanf(segments, " %c%d-%d%n", &kind, &first, &last, &n) == 3; segments += n)
            tracks.insertSegment(&row, kind == 'P' ? PoseSegment : TransitionSegment, first, last, nullptr, false,
                                 false);
        return row;
    }
    static std::string text(const VolmoTrackControl& row)
    {
        std::string out;
        for (const auto& s : row.track.segments)
            out += (s->segmentKind() == PoseSegment ? " P" : " T") + std::to_string(s->frameStart) + "-" +
                   std::to_string(s->lastFrame());
        return out.empty() ? out : out.substr(1);
    }
    // Where a script finds a frame of a row, or a column beside it
    std::string at(const VolmoTrackControl& row, int frame, int x = 1) const
    {
        const qvPoint p = row.mapPointTo({row.frameSpanRect(frame, frame).left() + x, 10}, timeline);
        return point(p.x(), p.y());
    }
    std::string beside(int row, int x) const { return point(x, 39 + 19 * (row - timeline.firstVisibleRow())); }
    static std::string point(int x, int y)
    {
        return " class:VolmoMultiTrackControl " + std::to_string(x) + " " + std::to_string(y) + "\n";
    }
    static std::string drag(const std::string& from, const std::string& to)
    {
        return "wait 600\npress" + from + "move" + to + "release" + to;
    }
    int undoCount() const
    {
        int undos, redos;
        getUndoRedoCounts(&application.scene(), undos, redos);
        return undos;
    }
    // The selected segments of all rows; "*" marks the current one
    std::string selection() const
    {
        std::string out;
        for (int i = 0; const VolmoTrackControl* row = timeline.trackControl(i); i++)
            for (int k = 0; k < row->segmentControlCount(); k++)
                if (const VolmoTrackSegmentControl& s = *row->segmentControl(k); s.isSelected())
                    out += " " + std::to_string(i) + ":" + std::to_string(k) + (s.isCurrent() ? "*" : "");
        return out;
    }

    TestApplication application;
    VolmoTrackManager& tracks = *application.app->trackManager;
    TestDialog window;
    VolmoMultiTrackControl timeline;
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
        {"", at(b, 70), " 1:2*"},
        {"", at(b, 200), ""},
    };
    for (const auto& click : clicks) {
        const std::string keys = click.keys;
        play("wait 600\n" + (keys.empty() ? "" : "hold " + keys + "\n") + "click" + click.press +
             (keys.empty() ? "" : "let " + keys + "\n"));
        EXPECT_EQ(selection(), click.selected) << keys << " click" << click.press;
    }
    EXPECT_EQ(undoCount(), 0);

    play("wait 600\nhold Ctrl\nclick" + at(a, 70) + "let Ctrl\n");
    EXPECT_EQ(application.scene().selectionCount(), 1);
    a.track.lock = 0;
    play(drag(at(a, 70), at(a, 170)));
    EXPECT_EQ(text(a), "P0-29 T30-59 P60-89 T90-119 P120-149");
}

TEST_F(Timeline, SegmentsAreDragged)
{
    application.scene().animGlobals()->setVisibleFrameEnd(100); // 8 pixels for each
    application.scene().animGlobals()->setFrameEnd(60);
    addTrack("Row", "P0-9 T10-29 P30-39");
    const struct {
        const char* keys;
        int from, pixels; // from the left edge of a frame
        int to, morePixels;
        const char* result;
    } drags[] = {
        {"", 35, 1, 35, 4, "P0-9 T10-29 P30-39"}, // a trembling hand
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
        const int undos = undoCount();
        const std::string keys = d.keys;
        const VolmoTrackControl& row = *timeline.trackControl(0); // undo makes it anew
        play((keys.empty() ? "" : "hold " + keys + "\n") +
             drag(at(row, d.from, d.pixels), at(row, d.to, d.morePixels)) + (keys.empty() ? "" : "let " + keys + "\n"));
        EXPECT_EQ(text(row), d.result) << keys << " from " << d.from << " to " << d.to;
        EXPECT_EQ(undoCount(), undos + (d.to != d.from));
        if (undoCount() > undos)
            application.app->sceneManager->undo();
        ASSERT_EQ(text(*timeline.trackControl(0)), "P0-9 T10-29 P30-39");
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
        for (const auto& segment : timeline.trackControl(row)->track.segments)
            if (segment->segmentKind() == PoseSegment)
                out.insert(segment->description);
        return out;
    };
    std::mt19937 random(3);
    const auto upTo = [&](int n) { return int(random() % unsigned(n + 1)); };
    for (int i = 0; i < 400; i++) {
        const std::multiset<std::string> before[] = {poses(0), poses(1)};
        const std::string old = text(*timeline.trackControl(0)) + " / " + text(*timeline.trackControl(1));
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
                                                             << text(*timeline.trackControl(r));
            const Array<std::unique_ptr<AnimTrackSegment>>& segments = timeline.trackControl(r)->track.segments;
            for (int k = 0; k < segments.count(); k++) {
                const AnimTrackSegment& s = *segments[k];
                const bool isPose = s.segmentKind() == PoseSegment;
                ASSERT_TRUE(
                    s.length > 0 && s.frameStart >= 0 &&
                    (isPose || (k > 0 && k < segments.count() - 1 && segments[k - 1]->segmentKind() == PoseSegment)) &&
                    (k == 0 || segments[k - 1]->lastFrame() + 1 == s.frameStart))
                    << old << "\n"
                    << script << "\n"
                    << text(*timeline.trackControl(r));
            }
        }
    }
}
