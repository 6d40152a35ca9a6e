#include "views/swatch_kinds.h"

#include "document/app.h"
#include "document/object_manager.h"
#include "document/panel_calls.h"
#include "document/scene_manager.h"
#include "swatches/light_manager.h"
#include "swatches/lighting_style_manager.h"
#include "swatches/material_manager.h"
#include "swatches/object_style_manager.h"
#include "swatches/style.h"
#include "swatches/style_kinds.h"
#include "views/swatch_drops.h"

#include <vector>

struct SwatchRow {
    SwatchDrag kind;
    PanelId bin;
    qvPoint markSize;
};
static constexpr SwatchRow swatchRows[] = {
    {MaterialDrag, MaterialStylePanel, {60, 60}},
    {ObjectStyleDrag, ObjectStylePanel, {74, 83}},
    {LightingStyleDrag, LightingStylePanel, {120, 83}},
    {LightDrag, LightStylePanel, {}},
};

qvPoint dropMarkSize(int dragKind)
{
    for (const SwatchRow& row : swatchRows)
        if (row.kind == dragKind)
            return row.markSize;
    return {};
}

void scrollBin(SwatchDrag kind, bool up)
{
    for (const SwatchRow& row : swatchRows)
        if (row.kind == kind)
            sendPanelCommand(row.bin, BinScrollBar, 0, up ? qvEvent::LineUp : qvEvent::LineDown);
}

static void updatePanels(std::initializer_list<PanelId> panels)
{
    for (PanelId panel : panels)
        updatePanel(panel);
    getApp()->sceneManager->updateScene();
}

bool dropOnView(SwatchDrag kind, VolmoStyle& preset, const qvRect& view, const qvPoint& point, bool alt)
{
    const QuorvaneApp& app = *getApp();
    const SwatchDrop drop{.style = &preset, .view = view, .point = point, .share = alt};
    switch (kind) {
    case MaterialDrag:
        app.materialManager->dropOnScene(drop);
        app.materialManager->styles.select(&preset, false);
        if (app.objectManager->currentObject())
            app.materialManager->refreshPalette();
        updatePanels({PalettePanel, MaterialPanel, MaterialStylePanel});
        return true;
    case ObjectStyleDrag:
        if (app.objectStyleManager->applyToSelection(&preset, alt))
            app.materialManager->refreshPalette();
        else
            app.objectStyleManager->dropOnScene(drop);
        app.objectStyleManager->styles.select(&preset, false);
        updatePanels({ObjectStylePanel, PalettePanel, MaterialPanel, MaterialStylePanel});
        return true;
    case LightingStyleDrag:
        app.lightingStyleManager->applyStyle(&preset, app.sceneManager->currentScene.get());
        app.lightingStyleManager->styles.select(&preset, false);
        updatePanel(LightingStylePanel);
        return true;
    default:
        return false;
    }
}

bool dropOnSwatch(SwatchDrag kind, VolmoSwatchControl& source, VolmoSwatchControl* target, bool alt)
{
    const QuorvaneApp& app = *getApp();
    switch (kind) {
    case MaterialDrag:
        return app.materialManager->onSwatchDrop(source, target);
    case ObjectStyleDrag:
        return app.objectStyleManager->onSwatchDrop(source, target, alt);
    case LightingStyleDrag:
        return app.lightingStyleManager->dropSwatch(source, target);
    case LightDrag:
        return app.lightManager->dropSwatch(source, target);
    default:
        return false;
    }
}

// ---- Missing images

enum RepairAnswer { Repair = 1, Delete = 2 };

// An image belongs to all that use it.
static void showRepairedImages(const std::vector<VolmoStyle*>& presets)
{
    for (VolmoStyle* preset : presets)
        preset->setThumbnailDirty(true);
    for (PanelId panel : {MaterialPanel, PalettePanel})
        updatePanel(panel);
    for (PanelId panel : {MaterialStylePanel, ObjectStylePanel})
        redrawSwatches(panel);
    updatePanel(PreviewPanel, 1);
    for (VolmoStyle* preset : presets) // and no others: a second window may have edited those
        getApp()->sceneManager->saveSwatchBin(styleKindOf(preset->className())->kind, preset, false);
}

void repairImages(VolmoStyle& preset)
{
    const StyleKind* const kind = styleKindOf(preset.className());
    if (!kind)
        return;
    std::vector<VolmoStyle*> incomplete;
    for (const StyleList* bin : {&binOf(MaterialSwatch), &binOf(ObjectStyleSwatch)})
        for (int i = 0; i < bin->count(); i++)
            if (bin->at(i)->hasMissingImages())
                incomplete.push_back(bin->at(i));

    const int answer = getApp()->sceneManager->askRepairSwatch(preset, kind->word);
    if (answer == Repair)
        return showRepairedImages(incomplete);
    if (answer != Delete)
        return;
    binOf(kind->kind).select(&preset, false);
    if (kind->kind == MaterialSwatch)
        getApp()->materialManager->deleteStyles(true, true); // whose editors follow
    else
        deletePresets(kind->kind, true, true);
}
