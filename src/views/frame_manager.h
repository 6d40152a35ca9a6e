// The set-up window: builds it with its panels and menus, keeps its layouts, and restores the scene on Cancel.
//
// Panels and window exist only while the window is open. What the toolkit asks of the application (FrameHost) is asked
// of this manager: the named layouts, the end of the run, the menus.
#pragma once

#include "core/command_io.h"
#include "panels/panel_ids.h"
#include "ui/frame_host.h"

class qvFrameTree;
class qvFrameWindow;
class qvPanel;
class qvPanelChild;
class qvRect;

class VolmoFrameManager : public CommandEnabler, public FrameHost
{
public:
    qvFrameWindow* frameWindow = nullptr; // owned; null while it isn't open

    // ---- The window
    virtual void buildWindows(bool withMenuBar, bool popup) = 0; // hidden
    virtual void showFrameWindow() = 0;
    virtual void hideFrameWindow() = 0;
    virtual void destroyWindows() = 0;
    virtual void buildWindowMenu() = 0;                            // after a window came, went or got another title
    virtual void saveWindowLocation(const qvRect* screenRect) = 0; // null: of the window as it lies now

    // ---- Panels. Wrong numbers count as panels that aren't there.
    virtual qvPanelChild* panel(int n) = 0;  // null when it isn't built
    qvPanel* panelFrame(int n) override = 0; // round it
    virtual bool isPanelShown(int n) const = 0;
    virtual void showPanel(int n) = 0;
    virtual void togglePanel(int n) = 0;           // shows it, brings it to the front, or hides it
    virtual int indexOfOpenPanel(int n) const = 0; // its place in the menu of panels; -1 without one
    virtual void refreshAllPanels() = 0;           // there is a new scene

    // ---- Layouts: the one in use, and the named ones (types as in FrameHost)
    virtual void setFrameTree(qvFrameTree* tree) = 0;             // copied; null: the window's own, to be kept
    virtual void captureCurrentTree(const qvFrameTree* tree) = 0; // the same before the text is written
    virtual void applyCurrentWorkspace() = 0;
    virtual void clearWorkspaces() = 0;
    virtual int readWorkspaces(int type) = 0; // from their file. 0, or what failed
    void takeTree(qvFrameTree* tree) override = 0;
    qvFrameTree* workspace(int type, int i) override = 0;
    void setButtonWorkspace(int i, qvFrameTree* tree) override = 0;
    void applyWorkspace(qvFrameTree* tree) override = 0;
    int saveWorkspace(const char* name, bool asSystem) override = 0;
    void deleteWorkspace(int i) override = 0;
    int writeWorkspaces(int type) override = 0;

    // ---- The scene as it was when the window opened, for Cancel
    virtual void saveSceneSnapshot() = 0;
    // Without a snapshot, or when it can't be read back, the host's record must not be replaced (mayWriteRecord).
    virtual void restoreSceneSnapshot() = 0;
    virtual void discardSceneSnapshot() = 0;
    void endSetup(bool ok) override = 0;

    void menuCommand(int menu, int value) override = 0;
    void reportError(std::exception_ptr error) override = 0;
    bool askText(qvWindow* parent, const char* title, const char* prompt, int fieldWidth, char* text,
                 int size) override = 0;
};
