#include "managers/panel_calls.h"

#include "app/app.h"
#include "ui/panel.h"
#include "views/frame_manager.h"

static qvPanelChild* openPanel(PanelId panel)
{
    QuorvaneApp* app = getApp();
    return app && app->frameManager ? app->frameManager->panel(panel) : nullptr;
}

void updatePanel(PanelId panel, int kind)
{
    if (qvPanelChild* child = openPanel(panel))
        child->update(kind);
}

void sendPanelCommand(PanelId panel, int id, intptr_t value)
{
    if (qvPanelChild* child = openPanel(panel))
        child->sendCommand(id, value);
}

void panelsTakeScene()
{
    for (PanelId panel : {ProfilePanel, LightPanel, PreviewPanel})
        if (qvPanelChild* child = openPanel(panel))
            child->refresh(0);
}

// ---- What only one panel can answer. None of these panels is made yet, so each answer is the one for a closed panel.

void clearStylePanels() {}

PlaybackMode playbackMode()
{
    return NotPlaying;
}

void stopPlayback() {}
void showTimelineFrame(int) {}

CameraX* viewCamera()
{
    return nullptr;
}

bool viewSize(PanelId, int&, int&)
{
    return false;
}

void frameProfileView() {}
void showOfflineState(bool) {}
void showProfileStyle(ObjectXStyle*) {}

ObjectXStyle* shownProfileStyle()
{
    return nullptr;
}

VolmoStyle* editedMaterial()
{
    return nullptr;
}

void showMaterial(VolmoStyle*) {}
void reloadMaterial() {}
void reloadLight() {}

bool namesAndNotesShown()
{
    return false;
}

void swapPalette() {}
void resetPalette() {}
