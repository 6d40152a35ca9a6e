// The segments of an animation track: poses, which hold an arrangement, and transitions, which lead from pose to pose.
//
// Each segment has one element for each object of its track. Where an object starts from is the track's business
// (AnimTrack, its homes); the elements only hold what a segment adds to that. Evaluation depends on nothing but the
// frame, so frames may be asked for in any order.
#pragma once

#include "anim/anim_units.h"
#include "core/text.h"
#include "scene/camera.h"

#include <optional>

class AnimTrack;

enum SegmentKind { PoseSegment = 0, TransitionSegment = 1 };

struct AnimElement {
    DAGNode* node() const; // the living object, light or camera, else null

    NamedRef target;
    bool animated = true;     // whether the segment's settings move it
    bool inherited = true;    // it takes `animated` and its group from the segment before
    bool reverseArch = false; // of a transition
    // Of a pose:
    AnimDelta startOffset; // from the home of the object to where this pose starts from
    AnimDelta tweak;       // made by hand at this pose
    std::optional<CameraState> camera;
};

// Objects that go together: a hard group is arranged and moved as one, the members of a soft one only start together.
struct AnimGroup {
    Group* groupObject() const { return memberAs<Group>(group); } // the scene group above the members, if it is made

    NamedRef group;
    bool hard = false;
    Array<NamedRef> members;
};

class AnimTrackSegment : public CommandEnabler
{
public:
    explicit AnimTrackSegment(AnimTrack& track) : track(track) {}

    virtual SegmentKind segmentKind() const = 0;
    int lastFrame() const { return frameStart + length - 1; }
    void setFrames(int first, int last); // a transition may have none: last is first - 1
    bool isCameraSegment() const;
    void setDescription(const char* text); // printable characters, without double quotes

    // Puts the objects where they are at that frame. (The track tells which segment to ask for which frame.)
    void apply(double frame, bool withVisibility = true);
    void applyVisibility(double frame); // the opacity alone

    // Elements. Lists of members may hold scene groups, which stand for their objects.
    bool containsObject(const SceneMember* object) const { return object && elementIndex(object->ref()) >= 0; }
    AnimElement* element(const SceneMember* object); // null: none. Good until elements are added or removed
    int elementIndex(const NamedRef& target, int guess = 0) const; // -1: none. Begins its search at the guess
    void elementObjects(Array<SceneMember*>& out) const;
    // Unless there is one: next to the anchor's element, else at the end or in front. It goes where the anchor goes.
    void addElement(SceneMember* object, const SceneMember* anchor, bool after);
    void removeElements(const Array<SceneMember*>& objects);
    bool removeElement(const NamedRef& target);                    // false: there is none
    void setAnimated(const Array<SceneMember*>& members, bool on); // they then don't follow the segment before
    void setInherited(const Array<SceneMember*>& members, bool on);

    // Groups (anim_groups.cpp). An object is in one at most.
    AnimGroup* groupOf(const NamedRef& target);               // null: none
    void elementGroupObjects(Array<SceneMember*>& out) const; // the scene groups
    void groupNames(Array<String>& out) const;
    // One line for each element, group and member: four characters (i inherited, a animated, n member, s selected, or
    // blanks), then the name; "*" marks a hard group, "( … )" what is inherited.
    void structureLines(Array<String>& out) const;
    // Makes a group. A single group that the segment has only becomes hard or soft. Null when none is an element.
    AnimGroup* groupObjects(SceneX* scene, const char* name, const Array<SceneMember*>& members, bool hard);
    // Groups the letters of a text: 0 all in one, 1 by paragraph, 2 by line, 3 by word, 4 not at all.
    void groupTextBy(int mode, SceneMember* letter);
    void makeIndependent(const Array<SceneMember*>& members);
    int setGroupMembers(SceneMember* sceneGroup, const Array<SceneMember*>& objects); // adds them; -1: no such group
    void ensureGroups(); // makes the scene groups that are missing

    // Settings
    void resetElementTweaks();
    void resetStartTransforms(); // to the object's own coordinates; cameras forget their view
    virtual void takeSettings(const AnimTrackSegment& other) = 0; // of the same kind, else nothing
    void takeElementSettings(const AnimTrackSegment& other);      // by position; starting placements stay
    void capture(int trackType, const AnimTrackSegment& other);   // everything but the frames
    // Segments up to version 3 place extruded objects by their front. The picture stays as it is.
    virtual void convertToNewFormat();

    AnimTrack& track;
    int frameStart = 0, length = 1; // a transition may have length 0
    char description[256] = "";
    bool selected = false, current = false;
    bool modified = true; // what it keeps from its settings is computed again
    int versionMajor = 4, versionMinor = 0;
    Array<AnimElement> elements;
    Array<AnimGroup> groups;

    // What apply() sets: the states of all elements, and the view of a camera.
    Array<AnimState> states(double frame);
    virtual bool cameraState(int element, double frame, CameraState& out) = 0; // false: the camera stays as it is

    // Text (anim_text.cpp)
    int write(CommandIO& io) override;

protected:
    virtual Array<AnimState> computeStates(double frame) = 0; // the track's homes are up to date
    // What is moved as one; or, with `slots`, what starts together: soft groups and cameras count, too.
    AnimUnits units(const Array<AnimState>& states, bool slots) const;
    Array<AnimState> homeStates() const;                              // where the objects are without any animation
    Array<NamedRef> expand(const Array<SceneMember*>& members) const; // elements alone, groups replaced by theirs
    int groupIndex(const NamedRef& sceneGroup) const;                 // -1: it isn't one of the segment's
    static void flatten(Group& group);                                // hands its placement on to what stands under it

    static void addSegmentKeywords(Registry& table);
    virtual Array<CommandEnabler*> records() = 0; // the settings that are blocks of the text

private:
    friend class AnimTrack;

    void takeAll(int trackType, const AnimTrackSegment& other);
    Array<int> groupNumbers() const; // of each element; -1: none
    AnimGroup& joinGroup(NamedRef sceneGroup, bool hard, const NamedRef& target);
    void leaveGroup(const NamedRef& target);
    bool inherit(const AnimTrackSegment& before); // whether anything changed
    void keepOwn(const AnimTrackSegment* before); // what isn't as in the one before (null: none) stops following it
    void putUnderGroups();
    void renewGroupPivots();
};
