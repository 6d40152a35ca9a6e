#include "ui/frame_window.h"

#include "ui/alerts.h"
#include "ui/device.h"
#include "ui/edit_field.h"
#include "ui/frame_host.h"

#include <algorithm>
#include <new>

namespace
{

enum ControlId { Ok = 0, Cancel = 1, FirstButton = 500, FirstMenu = 1000, LastMenu = 6000, WorkspaceMenu = 12345 };

// Items of the workspace menu; those of a list count up from here.
enum MenuItem { Select = 1, Save = 3, Delete = 100, Assign = 201, ApplySystem = 300, ApplyUser = 400 };
constexpr int longestList = 100; // of those before another one

}

qvFrameWindow::qvFrameWindow(const qvRect& frame, qvWindow* parent, const char* title, bool hasTopBar, bool popup,
                             const qvFrameTree* workspace)
    : qvWindow(frame, parent, title, popup ? Hidden | Popup : Hidden), m_hasTopBar(hasTopBar)
{
    if (!m_bottomBar.width() || !m_topBar.width())
        throw std::bad_alloc();
    setBackgroundColor(frameGrey);
    centerOnCreation = false; // it comes back where it was
    create();
    makeResizable();
    m_toolTip = std::make_unique<qvToolTipWindow>(qvRect(100, 100, 300, 125));
    m_holder = std::make_unique<qvFrameHolderWindow>(clientRect(), *this);
    const qvColor color = m_bottomBar.centerColor();
    m_caption = std::make_unique<qvCaption>(qvRect(), this, "Workspace:", false, qvCaption::Left, &color);
    m_workspaceMenu = std::make_unique<qvMenu>(qvRect(), this, WorkspaceMenu, false, &color);
    for (size_t i = 0; i < m_workspaceButtons.size(); i++) {
        m_workspaceButtons[i] = std::make_unique<qvButton>(qvRect(), this, "", FirstButton + int(i));
        m_workspaceButtons[i]->setBackgroundColor(color);
    }
    if (workspace)
        setTree(workspace->copy());
    else
        resetTree();
    onSize();
}

qvFrameWindow::~qvFrameWindow() = default;

void qvFrameWindow::buildTopBar(const TopBarBuilder& builder)
{
    builder(*this, 5, 2, m_topBar, m_topBarButtons, m_topBarMenus);
}

void qvFrameWindow::onSize()
{
    if (!m_tree)
        return;
    const int width = clientRect().width(), bottom = clientRect().height();
    const int top = m_hasTopBar ? m_topBar.height() : 0;
    m_holder->setFrame({0, top, width, std::max(top, bottom - m_bottomBar.height())});
    m_tree->layout(m_holder->layoutArea());
    m_caption->setFrame({5, bottom - 16, 65, bottom - 1});
    m_workspaceMenu->setFrame({68, bottom - 17, 143, bottom - 2});
    int x = 170;
    for (const auto& button : m_workspaceButtons) {
        button->setFrame({x, bottom - 17, x + 100, bottom - 2});
        if (x + 100 < width - 21)
            button->show();
        else
            button->hide();
        x += 110;
    }
}

void qvFrameWindow::onPaint()
{
    qvPaintDevice screen(this);
    const qvRect area = clientRect();
    if (m_hasTopBar)
        m_topBar.draw(screen, 0, 0, area.width());
    m_bottomBar.draw(screen, 0, area.height() - m_bottomBar.height(), area.width());
}

// ---- Layout

void qvFrameWindow::setTree(std::unique_ptr<qvFrameTree> tree)
{
    if (!tree->root)
        tree->initDetached(0, m_holder->layoutArea());
    m_tree = std::move(tree);
    m_tree->layout(m_holder->layoutArea());
}

void qvFrameWindow::resetTree()
{
    applyWorkspace({});
}

void qvFrameWindow::applyWorkspace(const qvFrameTree& workspace)
{
    setTree(workspace.copy());
    m_tree->buildFrames(*m_holder);
    m_tree->removeEmptyLeaves();
}

void qvFrameWindow::dock(qvPanel* panel, const qvFrameTree::DockPlace& place)
{
    m_tree->whole.reset();
    qvFrameTreeNode& leaf =
        place.side == DockSide::Tab ? *place.node : m_tree->insert(*place.node, place.side, place.share);
    m_tree->buildFrames(*m_holder);
    leaf.frame->addPanels({panel}, 0);
}

void qvFrameWindow::redockPanel(qvPanel* panel)
{
    const int number = panel->frameNumber;
    if (!m_tree->reopenPanel(*panel, *m_holder))
        dock(panel, placeFor(*panel));
    if (auto& frame = static_cast<qvFrame&>(*panel->parent()); number && frame.panels().size() == 1)
        frame.setNumber(number); // those that were beside it find it here
}

qvFrameTree::DockPlace qvFrameWindow::placeFor(const qvPanel& panel) const
{
    const qvRect all = rootRect();
    const auto at = [&](int edge) { return std::clamp(panel.placement[edge], 0.0, 1.0); };
    const qvRect area(all.left() + int(all.width() * at(0)), all.top() + int(all.height() * at(1)),
                      all.left() + int(all.width() * at(2)), all.top() + int(all.height() * at(3)));
    const qvPanelChild* content = panel.child();
    auto place =
        m_tree->findPlace(area, content ? content->contentWidth() : 0, content ? content->heightFor(area.width()) : 0);
    m_tree->forEachLeaf([&](qvFrameTreeNode& leaf) {
        if (leaf.frame->number() == panel.frameNumber)
            place = {&leaf};
    });
    return place;
}

void qvFrameWindow::dragPanelOver(const qvFrame& source, const qvPoint& p)
{
    const DockSide edge = m_holder->dropSideAt(p);
    m_holder->markDropSide(edge);
    m_tree->forEachLeaf([&](qvFrameTreeNode& leaf) {
        leaf.frame->markDropSide(edge == DockSide::None ? leaf.frame->dropSideAt(p, source) : DockSide::None);
    });
}

void qvFrameWindow::dropPanel(qvFrame& source, int tab, const qvPoint& p)
{
    const auto isAcross = [](DockSide side) { return side == DockSide::Left || side == DockSide::Right; };
    qvFrameTree::DockPlace place{m_tree->root.get(), m_holder->dropSideAt(p)};
    if (const qvPanelChild* content = source.panels()[tab]->child(); content && place.side != DockSide::None)
        place.share = isAcross(place.side)
                          ? qvFrameTree::shareFor(content->contentWidth(), 8, rootRect().width())
                          : qvFrameTree::shareFor(content->heightFor(rootRect().width()),
                                                  qvFrameTree::heightAroundContent, rootRect().height());
    m_holder->markDropSide(DockSide::None);
    m_tree->forEachLeaf([&](qvFrameTreeNode& leaf) {
        leaf.frame->markDropSide(DockSide::None);
        if (place.side == DockSide::None)
            place = {&leaf, leaf.frame->dropSideAt(p, source)};
    });
    if (place.side == DockSide::None || (place.side == DockSide::Tab && place.node->frame.get() == &source))
        return;
    const qvRect& area = place.node->area;
    if (place.side != DockSide::Tab && (isAcross(place.side) ? area.width() <= 100 : area.height() <= 50)) {
        attentionBox("There is not enough room to split this frame here.", this);
        return;
    }
    dock(source.removePanelAt(tab), place);
    m_tree->removeEmptyLeaves();
}

// ---- Workspaces

void qvFrameWindow::buildWorkspaceMenu()
{
    FrameHost* const host = frameHost();
    if (!host)
        return;
    const auto addNames = [&](qvMenuItems& menu, int type, int firstId, bool withLine) {
        for (int i = 0; const qvFrameTree* workspace = host->workspace(type, i); i++) {
            if (firstId < ApplyUser && i == longestList)
                break;
            if (withLine && !i)
                menu.addSeparator();
            menu.addItem(workspace->name.c_str(), firstId + i);
        }
    };
    qvMenu& menu = *m_workspaceMenu;
    menu.clearItems();
    menu.addItem("Select", Select);
    menu.addSeparator();
    menu.addItem("Save User Workspace...", Save);
    menu.addSeparator();
    qvMenuItems& assign = menu.addSubmenu("Assign Current Workspace To");
    addNames(menu.addSubmenu("Delete Workspace"), FrameHost::User, Delete, false);
    addNames(menu, FrameHost::System, ApplySystem, true);
    addNames(menu, FrameHost::User, ApplyUser, true);
    menu.selectIndex(0);
    for (int i = 0; i < int(m_workspaceButtons.size()); i++) {
        assign.addItem(("Button " + std::to_string(i + 1)).c_str(), Assign + i);
        const qvFrameTree* workspace = host->workspace(FrameHost::Button, i);
        m_workspaceButtons[size_t(i)]->setButtonText(workspace && workspace->root ? workspace->name.c_str()
                                                                                  : "- unassigned -");
    }
}

bool qvFrameWindow::askWorkspaceName(std::string& name)
{
    char text[256];
    text[name.copy(text, sizeof text - 1)] = 0;
    while (frameHost()->askText(this, "Workspace Name", "Set workspace name:", 120, text, sizeof text)) {
        name = text;
        if (!name.empty())
            return true;
        attentionBox("Please enter some text.", this);
    }
    return false;
}

void qvFrameWindow::clickWorkspaceButton(int i, const qvEvent& event)
{
    FrameHost& host = *frameHost();
    qvFrameTree* const workspace = host.workspace(FrameHost::Button, i);
    if (event.alt) {
        const std::string question = "Would you like to clear this button?\r\rCurrently named: ";
        if (!workspace || alertBox(this, (question + workspace->name).c_str(), "Yes", "No") != 1)
            return;
        host.setButtonWorkspace(i, nullptr);
        host.writeWorkspaces(FrameHost::Button);
        buildWorkspaceMenu();
    } else if (workspace && !event.shift && event.value != qvControl::DoubleClicked) {
        m_layoutBeforeClick = m_tree->copy();
        host.applyWorkspace(workspace);
    } else { // the first click of two has already applied the old workspace
        const auto before = std::move(m_layoutBeforeClick);
        assignWorkspaceButton(i, event.value == qvControl::DoubleClicked && before ? *before : *m_tree);
    }
}

void qvFrameWindow::assignWorkspaceButton(int i, const qvFrameTree& layout)
{
    FrameHost& host = *frameHost();
    const qvFrameTree* const old = host.workspace(FrameHost::Button, i);
    std::string name = old ? old->name : "";
    if (!askWorkspaceName(name))
        return;
    qvFrameTree* const workspace = layout.copy(name.c_str(), qvFrameTree::Button).release();
    host.setButtonWorkspace(i, workspace);
    host.applyWorkspace(workspace);
    host.writeWorkspaces(FrameHost::Button);
    buildWorkspaceMenu();
}

void qvFrameWindow::saveWorkspace(bool asSystem)
{
    FrameHost& host = *frameHost();
    const auto exists = [&](int type, const std::string& name) {
        for (int i = 0; const qvFrameTree* workspace = host.workspace(type, i); i++)
            if (workspace->name == name)
                return true;
        return false;
    };
    host.refreshWorkspaces();
    int count = 0;
    while (host.workspace(FrameHost::User, count))
        count++;
    std::string name = "Workspace " + std::to_string(count + 1);
    while (askWorkspaceName(name)) {
        if (!asSystem && exists(FrameHost::System, name))
            attentionBox("That is the name of a System Workspace and cannot be used.", this);
        else if (!exists(FrameHost::User, name) ||
                 alertBox(this, ("Would you like to overwrite '" + name + "'?").c_str(), "Yes", "No") == 1) {
            host.saveWorkspace(name.c_str(), asSystem);
            return;
        }
    }
}

void qvFrameWindow::chooseWorkspaceItem(int item, const qvEvent& event)
{
    FrameHost& host = *frameHost();
    const auto apply = [&](int type, int i) {
        if (qvFrameTree* workspace = host.workspace(type, i))
            host.applyWorkspace(workspace);
    };
    if (item >= ApplyUser)
        apply(FrameHost::User, item - ApplyUser);
    else if (item >= ApplySystem)
        apply(FrameHost::System, item - ApplySystem);
    else if (item >= Assign)
        assignWorkspaceButton(item - Assign, *m_tree);
    else if (item >= Delete) {
        host.deleteWorkspace(item - Delete);
        host.writeWorkspaces(FrameHost::User);
    } else if (item == Save)
        saveWorkspace(event.shift && event.control);
    buildWorkspaceMenu();
}

bool qvFrameWindow::onCommand(qvEvent& event)
{
    const int id = event.controlId;
    if (!frameHost())
        return true;
    if (id == Ok || id == Cancel) {
        endTyping();
        cancelled = id == Cancel;
        frameHost()->endSetup(id == Ok);
    } else if (id >= FirstMenu && id <= LastMenu && id % FirstMenu == 0) {
        endTyping();
        frameHost()->menuCommand(id, int(event.value));
    } else if (id >= FirstButton && id < FirstButton + int(m_workspaceButtons.size()))
        clickWorkspaceButton(id - FirstButton, event);
    else if (id == WorkspaceMenu)
        chooseWorkspaceItem(int(event.value), event);
    else
        return true;
    return false;
}
