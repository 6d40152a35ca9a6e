#include "managers/light_manager.h"

#include "managers/style_kinds.h"
#include "managers/style_library.h"
#include "views/light_style.h"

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
