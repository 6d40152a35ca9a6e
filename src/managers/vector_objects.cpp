#include "managers/object_manager.h"

int VolmoObjectManager::openIllustratorFile(bool, int, bool, qvWindow*)
{
    return 0;
}

int VolmoObjectManager::replaceIllustratorFile()
{
    return 0;
}
