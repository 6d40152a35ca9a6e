#include "managers/material_manager.h"

#include "scene/scene.h"

VolmoMaterialManager::VolmoMaterialManager() = default;
VolmoMaterialManager::~VolmoMaterialManager() = default;

Registry& VolmoMaterialManager::keywordTable()
{
    static Registry& table = newKeywordTable({});
    return table;
}

VolmoStyle* VolmoMaterialManager::styleForMaterial(const MaterialX&) const
{
    return nullptr;
}

VolmoStyle* VolmoMaterialManager::addStyleFor(MaterialX&)
{
    return nullptr;
}

VolmoStyle* VolmoMaterialManager::offerCopyIfPlaced(VolmoStyle*)
{
    return nullptr;
}

bool VolmoMaterialManager::keepEditorMaterial(VolmoStyle*)
{
    return false;
}

void VolmoMaterialManager::selectUnusedStyles() {}
void VolmoMaterialManager::deleteStyles(bool, bool) {}
void VolmoMaterialManager::refreshPalette() {}
void VolmoMaterialManager::dropOnScene(const SwatchDrop&) {}

bool VolmoMaterialManager::onSwatchDrop(VolmoSwatchControl&, VolmoSwatchControl*)
{
    return false;
}

int VolmoMaterialManager::writeLibrary(AFile&)
{
    return 0;
}

int VolmoMaterialManager::readLibrary(AFile&, bool)
{
    return 0;
}
