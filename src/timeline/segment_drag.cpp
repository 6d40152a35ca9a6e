// Dragging segments of the timeline, in all selected rows at once.
//
// The pressed control tells how far the pointer has come. What that does to the frames of a row is told by
// segment_frames.h, always from the frames at the press; here they are noted, and written into segments and rows:
//
//   press     beginMultiRowDrag      notes the frames of all rows that take part
//   move      continueMultiRowDrag   pixels become frames, which the rows share out and show
//   release   endMultiRowDrag        makes the copies, repairs the rows, and shows the scene
#include "timeline/track_manager.h"

#include "anim/anim_globals.h"
#include "document/panel_calls.h"
#include "document/scene_manager.h"
#include "document/undo.h"
#include "scene/scene.h"
#include "timeline/segment_frames.h"
#include "timeline/track_timeline.h"

#include <algorithm>
#include <cstdlib>
#include <vector>

using Frames = std::vector<SegmentFrames>;

struct VolmoTrackManager::SegmentDrag {
    struct Part { // a row that takes part
        Row* row;
        DraggedRow frames;                     // at the press
        std::vector<SegmentControl*> segments; // in the same order
        std::vector<WindowWatch> alive;
    };
    std::vector<Part> parts; // that of the pressed segment first
    SegmentFrames pressed;
    DragMode mode;
    bool alt;                        // an edge scales the runs, the body leaves copies
    DraggedRow::Neighbour neighbour; // of an edge without Alt
    int offset = 0;                  // of the body, in frames
    bool blocked = false;            // there is no room for a copy
    bool moved = false;              // the pointer, so this is no click
    bool recorded = false;           // segments have changed
    bool cameBack = false;           // since then, to where they were

    bool makesCopies() const { return alt && mode == DragBody; }

    // An undo step, for one, makes rows and segments anew.
    bool isAlive() const
    {
        return std::all_of(parts.begin(), parts.end(), [](const Part& part) {
            return std::all_of(part.alive.begin(), part.alive.end(), [](const WindowWatch& w) { return bool(w); });
        });
    }
    std::vector<DraggedRow> rows() const
    {
        std::vector<DraggedRow> rows;
        for (const Part& part : parts)
            rows.push_back(part.frames);
        return rows;
    }
    bool changes(const std::vector<Frames>& frames) const
    {
        for (size_t i = 0; i < parts.size(); i++)
            if (frames[i] != parts[i].frames.segments)
                return true;
        return false;
    }
    // The frames of all parts when the pointer is there
    std::vector<Frames> moveEdge(const DragStep&step) const, scaleRuns(const DragStep&step) const;
    std::vector<Frames> moveRuns(const DragStep& step);
};

VolmoTrackManager::VolmoTrackManager() = default;
VolmoTrackManager::~VolmoTrackManager() = default;

static SegmentFrames framesOf(const AnimTrackSegment& segment)
{
    return {segment.frameStart, segment.lastFrame(), segment.segmentKind() == PoseSegment};
}

static DraggedRow framesOf(const VolmoTrackControl& row, int runFirst, int runLast)
{
    DraggedRow out{{}, runFirst, runLast};
    for (const auto& segment : row.track.segments)
        out.segments.push_back(framesOf(*segment));
    return out;
}

static FrameLimits limitsOf(const VolmoTrackManager& tracks)
{
    const AnimGlobals& time = *currentScene()->animGlobals();
    return tracks.clampToRange ? FrameLimits{time.frameStart(), time.frameEnd() - 1} : FrameLimits();
}

// ---- Press

void VolmoTrackManager::beginMultiRowDrag(SegmentControl& pressed, DragMode mode, bool shift, bool alt)
{
    const bool isScaled = alt && mode != DragBody; // what is selected, from any edge of its row
    const bool withRuns = isScaled ? pressed.row.firstSelectedSegment() >= 0 : pressed.isSelected() && mode == DragBody;
    buildSnapPoints(int(currentFrame()), true, withRuns || pressed.isSelected(), withRuns ? nullptr : &pressed);
    m_drag = std::make_shared<SegmentDrag>();
    SegmentDrag& drag = *m_drag;
    const auto add = [&](Row& row, int runFirst, int runLast) {
        SegmentDrag::Part part{&row, framesOf(row, runFirst, runLast), {}, {}};
        for (int i = 0; i < row.segmentControlCount(); i++) {
            part.segments.push_back(row.segmentControl(i));
            part.alive.emplace_back(*row.segmentControl(i));
        }
        drag.parts.push_back(std::move(part));
    };
    const int i = pressed.row.indexOfSegmentControl(pressed);
    add(pressed.row, withRuns ? pressed.row.firstSelectedSegment() : i,
        withRuns ? pressed.row.lastSelectedSegment() : i);
    for (int k = 0; Row* row = withRuns ? trackControlAt(k) : nullptr; k++)
        if (row != &pressed.row && row->isSelected() && !row->isLocked() && row->firstSelectedSegment() >= 0)
            add(*row, row->firstSelectedSegment(), row->lastSelectedSegment());

    drag.pressed = framesOf(*pressed.segment);
    drag.mode = isScaled && !withRuns ? NoDrag : mode;
    drag.alt = alt;
    const VolmoTrackSegmentControl* beside = pressed.row.segmentControl(mode == DragStart ? i - 1 : i + 1);
    const bool arePoses = beside && drag.pressed.isPose && beside->segment->segmentKind() == PoseSegment;
    drag.neighbour = shift && arePoses ? DraggedRow::Stays : DraggedRow::Follows;
    if (isScaled && withRuns) { // from the side of the selection on which the edge lies
        const auto [first, last] = selectedBlock(drag.rows());
        const int edge = mode == DragStart ? drag.pressed.first : drag.pressed.last;
        drag.mode = edge < first + (last - first) / 2 ? DragStart : DragEnd;
    }
}

// ---- Move

// Where a drag stands: so many pixels from the press. With Shift, frames snap.
struct VolmoTrackManager::DragStep {
    const VolmoTrackManager& tracks;
    const Row& row;
    int offset;
    bool snap;
    FrameLimits limits = limitsOf(tracks);

    int snapped(int frame) const { return snap ? tracks.snapToMarker(frame) : frame; }
    // The frame to which the pointer has brought the start of these frames, or that behind their end
    int edge(int first, int last, bool atStart, int more = 0) const
    {
        if (!offset)
            return atStart ? first : last + 1;
        const qvRect area = row.frameSpanRect(first, last);
        return row.frameAtX((atStart ? area.left() : area.right()) + offset + more);
    }
};

std::vector<Frames> VolmoTrackManager::SegmentDrag::moveEdge(const DragStep& step) const
{
    constexpr int reach = 5; // pixels, within which the time marker attracts
    const bool atStart = mode == DragStart;
    const int first = pressed.first, last = pressed.last, current = int(step.tracks.currentFrame());
    const bool isNear =
        step.edge(first, last, atStart, -reach) <= current && current <= step.edge(first, last, atStart, reach);
    const int frame = isNear ? current : step.snapped(step.edge(first, last, atStart));
    const DraggedRow& row = parts[0].frames;
    return {atStart ? row.withStart(frame, neighbour, step.limits) : row.withEnd(frame - 1, neighbour, step.limits)};
}

std::vector<Frames> VolmoTrackManager::SegmentDrag::scaleRuns(const DragStep& step) const
{
    const std::vector<DraggedRow> rows = this->rows();
    const auto [first, last] = selectedBlock(rows);
    const int frame = step.snapped(step.edge(first, last, mode == DragStart));
    return mode == DragStart ? scaledToStart(rows, frame, step.limits) : scaledToEnd(rows, frame - 1, step.limits);
}

std::vector<Frames> VolmoTrackManager::SegmentDrag::moveRuns(const DragStep& step)
{
    const std::vector<DraggedRow> rows = this->rows();
    const int length = pressed.last + 1 - pressed.first;
    const int first = step.offset > 0 ? step.edge(pressed.first, pressed.last, false) - length
                                      : step.edge(pressed.first, pressed.last, true);
    const int wanted = step.snapped(first) - pressed.first;
    offset = alt ? withinLimits(rows, wanted, step.limits) : possibleMove(rows, wanted, offset, step.limits);
    blocked = std::any_of(rows.begin(), rows.end(), [&](const DraggedRow& row) { return !row.isFree(offset); });
    std::vector<Frames> out;
    for (const DraggedRow& row : rows)
        out.push_back(alt ? row.shifted(offset) : row.moved(offset));
    return out;
}

void VolmoTrackManager::continueMultiRowDrag(int offset, bool snap)
{
    constexpr int trembling = 3; // pixels
    if (!m_drag || !m_drag->isAlive() || (!m_drag->moved && std::abs(offset) <= trembling))
        return;
    SegmentDrag& drag = *m_drag;
    drag.moved = true;
    if (drag.mode == NoDrag)
        return;
    const DragStep step{*this, *drag.parts[0].row, offset, snap};
    const std::vector<Frames> results = drag.mode == DragBody ? drag.moveRuns(step)
                                        : drag.alt            ? drag.scaleRuns(step)
                                                              : drag.moveEdge(step);
    if (!drag.recorded && !drag.changes(results))
        return;
    drag.cameBack = !drag.changes(results);
    if (!std::exchange(drag.recorded, true))
        recordUndo();
    for (size_t p = 0; p < drag.parts.size(); p++) {
        SegmentDrag::Part& part = drag.parts[p];
        for (int i = 0; i < int(part.segments.size()); i++) {
            const SegmentFrames& now = results[p][i];
            part.segments[i]->segment->setFrames(now.first, now.last);
            if (drag.makesCopies() && part.frames.runFirst <= i && i <= part.frames.runLast)
                part.segments[i]->copying = {part.frames.segments[i].first, part.frames.segments[i].last, drag.blocked};
        }
        part.row->updateSegmentControls();
        refreshTracks(part.row);
    }
    showSegmentTimes();
}

// ---- Release

// The dragged segments go back, and copies take their places.
void VolmoTrackManager::makeCopies(const SegmentDrag& drag)
{
    for (const SegmentDrag::Part& part : drag.parts) {
        for (size_t i = 0; i < part.segments.size(); i++) {
            const SegmentFrames& before = part.frames.segments[i];
            part.segments[i]->segment->setFrames(before.first, before.last);
            part.segments[i]->copying.reset();
        }
        part.row->updateSegmentControls();
        for (int i = part.frames.runFirst; i <= part.frames.runLast && !drag.blocked; i++)
            if (const SegmentFrames& s = part.frames.segments[i]; s.first <= s.last)
                insertSegment(part.row, s.isPose ? PoseSegment : TransitionSegment, s.first + drag.offset,
                              s.last + drag.offset, part.segments[i], false, true);
    }
}

bool VolmoTrackManager::endMultiRowDrag()
{
    const std::shared_ptr<SegmentDrag> drag = std::move(m_drag);
    if (!drag || !drag->moved)
        return false;
    if (!drag->recorded || !drag->isAlive())
        return true;
    if (drag->makesCopies())
        makeCopies(*drag);
    if (drag->makesCopies() ? drag->blocked : drag->cameBack)
        forgetLastStep(*currentScene());
    repairSegments(); // may delete the pressed control
    recomputeTracks(nullptr);
    multiTrack->updateScrollbars();
    updatePanel(AnimationControlPanel);
    showTimelineFrame(int(currentFrame()));
    return true;
}

// ---- Typed frames

// The frames of one row have changed.
static void show(VolmoTrackManager& tracks, VolmoTrackControl& row, const Frames& frames)
{
    for (size_t i = 0; i < frames.size(); i++)
        row.track.segments[int(i)]->setFrames(frames[i].first, frames[i].last);
    row.track.markModified(-1);
    row.updateSegmentControls();
    tracks.refreshTracks(&row);
}

void VolmoTrackManager::setSegmentStart(Row* row, int segment, int frame)
{
    const AnimTrackSegment* s = row ? row->track.segment(segment) : nullptr;
    if (s)
        show(*this, *row,
             framesOf(*row, segment, segment)
                 .withStart(std::min(frame, s->lastFrame()), DraggedRow::GivesWay, limitsOf(*this)));
}

void VolmoTrackManager::setSegmentEnd(Row* row, int segment, int frameAfter)
{
    const AnimTrackSegment* s = row ? row->track.segment(segment) : nullptr;
    if (s)
        show(*this, *row,
             framesOf(*row, segment, segment)
                 .withEnd(std::max(frameAfter - 1, s->frameStart), DraggedRow::GivesWay, limitsOf(*this)));
}

// ---- Snapping

// Frames that are nearer than a fiftieth of the view attract.
static int attraction()
{
    const AnimGlobals& time = *currentScene()->animGlobals();
    return (time.visibleFrameEnd() - time.visibleFrameStart()) / 50;
}

void VolmoTrackManager::buildSnapPoints(int frame, bool addFrame, bool skipSelected, const SegmentControl* excluded)
{
    m_snapPoints.clear();
    if (!attraction())
        return;
    const AnimGlobals& time = *currentScene()->animGlobals();
    if (addFrame)
        m_snapPoints.push_back(frame);
    m_snapPoints.push_back(time.frameStart());
    m_snapPoints.push_back(time.frameEnd());
    for (int i = 0; Row* row = trackControlAt(i); i++) {
        bool afterSelected = false;
        for (int k = 0; k < row->segmentControlCount(); k++) {
            const SegmentControl& control = *row->segmentControl(k);
            const bool isSkipped = skipSelected && (control.isSelected() || afterSelected);
            if (&control != excluded && !isSkipped)
                m_snapPoints.push_back(control.segment->frameStart);
            afterSelected = control.isSelected();
        }
        if (row->segmentControlCount() && !(skipSelected && afterSelected))
            m_snapPoints.push_back(row->segmentControl(row->segmentControlCount() - 1)->segment->lastFrame() + 1);
    }
}

int VolmoTrackManager::snapToMarker(int frame) const
{
    int nearest = frame, distance = attraction();
    for (int point : m_snapPoints)
        if (std::abs(point - frame) < distance) {
            nearest = point;
            distance = std::abs(point - frame);
        }
    return nearest;
}
