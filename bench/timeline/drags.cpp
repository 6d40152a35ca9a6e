// What the hand feels on the timeline: a step of a drag may cost little more than the rows that it changes.
#include "../../tests/timeline_rows.h"
#include "ratio.h"

static std::shared_ptr<TimelineRows> manyRows()
{
    auto rows = std::make_shared<TimelineRows>();
    std::string segments;
    for (int i = 0; i < 60; i++)
        segments += (i % 2 ? " T" : " P") + std::to_string(i * 10) + "-" + std::to_string(i * 10 + 9);
    for (int i = 0; i < 30; i++)
        rows->addTrack("Row", segments.c_str());
    rows->window.resize(1016, 29 + 17 + 30 * 19);
    rows->timeline->setFrame(rows->window.clientRect());
    rows->scene().animGlobals()->setVisibleFrameEnd(600);
    rows->tracks.updateFrameRange(nullptr);
    return rows;
}

static BenchWork repaint()
{
    const auto rows = manyRows();
    return {[rows] { rows->timeline->redrawWithChildren(true, true); }};
}

// In all rows at once, or in one
static BenchWork dragSegment(bool everywhere)
{
    const auto rows = manyRows();
    if (everywhere)
        rows->tracks.selectAllSegmentsOfRow(-1);
    VolmoTrackSegmentControl& pressed = *rows->timeline->trackControl(0)->segmentControl(2);
    qvEvent event;
    event.point = {pressed.clientRect().width() / 2, 10};
    pressed.onMouseDown(event);
    return {[rows, &pressed, event, step = 0]() mutable {
        step = (step + 1) % 20;
        event.point = pressed.row.mapPointTo({60 + 5 * step, 10}, pressed);
        pressed.onMouseMove(event);
    }};
}

static RatioBenchmark one(
    "a drag step of one segment among 1,800 / a repaint of the timeline", 1.5, [] { return dragSegment(false); },
    repaint);
static RatioBenchmark all(
    "a drag step of all 1,800 segments / a repaint of the timeline", 2, [] { return dragSegment(true); }, repaint);

// Each undo step makes the rows anew.
static BenchWork rebuild()
{
    const auto rows = manyRows();
    return {[rows] {
        rows->tracks.clearTimelineRows(false);
        rows->tracks.rebuildTimelineRows();
        rows->timeline->redrawWithChildren(true, true);
    }};
}

static RatioBenchmark again("all rows made anew and painted / a repaint of the timeline", 3, rebuild, repaint);
