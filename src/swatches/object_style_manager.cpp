#include "swatches/object_style_manager.h"

#include "document/app.h"
#include "document/object_manager.h"
#include "document/panel_calls.h"
#include "document/scene_manager.h"
#include "modeling/extrusion_style.h"
#include "swatches/object_style.h"
#include "swatches/style_kinds.h"
#include "swatches/style_library.h"

#include <cstring>

VolmoStyle* VolmoObjectStyleManager::findStyle(const char* name) const
{
    for (int i = 0; i < styles.count(); i++)
        if (!std::strcmp(styles.at(i)->name(), name))
            return styles.at(i);
    return nullptr;
}

void VolmoObjectStyleManager::markNeedsUpdate(const char* name)
{
    if (auto* style = static_cast<VolmoObjectStyle*>(findStyle(name)))
        style->needsUpdate = true;
}

static bool wears(const VolmoStyle& preset, const NamedRef& material)
{
    const auto* style = memberAs<ObjectXStyle>(preset.memberRef());
    return style && style->materialList(true).indexOf(material) >= 0;
}

void VolmoObjectStyleManager::refreshSwatchesUsing(const NamedRef& material)
{
    for (int i = 0; i < styles.count(); i++)
        if (wears(*styles.at(i), material))
            refreshSwatchOfStyle(memberAs<ObjectXStyle>(styles.at(i)->memberRef()));
}

void VolmoObjectStyleManager::saveSwatchesUsing(const NamedRef& material)
{
    for (int i = 0; i < styles.count(); i++)
        if (wears(*styles.at(i), material))
            getApp()->sceneManager->saveSwatchBin(ObjectStyleSwatch, styles.at(i), false);
}

bool VolmoObjectStyleManager::applyToSelection(VolmoStyle* style, bool share)
{
    auto* own = style ? memberAs<ObjectXStyle>(style->memberRef()) : nullptr;
    return own && getApp()->objectManager->applyObjectStyle(own, share);
}

void VolmoObjectStyleManager::deleteStyles(bool selectedOnly, bool deleteFiles)
{
    deletePresets(ObjectStyleSwatch, selectedOnly, deleteFiles);
}

int VolmoObjectStyleManager::writeLibrary(AFile& file)
{
    return writeStyleLibrary(ObjectStyleSwatch, file);
}

int VolmoObjectStyleManager::readLibrary(AFile& file, bool replace)
{
    return readStyleLibrary(ObjectStyleSwatch, file, replace);
}
