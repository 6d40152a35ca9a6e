// The application: one object for one run of the filter, which owns the managers and everything else that a run needs.
//
// All subsystems reach the managers through getApp(). It answers null between the calls of the image host, so whatever
// may run then asks first. The set-up window itself is there only while it is open.
#pragma once

#include "core/array.h"
#include "core/command_io.h"
#include "ui/file_spec.h"

#include <exception>

class SpareObject;
class VolmoCameraManager;
class VolmoFlagUnitManager;
class VolmoForcesManager;
class VolmoFrameManager;
class VolmoLightManager;
class VolmoLightingStyleManager;
class VolmoMaterialManager;
class VolmoObjectManager;
class VolmoObjectStyleManager;
class VolmoPrefs;
class VolmoRenderWindow;
class VolmoSceneManager;
class VolmoTextManager;
class VolmoTrackManager;
class qvStringTable;
class qvWindow;

constexpr char productName[] = "3D Volumora";   // in titles and messages
constexpr char productFolder[] = "3D Volumora"; // in the maker's folder of the user's documents

class QuorvaneApp : public CommandEnabler
{
public:
    explicit QuorvaneApp(bool modeFlag = false); // becomes getApp()
    ~QuorvaneApp() override;                     // also after an init that was cut short

    // Makes everything, once. Throws std::bad_alloc; what was made until then stays. Without `interactive` nothing is
    // shown or asked.
    void init(bool interactive);

    // ---- Owned, in the order in which init makes them
    qvStringTable* stringTable = nullptr;
    VolmoPrefs* prefs = nullptr;
    VolmoSceneManager* sceneManager = nullptr;
    VolmoCameraManager* cameraManager = nullptr;
    VolmoObjectManager* objectManager = nullptr;
    VolmoObjectStyleManager* objectStyleManager = nullptr;
    VolmoMaterialManager* materialManager = nullptr;
    VolmoLightManager* lightManager = nullptr;
    VolmoLightingStyleManager* lightingStyleManager = nullptr;
    VolmoTrackManager* trackManager = nullptr;
    VolmoTextManager* textManager = nullptr;
    VolmoFlagUnitManager* flagUnitManager = nullptr;
    VolmoFrameManager* frameManager = nullptr;
    SpareObject* spareObject = nullptr;
    VolmoForcesManager* forcesManager = nullptr;

    const bool modeFlag;         // clear in the filter: the host keeps the scene
    bool mayWriteRecord = false; // the scene is to replace the one that the host keeps
    bool leftUntouched = false;  // the window was closed from outside, with the scene as it had opened
    qvFileSpec currentFile;      // of the scene; empty for a new one

    // ---- The set-up window
    // Builds it, runs it until it is closed and takes it down. True for OK; false for Cancel and without a frame
    // manager. The title may be null.
    bool runWindow(const char* title, bool modal);
    bool run(bool modal);      // asks for a scene first when there is none; the window of a program of its own
    int runSafely(bool modal); // 0, -1 when `run` answers false, 100 after an exception, which it reports
    void reportError(std::exception_ptr exception); // in words, to the user

    // 0; then the file is the current one. Null: a new scene, without a file
    int openScene(const char* path);

    // ---- Messages and dialogs
    void showMessage(const char* text, bool askAfter = false); // askAfter: then askSaveScene(), but not in the filter
    bool askSaveScene();                     // before a scene that is in no project gives way. False: cancelled
    int runStartupDialog(const char* title); // 0 with a scene, -1 for its Cancel. Null: the name of the product
    void showAbout();
    void showHelp();

    // ---- Menus
    void onCommand(int id); // an item of any of them (menu_commands.h); others are ignored
    void updateMenus();     // texts, marks and what can be chosen; called before a menu opens

    // ---- Titles. Render windows belong to the application once added.
    void setSceneTitle(const char* oldPrefix, const char* title); // also of render windows whose title begins so
    void addRenderWindow(VolmoRenderWindow* window);
    void removeRenderWindow(VolmoRenderWindow* window);                                // doesn't delete it
    const Array<VolmoRenderWindow*>& renderWindows() const { return m_renderWindows; } // in opening order

    int write(CommandIO&) override { return 0; }
    Registry& keywordTable() override; // takes the block of the scene manager and nothing else
    const char* className() const override { return "QuorvaneApp"; }

private:
    void rebuildWindowMenu();

    Array<VolmoRenderWindow*> m_renderWindows;
};

QuorvaneApp* getApp(); // null between two calls of the host
void setApp(QuorvaneApp* app);

// The number of threads that a long task may use.
class SpareObject
{
public:
    virtual ~SpareObject() = default;
    virtual int workerCount() { return 1; }
};
