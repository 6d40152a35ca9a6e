// The set-up window: builds it with its panels and menus, keeps its layouts, and restores the scene on Cancel.
//
// Panels and window exist only while the window is open. What the toolkit asks of the application (FrameHost) is asked
// of this manager: the named layouts, the end of the run, the menus. workspaces.cpp has the layouts and all text.
#pragma once

#include "core/command_io.h"
#include "document/panel_ids.h"
#include "platform/api.h"
#include "ui/frame_host.h"
#include "ui/geometry.h"

#include <array>
#include <memory>
#include <vector>

class qvFrameTree;
class qvFrameWindow;
class qvPanel;
class qvPanelChild;
class qvPicture;

class VolmoFrameManager : public CommandEnabler, public FrameHost
{
public:
    VolmoFrameManager(); // becomes the toolkit's FrameHost. Throws std::bad_alloc without the pictures of the frames
    ~VolmoFrameManager() override;

    qvFrameWindow* frameWindow = nullptr; // owned; null while it isn't open

    // ---- The window
    void buildWindows(bool withMenuBar, bool popup); // hidden
    void showFrameWindow();
    void hideFrameWindow();
    void destroyWindows();
    void buildWindowMenu();                        // after a window came, went or got another title
    void saveWindowLocation(const qvRect* stored); // null: of the window as it lies now

    // ---- Panels. Wrong numbers count as panels that aren't there.
    qvPanelChild* panel(int n);          // null when it isn't built
    qvPanel* panelFrame(int n) override; // round it
    bool isPanelShown(int n) const;
    void showPanel(int n);
    void togglePanel(int n);           // shows it, brings it to the front, or hides it
    int indexOfOpenPanel(int n) const; // its place in the menu of panels; -1 without one
    const std::vector<int>& openPanels() const { return m_openPanels; } // in the order of that menu
    void refreshAllPanels();                                            // there is a new scene

    // ---- Layouts: the one in use, and the named ones (types as in FrameHost)
    void setFrameTree(qvFrameTree* tree);             // taken over; null: a copy of the window's own
    void captureCurrentTree(const qvFrameTree* tree); // copied; null: the window's own, before the text is written
    void applyCurrentWorkspace();
    // The preferences hold the user's own layout. That of a scene takes its place once the user changes it.
    void setLayoutFromPreferences(); // the present one is the user's own
    void keepLayoutChanges();
    void clearWorkspaces();
    int readWorkspaces(int type); // from their file. 0, or what failed
    // Each change begins with this, so it replaces nothing that another window has saved.
    void refreshWorkspaces() override;
    void takeTree(qvFrameTree* tree) override;
    qvFrameTree* workspace(int type, int i) override;
    void setButtonWorkspace(int i, qvFrameTree* tree) override;
    void applyWorkspace(qvFrameTree* tree) override;
    int saveWorkspace(const char* name, bool asSystem) override;
    void deleteWorkspace(int i) override;
    int writeWorkspaces(int type) override;

    // ---- The scene as it was when the window opened, for Cancel
    void saveSceneSnapshot();
    // Without a snapshot, or when it can't be read back, the host's record must not be replaced (mayWriteRecord).
    void restoreSceneSnapshot();
    void discardSceneSnapshot();
    void endSetup(bool ok) override;

    void menuCommand(int menu, int value) override;
    void reportError(std::exception_ptr error) override;
    bool askText(qvWindow* parent, const char* title, const char* prompt, int fieldWidth, char* text,
                 int size) override;

    int write(CommandIO& io) override;
    Registry& keywordTable() override;
    const char* className() const override { return "VolmoFrameManager"; }

private:
    friend struct FrameText; // the handlers of the lines
    using Trees = std::vector<std::unique_ptr<qvFrameTree>>;
    struct Placement {
        double edges[4] = {0, 0, 1, 1}; // left, top, right, bottom, as shares of the layout

        bool operator==(const Placement&) const = default;
    };
    struct Layout {
        int screenWidth, screenHeight; // of the primary monitor when the window lay there
        qvRect window;                 // seen from the corner of that monitor
        std::array<Placement, PanelCount + 1> placements;
        std::shared_ptr<qvFrameTree> tree; // may be null. Copies share it, so it never changes
    };
    static constexpr int buttonCount = 8;

    void buildPanels();
    template <class WasBeside>
    int keeper(WasBeside wasBeside) const;
    void joinClosedPanels();
    qvRect windowRect() const; // on the present screen
    Trees& workspaces(int type) { return m_workspaces[size_t(type - System)]; }

    std::array<std::unique_ptr<qvPicture>, 12> m_framePictures;
    std::vector<int> m_openPanels;
    std::array<std::unique_ptr<qvPanel>, PanelCount> m_panels;

    Layout m_layout; // the present one
    Layout m_opened; // as it was when a scene or the window was opened
    Layout m_own;    // the user's

    std::array<Trees, 3> m_workspaces; // by type; that of the buttons always has one for each, maybe null
    std::array<bool, 3> m_unsaved{};   // their file couldn't be written, and lacks something
    HGLOBAL m_snapshot = nullptr;
};
