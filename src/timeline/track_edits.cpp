// Takes up what was moved by hand. The poses at the present time keep it; else the objects would go back to their old
// places as soon as the scene is shown at a frame again.
#include "timeline/track_manager.h"

#include "anim/anim_pose.h"
#include "anim/anim_track.h"
#include "document/app.h"
#include "document/camera_manager.h"
#include "document/panel_calls.h"
#include "document/scene_manager.h"
#include "scene/object.h"
#include "scene/scene.h"

#include <algorithm>
#include <cstdio>

using Members = VolmoTrackManager::Members;

// Where nobody may be asked, all stays as it is.
static bool userWants(const char* question, const char* yes)
{
    return askUser(2, question, yes, "Cancel") == 1;
}

// The segment that shows the frame: it, else the last one before it, else the first one
static int segmentFor(const AnimTrack& track, int frame)
{
    int i = -1;
    if (!track.findSegment(frame, true, &i))
        track.findSegment(frame, false, &i);
    return i;
}

// The ways to a pose: in a window without the timeline, and in one that has it. Nobody goes there unasked, as the
// picture is made of the present moment.
static constexpr const char* objectAdvice[] = {
    "Object positions can only be adjusted at Poses, and this picture shows a moment between two of them. To get to a "
    "Pose, press OK, then open the picture again with \"imagehost --timeline\".",
    "Object positions can only be adjusted at Poses. Move the Time Marker over the Pose you want to change, then make "
    "adjustments."};
static constexpr const char* cameraAdvice[] = {
    "This picture shows a moment between two Poses of the Camera. Take the Camera Offline, or press OK, then open the "
    "picture again with \"imagehost --timeline\" to get to a Pose.",
    "Take the Camera Offline, or move the Time Marker over the Pose you want to change, then make adjustments."};

// False: the user went offline, and the edit is no longer about the tracks.
static bool tellWhyNot(bool isCameraEdit)
{
    stopPlayback();
    const bool hasTimeline = panelOpen(TimelinePanel);
    if (!isCameraEdit) {
        getApp()->showMessage(objectAdvice[hasTimeline], false);
        return true;
    }
    if (!userWants(cameraAdvice[hasTimeline], "Take Offline"))
        return true;
    getApp()->sceneManager->clearOfflineCamera();
    getApp()->cameraManager->setCameraOffline(true, true, true);
    return false;
}

static void storeHomes(AnimTrack& track, const Members& members, const Array<Transform>* transforms)
{
    for (int i = 0; i < members.count(); i++)
        if (auto* node = dynamic_cast<DAGNode*>(members[i]))
            track.storeTransform(node, transforms ? (*transforms)[i] : node->transform(), true);
}

void VolmoTrackManager::checkEditAtPose(bool camera, bool objects, bool allMembers, const Members* members,
                                        const Array<Transform>* transforms, bool warn)
{
    SceneX* scene = currentScene();
    if (!scene || (camera && getApp()->sceneManager->cameraOffline))
        return;
    const Members& edited = members ? *members : scene->selection();
    Members stored = edited;
    if (allMembers) {
        stored = scene->members(ObjectMember);
        stored.appendArray(scene->members(GroupMember));
        transforms = nullptr; // they are told for the edited members
    }
    const auto isEdited = [&](const AnimTrack& track) {
        if (track.trackType == AnimTrack::CameraTrack)
            return camera;
        if (!edited.count())
            return false;
        return track.trackType == AnimTrack::LightTrack ||
               (objects && std::any_of(edited.begin(), edited.end(), [&](SceneMember* member) {
                    return member->memberType() == GroupMember ||
                           track.containsObject(scene->selectableAncestor(member));
                }));
    };

    const int frame = int(currentFrame());
    for (int i = 0; AnimTrack* track = trackAt(i); i++) {
        if (!isEdited(*track))
            continue;
        const int s = segmentFor(*track, frame);
        if (s < 0) // nothing but their homes tells where the objects belong
            storeHomes(*track, stored, transforms);
        else if (track->segment(s)->segmentKind() == PoseSegment) {
            const bool ofCamera = track->trackType == AnimTrack::CameraTrack;
            static_cast<AnimPose*>(track->segment(s))
                ->storePlacements(frame, ofCamera ? scene->members(CameraMember) : stored,
                                  ofCamera ? nullptr : transforms);
            track->markModified(s);
        } else if (warn) {
            warn = false;
            if (!tellWhyNot(camera && !objects))
                break;
        }
    }
    setCurrentTime(currentFrame());
}

// ---- The old format

bool VolmoTrackManager::ensureNewTrackFormat(int row)
{
    AnimTrack* track = trackAt(row < 0 ? firstSelectedRowIndex(true) : row);
    if (!track || track->trackType != AnimTrack::ObjectTrack || !track->isOldFormat())
        return true;
    char question[400];
    std::snprintf(question, sizeof question,
                  "This operation requires track '%s' to be converted to the new animation format.\rConversion may "
                  "cause slight changes in position.",
                  track->name());
    if (!userWants(question, "Convert"))
        return false;
    convertTracks(track);
    return true;
}

void VolmoTrackManager::convertTracks(AnimTrack* only)
{
    for (int i = 0; AnimTrack* track = trackAt(i); i++)
        if (!only || track == only)
            for (const auto& segment : track->segments)
                segment->convertToNewFormat();
    checkEditAtPose(false, true, false, nullptr, nullptr, true);
    recomputeTracks(nullptr);
    updatePanel(AnimationControlPanel);
}
