#include "timeline/track_manager.h"

#include "anim/anim_globals.h"
#include "anim/anim_pose.h"
#include "anim/anim_track.h"
#include "anim/anim_transition.h"
#include "anim/show_frame.h"
#include "document/app.h"
#include "document/camera_manager.h"
#include "document/object_manager.h"
#include "document/panel_calls.h"
#include "document/scene_manager.h"
#include "modeling/character_profile.h"
#include "scene/object.h"
#include "scene/scene.h"
#include "timeline/track_row.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstring>

VolmoTrackManager& tracks()
{
    return *getApp()->trackManager;
}

// ---- Time

double VolmoTrackManager::currentFrame() const
{
    return currentScene() ? currentScene()->animGlobals()->currFrame() : 0;
}

void VolmoTrackManager::storeCurrentFrame(double frame)
{
    if (currentScene())
        currentScene()->animGlobals()->setCurrFrame(frame);
}

void VolmoTrackManager::setCurrentTime(double frame)
{
    SceneX* scene = currentScene();
    if (!scene)
        return;
    const AnimGlobals& range = *scene->animGlobals();
    if (clampToRange && frame != range.currFrame()) // the marker stays where a timeline has left it
        frame = std::min(std::max(frame, double(range.frameStart())), double(range.frameEnd()));
    setSceneTime(*scene, frame);
    if (CameraX* camera = currentCamera())
        camera->setMode(Camera::ORBIT);
    for (int i = 0; i < scene->trackCount(); i++)
        if (AnimTrack& track = *scene->trackAt(i);
            track.trackType != AnimTrack::CameraTrack || !getApp()->sceneManager->cameraOffline)
            track.evaluateAt(frame);
    for (int i = 0; i < scene->objectCount(); i++) // by index: a flag makes parts
        if (Object* object = scene->objectAt(i); isObjectShown(object))
            object->setTime(frame, true);
    showPlacement();
}

void VolmoTrackManager::secondsToTimecode(double seconds, char out[32], bool forceHours) const
{
    const AnimGlobals& time = *currentScene()->animGlobals();
    const int frame = int(std::lround(time.framesPerSecond() * seconds));
    if (time.displayAsFrames())
        std::snprintf(out, 32, "%d", frame);
    else
        time.frameToTimecode(frame, out, forceHours);
}

double VolmoTrackManager::timecodeToSeconds(const char* text) const
{
    const AnimGlobals& time = *currentScene()->animGlobals();
    return time.timecodeToFrame(text) / time.framesPerSecond();
}

int VolmoTrackManager::lastAnimatedFrame() const
{
    const SceneX& scene = *currentScene();
    int last = scene.animGlobals()->frameEnd();
    for (int i = 0; i < scene.trackCount(); i++)
        if (const AnimTrack& track = *scene.trackAt(i); track.segmentCount())
            last = std::max(last, track.segment(track.segmentCount() - 1)->lastFrame());
    return last;
}

// ---- Tracks

void VolmoTrackManager::collectTracks(Members& out) const
{
    out.clear();
    if (currentScene())
        out = currentScene()->members(AnimTrackMember);
}

AnimTrack* VolmoTrackManager::trackAt(int i) const
{
    return currentScene() ? currentScene()->trackAt(i) : nullptr;
}

AnimTrack* VolmoTrackManager::trackOfObject(SceneMember* member) const
{
    const SceneMember* whole = member ? member->scene()->selectableAncestor(member) : nullptr;
    if (!whole || whole->memberType() != ObjectMember)
        return nullptr;
    for (SceneMember* each : member->scene()->members(AnimTrackMember))
        if (auto* track = static_cast<AnimTrack*>(each);
            track->trackType == AnimTrack::ObjectTrack && track->containsObject(whole))
            return track;
    return nullptr;
}

VolmoTrackManager::Members VolmoTrackManager::objectsIn(const Members& members) const
{
    Members all = members, objects;
    for (const SceneMember* member : members)
        if (const auto* group = dynamic_cast<const Group*>(member); group && !group->childCount())
            for (int i = 0; const AnimTrack* track = trackAt(i); i++)
                for (const NamedRef& object : track->groupMembers(group->ref()))
                    if (DAGNode* node = memberAs<DAGNode>(object))
                        all.append(node);
    VolmoObjectManager::expandGroups(objects, all);
    return objects;
}

bool VolmoTrackManager::inSameTrack(const Members& members, SceneMember* member) const
{
    Members objects = objectsIn(members);
    if (member)
        objects.append(member);
    const AnimTrack* track = objects.count() ? trackOfObject(objects[0]) : nullptr;
    return std::all_of(objects.begin(), objects.end(),
                       [&](SceneMember* object) { return track && trackOfObject(object) == track; });
}

bool VolmoTrackManager::isAnimated(SceneMember* object) const
{
    const AnimTrack* track = trackOfObject(object);
    return track && track->segmentCount();
}

bool VolmoTrackManager::trackHasTextCharacter(const AnimTrack& track) const
{
    Members objects;
    track.associatedObjects(objects);
    return std::any_of(objects.begin(), objects.end(), isTextCharacterObject);
}

bool VolmoTrackManager::anyPoseTweaks(const Members& objects) const
{
    const auto isTweaked = [&](SceneMember* object) {
        const AnimTrack* track = trackOfObject(object);
        for (int i = 0; track && i < track->segmentCount(); i++)
            if (AnimTrackSegment& segment = *track->segment(i); segment.segmentKind() == PoseSegment)
                if (const AnimElement* element = segment.element(object); element && !element->tweak.isIdentity())
                    return true;
        return false;
    };
    return std::any_of(objects.begin(), objects.end(), isTweaked);
}

void VolmoTrackManager::selectCurrentSegmentElements()
{
    AnimTrackSegment* selected = nullptr;
    for (int i = 0; AnimTrack* track = trackAt(i); i++)
        for (const auto& segment : track->segments)
            if (segment->selected && (!selected || (segment->current && !selected->current)))
                selected = segment.get();
    if (!selected)
        return;
    SceneX& scene = *currentScene();
    scene.select(nullptr);
    for (const AnimElement& element : selected->elements) {
        const AnimGroup* group = selected->groupOf(element.target);
        SceneMember* whole = group ? group->groupObject() : nullptr;
        scene.addToSelection(whole ? whole : element.node(), true);
    }
    getApp()->objectManager->selectionChanged();
    updatePanel(PreviewPanel, 1);
}

// What its segments keep from their settings is computed again. -1: no segment in particular.
static void recompute(AnimTrack& track, int segment)
{
    for (const auto& each : track.segments)
        if (each->segmentKind() == TransitionSegment && static_cast<AnimTransition&>(*each).doAutoSmooth)
            each->modified = true;
    if (AnimTrackSegment* changed = track.segment(segment))
        changed->modified = true;
    track.markModified(-1);
}

void VolmoTrackManager::recomputeSegment(Row* row, int segment)
{
    if (row)
        recompute(row->track, segment);
}

void VolmoTrackManager::recomputeTracks(Row* row)
{
    for (int i = 0; AnimTrack* track = trackAt(i); i++)
        if (!row || &row->track == track) {
            for (const auto& segment : track->segments)
                segment->modified = true;
            recompute(*track, -1);
        }
}

void VolmoTrackManager::invalidateClothObjects()
{
    for (int i = 0; currentScene() && i < currentScene()->objectCount(); i++)
        if (Object* object = currentScene()->objectAt(i); !std::strncmp(object->className(), "ObjectC", 7))
            object->setChange(Object::SimulateAgain);
}

// ---- Visibility and locks

enum TrackSolo { SoloOn = 0, SoloOff = 1, SoloGhost = 2 };
enum TrackSwitch { SwitchedOn = 0, SwitchedOff = 1 }; // vis: shown or not; lock: locked or free

bool anyTrackSoloed(const SceneX& scene, bool* ghost)
{
    bool soloed = false;
    for (const SceneMember* each : scene.members(AnimTrackMember)) {
        const int solo = static_cast<const AnimTrack*>(each)->solo;
        soloed |= solo != SoloOff;
        if (ghost)
            *ghost |= solo == SoloGhost;
    }
    return soloed;
}

static bool isVisible(const AnimTrack* track)
{
    return !track || track->vis != SwitchedOff;
}

static bool isSoloed(const AnimTrack* track)
{
    return track && track->solo != SoloOff;
}

static bool isShown(const AnimTrack* track, const SceneX& scene)
{
    bool ghost = false;
    return isVisible(track) && (isSoloed(track) || !anyTrackSoloed(scene, &ghost) || ghost);
}

bool VolmoTrackManager::isObjectShown(SceneMember* object) const
{
    return isShown(trackOfObject(object), *object->scene());
}

bool VolmoTrackManager::isTrackShown(const AnimTrack& track) const
{
    return isShown(&track, *track.scene());
}

bool VolmoTrackManager::isObjectRenderable(SceneMember* member) const
{
    const AnimTrack* track = trackOfObject(member);
    const auto* object = dynamic_cast<const Object*>(member);
    return isVisible(track) && (!object || object->opacity > 0) &&
           (isSoloed(track) || !anyTrackSoloed(*member->scene()));
}

bool VolmoTrackManager::objectSelectable(SceneMember* object) const
{
    const AnimTrack* track = trackOfObject(object);
    return !track || track->lock == SwitchedOff;
}

void VolmoTrackManager::applyTrackVisibility()
{
    const SceneX* scene = currentScene();
    const bool soloed = scene && anyTrackSoloed(*scene);
    for (int i = 0; scene && i < scene->objectCount(); i++) {
        Object& object = *scene->objectAt(i);
        const AnimTrack* track = trackOfObject(&object);
        object.setFlag(!isVisible(track) || (soloed && !isSoloed(track)), DAGNode::Hidden);
    }
}

// The scene as the tracks show it now
static void showChange(VolmoTrackManager& tracks)
{
    getApp()->objectManager->selectionChanged();
    tracks.setCurrentTime(tracks.currentFrame());
    updatePanel(PreviewPanel, 1);
}

// Nothing on a track that is hidden or locked stays selected.
static void deselect(VolmoTrackManager& tracks, VolmoTrackControl& row)
{
    tracks.deselectTrackMembers(row.track);
    row.setSelected(false);
    tracks.deselectAllSegments(&row);
    tracks.refreshTracks(&row);
    updatePanel(AnimationControlPanel);
}

void VolmoTrackManager::setTrackVisibility(Row* row, int vis)
{
    if (!row)
        return;
    row->track.vis = vis;
    if (vis == SwitchedOff)
        deselect(*this, *row);
    showChange(*this);
}

void VolmoTrackManager::setTrackSolo(Row* row, int solo)
{
    if (!row)
        return;
    row->track.solo = solo;
    showChange(*this);
}

void VolmoTrackManager::setTrackLock(Row* row, int lock)
{
    if (!row)
        return;
    row->track.lock = lock;
    if (lock != SwitchedOff)
        deselect(*this, *row);
    showChange(*this);
}

int VolmoTrackManager::trackLockState(Row* row) const
{
    return row ? row->track.lock : int(SwitchedOff);
}

bool VolmoTrackManager::isCameraTrackLocked() const
{
    const AnimTrack* first = trackAt(0);
    return first && first->trackType == AnimTrack::CameraTrack && first->lock != SwitchedOff;
}
