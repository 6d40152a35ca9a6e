// The layouts of the set-up window: the one in use, the named ones with their files, and the lines in which scenes and
// preferences hold the window.
#include "document/frame_manager.h"

#include "core/file_stream.h"
#include "core/folders.h"
#include "core/replacing_file.h"
#include "core/support_files.h"
#include "document/app.h"
#include "document/scene_manager.h"
#include "panels/animation_layout.h"
#include "scene/scene.h"
#include "ui/alerts.h"
#include "ui/frame.h"
#include "ui/frame_window.h"

#include <algorithm>
#include <cmath>

// ---- The layout in use

// A window without a panel would stay so for ever: such a layout is never kept.
static bool showsPanels(const qvFrameTree& tree)
{
    bool any = false;
    tree.forEachLeaf([&](const qvFrameTreeNode& leaf) { any = any || !leaf.isEmpty(); });
    return any;
}

void VolmoFrameManager::setFrameTree(qvFrameTree* tree)
{
    if (!tree)
        return captureCurrentTree(nullptr);
    std::unique_ptr<qvFrameTree> given(tree);
    if (showsPanels(*given))
        m_layout.tree = std::move(given);
}

// Of panels that shared a frame one stands for all: an open one if there is any.
template <class WasBeside>
int VolmoFrameManager::keeper(WasBeside wasBeside) const
{
    int keeper = -1;
    for (int n = 0; n < PanelCount; n++)
        if (m_panels[size_t(n)] && wasBeside(size_t(n)) && (keeper < 0 || isPanelShown(n)))
            keeper = n;
    return keeper;
}

// They are stored with one place, by which they find each other in the next run.
void VolmoFrameManager::joinClosedPanels()
{
    const auto& places = m_layout.placements;
    for (size_t i = 0; i < m_panels.size(); i++) {
        if (!m_panels[i] || isPanelShown(int(i)) || places[i] == Placement())
            continue;
        const int n = keeper([&](size_t other) { return places[other] == places[i]; });
        m_panels[i]->frameNumber = isPanelShown(n) ? m_panels[size_t(n)]->frameNumber : -1 - n; // no frame is below 0
    }
}

void VolmoFrameManager::captureCurrentTree(const qvFrameTree* tree)
{
    if (!tree && frameWindow) {
        saveWindowLocation(nullptr);
        for (size_t i = 0; i < m_panels.size(); i++) {
            if (!m_panels[i])
                continue;
            const int number = m_panels[i]->frameNumber;
            const int n = keeper([&](size_t k) { return k == i || (number && m_panels[k]->frameNumber == number); });
            std::copy_n(m_panels[size_t(n)]->placement, 4, m_layout.placements[i].edges);
        }
        tree = &frameWindow->tree();
    }
    if (tree && tree != m_layout.tree.get() && showsPanels(*tree))
        m_layout.tree = tree->copy("Current", qvFrameTree::Current);
}

void VolmoFrameManager::applyWorkspace(qvFrameTree* tree)
{
    captureCurrentTree(tree);
    if (frameWindow && tree)
        frameWindow->applyWorkspace(*tree);
}

// The same panels in the same places, whatever their sizes and whichever tab is in front
static bool isAlike(const qvFrameTreeNode* a, const qvFrameTreeNode* b)
{
    if (!a || !b)
        return a == b;
    return a->direction == b->direction && a->panelIds == b->panelIds && isAlike(a->first.get(), b->first.get()) &&
           isAlike(a->second.get(), b->second.get());
}

static bool isAlike(const std::shared_ptr<qvFrameTree>& a, const std::shared_ptr<qvFrameTree>& b)
{
    return a && b && isAlike(a->root.get(), b->root.get());
}

// Each comes to the front where it lay, but the forces stay behind their neighbours.
static void reopenAnimationPanels(VolmoFrameManager& frames)
{
    const auto open = [&](int n) {
        if (!frames.isPanelShown(n))
            frames.showPanel(n);
    };
    open(TimelinePanel);
    open(AnimationControlPanel);
    std::vector<const qvPanel*> inFront;
    frames.frameWindow->tree().forEachLeaf(
        [&](const qvFrameTreeNode& leaf) { inFront.push_back(leaf.frame->panels()[size_t(leaf.frame->selected())]); });
    open(ForcesPanel);
    for (const qvPanel* panel : inFront)
        frames.frameWindow->selectPanel(panel);
}

void VolmoFrameManager::applyCurrentWorkspace()
{
    if (!frameWindow)
        return;
    auto tree = m_layout.tree ? m_layout.tree->copy("Current") : std::make_unique<qvFrameTree>();
    const auto lists = [&](int panel) {
        bool found = false;
        tree->forEachLeaf([&](const qvFrameTreeNode& leaf) {
            found = found || std::count(leaf.panelIds.begin(), leaf.panelIds.end(), panel);
        });
        return found;
    };
    if (std::none_of(m_openPanels.begin(), m_openPanels.end(), lists)) {
        tree->initDetached(PanelCount, frameWindow->rootRect());
        std::vector<int>& tabs = tree->root->panelIds;
        std::swap(tabs[0], tabs[PreviewPanel]); // the first one is in front
    }
    tree->layout(frameWindow->rootRect());
    const bool lacksAnimation =
        panel(TimelinePanel) && panel(AnimationControlPanel) && !lists(TimelinePanel) && !lists(AnimationControlPanel);
    const bool wasClosed = lacksAnimation && tree->whole && tree->whole->root->holdsPanel(TimelinePanel);
    if (!panel(TimelinePanel) && !panel(AnimationControlPanel)) {
        std::unique_ptr<qvFrameTree> before = (tree->whole ? tree->whole : tree)->copy();
        removeBottomBand(*tree);
        if (lists(TimelinePanel) || lists(AnimationControlPanel)) // among others; a run that has them puts all back
            tree->whole = std::move(before);
    } else if (lacksAnimation && !wasClosed)
        addAnimationPanels(*tree, getApp()->sceneManager->animationWindowAdvanced());
    const bool isOwn = isAlike(m_layout.tree, m_own.tree);
    applyWorkspace(tree.get());
    if (wasClosed)
        reopenAnimationPanels(*this);
    joinClosedPanels();
    captureCurrentTree(nullptr);
    m_opened = m_layout;
    if (isOwn) // and stays so with other panels at the bottom
        m_own.tree = m_layout.tree;
    frameWindow->buildWorkspaceMenu();
}

// ---- The user's own

void VolmoFrameManager::setLayoutFromPreferences()
{
    m_own = m_opened = m_layout;
}

void VolmoFrameManager::keepLayoutChanges()
{
    if (!frameWindow)
        return;
    captureCurrentTree(nullptr);
    if (!(m_layout.window == m_opened.window)) {
        m_own.screenWidth = m_layout.screenWidth, m_own.screenHeight = m_layout.screenHeight;
        m_own.window = m_layout.window;
    }
    if (!isAlike(m_layout.tree, m_opened.tree) || isAlike(m_layout.tree, m_own.tree)) {
        m_own.placements = m_layout.placements;
        m_own.tree = m_layout.tree;
    }
    m_opened = m_layout;
}

// ---- The named ones

qvFrameTree* VolmoFrameManager::workspace(int type, int i)
{
    const Trees& trees = workspaces(type);
    return i >= 0 && i < int(trees.size()) ? trees[size_t(i)].get() : nullptr;
}

void VolmoFrameManager::takeTree(qvFrameTree* tree)
{
    if (tree->type == qvFrameTree::Current)
        setFrameTree(tree);
    else
        workspaces(tree->type).emplace_back(tree);
}

void VolmoFrameManager::setButtonWorkspace(int i, qvFrameTree* tree)
{
    std::unique_ptr<qvFrameTree> owned(tree);
    refreshWorkspaces();
    if (i >= 0 && i < buttonCount)
        workspaces(Button)[size_t(i)] = std::move(owned);
}

void VolmoFrameManager::clearWorkspaces()
{
    for (Trees& trees : m_workspaces)
        trees.clear();
    workspaces(Button).resize(buttonCount);
}

int VolmoFrameManager::saveWorkspace(const char* name, bool asSystem)
{
    refreshWorkspaces();
    const int type = asSystem ? System : User;
    Trees& target = workspaces(type);
    size_t place = target.size();
    bool wasInOther = false;
    for (const int list : {User, System}) {
        Trees& trees = workspaces(list);
        const auto old = std::find_if(trees.begin(), trees.end(), [&](const auto& tree) { return tree->name == name; });
        if (old == trees.end())
            continue;
        if (list == type)
            place = size_t(old - trees.begin());
        else
            wasInOther = true;
        trees.erase(old);
        break;
    }
    target.insert(target.begin() + ptrdiff_t(place), frameWindow->tree().copy(name, type));
    const int other = wasInOther ? writeWorkspaces(asSystem ? User : System) : 0;
    const int result = writeWorkspaces(type);
    return result ? result : other;
}

void VolmoFrameManager::deleteWorkspace(int i)
{
    const qvFrameTree* tree = workspace(User, i);
    if (!tree)
        return;
    const std::string name = tree->name;
    const int answer = alertBox(frameWindow, ("Are you sure you want to delete '" + name + "'?").c_str(), "Yes", "No");
    refreshWorkspaces();
    Trees& trees = workspaces(User);
    const auto found = std::find_if(trees.begin(), trees.end(), [&](const auto& other) { return other->name == name; });
    if (answer == 1 && found != trees.end())
        trees.erase(found);
}

// ---- Their files

static const char* fileName(int type)
{
    static constexpr const char* names[] = {"Quorvane VMRX System Workspaces", "Quorvane VMRX User Workspaces",
                                            "Quorvane VMRX Button Workspaces"};
    return names[type - FrameHost::System];
}

int VolmoFrameManager::writeWorkspaces(int type)
{
    FilePath path;
    userAppDataPath(path, fileName(type));
    ReplacingFile file(path);
    int result = file.openWrite();
    if (!result) {
        AFileIO io(this);
        io.setOutput(&file);
        qvFrameTree unassigned;
        unassigned.type = qvFrameTree::Button;
        for (const auto& tree : workspaces(type))
            result = (tree ? *tree : unassigned).writeBlock(io) || result ? -1 : 0;
        result = result ? -1 : file.commit();
    }
    m_unsaved[size_t(type - System)] = result;
    if (!result)
        return 0;
    attentionBox((std::string("Unable to open '") + fileName(type) +
                  "' file for writing.\r\rSettings may not be saved properly.")
                     .c_str());
    return -1;
}

int VolmoFrameManager::readWorkspaces(int type)
{
    workspaces(type).clear();
    FilePath path;
    settingsPath(path, fileName(type));
    AFile file(path);
    int result = file.openRead();
    if (!result) {
        AFileIO io(this);
        io.setInput(&file);
        while (!result && io.hasData()) {
            result = io.readAll();
            if (*commandMessage)
                attentionBox(commandMessage);
        }
        if (result == EndOfInput)
            result = 0;
    }
    Trees& buttons = workspaces(Button);
    buttons.resize(buttonCount);
    for (auto& tree : buttons)
        if (tree && (tree->name.empty() || !tree->root))
            tree.reset();
    return result;
}

void VolmoFrameManager::refreshWorkspaces()
{
    for (const int type : {System, User, Button}) {
        if (m_unsaved[size_t(type - System)])
            continue;
        Trees before = std::move(workspaces(type));
        if (readWorkspaces(type))
            workspaces(type) = std::move(before);
    }
}

// ---- The lines in scenes and preferences

int VolmoFrameManager::write(CommandIO& io)
{
    const bool isPreferences = currentScene() && currentScene()->prefsMode;
    if (isPreferences)
        keepLayoutChanges();
    const Layout& layout = isPreferences ? m_own : m_layout;
    const qvRect& window = layout.window;
    io.print("OrigScreenSize %d %d\n", layout.screenWidth, layout.screenHeight);
    io.print("WindowLocation %d %d %d %d\n", window.left(), window.top(), window.right(), window.bottom());
    for (int i = 0; i <= PanelCount; i++) {
        const double* edges = layout.placements[size_t(i)].edges;
        io.print("PanelLocation %d  %g %g %g %g\n", i, edges[0], edges[1], edges[2], edges[3]);
    }
    return layout.tree ? layout.tree->writeBlock(io) : 0;
}

struct FrameText {
    static VolmoFrameManager& manager(CommandEnabler& object) { return static_cast<VolmoFrameManager&>(object); }

    static int readScreenSize(CommandIO& io, CommandEnabler& object)
    {
        int width, height;
        if (io.readInt(width) || io.readInt(height))
            return -1;
        manager(object).m_layout.screenWidth = width > 0 ? width : primaryMonitor().width();
        manager(object).m_layout.screenHeight = height > 0 ? height : primaryMonitor().height();
        return 0;
    }

    static int readLocation(CommandIO& io, CommandEnabler& object)
    {
        int edges[4];
        for (int& edge : edges) {
            if (io.readInt(edge))
                return -1;
            edge = std::clamp(edge, -100000, 100000);
        }
        const qvRect rect(edges[0], edges[1], edges[2], edges[3]);
        manager(object).saveWindowLocation(&rect);
        return 0;
    }

    static int readPlacement(CommandIO& io, CommandEnabler& object)
    {
        int panel;
        double edges[4];
        if (io.readInt(panel))
            return -1;
        for (double& edge : edges) {
            if (io.readDouble(edge))
                return -1;
            edge = std::isfinite(edge) ? std::clamp(edge, 0.0, 1.0) : 0;
        }
        if (panel >= 0 && panel <= PanelCount)
            std::copy_n(edges, 4, manager(object).m_layout.placements[size_t(panel)].edges);
        return 0;
    }
};

Registry& VolmoFrameManager::keywordTable()
{
    static Registry& table = newKeywordTable({
        {"OrigScreenSize", FrameText::readScreenSize},
        {"WindowLocation", FrameText::readLocation},
        {"PanelLocation", FrameText::readPlacement},
        {"begin", [](CommandIO& io, CommandEnabler&) { return qvFrameTree::beginBlock(io); }},
        {"end", endBlock},
    });
    return table;
}
