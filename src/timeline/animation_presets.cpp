// Animations that the user keeps as files, to apply them to other tracks: whole tracks or some of their segments, and
// the settings of one pose or transition.
//
// A file is read as a whole before anything changes. So a damaged one leaves the track as it was.
#include "timeline/track_manager.h"

#include "anim/anim_globals.h"
#include "anim/anim_pose.h"
#include "anim/anim_transition.h"
#include "core/file_stream.h"
#include "core/folders.h"
#include "core/replacing_file.h"
#include "document/app.h"
#include "document/camera_manager.h"
#include "document/panel_calls.h"
#include "document/scene_manager.h"
#include "document/ui_strings.h"
#include "scene/object.h"
#include "scene/scene.h"
#include "scene/scene_operations.h"
#include "timeline/track_row.h"

#include <algorithm>
#include <cstdlib>
#include <map>
#include <string>
#include <tuple>

static constexpr int incompatibleText = 265;
static constexpr int folderText = 335; // the name of the folder of all presets

static int refuse(const std::string& message)
{
    getApp()->showMessage(message.c_str());
    return -1;
}

// The number of the button. Where nobody may be asked, the last one, "Cancel" or "No", is the answer.
static int ask(const char* question, const char* first, const char* second, const char* third = nullptr)
{
    return askUser(third ? 3 : 2, question, first, second, third);
}

// ---- Files

// Made when it is missing, like the one around it
static FilePath presetFolder(const char* kind)
{
    FilePath folder;
    userDocumentsPath(folder, productFolder, nullptr, true);
    for (const char* name : {uiString(folderText), kind}) {
        folder.createSubfolder(name);
        folder.append(name);
    }
    return folder;
}

void userPresetPath(const char* kindFolder, const char* fileName, FilePath& out)
{
    char name[256];
    std::snprintf(name, sizeof name, "%s", fileName);
    out = FilePath();
    if (!plainFileName(name) || name[0] == '.') // such files are hidden
        return;
    out = presetFolder(kindFolder);
    out.append(name);
}

void listUserPresets(const char* kindFolder, Array<String>& names)
{
    const FilePath folder = presetFolder(kindFolder);
    Array<String> found;
    listFolder(folder, found);
    names.clear();
    for (const String& name : found)
        if (name[0] != '.')
            names.append(name);
}

template <class Write>
static int savePreset(const char* folder, const char* name, Write write)
{
    FilePath path;
    userPresetPath(folder, name, path);
    ReplacingFile file(path);
    AFileIO io(nullptr); // its lines are indented
    if (path.isEmpty() || file.openWrite() || io.setOutput(&file))
        return refuse(std::string("Unable to save:\r") + (path.isEmpty() ? name : path.text()));
    write(io);
    if (file.commit())
        return refuse(std::string("Unable to save:\r") + path.text());
    rebuildPresetMenus();
    return 0;
}

static void endSection(CommandIO& io, const CommandEnabler& object)
{
    const std::string line = std::string("end ") + object.className() + "\n\n";
    io.writeRaw(line.data(), int(line.size()));
}

// `read` answers 0 when all went well. What the text says against itself is shown once.
template <class Read>
static int loadPreset(const char* folder, const char* name, Read read)
{
    FilePath path;
    userPresetPath(folder, name, path);
    AFile file(path);
    if (path.isEmpty() || file.openRead())
        return -1;
    AFileIO io(nullptr);
    io.setInput(&file);
    std::string complaint;
    const int result = read(io, [&] {
        if (complaint.empty())
            complaint = commandMessage;
    });
    if (!complaint.empty())
        getApp()->showMessage(complaint.c_str());
    return result;
}

int VolmoTrackManager::renamePreset(const char* folder, const char* oldName, const char* newName)
{
    if (!std::strcmp(oldName, newName))
        return 0;
    FilePath from, to;
    userPresetPath(folder, oldName, from);
    userPresetPath(folder, newName, to);
    if (from.isEmpty() || to.isEmpty() || !renameFile(from, to))
        return -1;
    rebuildPresetMenus();
    return 0;
}

void VolmoTrackManager::deletePreset(const char* folder, const char* name, bool mayAsk)
{
    const std::string question =
        std::string("Are you sure you want to delete the preset '") + name + "'?\r\rThis cannot be undone.";
    if (mayAsk && ask(question.c_str(), "Yes", "No") != 1)
        return;
    FilePath path;
    userPresetPath(folder, name, path);
    DeleteFile(path);
    rebuildPresetMenus();
}

void VolmoTrackManager::listPresetFiles(const char* folder, Array<String>& names) const
{
    listUserPresets(folder, names);
}

// ---- Whole tracks

int VolmoTrackManager::saveAnimationPreset(const char* name, const char* folder)
{
    stopPlayback();
    const Row* row = soleSelectedRow();
    if (!row)
        return refuse("Please select a single track first.");
    const int answer = ask("Save the entire track or just the selected segments?", "Track", "Selected", "Cancel");
    if (answer == 3)
        return -1;
    const bool onlySelected = answer == 2;
    if (onlySelected && row->firstSelectedSegment() < 0)
        return refuse("There are no selected segments.");

    SceneX& scene = *currentScene();
    const CameraOnline online;
    return savePreset(folder, name, [&](CommandIO& io) {
        char lensType[sizeof CameraState::lensType] = "";
        if (CameraX* camera = currentCamera())
            camera->getLensType(lensType);
        io.print("animVersion \"4.0\"\n");
        io.print("lensType \"%s\"\n", CommandEnabler::escaped(lensType).c_str());
        for (CommandEnabler* object :
             {static_cast<CommandEnabler*>(scene.cameraAt(0)), static_cast<CommandEnabler*>(scene.animGlobals())}) {
            object->write(io);
            endSection(io, *object);
        }
        io.print("name \"%s\"\n", CommandEnabler::escaped(row->track.name()).c_str());
        for (const auto& segment : row->track.segments)
            if (segment->selected || !onlySelected)
                segment->writeBlock(io);
        endSection(io, row->track);
    });
}

// The words in front of the sections
static bool readHeader(CommandIO& io)
{
    char word[256], value[256];
    const auto isNext = [&](const char* keyword) {
        return !io.readToken(word, sizeof word) && !std::strcmp(word, keyword) && !io.readToken(value, sizeof value);
    };
    return isNext("animVersion") && std::atof(value) <= 4 && isNext("lensType");
}

int VolmoTrackManager::loadAnimationPreset(const char* name, const char* folder, bool replace,
                                           const std::function<void()>& beforeChange)
{
    stopPlayback();
    Row* row = soleSelectedRow();
    if (!row)
        return refuse("Please select a single track first.");

    SceneX presetScene("presetScene");
    CameraX& camera = *new CameraX(&presetScene, "cam");
    AnimTrack& preset = *new AnimTrack(&presetScene, "track");
    const int result = loadPreset(folder, name, [&](CommandIO& io, const std::function<void()>& afterEach) {
        if (!readHeader(io))
            return refuse(uiString(incompatibleText));
        const int depth = io.blockStack().count();
        for (CommandEnabler* object :
             std::initializer_list<CommandEnabler*>{&camera, presetScene.animGlobals(), &preset})
            if (const int error = io.readBlock(object, afterEach))
                return error;
        // A file that was cut off ends within a block.
        return io.blockStack().count() == depth && preset.segmentCount() ? 0 : refuse(uiString(incompatibleText));
    });
    if (result)
        return result;

    const CameraOnline online;
    if (!applyPresetTrack(*row, preset, replace, beforeChange))
        return -1;
    currentScene()->cameraAt(0)->copyAllSettings(camera);
    getApp()->cameraManager->updateCameraAspects(0, 0);
    recomputeTracks(nullptr);
    for (PanelId panel : {PreviewPanel, OutputPanel, TimelinePanel, AnimationControlPanel})
        updatePanel(panel);
    showTimelineFrame(int(currentFrame()));
    refreshTracks(nullptr);
    return 0;
}

// Where the segments of a preset go: the first one to the present frame, the others as far behind it as in the preset,
// or closer.
struct PresetPlace {
    int firstFrame; // of the preset
    int start;      // its place
    double scale = 1;

    int place(int frame) const { return start + int((frame - firstFrame) * scale); }
};

// False: the user has changed his mind, or there is no room. `clear`: the old segments have to go.
static bool findRoom(const VolmoTrackControl& row, const AnimTrack& preset, PresetPlace& place, bool& clear)
{
    const int segments = preset.segmentCount(), last = place.place(preset.segment(segments - 1)->lastFrame());
    const AnimTrackSegment* behind = row.track.findSegment(place.start, false);
    if (!behind || behind->frameStart > last)
        return true;
    const int answer =
        ask("The selected animation preset will overlap existing animation segments.\r\rWould you like to "
            "clear the existing segments\ror scale the incoming animation to fit in the open space?",
            "Clear", "Scale", "Cancel");
    clear = answer == 1;
    if (answer != 2)
        return clear;
    const int space = behind->frameStart - place.start - 1;
    if (space < segments) {
        refuse("Sorry. Not enough space to scale all incoming segments.");
        return false;
    }
    if (last > place.start)
        place.scale = double(space) / (last - place.start);
    return true;
}

// Each track has scene groups of its own.
static std::string groupNameFor(const AnimTrack& track, const char* name)
{
    SceneX& scene = *track.scene();
    for (const SceneMember* other : scene.members(AnimTrackMember))
        if (other != &track && static_cast<const AnimTrack*>(other)->groupMembers(scene.reference(name)).count())
            return freeName(scene, name);
    return name;
}

// A title that was turned by hand as a whole turns as a whole again, though its letters stand elsewhere than the first
// one's. Presets only hold how far those were moved. From letter to letter most of these moves grow along the turned
// line, but for some difference in height. Where the title was tipped about its line, the heights alone tell.
static void turnAsOne(AnimTrackSegment& made, const Array<AnimElement>& source)
{
    const AnimDelta first = source.count() ? source[0].tweak : AnimDelta();
    const Matrix4 turn = Matrix4().setScale(first.size.x, first.size.y, first.size.z) *
                         Matrix4().setEulerRotation(first.turn.x, first.turn.y, first.turn.z);
    const auto lead = [&](const Vec3& way) { return way * turn - way; };
    const bool isTipped = length(lead({1, 0, 0})) < 0.001;
    const Vec3 along = isTipped ? lead({0, 1, 0}) : lead({1, 0, 0});
    Vec3 move, previous = first.move;
    int steps = 0;
    for (const AnimElement& element : source) {
        const AnimDelta& tweak = element.tweak;
        if (length(tweak.turn - first.turn) > 0.001 || length(tweak.size - first.size) > 1e-5)
            return;
        const Vec3 step = tweak.move - previous;
        const double onward = dot(step, along);
        steps += (isTipped ? std::abs(onward) : onward) > 0.8 * length(step) * length(along) + 1e-6;
        move += tweak.move * (1.0 / source.count());
        previous = tweak.move;
    }
    if (2 * steps < source.count())
        return;

    // Back on the first title, what was done to single letters stays, too: but for the turn, most have the same move.
    const Array<AnimState> states = made.states(made.frameStart);
    Array<Vec3> places, moves; // before the turn; and without it
    for (int i = 0; i < states.count(); i++) {
        const Vec3& own = made.elements[i].tweak.move;
        places.append(states[i].placement.place() - own);
        moves.append(own - lead(places[i]));
    }
    const auto isShared = [&](const Vec3& one) {
        return 2 * std::ranges::count_if(moves, [&](const Vec3& m) { return length(m - one) < 0.05; }) > moves.count();
    };
    if (places.count() == source.count() && std::ranges::any_of(moves, isShared))
        return;
    const Vec3 middle = mean(places);
    for (int i = 0; i < places.count(); i++)
        made.elements[i].tweak = {move + lead(places[i] - middle), first.turn, first.size};
    made.modified = true;
}

bool VolmoTrackManager::applyPresetTrack(Row& row, const AnimTrack& preset, bool replace,
                                         const std::function<void()>& beforeChange)
{
    PresetPlace place{preset.segment(0)->frameStart, int(currentFrame())};
    if (!replace && !findRoom(row, preset, place, replace))
        return false;
    if (beforeChange)
        beforeChange();
    if (replace)
        clearRange(&row, 0, frameLimit);
    SceneX& scene = *row.track.scene();
    bool isComplete = true;
    std::map<std::string, std::string> groupNames; // in the preset, and here
    for (const auto& source : preset.segments) {
        int first = place.place(source->frameStart);
        if (const AnimTrackSegment* taken = row.track.segmentAtFrame(first))
            first = taken->lastFrame() + 1;
        const int last = std::max(place.place(source->lastFrame()), first - !source->length);
        if (insertSegment(&row, source->segmentKind(), first, last, nullptr, false, false)) {
            isComplete = false;
            continue;
        }
        int i;
        AnimTrackSegment* made = row.track.segmentAtFrame(first, &i);
        if (!made)
            continue; // a transition without frames
        made->takeSettings(*source);
        made->takeElementSettings(*source);
        made->groups.clear();
        // What went as a whole does so again, whatever it is made of. But another title may have some letters of the
        // same names as a word: they belong neither together nor in that order.
        for (const AnimGroup& group : source->groups) {
            Members members;
            const bool isWhole = group.members.count() == source->elements.count();
            if (isWhole)
                made->elementObjects(members);
            else
                for (const NamedRef& member : group.members)
                    if (SceneMember* object = scene.findObject(member.name()); made->containsObject(object))
                        members.append(object);
            std::string& name = groupNames[group.group.name()];
            if (name.empty())
                name = groupNameFor(row.track, group.group.name());
            if (isWhole || members.count() == group.members.count())
                made->groupObjects(&scene, name.c_str(), members, group.hard);
        }
        turnAsOne(*made, source->elements);
        auto* transition = dynamic_cast<AnimTransition*>(made);
        if (transition && transition->launchOrder.count() < static_cast<AnimTransition&>(*source).launchOrder.count())
            transition->clearLaunchOrder();
        row.track.settleCopy(i);
    }
    if (!isComplete)
        getApp()->showMessage("Some segments were skipped due to lack of space after scaling.");
    updateSegmentSelection(nullptr, false, false, true);
    return true;
}

// ---- The settings of one segment

enum PresetFolder { PosePresets = 345, PoseActionPresets = 392, TransitionPresets = 440, PathActionPresets = 471 };

// The segment that the panel shows, when it is of that kind
template <class Segment>
static Segment* shownAs(const VolmoTrackManager& tracks, VolmoTrackControl* row)
{
    return row ? dynamic_cast<Segment*>(row->track.segment(tracks.shownSegment(row))) : nullptr;
}

static int saveRecords(PresetFolder folder, const char* name, std::initializer_list<CommandEnabler*> records)
{
    return savePreset(uiString(folder), name, [&](CommandIO& io) {
        for (CommandEnabler* record : records) {
            record->write(io);
            if (record != *(records.end() - 1))
                endSection(io, *record);
        }
    });
}

// -1 also for a file that begins with something else
static int loadRecords(PresetFolder folder, const char* name, std::initializer_list<CommandEnabler*> records)
{
    return loadPreset(uiString(folder), name, [&](CommandIO& io, const std::function<void()>& afterEach) {
        bool isOurs = false, isFirst = true;
        for (CommandEnabler* record : records) {
            const int error = io.readBlock(record, [&] {
                isOurs |= std::exchange(isFirst, false) && !*commandMessage;
                afterEach();
            });
            if (error)
                return error;
        }
        return isOurs ? 0 : -1;
    });
}

// A segment has taken other settings.
static int showSettings(VolmoTrackManager& tracks, VolmoTrackControl* row)
{
    tracks.recomputeSegment(row, tracks.shownSegment(row));
    tracks.setCurrentTime(tracks.currentFrame());
    updatePanel(TimelinePanel);
    showTimelineFrame(int(tracks.currentFrame()));
    updatePanel(AnimationControlPanel);
    tracks.refreshTracks(nullptr);
    return 0;
}

template <class Segment, class... Record>
static int saveSettings(const VolmoTrackManager& tracks, VolmoTrackControl* row, PresetFolder folder, const char* name,
                        Record Segment::*... record)
{
    Segment* segment = shownAs<Segment>(tracks, row);
    return segment ? saveRecords(folder, name, {&(segment->*record)...}) : -1;
}

template <class Segment, class... Record>
static int loadSettings(VolmoTrackManager& tracks, VolmoTrackControl* row, PresetFolder folder, const char* name,
                        void (Segment::*... take)(const Record&))
{
    Segment* segment = shownAs<Segment>(tracks, row);
    std::tuple<Record...> records;
    const auto load = [&](Record&... record) { return loadRecords(folder, name, {&record...}); };
    if (const int error = segment ? std::apply(load, records) : -1)
        return error;
    tracks.recordUndo();
    ((segment->*take)(std::get<Record>(records)), ...);
    return showSettings(tracks, row);
}

int VolmoTrackManager::savePosePreset(Row* row, const char* name)
{
    return saveSettings(*this, row, PosePresets, name, &AnimPose::settings);
}

int VolmoTrackManager::loadPosePreset(Row* row, const char* name)
{
    return loadSettings(*this, row, PosePresets, name, &AnimPose::applySettings);
}

int VolmoTrackManager::savePoseActionPreset(Row* row, const char* name)
{
    return saveSettings(*this, row, PoseActionPresets, name, &AnimPose::action);
}

int VolmoTrackManager::loadPoseActionPreset(Row* row, const char* name)
{
    return loadSettings(*this, row, PoseActionPresets, name, &AnimPose::setPathAction);
}

int VolmoTrackManager::saveTransitionPreset(Row* row, const char* name)
{
    return saveSettings(*this, row, TransitionPresets, name, &AnimTransition::sequence, &AnimTransition::path);
}

int VolmoTrackManager::loadTransitionPreset(Row* row, const char* name)
{
    return loadSettings(*this, row, TransitionPresets, name, &AnimTransition::setSequenceParams,
                        &AnimTransition::setPath);
}

int VolmoTrackManager::savePathActionPreset(Row* row, const char* name)
{
    return saveSettings(*this, row, PathActionPresets, name, &AnimTransition::action);
}

int VolmoTrackManager::loadPathActionPreset(Row* row, const char* name)
{
    return loadSettings(*this, row, PathActionPresets, name, &AnimTransition::setPathAction);
}
