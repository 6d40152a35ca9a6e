#include "panels/preferences_dialog.h"

#include "core/feedback.h"
#include "core/support_files.h"
#include "document/app.h"
#include "document/default_scene.h"
#include "document/frame_manager.h"
#include "document/panel_calls.h"
#include "document/prefs.h"
#include "document/scene_manager.h"
#include "modeling/extrusion_style.h"
#include "modeling/profile.h"
#include "render/scene_renderer.h"
#include "scene/material.h"
#include "scene/object.h"
#include "scene/scene.h"
#include "ui/alerts.h"
#include "ui/edit_field.h"
#include "ui/frame_window.h"
#include "ui/value_control.h"

#include <cstdlib>

enum Id {
    ShadowMenu = 3,
    SaveMenu = 4,
    RestorePrefs = 7,
    RestoreFiles = 8,
    OffsetX = 9,
    OffsetY = 10,
    OffsetZ = 11,
    GroundOffset = 13,
    Undos = 14,
    RealtimeSliders = 22,
    AlertAboutTweaks = 23,
    HardShading = 24
};
enum SaveMode { Binary = 1, Ascii = 2 };

static constexpr int mostUndos = 49;

// ---- The controls

static constexpr Choice shadowSizes[] = {{256, "250"},   {512, "500"},   {1024, "1000"}, {1536, "1500"},
                                         {2048, "2000"}, {3072, "3000"}, {4096, "4000"}};
static constexpr Choice saveModes[] = {{Binary, "Binary (for smaller files)"},
                                       {Ascii, "ASCII (for Macintosh compatibility)"}};

static constexpr ControlRow label(int x, int y, const char* text, int width = 113)
{
    return kit::caption(x, y, text).sized(width, 15);
}

static constexpr ControlRow numberField(int id, int x, int y)
{
    return kit::number(id, x, y, 0, "", 0, 0, 0).sized(40, 18);
}

static constexpr ControlRow largeButton(int id, int x, int y, const char* text)
{
    return kit::button(id, x, y, text).sized(72, 20).with(ControlRow::Large);
}

static const qvColor lightEdge(2), darkEdge(4);

static const ControlRow rows[] = {
    label(25, 15, "Shadow Map Size"),
    kit::menu(ShadowMenu, 142, 14, shadowSizes).sized(90, 16),
    label(25, 40, "Duplication Offset", 103),
    label(130, 40, "X", 11),
    numberField(OffsetX, 142, 38),
    label(192, 40, "Y", 11),
    numberField(OffsetY, 203, 38),
    label(254, 40, "Z", 11),
    numberField(OffsetZ, 265, 38),
    label(25, 65, "Default Hard Shading"),
    numberField(HardShading, 142, 63),
    label(186, 65, "\xB0", 11),
    label(25, 90, "Save Project Data As"),
    kit::menu(SaveMenu, 142, 89, saveModes).sized(90, 16),
    label(25, 115, "Number of Undos"),
    kit::field(Undos, 142, 113).sized(40, 18),
    kit::line(24, 150, 327, 1).on(lightEdge),
    kit::line(24, 151, 327, 1).on(darkEdge),
    label(25, 175, "Ground Y Offset"),
    numberField(GroundOffset, 142, 173),
    kit::check(RealtimeSliders, 25, 200, "Real-time slider interaction").sized(220, 15),
    kit::check(AlertAboutTweaks, 25, 216, "Show Alert Before Tweaking Objects").sized(220, 15),
    kit::line(24, 250, 327, 1).on(lightEdge),
    kit::line(24, 251, 327, 1).on(darkEdge),
    kit::caption(25, 275, "Restore prefs to factory settings").sized(210, 18).with(ControlRow::Large),
    largeButton(RestorePrefs, 263, 274, "Restore"),
    kit::caption(25, 310, "Restore files to factory settings").sized(210, 18).with(ControlRow::Large),
    largeButton(RestoreFiles, 263, 309, "Restore"),
    kit::line(24, 345, 327, 1).on(lightEdge),
    kit::line(24, 346, 327, 1).on(darkEdge),
    largeButton(TableDialog::Ok, 153, 370, "OK"),
};

// ---- What they show

static void setHardShading(VolmoPrefs& prefs, double degrees)
{
    prefs.hardShadingAngle = degrees;
    Object::setDefaultHardShadingAngle(degrees);
}

static void setSaveMode(VolmoPrefs& prefs, bool ascii)
{
    saveModeFlag = prefs.saveMode = ascii;
}

static void setRealtimeSliders(VolmoPrefs& prefs, bool on)
{
    realtimeSlidersFlag = prefs.realtimeSliders = on;
}

static double shownShadowSize(VolmoPrefs& prefs) // the menu has no others
{
    for (const Choice& size : shadowSizes)
        if (prefs.shadowQuality <= size.id)
            return size.id;
    return std::end(shadowSizes)[-1].id;
}

using Prefs = VolmoPrefs;
static const Setting<Prefs> settings[] = {
    {ShadowMenu, shownShadowSize, [](Prefs& p, double size) { p.setShadowQuality(int(size)); }},
    {SaveMenu, [](Prefs& p) { return double(p.saveMode ? Ascii : Binary); },
     [](Prefs& p, double mode) { setSaveMode(p, int(mode) == Ascii); }},
    {OffsetX, [](Prefs& p) { return p.duplicationOffset.x; }, [](Prefs& p, double x) { p.duplicationOffset.x = x; }},
    {OffsetY, [](Prefs& p) { return p.duplicationOffset.y; }, [](Prefs& p, double y) { p.duplicationOffset.y = y; }},
    {OffsetZ, [](Prefs& p) { return p.duplicationOffset.z; }, [](Prefs& p, double z) { p.duplicationOffset.z = z; }},
    {GroundOffset, [](Prefs& p) { return double(p.groundPlaneValue); },
     [](Prefs& p, double y) { p.setGroundPlane(p.groundPlane, int(y)); }},
    {RealtimeSliders, [](Prefs& p) { return double(p.realtimeSliders); },
     [](Prefs& p, double on) { setRealtimeSliders(p, on != 0); }},
    {AlertAboutTweaks, [](Prefs& p) { return double(p.doIAlertAboutTweaks); },
     [](Prefs& p, double on) { p.doIAlertAboutTweaks = on != 0; }},
    {HardShading, [](Prefs& p) { return p.hardShadingAngle; }, setHardShading},
};

VolmoPrefsDialog::VolmoPrefsDialog() : TableDialog(370, 395, "User Preferences", rows)
{
    showPrefs();
}

void VolmoPrefsDialog::showPrefs()
{
    VolmoPrefs& prefs = *getApp()->prefs;
    controls.fill(prefs, settings);
    controls.showText(SaveMenu, prefs.saveMode ? "ASCII" : "Binary");
    controls.showText(Undos, std::to_string(prefs.numberUndos).c_str());
}

void VolmoPrefsDialog::onControl(const qvEvent& event)
{
    VolmoPrefs& prefs = *getApp()->prefs;
    switch (event.controlId) {
    case RestorePrefs:
        return restoreFactoryPrefs();
    case RestoreFiles:
        return restoreFactoryFiles();
    case Undos: {
        const int n = std::atoi(controls.text(Undos).c_str());
        if (!controls.isEntered(event))
            return;
        if (n >= 0 && n <= mostUndos && n != prefs.numberUndos)
            prefs.setNumberUndos(n); // which throws away the steps that there are
        return controls.showText(Undos, std::to_string(prefs.numberUndos).c_str());
    }
    }
    controls.apply(event, settings, std::vector{&prefs}, [] {});
    if (event.controlId == SaveMenu)
        showPrefs();
}

bool VolmoPrefsDialog::accept()
{
    endTyping();
    return true;
}

// ---- As the program came

static void resetDefaultStyle(SceneX& scene)
{
    auto* style = scene.findObjectStyle<ObjectXStyle>("defaultObjXStyle");
    if (!style)
        return;
    style->resetToDefaults();
    if (const Profile* bevel = libraryProfileInScene(&scene, libraryProfileIndex("Bevel, Medium"))) {
        style->setPerimProfile(bevel->name());
        style->setHoleProfile(bevel->name());
    }
}

void VolmoPrefsDialog::restoreFactoryPrefs()
{
    const QuorvaneApp& app = *getApp();
    VolmoSceneManager& scenes = *app.sceneManager;
    VolmoPrefs& prefs = *app.prefs;
    const VolmoPrefs usual;
    prefs.defaultGroup = usual.defaultGroup;
    prefs.duplicationOffset = usual.duplicationOffset;
    prefs.retainTexturesBetweenRenders = usual.retainTexturesBetweenRenders;
    prefs.doIAlertAboutTweaks = usual.doIAlertAboutTweaks;
    prefs.doIMentionWebUpdates = usual.doIMentionWebUpdates;
    prefs.setShadowQuality(usual.shadowQuality);
    prefs.setGroundPlane(usual.groundPlane, usual.groundPlaneValue);
    prefs.setNumberUndos(usual.numberUndos);
    setRealtimeSliders(prefs, usual.realtimeSliders);
    setHardShading(prefs, usual.hardShadingAngle);
    setSaveMode(prefs, usual.saveMode);
    std::fill_n(scenes.lastVersionCheck, 3, 0);
    scenes.renderer->current.background = RenderContext().background;
    scenes.renderer->setAntiAliasPreset(6);
    scenes.userSettings.keep({"AntiAliasLevel", "BackgroundColor", "DefaultGroup", "DoIAlertAboutTweaks",
                              "DoIMentionWebUpdates", "DuplicationOffset", "GroundPlane", "HardShadingAngle",
                              "LastVersionCheck", "NumberUndos", "RealtimeSliders", "RetainTexturesBetweenRenders",
                              "SaveMode", "ShadowQuality"});

    if (SceneX* scene = currentScene()) {
        scene->touchOutlineProfiles();
        if (auto* material = scene->findMaterial("defaultMtl"))
            material->setDefaults();
        showMaterial(nullptr);
        resetDefaultStyle(*scene);
    }
    showPrefs();
}

void VolmoPrefsDialog::restoreFactoryFiles()
{
    if (alertBox(this,
                 "This will restore the master workspaces, maps, presets, and swatches.\r\rYour user-defined files "
                 "will be deleted, but your custom edges stay.",
                 "OK", "Cancel") != 1)
        return;
    const QuorvaneApp& app = *getApp();
    BusyCursor cursor;
    if (!installSupportFiles(productFolder, true)) {
        restoreArrowCursor();
        attentionBox("The support files cannot be found.", this);
        return;
    }
    cursor.step();
    rebuildPresetMenus();
    app.prefs->rebuildUserEdgeStyles();
    if (qvPanelChild* objects = app.frameManager->panel(ObjectPanel))
        objects->refresh(0); // its menus show the edges
    cursor.step();
    app.frameManager->clearWorkspaces();
    for (int type : {FrameHost::System, FrameHost::User, FrameHost::Button})
        app.frameManager->readWorkspaces(type);
    cursor.step();
    app.sceneManager->loadSwatchBins(true);
    for (PanelId panel : {MaterialStylePanel, ObjectStylePanel, LightStylePanel, LightingStylePanel})
        updatePanel(panel);
    cursor.step();
    if (qvFrameWindow* window = app.frameManager->frameWindow) {
        window->buildWorkspaceMenu();
        window->redrawWithChildren(true, true);
    }
    restoreArrowCursor();
}

void VolmoSceneManager::showPreferences()
{
    VolmoPrefsDialog().run();
    for (const PanelId panel : {PreviewPanel, ProfilePanel, OutputPanel})
        updatePanel(panel); // the usual floor, background and quality may have come back
    updatePanel(LightPanel, 1);
}
