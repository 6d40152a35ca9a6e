#include "anim/anim_track.h"

#include "anim/anim_globals.h"
#include "anim/anim_pose.h"
#include "anim/anim_transition.h"
#include "scene/object.h"
#include "scene/scene.h"

#include <algorithm>
#include <cstdio>
#include <unordered_set>

AnimTrack::AnimTrack(SceneX* scene, const char* name, int type)
    : SceneMember(scene, AnimTrackMember, name), trackType(type)
{
}

AnimTrack::AnimTrack(SceneX* scene, const char* name, AnimTrack& source) : AnimTrack(scene, name)
{
    assign(source);
}

AnimTrack::AnimTrack(SceneX* scene, AnimTrack& source, CopyMode) : SceneMember(scene, source)
{
    assign(source);
}

AnimTrack::~AnimTrack()
{
    segments.clear();
    dropUnusedGroups();
}

void AnimTrack::assign(AnimTrack& other)
{
    trackType = other.trackType;
    vis = other.vis;
    solo = other.solo;
    lock = other.lock;
    selected = other.selected;
    copyFrom(other);
}

void AnimTrack::copyFrom(AnimTrack& other)
{
    if (&other == this)
        return;
    other.updateHomes();
    m_cameras.clear();
    for (const NamedRef& camera : other.m_cameras)
        m_cameras.append(scene()->reference(camera.name()));
    m_homes.clear();
    for (const Home& home : other.m_homes)
        m_homes.append({scene()->reference(home.object.name()), home.placement, {}, {}});

    segments.clear();
    for (const auto& source : other.segments) {
        AnimTrackSegment& copy = *segments[segments.append(makeSegment(source->segmentKind()))];
        copy.frameStart = source->frameStart;
        copy.length = source->length;
        copy.selected = source->selected;
        copy.current = source->current;
        copy.versionMajor = source->versionMajor;
        copy.versionMinor = source->versionMinor;
        for (const AnimElement& element : source->elements)
            copy.elements[copy.elements.addOne()].target = scene()->reference(element.target.name());
        copy.takeAll(ObjectTrack, *source);
    }
    separateGroups();
    dropUnusedGroups();
}

void AnimTrack::remapObjects(const AnimTrack*, const Array<SceneMember*>& oldObjects,
                             const Array<SceneMember*>& newObjects)
{
    // Whether the reference stays
    const auto remap = [&](NamedRef& reference) {
        const int i = oldObjects.indexOf(static_cast<SceneMember*>(reference.get()));
        if (i < 0 || !oldObjects[i])
            return true;
        if (i >= newObjects.count() || !newObjects[i])
            return false;
        reference = newObjects[i]->ref();
        return true;
    };
    const auto remapAll = [&](auto& list, auto referenceOf) {
        for (int i = list.count() - 1; i >= 0; i--)
            if (!remap(referenceOf(list[i])))
                list.removeRange(i, 1);
    };
    const auto self = [](NamedRef& reference) -> NamedRef& { return reference; };
    remapAll(m_homes, [](Home& home) -> NamedRef& { return home.object; });
    for (Home& home : m_homes)
        home.parentWorld.reset(); // the copies may hang elsewhere
    remapAll(m_cameras, self);
    for (const auto& segment : segments) {
        remapAll(segment->elements, [](AnimElement& element) -> NamedRef& { return element.target; });
        for (AnimGroup& group : segment->groups)
            remapAll(group.members, self);
        if (segment->segmentKind() == TransitionSegment)
            remapAll(static_cast<AnimTransition&>(*segment).launchOrder, self);
        segment->modified = true;
    }
}

// ---- Objects

void AnimTrack::associatedObjects(Array<SceneMember*>& out) const
{
    out.clear();
    for (int i = 0; i < m_homes.count(); i++)
        if (SceneMember* object = associatedObject(i))
            out.append(object);
}

SceneMember* AnimTrack::associatedObject(int i) const
{
    return i >= 0 && i < m_homes.count() ? memberAs<DAGNode>(m_homes[i].object) : nullptr;
}

AnimTrack::Home AnimTrack::newHome(const SceneMember& object)
{
    Home home{object.ref(), {}, {}, {}};
    if (DAGNode* node = memberAs<DAGNode>(home.object)) {
        home.placement = Placement(node->transform());
        updateHome(home, *node, home.placement.origin);
    }
    return home;
}

void AnimTrack::setAssociatedObjects(const Array<SceneMember*>& objects)
{
    Array<Home> homes;
    for (const SceneMember* object : objects)
        if (object) {
            const Home* held = home(object->ref());
            homes.append(held ? *held : newHome(*object));
        }
    m_homes = std::move(homes);
    markAll();
}

void AnimTrack::insertAssociatedObjects(const Array<SceneMember*>& objects, const SceneMember* anchor, bool after)
{
    const Home* beside = anchor ? home(anchor->ref()) : nullptr;
    int i = beside ? int(beside - m_homes.begin()) - !after : m_homes.count() - 1;
    for (const SceneMember* object : objects)
        if (object && !home(object->ref()))
            m_homes.insertAfter(newHome(*object), i++);
    markAll();
}

void AnimTrack::removeAssociatedObject(int i)
{
    if (i < 0 || i >= m_homes.count())
        return;
    m_homes.removeRange(i, 1);
    markAll();
}

bool AnimTrack::containsObject(const SceneMember* object) const
{
    return object &&
           std::any_of(m_homes.begin(), m_homes.end(), [&](const Home& home) { return home.object == object->ref(); });
}

void AnimTrack::removeObject(const NamedRef& object)
{
    const NamedRef name = object; // it may lie in a list that changes
    for (const auto& segment : segments) {
        if (!segment->removeElement(name))
            continue;
        if (segment->segmentKind() == TransitionSegment)
            static_cast<AnimTransition&>(*segment).clearLaunchOrder();
    }
    for (int i = m_homes.count() - 1; i >= 0; i--)
        if (m_homes[i].object == name)
            removeAssociatedObject(i);
}

AnimTrack::Damage AnimTrack::mendObjects()
{
    Damage damage;
    const auto keepFirst = [&](auto& list, auto name) {
        std::unordered_set<const RegistryEntry*> found;
        for (int i = 0; i < list.count(); i++)
            if (const NamedRef& reference = list[i].*name; !found.insert(reference.entry()).second) {
                if (const Object* object = memberAs<Object>(reference))
                    damage.doubled = object;
                list.removeRange(i--, 1);
                markAll();
            }
    };
    keepFirst(m_homes, &Home::object);
    for (const auto& segment : segments)
        keepFirst(segment->elements, &AnimElement::target);
    for (int i = m_homes.count() - 1; i >= 0; i--)
        if (const SceneMember* object = associatedObject(i); !object || object->memberType() == GroupMember) {
            removeObject(m_homes[i].object);
            damage.hasEmptySlot = true;
        }
    return damage;
}

void AnimTrack::cameraObjects(Array<SceneMember*>& out) const
{
    out.clear();
    for (const NamedRef& camera : m_cameras)
        if (SceneMember* member = memberAs<Camera>(camera))
            out.append(member);
}

void AnimTrack::setCameraList(const Array<SceneMember*>& cameras)
{
    m_cameras.clear();
    for (const SceneMember* camera : cameras)
        if (camera)
            m_cameras.append(camera->ref());
}

// ---- Homes

AnimTrack::Home* AnimTrack::home(const NamedRef& object, int guess)
{
    const int n = m_homes.count();
    for (int k = 0; k < n; k++)
        if (Home& home = m_homes[(guess + k) % n]; home.object == object)
            return &home;
    return nullptr;
}

std::vector<Placement> AnimTrack::placements(const Home& home) const
{
    std::vector<Placement> all = {home.placement};
    for (const auto& segment : segments) {
        if (segment->segmentKind() != PoseSegment)
            continue;
        const int i = segment->elementIndex(home.object, int(&home - &m_homes[0]));
        all.push_back(home.placement + (i < 0 ? AnimDelta() : segment->elements[i].startOffset));
        all.push_back(all.back() + (i < 0 ? AnimDelta() : segment->elements[i].tweak));
    }
    return all;
}

void AnimTrack::setPlacements(Home& home, const std::vector<Placement>& placements)
{
    auto next = placements.begin();
    home.placement = *next++;
    for (const auto& segment : segments) {
        if (segment->segmentKind() != PoseSegment)
            continue;
        const Placement &start = *next++, &tweaked = *next++;
        const int i = segment->elementIndex(home.object, int(&home - &m_homes[0]));
        if (i < 0)
            continue;
        segment->elements[i].startOffset = start - home.placement;
        segment->elements[i].tweak = tweaked - start;
        segment->modified = true;
    }
}

// Changes a home and, in the same way, all placements that poses derive from it.
template <class Change>
void AnimTrack::changeHome(Home& home, Change change)
{
    std::vector<Placement> all = placements(home);
    for (Placement& placement : all)
        change(placement);
    setPlacements(home, all);
}

void AnimTrack::updateHome(Home& home, DAGNode& node, const Vec3& pivot)
{
    if (pivot != home.placement.origin)
        changeHome(home, [&](Placement& p) { p.setPivot(pivot); });

    DAGNode* parent = parentOf(node);
    if (!parent)
        return;
    const Matrix4 world = parent->worldMatrix();
    if (home.parentWorld && !(home.parent == parent->ref())) {
        Matrix4 toParent = world;
        const bool flat = toParent.invert(); // such a node has no inverse: the placement stays
        const Matrix4 way = *home.parentWorld * toParent;
        if (!flat && !way.isIdentity())
            changeHome(home, [&](Placement& p) { p.multiply(way); });
    }
    home.parent = parent->ref();
    home.parentWorld = world;
}

void AnimTrack::updateHomes()
{
    for (Home& home : m_homes)
        if (DAGNode* node = memberAs<DAGNode>(home.object))
            updateHome(home, *node, node->transform().origin());
}

void AnimTrack::setStart(AnimElement& element, const Placement& placement)
{
    Home* home = this->home(element.target);
    if (!home)
        return;
    Placement start = placement;
    start.setPivot(home->placement.origin);
    const auto isPose = [](const auto& segment) { return segment->segmentKind() == PoseSegment; };
    if (std::count_if(segments.begin(), segments.end(), isPose) == 1)
        home->placement = start;
    element.startOffset = start - home->placement;
}

void AnimTrack::storeTransform(const SceneMember* object, const Transform& transform, bool whole)
{
    Home* home = this->home(object->ref());
    DAGNode* node = home ? memberAs<DAGNode>(home->object) : nullptr;
    if (!node)
        return;
    updateHome(*home, *node, transform.origin());
    if (!whole)
        return;
    home->placement = Placement(transform);
    AnimPose* pose = poseAt(scene()->animGlobals()->currFrame());
    if (const AnimElement* element = pose ? pose->element(object) : nullptr)
        home->placement = home->placement - element->tweak - element->startOffset;
    markAll();
}

AnimTrack::Home* AnimTrack::updatedHome(const SceneMember* object)
{
    Home* home = object ? this->home(object->ref()) : nullptr;
    if (DAGNode* node = home ? memberAs<DAGNode>(home->object) : nullptr)
        updateHome(*home, *node, node->transform().origin());
    return home;
}

bool AnimTrack::restPlacement(const SceneMember* object, Placement& out)
{
    const Home* home = updatedHome(object);
    if (!home)
        return false;
    out = home->placement;
    AnimPose* pose = poseAt(scene()->animGlobals()->currFrame());
    if (const AnimElement* element = pose ? pose->element(object) : nullptr)
        out = out + element->startOffset + element->tweak;
    return true;
}

void AnimTrack::setRestPlacement(const SceneMember* object, Placement placement)
{
    AnimPose* pose = poseAt(scene()->animGlobals()->currFrame());
    Home* home = updatedHome(object);
    if (!home)
        return;
    placement.setPivot(home->placement.origin);
    if (AnimElement* element = pose ? pose->element(object) : nullptr)
        element->tweak = placement - (home->placement + element->startOffset);
    else
        home->placement = placement;
}

// ---- Scene groups

DAGNode* AnimTrack::parentOf(const DAGNode& node) const
{
    const auto isMadeByTrack = [&](const DAGNode& group) { // an object from another track may still be in one of its
        const Array<SceneMember*>& tracks = scene()->members(AnimTrackMember);
        const auto has = [&](const SceneMember* track) {
            return static_cast<const AnimTrack*>(track)->m_sceneGroups.indexOf(group.ref()) >= 0;
        };
        return has(this) || std::any_of(tracks.begin(), tracks.end(), has);
    };
    DAGNode* parent = node.parent();
    while (parent && parent->memberType() == GroupMember && isMadeByTrack(*parent))
        parent = parent->parent();
    return parent;
}

void AnimTrack::rememberGroup(const NamedRef& sceneGroup)
{
    if (m_sceneGroups.indexOf(sceneGroup) < 0)
        m_sceneGroups.append(sceneGroup);
}

void AnimTrack::renameGroup(NamedRef oldName, const NamedRef& newName)
{
    for (const auto& segment : segments)
        if (const int g = segment->groupIndex(oldName); g >= 0)
            segment->groups[g].group = newName;
    if (const int i = m_sceneGroups.indexOf(oldName); i >= 0)
        m_sceneGroups[i] = newName;
}

void AnimTrack::separateGroups()
{
    for (int i = 0; i < m_sceneGroups.count(); i++) {
        const auto isTaken = [&](const SceneMember* track) {
            return track != this && static_cast<const AnimTrack*>(track)->m_sceneGroups.indexOf(m_sceneGroups[i]) >= 0;
        };
        const Array<SceneMember*>& tracks = scene()->members(AnimTrackMember);
        if (std::none_of(tracks.begin(), tracks.end(), isTaken))
            continue;
        char name[256];
        std::snprintf(name, sizeof name, "%s", m_sceneGroups[i].name());
        scene()->uniqueName(name);
        renameGroup(m_sceneGroups[i], scene()->reference(name));
    }
}

void AnimTrack::makeSceneGroup(const NamedRef& name, DAGNode& parent)
{
    Group* group = new Group(scene(), name.name());
    group->attach(parent.name());
    renameGroup(name, group->ref()); // another member may have had the name
}

void AnimTrack::dropUnusedGroups()
{
    for (int i = m_sceneGroups.count() - 1; i >= 0; i--) {
        const auto names = [&](const auto& segment) { return segment->groupIndex(m_sceneGroups[i]) >= 0; };
        if (std::any_of(segments.begin(), segments.end(), names))
            continue;
        delete memberAs<Group>(m_sceneGroups[i]);
        m_sceneGroups.removeRange(i, 1);
    }
}

void AnimTrack::tidyGroups()
{
    for (const auto& segment : segments)
        for (int g = segment->groups.count() - 1; g >= 0; g--) {
            const Array<NamedRef>& members = segment->groups[g].members;
            if (std::none_of(members.begin(), members.end(), [&](const NamedRef& member) { return home(member); }))
                segment->groups.removeRange(g, 1);
        }
    dropUnusedGroups();
}

Array<NamedRef> AnimTrack::groupMembers(const NamedRef& sceneGroup) const
{
    for (const auto& segment : segments)
        if (const int g = segment->groupIndex(sceneGroup); g >= 0)
            return segment->groups[g].members;
    return Array<NamedRef>();
}

// ---- Segments

std::unique_ptr<AnimTrackSegment> AnimTrack::makeSegment(int kind)
{
    if (kind == PoseSegment)
        return std::make_unique<AnimPose>(*this);
    return std::make_unique<AnimTransition>(*this);
}

AnimTrackSegment* AnimTrack::segment(int i) const
{
    return i >= 0 && i < segments.count() ? segments[i].get() : nullptr;
}

AnimTrackSegment* AnimTrack::segmentAtFrame(int frame, int* index) const
{
    int found = -1;
    for (int i = segments.count() - 1; i >= 0; i--)
        if (segments[i]->frameStart <= frame && frame <= segments[i]->lastFrame())
            found = i;
    if (index)
        *index = found;
    return segment(found);
}

AnimTrackSegment* AnimTrack::findSegment(int frame, bool backward, int* index, const AnimTrackSegment* excluded) const
{
    int holding = -1, before = -1, after = -1;
    for (int i = 0; i < segments.count(); i++) {
        const AnimTrackSegment& s = *segments[i];
        if (&s == excluded)
            continue;
        if (s.frameStart <= frame && frame <= s.lastFrame())
            holding = holding < 0 ? i : holding;
        else if (s.lastFrame() < frame)
            before = before < 0 || s.lastFrame() >= segments[before]->lastFrame() ? i : before;
        if (s.frameStart > frame || (s.frameStart == frame && !s.length))
            after = after < 0 ? i : after;
    }
    const int found = holding >= 0 ? holding : backward ? before : after;
    if (index)
        *index = found;
    return segment(found);
}

int AnimTrack::insertSegment(const Array<SceneMember*>& objects, const Array<SceneMember*>& cameras, int kind,
                             int first, int last)
{
    if (kind == PoseSegment && segmentAtFrame(first))
        return -1;
    std::unique_ptr<AnimTrackSegment> made = makeSegment(kind);
    made->frameStart = first;
    made->length = std::max(last - first + 1, kind == PoseSegment ? 1 : 0);
    if (segments.count()) { // else its objects would stand in another depth than at the other poses
        made->versionMajor = segments[0]->versionMajor;
        made->versionMinor = segments[0]->versionMinor;
    }
    int i = 0;
    for (; i < segments.count(); i++) {
        const AnimTrackSegment& other = *segments[i];
        if (other.frameStart > first || (other.frameStart == first && !made->length))
            break;
    }
    for (const auto& other : segments)
        if (other->frameStart > first)
            made->length = std::min(made->length, other->frameStart - first);
    segments.insertAfter(std::move(made), i - 1);
    for (const Array<SceneMember*>* list : {&objects, &cameras})
        for (SceneMember* member : *list)
            segments[i]->addElement(member, nullptr, true);
    markModified(i);
    return i;
}

void AnimTrack::deleteSegment(int i)
{
    if (!segment(i))
        return;
    markModified(i);
    segments.removeRange(i, 1);
    dropUnusedGroups();
}

void AnimTrack::markAll()
{
    for (const auto& segment : segments)
        segment->modified = true;
}

void AnimTrack::markModified(int i)
{
    Array<int> marked;
    for (int k = 0; k < segments.count(); k++)
        if (i < 0 ? segments[k]->modified : k == i)
            marked.append(k);
    for (int k : marked) {
        segments[k]->modified = true;
        for (int beside : {k - 1, k + 1})
            if (AnimTrackSegment* s = segment(beside); s && s->segmentKind() == TransitionSegment)
                s->modified = true;
    }
}

// What starts together in a transition is arranged by the pose behind it as by the pose before.
const AnimTrackSegment* AnimTrack::inheritedBy(int i) const
{
    const bool isPose = segments[i]->segmentKind() == PoseSegment;
    do
        i--;
    while (isPose && i >= 0 && segments[i]->segmentKind() == TransitionSegment);
    return segment(i);
}

void AnimTrack::propagateSegments(int from)
{
    for (int i = std::max(from, 0) + 1; i < segments.count(); i++) {
        const AnimTrackSegment* before = inheritedBy(i);
        const bool changed = before && segments[i]->inherit(*before);
        if (!changed && segments[i]->segmentKind() == PoseSegment)
            break;
    }
}

void AnimTrack::settleCopy(int i)
{
    for (AnimElement& element : segments[i]->elements)
        element.inherited = true;
    for (; i < segments.count(); i++)
        segments[i]->keepOwn(inheritedBy(i));
    dropUnusedGroups();
}

bool AnimTrack::isOldFormat() const
{
    return segments.count() && segments[0]->versionMajor <= 3;
}

bool AnimTrack::hasPoseTweaks() const
{
    for (const auto& segment : segments)
        if (segment->segmentKind() == PoseSegment)
            for (const AnimElement& element : segment->elements)
                if (!element.tweak.isIdentity())
                    return true;
    return false;
}

AnimPose* AnimTrack::poseBeside(const AnimTrackSegment* segment, int step) const
{
    int i = 0;
    while (i < segments.count() && segments[i].get() != segment)
        i++;
    do
        i += step;
    while (this->segment(i) && this->segment(i)->segmentKind() != PoseSegment);
    return static_cast<AnimPose*>(this->segment(i));
}

AnimPose* AnimTrack::poseAt(double frame) const
{
    AnimPose* nearest = nullptr;
    for (const auto& segment : segments)
        if (segment->segmentKind() == PoseSegment && (!nearest || segment->frameStart <= frame))
            nearest = static_cast<AnimPose*>(segment.get());
    return nearest;
}

// ---- Evaluation

AnimTrackSegment* AnimTrack::shownSegment(double& frame) const
{
    AnimTrackSegment* before = nullptr;
    for (const auto& segment : segments)
        if (segment->segmentKind() == PoseSegment && segment->frameStart <= frame && frame <= segment->lastFrame())
            return segment.get();
    for (const auto& segment : segments) { // motion runs on between whole frames
        if (segment->segmentKind() == TransitionSegment && segment->frameStart - 1 < frame &&
            frame < segment->lastFrame() + 1)
            return segment.get();
        if (segment->lastFrame() < frame && (!before || segment->lastFrame() >= before->lastFrame()))
            before = segment.get();
    }
    if (before)
        frame = before->lastFrame();
    else if (segments.count())
        frame = segments[0]->frameStart;
    return before ? before : segment(0);
}

void AnimTrack::evaluateAt(double frame, bool visibilityOnly)
{
    if (AnimTrackSegment* segment = shownSegment(frame)) {
        visibilityOnly ? segment->applyVisibility(frame) : segment->apply(frame);
        return;
    }
    for (const Home& home : m_homes)
        if (Object* object = memberAs<Object>(home.object))
            object->setOpacity(1);
}

bool AnimTrack::placementAt(double frame, const SceneMember* object, Placement& out)
{
    AnimTrackSegment* segment = shownSegment(frame);
    const int i = segment && object ? segment->elementIndex(object->ref()) : -1;
    if (i < 0)
        return false;
    const AnimState state = segment->states(frame)[i];
    out = state.placement;
    return state.placed;
}

bool AnimTrack::cameraAt(double frame, CameraState& out)
{
    AnimTrackSegment* segment = shownSegment(frame);
    for (int i = 0; segment && i < segment->elements.count(); i++)
        if (memberAs<Camera>(segment->elements[i].target))
            return segment->cameraState(i, frame, out);
    return false;
}
