#include "document/app.h"

#include "anim/flag_unit_manager.h"
#include "app/links.h"
#include "app/script_commands.h"
#include "core/errors.h"
#include "document/camera_manager.h"
#include "document/frame_manager.h"
#include "document/object_manager.h"
#include "document/panel_calls.h"
#include "document/prefs.h"
#include "document/scene_manager.h"
#include "document/text_manager.h"
#include "document/ui_strings.h"
#include "document/undo.h"
#include "images/movie_service.h"
#include "panels/picture_dialogs.h"
#include "panels/render_window.h"
#include "panels/startup_dialog.h"
#include "platform/own.h"
#include "render/texture.h"
#include "scene/image_file.h"
#include "scene/scene.h"
#include "swatches/light_manager.h"
#include "swatches/lighting_style_manager.h"
#include "swatches/material_manager.h"
#include "swatches/object_style_manager.h"
#include "swatches/preset_library.h"
#include "timeline/forces_manager.h"
#include "timeline/track_manager.h"
#include "ui/alerts.h"
#include "ui/edit_field.h"
#include "ui/frame_window.h"
#include "ui/loops.h"
#include "ui/string_table.h"

#include <cstring>

static QuorvaneApp* theApp = nullptr;

QuorvaneApp* getApp()
{
    return theApp;
}

void setApp(QuorvaneApp* app)
{
    theApp = app;
}

// ---- Life

QuorvaneApp::QuorvaneApp(bool modeFlag) : modeFlag(modeFlag)
{
    setApp(this);
}

void QuorvaneApp::init(bool interactive)
{
    stringTable = new qvStringTable;
    fillUiStringTable(*stringTable);
    linkSubsystems();
    addScriptCommands();
    initStartupResources();
    prefs = new VolmoPrefs;
    prefs->makeSwatchScenes();
    sceneManager = new VolmoSceneManager;
    cameraManager = new VolmoCameraManager;
    objectManager = new VolmoObjectManager;
    objectStyleManager = new VolmoObjectStyleManager;
    materialManager = new VolmoMaterialManager;
    lightManager = new VolmoLightManager;
    lightingStyleManager = new VolmoLightingStyleManager;
    trackManager = new VolmoTrackManager;
    textManager = new VolmoTextManager;
    flagUnitManager = new VolmoFlagUnitManager;
    frameManager = new VolmoFrameManager;
    spareObject = new SpareObject;
    forcesManager = new VolmoForcesManager;
    sceneManager->quietMode = !interactive;
    movieService().start();
    const auto tell = [](const char* reason) { theApp->showMessage(reason); };
    setMovieAlert(interactive ? +tell : nullptr);
    TextureCache::setMovieReading(true);
}

// The slot is cleared last: what goes down with a manager may still ask it.
template <class T>
static void destroy(T*& slot)
{
    delete slot;
    slot = nullptr;
}

QuorvaneApp::~QuorvaneApp()
{
    setMovieAlert(nullptr);
    if (sceneManager) {
        sceneManager->textureCache->clearImages(false);
        sceneManager->textureCache->clearExternal(false, false);
    }
    destroy(trackManager);
    destroy(textManager);
    destroy(flagUnitManager);
    destroy(lightManager);
    destroy(lightingStyleManager);
    destroy(materialManager);
    destroy(objectStyleManager);
    destroy(objectManager);
    destroy(cameraManager);
    destroy(prefs);
    destroy(frameManager);
    destroy(spareObject);
    destroy(forcesManager);
    destroy(sceneManager);
    destroy(stringTable);
    for (VolmoRenderWindow* window : Array(std::move(m_renderWindows)))
        delete window;
    if (getApp() == this)
        setApp(nullptr);
}

// ---- The lines of the record that the image host keeps

static int beginBlock(CommandIO& io, CommandEnabler& object)
{
    char name[64];
    if (io.readToken(name, sizeof name) || std::strcmp(name, "VolmoSceneManager"))
        return -1;
    io.pushBlock(static_cast<QuorvaneApp&>(object).sceneManager);
    return 0;
}

Registry& QuorvaneApp::keywordTable()
{
    static Registry& table = newKeywordTable({{"begin", beginBlock}, {"end", endBlock}});
    return table;
}

// ---- The set-up window

// Takes the window down on every way out: its panels ask the managers, which may be gone soon.
struct WindowTime {
    ~WindowTime()
    {
        frames.hideFrameWindow();
        frames.destroyWindows();
    }
    VolmoFrameManager& frames;
};

bool QuorvaneApp::runWindow(const char* title, bool modal)
{
    VolmoFrameManager& frames = *frameManager;
    const WindowTime time{frames};
    frames.buildWindows(!modeFlag, modal);
    qvFrameWindow& window = *frames.frameWindow;
    const SceneX* scene = sceneManager->currentScene.get();
    setSceneTitle("", title ? title : modeFlag && scene ? scene->name() : productName);
    for (int i = 0; scene && i < scene->imageFileCount(); i++)
        scene->imageFileAt(i)->missing = 0; // nobody could be asked where they are
    sceneManager->loadSwatchBins(true);
    sceneManager->afterSceneLoad(true); // lays out the panels and fills them, so that nobody sees them empty
    frames.showFrameWindow();
    window.focus();
    pumpPendingMessages(); // the views are painted before anything is asked
    sceneManager->checkForUpdates();
    const std::string opened = sceneManager->sceneText();
    if (modal)
        runModal(window);
    else
        runMainLoop();
    if (plat::mustQuit()) {
        endTyping();
        leftUntouched = !opened.empty() && sceneManager->sceneText() == opened;
    }

    const bool ok = !window.cancelled;
    if (ok)
        sceneManager->saveEditedSwatches();
    frames.saveWindowLocation(nullptr);
    // The picture shows what the tracks say, not a view from beside them.
    if (Camera* camera = currentCamera(); camera && sceneManager->cameraOffline) {
        sceneManager->holdOfflineCamera(*camera);
        sceneManager->cameraOffline = false;
        trackManager->setCurrentTime(trackManager->currentFrame()); // which may be another one than at the ticking
    }
    sceneManager->clearOfflineCamera();
    frames.setFrameTree(nullptr);
    sceneManager->savePrefs();
    clearUndoHistory(sceneManager->currentScene.get()); // else what only it uses would be stored with the picture
    sceneManager->updateScene();
    return ok;
}

bool QuorvaneApp::run(bool modal)
{
    if (!modal && !sceneManager->currentScene && runStartupDialog(nullptr))
        return true;
    return runWindow(nullptr, modal);
}

int QuorvaneApp::runSafely(bool modal)
{
    try {
        return run(modal) ? 0 : -1;
    } catch (...) {
        reportError(std::current_exception());
        return 100;
    }
}

void QuorvaneApp::reportError(std::exception_ptr exception)
{
    std::string message;
    try {
        std::rethrow_exception(exception);
    } catch (const eBaseError&) {
        message = "Unable to complete the operation. (*5)";
    } catch (const eVolmoError& error) {
        message = "Fatal Volumora error (" + std::to_string(error.code) + ") occurred during operation.";
    } catch (...) {
        message = "Unable to complete the operation. (*6)";
    }
    showMessage(message.c_str(), true);
}

int QuorvaneApp::openScene(const char* path)
{
    const qvFileSpec file(path ? path : "");
    const int result = sceneManager->loadScene(path, true, true, true, true);
    if (!result)
        currentFile = file;
    return result;
}

// ---- Messages and dialogs

void QuorvaneApp::showMessage(const char* text, bool askAfter)
{
    if (sceneManager && !sceneManager->quietMode)
        attentionBox(text);
    if (askAfter && modeFlag)
        askSaveScene();
}

bool QuorvaneApp::askSaveScene()
{
    const SceneX* scene = currentScene();
    if (scene && scene->objectCount() && !sceneManager->isInProject()) {
        const int answer =
            alertBox(frameManager->frameWindow, "Would you like to save the current scene?", "Yes", "No", "Cancel", 3);
        if (answer == 3 || (answer == 1 && sceneManager->saveProject(currentFile, !modeFlag)))
            return false;
    }
    return releaseMaterial(); // last: what isn't kept is gone at once
}

int QuorvaneApp::runStartupDialog(const char* title)
{
    for (;;) {
        VolmoStartupDialog dialog(title ? title : productName);
        runModal(dialog);
        dialog.hide();
        if (dialog.isCancelled())
            return -1;
        if (!dialog.performChoice() && sceneManager->currentScene)
            return 0;
    }
}

void QuorvaneApp::showAbout()
{
    stopPlayback();
    VolmoAboutDialog dialog;
    runModal(dialog);
}

void QuorvaneApp::showHelp()
{
    VolmoHelpDialog dialog((std::string(productName) + " Help").c_str());
    runModal(dialog);
}

// ---- Titles and render windows

void QuorvaneApp::rebuildWindowMenu()
{
    if (frameManager && frameManager->frameWindow && frameManager->frameWindow->firstTopBarMenu())
        frameManager->buildWindowMenu();
}

void QuorvaneApp::setSceneTitle(const char* oldPrefix, const char* title)
{
    if (!*title)
        return;
    if (frameManager->frameWindow)
        frameManager->frameWindow->setTitle(title);
    const size_t length = std::strlen(oldPrefix);
    for (VolmoRenderWindow* window : m_renderWindows)
        if (length && !std::strncmp(window->title(), oldPrefix, length))
            window->setTitle((std::string(title) + (window->title() + length)).c_str());
    rebuildWindowMenu();
}

void QuorvaneApp::addRenderWindow(VolmoRenderWindow* window)
{
    m_renderWindows.append(window);
    rebuildWindowMenu();
}

void QuorvaneApp::removeRenderWindow(VolmoRenderWindow* window)
{
    if (const int i = m_renderWindows.indexOf(window); i >= 0)
        m_renderWindows.removeRange(i, 1);
    rebuildWindowMenu();
}
