// Which members a scene still uses, and what becomes of the others.
//
// Marking a member marks all that it refers to. What only the copies of an undo step still refer to counts as used,
// else the step could not be undone. So does what a redo step is to change.
#include "scene/scene.h"
#include "scene/undo_history.h"

#include <algorithm>
#include <unordered_set>

static constexpr int listedTypes[] = {ObjectMember,  ObjectXStyleMember, LightMember,     CameraMember,
                                      GroupMember,   ImageMapMember,     ImageFileMember, MaterialMember,
                                      ProfileMember, AnimTrackMember,    TextBlockMember};

static void markAll(const SceneX& scene, int type)
{
    for (SceneMember* member : scene.members(type))
        member->mark();
}

void SceneX::clearMarks()
{
    for (int type : listedTypes)
        for (SceneMember* member : members(type))
            member->marked = 0;
}

void SceneX::markKeptMembers()
{
    for (int type : listedTypes)
        for (SceneMember* member : members(type))
            if (member->keep)
                member->mark();
}

void SceneX::markUsedMembers(int flags)
{
    clearMarks();
    if (flags & 1)
        for (int type : {ObjectMember, ProfileMember, AnimTrackMember, TextBlockMember})
            markAll(*this, type);
    for (int type : {GroupMember, CameraMember, LightMember})
        markAll(*this, type);
    const struct {
        const char* name;
        int type;
    } defaults[] = {
        {"defaultMtl", MaterialMember},
        {"defaultObjXStyle", ObjectXStyleMember},
        {"defaultBGImageMap", ImageMapMember},
    };
    for (const auto& [name, type] : defaults)
        if (SceneMember* member = findMember(name, type))
            member->mark();
}

bool SceneX::isMemberUsed(SceneMember* member)
{
    clearMarks();
    markKeptMembers();
    switch (member->memberType()) {
    case ImageMapMember:
    case ImageFileMember:
        markAll(*this, MaterialMember);
        return member->marked;
    case MaterialMember:
    case ProfileMember:
        markAll(*this, ObjectMember);
        markAll(*this, ObjectXStyleMember);
        return member->marked;
    case ObjectXStyleMember:
        markAll(*this, ObjectMember);
        return member->marked;
    case RootMember:
    case AnimGlobalsMember:
        return false;
    default:
        return true;
    }
}

void SceneX::markForUndo()
{
    if (!m_undo)
        return;
    for (int i = 0; i < m_undo->levelCount(); i++)
        if (SceneX* snapshot = m_undo->level(i).snapshot.get()) {
            snapshot->clearMarks();
            for (int type : listedTypes)
                for (SceneMember* copy : snapshot->members(type))
                    copy->mark();
        }
    std::unordered_set<int> redone;
    for (int i = 0; i < m_undo->redoCount; i++)
        for (const UndoEntry& entry : m_undo->level(m_undo->current + i).entries)
            redone.insert(entry.member);
    for (int type : listedTypes)
        for (SceneMember* member : members(type))
            if (redone.count(member->number))
                member->mark();
}

void SceneX::deleteUnusedMembers(int flags)
{
    clearMarks();
    markKeptMembers();
    if (flags & 4)
        markAll(*this, MaterialMember);
    if (flags & 2)
        markAll(*this, ObjectXStyleMember);
    if (flags & 1)
        markAll(*this, ObjectMember);
    markForUndo();
    for (int type : {ObjectMember, ObjectXStyleMember, MaterialMember, ImageFileMember, ImageMapMember, ProfileMember})
        deleteUnmarked(type);
}

void SceneX::deleteUnmarked(int type)
{
    const Array<SceneMember*>& list = members(type);
    for (int i = list.count() - 1; i >= 0; i = std::min(i, list.count()) - 1) // one may take others along
        if (!list[i]->marked)
            delete list[i];
}

void SceneX::setSaveAndMark(int type, bool on)
{
    for (SceneMember* member : members(type)) {
        member->setSaveFlag(on);
        member->marked = on;
    }
}
