#include "managers/material_manager.h"

#include "scene/scene.h"

VolmoMaterialManager::VolmoMaterialManager() = default;
VolmoMaterialManager::~VolmoMaterialManager() = default;

Registry& VolmoMaterialManager::keywordTable()
{
    static Registry& table = newKeywordTable({});
    return table;
}
