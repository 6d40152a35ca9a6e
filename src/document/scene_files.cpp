// The scene document in files and memory blocks.
//
// No failure may cost the user a scene: files are replaced only when the new one is complete, and the present document
// is kept as text until the one that takes its place stands.
#include "anim/anim_globals.h"
#include "anim/anim_track.h"
#include "anim/show_frame.h"
#include "core/feedback.h"
#include "core/file_stream.h"
#include "core/folders.h"
#include "core/memory_stream.h"
#include "core/replacing_file.h"
#include "core/support_files.h"
#include "core/temporarily.h"
#include "document/app.h"
#include "document/camera_manager.h"
#include "document/default_scene.h"
#include "document/frame_manager.h"
#include "document/object_manager.h"
#include "document/panel_calls.h"
#include "document/prefs.h"
#include "document/scene_manager.h"
#include "document/scene_merge.h"
#include "document/text_manager.h"
#include "document/undo.h"
#include "modeling/extruded_object.h"
#include "render/scene_renderer.h"
#include "scene/image_file.h"
#include "scene/image_map.h"
#include "scene/scene.h"
#include "swatches/member_scene.h"
#include "timeline/forces_manager.h"
#include "timeline/track_manager.h"
#include "ui/alerts.h"
#include "ui/float_color.h"
#include "ui/frame_window.h"

#include <algorithm>
#include <cstring>
#include <utility>

static constexpr char prefsFileName[] = "Quorvane VMRX Prefs";
static constexpr char startupFileName[] = "Quorvane Volumora Startup"; // shipped with the plug-in, read once

static constexpr int ReadingThrew = -4;

namespace
{

struct MemoryBlock {
    MemoryBlock()
    {
        if (!handle)
            throw std::bad_alloc();
    }
    ~MemoryBlock() { GlobalFree(handle); }
    MemoryBlock(const MemoryBlock&) = delete;
    MemoryBlock& operator=(const MemoryBlock&) = delete;

    const HGLOBAL handle = GlobalAlloc(GMEM_MOVEABLE, 1);
};

}

static void tell(const std::string& message)
{
    getApp()->showMessage(message.c_str());
}

static std::string textOf(const FilePath& path) // empty for none
{
    std::string text;
    readWholeFile(path, text);
    return text;
}

static bool isOfHost(const FilePath& picture)
{
    return picture.text()[0] == '|';
}

// What every document has, and a text that isn't one lacks
static bool isDocument(const SceneX* scene)
{
    return scene && scene->findCamera("dflt_cam");
}

// ---- Reading

// Reads until the innermost block is closed or the text ends, which must not be within a further block: half a document
// must not pass for a whole one. 0, or what stopped the reading; then the document holds what was read until there.
int VolmoSceneManager::readLines(CommandIO& io, bool isFile)
{
    const Temporarily<unsigned char> thumbnails(legacyThumbnailRows, 0);
    const int depth = io.blockStack().count();
    BusyCursor cursor(isFile);
    int result = 0;
    for (int i = 1; !result && io.blockStack().count() >= depth && io.hasData(); i++) {
        result = io.readAll();
        if (result == -1 && i == 1 && isFile)
            tellInvalidFile();
        else if (*commandMessage && result != ReadingReported)
            tell(commandMessage);
        if (i % 10 == 0)
            cursor.step();
    }
    if (isFile)
        restoreArrowCursor();
    if (result == EndOfInput)
        result = 0;
    if (!result && io.blockStack().count() > depth) {
        result = -1;
        if (isFile)
            tellInvalidFile();
    }
    ensureSceneDefaults();
    return result;
}

int VolmoSceneManager::readSceneFile(AFile& file, bool isNewDocument, bool dropTextures)
{
    if (isNewDocument) {
        closeScene(true, dropTextures);
        takeDocument(std::make_unique<SceneX>());
    }
    AFileIO io(this);
    io.setInput(&file);
    const int result = readLines(io, true);
    file.close();
    if (isNewDocument)
        checkSceneImages(currentScene.get(), getApp()->frameManager->frameWindow); // which asks when it opens
    importEmbeddedSwatches();
    releaseBins();
    return result;
}

int VolmoSceneManager::readSceneFromMemory(HGLOBAL block, bool rebuildUi, int offset, bool mayAskRelink,
                                           MemCmdIO* stream)
{
    MemCmdIO own(this);
    if (!stream) {
        if (own.setInput(block, size_t(offset)))
            return -1;
        closeScene(true, true);
    }
    m_offscreenChecked = false;
    if (!currentScene)
        takeDocument(std::make_unique<SceneX>());
    int result = ReadingThrew;
    try {
        result = readLines(stream ? *stream : own, false);
    } catch (const std::bad_alloc&) { // a parent that isn't there, or an impossible value
        tellDamagedScene();
        finishReadScene(*currentScene);
        ensureSceneDefaults();
    }
    checkSceneImages(currentScene.get(), mayAskRelink);
    afterSceneLoad(rebuildUi);
    importEmbeddedSwatches();
    userSettings.setByScene();
    return result;
}

// ---- Start of a document

void VolmoSceneManager::makeDefaultDocument()
{
    std::unique_ptr<SceneX> scene = makeDefaultScene("Untitled", true);
    closeScene(true, false);
    takeDocument(std::move(scene));

    const VolmoPrefs& prefs = *getApp()->prefs;
    RenderContext& render = renderer->current;
    render.background = toColorF(qvColor(0));
    renderer->setFrameSize(640, 480, false);
    renderer->setAntiAliasPreset(6);
    render.rendererType = RenderContext::Software;
    render.noAlphaMask = false;
    render.glRenderMode = RenderContext::Textured;
    render.shadowMapSize = 512;
    render.groundPlane = prefs.groundPlane;
    render.groundOffset = prefs.groundPlaneValue;
    saveModeFlag = prefs.saveMode;
}

// Closes the document and reads the preferences; with `makeScene` into a new default scene, if there are any. The
// start-up file becomes part of them.
void VolmoSceneManager::readStartupFiles(bool makeScene, bool dropTextures)
{
    const QuorvaneApp& app = *getApp();
    closeScene(true, dropTextures);
    app.frameManager->clearWorkspaces();

    FilePath path;
    supportFolderPath(path, startupFileName);
    AFile startup(path);
    const bool isFirstStart = !startup.openRead();
    if (isFirstStart)
        readSceneFile(startup, true, dropTextures);

    settingsPath(path, prefsFileName);
    AFile prefs(path);
    if (!prefs.openRead()) {
        const Temporarily reading(m_readingPrefs, true);
        app.prefs->clearRecentProjects();
        closeScene(true, dropTextures);
        takeDocument(makeScene ? makeDefaultScene("Untitled", true) : std::make_unique<SceneX>());
        readSceneFile(prefs, false, dropTextures);
    }
    for (int type : {FrameHost::System, FrameHost::User, FrameHost::Button})
        app.frameManager->readWorkspaces(type);
    if (currentScene) {
        currentScene->setName("Untitled");
        AnimGlobals& time = *currentScene->animGlobals(); // the preferences tell where the last document was left
        time.setCurrFrame(time.frameStart());
        userSettings.setStored(textOf(path));
        userSettings.setFromPreferences();
        app.frameManager->setLayoutFromPreferences();
    }
    if (isFirstStart && !savePrefs())
        deleteFileOrFolder(startup.path());
}

// Reads preferences and project in place of the document. 0, or what failed: then anything may stand there, or nothing.
int VolmoSceneManager::readProject(AFile& project, bool dropTextures)
{
    try {
        readStartupFiles(false, dropTextures);
        const int result = readSceneFile(project, true, dropTextures);
        getApp()->prefs->addRecentProject(project.path());
        if (result || isDocument(currentScene.get()))
            return result;
        tellInvalidFile();
        return -1;
    } catch (...) { // out of memory; a text with impossible values counts as that
        restoreArrowCursor();
        return ReadingThrew;
    }
}

// False: only a part of the document came back, or nothing.
static bool readBack(VolmoSceneManager& scenes, HGLOBAL before)
{
    try {
        return !scenes.readSceneFromMemory(before, false, 0, false);
    } catch (const std::bad_alloc&) {
        return false;
    }
}

int VolmoSceneManager::loadScene(const char* path, bool rebuildUi, bool reloadBins, bool alsoReloadBins,
                                 bool dropTextures)
{
    QuorvaneApp& app = *getApp();
    const FilePath background = backgroundImagePath() ? *backgroundImagePath() : FilePath();
    const bool usedBackground = renderer->current.useBackgroundMedia;
    const qvFileSpec file(path ? path : ""); // the caller's text may lie in the list of recent projects
    int result = 0;
    if (path) {
        AFile project(file.path());
        const std::string unableToOpen = std::string("Unable to open:\r") + file.path();
        if (project.openRead()) {
            tell(unableToOpen);
            return -1;
        }
        const MemoryBlock before;
        auto reserve = std::make_unique<char[]>(1 << 20); // for the way back, when memory runs out
        int size = 0;
        if (isDocument(currentScene.get()))
            writeSceneToMemory(before.handle, 0, size, false, true, true);
        result = readProject(project, dropTextures);
        reserve.reset();
        if (result && size && !readBack(*this, before.handle)) {
            closeScene(true, true);
            app.currentFile = qvFileSpec(); // the default scene, which is all that is left, must not replace the file
        }
        if (result == ReadingThrew)
            tell(unableToOpen);
    } else {
        readStartupFiles(true, dropTextures);
    }
    if (!isDocument(currentScene.get()))
        makeDefaultDocument();

    app.objectManager->clearSelection();
    if (reloadBins || alsoReloadBins)
        loadSwatchBins(true);
    if (isOfHost(background)) { // it belongs to the run, not to the document
        renderer->current.useBackgroundMedia = usedBackground;
        setBackgroundImage(background, nullptr, true);
    }
    afterSceneLoad(rebuildUi);
    if (!result || !*app.currentFile.name()) // else the scene of that file is back
        app.setSceneTitle("", path && !result ? file.name() : currentScene->name());
    if (!path)
        app.cameraManager->applyViewPreset(HighRightView, false);
    app.textManager->clearCharOrigIndexes();
    refreshStylePanels();
    userSettings.setByScene();
    if (!result)
        m_projectText = path ? sceneText() : "";
    return result;
}

static bool hasOldTracks(const SceneX& scene)
{
    for (int i = 0; i < scene.trackCount(); i++)
        if (scene.trackAt(i)->isOldFormat())
            return true;
    return false;
}

static bool wantsConversion(qvFrameWindow& window)
{
    return alertBox(&window,
                    "This project was created with an older version of the software. Conversion may cause slight "
                    "changes in position. You may convert everything now, or you may keep it unchanged and convert it "
                    "later.",
                    "Convert", "Later") == 1;
}

void VolmoSceneManager::afterSceneLoad(bool rebuildUi)
{
    if (!currentScene)
        return;
    const QuorvaneApp& app = *getApp();
    VolmoTrackManager& tracks = *app.trackManager;
    qvFrameWindow* window = app.frameManager->frameWindow;
    const bool isOldFormat = std::exchange(m_formatMajor, 4) <= 3;

    if (isOldFormat)
        moveOldObjects(*currentScene);
    tracks.checkTracksOnLoad();

    setUndoLevels(currentScene.get(), app.prefs->numberUndos);
    if (ImageMap* background = backgroundImageMap())
        background->keep = 1;
    renderer->releaseDrawingCache();

    tracks.rebuildTimelineKeepSelection(false);
    tracks.recomputeTracks(nullptr);
    panelsTakeScene();
    app.cameraManager->refreshAfterLoad();
    app.objectManager->reset();
    if (rebuildUi && window) {
        app.frameManager->applyCurrentWorkspace(); // the project may have brought one
        app.frameManager->refreshAllPanels();
    }
    tracks.clearTimelineRows(false);
    tracks.rebuildTimelineRows();
    updatePanel(AnimationControlPanel);
    updatePanel(TimelinePanel); // with the ranges of the scene, which else would get those that were shown
    if (isOldFormat) {
        if (window && hasOldTracks(*currentScene) && wantsConversion(*window))
            tracks.convertTracks(nullptr);
        tracks.setCurrentTime(tracks.currentFrame()); // which moves the objects that are on tracks
        updatePanel(PreviewPanel, 1);
    }
    if (window)
        window->focus();
    // Opacity, and the frames of movies and sequences, stand in no text.
    showFrame(currentScene.get(), currentScene->animGlobals()->currFrame(), true);
}

bool VolmoSceneManager::openSceneDialog(qvFileSpec& file, bool alsoReloadBins)
{
    m_offscreenChecked = false;
    const int types[] = {qvFileSpec::ProjectFiles, qvFileSpec::AllFiles};
    qvFileSpec chosen(file);
    if (!chosen.chooseOpen(2, types, "Select 3D Volumora Scene file"))
        return false;
    savePrefs();
    if (loadScene(chosen.path(), true, true, alsoReloadBins, true))
        return false;
    file = chosen;
    return true;
}

// ---- Writing

int VolmoSceneManager::writeSceneToMemory(HGLOBAL block, int offset, int& size, bool saveBins, bool wholeManager,
                                          bool keepSaveFlags)
{
    MemCmdIO io(this);
    if (!currentScene || io.setOutput(block, size_t(offset)))
        return -1;
    const CameraOnline online; // else the title's own view would not come back
    currentScene->markUsedMembers();
    if (!keepSaveFlags)
        for (int type : {ObjectMember, AnimTrackMember, TextBlockMember})
            for (SceneMember* member : currentScene->members(type))
                member->marked = 0;
    const Temporarily<unsigned char> thumbnails(saveModeFlag, 0);
    const int result = wholeManager ? write(io) : currentScene->write(io);
    io.finish();
    if (saveBins)
        saveAllSwatchBins();
    size = int(GlobalSize(block));
    return result;
}

// Writes the document, or in the preferences mode only these. 0, or -1: then the old file is still there.
int VolmoSceneManager::writeSceneFile(const char* path)
{
    ReplacingFile file(path);
    if (file.openWrite())
        return -1;
    const QuorvaneApp& app = *getApp();
    if (app.frameManager->frameWindow) {
        const qvRect window = app.frameManager->frameWindow->screenRect();
        setOuterWindowRect(window.left(), window.top(), window.width(), window.height());
    }
    syncStyleNamesFlag();
    if (!currentScene->prefsMode) {
        clearUndoHistory(currentScene.get()); // else what only it uses would be written
        currentScene->deleteUnusedMembers();
        currentScene->markUsedMembers();
    }
    AFileIO io(this);
    io.setOutput(&file);
    return write(io) ? -1 : file.commit();
}

int VolmoSceneManager::savePrefs()
{
    if (!currentScene)
        return -1;
    FilePath path;
    userAppDataPath(path, prefsFileName);
    const Temporarily<unsigned char> mode(currentScene->prefsMode, 1);
    userSettings.setStored(textOf(path));
    const int result = writeSceneFile(path);
    if (!result)
        userSettings.setSaved();
    else if (!m_prefsFailed)
        tell(std::string("Unable to open '") + prefsFileName +
             "' file for writing.\r\rSettings may not be saved properly.");
    m_prefsFailed = result;
    return result;
}

static std::string withoutLines(const std::string& text, std::initializer_list<const char*> keywords)
{
    std::string rest;
    for (size_t start = 0, end; start < text.size(); start = end) {
        end = std::min(text.find('\n', start), text.size() - 1) + 1;
        const size_t word = std::min(text.find_first_not_of(' ', start), end);
        if (std::ranges::none_of(
                keywords, [&](const char* keyword) { return !text.compare(word, std::strlen(keyword), keyword); }))
            rest.append(text, start, end - start);
    }
    return rest;
}

std::string VolmoSceneManager::sceneText()
try {
    if (!currentScene)
        return {};
    const CameraOnline online;
    SceneX& scene = *currentScene;
    scene.markUsedMembers(0);
    for (int type : {ObjectMember, AnimTrackMember, TextBlockMember})
        for (SceneMember* member : scene.members(type))
            member->mark();
    const CameraX* const camera = currentCamera();
    for (SceneMember* other : scene.members(CameraMember))
        other->marked = other == camera;
    if (const FilePath* picture = backgroundImagePath(); picture && isOfHost(*picture))
        backgroundImageMap()->marked = backgroundImageMap()->getImageFile()->marked = 0;
    std::string text = renderer->current.shadows ? "" : "without shadows\n";
    text += savedText(scene) + savedText(*getApp()->forcesManager);
    const auto& views = getApp()->cameraManager->views();
    for (size_t i = 1; i < views.size(); i++) // the first one is that of the camera
        text += savedText(*views[i]);
    return withoutLines(text,
                        {"selected ", "current ", "aspect ", "currFrame ", "visibleFrame", "fontInfo ", "OrigIndex "});
} catch (const std::bad_alloc&) {
    return {};
}

bool VolmoSceneManager::isInProject()
{
    return !m_projectText.empty() && m_projectText == sceneText();
}

static bool lacksExtension(const char* name)
{
    const char* dot = std::strrchr(name, '.');
    return !dot || std::strlen(dot) > 4;
}

int VolmoSceneManager::saveProject(qvFileSpec& file, bool alwaysAsk)
{
    QuorvaneApp& app = *getApp();
    if (!currentScene)
        return -1;
    app.frameManager->setFrameTree(nullptr);
    qvFileSpec target(file);
    if (alwaysAsk || !*file.name()) {
        const int type = qvFileSpec::ProjectFiles;
        if (!target.chooseSave(1, &type, "Save 3D Volumora Project", file.name()))
            return -1;
        if (lacksExtension(target.name())) {
            target.setName((std::string(target.name()) + ".qvp").c_str());
            // The chooser has asked only about the name as it was typed.
            const std::string question = std::string("'") + target.name() + "' already exists. Replace it?";
            if (target.exists() && alertBox(nullptr, question.c_str(), "Yes", "No") != 1)
                return -1;
        }
    }
    const CameraOnline online;
    if (writeSceneFile(target.path())) {
        tell(std::string("Unable to save:\r") + target.path());
        return -1;
    }
    saveEditedSwatches();
    app.prefs->addRecentProject(target.path());
    app.setSceneTitle(file.name(), target.name());
    file = target;
    m_projectText = sceneText();
    return 0;
}
