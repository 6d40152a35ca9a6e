// Copies of members, also from one scene to another.
#pragma once

#include "scene/globals.h"

class SceneMember;

// What becomes of a member of the same name in the target scene, and of the members that the original refers to. Unless
// told otherwise, these come along where the scene has none of their names.
enum CopyMode {
    CopyOver = 0,             // it takes the settings, and those referred to take theirs, too
    CopyForLibrary = 1,       // it is used as it is
    CopyWithinScene = 2,      // both stay, and all that is referred to is copied, too
    CopyForMerge = 3,         // both stay; outlines and front materials are copied, too
    CopyOverAcrossScenes = 4, // it takes the settings
    CopyShared = 5            // both stay; the copy refers to the very members of the original
};

// The member in the scene, numbered when it needs a name of its own there. What is the same in every scene
// (isStandardMember) is always copied for a library. Null for a group.
SceneMember* copyMemberToScene(SceneX* scene, SceneMember* member, CopyMode copyMode);

// The scene's member of that name and class, or else a new one with the source's settings.
SceneMember* cloneMemberByClass(SceneX* scene, SceneMember* source, const char* name);

// For undo: these look at no names, so the default material and style can be brought back, too.
SceneMember* newMemberCopy(SceneX* scene, SceneMember& member, CopyMode copyMode); // null for a group
void assignMember(SceneMember& target, SceneMember& source, CopyMode copyMode);    // CopyOver or CopyOverAcrossScenes
