// Dragging segments of the timeline, in all selected rows at once.
//
// The pressed control tells how far the pointer has come. What that does to the frames of a row is told by
// segment_frames.h, always from the frames at the press; here they are noted, and written into segments and rows:
//
//   press     beginMultiRowDrag      notes the frames of all rows that take part
//   move      continueMultiRowDrag   pixels become frames, which the rows share out and show
//   release   endMultiRowDrag        makes the copies, repairs the rows, and shows the scene
#include "managers/track_manager.h"

#include "anim/anim_globals.h"
#include "managers/panel_calls.h"
#include "managers/scene_manager.h"
#include "managers/segment_frames.h"
#include "scene/scene.h"
#include "views/track_timeline.h"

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
    bool moved = false;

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
};

VolmoTrackManager::VolmoTrackManager() = default;
VolmoTrackManager::~VolmoTrackManager() = default;

static SegmentFrames framesOf(const AnimTrackSegment& segment)
{
    return {segment.frameStart, segment.lastFrame(), segment.segmentKind() == PoseSegment};
}

static void setFrames(AnimTrackSegment& segment, const SegmentFrames& frames)
{
    segment.modified |= !(framesOf(segment) == frames);
    segment.frameStart = frames.first;
    segment.length = frames.last - frames.first + 1;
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

void VolmoTrackManager::beginMultiRowDrag(SegmentControl& pressed, int mode, bool shift, bool alt)
{
    m_drag.reset();
    buildSnapPoints(int(currentFrame()), true, pressed.isSelected(), &pressed);
    const bool withRuns = pressed.isSelected() && (mode == DragBody || alt);
    if (alt && mode != DragBody && !withRuns)
        return; // there is nothing to scale

    auto drag = std::make_shared<SegmentDrag>();
    const auto add = [&](Row& row, int runFirst, int runLast) {
        SegmentDrag::Part part{&row, framesOf(row, runFirst, runLast), {}, {}};
        for (int i = 0; i < row.segmentControlCount(); i++) {
            part.segments.push_back(row.segmentControl(i));
            part.alive.emplace_back(*row.segmentControl(i));
        }
        drag->parts.push_back(std::move(part));
    };
    const int i = pressed.row.indexOfSegmentControl(pressed);
    add(pressed.row, withRuns ? pressed.row.firstSelectedSegment() : i,
        withRuns ? pressed.row.lastSelectedSegment() : i);
    for (int k = 0; Row* row = withRuns ? trackControlAt(k) : nullptr; k++)
        if (row != &pressed.row && row->isSelected() && !row->isLocked() && row->firstSelectedSegment() >= 0)
            add(*row, row->firstSelectedSegment(), row->lastSelectedSegment());

    drag->pressed = framesOf(*pressed.segment);
    drag->mode = DragMode(mode);
    drag->alt = alt;
    const VolmoTrackSegmentControl* beside = pressed.row.segmentControl(mode == DragStart ? i - 1 : i + 1);
    const bool arePoses = beside && drag->pressed.isPose && beside->segment->segmentKind() == PoseSegment;
    drag->neighbour = shift && arePoses ? DraggedRow::Stays : DraggedRow::Follows;
    if (alt && mode != DragBody) { // from the side of the selection on which the edge lies
        const auto [first, last] = selectedBlock(drag->rows());
        const int edge = mode == DragStart ? drag->pressed.first : drag->pressed.last;
        drag->mode = edge < first + (last - first) / 2 ? DragStart : DragEnd;
    }
    m_drag = std::move(drag);
}

// ---- Move

// The frame to which the pointer has brought the start of these frames, or that behind their end
static int draggedEdge(const VolmoTrackControl& row, int first, int last, bool atStart, int offset)
{
    if (!offset)
        return atStart ? first : last + 1;
    const qvRect area = row.frameSpanRect(first, last);
    return row.frameAtX((atStart ? area.left() : area.right()) + offset);
}

void VolmoTrackManager::continueMultiRowDrag(int offset, bool snap)
{
    constexpr int trembling = 3; // pixels
    if (!m_drag || !m_drag->isAlive() || (!m_drag->moved && std::abs(offset) <= trembling))
        return;
    SegmentDrag& drag = *m_drag;
    if (!std::exchange(drag.moved, true))
        recordUndo();

    const FrameLimits limits = limitsOf(*this);
    const Row& row = *drag.parts[0].row;
    const std::vector<DraggedRow> rows = drag.rows();
    const auto edge = [&](int first, int last, bool atStart) {
        const int frame = draggedEdge(row, first, last, atStart, offset);
        return snap ? snapToMarker(frame) : frame;
    };
    std::vector<Frames> results;
    bool blocked = false;
    if (drag.mode == DragBody) {
        const int length = drag.pressed.last - drag.pressed.first + 1;
        int first = draggedEdge(row, drag.pressed.first, drag.pressed.last, offset < 0, offset);
        first -= offset > 0 ? length : 0;
        const int wanted = (snap ? snapToMarker(first) : first) - drag.pressed.first;
        if (drag.alt) {
            drag.offset = withinLimits(rows, wanted, limits);
            blocked =
                std::any_of(rows.begin(), rows.end(), [&](const DraggedRow& r) { return !r.isFree(drag.offset); });
        } else {
            drag.offset = possibleMove(rows, wanted, drag.offset, limits);
        }
        for (const DraggedRow& row : rows)
            results.push_back(drag.alt ? row.shifted(drag.offset) : row.moved(drag.offset));
    } else if (drag.alt) {
        const auto [first, last] = selectedBlock(rows);
        results = drag.mode == DragStart ? scaledToStart(rows, edge(first, last, true), limits)
                                         : scaledToEnd(rows, edge(first, last, false) - 1, limits);
    } else {
        constexpr int reach = 5; // pixels, within which the time marker attracts
        const bool atStart = drag.mode == DragStart;
        const auto [first, last, isPose] = drag.pressed;
        const int current = int(currentFrame());
        const bool isNear = draggedEdge(row, first, last, atStart, offset - reach) <= current &&
                            current <= draggedEdge(row, first, last, atStart, offset + reach);
        const int frame = isNear ? current : edge(first, last, atStart);
        results = {atStart ? rows[0].withStart(frame, drag.neighbour, limits)
                           : rows[0].withEnd(frame - 1, drag.neighbour, limits)};
    }

    for (size_t p = 0; p < drag.parts.size(); p++) {
        SegmentDrag::Part& part = drag.parts[p];
        for (int i = 0; i < int(part.segments.size()); i++) {
            const SegmentFrames& old = part.frames.segments[i];
            setFrames(*part.segments[i]->segment, results[p][i]);
            if (drag.mode == DragBody && drag.alt && part.frames.runFirst <= i && i <= part.frames.runLast)
                part.segments[i]->copying = {old.first, old.last, blocked};
        }
        part.row->updateSegmentControls();
        refreshTracks(part.row);
    }
    showSegmentTimes();
}

// ---- Release

bool VolmoTrackManager::endMultiRowDrag()
{
    const std::shared_ptr<SegmentDrag> drag = std::move(m_drag);
    if (!drag || !drag->isAlive() || !drag->moved)
        return drag && drag->moved;
    for (SegmentDrag::Part& part : drag->parts) {
        if (drag->mode != DragBody || !drag->alt)
            break;
        bool blocked = false;
        for (size_t i = 0; i < part.segments.size(); i++) {
            setFrames(*part.segments[i]->segment, part.frames.segments[i]);
            if (const auto copying = std::exchange(part.segments[i]->copying, std::nullopt))
                blocked |= copying->blocked;
        }
        part.row->updateSegmentControls();
        for (int i = part.frames.runFirst; i <= part.frames.runLast && !blocked; i++)
            if (const SegmentFrames& s = part.frames.segments[i]; s.first <= s.last)
                insertSegment(part.row, s.isPose ? PoseSegment : TransitionSegment, s.first + drag->offset,
                              s.last + drag->offset, part.segments[i], false, true);
    }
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
        setFrames(*row.track.segments[int(i)], frames[i]);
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
