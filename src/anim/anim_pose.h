// A pose: an arrangement of the track's objects that is held for some frames, while an action may move them.
//
// Home of the object + startOffset, arranged by the settings (pose_arrangement.h), moved by the action
// (path_action.h), and then the tweak: that is where an object stands.
#pragma once

#include "anim/anim_segment.h"
#include "anim/anim_settings.h"

class AnimPose : public AnimTrackSegment
{
public:
    using AnimTrackSegment::AnimTrackSegment;
    SegmentKind segmentKind() const override { return PoseSegment; }

    void applySettings(const AnimPoseSettings& other); // seeds of 0 ask for new ones
    void setPathAction(const AnimPathAction& other);
    void setVis(const AnimVis& other);
    void resetSettings(bool forText); // arrangement and visibility; text has the same defaults
    void takeSettings(const AnimTrackSegment& other) override;

    // The present places of the objects become those that the pose starts from.
    void captureCurrentPositions();
    // Keeps what was moved by hand at that frame: the members' present placements, or those given for them in the same
    // order. A scene group hands its placement on to its objects.
    void storePlacements(double frame, const Array<SceneMember*>& members,
                         const Array<Transform>* transforms = nullptr);
    // For rebuilt text: takes over the pivot and, with `home`, where the object belongs without any animation. The same
    // for all poses of a track, so it may be called for each.
    void storeTransform(SceneMember* object, const Transform& transform, SceneX* scene, bool, bool, bool home = false);

    void convertToNewFormat() override;

    AnimPoseSettings settings;
    AnimPathAction action;
    AnimVis vis;

    bool cameraState(int element, double frame, CameraState& out) override;
    int stamp(); // another one whenever the pose looks different

    Registry& keywordTable() override;
    const char* className() const override { return "AnimPose"; }

protected:
    Array<AnimState> computeStates(double frame) override;
    Array<CommandEnabler*> records() override;

private:
    void update();
    Array<AnimState> statesWithoutTweaks(double frame);
    void storePlacement(const Array<AnimState>& states, DAGNode& node, Placement placement);

    Array<AnimState> m_arranged;
    AnimUnits m_units;
    int m_stamp = 0;
};
