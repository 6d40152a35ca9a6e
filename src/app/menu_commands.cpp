#include "document/menu_commands.h"

#include "core/file.h"
#include "document/app.h"
#include "document/frame_manager.h"
#include "document/object_manager.h"
#include "document/panel_calls.h"
#include "document/prefs.h"
#include "document/scene_manager.h"
#include "document/undo.h"
#include "panels/render_window.h"
#include "timeline/track_manager.h"
#include "ui/alerts.h"
#include "ui/frame_window.h"
#include "ui/loops.h"

// ---- Commands

// Null for any other window
static VolmoRenderWindow* asRenderWindow(const QuorvaneApp& app, qvWindow* window)
{
    auto* found = dynamic_cast<VolmoRenderWindow*>(window);
    return app.renderWindows().indexOf(found) < 0 ? nullptr : found;
}

static void openRecentProject(QuorvaneApp& app, int i)
{
    const FilePath path = app.prefs->recentProject(i); // saving changes the list
    if (AFile(path).openRead()) {
        attentionBox((std::string("Unable to open:\r") + path.text()).c_str());
        app.prefs->removeRecentProject(i);
    } else if (app.askSaveScene()) {
        app.sceneManager->savePrefs();
        app.openScene(path);
    }
}

static void closeRenderWindow(QuorvaneApp& app)
{
    if (VolmoRenderWindow* window = asRenderWindow(app, qvWindow::focusedTopLevel())) {
        app.removeRenderWindow(window);
        delete window;
    }
}

static void savePicture(const QuorvaneApp& app)
{
    constexpr int types[] = {qvFileSpec::TargaFiles, qvFileSpec::JpegFiles};
    VolmoRenderWindow* window = asRenderWindow(app, qvWindow::focusedTopLevel());
    if (!window)
        attentionBox("Rendering window must be selected to save picture.");
    else if (window->saveToFile(2, types))
        attentionBox("Error saving picture to file.");
}

// What the panel of the objects carries out
static constexpr struct {
    int id, panelCommand, value;
} objectCommands[] = {
    {DeleteCommand, ObjectsDelete, 0},
    {ClearObjectsCommand, ObjectsClear, 0},
    {ClearSceneCommand, ObjectsClearScene, 0},
    {DuplicateCommand, ObjectsDuplicate, 0},
    {SelectAllCommand, ObjectsList, SelectAllObjects},
    {DeselectAllCommand, ObjectsList, DeselectAllObjects},
    {ResetTransformCommand, ObjectsReset, 0},
    {CreateTextCommand, ObjectsCreate, CreateText},
    {OpenIllustratorCommand, ObjectsCreate, CreateFromIllustrator},
    {CreatePrimitiveCommand, ObjectsCreate, CreatePrimitive},
    {CreateLayerCycleCommand, ObjectsCreate, CreateLayerCycle},
    {ImportModelCommand, ObjectsCreate, CreateFromModel},
    {ExportObjectsCommand, ObjectsCreate, ExportSelected},
    {CreateFlagCommand, ObjectsCreate, CreateFlag},
};

void QuorvaneApp::onCommand(int id)
{
    const int menu = id - id % 1000;
    if (menu == FileMenu) // keys for the others let it play on; their menus have stopped it when they opened
        stopPlayback();
    switch (id) {
    case NewSceneCommand:
        if (askSaveScene()) {
            sceneManager->savePrefs();
            openScene(nullptr);
        }
        return;
    case OpenSceneCommand:
        if (askSaveScene())
            sceneManager->openSceneDialog(currentFile, false);
        return;
    case MergeSceneCommand: {
        qvFileSpec file(currentFile); // a copy: the next save must not go into the imported file
        sceneManager->importSceneDialog(file);
        return;
    }
    case CloseRenderWindowCommand:
        return closeRenderWindow(*this);
    case SaveSceneCommand:
        sceneManager->saveProject(currentFile, !modeFlag);
        return;
    case SaveSceneAsCommand:
        sceneManager->saveProject(currentFile, true);
        return;
    case SavePictureCommand:
        return savePicture(*this);
    case RevertCommand:
        if (*currentFile.path())
            openScene(currentFile.path());
        return;
    case RenderFrameCommand:
        if (modeFlag)
            sendPanelCommand(OutputPanel, OutputRenderFrame);
        return;
    case PreferencesCommand:
        return sceneManager->showPreferences();
    case QuitCommand:
        if (!modeFlag || askSaveScene()) {
            sceneManager->savePrefs();
            endModal();
        }
        return;
    case UndoCommand:
        return sceneManager->undo();
    case RedoCommand:
        return sceneManager->redo();
    case EditSegmentLabelCommand:
        trackManager->editSegmentLabel();
        return;
    case MainWindowCommand:
        if (frameManager->frameWindow)
            frameManager->frameWindow->focus();
        return;
    case HelpCommand:
        return showHelp();
    case AboutCommand:
        return showAbout();
    }
    for (const auto& command : objectCommands)
        if (command.id == id)
            sendPanelCommand(ObjectPanel, command.panelCommand, command.value);
    if (menu == PanelsMenu)
        frameManager->togglePanel(id - FirstPanelCommand);
    if (const int i = id - FirstRenderWindowCommand; i >= 0 && i < m_renderWindows.count())
        m_renderWindows[i]->focus();
    if (const int i = id - FirstRecentCommand; i >= 0 && i < prefs->recentProjectCount())
        openRecentProject(*this, i);
}

// ---- What the menus show

void QuorvaneApp::updateMenus()
{
    stopPlayback();
    const qvFrameWindow* window = frameManager->frameWindow;
    if (!window || !window->firstTopBarMenu())
        return;
    const qvFrameWindow::Menus& menus = window->topBarMenus(); // File, Edit, Object, Panels, Window, Help
    qvMenu &editMenu = *menus[1], &objectMenu = *menus[2], &panelsMenu = *menus[3], &windowMenu = *menus[4];

    int undoCount, redoCount;
    getUndoRedoCounts(currentScene(), undoCount, redoCount);
    editMenu.setItemEnabledById(UndoCommand, undoCount);
    editMenu.setItemTextById(UndoCommand, undoCount ? "Undo      Ctrl+Z" : "Can't Undo");
    editMenu.setItemEnabledById(RedoCommand, redoCount);
    editMenu.setItemTextById(RedoCommand, redoCount ? "Redo      Ctrl+Y" : "Can't Redo");

    const bool isAnySelected = objectManager->selectedObjectCount() > 0;
    editMenu.setItemEnabledById(DeleteCommand, isAnySelected);
    editMenu.setItemEnabledById(DuplicateCommand, isAnySelected);
    objectMenu.setItemEnabledById(ResetTransformCommand, isAnySelected);

    const int front = m_renderWindows.indexOf(asRenderWindow(*this, qvWindow::of(GetForegroundWindow())));
    windowMenu.selectItemById(front < 0 ? MainWindowCommand : FirstRenderWindowCommand + front);

    for (int panel = 0; panel < PanelCount; panel++)
        if (const int item = frameManager->indexOfOpenPanel(panel); item >= 0)
            panelsMenu.setItemChecked(item, frameManager->isPanelShown(panel));
}
