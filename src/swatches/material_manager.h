// The user's materials: the bin of their swatches, and the way from a swatch into the scene.
//
// A material that the editor or the palette shows has a preset in the list, too, but without a cell.
#pragma once

#include "swatches/style_list.h"

class AFile;
class MaterialX;
class VolmoSwatchControl;
struct SwatchDrop;

class VolmoMaterialManager
{
public:
    StyleList styles{5};

    VolmoStyle* styleForMaterial(const MaterialX& material) const; // null when it has none
    VolmoStyle* addStyleFor(MaterialX& material);                  // without a cell
    VolmoStyle* offerCopyIfPlaced(VolmoStyle* style);              // a copy that is in no list yet, or the style itself
    // Asks about a material that would go. Kept: the bin has it now. Stays: the user wants to go on with it, if that is
    // offered.
    enum Fate { Kept = 1, Gone, Stays };
    Fate keepEditorMaterial(VolmoStyle* style, bool offersCancel = false);
    void selectUnusedStyles();
    void deselectHidden(); // those that neither bin, palette nor editor show any more
    void deleteStyles(bool selectedOnly, bool deleteFiles);
    bool keepShown(VolmoStyle& style); // takes the cell from one that editor or palette show; false for others
    void forgetPurged(); // presets without a cell whose materials are gone: else these names would stay taken
    void refreshPalette();

    void dropOnScene(const SwatchDrop& drop);
    bool onSwatchDrop(VolmoSwatchControl& source, VolmoSwatchControl* target);

    int writeLibrary(AFile& file); // see style_library.h
    int readLibrary(AFile& file, bool replace);
};
