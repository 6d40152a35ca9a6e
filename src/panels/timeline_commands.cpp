#include "panels/timeline_commands.h"

#include "anim/anim_globals.h"
#include "anim/anim_pose.h"
#include "anim/anim_transition.h"
#include "document/app.h"
#include "document/camera_manager.h"
#include "document/object_manager.h"
#include "document/panel_calls.h"
#include "document/scene_manager.h"
#include "document/ui_strings.h"
#include "scene/scene.h"
#include "timeline/track_timeline.h"
#include "ui/menu.h"

#include <algorithm>

using Members = VolmoTrackManager::Members;

enum Item {
    AddCameraTrack = 10031,
    NewObjectTrack = 10034,
    DuplicateTracks = 10035,
    ResetTracks = 10036,
    DeleteTracks = 10037,
    SelectAllTracks = 10038,
    FlipSegments = 10039,
    FirstMoveToTrack = 11000, // + row
    FirstSelectTrack = 12000,
    EndOfItems = 13000
};

enum { MoveToTrackText = 285, SelectSegmentsText = 290 }; // of the submenus

// ---- Tracks

void fillTrackMenu(qvMenu& menu)
{
    const auto addRows = [](qvMenuItems& items, int firstItem, bool onlyObjects) {
        for (int i = 0; i < FirstSelectTrack - FirstMoveToTrack && tracks().trackControlAt(i); i++)
            if (const AnimTrack& track = tracks().trackControlAt(i)->track;
                !onlyObjects || track.trackType == AnimTrack::ObjectTrack)
                items.addItem(track.name(), firstItem + i);
        items.addSeparator();
    };
    menu.addItem(uiString(283), AddCameraTrack);
    menu.addItem(uiString(287), DuplicateTracks);
    qvMenuItems& move = menu.addSubmenu(uiString(MoveToTrackText));
    addRows(move, FirstMoveToTrack, true);
    move.addItem(uiString(286), NewObjectTrack);
    menu.addItem(uiString(288), ResetTracks);
    menu.addItem(uiString(289), DeleteTracks);
    qvMenuItems& select = menu.addSubmenu(uiString(SelectSegmentsText));
    addRows(select, FirstSelectTrack, false);
    select.addItem(uiString(291), SelectAllTracks);
    menu.addItem(uiString(292), FlipSegments);
}

void addCameraTrack()
{
    const CameraOnline online; // the first pose keeps the title's own view
    Members cameras;
    cameras.append(currentScene()->cameraAt(0));
    tracks().addTrack("Camera Track", cameras, AnimTrack::CameraTrack);
}

// Row -1: a new track. Objects that are there already stay as they are.
static void moveSelectedObjects(int row)
{
    const Members selected = currentScene()->selection();
    if (!selected.count())
        return getApp()->showMessage("First select some objects, then use this command.");
    const Members objects = tracks().objectsIn(selected);
    Members moving;
    const AnimTrack* const target = row < 0 ? nullptr : tracks().trackAt(row);
    for (SceneMember* object : objects)
        if (!target || tracks().trackOfObject(object) != target)
            moving.append(object);
    if (!moving.count() || (target && !tracks().ensureNewTrackFormat(row)) ||
        !tracks().confirmDeleteObjects(row, moving))
        return;
    tracks().sortByTrackOrder(moving);
    tracks().recordUndo();
    SceneX& scene = *currentScene();
    scene.select(nullptr);
    tracks().addObjectsToTrack(row, moving, nullptr, true);
    tracks().deleteEmptyTracks();
    for (SceneMember* object : objects) // their groups may be gone
        scene.addToSelection(object, false);
    getApp()->objectManager->selectionChanged();
}

static const char noTrackText[] = "First select a track, then use this command.";

static void runTrackCommand(int item)
{
    const bool needsTrack = item == DuplicateTracks || item == ResetTracks || item == DeleteTracks;
    if (needsTrack && tracks().firstSelectedRowIndex(false) < 0)
        return getApp()->showMessage(noTrackText);
    switch (item) {
    case AddCameraTrack:
        for (int i = 0; const AnimTrack* track = tracks().trackAt(i); i++)
            if (track->trackType == AnimTrack::CameraTrack)
                return getApp()->showMessage("Only one camera track is allowed.");
        tracks().recordUndo();
        return addCameraTrack();
    case NewObjectTrack:
        return moveSelectedObjects(-1);
    case DuplicateTracks:
        return tracks().duplicateSelectedTracks();
    case ResetTracks:
        return tracks().clearSegmentsOfRows(nullptr);
    case DeleteTracks:
        return tracks().deleteSelectedTracks(nullptr, true);
    case SelectAllTracks:
        return tracks().selectAllSegmentsOfRow(-1);
    case FlipSegments:
        if (!tracks().firstSelectedSegmentControl(nullptr, nullptr))
            return getApp()->showMessage("First select some segments, then use this command.");
        tracks().flipSegments();
        return;
    }
    if (item >= FirstMoveToTrack && item < FirstSelectTrack)
        moveSelectedObjects(item - FirstMoveToTrack);
    else if (item >= FirstSelectTrack && item < EndOfItems)
        tracks().selectAllSegmentsOfRow(item - FirstSelectTrack);
}

void chooseTrackCommand(int item)
{
    if (!currentScene())
        return;
    runTrackCommand(item);
    tracks().recomputeTracks(nullptr);
    updatePanel(TimelinePanel);
    updatePanel(AnimationControlPanel);
}

void convertSelectedTrack()
{
    VolmoTrackControl* row = tracks().trackControlAt(tracks().firstSelectedRowIndex(true));
    if (!row)
        return getApp()->showMessage("Please select an object track first.");
    if (askUser(2, "Are you sure you want to convert this track?\rThis cannot be undone.", "Yes", "Cancel") != 1)
        return;
    tracks().convertTracks(&row->track);
    tracks().refreshTracks(row);
    showTimelineFrame(int(tracks().currentFrame()));
}

// ---- Poses

// The last one before a frame, else the first one behind it; -1: none
static int poseNear(const AnimTrack& track, int frame)
{
    int found = -1;
    for (int i = 0; const AnimTrackSegment* segment = track.segment(i); i++)
        if (segment->segmentKind() == PoseSegment && (segment->frameStart < frame || found < 0))
            found = i;
    return found;
}

static void insertPoseAt(VolmoTrackControl& row, int frame, AnimTrackSegment* transition, int oldIndex, bool select)
{
    const bool ofCamera = row.track.trackType == AnimTrack::CameraTrack;
    const int second = int(currentScene()->animGlobals()->framesPerSecond() + 0.5);
    const int frames = ofCamera ? 1 : std::max(second, 1), source = poseNear(row.track, frame);
    if (!transition) {
        tracks().insertPose(&row, frame, frame + frames - 1, source, select);
        return;
    }
    VolmoTrackSegmentControl* const before = row.segmentControl(oldIndex);
    const int end = transition->lastFrame();
    const int last = std::max(frame, std::min(frame + frames - 1, end - 1));
    transition->length = frame - transition->frameStart;
    tracks().insertPose(&row, frame, last, source, select);
    if (last < end)
        tracks().insertSegment(&row, TransitionSegment, last + 1, end, before, false, false);
}

void addPose(VolmoTrackControl* row, NewPose how)
{
    if (!row)
        return getApp()->showMessage(noTrackText);
    const int frame = int(tracks().currentFrame());
    int i;
    AnimTrackSegment* const present = row->track.segmentAtFrame(frame, &i);
    if (present && present->segmentKind() == PoseSegment)
        return getApp()->showMessage("You cannot place a pose here.");
    if (how == NewPose::WithUndo)
        tracks().recordUndo();
    insertPoseAt(*row, frame, present, i, how != NewPose::Quiet);
    tracks().repairSegments();
    tracks().recomputeTracks(row);
    if (how == NewPose::Quiet)
        return;
    tracks().multiTrack->updateScrollbars();
    showTimelineFrame(frame);
}

void takeStartingPositions(VolmoTrackControl& row, int i)
{
    auto& pose = static_cast<AnimPose&>(*row.track.segment(i));
    pose.captureCurrentPositions();
    pose.resetSettings(tracks().trackHasTextCharacter(row.track));
    pose.setPathAction(AnimPathAction());
    pose.resetElementTweaks();
    tracks().recomputeSegment(&row, i);
}

void setStartingPositions()
{
    int i;
    VolmoTrackControl* row = tracks().currentSegment(nullptr, &i);
    if (!row) {
        row = tracks().trackControlAt(tracks().firstSelectedRowIndex(true));
        i = row && row->segmentControlCount() == 1 ? 0 : -1;
    }
    const AnimTrackSegment* segment = row ? row->track.segment(i) : nullptr;
    if (!segment || segment->segmentKind() != PoseSegment)
        return getApp()->showMessage("Please select a Pose and try again.");
    tracks().recordUndo();
    takeStartingPositions(*row, i);
    updatePanel(AnimationControlPanel);
    showTimelineFrame(int(tracks().currentFrame()));
}

void reverseArchDirection()
{
    const Members objects = tracks().objectsIn(currentScene()->selection());
    int i;
    VolmoTrackControl* const row = tracks().currentSegment(nullptr, &i);
    auto* const transition = row ? dynamic_cast<AnimTransition*>(row->track.segment(i)) : nullptr;
    if (!transition || std::none_of(objects.begin(), objects.end(),
                                    [&](const SceneMember* object) { return transition->containsObject(object); }))
        return getApp()->showMessage("Please select a Transition and some objects associated with that Transition.");
    tracks().recordUndo();
    transition->toggleArchDirection(objects);
    tracks().recomputeSegment(row, i);
    showTimelineFrame(int(tracks().currentFrame()));
}
