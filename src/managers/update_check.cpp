#include "managers/scene_manager.h"

void VolmoSceneManager::checkForUpdates() {}
