#include "panels/bin_panels.h"

#include "core/replacing_file.h"
#include "document/app.h"
#include "document/default_scene.h"
#include "document/member_names.h"
#include "document/object_manager.h"
#include "document/panel_calls.h"
#include "modeling/extrusion_style.h"
#include "panels/value_dialog.h"
#include "scene/scene.h"
#include "scene/scene_operations.h"
#include "swatches/light_style.h"
#include "swatches/lighting_style.h"
#include "swatches/lighting_style_manager.h"
#include "swatches/material_manager.h"
#include "swatches/object_style.h"
#include "swatches/object_style_manager.h"
#include "ui/alerts.h"

#include <cstring>

// ---- Of all bins

static bool hasSelected(SwatchPanel& panel)
{
    for (int i = 0; i < panel.presets().count(); i++)
        if (panel.presets().at(i)->selection())
            return true;
    return false;
}

static bool wantsToDelete(SwatchPanel& panel)
{
    return alertBox(panel.topLevel(),
                    "Are you sure you want to delete the swatches\rfrom the bin?\r\rThis will also delete them from "
                    "the disk.\r\rThis cannot be undone.",
                    "Yes", "No") == 1;
}

static void deleteWithFiles(SwatchKind kind, bool selectedOnly)
{
    if (kind == MaterialSwatch)
        getApp()->materialManager->deleteStyles(selectedOnly, true); // whose editors follow
    else
        deletePresets(kind, selectedOnly, true);
}

static void deleteSelected(SwatchPanel& panel, const qvEvent&)
{
    if (wantsToDelete(panel))
        deleteWithFiles(panel.bin.kind, true);
}

// With Alt the other bins, too. Those who clear the materials keep their object styles.
static void clearBin(SwatchPanel& panel, const qvEvent& event)
{
    if (!wantsToDelete(panel))
        return;
    const SwatchKind own = panel.bin.kind;
    for (const StyleKind& kind : styleKinds)
        if (kind.kind == own || (event.alt && !(own == MaterialSwatch && kind.kind == ObjectStyleSwatch)))
            deleteWithFiles(kind.kind, false);
    showStyleName();
}

static void duplicateSelected(SwatchPanel& panel, const qvEvent&)
{
    StyleList& presets = panel.presets();
    std::vector<VolmoStyle*> selected; // the copies join the list
    for (int i = 0; i < presets.count(); i++)
        if (presets.at(i)->selection())
            selected.push_back(presets.at(i));
    for (VolmoStyle* preset : selected) {
        VolmoStyle* const copy = presets.addCopy(preset, true);
        getApp()->sceneManager->saveSwatchBin(panel.bin.kind, copy, false);
        panel.scrollTo(*copy);
    }
}

// Puts a new preset into the next cell, selects it, shows it and saves it.
static void addPreset(SwatchPanel& panel, VolmoStyle* preset)
{
    preset = panel.presets().place(preset, StyleList::NextFreeCell, StyleList::NextFreeCell);
    panel.presets().select(preset, false);
    panel.scrollTo(*preset);
    getApp()->sceneManager->saveSwatchBin(panel.bin.kind, preset, false);
}

static void saveAgain(SwatchPanel& panel, VolmoStyle& preset)
{
    preset.isEdited = false; // what was tried out until now is wanted
    preset.noteSaving();
    preset.setThumbnailDirty(true);
    panel.redrawSwatches();
    getApp()->sceneManager->saveSwatchBin(panel.bin.kind, &preset, false);
}

// ---- Lights

static void applyLight(SwatchPanel& panel, const qvEvent&)
{
    auto* preset = static_cast<VolmoLightStyle*>(panel.presets().firstSelected());
    auto* edited = static_cast<VolmoLightStyle*>(editedLight());
    if (!preset || !edited || !preset->light())
        return;
    preset->applyToPreset(*edited);
    reloadLight();
    updatePanel(LightPanel);
    updatePanel(PreviewPanel, 1);
}

static constexpr SwatchCommand lightCommands[] = {
    {1, 195, applyLight, hasSelected},     {}, {2, 196, duplicateSelected, hasSelected},
    {3, 197, deleteSelected, hasSelected}, {}, {4, 202, clearBin},
};

// ---- Materials

static void selectUnusedMaterials(SwatchPanel& panel, const qvEvent&)
{
    getApp()->materialManager->selectUnusedStyles();
    panel.redrawSwatches();
    updatePanel(MaterialPanel);
    updatePanel(PalettePanel, 1);
}

static constexpr SwatchCommand materialCommands[] = {
    {10315, 171, duplicateSelected, hasSelected},
    {10316, 172, selectUnusedMaterials},
    {10317, 173, deleteSelected, hasSelected},
    {},
    {10322, 178, clearBin},
};

// ---- Object styles

enum { ShowNamesText = 180, HideNamesText = 181 };

static void toggleNames(SwatchPanel& panel, const qvEvent&)
{
    panel.showTexts(!panel.showsTexts());
}

// False: the user has given up.
static bool askStyleName(SwatchPanel& panel, char name[256])
{
    std::strcpy(name, freeName(*currentScene(), "Object Style").c_str());
    do
        if (!runValueDialog(panel.topLevel(), "Object Style Name", "Enter Object Style Name:", 120, name, name))
            return false;
    while (!*name);
    return checkNewName(name, ObjectStyleSwatch);
}

static void saveStyle(SwatchPanel& panel, const qvEvent& event)
{
    VolmoObjectManager& objects = *getApp()->objectManager;
    const ObjectXStyle* style = objects.currentStyle();
    char name[256];
    if (!style)
        return;
    if (VolmoStyle* saved = panel.presets().findByName(style->ref()))
        return saveAgain(panel, *saved);
    if (!askStyleName(panel, name) || !objects.currentStyle())
        return;
    if (isStandardMember(*objects.currentStyle()))
        objects.makeStylesUnique(); // that one keeps its name
    auto* preset = new VolmoObjectStyle(currentScene(), *objects.currentStyle(), !event.control, CopyForLibrary);
    preset->rename(name);
    addPreset(panel, preset);
}

static void applyStyle(SwatchPanel& panel, const qvEvent& event)
{
    if (!getApp()->objectStyleManager->applyToSelection(panel.presets().firstSelected(), event.alt))
        return;
    getApp()->objectManager->selectionChanged();
    updatePanel(PreviewPanel, 1);
}

static void unlinkStyles(SwatchPanel&, const qvEvent&)
{
    getApp()->objectManager->makeStylesUnique();
}

static void removeStyles(SwatchPanel&, const qvEvent&)
{
    getApp()->objectManager->resetStylesToDefault();
}

static void selectUnusedStyles(SwatchPanel& panel, const qvEvent&)
{
    StyleList& presets = panel.presets();
    presets.select(nullptr, false);
    for (int i = 0; i < presets.count(); i++) {
        ObjectXStyle* style = static_cast<VolmoObjectStyle*>(presets.at(i))->extrusionStyle();
        if (!style)
            continue;
        const unsigned char kept = std::exchange(style->keep, 0); // by its preset
        if (!currentScene()->isMemberUsed(style))
            presets.select(presets.at(i), true);
        style->keep = kept;
    }
    panel.redrawSwatches();
}

static bool hasCurrentStyle(SwatchPanel&)
{
    return getApp()->objectManager->currentStyle();
}

static bool hasStyledObject(SwatchPanel&) // not always the first selected one
{
    Array<ObjectXStyle*> styles;
    getApp()->objectManager->selectedStyles(styles);
    return styles.count();
}

static bool canApplyStyle(SwatchPanel& panel)
{
    return hasSelected(panel) && hasStyledObject(panel);
}

static constexpr SwatchCommand objectStyleCommands[] = {
    {10311, 182, saveStyle, hasCurrentStyle},
    {10312, 183, applyStyle, canApplyStyle},
    {10313, 184, unlinkStyles, hasStyledObject},
    {10314, 185, removeStyles, hasStyledObject},
    {},
    {10315, 186, duplicateSelected, hasSelected},
    {10316, 187, selectUnusedStyles},
    {10317, 188, deleteSelected, hasSelected},
    {},
    {BinToggleTexts, ShowNamesText, toggleNames, nullptr, HideNamesText},
    {10322, 193, clearBin},
};

// ---- Lightings

static void saveLighting(SwatchPanel& panel, const qvEvent&)
{
    addPreset(panel, new VolmoLightingStyle(currentScene(), currentScene()));
}

static void applyLighting(SwatchPanel& panel, const qvEvent&)
{
    if (VolmoStyle* preset = panel.presets().firstSelected())
        getApp()->lightingStyleManager->applyStyle(preset, currentScene());
}

static constexpr int libraryTypes[] = {qvFileSpec::LightingStyleLibraries};

static void readLibrary(bool replace)
{
    qvFileSpec chosen;
    if (!chosen.chooseOpen(1, libraryTypes, "Select Lighting Styles Library"))
        return;
    AFile library(chosen.path());
    if (!library.openRead())
        getApp()->lightingStyleManager->importLibrary(library, replace);
}

static void loadLibrary(SwatchPanel&, const qvEvent&)
{
    readLibrary(true);
}

static void appendLibrary(SwatchPanel&, const qvEvent&)
{
    readLibrary(false);
}

static void saveLibrary(SwatchPanel&, const qvEvent&)
{
    qvFileSpec chosen;
    if (!chosen.chooseSave(1, libraryTypes, "Save Lighting Styles Library"))
        return;
    ReplacingFile library(chosen.path());
    if (library.openWrite() || getApp()->lightingStyleManager->saveLibrary(library) || library.commit())
        getApp()->showMessage((std::string("Unable to save:\r") + chosen.path()).c_str());
}

static constexpr SwatchCommand lightingCommands[] = {
    {10319, 0, loadLibrary},
    {10320, 0, appendLibrary},
    {10321, 0, saveLibrary},
    {10311, 204, saveLighting},
    {10312, 205, applyLighting, hasSelected},
    {},
    {10315, 206, duplicateSelected, hasSelected},
    {10317, 208, deleteSelected, hasSelected},
    {},
    {10322, 213, clearBin},
};

// ---- The bins

static constexpr SwatchBin bins[] = {
    {MaterialSwatch, MaterialDrag, 60, 60, 11200, 0, 0, true, SwatchBin::NoTexts, 95, 170, materialCommands},
    {ObjectStyleSwatch, ObjectStyleDrag, 74, 83, 11400, 11800, 12000, false, SwatchBin::TextsOnDemand, 115, 179,
     objectStyleCommands},
    {LightSwatch, LightDrag, 60, 60, 11200, 0, 0, false, SwatchBin::NoTexts, 95, 194, lightCommands},
    {LightingStyleSwatch, LightingStyleDrag, 120, 83, 11400, 11600, 11800, false, SwatchBin::AlwaysTexts, 95, 203,
     lightingCommands},
};

const SwatchBin& swatchBin(SwatchKind kind)
{
    return bins[kind - MaterialSwatch];
}
