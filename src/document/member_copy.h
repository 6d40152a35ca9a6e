// Copies of members, also from one scene to another.
#pragma once

#include "scene/member.h"

// The member in the scene, numbered when it needs a name of its own there. What is the same in every scene
// (isStandardMember) is always copied for a library. Null for a group.
SceneMember* copyMemberToScene(SceneX* scene, SceneMember* member, CopyMode copyMode);

// The scene's member of that name and class, or else a new one with the source's settings.
SceneMember* cloneMemberByClass(SceneX* scene, SceneMember* source, const char* name);

// For undo: these look at no names, so the default material and style can be brought back, too.
SceneMember* newMemberCopy(SceneX* scene, SceneMember& member, CopyMode copyMode); // null for a group
void assignMember(SceneMember& target, SceneMember& source, CopyMode copyMode);    // CopyOver or CopyOverAcrossScenes
