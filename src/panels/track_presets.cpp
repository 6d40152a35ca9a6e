#include "panels/track_presets.h"

#include "anim/anim_globals.h"
#include "document/app.h"
#include "document/camera_manager.h"
#include "document/panel_calls.h"
#include "document/scene_manager.h"
#include "document/ui_strings.h"
#include "panels/timeline_commands.h"
#include "scene/scene.h"
#include "timeline/track_timeline.h"

#include <algorithm>
#include <random>

enum Item { AddPoseItem = TimelineAddPose, SetStartItem = 10051, ReverseArchItem = 10052, FirstNameItem = 10279 };

TrackPresets::TrackPresets(bool forCamera)
    : m_forCamera(forCamera),
      m_presets(uiString(forCamera ? 267 : 266), forCamera ? "Camera Preset" : "Object Preset", true)
{
}

void TrackPresets::fillMenu(qvMenu& menu)
{
    menu.addItem(uiString(m_forCamera ? 303 : 301), AddPoseItem);
    if (!m_forCamera) {
        menu.addItem(uiString(304), SetStartItem);
        menu.addItem(uiString(305), ReverseArchItem);
    }
    menu.addSeparator();
    m_presets.addItems(menu);
}

// ---- The track

// The camera's, the only one of objects, or the first selected one
VolmoTrackControl* TrackPresets::targetRow() const
{
    const auto fits = [&](const VolmoTrackControl* row) {
        return row && row->track.trackType == (m_forCamera ? AnimTrack::CameraTrack : AnimTrack::ObjectTrack);
    };
    VolmoTrackControl* found = nullptr;
    int count = 0;
    for (int i = 0; VolmoTrackControl* row = tracks().trackControlAt(i); i++)
        if (fits(row)) {
            found = found ? found : row;
            count++;
        }
    if (m_forCamera || count == 1)
        return found;
    VolmoTrackControl* selected = tracks().firstSelectedTrack();
    return fits(selected) ? selected : nullptr;
}

// A camera gets its track when it has none.
VolmoTrackControl* TrackPresets::targetRow(const std::function<void()>& recordUndo)
{
    if (m_forCamera && !targetRow()) {
        recordUndo();
        addCameraTrack();
    }
    VolmoTrackControl* row = targetRow();
    if (!row)
        getApp()->showMessage("Please select an object track first.");
    else if (!row->isSelected())
        tracks().selectTrackRows(row, false);
    return row;
}

// ---- The menu

void TrackPresets::chooseItem(int item)
{
    stopPlayback();
    if (item < FirstNameItem && !prepareTrack(item))
        return;
    const auto [action, name] = m_presets.choose(item);
    if (action == PresetMenu::Save)
        tracks().saveAnimationPreset(name.c_str(), m_presets.folder());
    else if (action != PresetMenu::Nothing)
        load(name, action == PresetMenu::Append);
}

// For the items that concern the track as it is. False: there is none, or the item is done.
bool TrackPresets::prepareTrack(int item)
{
    bool isNew = false; // then it begins with a pose
    VolmoTrackControl* row = targetRow([&] {
        isNew = true;
        tracks().recordUndo();
    });
    if (!row)
        return false;
    switch (item) {
    case AddPoseItem:
        if (!isNew)
            addPose(row, NewPose::WithUndo);
        return false;
    case SetStartItem:
        setStartingPositions();
        return false;
    case ReverseArchItem:
        reverseArchDirection();
        return false;
    }
    return true;
}

// ---- Loading

// As copies do, whose home is that of their original
static bool startsAwayFromHome(const AnimTrackSegment& segment)
{
    return std::any_of(segment.elements.begin(), segment.elements.end(),
                       [](const AnimElement& element) { return !element.startOffset.isIdentity(); });
}

static bool asksForPositions(const AnimTrack& track)
{
    return track.segmentCount() == 1 && (track.hasPoseTweaks() || startsAwayFromHome(*track.segment(0))) &&
           askUser(2, "Would you like to use the current object positions as their starting positions for this preset?",
                   "Yes", "No") == 1;
}

// Plays it from its first frame to its last one.
static void playTrack(const AnimTrack& track)
{
    AnimGlobals& time = *currentScene()->animGlobals();
    const int segments = track.segmentCount();
    time.setVisibleFrameStart(0);
    time.setVisibleFrameEnd(time.frameEnd());
    time.setWorkFrameStart(segments ? track.segment(0)->frameStart : time.frameStart());
    time.setWorkFrameEnd(segments ? track.segment(segments - 1)->lastFrame() : time.frameEnd());
    time.setCurrFrame(time.frameStart());
    updatePanel(TimelinePanel);
    sendPanelCommand(TimelinePanel, TimelinePlayWorkRange);
}

bool TrackPresets::load(const std::string& name, bool append)
{
    m_presets.latest = name;
    bool recorded = false;
    const auto recordUndo = [&] {
        const CameraOnline online; // the step has the camera, too
        if (!std::exchange(recorded, true))
            tracks().recordUndo(true);
    };
    VolmoTrackControl* row = targetRow(recordUndo);
    if (!row || !tracks().ensureNewTrackFormat(tracks().multiTrack->indexOfRow(*row)))
        return false;
    tracks().selectTrackRows(row, false);
    const AnimTrack& track = row->track;
    const bool takesPositions = !append && asksForPositions(track);

    // The preset begins at the current frame, which until then stays what the user sees.
    const AnimGlobals& time = *currentScene()->animGlobals();
    const double now = time.currFrame();
    const int segments = track.segmentCount();
    tracks().storeCurrentFrame(append && segments ? track.segment(segments - 1)->lastFrame() + 1 : time.frameStart());
    const auto prepare = [&] {
        tracks().storeCurrentFrame(now);
        recordUndo();
        if (takesPositions)
            takeStartingPositions(*row, 0);
    };
    if (tracks().loadAnimationPreset(name.c_str(), m_presets.folder(), !append, prepare)) {
        tracks().storeCurrentFrame(now);
        return false;
    }
    tracks().repairSegments();
    if (append)
        updatePanel(TimelinePanel);
    else
        playTrack(track);
    return true;
}

// ---- The button

void TrackPresets::updateOrder()
{
    const std::vector<std::string> names = m_presets.names();
    const auto isIn = [](const std::vector<std::string>& list, const std::string& name) {
        return std::find(list.begin(), list.end(), name) != list.end();
    };
    for (size_t i = m_order.size(); i-- > 0;)
        if (!isIn(names, m_order[i])) {
            m_order.erase(m_order.begin() + ptrdiff_t(i));
            m_next -= m_next > i;
        }
    const bool isNew = m_order.empty();
    for (const std::string& name : names)
        if (!isIn(m_order, name))
            m_order.push_back(name);
    if (isNew)
        std::shuffle(m_order.begin(), m_order.end(), std::mt19937(std::random_device()()));
}

void TrackPresets::tryNext(bool back)
{
    stopPlayback();
    updateOrder();
    const size_t count = m_order.size();
    if (!count)
        return getApp()->showMessage(m_forCamera ? "There are no camera presets." : "There are no animation presets.");
    const size_t next = (m_next + (back ? 2 * count - 2 : 0)) % count;
    if (load(m_order[next], false))
        m_next = next + 1;
}
