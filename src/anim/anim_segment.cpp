#include "anim/anim_segment.h"

#include "anim/anim_track.h"
#include "scene/object.h"
#include "scene/scene.h"

#include <algorithm>
#include <cmath>

DAGNode* AnimElement::node() const
{
    DAGNode* node = memberAs<DAGNode>(target);
    const int type = node ? node->memberType() : -1;
    return type == ObjectMember || type == LightMember || type == CameraMember ? node : nullptr;
}

bool AnimTrackSegment::isCameraSegment() const
{
    const DAGNode* first = elements.count() ? elements[0].node() : nullptr;
    return first && first->memberType() == CameraMember;
}

void AnimTrackSegment::setFrames(int first, int last)
{
    modified |= frameStart != first || lastFrame() != last;
    frameStart = first;
    length = last - first + 1;
}

void AnimTrackSegment::setDescription(const char* text)
{
    int n = 0;
    for (; *text && n < int(sizeof description) - 1; text++)
        description[n++] = *text == '"' ? '\'' : *text >= 32 && *text <= 126 ? *text : '_';
    description[n] = 0;
}

// ---- Evaluation

Array<AnimState> AnimTrackSegment::states(double frame)
{
    track.updateHomes();
    return computeStates(frame);
}

Array<AnimState> AnimTrackSegment::homeStates() const
{
    Array<AnimState> out;
    out.setCount(elements.count());
    for (int i = 0; i < elements.count(); i++) {
        const DAGNode* node = elements[i].node();
        const AnimTrack::Home* home = node && node->memberType() != CameraMember ? track.home(node->ref(), i) : nullptr;
        if (home)
            out[i] = {true, home->placement};
    }
    return out;
}

AnimUnits AnimTrackSegment::units(const Array<AnimState>& states, bool slots) const
{
    const int n = elements.count();
    const Array<int> groupOf = groupNumbers();
    const auto isHard = [&](int i) { return groupOf[i] >= 0 && groups[groupOf[i]].hard; };
    const auto takesPart = [&](int i) {
        const DAGNode* node = slots ? elements[i].node() : nullptr;
        return states[i].placed || (node && node->memberType() == CameraMember);
    };

    Array<bool> moves; // hard groups move when any of their members does
    moves.setCount(groups.count());
    for (int i = 0; i < n; i++)
        if (isHard(i) && takesPart(i) && elements[i].animated)
            moves[groupOf[i]] = true;

    AnimUnits out;
    Array<int> unitOfGroup;
    unitOfGroup.setCount(groups.count());
    std::fill(unitOfGroup.begin(), unitOfGroup.end(), -1);
    for (int i = 0; i < n; i++) {
        int unit = -1;
        if (takesPart(i) && (isHard(i) ? moves[groupOf[i]] : elements[i].animated)) {
            int& shared = isHard(i) || (slots && groupOf[i] >= 0) ? unitOfGroup[groupOf[i]] : unit;
            if (shared < 0)
                shared = out.count++;
            unit = shared;
        }
        out.unitOf.append(unit);
    }
    return out;
}

// Only what differs is set: an object at rest keeps its exact numbers.
static void place(Transform& transform, const Placement& p)
{
    const auto differ = [](const Vec3& a, const Vec3& b) {
        return std::abs(a.x - b.x) > 1e-9 || std::abs(a.y - b.y) > 1e-9 || std::abs(a.z - b.z) > 1e-9;
    };
    if (differ(transform.translation(), p.translation))
        transform.setTranslation(p.translation);
    if (differ(transform.rotation(), p.rotation))
        transform.setRotation(p.rotation);
    if (differ(transform.scale(), p.scale))
        transform.setScale(p.scale);
}

// Its lens isn't animated.
static void showView(Camera& camera, const CameraState& view)
{
    camera.setState(view, false);
    camera.setOrthoWidth(view.orthoWidth);
}

static void setOpacity(DAGNode* node, const AnimState& state)
{
    if (state.placed && node->memberType() == ObjectMember)
        static_cast<Object*>(node)->setOpacity(state.opacity);
}

void AnimTrackSegment::apply(double frame, bool withVisibility)
{
    track.updateHomes(); // while it can be seen where an object was put
    putUnderGroups();
    const Array<AnimState> states = this->states(frame);
    CameraState view;
    for (int i = 0; i < elements.count(); i++) {
        DAGNode* node = elements[i].node();
        if (!node)
            continue;
        if (states[i].placed)
            place(node->transform(), states[i].placement);
        else if (node->memberType() == CameraMember && cameraState(i, frame, view))
            showView(*static_cast<Camera*>(node), view);
        if (withVisibility)
            setOpacity(node, states[i]);
    }
    renewGroupPivots();
}

void AnimTrackSegment::applyVisibility(double frame)
{
    const Array<AnimState> states = this->states(frame);
    for (int i = 0; i < elements.count(); i++)
        if (DAGNode* node = elements[i].node())
            setOpacity(node, states[i]);
}

// ---- Elements

int AnimTrackSegment::elementIndex(const NamedRef& target, int guess) const
{
    const int n = elements.count();
    for (int k = 0; k < n; k++)
        if (const int i = (guess + k) % n; elements[i].target == target)
            return i;
    return -1;
}

AnimElement* AnimTrackSegment::element(const SceneMember* object)
{
    const int i = object ? elementIndex(object->ref()) : -1;
    return i >= 0 ? &elements[i] : nullptr;
}

void AnimTrackSegment::elementObjects(Array<SceneMember*>& out) const
{
    out.clear();
    for (const AnimElement& element : elements)
        if (DAGNode* node = element.node())
            out.append(node);
}

// What leads the anchor away from its home leads the new object away from its own, which is told in the same
// coordinates: both are letters of one text.
static void followAnchor(AnimElement& element, const Placement& home, const Vec3& origin)
{
    Placement start = home + element.startOffset, tweaked = start + element.tweak, ownHome = home;
    for (Placement* p : {&ownHome, &start, &tweaked})
        p->setPivot(origin);
    element.startOffset = start - ownHome;
    element.tweak = tweaked - start;
}

void AnimTrackSegment::addElement(SceneMember* object, const SceneMember* anchor, bool after)
{
    DAGNode* node = dynamic_cast<DAGNode*>(object);
    if (!node || containsObject(node))
        return;
    const int beside = anchor ? elementIndex(anchor->ref()) : -1;
    AnimElement added;
    added.inherited = track.segment(0) != this;
    if (beside >= 0) {
        added = elements[beside];
        if (const AnimTrack::Home* home = track.home(added.target))
            followAnchor(added, home->placement, node->transform().origin());
    }
    added.target = node->ref();
    added.camera.reset();
    if (node->memberType() == CameraMember)
        static_cast<Camera*>(node)->getState(added.camera.emplace(), true);
    elements.insertAfter(added, beside >= 0 ? beside - !after : after ? elements.count() - 1 : -1);

    if (const AnimGroup* group = beside >= 0 ? groupOf(anchor->ref()) : nullptr)
        joinGroup(group->group, group->hard, added.target);
    modified = true;
}

void AnimTrackSegment::removeElements(const Array<SceneMember*>& objects)
{
    for (const SceneMember* object : objects)
        if (object)
            removeElement(object->ref());
}

bool AnimTrackSegment::removeElement(const NamedRef& target)
{
    const int i = elementIndex(target);
    if (i < 0)
        return false;
    leaveGroup(target);
    elements.removeRange(i, 1);
    return modified = true;
}

void AnimTrackSegment::setAnimated(const Array<SceneMember*>& members, bool on)
{
    for (const NamedRef& target : expand(members)) {
        AnimElement& element = elements[elementIndex(target)];
        element.animated = on;
        element.inherited = false;
        modified = true;
    }
}

void AnimTrackSegment::setInherited(const Array<SceneMember*>& members, bool on)
{
    for (const NamedRef& target : expand(members)) {
        elements[elementIndex(target)].inherited = on;
        modified = true;
    }
}

static bool isSame(const AnimGroup* a, const AnimGroup* b)
{
    return a && b ? a->group == b->group && a->hard == b->hard : a == b;
}

bool AnimTrackSegment::inherit(const AnimTrackSegment& before)
{
    bool changed = false;
    SceneMember* previous = nullptr;
    for (const AnimElement& element : before.elements)
        if (DAGNode* node = element.node()) {
            if (!containsObject(node)) {
                addElement(node, previous, previous);
                changed = true;
            }
            previous = node;
        }

    const Array<int> groupBefore = before.groupNumbers();
    for (int i = 0; i < elements.count(); i++) {
        AnimElement& element = elements[i];
        const int j = element.inherited ? before.elementIndex(element.target, i) : -1;
        if (j < 0)
            continue;
        if (element.animated != before.elements[j].animated) {
            element.animated = before.elements[j].animated;
            changed = true;
        }
        const AnimGroup* wanted = groupBefore[j] >= 0 ? &before.groups[groupBefore[j]] : nullptr;
        if (isSame(groupOf(element.target), wanted))
            continue;
        leaveGroup(element.target);
        if (wanted)
            joinGroup(wanted->group, wanted->hard, element.target);
        changed = true;
    }
    modified |= changed;
    return changed;
}

void AnimTrackSegment::keepOwn(const AnimTrackSegment* before)
{
    const Array<int> own = groupNumbers(), others = before ? before->groupNumbers() : Array<int>();
    const auto groupAt = [](const AnimTrackSegment& segment, int g) { return g < 0 ? nullptr : &segment.groups[g]; };
    for (int i = 0; i < elements.count(); i++) {
        const int j = before ? before->elementIndex(elements[i].target, i) : -1;
        elements[i].inherited &= j >= 0 && elements[i].animated == before->elements[j].animated &&
                                 isSame(groupAt(*this, own[i]), groupAt(*before, others[j]));
    }
}

// ---- Settings

void AnimTrackSegment::resetElementTweaks()
{
    for (AnimElement& element : elements)
        element.tweak = AnimDelta();
    modified = true;
}

void AnimTrackSegment::resetStartTransforms()
{
    track.updateHomes();
    for (AnimElement& element : elements) {
        element.camera.reset();
        if (const AnimTrack::Home* home = track.home(element.target)) {
            Placement start;
            start.origin = home->placement.origin;
            track.setStart(element, start);
        }
    }
    modified = true;
}

// All but the object, and what is only good for its own home
static void takeElement(AnimElement& element, const AnimElement& other)
{
    element.animated = other.animated;
    element.inherited = other.inherited;
    element.reverseArch = other.reverseArch;
    element.tweak = other.tweak;
    element.camera = other.camera;
}

void AnimTrackSegment::takeElementSettings(const AnimTrackSegment& other)
{
    setDescription(other.description);
    const int last = other.elements.count() - 1;
    for (int i = 0; i < elements.count() && last >= 0; i++)
        takeElement(elements[i], other.elements[std::min(i, last)]); // further letters do as the last one
    modified = true;
}

void AnimTrackSegment::capture(int trackType, const AnimTrackSegment& other)
{
    if (&other == this)
        return;
    takeAll(trackType, other);
    track.separateGroups();
}

void AnimTrackSegment::takeAll(int trackType, const AnimTrackSegment& other)
{
    const bool forCamera = trackType == AnimTrack::CameraTrack;
    if (!forCamera || segmentKind() == TransitionSegment)
        takeSettings(other);
    setDescription(other.description);
    if (!forCamera)
        groups.clear();

    const Array<int> otherGroup = other.groupNumbers();
    for (int i = 0; i < elements.count(); i++) {
        AnimElement& element = elements[i];
        int j = other.elementIndex(other.track.scene()->reference(element.target.name()), i);
        if (j < 0)
            j = i;
        if (j >= other.elements.count())
            continue;
        if (forCamera) {
            element.camera = other.elements[j].camera;
            continue;
        }
        takeElement(element, other.elements[j]);
        element.startOffset = other.elements[j].startOffset;
        if (otherGroup[j] >= 0) {
            const AnimGroup& group = other.groups[otherGroup[j]];
            joinGroup(track.scene()->reference(group.group.name()), group.hard, element.target);
        }
    }
    modified = true;
}

void AnimTrackSegment::convertToNewFormat()
{
    if (versionMajor >= 4)
        return;
    versionMajor = 4;
    versionMinor = 0;
    modified = true;
}
