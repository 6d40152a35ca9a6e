// The scene document: the current scene, the renderer with its settings, and everything that replaces, clears, saves or
// refreshes the whole.
//
// Its lines of command text are the one form of a scene: project files, the record of the image host, the snapshot of
// the set-up window and, without the members, the preferences. scene_manager.cpp works on the document in memory,
// scene_text.cpp has the lines, scene_files.cpp the files and memory blocks, swatch_bins.cpp the user's swatches.
#pragma once

#include "core/command_io.h"
#include "core/file_path.h"
#include "document/user_settings.h"
#include "platform/api.h"
#include "scene/camera.h"

#include <map>
#include <memory>
#include <set>
#include <string>

class AFile;
class ImageMap;
class MemCmdIO;
class ObjectXStyle;
class TextureCache;
class VolmoSceneRenderer;
class VolmoStyle;
class qvFileSpec;
class qvPicture;

// The numbers are stored by name.
enum ViewerMode { ObjectMode = 0, CameraMode = 1, LightMode = 2 };
enum ViewerTool { TumbleTool = 0, RollTool, TrackTool, DollyTool, PickTool, ZoomTool, ScaleTool };

// Of swatch files and of checkNewName.
enum SwatchKind { NoSwatch = 0, MaterialSwatch = 1, ObjectStyleSwatch = 2, LightSwatch = 3, LightingStyleSwatch = 4 };

class VolmoSceneManager : public CommandEnabler
{
public:
    VolmoSceneManager();
    ~VolmoSceneManager() override;

    // ---- The document. Until the first scene is made or read, there is none: most operations then do nothing.
    // (The caches stand first, for members release their textures when they are deleted.)
    const std::unique_ptr<TextureCache> textureCache;
    const std::unique_ptr<VolmoSceneRenderer> renderer;
    std::unique_ptr<SceneX> lightBinScene; // the lights of the light swatches; lives with the current scene
    std::unique_ptr<SceneX> currentScene;

    // Makes what is missing: scene, light bin, default material and style. The background map, or null.
    ImageMap* ensureSceneDefaults();
    void updateScene(); // purges what nothing uses, and textures without a user
    // Takes the document apart; then there is no scene. The swatch bins only with `emptyBins`, pictures in the texture
    // cache with `dropTextures`.
    void closeScene(bool emptyBins, bool dropTextures);
    void clearObjects(); // all visible objects, and the lights are those of a new scene; with undo

    // One step, and what shows the scene follows. A beep when there is none.
    void undo();
    void redo();

    // ---- The picture behind the scene
    ImageMap* backgroundImageMap() const; // null without one
    const FilePath* backgroundImagePath() const;
    // Replaces it; null: none. A path that begins with '|' names the picture of the image host. The thumbnail is copied
    // and may be null. Without `keepStart` a movie stands still.
    void setBackgroundImage(const char* path, qvPicture* thumbnail, bool keepStart);

    // ---- Files and memory (scene_files.cpp). These show their own messages and answer 0 on success.
    // Start of every document: the preferences, then the file, or without a path a new scene. A file that can't be read
    // leaves the present document as it was.
    int loadScene(const char* path, bool rebuildUi, bool reloadBins, bool alsoReloadBins, bool dropTextures);
    int saveProject(qvFileSpec& file, bool alwaysAsk); // -1 when the user cancels, too. `file` takes the new name
    bool openSceneDialog(qvFileSpec& file, bool alsoReloadBins); // whether a scene was opened; else `file` stays
    // The scene alone: neither what the preferences keep, too, nor what is selected, nor how panels and timeline look
    // at it, nor the host's picture, nor where fonts were found, nor what only swatches, undo steps and the next edit
    // of a text need. Empty without a scene, or without memory for it.
    std::string sceneText();
    bool isInProject(); // the scene is in the project file last opened or saved as it is now
    // What the user has set, but nothing that only a scene has brought. -1 without a scene
    int savePrefs();

    // From a block, whose text begins at the offset. With a stream, reads that to the end of its innermost block, which
    // must be this manager's; block and offset then don't count. The present scene is closed unless a stream is given.
    int readSceneFromMemory(HGLOBAL block, bool rebuildUi, int offset, bool mayAskRelink, MemCmdIO* stream = nullptr);
    // The block grows as needed; `size` is its new size. Without `wholeManager` only the scene is written, without
    // `keepSaveFlags` no objects, tracks and texts.
    int writeSceneToMemory(HGLOBAL block, int offset, int& size, bool saveBins, bool wholeManager, bool keepSaveFlags);

    void afterSceneLoad(bool rebuildUi); // the managers and panels take up a scene that was read

    UserSettings userSettings;

    // ---- Its lines (scene_text.cpp). In the preferences mode of the current scene only the preferences. Only marked
    // members are written: call markUsedMembers before.
    int write(CommandIO& io) override;
    Registry& keywordTable() override;
    const char* className() const override { return "VolmoSceneManager"; }

    // ---- Views
    int viewerMode() const { return m_viewerMode; }
    void setViewerMode(int mode) { m_viewerMode = mode; }
    int viewerTool() const { return m_viewerTool; }
    void setViewerTool(int tool) { m_viewerTool = tool; }
    bool objectAxisMode() const { return m_objectAxisMode; }
    void setObjectAxisMode(bool on) { m_objectAxisMode = on; }
    bool animationWindowAdvanced() const { return m_animationWindowAdvanced; }
    void setAnimationWindowAdvanced(bool on) { m_animationWindowAdvanced = on; }
    void setOuterWindowRect(int x, int y, int width, int height); // what is below -999 stays as it is
    void checkOffscreenWindows();                                 // offers to bring a lost window back
    void showPreferences();
    void syncStyleNamesFlag(); // from the panel of the object styles
    void refreshStylePanels();

    // ---- Offline camera: a view beside the animated one. `held` is the offline view, kept while the animated one
    // shows.
    bool cameraOffline = false; // the tracks leave the camera alone. Set it with VolmoCameraManager::setCameraOffline
    bool offlineHeld = false;   // there is a held view
    void showOfflineCamera(Camera& camera); // the held view takes the place of the animated one, which is kept
    void holdOfflineCamera(Camera& camera); // keeps the present view as the held one; the animated one comes back
    void clearOfflineCamera() { offlineHeld = false; }
    void saveAnimatedCamera(Camera& camera);
    void restoreAnimatedCamera(Camera& camera);

    bool quietMode = false;              // nothing is shown or asked
    int lastVersionCheck[3] = {0, 0, 0}; // day, month, year of the last look for updates

    // ---- The user's swatches, a folder with an index for each kind (swatch_bins.cpp)
    // Makes the folder. Empty for a name that could lead out of it.
    static void swatchPath(SwatchKind kind, const char* name, FilePath& out);
    static bool swatchFileExists(SwatchKind kind, const char* name);
    void takeFreeSwatchNames(SwatchKind kind); // in place of those that a second window has saved swatches under
    int renameSwatchFile(SwatchKind kind, const char* oldName, const char* newName);
    int deleteSwatchFile(VolmoStyle& style);
    // The files of all placed styles for null. Those that wait for the scene keep their files, but for new notes.
    int saveSwatchBin(SwatchKind kind, VolmoStyle* style, bool indexOnly);
    int saveAllSwatchBins();
    // After an edit of the scene. What its objects wear is saved with the scene, everything else at once.
    void saveEditedSwatch(SwatchKind kind, VolmoStyle& preset);
    void saveEditedSwatches(); // the scene is being stored
    void loadSwatchBins(bool clearFirst);
    void importEmbeddedSwatches();                                // those that came with a scene file go to the user's
    void releaseBins();                                           // after a scene file was read
    int askRepairSwatch(VolmoStyle& style, const char* kindWord); // the button: 1 repair, 2 delete, 3 later

    // ---- Missing pictures, and scenes within scenes
    int relinkImage(const char* fileName, FilePath& path, qvPicture*& thumbnail, bool mayAsk); // for an ImageLocator
    bool importSceneDialog(qvFileSpec& file);
    // Into the current scene, with undo for the objects. 0, or -1 after a message; what could be read is there then.
    int importScene(const char* path, bool cameras, bool objects);

    void checkForUpdates(); // when a look is due

private:
    friend struct SceneText; // the handlers of the lines

    static constexpr int ReadingReported = -2; // a line has stopped the reading and told the user why

    struct WindowRect {
        int x = 0, y = 0, width = 0, height = 0;
        bool isKnown() const { return width && height; }
    };

    void takeStep(bool back);
    void refreshAfterUndo(int code);

    void takeDocument(std::unique_ptr<SceneX> scene); // with a new light bin
    void makeDefaultDocument();                       // the default scene, and the renderer's settings for it
    void readStartupFiles(bool makeScene, bool dropTextures);
    int readProject(AFile& project, bool dropTextures);
    int readSceneFile(AFile& file, bool isDocument, bool dropTextures);
    int readLines(CommandIO& io, bool isFile);
    int writeSceneFile(const char* path);
    void writePresent(CommandIO& io);

    struct LoadedBin {
        int newPresets = 0;     // that the bin had, and no file stands for
        bool isRenamed = false; // a swatch has given way to one of another kind
    };
    LoadedBin loadSwatchBin(SwatchKind kind, bool clearFirst, bool merges);
    void tellUnreadable(SwatchKind kind, const std::string& file, const std::vector<std::string>& indexed);

    int m_viewerMode = CameraMode, m_viewerTool = TumbleTool;
    bool m_objectAxisMode = false;
    bool m_animationWindowAdvanced = false;
    bool m_showStyleNamesAndNotes = false;
    WindowRect m_outerRect; // of the set-up window
    bool m_offscreenChecked = false;
    bool m_updatesChecked = false; // or not due, in this run
    CameraState m_heldCamera, m_animatedCamera;

    std::string m_projectText; // of the scene after a project file was opened or saved
    int m_formatMajor = 4;     // of the last scene read
    bool m_readingPrefs = false;
    bool m_prefsFailed = false;        // the last save did, and the user knows
    SwatchKind m_failedBin = NoSwatch; // the same for a bin
    // Swatches whose files this run has read or written, in lower case. Others may belong to a second window.
    std::map<SwatchKind, std::set<std::string>> m_ownSwatches;
    // Files that can't be read, as the user knows. The index names them, too, behind the swatches.
    std::map<SwatchKind, std::set<std::string>> m_unreadableSwatches;
};

SceneX* currentScene();              // null without an application or a scene
VolmoSceneRenderer& sceneRenderer(); // of this run
