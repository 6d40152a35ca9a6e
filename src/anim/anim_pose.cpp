#include "anim/anim_pose.h"

#include "anim/anim_globals.h"
#include "anim/anim_track.h"
#include "anim/path_action.h"
#include "anim/pose_arrangement.h"
#include "anim/seeds.h"
#include "modeling/extruded_object.h"
#include "scene/scene.h"

#include <algorithm>

// ---- Settings

void AnimPose::applySettings(const AnimPoseSettings& other)
{
    settings = other;
    for (int* seed : {&settings.shuffleSeed, &settings.randomizeSeed})
        if (!*seed)
            *seed = freshSeed();
    modified = true;
}

void AnimPose::setPathAction(const AnimPathAction& other)
{
    action.copyFrom(other);
    modified = true;
}

void AnimPose::setVis(const AnimVis& other)
{
    vis = other;
    modified = true;
}

void AnimPose::resetSettings(bool)
{
    settings = AnimPoseSettings();
    vis = AnimVis();
    modified = true;
}

void AnimPose::takeSettings(const AnimTrackSegment& other)
{
    if (other.segmentKind() != PoseSegment)
        return;
    const AnimPose& pose = static_cast<const AnimPose&>(other);
    settings = pose.settings;
    action = pose.action;
    vis = pose.vis;
    modified = true;
}

// ---- Evaluation

void AnimPose::update()
{
    static int stamps = 0;
    if (!modified && m_arranged.count() == elements.count())
        return;
    modified = false;
    m_stamp = ++stamps;
    m_arranged = homeStates();
    for (int i = 0; i < elements.count(); i++)
        if (m_arranged[i].placed)
            m_arranged[i].placement = m_arranged[i].placement + elements[i].startOffset;
    m_units = units(m_arranged, false);
    arrange(settings, m_units, m_arranged);
}

int AnimPose::stamp()
{
    update();
    return m_stamp;
}

// Up to version 3 the front of an extruded object lay at z = 0; now its middle does.
static void moveFrontToZero(const AnimElement& element, Placement& placement)
{
    const ObjectX* object = memberAs<ObjectX>(element.target);
    const ObjectXStyle* style = object ? object->style() : nullptr;
    if (!style)
        return;
    const Vec3& turn = placement.rotation;
    const Vec3 shift(0, 0, -style->depth() * placement.scale.z / 2);
    placement.translation += shift * Matrix4().setEulerRotation(turn.x, turn.y, turn.z);
}

Array<AnimState> AnimPose::statesWithoutTweaks(double frame)
{
    update();
    Array<AnimState> states = m_arranged;
    const double share = length > 1 ? std::clamp((frame - frameStart) / (length - 1), 0.0, 1.0) : 1;

    ActionProgress progress;
    for (int i = 0; i < m_units.count; i++)
        progress.shares.append(percentWindow(share, action.startTime, action.endTime));
    const double seconds = (length - 1) / track.scene()->animGlobals()->framesPerSecond();
    progress.seconds = std::max(action.endTime - action.startTime, 0.0) / 100 * seconds;
    act(action, progress, m_units, states);

    for (int i = 0; i < states.count(); i++) {
        if (versionMajor < 4)
            moveFrontToZero(elements[i], states[i].placement);
        if (m_units.unitOf[i] >= 0)
            states[i].opacity = vis.opacity(share);
    }
    return states;
}

Array<AnimState> AnimPose::computeStates(double frame)
{
    Array<AnimState> states = statesWithoutTweaks(frame);
    for (int i = 0; i < states.count(); i++)
        if (states[i].placed)
            states[i].placement = states[i].placement + elements[i].tweak;
    return states;
}

bool AnimPose::cameraState(int element, double, CameraState& out)
{
    if (!elements[element].camera)
        return false;
    out = *elements[element].camera;
    return true;
}

// ---- Placements taken over from the scene

static void takeView(AnimElement& element, DAGNode& node)
{
    if (node.memberType() == CameraMember)
        static_cast<Camera&>(node).getState(element.camera.emplace(), true);
}

void AnimPose::captureCurrentPositions()
{
    track.updateHomes();
    for (const AnimGroup& group : groups)
        if (Group* object = group.groupObject())
            flatten(*object);
    for (AnimElement& element : elements)
        if (DAGNode* node = element.node()) {
            takeView(element, *node);
            track.setStart(element, Placement(node->transform()));
        }
    modified = true;
}

void AnimPose::storePlacement(const Array<AnimState>& states, DAGNode& node, Placement placement)
{
    const int i = elementIndex(node.ref());
    if (i < 0)
        return;
    takeView(elements[i], node);
    if (states[i].placed) {
        placement.setPivot(states[i].placement.origin);
        elements[i].tweak = placement - states[i].placement;
    }
}

void AnimPose::storePlacements(double frame, const Array<SceneMember*>& members, const Array<Transform>* transforms)
{
    track.updateHomes();
    const Array<AnimState> states = statesWithoutTweaks(frame);
    for (int i = 0; i < members.count(); i++) {
        DAGNode* node = dynamic_cast<DAGNode*>(members[i]);
        if (!node)
            continue;
        const Transform& given = transforms ? (*transforms)[i] : node->transform();
        if (node->memberType() != GroupMember) {
            storePlacement(states, *node, Placement(given));
        } else if (const int g = groupIndex(node->ref()); g >= 0) {
            node->transform() = Transform(given);
            flatten(static_cast<Group&>(*node));
            for (const NamedRef& member : groups[g].members)
                if (DAGNode* object = memberAs<DAGNode>(member))
                    storePlacement(states, *object, Placement(object->transform()));
        }
    }
    modified = true; // for the transitions beside it
}

void AnimPose::storeTransform(SceneMember* object, const Transform& transform, SceneX*, bool, bool, bool home)
{
    if (containsObject(object))
        track.storeTransform(object, transform, home);
}

void AnimPose::convertToNewFormat()
{
    if (versionMajor >= 4)
        return;
    track.updateHomes();
    for (AnimElement& element : elements)
        if (const AnimTrack::Home* home = track.home(element.target)) {
            Placement start = home->placement + element.startOffset;
            moveFrontToZero(element, start);
            track.setStart(element, start);
        }
    AnimTrackSegment::convertToNewFormat();
}
