#include "managers/lighting_style_manager.h"

#include "scene/scene.h"

VolmoLightingStyleManager::VolmoLightingStyleManager() = default;
VolmoLightingStyleManager::~VolmoLightingStyleManager() = default;

Registry& VolmoLightingStyleManager::keywordTable()
{
    static Registry& table = newKeywordTable({});
    return table;
}
