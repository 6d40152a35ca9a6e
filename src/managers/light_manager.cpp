#include "managers/light_manager.h"

#include "scene/scene.h"

VolmoLightManager::VolmoLightManager() = default;
VolmoLightManager::~VolmoLightManager() = default;

Registry& VolmoLightManager::keywordTable()
{
    static Registry& table = newKeywordTable({});
    return table;
}

VolmoStyle* VolmoLightManager::addStyleFor(LightX&, int, int)
{
    return nullptr;
}

void VolmoLightManager::deleteStyles(bool, bool) {}

bool VolmoLightManager::dropSwatch(VolmoSwatchControl&, VolmoSwatchControl*)
{
    return false;
}

int VolmoLightManager::saveLibrary(AFile&)
{
    return 0;
}

int VolmoLightManager::importLibrary(AFile&, bool)
{
    return 0;
}
