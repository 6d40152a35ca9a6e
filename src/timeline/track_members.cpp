// Which objects stand on which track. Every object that can be selected stands on exactly one: the letters of a text
// together, every other object alone until the user arranges it otherwise. Parts of flags go with their flag.
#include "timeline/track_manager.h"

#include "anim/anim_globals.h"
#include "anim/anim_track.h"
#include "document/app.h"
#include "document/camera_manager.h"
#include "document/letters.h"
#include "document/object_manager.h"
#include "document/panel_calls.h"
#include "document/scene_manager.h"
#include "document/undo.h"
#include "modeling/character_profile.h"
#include "scene/object.h"
#include "scene/scene.h"
#include "scene/scene_operations.h"
#include "timeline/track_timeline.h"

#include <algorithm>
#include <cstdio>
#include <unordered_map>
#include <vector>

using Members = VolmoTrackManager::Members;

static constexpr char objectTrackName[] = "Object Track";

// The objects among the members and in their groups that can stand on a track
static Members unitsIn(const Members& members)
{
    Members objects, units;
    VolmoObjectManager::expandGroups(objects, members);
    for (SceneMember* object : objects)
        if (static_cast<Object*>(object)->selectAsUnit)
            units.append(object);
    return units;
}

// ---- Making tracks

static void insertFirstPose(AnimTrack& track, const Members& objects, const Members& cameras)
{
    const AnimGlobals& time = *track.scene()->animGlobals();
    if (track.trackType == AnimTrack::CameraTrack) {
        const int now = int(time.currFrame());
        track.insertSegment(objects, cameras, PoseSegment, now, now);
        return;
    }
    const int start = time.frameStart(), second = int(time.framesPerSecond() + start + 0.5 - 1);
    track.insertSegment(objects, cameras, PoseSegment, start, std::min(second, time.frameEnd()));
}

AnimTrack* VolmoTrackManager::addTrack(const char* name, const Members& members, int type, bool isNew, bool selectRow,
                                       bool firstPose)
{
    SceneX& scene = *currentScene();
    AnimTrack* track = isNew ? new AnimTrack(&scene, freeName(scene, name).c_str(), type) : scene.findTrack(name);
    if (!track)
        return nullptr;

    Members objects, cameras;
    if (type == AnimTrack::CameraTrack) {
        scene.removeMember(track, AnimTrackMember);
        scene.insertMember(track, AnimTrackMember, -1);
        cameras.append(scene.cameraAt(0));
        track->setCameraList(cameras);
    } else if (type == AnimTrack::ObjectTrack) {
        objects = unitsIn(members);
        if (isNew) {
            removeMembersFromTracks(objects);
            tidyAllTrackGroups();
            if (!multiTrack && anyTrackSoloed(scene)) // soloed, too: else it would be hidden, and nobody could show it
                track->solo = 0;
        }
        track->setAssociatedObjects(objects);
    }
    if (firstPose)
        insertFirstPose(*track, objects, cameras);

    if (!multiTrack)
        return track;
    if (isNew)
        multiTrack->addTrackRow(*track);
    if (selectRow)
        selectTrackRows(trackControlAt(scene.members(AnimTrackMember).indexOf(track)), false);
    refreshTracks(nullptr);
    return track;
}

void VolmoTrackManager::addTracksForOrphanObjects()
{
    struct Orphans {
        const TextBlock* text; // null: an object of its own
        Members objects;
    };
    std::vector<Orphans> found;
    for (SceneMember* member : unitsIn(currentScene()->members(ObjectMember))) {
        if (trackOfObject(member))
            continue;
        const ProfileT* letter = characterProfile(member);
        const TextBlock* text = letter ? letter->textBlock() : nullptr;
        auto place = std::find_if(found.begin(), found.end(),
                                  [&](const Orphans& orphans) { return text && orphans.text == text; });
        if (place == found.end())
            place = found.insert(place, {text, Members()});
        place->objects.append(member);
    }
    for (const Orphans& orphans : found)
        addTrack(objectTrackName, orphans.objects, AnimTrack::ObjectTrack);
}

void VolmoTrackManager::addTracksForNewObjects(int firstObject, bool oneEach)
{
    const Members& all = currentScene()->members(ObjectMember);
    Members made;
    for (int i = firstObject; i < all.count(); i++)
        made.append(all[i]);
    made = unitsIn(made);
    if (!made.count())
        return;
    if (oneEach) {
        for (SceneMember* object : made) {
            Members alone;
            alone.append(object);
            addTrack(objectTrackName, alone, AnimTrack::ObjectTrack);
        }
    } else {
        addTrack(objectTrackName, made, AnimTrack::ObjectTrack);
    }
    setCurrentTime(currentFrame());
}

// ---- Joining and leaving

void VolmoTrackManager::addObjectsToTrack(int row, const Members& objects, SceneMember* anchor, bool after)
{
    const Members joining = unitsIn(objects);
    if (!joining.count())
        return;
    AnimTrack* track = row < 0 ? nullptr : trackAt(row);
    if (row < 0)
        addTrack(objectTrackName, joining, AnimTrack::ObjectTrack);
    if (!track)
        return;
    removeMembersFromTracks(joining);
    tidyAllTrackGroups();
    for (SceneMember* object : joining) {
        Members one;
        one.append(object);
        for (const auto& segment : track->segments)
            segment->addElement(object, anchor, after);
        track->insertAssociatedObjects(one, anchor, after);
        // It does as the anchor does in each pose, but stands where it is now.
        track->storeTransform(object, static_cast<Object*>(object)->transform(), true);
        anchor = object;
        after = true;
    }
    if (multiTrack)
        selectTrackRows(trackControlAt(row), false);
}

void VolmoTrackManager::removeMembersFromTracks(const Members& members)
{
    for (SceneMember* object : unitsIn(members))
        for (SceneMember* track : object->scene()->members(AnimTrackMember))
            static_cast<AnimTrack*>(track)->removeObject(object->ref());
}

void VolmoTrackManager::tidyAllTrackGroups()
{
    for (int i = 0; AnimTrack* track = trackAt(i); i++)
        track->tidyGroups();
}

void VolmoTrackManager::storePoseTransform(SceneMember* object, const Transform& transform, bool home)
{
    for (SceneMember* track : object->scene()->members(AnimTrackMember))
        static_cast<AnimTrack*>(track)->storeTransform(object, transform, home);
}

static void tellDamage(const char* format, const char* first, const char* second = "")
{
    char message[700];
    std::snprintf(message, sizeof message, format, first, second);
    getApp()->showMessage(message);
}

void VolmoTrackManager::checkTracksOnLoad()
{
    std::unordered_map<SceneMember*, AnimTrack*> trackOf;
    for (int i = 0; AnimTrack* track = trackAt(i); i++) {
        if (track->trackType != AnimTrack::ObjectTrack)
            continue;
        auto [hasEmptySlot, doubled] = track->mendObjects();
        if (hasEmptySlot) // another object that gets such a name would join
            tellDamage("ERROR: Empty object slot in Animation Track '%s'.\r\rYour scene may become unstable.",
                       track->name());
        Members objects;
        track->associatedObjects(objects);
        for (SceneMember* object : objects) {
            AnimTrack*& holder = trackOf[object];
            if (holder && holder != track) { // the later one has placed it until now
                holder->removeObject(object->ref());
                doubled = doubled ? doubled : object;
            }
            holder = track;
        }
        if (doubled)
            tellDamage("ERROR: Double-found object '%s' in Animation Track '%s'.\r\rYour scene may become unstable.",
                       doubled->name(), track->name());
    }
    addTracksForOrphanObjects();
}

// ---- Deleting tracks

static bool isEmpty(const AnimTrack& track)
{
    Members objects;
    track.associatedObjects(objects);
    return track.trackType == AnimTrack::ObjectTrack && !objects.count();
}

// With its row, if there is one
static void deleteTrack(VolmoTrackManager& tracks, int i)
{
    if (VolmoTrackControl* row = tracks.trackControlAt(i))
        tracks.multiTrack->removeRow(*row);
    else
        currentScene()->deleteMember(tracks.trackAt(i));
}

void VolmoTrackManager::deleteEmptyTracks()
{
    for (int i = currentScene()->trackCount() - 1; i >= 0; i--)
        if (isEmpty(*trackAt(i)))
            deleteTrack(*this, i);
}

static bool userAgrees(const char* question)
{
    return askUser(1, question, "Yes", "No") == 1;
}

void VolmoTrackManager::deleteSelectedTracks(Row* row, bool ask)
{
    Array<NamedRef> doomed;
    Members objects;
    for (int i = 0; AnimTrack* track = trackAt(i); i++) {
        Row* own = trackControlAt(i);
        if (!own || !(row ? row == own : own->isSelected()))
            continue;
        Members onTrack;
        track->associatedObjects(onTrack);
        objects.appendArray(onTrack);
        doomed.append(track->ref());
    }
    if (!doomed.count())
        return;
    const char* question = objects.count()
                               ? "Are you sure you want to delete the selected tracks and the objects on them?"
                               : "Are you sure you want to delete this track?";
    if (ask && !userAgrees(question))
        return;

    SceneX& scene = *currentScene();
    scene.select(nullptr);
    if (objects.count()) {
        for (SceneMember* object : objects)
            scene.addToSelection(object, true);
        getApp()->objectManager->deleteSelection(false); // its step has all tracks
    } else {
        const CameraOnline online;
        Members changed;
        changed.append(scene.cameraAt(0)); // its track moves it as it goes
        changed.appendArray(scene.members(AnimTrackMember));
        recordUndoDeleted(changed);
    }
    for (int i = scene.trackCount() - 1; i >= 0; i--)
        if (doomed.indexOf(trackAt(i)->ref()) >= 0)
            deleteTrack(*this, i);
    getApp()->objectManager->selectionChanged();
    refreshTracks(nullptr);
}

bool VolmoTrackManager::confirmDeleteObjects(int skipRow, const Members& objects)
{
    for (int i = 0; multiTrack && i < currentScene()->trackCount(); i++) {
        Members staying;
        trackAt(i)->associatedObjects(staying);
        const bool wasEmpty = !staying.count() || i == skipRow || trackAt(i)->trackType != AnimTrack::ObjectTrack;
        const auto goes = [&](SceneMember* object) { return objects.indexOf(object) >= 0; };
        if (wasEmpty || !std::all_of(staying.begin(), staying.end(), goes))
            continue;
        char question[400];
        std::snprintf(question, sizeof question,
                      "This operation will leave track '%s' empty so it will be deleted.  Continue?",
                      trackAt(i)->name());
        if (!userAgrees(question))
            return false;
    }
    return true;
}

// ---- Copies of tracks

// With copies of its objects, and the same animation
static AnimTrack& duplicate(VolmoTrackManager& tracks, AnimTrack& source, Members& objects)
{
    Members originals;
    source.associatedObjects(originals);
    getApp()->objectManager->duplicateTrackObjects(originals, objects);
    tracks.deselectAllSegments(nullptr); // and so in the copy
    AnimTrack& copy = *tracks.addTrack(source.name(), objects, AnimTrack::ObjectTrack, true, false, false);
    copy.copyFrom(source);
    copy.remapObjects(&source, originals, objects);
    Members further; // letters of a text that stand on other tracks
    for (int i = originals.count(); i < objects.count(); i++)
        further.append(objects[i]);
    int row;
    VolmoTrackControl* control = tracks.trackControlOf(objects[0], &row);
    tracks.addObjectsToTrack(row, further, nullptr, true);
    if (control)
        control->updateSegmentControls();
    return copy;
}

void VolmoTrackManager::duplicateSelectedTracks()
{
    Array<AnimTrack*> selected;
    for (int i = 0; Row* row = trackControlAt(i); i++)
        if (row->isSelected())
            selected.append(&row->track);
    Members copies, made;
    for (AnimTrack* track : selected) {
        Members objects;
        if (track->trackType != AnimTrack::ObjectTrack)
            getApp()->showMessage("Only Object Tracks may be duplicated.");
        else if (!isEmpty(*track))
            copies.append(&duplicate(*this, *track, objects));
        made.appendArray(objects);
    }
    if (!copies.count())
        return;
    recomputeTracks(nullptr);
    setCurrentTime(currentFrame());
    Members created = withTheirTexts(made);
    created.appendArray(copies);
    recordUndoCreated(created);

    for (SceneMember* copy : copies) {
        const bool isFirst = copy == copies[0];
        selectTrackRows(trackControlAt(currentScene()->members(AnimTrackMember).indexOf(copy)), !isFirst);
        selectObjectsOfTrack(static_cast<AnimTrack&>(*copy), !isFirst);
    }
    refreshTracks(nullptr);
    updatePanel(ObjectPanel);
    getApp()->objectManager->selectionChanged();
}

// ---- Their rows

void VolmoTrackManager::rebuildTimelineRows()
{
    stopPlayback();
    SceneX* scene = currentScene();
    if (!multiTrack || !scene)
        return;
    for (int i = 1; AnimTrack* track = trackAt(i); i++)
        if (track->trackType == AnimTrack::CameraTrack) {
            scene->removeMember(track, AnimTrackMember);
            scene->insertMember(track, AnimTrackMember, -1);
        }
    const int firstVisible = multiTrack->firstVisibleRow(); // the old rows are gone, but not their place
    for (int i = 0; AnimTrack* track = trackAt(i); i++) {
        for (const auto& segment : track->segments)
            segment->ensureGroups();
        multiTrack->addTrackRow(*track);
    }
    multiTrack->layoutRows(firstVisible);
    recomputeTracks(nullptr);
}
