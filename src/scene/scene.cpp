#include "scene/scene.h"

#include "scene/object.h"
#include "scene/scene_blocks.h"
#include "scene/scene_operations.h"
#include "scene/undo_history.h"

#include <algorithm>
#include <cstdio>
#include <cstring>

SceneX::SceneX(const char* name)
{
    setName(name);
    m_root = std::make_unique<Root>(this);
    m_animGlobals.reset(makeAnimGlobals(this));
}

SceneX::~SceneX()
{
    m_undo.reset();
    m_selection.clear();
    m_root.reset(); // first: no node is moved then when its parent goes
    for (int type : {ObjectXStyleMember, CameraMember, LightMember, AnimTrackMember, TextBlockMember, ObjectMember,
                     ProfileMember, GroupMember, MaterialMember, ImageMapMember, ImageFileMember})
        while (members(type).count()) // a member may take others along
            delete *members(type).fromEnd(0);
}

void SceneX::setName(const char* name)
{
    std::snprintf(m_name, sizeof m_name, "%s", name);
}

UndoHistory& SceneX::undoHistory()
{
    if (!m_undo)
        m_undo = std::make_unique<UndoHistory>();
    return *m_undo;
}

// ---- Names

NamedRef SceneX::reference(const char* name) const
{
    return NamedRef(m_names, name);
}

SceneMember* SceneX::findMember(const char* name) const
{
    const RegistryEntry* entry = m_names->find(name);
    return entry ? static_cast<SceneMember*>(entry->data) : nullptr;
}

SceneMember* SceneX::findMember(const char* name, int type) const
{
    SceneMember* member = findMember(name);
    return member && member->memberType() == type ? member : nullptr;
}

void SceneX::uniqueNameAgainst(const SceneX* other, char name[256]) const
{
    std::string candidate;
    int i = 1;
    do
        candidate = numberedName(name, i++);
    while (m_names->contains(candidate.c_str()) || (other && other->m_names->contains(candidate.c_str())));
    std::strcpy(name, candidate.c_str());
}

// ---- Lists

Array<SceneMember*>& SceneX::members(int type)
{
    return m_lists[type];
}

const Array<SceneMember*>& SceneX::members(int type) const
{
    return m_lists[type];
}

SceneMember* SceneX::memberAt(int type, int i) const
{
    return i >= 0 && i < members(type).count() ? members(type)[i] : nullptr;
}

void SceneX::addMember(SceneMember* member, int type)
{
    if (type != RootMember && type != AnimGlobalsMember)
        members(type).append(member);
}

void SceneX::insertMember(SceneMember* member, int type, int i)
{
    members(type).insertAfter(member, std::clamp(i, -1, members(type).count() - 1));
}

void SceneX::removeMember(SceneMember* member, int type)
{
    Array<SceneMember*>& list = members(type);
    int i = list.count() - 1; // lists are cleared from the end
    while (i >= 0 && list[i] != member)
        i--;
    if (i >= 0)
        list.removeRange(i, 1);
}

void SceneX::deleteMember(SceneMember* member)
{
    switch (member->memberType()) {
    case ObjectMember:
    case LightMember:
    case CameraMember:
    case GroupMember:
    case ProfileMember:
    case AnimTrackMember:
    case TextBlockMember:
        delete member;
    }
}

void SceneX::connectAllPorts()
{
    for (int type : {CameraMember, ObjectMember, LightMember, GroupMember, ProfileMember, MaterialMember,
                     ImageMapMember, ImageFileMember, ObjectXStyleMember, AnimTrackMember, TextBlockMember})
        for (int i = 0; i < members(type).count(); i++) // flags add members meanwhile
            members(type)[i]->connectPorts();
}

Box3 SceneX::sceneBounds() const
{
    Box3 box;
    for (int type : {ObjectMember, LightMember})
        for (int i = 0; i < members(type).count(); i++) // flags add members meanwhile
            box.merge(static_cast<DAGNode*>(members(type)[i])->worldBounds());
    return box;
}

// ---- Selection

static void tellDeselected(SceneMember* member)
{
    if (member->memberType() == ObjectMember)
        static_cast<Object*>(member)->onDeselect();
}

SceneMember* SceneX::selectableAncestor(SceneMember* member) const
{
    for (Object* object = dynamic_cast<Object*>(member); object; object = dynamic_cast<Object*>(object->parent()))
        if (object->selectAsUnit)
            return object;
    return member;
}

SceneMember* SceneX::primarySelection() const
{
    return m_selection.count() ? m_selection[0] : nullptr;
}

bool SceneX::isInSelection(const SceneMember* member) const
{
    return std::find(m_selection.begin(), m_selection.end(), member) != m_selection.end();
}

void SceneX::select(SceneMember* member)
{
    clearSelection();
    addToSelection(member, true);
}

void SceneX::toggleSelect(SceneMember* member)
{
    member = selectableAncestor(member);
    if (isInSelection(member)) {
        tellDeselected(member);
        dropFromSelection(member);
    } else {
        addToSelection(member, false);
    }
}

void SceneX::addToSelection(SceneMember* member, bool useAncestor)
{
    if (useAncestor)
        member = selectableAncestor(member);
    if (member && !isInSelection(member))
        m_selection.append(member);
}

void SceneX::makePrimary(SceneMember* member)
{
    if (isInSelection(selectableAncestor(member)))
        makePrimarySelection(member);
    else
        select(member);
}

void SceneX::makePrimarySelection(SceneMember* member)
{
    member = selectableAncestor(member);
    if (!member)
        return;
    dropFromSelection(member);
    m_selection.insertAfter(member, -1);
}

int SceneX::clearSelection()
{
    const int count = selectionCount();
    for (SceneMember* member : m_selection)
        tellDeselected(member);
    m_selection.clear();
    return count;
}

void SceneX::dropFromSelection(SceneMember* member)
{
    const int i = m_selection.indexOf(member);
    if (i >= 0)
        m_selection.removeRange(i, 1);
}

void SceneX::deleteSelection()
{
    while (SceneMember* member = primarySelection()) {
        dropFromSelection(member);
        if (member->memberType() == ObjectMember) {
            deleteMember(member);
        } else if (member->memberType() == GroupMember) {
            const Group& group = static_cast<Group&>(*member);
            for (int i = group.childCount() - 1; i >= 0; i = std::min(i, group.childCount()) - 1)
                if (DAGNode* child = group.child(i))
                    deleteMember(child);
        }
    }
    m_selection.release();
}
