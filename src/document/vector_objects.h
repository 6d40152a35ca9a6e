// Takes outlines from their Illustrator files again.
#pragma once

#include <functional>

class ObjectX;
class ProfileM;

using RecordUndo = std::function<void()>; // called just before a change

// 0, or LayerNotFound: the user was told then, and nothing has changed.
int reloadOutline(ObjectX& object, const char* path, const RecordUndo& record); // its profile is a ProfileI
// With `sameFile` the file is only read again, else it replaces the old one.
int readLayerCycle(ProfileM& sequence, const char* path, bool sameFile, const RecordUndo& record);
