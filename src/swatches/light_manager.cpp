#include "swatches/light_manager.h"

#include "swatches/light_style.h"
#include "swatches/style_kinds.h"
#include "swatches/style_library.h"

VolmoStyle* VolmoLightManager::addStyleFor(LightX& light, int row, int column)
{
    return styles.place(new VolmoLightStyle(sceneOf(LightSwatch), light, CopyWithinScene), row, column);
}

void VolmoLightManager::deleteStyles(bool selectedOnly, bool deleteFiles)
{
    deletePresets(LightSwatch, selectedOnly, deleteFiles);
}

int VolmoLightManager::saveLibrary(AFile& file)
{
    return writeStyleLibrary(LightSwatch, file);
}

int VolmoLightManager::importLibrary(AFile& file, bool replace)
{
    return readStyleLibrary(LightSwatch, file, replace);
}
