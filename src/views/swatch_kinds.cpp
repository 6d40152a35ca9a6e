#include "views/swatch_kinds.h"

#include "app/app.h"
#include "managers/lighting_style_manager.h"
#include "managers/material_manager.h"
#include "managers/object_manager.h"
#include "managers/object_style_manager.h"
#include "managers/panel_calls.h"
#include "managers/scene_manager.h"
#include "managers/swatch_drops.h"

qvPoint dropMarkSize(int dragKind)
{
    switch (dragKind) {
    case MaterialDrag:
        return {60, 60};
    case ObjectStyleDrag:
        return {74, 83};
    case LightingStyleDrag:
        return {120, 83};
    }
    return {};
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
