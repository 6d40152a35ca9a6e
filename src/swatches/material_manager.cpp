#include "swatches/material_manager.h"

#include "document/app.h"
#include "document/member_names.h"
#include "document/object_manager.h"
#include "document/panel_calls.h"
#include "document/ui_strings.h"
#include "scene/scene.h"
#include "swatches/material_style.h"
#include "swatches/member_scene.h"
#include "swatches/style_kinds.h"
#include "swatches/style_library.h"

#include <cstdio>

static MaterialX* materialOf(const VolmoStyle& style)
{
    return memberAs<MaterialX>(style.memberRef());
}

static int ask(int text, const char* name, const char* third = nullptr)
{
    char question[512];
    std::snprintf(question, sizeof question, uiString(text), name);
    return askUser(2, question, "Yes", "No", third);
}

VolmoStyle* VolmoMaterialManager::styleForMaterial(const MaterialX& material) const
{
    for (int i = 0; i < styles.count(); i++)
        if (styles.at(i)->memberRef() == material.ref())
            return styles.at(i);
    return nullptr;
}

VolmoStyle* VolmoMaterialManager::addStyleFor(MaterialX& material)
{
    return styles.place(new VolmoMaterialStyle(currentScene(), material, CopyForLibrary), StyleList::NotPlaced,
                        StyleList::NotPlaced);
}

VolmoStyle* VolmoMaterialManager::offerCopyIfPlaced(VolmoStyle* style)
{
    const VolmoStyle* present = styles.findByName(style->memberRef());
    if (!present || present->binRow() < 0 || ask(242, style->name()) != 1)
        return style;
    return style->copyTo(style->scene(), style->name(), CopyWithinScene);
}

// By an object or a swatch. What only an undo step still refers to isn't: the scene drops it with the step.
static bool isWorn(MaterialX& material)
{
    const unsigned char kept = std::exchange(material.keep, 0);
    currentScene()->markUsedMembers();
    currentScene()->markKeptMembers();
    material.keep = kept;
    return material.marked;
}

// In the bin or on an object, as a drop from one onto the other makes it: nobody would miss this one.
static bool hasCopy(const StyleList& styles, MaterialX& material)
{
    const SceneX& scene = *currentScene();
    const std::string stem = stemOf(material.name());
    for (int i = 0; i < scene.materialCount(); i++) {
        MaterialX& other = *scene.materialAt(i);
        if (&other == &material || stemOf(other.name()) != stem)
            continue;
        const VolmoStyle* swatch = styles.findByName(other.ref());
        if (((swatch && swatch->binRow() >= 0) || isWorn(other)) && contentOf(other) == contentOf(material))
            return true;
    }
    return false;
}

VolmoMaterialManager::Fate VolmoMaterialManager::keepEditorMaterial(VolmoStyle* style, bool offersCancel)
{
    MaterialX* material = materialOf(*style);
    if (!material || style->binRow() >= 0)
        return Gone;
    material->keep = 0;
    if (isWorn(*material) || hasCopy(styles, *material))
        return Gone;
    const Fate fate = Fate(ask(241, style->name(), offersCancel ? "Cancel" : nullptr));
    if (fate != Kept)
        return fate;
    style = styles.place(style, StyleList::NextFreeCell, StyleList::NextFreeCell);
    showSwatch(*style);
    getApp()->sceneManager->saveSwatchBin(MaterialSwatch, style, false);
    return Kept;
}

// ---- Those that other panels show

static bool isInPalette(const VolmoStyle& style)
{
    for (int part = 0; part < 6; part++)
        if (const NamedRef* material = getApp()->objectManager->partMaterial(part);
            material && *material == style.memberRef())
            return true;
    return false;
}

bool VolmoMaterialManager::keepShown(VolmoStyle& style)
{
    const bool isEdited = editedMaterial() == &style;
    if (!isEdited && !(panelOpen(PalettePanel) && isInPalette(style)))
        return false;
    style.setBinCell(StyleList::NotPlaced, StyleList::NotPlaced);
    style.setSelection(VolmoStyle::NotSelected);
    if (MaterialX* material = materialOf(style); material && (isEdited || !panelOpen(MaterialPanel)))
        material->keep = 1;
    return true;
}

void VolmoMaterialManager::selectUnusedStyles()
{
    styles.select(nullptr, false);
    for (int i = 0; i < styles.count(); i++) {
        VolmoStyle* style = styles.at(i);
        MaterialX* material = materialOf(*style);
        if (!material || style->binRow() < 0 || editedMaterial() == style || isInPalette(*style))
            continue;
        if (!isWorn(*material))
            styles.select(style, true);
    }
}

void VolmoMaterialManager::deselectHidden()
{
    for (int i = 0; i < styles.count(); i++) {
        VolmoStyle* style = styles.at(i);
        if (!style->selection() || style->binRow() >= 0 || editedMaterial() == style || isInPalette(*style))
            continue;
        styles.deselect(*style);
        redrawSwatches(MaterialStylePanel);
    }
}

void VolmoMaterialManager::deleteStyles(bool selectedOnly, bool deleteFiles)
{
    deletePresets(MaterialSwatch, selectedOnly, deleteFiles);
    updatePanel(MaterialPanel);
    refreshPalette();
}

void VolmoMaterialManager::forgetPurged()
{
    for (int i = styles.count() - 1; i >= 0; i--)
        if (VolmoStyle* style = styles.at(i); style->binRow() < 0 && !style->hasContent())
            styles.remove(style);
}

void VolmoMaterialManager::refreshPalette()
{
    updatePanel(PalettePanel);
}

int VolmoMaterialManager::writeLibrary(AFile& file)
{
    return writeStyleLibrary(MaterialSwatch, file);
}

int VolmoMaterialManager::readLibrary(AFile& file, bool replace)
{
    return readStyleLibrary(MaterialSwatch, file, replace);
}
