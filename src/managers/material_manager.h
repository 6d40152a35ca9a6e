// The user's materials: the bin of their swatches, and the way from a swatch into the scene.
#pragma once

#include "core/command_io.h"
#include "managers/style_list.h"
#include "scene/globals.h"

#include <memory>

class AFile;
class MaterialX;
class SceneMember;
class VolmoSwatchControl;
struct SwatchDrop;

class VolmoMaterialManager : public CommandEnabler
{
public:
    VolmoMaterialManager();
    ~VolmoMaterialManager() override;

    StyleList styles{5};

    VolmoStyle* styleForMaterial(const MaterialX& material) const; // null when it has none
    VolmoStyle* addStyleFor(MaterialX& material);                  // without a cell
    VolmoStyle* offerCopyIfPlaced(VolmoStyle* style);              // the copy, or the style itself
    bool keepEditorMaterial(VolmoStyle* style); // asks about a material that would go; whether the bin has it now
    void selectUnusedStyles();
    void deleteStyles(bool selectedOnly, bool deleteFiles);
    void refreshPalette();

    void dropOnScene(const SwatchDrop& drop);
    bool onSwatchDrop(VolmoSwatchControl& source, VolmoSwatchControl* target);

    // Libraries: the materials and swatches of the bin in a file that is open.
    int writeLibrary(AFile& file);
    int readLibrary(AFile& file, bool replace);

    int write(CommandIO&) override { return 0; }
    Registry& keywordTable() override; // the blocks of a library
    const char* className() const override { return "VolmoMaterialManager"; }

private:
    std::unique_ptr<SceneX> m_libraryScene; // only while a library is read or written
};
