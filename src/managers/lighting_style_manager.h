// The user's lightings: the bin of their swatches, each with a scene of its own that holds the lights.
#pragma once

#include "core/command_io.h"
#include "managers/style_list.h"
#include "scene/globals.h"

#include <memory>

class AFile;
class VolmoSwatchControl;

class VolmoLightingStyleManager : public CommandEnabler
{
public:
    VolmoLightingStyleManager();
    ~VolmoLightingStyleManager() override;

    StyleList styles{1};

    bool applyStyle(VolmoStyle* style, SceneX* target); // its lights replace those of the scene
    void deleteStyles(bool selectedOnly, bool deleteFiles);
    bool dropSwatch(VolmoSwatchControl& source, VolmoSwatchControl* target);

    // Libraries: the presets of the bin in a file that is open.
    int saveLibrary(AFile& file);
    int importLibrary(AFile& file, bool replace);

    int write(CommandIO&) override { return 0; }
    Registry& keywordTable() override; // the blocks of a library
    const char* className() const override { return "VolmoLightingStyleManager"; }

private:
    std::unique_ptr<SceneX> m_libraryScene; // only while a library is read or written
};
