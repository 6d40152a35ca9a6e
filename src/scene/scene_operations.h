// What works on members and belongs to no scene alone: their places and names. (The rest is in SceneX.)
#pragma once

#include "core/array.h"
#include "core/vectors.h"
#include "scene/globals.h"

#include <string>

class DAGNode;
class Group;
class SceneMember;

// The middle of the members' preview bounds; the origin for none. White space in 3D text doesn't count.
Vec3 membersCenter(const Array<SceneMember*>& members, Box3* box = nullptr);

Vec3 worldPivot(DAGNode& node);
void movePivotTo(DAGNode& node, const Vec3& p);                       // the node moves along
void centreMembersAtOrigin(const Array<DAGNode*>& nodes, bool keepZ); // together
bool centreGroupPivot(Group* group, bool flatZ);                      // only the pivot moves; false without children

// The name when it is free in both scenes, else a numbered one: box becomes box.1.
std::string freeName(const SceneX& scene, const std::string& wanted, const SceneX* other = nullptr);

void stripNameSuffix(char* name); // in place: gold.2 becomes gold, .hidden stays

// For a name that is taken: "gold" and "gold.12" become "gold.3", but "Logo 1.5 gold" becomes "Logo 1.5 gold.3".
std::string numberedName(const std::string& name, int number);
