#include "document/scene_manager.h"

#include "core/feedback.h"
#include "core/temporarily.h"
#include "document/app.h"
#include "document/camera_manager.h"
#include "document/default_scene.h"
#include "document/frame_manager.h"
#include "document/object_manager.h"
#include "document/panel_calls.h"
#include "document/prefs.h"
#include "document/undo.h"
#include "modeling/extrusion_style.h"
#include "render/scene_renderer.h"
#include "render/texture.h"
#include "scene/image_file.h"
#include "scene/image_map.h"
#include "scene/material.h"
#include "scene/scene.h"
#include "scene/scene_operations.h"
#include "swatches/light_manager.h"
#include "swatches/lighting_style_manager.h"
#include "swatches/material_manager.h"
#include "swatches/object_style_manager.h"
#include "swatches/preset_undo.h"
#include "timeline/track_manager.h"
#include "ui/alerts.h"
#include "ui/frame_window.h"
#include "ui/loops.h"

#include <cstdio>
#include <cstring>

static constexpr char backgroundMapName[] = "defaultBGImageMap";

VolmoSceneManager::VolmoSceneManager()
    : textureCache(std::make_unique<TextureCache>()), renderer(std::make_unique<VolmoSceneRenderer>(true)),
      userSettings([this](CommandIO& io) {
          if (!currentScene)
              return;
          const Temporarily<unsigned char> mode(currentScene->prefsMode, 1);
          writePresent(io);
      })
{
}

VolmoSceneManager::~VolmoSceneManager() = default;

SceneX* currentScene()
{
    const QuorvaneApp* app = getApp();
    return app && app->sceneManager ? app->sceneManager->currentScene.get() : nullptr;
}

VolmoSceneRenderer& sceneRenderer()
{
    return *getApp()->sceneManager->renderer;
}

// ---- The document

void VolmoSceneManager::takeDocument(std::unique_ptr<SceneX> scene)
{
    lightBinScene = std::make_unique<SceneX>("##Volumora Light Bin Scene##");
    currentScene = std::move(scene);
}

// In a damaged scene something of another kind may have the name: that gives way.
template <class Member>
static void addDefault(SceneX& scene, const char* name)
{
    if (SceneMember* other = scene.findMember(name))
        other->rename(freeName(scene, name).c_str());
    new Member(&scene, name);
}

ImageMap* VolmoSceneManager::ensureSceneDefaults()
{
    if (!currentScene)
        takeDocument(std::make_unique<SceneX>());
    if (!currentScene->findMaterial("defaultMtl"))
        addDefault<MaterialX>(*currentScene, "defaultMtl");
    if (!currentScene->findObjectStyle("defaultObjXStyle"))
        addDefault<ObjectXStyle>(*currentScene, "defaultObjXStyle");
    ImageMap* background = backgroundImageMap();
    if (background)
        background->keep = 1;
    return background;
}

void VolmoSceneManager::updateScene()
{
    if (!currentScene)
        return;
    currentScene->deleteUnusedMembers();
    getApp()->materialManager->forgetPurged();
    currentScene->markUsedMembers();
    for (int i = 0; i < currentScene->imageFileCount(); i++)
        if (ImageFile* file = currentScene->imageFileAt(i); !file->marked)
            file->releaseTexture();
    for (int i = 0; i < currentScene->materialCount(); i++)
        if (MaterialX* material = currentScene->materialAt(i); !material->marked)
            material->releaseTexture();
}

void VolmoSceneManager::closeScene(bool emptyBins, bool dropTextures)
{
    if (dropTextures)
        textureCache->clearImages(false);
    if (!currentScene)
        return;
    QuorvaneApp& app = *getApp();
    m_formatMajor = 4;
    clearUndoHistory(currentScene.get());
    app.objectManager->clearSelection();
    renderer->current.useBackgroundMedia = false;
    renderer->current.shadows = true; // a project may have turned them off
    if (emptyBins) {
        clearStylePanels();
        for (StyleList* bin : {&app.materialManager->styles, &app.objectStyleManager->styles, &app.lightManager->styles,
                               &app.lightingStyleManager->styles})
            bin->deleteAll();
    }
    app.cameraManager->resetViews();
    app.trackManager->rebuildTimelineKeepSelection(true);
    lightBinScene.reset();
    currentScene.reset();
    offlineHeld = false;
}

void VolmoSceneManager::clearObjects()
{
    if (!currentScene)
        return;
    QuorvaneApp& app = *getApp();
    VolmoObjectManager& objects = *app.objectManager;
    objects.clearSelection();
    objects.selectByVisibility(true);
    objects.selectionChanged();
    const Array<SceneMember*> lights = currentScene->members(LightMember);
    if (!objects.currentObject())
        recordUndoChange(lights, true);
    objects.deleteSelection(true, lights);
    if (objects.currentObject())
        return; // the user refused
    app.cameraManager->refreshAfterLoad();
    objects.reset();
    updatePanel(ObjectStylePanel);
    updatePanel(LightingStylePanel);
    configureLightRig(currentScene.get(), FullRig);
    reloadLight();
    updatePanel(LightPanel);
}

// ---- Background

ImageMap* VolmoSceneManager::backgroundImageMap() const
{
    return currentScene ? currentScene->findImageMap(backgroundMapName) : nullptr;
}

const FilePath* VolmoSceneManager::backgroundImagePath() const
{
    const ImageMap* map = backgroundImageMap();
    return map ? map->getImagePath() : nullptr;
}

void VolmoSceneManager::setBackgroundImage(const char* path, qvPicture* thumbnail, bool keepStart)
{
    if (!currentScene)
        return;
    const FilePath newPath(path ? path : ""); // the old map may own the text
    if (const ImageMap* old = backgroundImageMap()) {
        ImageFile* file = old->getImageFile();
        delete old;
        // A material may wear the same picture.
        for (int i = 0; file && i < currentScene->imageMapCount(); i++)
            if (currentScene->imageMapAt(i)->getImageFile() == file)
                file = nullptr;
        delete file;
    }
    if (!path)
        return;
    ImageMap& map = *new ImageMap(currentScene.get(), backgroundMapName);
    map.keep = map.forceAlpha = 1;
    map.setImagePath(newPath);
    if (thumbnail)
        map.setPicture(thumbnail, true);
    if (!keepStart)
        map.startTime = -1;
    map.holdFirstFrame = map.holdLastFrame = 1;
    map.loop = 0;
}

// ---- Undo

void VolmoSceneManager::undo()
{
    takeStep(true);
}

void VolmoSceneManager::redo()
{
    takeStep(false);
}

// The steps know the camera as its track shows it.
static int takeStepOnline(SceneX* scene, bool back)
{
    const CameraOnline online;
    return back ? undoLastStep(scene) : redoNextStep(scene);
}

void VolmoSceneManager::takeStep(bool back)
{
    UndoLevel* step = nextStep(currentScene.get(), back);
    if (!step)
        return beep();
    // The step may make the tracks anew, which the rows of the timeline point to.
    VolmoTrackManager& tracks = *getApp()->trackManager;
    tracks.clearTimelineRows(false);
    PresetsAcrossStep presets(*step);
    const int code = takeStepOnline(currentScene.get(), back);
    tracks.rebuildTimelineRows();
    const bool isSeen = code < 0 || presets.follow();
    if (code < 0)
        beep();
    refreshAfterUndo(code);
    if (!isSeen && code == MaterialMember && nextStep(currentScene.get(), back))
        takeStep(back);
}

static void updateTimeline(VolmoTrackManager& tracks)
{
    updatePanel(AnimationControlPanel);
    updatePanel(TimelinePanel);
    tracks.refreshTracks(nullptr);
}

// Selects the members anew in the same order, those in groups by their group.
static void selectParents(SceneX& scene)
{
    const Array<SceneMember*> selected = scene.selection();
    scene.clearSelection();
    for (int i = selected.count() - 1; i >= 0; i--) {
        auto* node = dynamic_cast<DAGNode*>(selected[i]);
        DAGNode* parent = node ? node->parent() : nullptr;
        scene.makePrimarySelection(parent && !parent->isRoot() ? parent : selected[i]);
    }
}

void VolmoSceneManager::refreshAfterUndo(int code)
{
    VolmoTrackManager& tracks = *getApp()->trackManager;
    VolmoObjectManager& objects = *getApp()->objectManager;
    switch (code) {
    case ObjectMember:
    case ObjectXStyleMember:
    case GroupMember:
    case ProfileMember:
    case AnimTrackMember:
    case TextBlockMember:
        updateTimeline(tracks);
        objects.refreshAllTextBlocks();
        tracks.addTracksForOrphanObjects();
        tracks.deleteEmptyTracks();
        updatePanel(ObjectPanel);
        objects.selectionChanged();
        reloadLight(); // clearing all objects resets the lights, too
        tracks.setCurrentTime(tracks.currentFrame());
        if (code == AnimTrackMember)
            selectParents(*currentScene);
        break;
    case LightMember:
        reloadLight();
        break;
    case CameraMember: // its lens, or the view of the bevels
        updatePanel(PreviewPanel);
        updatePanel(ProfilePanel);
        return;
    case ImageMapMember:
    case MaterialMember:
        reloadMaterial();
        updatePanel(PalettePanel);
        redrawSwatches(MaterialStylePanel);
        break;
    case AnimGlobalsMember:
        tracks.updateFrameRange(nullptr);
        updateTimeline(tracks);
        break;
    default:
        return;
    }
    updatePanel(PreviewPanel); // cameras may have come back, with their lenses
}

// ---- Offline camera. Whichever view is left first is kept for the way back.

static void showView(Camera& camera, const CameraState& view)
{
    camera.setState(view, true);
    applyLensText(&camera, view.lensType); // the state has its type alone
}

void VolmoSceneManager::showOfflineCamera(Camera& camera)
{
    saveAnimatedCamera(camera);
    if (offlineHeld)
        showView(camera, m_heldCamera);
    else
        m_heldCamera = m_animatedCamera;
    offlineHeld = true;
}

void VolmoSceneManager::holdOfflineCamera(Camera& camera)
{
    camera.getState(m_heldCamera, true);
    if (offlineHeld)
        restoreAnimatedCamera(camera);
    else
        m_animatedCamera = m_heldCamera;
    offlineHeld = true;
}

void VolmoSceneManager::saveAnimatedCamera(Camera& camera)
{
    camera.getState(m_animatedCamera, true);
}

void VolmoSceneManager::restoreAnimatedCamera(Camera& camera)
{
    showView(camera, m_animatedCamera);
}

// ---- Panels and windows

void VolmoSceneManager::syncStyleNamesFlag()
{
    if (panelOpen(ObjectStylePanel))
        m_showStyleNamesAndNotes = namesAndNotesShown();
}

void VolmoSceneManager::refreshStylePanels()
{
    updatePanel(PreviewPanel);
    if (namesAndNotesShown() != m_showStyleNamesAndNotes)
        sendPanelCommand(ObjectStylePanel, BinMenu, BinToggleTexts);
    for (PanelId panel : {MaterialPanel, LightStylePanel, LightingStylePanel, ObjectStylePanel})
        updatePanel(panel);
}

void VolmoSceneManager::setOuterWindowRect(int x, int y, int width, int height)
{
    const std::pair<int&, int> values[] = {
        {m_outerRect.x, x}, {m_outerRect.y, y}, {m_outerRect.width, width}, {m_outerRect.height, height}};
    for (const auto& [field, value] : values)
        if (value >= -999)
            field = value;
}

static bool isOffscreen(const qvRect& window)
{
    constexpr int least = 25; // what must be seen of it
    if (std::abs(window.left()) > 9999)
        return false; // minimised
    return window.left() > screenWidth() - least || window.right() < least || window.top() > screenHeight() - least ||
           window.top() < 0 || window.bottom() < least;
}

// Not only since the keys that led here, as Ctrl and P in the start-up dialog.
static bool isControlHeld()
{
    for (int i = 0; isControlDown() && i < 100; i++)
        Sleep(10);
    return isControlDown();
}

void VolmoSceneManager::checkOffscreenWindows()
{
    const QuorvaneApp& app = *getApp();
    qvFrameWindow* window = app.frameManager->frameWindow;
    if (!window)
        return;
    const bool isDue = !m_offscreenChecked && app.prefs->alertUsersOfOffscreenWindows;
    m_offscreenChecked |= isDue;
    int answer = isControlHeld() ? 2 : 1;
    if (answer == 1 && isDue && isOffscreen(window->clientOnScreen()))
        answer = alertBox(window,
                          "One or more windows may be offscreen.\r\rWould you like to Continue, Reset the Window "
                          "Sizes, or Stop Showing This Alert?",
                          "Continue", "Reset", "Stop Asking", 3, "Offscreen Windows");
    if (answer == 3) {
        app.prefs->alertUsersOfOffscreenWindows = false;
        attentionBox("You can always reset the windows by holding down the Control key while a project is loading.");
    } else if (answer == 2) {
        window->moveTo(10, 50);
        window->resize(950, 560);
    }
}
