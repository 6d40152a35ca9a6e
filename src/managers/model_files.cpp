#include "managers/object_manager.h"

int VolmoObjectManager::importModelFile(SceneX*, FilePath*, int*)
{
    return 0;
}

int VolmoObjectManager::replaceModelFile()
{
    return 0;
}

int VolmoObjectManager::exportObjects()
{
    return 0;
}

int VolmoObjectManager::reloadSourceFiles()
{
    return 0;
}
