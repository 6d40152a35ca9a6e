// Files that hold objects with all that they need: the system's own model format.
#pragma once

#include "core/array.h"

class DAGNode;
class SceneMember;

// 0, or -1: then the old file stays. They show no message for that.
int writeObjectFile(const char* path, const Array<SceneMember*>& objects);
int readObjectFile(const char* path, DAGNode& parent, Array<SceneMember*>& created); // into the scene of `parent`
