#include "managers/scene_manager.h"

bool VolmoSceneManager::importSceneDialog(qvFileSpec&)
{
    return false;
}
