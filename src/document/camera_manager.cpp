#include "document/camera_manager.h"

#include "anim/anim_track.h"
#include "document/app.h"
#include "document/default_scene.h"
#include "document/panel_calls.h"
#include "document/scene_manager.h"
#include "document/ui_strings.h"
#include "document/undo.h"
#include "render/scene_renderer.h"
#include "scene/keywords.h"
#include "scene/scene.h"
#include "timeline/track_manager.h"
#include "ui/menu.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <string>

static constexpr char currentViewName[] = "##VolmoCurrentCameraView##";
static constexpr double frameMargin = 0.1; // as share of the picture

CameraX* currentCamera()
{
    if (CameraX* shown = viewCamera())
        return shown;
    return currentScene() ? currentScene()->cameraAt(0) : nullptr;
}

double currentLens()
{
    const CameraX* camera = currentCamera();
    return camera ? camera->getLens() : 50;
}

// ---- Views

VolmoCameraView::VolmoCameraView(const Camera* camera, const char* viewName)
{
    std::snprintf(name, sizeof name, "%s", viewName);
    if (camera)
        camera->getState(state, true);
}

int VolmoCameraView::write(CommandIO& io)
{
    const auto printPoint = [&](const char* keyword, const Vec3& p) { io.printNumbers(keyword, p); };
    io.print("Name \"%s\"\n", Escaped(name).text);
    io.print("Lens-type \"%s\"\n", state.lensType);
    printPoint("Eye", state.eye);
    printPoint("Target", state.target);
    io.printNumbers("Distance", state.distance);
    io.printNumbers("Tumble-left-right", state.tumbleLeftRight);
    io.printNumbers("Tumble-up-down", state.tumbleUpDown);
    io.printNumbers("Roll", state.roll);
    return io.printNumbers("OrthoWidth", state.orthoWidth);
}

template <auto Field>
static int stateSetting(CommandIO& io, CommandEnabler& view)
{
    CameraState& state = static_cast<VolmoCameraView&>(view).state;
    return readValue<decltype(state.*Field)>(io, [&](const auto& value) { state.*Field = value; });
}

Registry& VolmoCameraView::keywordTable()
{
    static Registry& table = newKeywordTable({
        {"Name",
         [](CommandIO& io, CommandEnabler& view) {
             return io.readToken(static_cast<VolmoCameraView&>(view).name, sizeof name);
         }},
        {"Lens-type",
         [](CommandIO& io, CommandEnabler& view) {
             return io.readToken(static_cast<VolmoCameraView&>(view).state.lensType, sizeof CameraState::lensType);
         }},
        {"Eye", stateSetting<&CameraState::eye>},
        {"Target", stateSetting<&CameraState::target>},
        {"Distance", stateSetting<&CameraState::distance>},
        {"Tumble-left-right", stateSetting<&CameraState::tumbleLeftRight>},
        {"Tumble-up-down", stateSetting<&CameraState::tumbleUpDown>},
        {"Roll", stateSetting<&CameraState::roll>},
        {"OrthoWidth", stateSetting<&CameraState::orthoWidth>},
        {"end", endBlock},
    });
    return table;
}

VolmoCameraView* VolmoCameraManager::findView(const char* name) const
{
    const auto found =
        std::find_if(m_views.begin(), m_views.end(), [&](const auto& view) { return !std::strcmp(view->name, name); });
    return found == m_views.end() ? nullptr : found->get();
}

VolmoCameraView& VolmoCameraManager::addView(const char* name)
{
    return *m_views.emplace_back(std::make_unique<VolmoCameraView>(currentCamera(), name));
}

void VolmoCameraManager::takeView(std::unique_ptr<VolmoCameraView> view)
{
    if (*view->name)
        m_views.push_back(std::move(view));
}

void VolmoCameraManager::deleteView(const char* name)
{
    const VolmoCameraView* view = findView(name);
    std::erase_if(m_views, [&](const auto& held) { return held.get() == view; });
}

bool VolmoCameraManager::storeCurrentView()
{
    const CameraX* camera = currentCamera();
    if (!camera)
        return false;
    if (m_views.empty())
        addView(currentViewName);
    camera->getState(m_views[0]->state, true);
    return true;
}

// ---- Operations on the current camera

bool hasCameraTrack(const SceneX& scene)
{
    const AnimTrack* first = scene.trackAt(0);
    return first && first->trackType == AnimTrack::CameraTrack;
}

static void recordUndo(CameraX& camera)
{
    Array<SceneMember*> members;
    if (hasCameraTrack(*camera.scene()))
        members = camera.scene()->members(AnimTrackMember);
    members.append(&camera);
    recordUndoChange(members, false);
}

// Null when there is none; then no undo step is recorded. Nor is one for an offline view, which undo doesn't know.
static CameraX* cameraToChange(bool withUndo)
{
    CameraX* camera = currentCamera();
    if (camera && withUndo && !getApp()->sceneManager->cameraOffline)
        recordUndo(*camera);
    return camera;
}

void VolmoCameraManager::applyView(const VolmoCameraView& view)
{
    CameraX* camera = cameraToChange(true);
    if (!camera)
        return;
    camera->setState(view.state, false);
    camera->setOrthoWidth(view.state.orthoWidth);
    applyLensText(camera, view.state.lensType);
    updatePanel(PreviewPanel);
    storeCurrentView();
}

// What is to fit shall fill the picture's frame, of which the view shows more above and below or at the sides.
template <class Change>
static void fitIntoFrame(CameraX* camera, Change change)
{
    if (!camera)
        return;
    const double ofView = camera->getAspect();
    camera->setAspect(getApp()->sceneManager->renderer->current.frameShape());
    change(*camera);
    camera->setAspect(ofView);
}

bool VolmoCameraManager::fitAll(bool withUndo)
{
    fitIntoFrame(cameraToChange(withUndo), [](CameraX& camera) { camera.frameAll(frameMargin, false); });
    return storeCurrentView();
}

bool VolmoCameraManager::fitSelected()
{
    if (!currentScene() || !currentScene()->selectionCount())
        return false;
    fitIntoFrame(cameraToChange(true), [](CameraX& camera) { camera.frameSelection(frameMargin, false); });
    return storeCurrentView();
}

void VolmoCameraManager::applyViewPreset(int type, bool withUndo)
{
    const int stored = type - StoredView;
    if (stored >= 1 && stored < int(m_views.size()))
        return applyView(*m_views[size_t(stored)]);
    if (type < FrontView || type > LightEditorView)
        return;
    fitIntoFrame(cameraToChange(withUndo), [type](CameraX& camera) { ::applyViewPreset(&camera, type, true, false); });
    storeCurrentView();
}

// The one that is set already leaves no undo step.
static void setLens(const std::string& type, bool withUndo)
{
    char present[sizeof CameraState::lensType] = "";
    if (const CameraX* camera = currentCamera())
        camera->getLensType(present);
    applyLensText(cameraToChange(withUndo && type != present), type.c_str());
}

void VolmoCameraManager::applyLensPreset(int preset, bool withUndo)
{
    if (preset < OrthographicLens || preset > WildlifeLens)
        return;
    setLens(std::to_string(preset), withUndo);
    storeCurrentView();
}

void VolmoCameraManager::setCustomLens(int millimetres, bool withUndo)
{
    setLens("#" + std::to_string(std::clamp(millimetres, 1, 999999)), withUndo);
    storeCurrentView();
}

bool VolmoCameraManager::isViewLocked() const
{
    return !getApp()->sceneManager->cameraOffline && getApp()->trackManager->isCameraTrackLocked();
}

void VolmoCameraManager::keepView()
{
    if (getApp()->sceneManager->cameraOffline)
        return;
    getApp()->trackManager->checkEditAtPose(true, false, false, nullptr, nullptr, true);
    forgetStepWithoutMove(*currentScene());
}

// ---- The cameras of the default scene

static double aspectOf(int width, int height)
{
    return width > 0 && height > 0 ? double(width) / height : 1;
}

// The light editor places its camera itself whenever it draws: framing all objects for it would cost their meshes.
void VolmoCameraManager::updateCameraAspects(int width, int height)
{
    viewSize(PreviewPanel, width, height);
    if (CameraX* camera = currentScene() ? currentScene()->findCamera("dflt_cam") : nullptr)
        camera->setAspect(aspectOf(width, height));
}

void VolmoCameraManager::updateProfileCameraAspect(int width, int height, bool reframe)
{
    if (!width && !height)
        viewSize(ProfilePanel, width, height);
    CameraX* camera = currentScene() ? currentScene()->findCamera("profile_cam") : nullptr;
    if (!camera)
        return;
    camera->setAspect(aspectOf(width, height));
    if (reframe && shownProfileStyle())
        frameProfileView();
}

void VolmoCameraManager::setCameraOffline(bool offline, bool force, bool rebuildViews)
{
    if (!panelOpen(PreviewPanel))
        return;
    showOfflineState(offline);
    bool& isOffline = getApp()->sceneManager->cameraOffline;
    if (isOffline == offline && !force)
        return;
    sendPanelCommand(PreviewPanel, PreviewOfflineCamera, rebuildViews ? 0 : KeepViews);
    isOffline = offline;
}

CameraOnline::CameraOnline() : m_wasOffline(getApp()->sceneManager->cameraOffline)
{
    if (m_wasOffline)
        getApp()->cameraManager->setCameraOffline(false, false, false);
}

CameraOnline::~CameraOnline()
{
    if (m_wasOffline)
        getApp()->cameraManager->setCameraOffline(true, false, false);
}

void VolmoCameraManager::refreshAfterLoad()
{
    updateCameraAspects(0, 0);
    if (CameraX* camera = currentCamera()) {
        char lensType[sizeof CameraState::lensType];
        camera->getLensType(lensType);
        applyLensText(camera, lensType);
        storeCurrentView();
    }
}

// ---- Menu

void VolmoCameraManager::fillViewMenu(qvMenu& menu)
{
    constexpr int firstPresetText = 78, fitAllText = 86;
    menu.clearItems();
    for (int i = 0; i < 8; i++)
        menu.addItem(uiString(firstPresetText + i), FirstViewItem + i);
    if (m_views.size() > 1)
        menu.addSeparator();
    for (size_t i = 1; i < m_views.size(); i++)
        menu.addItem(m_views[i]->name, StoredViewItem + int(i));
    menu.addSeparator();
    for (int i = 0; i < 3; i++)
        menu.addItem(uiString(fitAllText + i), FitAllItem + i);
}
