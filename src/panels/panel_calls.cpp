#include "document/panel_calls.h"

#include "document/app.h"
#include "document/frame_manager.h"
#include "document/object_manager.h"
#include "document/scene_manager.h"
#include "modeling/extrusion_style.h"
#include "panels/animation_panel.h"
#include "panels/light_panel.h"
#include "panels/material_panel.h"
#include "panels/object_panel.h"
#include "panels/output_panel.h"
#include "panels/palette_panel.h"
#include "panels/preview_panel.h"
#include "panels/profile_panel.h"
#include "panels/swatch_panel.h"
#include "panels/timeline_panel.h"
#include "swatches/light_style.h"
#include "swatches/material_style.h"
#include "swatches/object_style_manager.h"
#include "ui/alerts.h"
#include "ui/frame_window.h"

#include <set>

static qvPanelChild* openPanel(PanelId panel)
{
    QuorvaneApp* app = getApp();
    return app && app->frameManager ? app->frameManager->panel(panel) : nullptr; // none while the run ends
}

// The panel of a known class; null while it isn't open
template <class Panel>
static Panel* openPanel(PanelId panel)
{
    return dynamic_cast<Panel*>(openPanel(panel));
}

static VolmoProfilePanel* profiles()
{
    return openPanel<VolmoProfilePanel>(ProfilePanel);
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
    for (PanelId panel : {ProfilePanel, MaterialPanel, LightPanel, PreviewPanel})
        if (qvPanelChild* child = openPanel(panel))
            child->refresh(0);
}

// ---- What several panels answer

void clearStylePanels()
{
    if (auto* materials = openPanel<VolmoMaterialPanel>(MaterialPanel))
        materials->clearEditedStyle();
    if (auto* lights = openPanel<VolmoLightPanel>(LightPanel))
        lights->releaseStyle();
}

void redrawSwatches(PanelId panel)
{
    if (auto* bin = openPanel<SwatchPanel>(panel))
        bin->redrawSwatches();
}

void forgetSwatches(const VolmoStyle& preset)
{
    VolmoSwatchControl::forget(preset);
}

void showSwatch(VolmoStyle& preset)
{
    if (auto* bin = openPanel<SwatchPanel>(styleKindOf(preset.className())->panel))
        bin->scrollTo(preset);
}

int askUser(int unasked, const char* question, const char* first, const char* second, const char* third)
{
    const QuorvaneApp& app = *getApp();
    return app.sceneManager->quietMode ? unasked
                                       : alertBox(app.frameManager->frameWindow, question, first, second, third);
}

// ---- 0 Output

void renderPreview()
{
    showRenderedPreview();
}

// ---- 1 3D preview

static Volmo3DPanel* preview()
{
    return openPanel<Volmo3DPanel>(PreviewPanel);
}

CameraX* viewCamera()
{
    return preview() ? preview()->viewer().camera() : nullptr;
}

bool viewSize(PanelId panel, int& width, int& height)
{
    const qvWindow* view = nullptr;
    if (panel == PreviewPanel && preview())
        view = &preview()->viewer();
    else if (panel == ProfilePanel && profiles())
        view = &profiles()->viewer();
    if (!view)
        return false;
    width = view->frameRect().width();
    height = view->frameRect().height();
    return true;
}

void showOfflineState(bool on)
{
    if (preview())
        preview()->setOfflineCameraCheckbox(on);
}

void showInView(const qvPicture& picture)
{
    if (preview())
        preview()->viewer().showPicture(picture);
}

void setOrbitLight(int index)
{
    if (preview())
        preview()->manipulator().setOrbitLight(index);
}

void nudgeInView(int arrow, bool shift, bool isRepeat)
{
    if (preview())
        preview()->nudge(ViewManipulator::Direction(arrow), shift, isRepeat);
}

// ---- 2 Timeline

static VolmoAnimTimelinePanel* timeline()
{
    return openPanel<VolmoAnimTimelinePanel>(TimelinePanel);
}

PlaybackMode playbackMode()
{
    return timeline() ? timeline()->playbackMode() : NotPlaying;
}

void stopPlayback()
{
    if (timeline())
        timeline()->stopPlayback();
}

void showTimelineFrame(int frame)
{
    if (timeline())
        timeline()->setCurrentFrame(frame);
}

bool timelineKeyDown(const qvEvent& event)
{
    const bool isForTimeline = VolmoAnimTimelinePanel::takesKey(event);
    if (isForTimeline && timeline())
        timeline()->pressKey(event);
    return isForTimeline;
}

void timelineKeyUp(const qvEvent& event)
{
    constexpr DWORD longestTap = 700; // ms
    if (timeline())
        timeline()->releaseKey(event, longestTap);
}

void endSpaceTap()
{
    if (timeline())
        timeline()->endSpaceTap();
}

void beginInteraction()
{
    if (timeline())
        timeline()->beginInteraction();
}

void endInteraction()
{
    if (timeline())
        timeline()->endInteraction();
}

void goToCurrentSegmentStart()
{
    if (timeline())
        timeline()->goToCurrentSegmentStart();
}

// ---- 3 Animation controls

static VolmoAnimControlPanel* animationControls()
{
    return openPanel<VolmoAnimControlPanel>(AnimationControlPanel);
}

void showSegmentTimes()
{
    if (animationControls())
        animationControls()->showSegmentTimes();
}

void rebuildPresetMenus()
{
    if (animationControls())
        animationControls()->rebuildPresetMenus();
}

// ---- 4 Objects

void showPlacement()
{
    if (auto* objects = openPanel<VolmoObjectPanel>(ObjectPanel))
        objects->onTimeChanged();
}

// ---- 5 Object styles

void refreshSwatchOfStyle(const ObjectXStyle* style)
{
    VolmoStyle* preset = style ? getApp()->objectStyleManager->styles.findByName(style->ref()) : nullptr;
    if (!preset)
        return;
    preset->setThumbnailDirty(true);
    redrawSwatches(ObjectStylePanel);
    getApp()->sceneManager->saveEditedSwatch(ObjectStyleSwatch, *preset);
}

void refreshSwatchesOfSelection()
{
    Array<ObjectXStyle*> styles;
    getApp()->objectManager->selectedStyles(styles);
    for (const ObjectXStyle* style : std::set(styles.begin(), styles.end())) // many objects may share one
        refreshSwatchOfStyle(style);
}

bool namesAndNotesShown()
{
    const auto* bin = openPanel<SwatchPanel>(ObjectStylePanel);
    return bin && bin->showsTexts();
}

// ---- 6 Material Editor

static VolmoMaterialPanel* materials()
{
    return openPanel<VolmoMaterialPanel>(MaterialPanel);
}

VolmoStyle* editedMaterial()
{
    return materials() ? materials()->style() : nullptr;
}

void showMaterial(VolmoStyle* style)
{
    if (materials())
        materials()->setMaterialStyle(static_cast<VolmoMaterialStyle*>(style));
}

bool releaseMaterial()
{
    return !materials() || materials()->release();
}

void showStyleName()
{
    if (materials())
        materials()->showStyleName();
}

void reloadMaterial()
{
    if (materials())
        materials()->reloadMaterial();
}

// ---- 7 Material Palette

static VolmoPalettePanel* palette()
{
    return openPanel<VolmoPalettePanel>(PalettePanel);
}

VolmoStyle* paletteStyle(int dock)
{
    return palette() ? palette()->entry(dock) : nullptr;
}

void setPaletteStyle(int dock, VolmoStyle* style, int emptiedDock)
{
    if (palette())
        palette()->setEntry(dock, style, emptiedDock);
}

void showPaletteStyle(int dock, VolmoStyle* style)
{
    if (palette())
        palette()->showEntry(dock, style);
}

// ---- 9 Light Editor

static VolmoLightPanel* lights()
{
    return openPanel<VolmoLightPanel>(LightPanel);
}

VolmoStyle* editedLight()
{
    return lights() ? lights()->style() : nullptr;
}

void reloadLight()
{
    if (lights())
        lights()->reloadLight();
}

void alignLightView()
{
    updatePanel(LightPanel, 1);
}

// ---- 12 Profile Viewer

void frameProfileView()
{
    if (profiles())
        profiles()->editor().fitAll();
}

void showProfileStyle(ObjectXStyle* style)
{
    if (profiles())
        profiles()->editor().setStyle(style);
}

ObjectXStyle* shownProfileStyle()
{
    return profiles() ? memberAs<ObjectXStyle>(profiles()->editor().style) : nullptr;
}
