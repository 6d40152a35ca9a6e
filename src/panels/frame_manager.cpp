#include "document/frame_manager.h"

#include "core/errors.h"
#include "document/app.h"
#include "document/panel_calls.h"
#include "document/scene_manager.h"
#include "panels/main_menus.h"
#include "panels/panel_table.h"
#include "panels/setup_window.h"
#include "panels/value_dialog.h"
#include "scene/scene.h"
#include "ui/alerts.h"
#include "ui/frame.h"
#include "ui/gl_window.h"
#include "ui/loops.h"
#include "views/view_ground.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <new>

// On the primary monitor
static qvRect defaultLocation()
{
    const qvRect monitor = primaryMonitor();
    return {25, 25, monitor.width() - 150, monitor.height() - 175};
}

static void updateMenus()
{
    if (getApp())
        getApp()->updateMenus();
}

VolmoFrameManager::VolmoFrameManager()
    : m_layout{primaryMonitor().width(), primaryMonitor().height(), defaultLocation(), {}, nullptr}, m_opened(m_layout),
      m_own(m_layout)
{
    for (size_t i = 0; i < m_framePictures.size(); i++) {
        m_framePictures[i] = std::make_unique<qvPicture>(22000 + int(i));
        if (!m_framePictures[i]->width())
            throw std::bad_alloc();
    }
    for (size_t i = 0; i < m_framePictures.size(); i++)
        framePictures[i] = m_framePictures[i].get();
    workspaces(Button).resize(buttonCount);
    setFrameHost(this);
    menuPopupHook = updateMenus;
}

VolmoFrameManager::~VolmoFrameManager()
{
    destroyWindows();
    discardSceneSnapshot();
    setFrameHost(nullptr);
    menuPopupHook = nullptr;
    std::fill(std::begin(framePictures), std::end(framePictures), nullptr);
}

// ---- The window

static bool isSound(const qvRect& window)
{
    const auto isSize = [](int size) { return size >= 100 && size <= 10000; };
    return isSize(window.width()) && isSize(window.height()) && window.left() <= 10000 && window.top() <= 10000;
}

qvRect VolmoFrameManager::windowRect() const
{
    const qvRect monitor = primaryMonitor(), saved = isSound(m_layout.window) ? m_layout.window : defaultLocation();
    const double across = double(monitor.width()) / m_layout.screenWidth;
    const double down = double(monitor.height()) / m_layout.screenHeight;
    qvRect rect;
    rect.setXYWH(int(across * saved.left()), int(down * saved.top()), int(across * saved.width()),
                 int(down * saved.height()));
    if (!isSound(rect))
        rect = defaultLocation();
    rect.offset(monitor.left(), monitor.top());
    rect.offset(0, std::max(-rect.top(), 0)); // its caption can be reached
    return rect;
}

void VolmoFrameManager::buildWindows(bool withMenuBar, bool popup)
{
    destroyWindows();
    frameWindow = new VolmoFrameWindow(windowRect(), nullptr, "Untitled", withMenuBar, popup, m_layout.tree.get());
    buildPanels();
    if (withMenuBar) {
        saveSceneSnapshot();
        frameWindow->buildTopBar(buildMainMenus);
        buildWindowMenu();
    }
}

// The panels of the animation stay closed until this setting names them, as in "2,3,13".
static std::vector<int> panelsToOpen()
{
    std::vector<int> panels{OutputPanel,     PreviewPanel,       ObjectPanel,        ObjectStylePanel,
                            MaterialPanel,   PalettePanel,       MaterialStylePanel, LightPanel,
                            LightStylePanel, LightingStylePanel, ProfilePanel};
    const char* more = std::getenv("QV_EXTRA_PANELS");
    while (more && *more) {
        char* end;
        const long panel = std::strtol(more, &end, 10);
        if (end == more)
            break;
        if (panel >= 0 && panel < PanelCount && std::find(panels.begin(), panels.end(), panel) == panels.end())
            panels.push_back(int(panel));
        more = *end ? end + 1 : end;
    }
    return panels;
}

void VolmoFrameManager::buildPanels()
{
    m_openPanels = panelsToOpen();
    for (const int n : m_openPanels) {
        const PanelRow& row = panelTable[n];
        qvFrameHolderWindow& holder = frameWindow->holder();
        std::unique_ptr<qvPanelChild> content = row.make({0, 0, row.width, row.height}, &holder);
        content->hide();
        if (row.width)
            content->setContentWidth(row.width);
        if (row.height)
            content->setContentHeight(row.height);
        const qvRect frame(0, 0, content->contentWidth(), content->contentHeight());
        auto panel = std::make_unique<qvPanel>(frame, &holder, row.title, n);
        std::copy_n(m_layout.placements[size_t(n)].edges, 4, panel->placement);
        panel->setChild(std::move(content));
        panel->setScrolling(row.scrollsAcross, row.scrollsDown);
        m_panels[size_t(n)] = std::move(panel);
    }
}

static void invalidateViews(qvWindow& window)
{
    if (dynamic_cast<qvGLWindow*>(&window))
        window.invalidate();
    window.forEachChild(invalidateViews);
}

// The views show their ground at first, so the window appears whole: their first picture takes a moment.
void VolmoFrameManager::showFrameWindow()
{
    if (!frameWindow)
        return;
    getApp()->sceneManager->checkOffscreenWindows();
    frameWindow->buildWorkspaceMenu();
    glDrawing = false;
    frameWindow->show();
    frameWindow->redrawWithChildren(true, true);
    glDrawing = true;
    invalidateViews(*frameWindow);
}

void VolmoFrameManager::hideFrameWindow()
{
    if (frameWindow)
        frameWindow->hide();
}

void VolmoFrameManager::destroyWindows()
{
    if (!frameWindow)
        return;
    frameWindow->tree().clear();
    for (auto& panel : m_panels)
        std::unique_ptr<qvPanel>(std::move(panel)).reset(); // whoever asks for it meanwhile finds none
    m_openPanels.clear();
    delete std::exchange(frameWindow, nullptr);
}

void VolmoFrameManager::buildWindowMenu()
{
    if (frameWindow && frameWindow->firstTopBarMenu())
        fillWindowMenu(*frameWindow);
}

void VolmoFrameManager::saveWindowLocation(const qvRect* stored)
{
    if (stored) {
        m_layout.window = *stored;
    } else if (frameWindow) {
        const qvRect monitor = primaryMonitor();
        m_layout.screenWidth = monitor.width(), m_layout.screenHeight = monitor.height();
        m_layout.window = frameWindow->clientOnScreen();
        m_layout.window.offset(-monitor.left(), -monitor.top());
    }
}

// ---- Panels

qvPanel* VolmoFrameManager::panelFrame(int n)
{
    return n >= 0 && n < PanelCount ? m_panels[size_t(n)].get() : nullptr;
}

qvPanelChild* VolmoFrameManager::panel(int n)
{
    const qvPanel* frame = panelFrame(n);
    return frame ? frame->child() : nullptr;
}

bool VolmoFrameManager::isPanelShown(int n) const
{
    const qvPanel* frame = const_cast<VolmoFrameManager*>(this)->panelFrame(n);
    return frame && frameWindow->findPanel(frame);
}

void VolmoFrameManager::showPanel(int n)
{
    qvPanel* frame = panelFrame(n);
    bool isSelected = false;
    if (!frame)
        return;
    if (!frameWindow->findPanel(frame, &isSelected))
        frameWindow->redockPanel(frame);
    else if (!isSelected)
        frameWindow->selectPanel(frame);
}

void VolmoFrameManager::togglePanel(int n)
{
    qvPanel* frame = panelFrame(n);
    bool isSelected = false;
    if (frame && frameWindow->findPanel(frame, &isSelected) && isSelected)
        frameWindow->removePanel(frame);
    else
        showPanel(n);
}

int VolmoFrameManager::indexOfOpenPanel(int n) const
{
    const auto found = std::find(m_openPanels.begin(), m_openPanels.end(), n);
    return found == m_openPanels.end() ? -1 : int(found - m_openPanels.begin());
}

void VolmoFrameManager::refreshAllPanels()
{
    for (int n = 0; n < PanelCount; n++)
        if (qvPanelChild* child = panel(n))
            child->refresh(0);
}

// ---- The scene as it was

void VolmoFrameManager::discardSceneSnapshot()
{
    GlobalFree(std::exchange(m_snapshot, nullptr));
}

void VolmoFrameManager::saveSceneSnapshot()
{
    discardSceneSnapshot();
    VolmoSceneManager& scenes = *getApp()->sceneManager;
    if (!scenes.currentScene)
        return;
    m_snapshot = GlobalAlloc(GMEM_MOVEABLE, 1 << 20);
    int size = 0;
    if (m_snapshot && !scenes.writeSceneToMemory(m_snapshot, 0, size, false, true, true))
        return;
    discardSceneSnapshot();
    attentionBox("Failure saving current scene. We may have run out of memory.");
}

void VolmoFrameManager::restoreSceneSnapshot()
{
    QuorvaneApp& app = *getApp();
    if (!m_snapshot) {
        app.mayWriteRecord = false;
        return;
    }
    VolmoSceneManager& scenes = *app.sceneManager;
    const int result = scenes.readSceneFromMemory(m_snapshot, false, 0, false);
    discardSceneSnapshot();
    if (result || !scenes.currentScene || !scenes.currentScene->findMember("dflt_cam"))
        app.mayWriteRecord = false;
    if (result)
        if (const int error = scenes.loadScene(nullptr, false, false, false, true))
            throw eVolmoError{error};
}

void VolmoFrameManager::endSetup(bool ok)
{
    stopPlayback();
    if (ok) {
        if (!releaseMaterial())
            return;
        discardSceneSnapshot();
    } else { // which takes back the scene alone
        getApp()->sceneManager->userSettings.keepChanges(false);
        keepLayoutChanges();
        restoreSceneSnapshot();
    }
    endModal();
}

// ---- What else the toolkit asks

void VolmoFrameManager::menuCommand(int, int value)
{
    getApp()->onCommand(value);
}

void VolmoFrameManager::reportError(std::exception_ptr error)
{
    getApp()->reportError(error);
}

bool VolmoFrameManager::askText(qvWindow* parent, const char* title, const char* prompt, int fieldWidth, char* text,
                                int size)
{
    char result[256];
    if (!runValueDialog(parent, title, prompt, fieldWidth, text, result))
        return false;
    std::snprintf(text, size_t(size), "%s", result);
    return true;
}
