// The animation tracks of the scene, and the rows of the timeline that show them. Row i shows track i.
//
// Every object that can be selected stands on one track: its poses remember what was moved by hand, and put the object
// there whenever the scene is shown at a frame. Frame range, frame rate and the like are the scene's AnimGlobals.
//
// track_manager.cpp has the time, the visibility and what else is asked about tracks; track_members.cpp makes, fills
// and deletes them; track_edits.cpp takes up edits of objects. These work on the tracks themselves, whether there is a
// timeline or not. The rest is about its rows and does nothing without one: timeline_rows.cpp, timeline_segments.cpp,
// segment_drag.cpp and animation_presets.cpp. Where a row may be null, all rows are meant.
#pragma once

#include "core/array.h"
#include "core/text.h"
#include "scene/globals.h"

#include <functional>
#include <memory>
#include <vector>

class AnimTrack;
class AnimTrackSegment;
class FilePath;
class Object;
class SceneMember;
class Transform;
class VolmoMultiTrackControl;
class VolmoTrackControl;
class VolmoTrackSegmentControl;
class qvEvent;

class VolmoTrackManager
{
public:
    VolmoTrackManager();
    ~VolmoTrackManager();

    using Members = Array<SceneMember*>;
    using Row = VolmoTrackControl;
    using SegmentControl = VolmoTrackSegmentControl;

    VolmoMultiTrackControl* multiTrack = nullptr; // the rows; set and cleared by the timeline panel
    bool clampToRange = true;                     // frames stay in the scene's range; off while there are rows
    bool simulationOn = true;                     // cloth moves

    // ---- Time
    double currentFrame() const;
    void storeCurrentFrame(double frame);
    void setCurrentTime(double frame);                                           // and shows the scene at it
    void secondsToTimecode(double seconds, char out[32], bool forceHours) const; // or a frame, as the scene shows time
    double timecodeToSeconds(const char* text) const;
    int lastAnimatedFrame() const; // at least the end of the scene's range

    // ---- Tracks
    void collectTracks(Members& out) const;
    AnimTrack* trackAt(int i) const;                     // null: none
    AnimTrack* trackOfObject(SceneMember* member) const; // of a part that of the whole; null: none
    // Groups are replaced by their objects. One that is empty now stands for its members in the segment that has it.
    Members objectsIn(const Members& members) const;
    bool inSameTrack(const Members& members, SceneMember* member) const;
    bool isAnimated(SceneMember* object) const; // its track has segments
    bool trackHasTextCharacter(const AnimTrack& track) const;
    bool anyPoseTweaks(const Members& objects) const;
    void recomputeTracks(Row* row);
    void recomputeSegment(Row* row, int segment);
    void invalidateClothObjects();

    // What tracks say about an object; without a track it is shown and free.
    bool isObjectShown(SceneMember* object) const;
    bool isTrackShown(const AnimTrack& track) const; // the same for all its objects
    bool isObjectRenderable(SceneMember* object) const;
    bool objectSelectable(SceneMember* object) const;
    void applyTrackVisibility(); // sets the hidden flags for a render
    void setTrackVisibility(Row* row, int vis);
    void setTrackSolo(Row* row, int solo);
    void setTrackLock(Row* row, int lock);
    int trackLockState(Row* row) const; // 0 locked, 1 free
    bool isCameraTrackLocked() const;

    // ---- Making, filling and deleting tracks
    // A camera track goes before all others. With `firstPose` an object track holds its objects where they are. Without
    // `isNew` the present track of that name takes the objects, which stay on their own, too; null: there is none.
    AnimTrack* addTrack(const char* name, const Members& objects, int type, bool isNew = true, bool selectRow = true,
                        bool firstPose = true);
    void addTracksForOrphanObjects(); // one for each object and for the letters of each text
    void addTracksForNewObjects(int firstObject, bool oneEach);
    void addObjectsToTrack(int row, const Members& objects, SceneMember* anchor,
                           bool after); // -1: a new one
    void removeMembersFromTracks(const Members& members);
    void deleteEmptyTracks(); // those whose objects are gone
    void deleteSelectedTracks(Row* row, bool ask);
    void duplicateSelectedTracks();
    bool confirmDeleteObjects(int skipRow, const Members& objects); // false: the user refused
    void tidyAllTrackGroups();
    void checkTracksOnLoad(); // objects without a track get one, and tracks forget objects that are gone
    // For new outlines: tells the object's track where its pivot lies now, and with `home` where it stands.
    void storePoseTransform(SceneMember* object, const Transform& transform, bool home);

    // A step that holds all tracks; with `andTime` the first camera, the frame range and the current frame, too.
    void recordUndo(bool andTime = false) const;

    // ---- Rows
    void rebuildTimelineRows();
    void clearTimelineRows(bool deleteTracks);
    void rebuildTimelineKeepSelection(bool deleteTracks); // clears them; selected members stay selected
    void refreshTracks(Row* row);                         // only redraws
    void updateFrameRange(Row* row);
    Row* trackControlAt(int row) const; // null out of range
    Row* trackControlOf(SceneMember* member,
                        int* row) const;          // the number also without a timeline; -1: none
    int firstSelectedRowIndex(bool single) const; // single: the only row counts as selected
    Row* soleSelectedRow() const;                 // null when none or several are selected
    Row* firstSelectedTrack(int* row = nullptr) const;
    void selectTrackRows(Row* row, bool extend);
    void selectObjectsOfSelectedTracks(SceneMember* primary);
    void selectObjectsOfTrack(AnimTrack& track, bool extend);
    void deselectTrackMembers(AnimTrack& track);
    void sortByTrackOrder(Members& members) const;

    // ---- Segments of rows. Without a match: null and -1.
    SegmentControl* segmentControlAt(Row* row, int i) const;
    int indexOfSegmentControl(Row* row, const SegmentControl& control) const;
    int selectedSegmentCount(Row* row) const;
    int firstSelectedSegment(Row* row) const;
    int lastSelectedSegment(Row* row) const;
    int shownSegment(Row* row) const; // selected and current, else the first selected
    Row* currentSegment(int* row, int* segment) const;
    SegmentControl* currentSelectedSegmentControl() const;
    SegmentControl* firstSelectedSegmentControl(int* row, int* segment) const;
    SegmentControl* soleSegmentOfFirstRow() const;
    void segmentFrameSpan(int& first, int& last) const;
    void updateSegmentSelection(SegmentControl* control, bool select, bool extend, bool updatePanel);
    void selectNextSegment(Row* row, bool extend);
    void selectPreviousSegment(Row* row, bool extend);
    void selectAllSegmentsOfRow(int row); // -1: of all
    void deselectAllSegments(Row* row);
    void selectSegmentsAtCurrentFrame();
    void selectCurrentSegmentElements(); // the objects in it

    // ---- Editing segments. `last` is the last frame, but frameAfter the one behind it.
    static constexpr int frameLimit = 10'000'000;                           // no frame lies behind it
    int insertPose(Row* row, int first, int last, int source, bool select); // -1: it doesn't fit
    int insertTransition(Row* row, int first, int last);
    // Kind: 0 pose, 1 transition. The source lends its settings; null: none. -1: nothing was inserted.
    int insertSegment(Row* row, int kind, int first, int last, SegmentControl* source, bool select, bool keepLabel);
    void deleteSelectedSegments();      // this and flipSegments record an undo step, when they change anything
    void clearSegmentsOfRows(Row* row); // null: of the selected ones
    void clearRange(Row* row, int first, int last); // what shares a frame with it
    void applyFirstPoseFrom(Row* row, int frame);
    bool repairSegments(); // whether anything was wrong
    int flipSegments();
    void scaleAllSegments(double factor);
    void setSegmentStart(Row* row, int segment, int frame);
    void setSegmentEnd(Row* row, int segment, int frameAfter);
    void editSegmentLabel();
    void setSegmentGroupMembers(Row* row, SceneMember* group, const Members& members); // adds them
    void segmentGroupNames(Row* row, Array<String>& out) const;
    void segmentElementLines(Row* row, Array<String>& out) const;

    // Before an edit between poses: warns, or offers to take the track or the camera offline.
    void checkEditAtPose(bool camera, bool objects, bool allMembers, const Members* members,
                         const Array<Transform>* transforms, bool warn);
    // Before an edit of a track of the old format; row -1: the first selected one. false: the user refused.
    bool ensureNewTrackFormat(int row);
    void convertTracks(AnimTrack* track); // null: all

    // ---- Dragging segments, in all selected rows at once. The pressed control tells the pixels since the press.
    enum DragMode { NoDrag = 0, DragStart = 1, DragEnd = 2, DragBody = 3 };
    void beginMultiRowDrag(SegmentControl& pressed, DragMode mode, bool shift, bool alt);
    void continueMultiRowDrag(int offset, bool snap);
    bool endMultiRowDrag(); // whether anything was moved. The pressed control may then be gone
    // Frames that attract what is dragged: `frame`, the ends of the range, the starts of segments and the end of a row.
    void buildSnapPoints(int frame, bool addFrame, bool skipSelected, const SegmentControl* excluded);
    int snapToMarker(int frame) const;

    // ---- Presets, by name in the folder of their kind. 0, or what failed; -1 also when the user cancels.
    int saveAnimationPreset(const char* name, const char* folder);
    // `beforeChange` is called once the file has been read and the user agrees.
    int loadAnimationPreset(const char* name, const char* folder, bool replace = false,
                            const std::function<void()>& beforeChange = {});
    // Those of one segment: loading records an undo step.
    int savePosePreset(Row* row, const char* name);
    int loadPosePreset(Row* row, const char* name);
    int savePoseActionPreset(Row* row, const char* name);
    int loadPoseActionPreset(Row* row, const char* name);
    int saveTransitionPreset(Row* row, const char* name);
    int loadTransitionPreset(Row* row, const char* name);
    int savePathActionPreset(Row* row, const char* name);
    int loadPathActionPreset(Row* row, const char* name);
    int renamePreset(const char* folder, const char* oldName, const char* newName);
    void deletePreset(const char* folder, const char* name, bool ask);
    void listPresetFiles(const char* folder, Array<String>& names) const;

private:
    bool applyPresetTrack(Row& row, const AnimTrack& preset, bool replace, const std::function<void()>& beforeChange);

    struct SegmentDrag;
    struct DragStep;
    void makeCopies(const SegmentDrag& drag);
    std::shared_ptr<SegmentDrag> m_drag; // null: none
    std::vector<int> m_snapPoints;
};

VolmoTrackManager& tracks(); // of this run

// Whether any track of the scene is soloed; `ghost`: the others remain visible beside it.
bool anyTrackSoloed(const SceneX& scene, bool* ghost = nullptr);

// The files of presets, in one folder a kind. A name that doesn't stand for one file in it gives an empty path.
void userPresetPath(const char* kindFolder, const char* fileName, FilePath& out);
void listUserPresets(const char* kindFolder, Array<String>& names); // which replace those that the list has
