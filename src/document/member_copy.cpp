#include "document/member_copy.h"

#include "anim/anim_globals.h"
#include "anim/anim_track.h"
#include "anim/flag_cluster.h"
#include "document/default_scene.h"
#include "modeling/character_profile.h"
#include "modeling/extruded_object.h"
#include "modeling/profile_sequence.h"
#include "scene/image_file.h"
#include "scene/image_map.h"
#include "scene/light.h"
#include "scene/material.h"
#include "scene/primitive_object.h"
#include "scene/scene.h"

#include <algorithm>
#include <cstring>
#include <functional>

// ---- What each class does

struct MemberClass {
    const char* name;
    SceneMember* (*copy)(SceneX* scene, SceneMember& member, CopyMode copyMode);
    // Takes the other's settings. Members of this scene with the names of those that it refers to take theirs, too, or
    // stay as they are.
    void (*assign)(SceneMember& to, SceneMember& from);
    void (*assignByName)(SceneMember& to, SceneMember& from);
};

template <class T>
static SceneMember* copyOf(SceneX* scene, SceneMember& member, CopyMode copyMode)
{
    if constexpr (std::is_constructible_v<T, SceneX*, T&, CopyMode>)
        return new T(scene, static_cast<T&>(member), copyMode);
    else
        return new T(scene, static_cast<T&>(member));
}

template <class T, auto Assign>
static void assignTo(SceneMember& to, SceneMember& from)
{
    std::invoke(Assign, static_cast<T&>(to), static_cast<T&>(from));
}

template <class T, auto Assign, auto AssignByName = Assign>
static constexpr MemberClass memberClass(const char* name)
{
    return {name, copyOf<T>, assignTo<T, Assign>, assignTo<T, AssignByName>};
}

static void assignCamera(CameraX& to, CameraX& from)
{
    to.copyTransform(from);
    to.copyAllSettings(from);
}

static const MemberClass classes[] = {
    memberClass<TextBlock, &TextBlock::copyContentFrom>("TextBlock"),
    memberClass<CameraX, assignCamera>("CameraX"),
    memberClass<LightX, &LightX::copyFrom>("LightX"),
    memberClass<ImageFile, &ImageFile::copyFrom>("ImageFile"),
    memberClass<ImageMap, &ImageMap::copyFrom, &ImageMap::copySettingsByName>("ImageMap"),
    memberClass<MaterialX, &MaterialX::assign, &MaterialX::copyInto>("MaterialX"),
    memberClass<ProfileI, &ProfileI::copyFrom>("ProfileI"),
    memberClass<ProfileL, &ProfileL::copyFrom>("ProfileL"),
    memberClass<ProfileT, &ProfileT::copyFrom>("ProfileT"),
    memberClass<ProfileM, &ProfileM::copyFrom, &ProfileM::copyFromShared>("ProfileM"),
    memberClass<ObjectXStyle, &ObjectXStyle::copyFrom, &ObjectXStyle::copyFromShared>("ObjectXStyle"),
    memberClass<ObjectX, &ObjectX::assignFrom, &ObjectX::assignFromShared>("ObjectX"),
    memberClass<ObjectP, &ObjectP::assignFrom, &ObjectP::assignFromReusingMaterials>("ObjectP"),
    memberClass<FlagCluster, &FlagCluster::assignFrom, &FlagCluster::copyDefaultMaterials>("ObjectC-FlagCluster"),
    memberClass<AnimTrack, &AnimTrack::assign>("AnimTrack"),
};

static const MemberClass* classOf(const SceneMember& member)
{
    const auto found = std::find_if(std::begin(classes), std::end(classes), [&](const MemberClass& entry) {
        return !std::strcmp(entry.name, member.className());
    });
    return found == std::end(classes) ? nullptr : found;
}

SceneMember* newMemberCopy(SceneX* scene, SceneMember& member, CopyMode copyMode)
{
    const MemberClass* kind = classOf(member);
    return kind ? kind->copy(scene, member, copyMode) : nullptr;
}

void assignMember(SceneMember& target, SceneMember& source, CopyMode copyMode)
{
    const MemberClass* kind = classOf(source);
    if (kind && kind == classOf(target))
        (copyMode == CopyOver ? kind->assign : kind->assignByName)(target, source);
}

// ---- Copies by name

static SceneMember* findAlike(SceneX* scene, const SceneMember& member, const char* name)
{
    SceneMember* found = scene->findMember(name);
    return found && !std::strcmp(found->className(), member.className()) ? found : nullptr;
}

SceneMember* copyMemberToScene(SceneX* scene, SceneMember* member, CopyMode copyMode)
{
    if (member->memberType() == AnimGlobalsMember) { // each scene has its own
        scene->animGlobals()->copyFrom(static_cast<AnimGlobals&>(*member));
        return scene->animGlobals();
    }
    if (isStandardMember(*member))
        copyMode = CopyForLibrary;
    SceneMember* present = findAlike(scene, *member, member->name());
    if (!present || copyMode == CopyWithinScene || copyMode == CopyForMerge || copyMode == CopyShared)
        return newMemberCopy(scene, *member, copyMode);
    if (copyMode != CopyForLibrary)
        assignMember(*present, *member, copyMode);
    return present;
}

SceneMember* cloneMemberByClass(SceneX* scene, SceneMember* source, const char* name)
{
    if (SceneMember* present = findAlike(scene, *source, name))
        return present;
    SceneMember* copy = newMemberCopy(scene, *source, source->scene() == scene ? CopyShared : CopyForLibrary);
    if (copy)
        copy->rename(name);
    return copy;
}
