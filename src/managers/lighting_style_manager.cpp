#include "managers/lighting_style_manager.h"

#include "scene/scene.h"

VolmoLightingStyleManager::VolmoLightingStyleManager() = default;
VolmoLightingStyleManager::~VolmoLightingStyleManager() = default;

Registry& VolmoLightingStyleManager::keywordTable()
{
    static Registry& table = newKeywordTable({});
    return table;
}

bool VolmoLightingStyleManager::applyStyle(VolmoStyle*, SceneX*)
{
    return false;
}

void VolmoLightingStyleManager::deleteStyles(bool, bool) {}

bool VolmoLightingStyleManager::dropSwatch(VolmoSwatchControl&, VolmoSwatchControl*)
{
    return false;
}

int VolmoLightingStyleManager::saveLibrary(AFile&)
{
    return 0;
}

int VolmoLightingStyleManager::importLibrary(AFile&, bool)
{
    return 0;
}
