// The user's lightings: the bin of their swatches, each with a scene of its own that holds the lights.
#pragma once

#include "scene/globals.h"
#include "swatches/style_list.h"

class AFile;
class VolmoSwatchControl;

class VolmoLightingStyleManager
{
public:
    StyleList styles{1};

    // Each light of the scene takes the settings of its counterpart, with undo. False, and nothing changes, when the
    // preset has too few.
    bool applyStyle(VolmoStyle* style, SceneX* target);
    void deleteStyles(bool selectedOnly, bool deleteFiles);
    bool dropSwatch(VolmoSwatchControl& source, VolmoSwatchControl* target);

    int saveLibrary(AFile& file); // see style_library.h
    int importLibrary(AFile& file, bool replace);
};
