// A transition: the way of the track's objects from the pose before to the pose after.
//
// Each object, or group, has a slot of time within the segment. At the share of the way that it has come by then it
// stands between both poses, moved off the straight line by the path, and turned by the action.
#pragma once

#include "anim/anim_segment.h"
#include "anim/anim_settings.h"

#include <array>

class AnimPose;

class AnimTransition : public AnimTrackSegment
{
public:
    using AnimTrackSegment::AnimTrackSegment;
    SegmentKind segmentKind() const override { return TransitionSegment; }

    void setSequenceParams(const AnimSequenceParams& other);
    void setPath(const AnimPath& other);
    void setPathAction(const AnimPathAction& other);
    void setVis(const AnimVis& other);
    void resetSettings(); // launch order and arch directions, too
    void takeSettings(const AnimTrackSegment& other) override;

    // The order in which selected objects start. An empty one is filled when it is needed.
    void fillLaunchOrder(); // from the selection
    void clearLaunchOrder();
    void reverseLaunchOrder();
    bool toggleArchDirection(const Array<SceneMember*>& objects); // whether any of them is an element

    bool doAutoSmooth = false; // a smooth curve through all poses, in place of the path
    AnimSmoothingParams smoothing;
    AnimSequenceParams sequence;
    AnimPath path;
    AnimPathAction action;
    AnimVis vis;
    Array<NamedRef> launchOrder;

    bool cameraState(int element, double frame, CameraState& out) override;

    Registry& keywordTable() override;
    const char* className() const override { return "AnimTransition"; }

protected:
    Array<AnimState> computeStates(double frame) override;
    Array<CommandEnabler*> records() override;

private:
    // The poses that shape the way. Only the smooth curve looks at the outer ones.
    enum End { Before, From, To, After, EndCount };
    using Weights = std::array<double, EndCount>; // how much each counts at a place of the way

    struct Slot {
        double start, end; // shares of the segment
    };
    struct Progress {
        double time, way; // shares of the slot's time, and of the way made by then
    };

    void findPoses();
    int frameOf(End end) const; // at which the way leaves or reaches that pose
    void update();
    Array<AnimState> statesAt(End end) const;
    Array<int> launchSequence();
    void computeSlots();

    double timeShare(double frame) const;
    Progress progressOf(int slot, double frame) const; // -1: of an element that takes no part
    double frameOfAction(int slot, double share) const;
    Weights weightsAt(double way) const;
    double placeOnPath(double way) const;
    Vec3 archOffset(int unit, double way) const;
    Vec3 unitPlace(int unit, double way) const;
    Vec3 wayFromMiddle(End end, int element) const; // of its unit
    bool turnsAsOne(int unit) const;
    void carryGroups(Array<AnimState>& states, const Array<Progress>& progress) const;
    void faceAhead(Array<AnimState>& states, const Array<Progress>& progress, const Array<double>& shares) const;

    AnimPose* m_poses[EndCount] = {};             // null: none
    std::array<double, 3 * EndCount + 1> m_key{}; // what the rest was computed from
    Array<AnimState> m_ends[EndCount];            // of the own elements in those poses
    AnimUnits m_units, m_slotUnits;
    Array<int> m_firstOfUnit; // its first element
    Array<bool> m_turnsAsOne; // of each unit
    Array<Vec3> m_unitPlaces[EndCount];
    Array<Slot> m_slots;
};
