// Logos: their place among each other, and their outlines, which are taken from Illustrator files again.
#pragma once

#include "core/array.h"

#include <functional>
#include <span>

class Object;
class ObjectX;
class ProfileM;
class SceneMember;

bool isLogoShape(const SceneMember& object);
// How far these shapes must come forward to lie a hair before all others in their plane. Else the others are seen
// through them here and there.
double liftBefore(const Array<SceneMember*>& others, const Array<SceneMember*>& shapes);
// Shapes that were put back to their first height, as the user sees it, lie before and behind the same others again.
// They stay as they are to each other: the first one that stands there tells how far all are moved.
void settleInLogo(std::span<Object* const> objects);

using RecordUndo = std::function<void()>; // called just before a change

// 0, or LayerNotFound: the user was told then, and nothing has changed.
int reloadOutline(ObjectX& object, const char* path, const RecordUndo& record); // its profile is a ProfileI
// With `sameFile` the file is only read again, else it replaces the old one.
int readLayerCycle(ProfileM& sequence, const char* path, bool sameFile, const RecordUndo& record);
