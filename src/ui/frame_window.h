// The set-up window: menus and OK at the top, the docked panels in the middle, the workspaces at the bottom.
//
// The application derives its window from it, makes the menus and keeps the workspaces (see FrameHost).
#pragma once

#include "ui/button.h"
#include "ui/caption.h"
#include "ui/frame.h"
#include "ui/menu.h"
#include "ui/picture.h"
#include "ui/tooltip_window.h"

#include <array>

class qvFrameWindow : public qvWindow
{
public:
    // Hidden, with one empty frame, or laid out by a workspace; its panels come with applyWorkspace. Throws
    // std::bad_alloc when the module lacks the pictures of the bars.
    qvFrameWindow(const qvRect& frame, qvWindow* parent, const char* title, bool hasTopBar, bool popup,
                  const qvFrameTree* workspace = nullptr);
    ~qvFrameWindow() override;

    bool cancelled = false; // by the Cancel button

    // ---- Top bar: the builder puts buttons and menus into the two lists, whose controls the window then owns.
    using Controls = std::vector<std::unique_ptr<qvControl>>;
    using Menus = std::vector<std::unique_ptr<qvMenu>>;
    using TopBarBuilder = std::function<void(qvFrameWindow& window, int x, int y, const qvPicture& barPicture,
                                             Controls& buttons, Menus& menus)>;
    void buildTopBar(const TopBarBuilder& builder);
    const Menus& topBarMenus() const { return m_topBarMenus; }
    qvMenu* firstTopBarMenu() const { return m_topBarMenus.empty() ? nullptr : m_topBarMenus[0].get(); }

    // ---- Layout
    qvFrameHolderWindow& holder() { return *m_holder; } // the parent of panels that aren't shown
    qvFrameTree& tree() { return *m_tree; }
    qvRect rootRect() const { return m_tree->rootRect(); }
    void resetTree(); // to one empty frame
    void applyWorkspace(const qvFrameTree& workspace);
    void relayoutAll() { onSize(); }

    // ---- Panels
    bool findPanel(const qvPanel* panel, bool* isSelected = nullptr) const
    {
        return m_tree->findPanel(panel, isSelected);
    }
    void selectPanel(const qvPanel* panel) { m_tree->selectPanel(panel); }
    void removePanel(const qvPanel* panel) { m_tree->removePanel(panel); }
    void redockPanel(qvPanel* panel); // to where it lay last

    // A tab is dragged, and dropped, at a point of the holder. Dropping may delete the frame that it came from.
    void dragPanelOver(const qvFrame& source, const qvPoint& p);
    void dropPanel(qvFrame& source, int tab, const qvPoint& p);

    // ---- Workspaces
    void buildWorkspaceMenu(); // and the texts of the buttons; after each change of the lists

    bool onCommand(qvEvent& event) override;
    void onPaint() override;
    void onSize() override;

private:
    void setTree(std::unique_ptr<qvFrameTree> tree);
    void dock(qvPanel* panel, const qvFrameTree::DockPlace& place);
    qvFrameTree::DockPlace placeFor(const qvPanel& panel) const; // where it lay last
    void clickWorkspaceButton(int i, const qvEvent& event);
    void assignWorkspaceButton(int i, const qvFrameTree& layout);
    void chooseWorkspaceItem(int item, const qvEvent& event);
    void saveWorkspace(bool asSystem);
    bool askWorkspaceName(std::string& name);

    const bool m_hasTopBar;
    const qvPicture m_bottomBar{22020}, m_topBar{22022};
    std::unique_ptr<qvToolTipWindow> m_toolTip;
    std::unique_ptr<qvFrameHolderWindow> m_holder;
    std::unique_ptr<qvFrameTree> m_tree;
    std::unique_ptr<qvFrameTree> m_layoutBeforeClick; // on a workspace button
    Controls m_topBarButtons;
    Menus m_topBarMenus;
    std::unique_ptr<qvCaption> m_caption;
    std::unique_ptr<qvMenu> m_workspaceMenu;
    std::array<std::unique_ptr<qvButton>, 8> m_workspaceButtons;
};
