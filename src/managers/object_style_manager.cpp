#include "managers/object_style_manager.h"

#include "scene/scene.h"
#include "views/style.h"

#include <cstring>

VolmoObjectStyleManager::VolmoObjectStyleManager() = default;
VolmoObjectStyleManager::~VolmoObjectStyleManager() = default;

Registry& VolmoObjectStyleManager::keywordTable()
{
    static Registry& table = newKeywordTable({});
    return table;
}

VolmoStyle* VolmoObjectStyleManager::findStyle(const char* name) const
{
    for (int i = 0; i < styles.count(); i++)
        if (!std::strcmp(styles.at(i)->name(), name))
            return styles.at(i);
    return nullptr;
}

void VolmoObjectStyleManager::markNeedsUpdate(const char* name)
{
    if (VolmoStyle* style = findStyle(name))
        style->setThumbnailDirty(true);
}

bool VolmoObjectStyleManager::applyToSelection(VolmoStyle*, bool)
{
    return false;
}

void VolmoObjectStyleManager::deleteStyles(bool, bool) {}
void VolmoObjectStyleManager::dropOnScene(const SwatchDrop&) {}

bool VolmoObjectStyleManager::onSwatchDrop(VolmoSwatchControl&, VolmoSwatchControl*, bool)
{
    return false;
}

int VolmoObjectStyleManager::writeLibrary(AFile&)
{
    return 0;
}

int VolmoObjectStyleManager::readLibrary(AFile&, bool)
{
    return 0;
}
