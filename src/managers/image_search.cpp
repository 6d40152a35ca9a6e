#include "managers/scene_manager.h"

int VolmoSceneManager::askRepairSwatch(VolmoStyle&, const char*)
{
    return 0;
}

int VolmoSceneManager::relinkImage(const char*, FilePath&, qvPicture*&)
{
    return 0;
}
