// Segments on the rows of the timeline: finding, selecting, making and changing them.
//
// Between two poses that don't touch there is exactly one transition, and there are no others: repairSegments() sees to
// that after every edit.
#include "timeline/track_manager.h"

#include "anim/anim_transition.h"
#include "document/app.h"
#include "document/camera_manager.h"
#include "document/panel_calls.h"
#include "document/scene_manager.h"
#include "scene/scene.h"
#include "timeline/track_timeline.h"

#include <algorithm>
#include <cstdio>
#include <vector>

// ---- Finding

VolmoTrackSegmentControl* VolmoTrackManager::segmentControlAt(Row* row, int i) const
{
    return row ? row->segmentControl(i) : nullptr;
}

int VolmoTrackManager::indexOfSegmentControl(Row* row, const SegmentControl& control) const
{
    return row ? row->indexOfSegmentControl(control) : -1;
}

int VolmoTrackManager::selectedSegmentCount(Row* row) const
{
    int count = 0;
    for (int i = 0; row && i < row->segmentControlCount(); i++)
        count += row->segmentControl(i)->isSelected();
    return count;
}

int VolmoTrackManager::firstSelectedSegment(Row* row) const
{
    return row ? row->firstSelectedSegment() : -1;
}

int VolmoTrackManager::lastSelectedSegment(Row* row) const
{
    return row ? row->lastSelectedSegment() : -1;
}

// Selected and current; -1: none
static int currentIn(const VolmoTrackControl& row)
{
    for (int i = 0; i < row.segmentControlCount(); i++)
        if (row.segmentControl(i)->isSelected() && row.segmentControl(i)->isCurrent())
            return i;
    return -1;
}

int VolmoTrackManager::shownSegment(Row* row) const
{
    if (!row)
        return -1;
    const int current = currentIn(*row);
    return current >= 0 ? current : row->firstSelectedSegment();
}

VolmoTrackControl* VolmoTrackManager::currentSegment(int* row, int* segment) const
{
    int i = 0, found = -1;
    while (trackControlAt(i) && (found = currentIn(*trackControlAt(i))) < 0)
        i++;
    Row* holder = trackControlAt(i);
    if (row)
        *row = holder ? i : -1;
    if (segment)
        *segment = holder ? found : -1;
    return holder;
}

VolmoTrackSegmentControl* VolmoTrackManager::currentSelectedSegmentControl() const
{
    int segment;
    Row* row = currentSegment(nullptr, &segment);
    return segmentControlAt(row, segment);
}

VolmoTrackSegmentControl* VolmoTrackManager::firstSelectedSegmentControl(int* row, int* segment) const
{
    int i = 0;
    while (trackControlAt(i) && firstSelectedSegment(trackControlAt(i)) < 0)
        i++;
    Row* holder = trackControlAt(i);
    const int found = firstSelectedSegment(holder);
    if (row)
        *row = holder ? i : -1;
    if (segment)
        *segment = found;
    return segmentControlAt(holder, found);
}

VolmoTrackSegmentControl* VolmoTrackManager::soleSegmentOfFirstRow() const
{
    Row* row = trackControlAt(0);
    const bool isSole = row && row->track.trackType == AnimTrack::ObjectTrack && row->segmentControlCount() == 1;
    return isSole ? row->segmentControl(0) : nullptr;
}

void VolmoTrackManager::segmentFrameSpan(int& first, int& last) const
{
    first = last = -1;
    for (int i = 0; Row* row = trackControlAt(i); i++)
        for (const auto& segment : row->track.segments) {
            first = first < 0 ? segment->frameStart : std::min(first, segment->frameStart);
            last = std::max(last, segment->lastFrame());
        }
}

// ---- Selecting

void VolmoTrackManager::updateSegmentSelection(SegmentControl* control, bool select, bool extend, bool update)
{
    if (!control || (select && !extend))
        deselectAllSegments(nullptr);
    if (control) {
        Row& row = control->row;
        SegmentControl* const before = currentSelectedSegmentControl();
        row.selectSegment(control, select, extend);
        if (select || !extend) // what is taken out leaves the other rows as they are
            selectTrackRows(&row, extend);
        SegmentControl* current = before;
        if (!before && control->isSelected())
            current = control;
        else if (!before || !before->isSelected())
            current = row.firstSelectedSegment() >= 0 ? row.segmentControl(row.firstSelectedSegment())
                                                      : firstSelectedSegmentControl(nullptr, nullptr);
        for (int i = 0; Row* each = trackControlAt(i); i++)
            for (int k = 0; k < each->segmentControlCount(); k++)
                each->segmentControl(k)->setCurrent(each->segmentControl(k) == current);
    }
    refreshTracks(nullptr);
    if (update)
        updatePanel(AnimationControlPanel);
}

// The next one that has frames, before (-1) or behind (1) the selected ones. Beyond the last one nothing is selected.
static void selectNeighbour(VolmoTrackManager& tracks, VolmoTrackControl* row, int step, bool extend)
{
    int i = step < 0 ? tracks.firstSelectedSegment(row) : tracks.lastSelectedSegment(row);
    if (i < 0)
        return;
    do
        i += step;
    while (row->segmentControl(i) && row->segmentControl(i)->segment->length < 1);
    VolmoTrackSegmentControl* next = row->segmentControl(i);
    tracks.updateSegmentSelection(next, next, extend, true);
    showTimelineFrame(int(tracks.currentFrame()));
}

void VolmoTrackManager::selectNextSegment(Row* row, bool extend)
{
    selectNeighbour(*this, row, 1, extend);
}

void VolmoTrackManager::selectPreviousSegment(Row* row, bool extend)
{
    selectNeighbour(*this, row, -1, extend);
}

void VolmoTrackManager::selectAllSegmentsOfRow(int only)
{
    deselectAllSegments(nullptr);
    for (int i = 0; Row* row = trackControlAt(i); i++) {
        const bool on = (only < 0 || i == only) && !row->isLocked();
        row->setSelected(on);
        for (int k = 0; on && k < row->segmentControlCount(); k++)
            row->segmentControl(k)->setSelected(true);
    }
    if (SegmentControl* first = firstSelectedSegmentControl(nullptr, nullptr))
        first->setCurrent(true);
    refreshTracks(nullptr);
}

void VolmoTrackManager::deselectAllSegments(Row* only)
{
    for (int i = 0; Row* row = trackControlAt(i); i++)
        for (int k = 0; (!only || row == only) && k < row->segmentControlCount(); k++) {
            row->segmentControl(k)->setSelected(false);
            row->segmentControl(k)->setCurrent(false);
        }
}

void VolmoTrackManager::selectSegmentsAtCurrentFrame()
{
    SceneX* scene = currentScene();
    if (!multiTrack || !scene)
        return;
    SegmentControl* current = currentSelectedSegmentControl();
    deselectAllSegments(nullptr);
    SegmentControl* first = nullptr;
    bool isCurrentAmong = false;
    for (SceneMember* member : scene->selection()) {
        if (auto* group = dynamic_cast<Group*>(member))
            member = group->childCount() ? group->child(0) : nullptr;
        Row* row = trackControlOf(member, nullptr);
        int k = -1;
        if (row)
            row->track.segmentAtFrame(int(currentFrame()), &k);
        if (SegmentControl* control = segmentControlAt(row, k)) {
            control->setSelected(true);
            first = first ? first : control;
            isCurrentAmong |= control == current;
        }
    }
    if (first && !isCurrentAmong)
        current = first;
    if (current) { // without a match the old one stays
        current->setSelected(true);
        current->setCurrent(true);
    }
    updatePanel(AnimationControlPanel);
    refreshTracks(nullptr);
}

// ---- Making

static int insertInto(AnimTrack& track, int kind, int first, int last)
{
    VolmoTrackManager::Members objects, cameras;
    track.associatedObjects(objects);
    track.cameraObjects(cameras);
    const int i = track.insertSegment(objects, cameras, kind, first, last);
    if (i < 0)
        return -1;
    if (kind == TransitionSegment && track.trackType == AnimTrack::CameraTrack)
        static_cast<AnimTransition&>(*track.segment(i)).doAutoSmooth = true;
    track.propagateSegments(i - 1);
    return i;
}

int VolmoTrackManager::insertSegment(Row* row, int kind, int first, int last, SegmentControl* source, bool select,
                                     bool keepLabel)
{
    if (!row)
        return -1;
    AnimTrack& track = row->track;
    const int i = insertInto(track, kind, first, last);
    if (i < 0)
        return -1;
    // A new pose of a camera keeps what the user sees. Only a copy has the view of the other one.
    AnimTrackSegment& made = *track.segment(i);
    if (source && (track.trackType != AnimTrack::CameraTrack || keepLabel)) {
        made.capture(track.trackType, *source->segment);
        track.settleCopy(i);
        if (!keepLabel)
            made.setDescription("");
    }
    track.markModified(i);
    row->updateSegmentControls();
    if (track.trackType != AnimTrack::CameraTrack || !getApp()->sceneManager->cameraOffline)
        track.evaluateAt(currentFrame());
    if (select)
        updateSegmentSelection(row->segmentControl(i), true, false, true);
    row->segmentControl(i)->refresh();
    return 0;
}

int VolmoTrackManager::insertPose(Row* row, int first, int last, int source, bool select)
{
    return insertSegment(row, PoseSegment, first, last, segmentControlAt(row, source), select, false);
}

int VolmoTrackManager::insertTransition(Row* row, int first, int last)
{
    return insertSegment(row, TransitionSegment, first, last, nullptr, false, false);
}

// ---- Repair

// Poses keep their frames. Each gap between them takes the first transition that has a frame in it.
static bool repair(AnimTrack& track)
{
    std::vector<AnimTrackSegment*> poses, free;
    for (const auto& segment : track.segments)
        (segment->segmentKind() == PoseSegment ? poses : free).push_back(segment.get());
    struct Gap {
        int first, last;
    };
    std::vector<Gap> missing;
    for (size_t i = 1; i < poses.size(); i++) {
        const Gap gap{poses[i - 1]->lastFrame() + 1, poses[i]->frameStart - 1};
        if (gap.first > gap.last)
            continue;
        const auto found = std::find_if(free.begin(), free.end(), [&](const AnimTrackSegment* s) {
            return std::max(s->frameStart, gap.first) <= std::min(s->lastFrame(), gap.last);
        });
        if (found == free.end()) {
            missing.push_back(gap);
            continue;
        }
        (*found)->setFrames(gap.first, gap.last);
        free.erase(found);
    }
    for (int i = track.segmentCount() - 1; i >= 0; i--)
        if (std::find(free.begin(), free.end(), track.segment(i)) != free.end())
            track.deleteSegment(i);
    for (const Gap& gap : missing)
        insertInto(track, TransitionSegment, gap.first, gap.last);
    track.markModified(-1);
    return free.size() + missing.size();
}

bool VolmoTrackManager::repairSegments()
{
    bool changed = false;
    for (int i = 0; Row* row = trackControlAt(i); i++) {
        row->updateSegmentControls(); // by time
        changed |= repair(row->track);
        row->updateSegmentControls();
    }
    return changed;
}

// ---- Deleting

void VolmoTrackManager::applyFirstPoseFrom(Row* row, int frame)
{
    if (!row || (row->track.trackType == AnimTrack::CameraTrack && getApp()->sceneManager->cameraOffline))
        return;
    int i;
    row->track.findSegment(frame, false, &i);
    while (row->track.segment(i) && row->track.segment(i)->segmentKind() == TransitionSegment)
        i++;
    if (AnimTrackSegment* pose = row->track.segment(i))
        pose->apply(pose->frameStart);
}

template <class Condition>
static void deleteSegments(VolmoTrackControl& row, Condition isDoomed)
{
    for (int i = row.track.segmentCount() - 1; i >= 0; i--)
        if (isDoomed(*row.track.segment(i)))
            row.track.deleteSegment(i);
    row.updateSegmentControls();
}

void VolmoTrackManager::clearRange(Row* row, int first, int last)
{
    if (!row)
        return;
    applyFirstPoseFrom(row, first);
    deleteSegments(*row, [&](const AnimTrackSegment& s) { return s.frameStart <= last && s.lastFrame() >= first; });
}

// Tracks that have none left get a new pose.
static void removeSelectedSegments(VolmoTrackManager& tracks)
{
    const CameraOnline online; // the new pose of a camera keeps the title's own view
    for (int i = 0; VolmoTrackControl* row = tracks.trackControlAt(i); i++)
        if (const VolmoTrackSegmentControl* first = row->segmentControl(row->firstSelectedSegment())) {
            tracks.applyFirstPoseFrom(row, first->segment->frameStart);
            deleteSegments(*row, [](const AnimTrackSegment& s) { return s.selected; });
        }
    tracks.repairSegments();
    for (int i = 0; VolmoTrackControl* row = tracks.trackControlAt(i); i++)
        if (!row->segmentControlCount()) {
            tracks.selectTrackRows(row, false);
            sendPanelCommand(TimelinePanel, TimelineAddPose, PoseInEdit);
        }
}

void VolmoTrackManager::deleteSelectedSegments()
{
    for (int i = 0; Row* row = trackControlAt(i); i++)
        if (selectedSegmentCount(row) == 1 &&
            row->segmentControl(row->firstSelectedSegment())->segment->segmentKind() == TransitionSegment) {
            char message[400];
            std::snprintf(message, sizeof message,
                          "Before deleting, you must select more than just a transition in track: %s",
                          row->track.name());
            return getApp()->showMessage(message);
        }
    if (!firstSelectedSegmentControl(nullptr, nullptr))
        return;
    recordUndo();
    removeSelectedSegments(*this);
    showTimelineFrame(int(currentFrame()));
    updatePanel(AnimationControlPanel);
    refreshTracks(nullptr);
}

void VolmoTrackManager::clearSegmentsOfRows(Row* only)
{
    std::vector<Row*> cleared; // deleting changes which rows are selected
    for (int i = 0; Row* row = trackControlAt(i); i++)
        if (only ? row == only : row->isSelected())
            cleared.push_back(row);
    if (cleared.empty())
        return;
    recordUndo();
    deselectAllSegments(nullptr);
    for (Row* row : cleared)
        for (int i = 0; i < row->segmentControlCount(); i++)
            row->segmentControl(i)->setSelected(true);
    removeSelectedSegments(*this);
    for (Row* row : cleared)
        row->setSelected(true);
    refreshTracks(nullptr);
}

// ---- Changing their frames

int VolmoTrackManager::flipSegments()
{
    for (int i = 0; Row* row = trackControlAt(i); i++) {
        const int first = row->firstSelectedSegment(), last = row->lastSelectedSegment();
        if (first < 0 ||
            (first != last && row->track.segment(first)->segmentKind() == row->track.segment(last)->segmentKind()))
            continue;
        getApp()->showMessage(
            "The selected segments cannot be flipped.\r\rMake sure that the selection starts and ends "
            "with segments of the same type.",
            false);
        return -1;
    }
    if (!firstSelectedSegmentControl(nullptr, nullptr))
        return 0;
    recordUndo();
    for (int i = 0; Row* row = trackControlAt(i); i++) {
        const int first = row->firstSelectedSegment(), last = row->lastSelectedSegment();
        if (first < 0)
            continue;
        AnimTrack& track = row->track;
        int frame = track.segment(first)->frameStart;
        for (int k = last; k >= first; k--) {
            track.segment(k)->frameStart = frame;
            frame += track.segment(k)->length;
        }
        row->updateSegmentControls();
        recomputeTracks(row);
        refreshTracks(row);
    }
    return 0;
}

// For another frame rate: what touched goes on touching.
void VolmoTrackManager::scaleAllSegments(double factor)
{
    const auto place = [&](int frame) { return int(factor * frame + 0.5); };
    for (int i = 0; Row* row = trackControlAt(i); i++) {
        int free = 0; // behind the segment before
        for (const auto& segment : row->track.segments) {
            const int next = place(segment->lastFrame() + 1), least = segment->segmentKind() == PoseSegment;
            const int first = std::max(place(segment->frameStart), free);
            free = first + std::max(next - first, least);
            segment->setFrames(first, free - 1);
        }
        row->track.markModified(-1);
        row->updateSegmentControls();
    }
    refreshTracks(nullptr);
}

// ---- Labels and groups

void VolmoTrackManager::editSegmentLabel()
{
    if (SegmentControl* control = currentSelectedSegmentControl())
        return control->editLabel();
    getApp()->showMessage(
        "Please select a Pose or a Transition and try again.\r\rAlternatively, you may double-click a "
        "Pose or Transition to edit the segment label.",
        false);
}

static AnimTrackSegment* shown(const VolmoTrackManager& tracks, VolmoTrackControl* row)
{
    return row ? row->track.segment(tracks.shownSegment(row)) : nullptr;
}

void VolmoTrackManager::setSegmentGroupMembers(Row* row, SceneMember* group, const Members& members)
{
    if (AnimTrackSegment* segment = shown(*this, row))
        segment->setGroupMembers(group, members);
}

void VolmoTrackManager::segmentGroupNames(Row* row, Array<String>& out) const
{
    out.clear();
    if (const AnimTrackSegment* segment = shown(*this, row))
        segment->groupNames(out);
}

void VolmoTrackManager::segmentElementLines(Row* row, Array<String>& out) const
{
    out.clear();
    if (const AnimTrackSegment* segment = shown(*this, row))
        segment->structureLines(out);
}
