// What works on several members at once and belongs to no scene alone. (The rest is in SceneX.)
#pragma once

#include "core/array.h"
#include "core/vectors.h"
#include "scene/globals.h"

class ObjectC;
class SceneMember;

// The middle of the members' preview bounds; the origin for none. White space in 3D text doesn't count.
Vec3 membersCenter(const Array<SceneMember*>& members, Box3* box = nullptr);

void stripNameSuffix(char* name); // in place: gold.2 becomes gold, .hidden stays

// For compounds of any type; both are defined with the flag. A copy is null for a type without a class.
ObjectC* createClusterCopy(int clusterType, SceneX* scene, ObjectC& source, int copyMode);
int clusterDefaultMaterials(ObjectC& compound, ObjectC& source); // the compound takes settings and materials
