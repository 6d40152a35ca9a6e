// The rows of the timeline and what is selected there.
#include "timeline/track_manager.h"

#include "document/app.h"
#include "document/object_manager.h"
#include "document/panel_calls.h"
#include "document/scene_manager.h"
#include "document/undo.h"
#include "scene/scene.h"
#include "timeline/track_timeline.h"

#include <algorithm>

void VolmoTrackManager::recordUndo(bool andTime) const
{
    SceneX* scene = currentScene();
    if (!scene)
        return;
    Members others;
    if (andTime) {
        others.append(scene->cameraAt(0));
        others.append(scene->animGlobals<SceneMember>());
    }
    recordUndoTracks(*scene, others);
}

// ---- All rows

void VolmoTrackManager::clearTimelineRows(bool deleteTracks)
{
    if (multiTrack)
        multiTrack->removeAllRows(deleteTracks);
}

void VolmoTrackManager::rebuildTimelineKeepSelection(bool deleteTracks)
{
    SceneX* scene = currentScene();
    if (!multiTrack || !scene)
        return;
    Array<NamedRef> selected;
    for (const SceneMember* member : scene->selection())
        selected.append(member->ref());
    scene->select(nullptr);
    clearTimelineRows(deleteTracks);
    for (const NamedRef& member : selected)
        if (auto* living = static_cast<SceneMember*>(member.get()))
            scene->addToSelection(living, false);
}

void VolmoTrackManager::refreshTracks(Row* row)
{
    if (row)
        row->redrawWithChildren(true, true);
    else if (multiTrack)
        multiTrack->redrawRows();
}

void VolmoTrackManager::updateFrameRange(Row* row)
{
    if (row)
        row->layoutSegmentControls();
    else if (multiTrack)
        multiTrack->layoutSegments();
}

// ---- Finding rows

VolmoTrackControl* VolmoTrackManager::trackControlAt(int row) const
{
    return multiTrack ? multiTrack->trackControl(row) : nullptr;
}

VolmoTrackControl* VolmoTrackManager::trackControlOf(SceneMember* member, int* row) const
{
    Members tracks;
    collectTracks(tracks);
    const int i = tracks.indexOf(trackOfObject(member));
    if (row)
        *row = i;
    return trackControlAt(i);
}

int VolmoTrackManager::firstSelectedRowIndex(bool single) const
{
    if (single && trackControlAt(0) && !trackControlAt(1))
        return 0;
    int i = 0;
    while (trackControlAt(i) && !trackControlAt(i)->isSelected())
        i++;
    return trackControlAt(i) ? i : -1;
}

VolmoTrackControl* VolmoTrackManager::soleSelectedRow() const
{
    const int first = firstSelectedRowIndex(true);
    for (int i = first + 1; trackControlAt(i); i++)
        if (trackControlAt(i)->isSelected())
            return nullptr;
    return trackControlAt(first);
}

VolmoTrackControl* VolmoTrackManager::firstSelectedTrack(int* row) const
{
    const int i = firstSelectedRowIndex(false);
    if (row)
        *row = i;
    return trackControlAt(i);
}

// ---- Selecting

void VolmoTrackManager::selectTrackRows(Row* row, bool extend)
{
    if (!multiTrack || !row)
        return;
    multiTrack->closeEditors();
    const int i = multiTrack->indexOfRow(*row);
    int first = i, last = i;
    if (extend) { // a new start leaves the end where it is
        const int selected = firstSelectedRowIndex(false);
        first = std::min(std::max(selected, 0), i);
        for (int k = i + 1; selected > i && trackControlAt(k); k++)
            if (trackControlAt(k)->isSelected())
                last = k;
    }
    for (int k = 0; Row* each = trackControlAt(k); k++)
        each->setSelected(first <= k && k <= last);
    refreshTracks(nullptr);
}

// Whatever was selected is the user's no more.
static void addObjects(SceneX& scene, const AnimTrack& track)
{
    VolmoTrackManager::Members objects;
    track.associatedObjects(objects);
    for (SceneMember* object : objects)
        scene.addToSelection(object, true);
}

void VolmoTrackManager::selectObjectsOfSelectedTracks(SceneMember* primary)
{
    SceneX* scene = currentScene();
    if (!multiTrack || !scene)
        return;
    scene->select(nullptr);
    for (int i = multiTrack->rowCount() - 1; i >= 0; i--)
        if (const Row& row = *trackControlAt(i); row.isSelected())
            addObjects(*scene, row.track);
    if (primary)
        scene->makePrimarySelection(primary);
    getApp()->objectManager->selectionChanged();
    updatePanel(PreviewPanel, 1);
}

void VolmoTrackManager::selectObjectsOfTrack(AnimTrack& track, bool extend)
{
    if (!multiTrack)
        return;
    if (!extend)
        track.scene()->select(nullptr);
    addObjects(*track.scene(), track);
}

void VolmoTrackManager::deselectTrackMembers(AnimTrack& track)
{
    Members members;
    track.associatedObjects(members);
    for (const auto& segment : track.segments) {
        Members groups;
        segment->elementGroupObjects(groups);
        members.appendArray(groups);
    }
    SceneX& scene = *track.scene();
    for (SceneMember* member : members)
        if (scene.isInSelection(member))
            scene.toggleSelect(member);
}

// By track, then in the order of the scene. Members without a track come first.
void VolmoTrackManager::sortByTrackOrder(Members& members) const
{
    struct Place {
        int row, position;
        SceneMember* member;
    };
    std::vector<Place> places;
    for (SceneMember* member : members) {
        int row;
        trackControlOf(member, &row);
        places.push_back({row, currentScene()->members(ObjectMember).indexOf(member), member});
    }
    std::stable_sort(places.begin(), places.end(), [](const Place& a, const Place& b) {
        return a.row != b.row ? a.row < b.row : a.position < b.position;
    });
    members.clear();
    for (const Place& place : places)
        members.append(place.member);
}
