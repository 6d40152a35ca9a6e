// The timeline: the scene's animation tracks and the rows that show them. Row i shows track i.
//
// Frame range, frame rate and the like are the scene's AnimGlobals. Operations on rows do nothing while no timeline is
// open; then only the tracks themselves are seen to. Where a row may be null, all rows are meant.
#pragma once

#include "core/array.h"
#include "core/command_io.h"
#include "core/text.h"
#include "scene/globals.h"

class AnimTrack;
class AnimTrackSegment;
class Object;
class SceneMember;
class Transform;
class VolmoMultiTrackControl;
class VolmoTrackControl;
class VolmoTrackSegmentControl;
class qvEvent;

class VolmoTrackManager : public CommandEnabler
{
public:
    using Members = Array<SceneMember*>;
    using Row = VolmoTrackControl;
    using SegmentControl = VolmoTrackSegmentControl;

    VolmoMultiTrackControl* multiTrack = nullptr; // the rows; set and cleared by the timeline panel
    bool clampToRange = true;                     // frames stay in the scene's range; off while there are rows
    bool simulationOn = true;                     // cloth moves

    // ---- Time
    virtual double currentFrame() const = 0;
    virtual void storeCurrentFrame(double frame) = 0;
    virtual void setCurrentTime(double frame) = 0; // and shows the scene at it
    virtual void secondsToTimecode(double seconds, char out[32], bool forceHours) const = 0;
    virtual double timecodeToSeconds(const char* text) const = 0;
    virtual int lastAnimatedFrame() const = 0; // at least the end of the scene's range

    // ---- Tracks
    virtual void collectTracks(Members& out) const = 0;
    virtual AnimTrack* trackAt(int i) const = 0; // null: none
    virtual AnimTrack* trackOfObject(SceneMember* member, int* index = nullptr) const = 0;
    virtual bool inSameTrack(const Members& members, SceneMember* member) const = 0;
    virtual bool isAnimated(SceneMember* object) const = 0; // its track has segments
    virtual bool trackHasTextCharacter(const AnimTrack& track) const = 0;
    virtual bool anyPoseTweaks(const Members& objects) const = 0;
    virtual void recomputeTracks(Row* row) = 0;
    virtual void recomputeSegment(Row* row, int segment) = 0;
    virtual void invalidateClothObjects() = 0;

    // What tracks say about an object; without a track it is shown and free.
    virtual bool isObjectShown(SceneMember* object) const = 0;
    virtual bool isObjectRenderable(SceneMember* object) const = 0;
    virtual bool objectSelectable(SceneMember* object) const = 0;
    virtual void applyTrackVisibility() = 0; // sets the hidden flags for a render
    virtual void setTrackVisibility(Row* row, int vis) = 0;
    virtual void setTrackSolo(Row* row, int solo) = 0;
    virtual void setTrackLock(Row* row, int lock) = 0;
    virtual int trackLockState(Row* row) const = 0; // 0 locked, 1 free
    virtual bool isCameraTrackLocked() const = 0;

    // ---- Making, filling and deleting tracks
    virtual void addTrack(const char* name, const Members& objects, int type, bool isNew = true, bool selectRow = true,
                          bool firstPose = true) = 0;
    virtual void addTracksForOrphanObjects() = 0; // one each
    virtual void addTracksForNewObjects(int firstObject, bool oneEach) = 0;
    virtual void addObjectsToTrack(int row, const Members& objects, SceneMember* anchor,
                                   bool after) = 0; // -1: a new one
    virtual void removeMembersFromTracks(const Members& members) = 0;
    virtual void deleteEmptyTracks(bool ask) = 0;
    virtual void deleteSelectedTracks(Row* row, bool ask) = 0;
    virtual void duplicateSelectedTracks() = 0;
    virtual bool confirmDeleteObjects(int skipRow, const Members& objects) = 0; // false: the user refused
    virtual void tidyAllTrackGroups() = 0;
    virtual void checkTracksOnLoad() = 0; // objects without a track get one; those of tracks that are gone stay
    // Puts a placement into all poses that hold the object, and with `home` into its home.
    virtual void storePoseTransform(SceneMember* object, const Transform& transform, bool home) = 0;

    // ---- Rows
    virtual void rebuildTimelineRows() = 0;
    virtual void clearTimelineRows(bool deleteTracks) = 0;
    virtual void rebuildTimelineKeepSelection(bool deleteTracks) = 0; // clears them; selected members stay selected
    virtual void refreshTracks(Row* row) = 0;                         // only redraws
    virtual void updateFrameRange(Row* row) = 0;
    virtual Row* trackControlAt(int row) const = 0; // null out of range
    virtual Row* trackControlOf(SceneMember* member,
                                int* row) const = 0; // the number also without a timeline; -1: none
    virtual Row* trackOfSegmentControl(const SegmentControl& control, int* row = nullptr) const = 0;
    virtual int rowOfControlId(int id) const = 0;
    virtual int firstSelectedRowIndex(bool single) const = 0; // single: the only row counts as selected
    virtual Row* firstSelectedTrack(int* row = nullptr) const = 0;
    virtual void selectTrackRows(Row* row, bool extend) = 0;
    virtual void selectObjectsOfSelectedTracks(SceneMember* primary) = 0;
    virtual void selectObjectsOfTrack(AnimTrack& track, bool extend) = 0;
    virtual void deselectTrackMembers(AnimTrack& track) = 0;
    virtual void sortByTrackOrder(Members& members) const = 0;

    // ---- Segments of rows. Without a match: null and -1.
    virtual SegmentControl* segmentControlAt(Row* row, int i) const = 0;
    virtual int indexOfSegmentControl(Row* row, const SegmentControl& control) const = 0;
    virtual int selectedSegmentCount(Row* row) const = 0;
    virtual int firstSelectedSegment(Row* row) const = 0;
    virtual int lastSelectedSegment(Row* row) const = 0;
    virtual int shownSegment(Row* row) const = 0; // selected and current, else the first selected
    virtual Row* currentSegment(int* row, int* segment) const = 0;
    virtual SegmentControl* currentSelectedSegmentControl() const = 0;
    virtual SegmentControl* firstSelectedSegmentControl(int* row, int* segment) const = 0;
    virtual SegmentControl* soleSegmentOfFirstRow() const = 0;
    virtual void segmentFrameSpan(int& first, int& last) const = 0;
    virtual void updateSegmentSelection(SegmentControl* control, bool select, bool extend, bool updatePanel) = 0;
    virtual void selectNextSegment(Row* row, bool extend) = 0;
    virtual void selectPreviousSegment(Row* row, bool extend) = 0;
    virtual void selectAllSegmentsOfRow(int row) = 0; // -1: of all
    virtual void deselectAllSegments(Row* row) = 0;
    virtual void selectSegmentsAtCurrentFrame() = 0;
    virtual void selectCurrentSegmentElements() = 0; // the objects in it

    // ---- Editing segments. `last` is the last frame, but frameAfter the one behind it.
    virtual int insertPose(Row* row, int first, int last, int source, bool select) = 0; // -1: it doesn't fit
    virtual int insertTransition(Row* row, int first, int last) = 0;
    // Kind: 0 pose, 1 transition. The source lends its settings; null: none. -1: nothing was inserted.
    virtual int insertSegment(Row* row, int kind, int first, int last, SegmentControl* source, bool select,
                              bool keepLabel) = 0;
    virtual void deleteSelectedSegments() = 0;
    virtual void clearSegmentsOfRows(Row* row) = 0;             // null: of the selected ones
    virtual void clearRange(Row* row, int first, int last) = 0; // what shares a frame with it
    virtual void applyFirstPoseFrom(Row* row, int frame) = 0;
    virtual bool repairSegments() = 0; // whether anything was wrong
    virtual int flipSegments() = 0;
    virtual void scaleAllSegments(double factor) = 0;
    virtual void setSegmentStart(Row* row, int segment, int frame) = 0;
    virtual void setSegmentEnd(Row* row, int segment, int frameAfter) = 0;
    virtual void applySegmentControlEdit(Row* row, SegmentControl& control, bool keepLabel) = 0;
    virtual void editSegmentLabel() = 0;
    virtual void refreshSegmentLabels() = 0; // takes over a label being typed
    virtual void setSegmentGroupMembers(Row* row, SceneMember* group, const Members& members) = 0; // adds them
    virtual void segmentGroupNames(Row* row, Array<String>& out) const = 0;
    virtual void segmentElementLines(Row* row, Array<String>& out) const = 0;

    // Before an edit between poses: warns, or offers to take the track or the camera offline.
    virtual void checkEditAtPose(bool camera, bool objects, bool allMembers, const Members* members,
                                 const Array<Transform>* transforms, bool warn) = 0;
    // Before an edit of a track of the old format; row -1: the first selected one. false: the user refused.
    virtual bool ensureNewTrackFormat(int row) = 0;
    virtual void convertTracks(AnimTrack* track) = 0; // null: all

    // ---- Dragging segments, in all selected rows at once
    enum DragMode { NoDrag = 0, DragStart = 1, DragEnd = 2, DragBody = 3 };
    virtual void beginMultiRowDrag(qvEvent& event, SegmentControl& control, int mode, bool extend, bool alt) = 0;
    virtual void continueMultiRowDrag(qvEvent& event, SegmentControl& control, int mode, bool extend, bool alt) = 0;
    virtual void endMultiRowDrag(qvEvent& event, SegmentControl& control, int mode, bool extend, bool alt) = 0;
    virtual void buildSnapPoints(int frame, bool addFrame, bool skipSelected, const SegmentControl* excluded) = 0;
    virtual int snapToMarker(int frame) const = 0;
    // One row's share of such a drag. The frames are those at the mouse-down. `channel` null: a drag of its own; -10000
    // in it: only tells there what would change; else that change is made. Frame -1: by the mouse.
    virtual int dragSegmentStart(SegmentControl& control, int start, int end, int previousEnd, bool linked,
                                 bool allowOverlap, int offset, int frame, bool snap, bool group, int* channel) = 0;
    virtual int dragSegmentEnd(SegmentControl& control, int start, int end, int nextStart, bool linked,
                               bool allowOverlap, int offset, int frame, bool snap, bool group, int* channel) = 0;
    struct SegmentRun {
        SegmentControl *first, *last;
        int firstIndex, lastIndex;
        bool touchesPrevious, touchesNext;
        int previousStart, previousEnd, nextStart, nextEnd;
    };
    virtual int dragSegments(SegmentControl& control, int start, int end, const SegmentRun& run, int offset, bool snap,
                             bool copy, int* channel) = 0;

    // ---- Presets, by name in the folder of their kind. 0, or what failed; -1 also when the user cancels.
    virtual int saveAnimationPreset(const char* name, const char* folder) = 0;
    virtual int loadAnimationPreset(const char* name, const char* folder, bool replace = false) = 0;
    virtual int savePosePreset(Row* row, const char* name) = 0;
    virtual int loadPosePreset(Row* row, const char* name) = 0;
    virtual int savePoseActionPreset(Row* row, const char* name) = 0;
    virtual int loadPoseActionPreset(Row* row, const char* name) = 0;
    virtual int saveTransitionPreset(Row* row, const char* name) = 0;
    virtual int loadTransitionPreset(Row* row, const char* name) = 0;
    virtual int savePathActionPreset(Row* row, const char* name) = 0;
    virtual int loadPathActionPreset(Row* row, const char* name) = 0;
    virtual int renamePreset(const char* folder, const char* oldName, const char* newName) = 0;
    virtual void deletePreset(const char* folder, const char* name, bool ask) = 0;
    virtual void listPresetFiles(const char* folder, Array<String>& names) const = 0;
};
