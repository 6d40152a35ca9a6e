// The files of 3D models: what formats there are, and what happens to the objects that come out of them.
#pragma once

#include "core/array.h"

class DAGNode;
class ObjectP;
class SceneMember;

int modelFormatOf(const char* path); // an ObjectFileFormat, by the extension; -1 for an unknown one

// -1, too, for a format that can't be read. The new members are added to `created`.
int readModelFile(int format, const char* path, DAGNode& parent, Array<SceneMember*>& created);

// The model gets the other one's shape in its own place. What was read from the same file again has changed in some
// part only: that is left where it lies, unless all of it has gone elsewhere.
void takeMesh(ObjectP& model, ObjectP& read, bool sameFile);

struct NewObjects {
    Array<SceneMember*> objects;
    int firstObject = 0; // how many the scene had before
    bool centre = false;
    double scale = 1;       // about the origin of the world
    bool recordUndo = true; // one step for all
};
// Selects them, and puts them into the default group and into tracks. Of an empty scene, the camera looks at them.
void takeNewObjects(const NewObjects& made);
