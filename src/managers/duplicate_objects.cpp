#include "managers/object_manager.h"

void VolmoObjectManager::duplicateSelection(const Vec3*) {}

void VolmoObjectManager::duplicateTrackObjects(const Array<SceneMember*>&, Array<SceneMember*>&) {}
