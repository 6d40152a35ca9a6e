// The user's lights: the bin of their swatches. Their members live in the scene manager's light-bin scene.
#pragma once

#include "swatches/style_list.h"

class AFile;
class LightX;
class VolmoSwatchControl;

class VolmoLightManager
{
public:
    StyleList styles{5};

    VolmoStyle* addStyleFor(LightX& light, int row, int column); // with a copy of a light from another scene
    void deleteStyles(bool selectedOnly, bool deleteFiles);
    bool dropSwatch(VolmoSwatchControl& source, VolmoSwatchControl* target);

    int saveLibrary(AFile& file); // see style_library.h
    int importLibrary(AFile& file, bool replace);
};
