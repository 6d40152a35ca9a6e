#include "managers/light_manager.h"

#include "scene/scene.h"

VolmoLightManager::VolmoLightManager() = default;
VolmoLightManager::~VolmoLightManager() = default;

Registry& VolmoLightManager::keywordTable()
{
    static Registry& table = newKeywordTable({});
    return table;
}
