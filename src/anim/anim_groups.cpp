// The groups of a segment: objects that go together in it, under a scene group that the user can select.
//
// A scene group has no placement of its own, so an object stands in the same place with and without it. The same group
// may serve several segments with other members; each segment puts its objects under theirs when it is applied.
#include "anim/anim_track.h"
#include "core/feedback.h"
#include "modeling/character_profile.h"
#include "scene/scene.h"

#include <cstdio>

// ---- Lookup

Array<int> AnimTrackSegment::groupNumbers() const
{
    Array<int> out;
    out.setCount(elements.count());
    std::fill(out.begin(), out.end(), -1);
    for (int g = 0, i = -1; g < groups.count(); g++)
        for (const NamedRef& member : groups[g].members)
            if (i = elementIndex(member, i + 1); i >= 0)
                out[i] = g;
    return out;
}

AnimGroup* AnimTrackSegment::groupOf(const NamedRef& target)
{
    for (AnimGroup& group : groups)
        if (group.members.indexOf(target) >= 0)
            return &group;
    return nullptr;
}

int AnimTrackSegment::groupIndex(const NamedRef& sceneGroup) const
{
    for (int i = 0; i < groups.count(); i++)
        if (groups[i].group == sceneGroup)
            return i;
    return -1;
}

// Objects and what groups hold, of any depth
static void collectObjects(const DAGNode& group, Array<NamedRef>& out)
{
    for (int i = 0; i < group.childCount(); i++)
        if (const DAGNode* node = group.child(i)) {
            if (node->memberType() == GroupMember)
                collectObjects(*node, out);
            else
                out.append(node->ref());
        }
}

Array<NamedRef> AnimTrackSegment::expand(const Array<SceneMember*>& members) const
{
    Array<NamedRef> all, out;
    for (const SceneMember* member : members) {
        if (!member)
            continue;
        if (member->memberType() != GroupMember)
            all.append(member->ref());
        else if (const int g = groupIndex(member->ref()); g >= 0)
            all.appendArray(groups[g].members);
        else if (const auto& group = static_cast<const Group&>(*member); group.childCount())
            collectObjects(group, all);
        else // it is another segment's
            all.appendArray(track.groupMembers(member->ref()));
    }
    for (const NamedRef& target : all)
        if (elementIndex(target) >= 0 && out.indexOf(target) < 0)
            out.append(target);
    return out;
}

void AnimTrackSegment::elementGroupObjects(Array<SceneMember*>& out) const
{
    out.clear();
    for (const AnimGroup& group : groups)
        if (Group* object = group.groupObject())
            out.append(object);
}

void AnimTrackSegment::groupNames(Array<String>& out) const
{
    out.clear();
    for (const AnimGroup& group : groups)
        out.append(group.group.name());
}

void AnimTrackSegment::structureLines(Array<String>& out) const
{
    out.clear();
    const Array<int> groupOf = groupNumbers();
    const auto add = [&](const AnimElement& element, const NamedRef& shown, bool isMember, bool hard) {
        const SceneMember* member = static_cast<SceneMember*>(shown.get());
        const char flags[] = {element.inherited ? 'i' : ' ', element.animated ? 'a' : ' ', isMember ? 'n' : ' ',
                              member && member->isSelected() ? 's' : ' '};
        String text(flags, sizeof flags);
        const bool bracketed = element.inherited && !isMember;
        text.append(bracketed ? "( " : "");
        text.append(hard ? "*" : "");
        text.append(shown.name());
        text.append(bracketed ? " )" : "");
        out.append(text);
    };
    for (int i = 0; i < elements.count(); i++) {
        const int g = groupOf[i];
        if (g < 0) {
            add(elements[i], elements[i].target, false, false);
        } else if (groupOf.indexOf(g) == i) { // its first member
            add(elements[i], groups[g].group, false, groups[g].hard);
            for (int j = i; j < elements.count(); j++)
                if (groupOf[j] == g)
                    add(elements[j], elements[j].target, true, false);
        }
    }
}

// ---- Changes

AnimGroup& AnimTrackSegment::joinGroup(NamedRef sceneGroup, bool hard, const NamedRef& target)
{
    leaveGroup(target);
    int g = groupIndex(sceneGroup);
    if (g < 0) {
        g = groups.addOne();
        groups[g].group = sceneGroup;
        track.rememberGroup(sceneGroup);
    }
    groups[g].hard = hard;
    groups[g].members.append(target);
    modified = true;
    return groups[g];
}

void AnimTrackSegment::leaveGroup(const NamedRef& target)
{
    for (int g = groups.count() - 1; g >= 0; g--) {
        Array<NamedRef>& members = groups[g].members;
        if (const int i = members.indexOf(target); i >= 0) {
            members.removeRange(i, 1);
            modified = true;
        }
        if (!members.count())
            groups.removeRange(g, 1);
    }
}

AnimGroup* AnimTrackSegment::groupObjects(SceneX* scene, const char* name, const Array<SceneMember*>& members,
                                          bool hard)
{
    const int held = members.count() == 1 && members[0] ? groupIndex(members[0]->ref()) : -1;
    if (held >= 0) {
        groups[held].hard = hard;
        modified = true;
        beep();
        return &groups[held];
    }
    AnimGroup* group = nullptr;
    for (const NamedRef& target : expand(members)) {
        group = &joinGroup(scene->reference(name), hard, target);
        elements[elementIndex(target)].inherited = false;
    }
    ensureGroups();
    return group;
}

void AnimTrackSegment::groupTextBy(int mode, SceneMember* letter)
{
    const ProfileT* profile = characterProfile(letter);
    const TextBlock* text = profile ? profile->textBlock() : nullptr;
    if (!text)
        return;
    Array<SceneMember*> letters, group;
    text->collectCharObjects(letters);
    makeIndependent(letters);

    const auto makeGroup = [&](const Array<SceneMember*>& members) {
        char name[256];
        std::snprintf(name, sizeof name, "%.240s Group ", text->name());
        track.scene()->uniqueName(name);
        groupObjects(track.scene(), name, members, segmentKind() == PoseSegment);
    };
    const auto makeGroups = [&](bool (TextBlock::*next)(Array<SceneMember*>&) const) {
        while ((text->*next)(group))
            makeGroup(group);
    };
    switch (mode) {
    case 0:
        makeGroup(letters);
        break;
    case 1:
        makeGroups(&TextBlock::nextLineGroup);
        break;
    case 2:
        makeGroups(&TextBlock::nextLayoutLineGroup);
        break;
    case 3:
        makeGroups(&TextBlock::nextWordGroup);
        break;
    }
}

void AnimTrackSegment::makeIndependent(const Array<SceneMember*>& members)
{
    for (const NamedRef& target : expand(members)) {
        leaveGroup(target);
        elements[elementIndex(target)].inherited = false;
    }
}

int AnimTrackSegment::setGroupMembers(SceneMember* sceneGroup, const Array<SceneMember*>& objects)
{
    const int g = sceneGroup ? groupIndex(sceneGroup->ref()) : -1;
    if (g < 0)
        return -1;
    const bool hard = groups[g].hard;
    for (const NamedRef& target : expand(objects))
        if (groups[groupIndex(sceneGroup->ref())].members.indexOf(target) < 0) {
            joinGroup(sceneGroup->ref(), hard, target);
            elements[elementIndex(target)].inherited = false;
        }
    return 0;
}

// ---- In the hierarchy

static bool isBelow(const DAGNode* node, const DAGNode* above)
{
    while (node && node != above)
        node = node->parent();
    return node;
}

static void putUnder(DAGNode& node, DAGNode* parent) // its own placement stays
{
    if (parent && node.parent() != parent && !isBelow(parent, &node))
        node.attach(parent->name());
}

// A group stands where its first member stood, and follows it to other nodes.
void AnimTrackSegment::ensureGroups()
{
    for (int g = 0; g < groups.count(); g++) {
        DAGNode* first = nullptr;
        for (int i = 0; i < groups[g].members.count() && !first; i++)
            first = memberAs<DAGNode>(groups[g].members[i]);
        DAGNode* parent = first ? track.parentOf(*first) : nullptr;
        if (Group* held = groups[g].groupObject())
            putUnder(*held, parent);
        else if (parent)
            track.makeSceneGroup(groups[g].group, *parent);
    }
}

void AnimTrackSegment::flatten(Group& group)
{
    Transform& transform = group.transform();
    if (transform.translation() == Vec3() && transform.rotation() == Vec3() && transform.scale() == Vec3(1, 1, 1))
        return;
    const Matrix4 matrix = transform.matrix();
    for (int i = 0; i < group.childCount(); i++)
        if (DAGNode* node = group.child(i)) {
            Transform& place = node->transform();
            place.setMatrix(place.matrix() * matrix);
            place.setScale(place.scale()); // without the shear, which no pose and no file can hold
        }
    const Vec3 pivot = transform.origin();
    transform = Transform();
    transform.setOrigin(pivot);
}

void AnimTrackSegment::putUnderGroups()
{
    ensureGroups();
    Array<Group*> held;
    for (const AnimGroup& group : groups) {
        held.append(group.groupObject());
        if (*held.fromEnd(0))
            flatten(**held.fromEnd(0));
    }
    const Array<int> groupOf = groupNumbers();
    for (int i = 0; i < elements.count(); i++)
        if (DAGNode* node = elements[i].node())
            putUnder(*node, groupOf[i] >= 0 ? held[groupOf[i]] : track.parentOf(*node));
}

// Else a group that was moved would turn about its old middle.
void AnimTrackSegment::renewGroupPivots()
{
    for (const AnimGroup& group : groups) {
        Array<Vec3> places;
        for (const NamedRef& member : group.members)
            if (DAGNode* node = memberAs<DAGNode>(member))
                places.append(node->transform().origin() + node->transform().translation());
        if (Group* object = group.groupObject())
            object->transform().setOrigin(mean(places));
    }
}
