#include "managers/object_manager.h"

int VolmoObjectManager::createPrimitive(SceneX*, bool)
{
    return 0;
}

int VolmoObjectManager::createFlag(SceneX*, bool)
{
    return 0;
}
