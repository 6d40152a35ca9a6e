// The folders of the user's swatches: one for each kind, with a file for each swatch.
#include "app/app.h"
#include "core/folders.h"
#include "managers/scene_manager.h"

#include <cstdio>
#include <cstring>

struct SwatchFolder {
    const char *name, *extension;
};
static const SwatchFolder swatchFolders[] = {
    {}, // NoSwatch
    {"Material Swatches", ".qvm"},
    {"Object Style Swatches", ".qvs"},
    {"Light Swatches", ".qvl"},
    {"Lighting Style Swatches", ".qvi"},
};

void VolmoSceneManager::swatchPath(SwatchKind kind, const char* name, FilePath& out)
{
    out = FilePath();
    char fileName[264];
    std::snprintf(fileName, 256, "%s", name);
    if (kind == NoSwatch || !plainFileName(fileName))
        return;
    std::strcat(fileName, swatchFolders[kind].extension);

    userDocumentsPath(out, productFolder, nullptr, true);
    for (const char* folder : {"Quorvane Swatches", swatchFolders[kind].name}) {
        out.createSubfolder(folder);
        out.append(folder);
    }
    out.append(fileName);
}

bool VolmoSceneManager::swatchFileExists(SwatchKind kind, const char* name)
{
    FilePath path;
    swatchPath(kind, name, path);
    return !path.isEmpty() && path.exists();
}

int VolmoSceneManager::renameSwatchFile(SwatchKind, const char*, const char*)
{
    return 0;
}

int VolmoSceneManager::deleteSwatchFile(VolmoStyle&)
{
    return 0;
}

int VolmoSceneManager::saveSwatchBin(SwatchKind, VolmoStyle*, bool)
{
    return 0;
}

int VolmoSceneManager::saveAllSwatchBins()
{
    return 0;
}

void VolmoSceneManager::loadSwatchBins(bool) {}
void VolmoSceneManager::importEmbeddedSwatches() {}
void VolmoSceneManager::releaseBins() {}
