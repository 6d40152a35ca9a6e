// The user's lights: the bin of their swatches. Their members live in the scene manager's light-bin scene.
#pragma once

#include "core/command_io.h"
#include "managers/style_list.h"
#include "scene/globals.h"

#include <memory>

class AFile;
class LightX;
class VolmoSwatchControl;

class VolmoLightManager : public CommandEnabler
{
public:
    VolmoLightManager();
    ~VolmoLightManager() override;

    StyleList styles{5};

    VolmoStyle* addStyleFor(LightX& light, int row, int column);
    void deleteStyles(bool selectedOnly, bool deleteFiles);
    bool dropSwatch(VolmoSwatchControl& source, VolmoSwatchControl* target);

    // Libraries: the lights and swatches of the bin in a file that is open.
    int saveLibrary(AFile& file);
    int importLibrary(AFile& file, bool replace);

    int write(CommandIO&) override { return 0; }
    Registry& keywordTable() override; // the blocks of a library
    const char* className() const override { return "VolmoLightManager"; }

private:
    std::unique_ptr<SceneX> m_libraryScene; // only while a library is read or written
};
