#include "managers/scene_manager.h"

int VolmoSceneManager::relinkImage(const char*, FilePath&, qvPicture*&)
{
    return 0;
}
