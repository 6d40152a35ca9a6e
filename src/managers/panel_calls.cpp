#include "managers/panel_calls.h"

#include "app/app.h"
#include "ui/panel.h"
#include "views/frame_manager.h"

static qvPanelChild* openPanel(PanelId panel)
{
    QuorvaneApp* app = getApp();
    return app && app->frameManager ? app->frameManager->panel(panel) : nullptr;
}

// The panel of a known class; null while it isn't open
template <class Panel>
[[maybe_unused]] static Panel* openPanel(PanelId panel)
{
    return dynamic_cast<Panel*>(openPanel(panel));
}

void updatePanel(PanelId panel, int kind)
{
    if (qvPanelChild* child = openPanel(panel))
        child->update(kind);
}

void sendPanelCommand(PanelId panel, int id, intptr_t value, int type)
{
    if (qvPanelChild* child = openPanel(panel))
        child->sendCommand(id, value, type);
}

bool panelOpen(PanelId panel)
{
    return openPanel(panel);
}

void bringForward(PanelId panel)
{
    if (panelOpen(panel))
        getApp()->frameManager->showPanel(panel);
}

void panelsTakeScene()
{
    for (PanelId panel : {ProfilePanel, LightPanel, PreviewPanel})
        if (qvPanelChild* child = openPanel(panel))
            child->refresh(0);
}

// ---- What several panels answer

void clearStylePanels() {}
void redrawSwatches(PanelId) {}
void rebuildPresetMenus() {}

// ---- 0 Output

void renderPreview() {}

// ---- 1 3D preview

CameraX* viewCamera()
{
    return nullptr;
}

bool viewSize(PanelId, int&, int&)
{
    return false;
}

void showOfflineState(bool) {}
void showInView(const qvPicture&) {}
void setOrbitLight(int) {}
void nudgeInView(int, bool, bool) {}

// ---- 2 Timeline

PlaybackMode playbackMode()
{
    return NotPlaying;
}

void stopPlayback() {}
void showTimelineFrame(int) {}

bool timelineKeyDown(const qvEvent&)
{
    return false;
}

void timelineKeyUp(const qvEvent&) {}
void beginInteraction() {}
void endInteraction() {}
void goToCurrentSegmentStart() {}

// ---- 3 Animation controls

void showSegmentTimes() {}

// ---- 4 Objects

void showPlacement() {}

// ---- 5 Object styles

void refreshSwatchOfStyle(const ObjectXStyle*) {}

bool namesAndNotesShown()
{
    return false;
}

// ---- 6 Material Editor

VolmoStyle* editedMaterial()
{
    return nullptr;
}

void showMaterial(VolmoStyle*) {}
void showStyleName() {}
void reloadMaterial() {}

// ---- 7 Material Palette

VolmoStyle* paletteStyle(int)
{
    return nullptr;
}

void setPaletteStyle(int, VolmoStyle*) {}
void showPaletteStyle(int, VolmoStyle*) {}
void swapPalette() {}
void resetPalette() {}

// ---- 9 Light Editor

VolmoStyle* editedLight()
{
    return nullptr;
}

void reloadLight() {}
void alignLightView() {}

// ---- 12 Profile Viewer

void frameProfileView() {}
void showProfileStyle(ObjectXStyle*) {}

ObjectXStyle* shownProfileStyle()
{
    return nullptr;
}
