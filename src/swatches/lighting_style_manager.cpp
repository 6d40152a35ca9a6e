#include "swatches/lighting_style_manager.h"

#include "document/panel_calls.h"
#include "document/undo.h"
#include "scene/light.h"
#include "scene/scene.h"
#include "swatches/lighting_style.h"
#include "swatches/style_kinds.h"
#include "swatches/style_library.h"

bool VolmoLightingStyleManager::applyStyle(VolmoStyle* style, SceneX* target)
{
    const auto* preset = dynamic_cast<VolmoLightingStyle*>(style);
    const SceneX* lights = preset ? preset->styleScene() : nullptr;
    if (!lights || !target || lights->lightCount() < target->lightCount())
        return false;
    recordUndoChange(target->members(LightMember), true);
    for (int i = 0; i < target->lightCount(); i++)
        target->lightAt(i)->copyFrom(*lights->lightAt(i));
    reloadLight();
    updatePanel(PreviewPanel, 1);
    return true;
}

void VolmoLightingStyleManager::deleteStyles(bool selectedOnly, bool deleteFiles)
{
    deletePresets(LightingStyleSwatch, selectedOnly, deleteFiles);
}

int VolmoLightingStyleManager::saveLibrary(AFile& file)
{
    return writeStyleLibrary(LightingStyleSwatch, file);
}

int VolmoLightingStyleManager::importLibrary(AFile& file, bool replace)
{
    return readStyleLibrary(LightingStyleSwatch, file, replace);
}
