// The rows of the timeline and what is selected there.
#include "managers/track_manager.h"

#include "managers/object_manager.h"
#include "managers/scene_manager.h"
#include "scene/scene.h"
#include "views/track_timeline.h"

void VolmoTrackManager::clearTimelineRows(bool deleteTracks)
{
    if (multiTrack)
        multiTrack->removeAllRows(deleteTracks);
}

void VolmoTrackManager::rebuildTimelineKeepSelection(bool deleteTracks)
{
    clearTimelineRows(deleteTracks);
}

void VolmoTrackManager::refreshTracks(Row*) {}

void VolmoTrackManager::updateFrameRange(Row*) {}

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

VolmoTrackControl* VolmoTrackManager::trackOfSegmentControl(const SegmentControl&, int* row) const
{
    if (row)
        *row = -1;
    return nullptr;
}

int VolmoTrackManager::rowOfControlId(int) const
{
    return -1;
}

int VolmoTrackManager::firstSelectedRowIndex(bool) const
{
    return -1;
}

VolmoTrackControl* VolmoTrackManager::firstSelectedTrack(int* row) const
{
    if (row)
        *row = -1;
    return nullptr;
}

void VolmoTrackManager::selectTrackRows(Row*, bool) {}

void VolmoTrackManager::selectObjectsOfSelectedTracks(SceneMember*) {}

void VolmoTrackManager::selectObjectsOfTrack(AnimTrack&, bool) {}

void VolmoTrackManager::deselectTrackMembers(AnimTrack&) {}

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
