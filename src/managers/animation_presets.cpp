// Animations that the user keeps as files, to apply them to other tracks.
#include "managers/track_manager.h"

int VolmoTrackManager::saveAnimationPreset(const char*, const char*)
{
    return -1;
}

int VolmoTrackManager::loadAnimationPreset(const char*, const char*, bool)
{
    return -1;
}

int VolmoTrackManager::savePosePreset(Row*, const char*)
{
    return -1;
}

int VolmoTrackManager::loadPosePreset(Row*, const char*)
{
    return -1;
}

int VolmoTrackManager::savePoseActionPreset(Row*, const char*)
{
    return -1;
}

int VolmoTrackManager::loadPoseActionPreset(Row*, const char*)
{
    return -1;
}

int VolmoTrackManager::saveTransitionPreset(Row*, const char*)
{
    return -1;
}

int VolmoTrackManager::loadTransitionPreset(Row*, const char*)
{
    return -1;
}

int VolmoTrackManager::savePathActionPreset(Row*, const char*)
{
    return -1;
}

int VolmoTrackManager::loadPathActionPreset(Row*, const char*)
{
    return -1;
}

int VolmoTrackManager::renamePreset(const char*, const char*, const char*)
{
    return -1;
}

void VolmoTrackManager::deletePreset(const char*, const char*, bool) {}
void VolmoTrackManager::listPresetFiles(const char*, Array<String>&) const {}
