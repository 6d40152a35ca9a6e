#include "panels/preview_panel.h"

#include "core/feedback.h"
#include "document/app.h"
#include "document/camera_manager.h"
#include "document/default_scene.h"
#include "document/panel_calls.h"
#include "document/prefs.h"
#include "document/ui_strings.h"
#include "panels/value_dialog.h"
#include "render/scene_renderer.h"
#include "scene/image_map.h"
#include "scene/scene.h"
#include "timeline/track_manager.h"
#include "ui/alerts.h"
#include "ui/caption.h"
#include "ui/float_color.h"
#include "views/view_ground.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <iterator>

enum Id { // of the controls
    ObjectAxes = 1,
    Views,
    Grids,
    Lens,
    OfflineCamera = PreviewOfflineCamera,
    DisplayMode,
    BackgroundColor,
    BackgroundPicture,
    UsePicture,
    RenderButton = 14
};

static VolmoSceneManager& sceneManager()
{
    return *getApp()->sceneManager;
}

// ---- Tables

static constexpr int viewPresets[] = {FrontView,   HighRightView, HighLeftView, LowRightView,
                                      LowLeftView, RightView,     LeftView,     TopView}; // in the order of the menu

static constexpr int firstLens = 10503, otherLensItem = 10510; // the presets in their order
static const char* const lensCaptions[] = {"Orthographic", "Fisheye",   "Wide Angle", "Normal",
                                           "Portrait",     "Telephoto", "Wildlife"};

struct Guide {
    int id;
    bool RenderContext::*isShown;
};
static constexpr int floorItem = 10003;
static constexpr Guide guides[] = {
    // after the floor
    {10004, &RenderContext::alphaCheckers}, {10005, &RenderContext::actionSafe}, {10006, &RenderContext::titleSafe},
    {10007, &RenderContext::lowerThird},    {10008, &RenderContext::upperThird}, {10009, &RenderContext::fieldGrid},
    {10010, &RenderContext::inside4x3},
};

enum Texts { // by their numbers
    ViewsText = 77,
    FirstLensText = 89,
    OtherLensText = 96,
    ObjectAxesText = 240,
    GridsText = 256,
    FloorText = 257 // those of the guides follow
};

static constexpr int displayModes[] = {RenderContext::Shaded, RenderContext::Textured,
                                       RenderContext::Wireframe}; // by the state of the button

// ---- Making

Volmo3DPanel::Volmo3DPanel(const qvRect& frame, qvWindow* parent) : qvPanelChild(frame, parent)
{
    create();
    const qvColor line(4);
    m_upperLine = std::make_unique<qvFill>(qvRect(), this, line);
    m_lowerLine = std::make_unique<qvFill>(qvRect(), this, line);
    m_toolbar = std::make_unique<VolmoToolbar>(qvRect(3, 2, 293, 37), this);
    m_objectAxes = std::make_unique<qvCheckbox>(qvRect(293, 17, 438, 34), this, uiString(ObjectAxesText), ObjectAxes);
    m_offlineCamera = std::make_unique<qvCheckbox>(qvRect(), this, "Offline Camera", OfflineCamera);
    m_displayMode = std::make_unique<qvTriPictureButton>(qvRect(), this, DisplayMode);
    m_displayMode->setNormalPicture(114);
    m_displayMode->setFirstStatePicture(1021);
    m_displayMode->setSecondStatePicture(208);
    m_color = std::make_unique<qvColorControl>(qvRect(), this, "", BackgroundColor, qvColor(10));
    m_picture = std::make_unique<qvPictureChooser>(qvRect(), this, BackgroundPicture, true, "Background Selected: ");
    m_caption = std::make_unique<qvCaption>(qvRect(), this, "Background");
    m_usePicture = std::make_unique<qvCheckbox>(qvRect(), this, "", UsePicture);
    m_views = std::make_unique<qvMenu>(qvRect(), this, Views);
    m_views->setFixedCaption(uiString(ViewsText), false);
    makeLensMenu();
    makeGridsMenu();
    m_render = std::make_unique<qvButton>(qvRect(), this, "Render Preview", RenderButton);
    m_viewer = std::make_unique<VolmoViewer>(qvRect(), this, *m_toolbar, currentCamera());
    onSize();
    updateControls();
}

Volmo3DPanel::~Volmo3DPanel() = default;

void Volmo3DPanel::makeLensMenu()
{
    m_lens = std::make_unique<qvMenu>(qvRect(), this, Lens);
    for (int i = OrthographicLens; i <= WildlifeLens; i++) {
        m_lens->addItem(uiString(FirstLensText + i), firstLens + i);
        if (i == OrthographicLens)
            m_lens->addSeparator();
    }
    m_lens->addItem(uiString(OtherLensText), otherLensItem);
}

void Volmo3DPanel::makeGridsMenu()
{
    m_grids = std::make_unique<qvMenu>(qvRect(), this, Grids);
    m_grids->setMultiCheck(true);
    m_grids->setFixedCaption(uiString(GridsText));
    m_grids->addItem(uiString(FloorText), floorItem);
    for (const Guide& guide : guides) {
        m_grids->addItem(uiString(FloorText + guide.id - floorItem), guide.id);
        if (guide.isShown == &RenderContext::alphaCheckers)
            m_grids->addSeparator();
    }
}

// ---- Layout

static void place(qvWindow& window, int x, int y, int width, int height)
{
    window.setFrame({x, y, x + width, y + height});
}

void Volmo3DPanel::onSize()
{
    const int width = clientRect().width(), height = clientRect().height();
    const bool isNarrow = width < 649; // the background then has a row of its own
    const int x = isNarrow ? 202 : std::max(width - 17, 635), y = isNarrow ? 53 : 11;
    place(*m_usePicture, x, y, 16, 15);
    place(*m_picture, x - 33, y + 3, 30, 22);
    place(*m_color, x - 68, y + 3, 30, 22);
    place(*m_caption, x - 61, y - 10, 60, 13);
    place(*m_displayMode, x - 98, y + 3, 24, 22);
    place(*m_offlineCamera, x - 196, y + 6, 90, 17);

    const int top = isNarrow ? 83 : 41, bottom = height - 26;
    place(*m_upperLine, 0, top - 1, width, 1);
    place(*m_lowerLine, 0, height < 66 ? 40 : bottom, width, 1);
    const int row = height < 66 ? 45 : height - 21;
    place(*m_views, 5, row, 100, 17);
    place(*m_lens, 110, row, 100, 17);
    place(*m_grids, 215, row, 100, 17);
    place(*m_render, width < 425 ? 320 : width - 105, row, 100, 17);

    if (bottom <= top)
        return m_viewer->qvWindow::hide(); // its own operation does nothing
    m_viewer->setFrame({0, top, width, bottom});
    m_viewer->show();
    m_toolbar->attachView(m_viewer->camera(), m_viewer->clientRect());
    getApp()->cameraManager->updateCameraAspects(width, bottom - top);
}

// ---- Showing the settings

void Volmo3DPanel::redrawViewer()
{
    m_viewer->refresh();
}

void Volmo3DPanel::nudge(ViewManipulator::Direction direction, bool shift, bool isRepeat)
{
    manipulator().nudge(direction, shift, isRepeat);
    getApp()->cameraManager->storeCurrentView();
    redrawViewer();
    if (manipulator().target() == ViewManipulator::LightTarget)
        reloadLight();
    else
        alignLightView();
}

void Volmo3DPanel::setOfflineCameraCheckbox(bool on)
{
    on ? m_offlineCamera->check() : m_offlineCamera->uncheck();
}

void Volmo3DPanel::refresh(int)
{
    sceneManager().cameraOffline = false;
    update(0);
}

void Volmo3DPanel::update(int kind)
{
    if (kind == 0) {
        setOfflineCameraCheckbox(sceneManager().cameraOffline);
        m_toolbar->setModeAndTool(sceneManager().viewerMode(), sceneManager().viewerTool());
        m_toolbar->attachView(m_viewer->camera(), m_viewer->clientRect());
        updateControls();
    }
    if (kind == 0 || kind == 1)
        redrawViewer();
    if (kind == 0)
        alignLightView();
}

static void setChecked(qvCheckbox& box, bool on)
{
    on ? box.check() : box.uncheck();
}

void Volmo3DPanel::updateControls()
{
    getApp()->cameraManager->fillViewMenu(*m_views);
    showLens();
    m_grids->setItemChecked(m_grids->indexOfId(floorItem), sceneRenderer().current.groundPlane);
    for (const Guide& guide : guides)
        m_grids->setItemChecked(m_grids->indexOfId(guide.id), sceneRenderer().current.*guide.isShown);

    setChecked(*m_objectAxes, sceneManager().objectAxisMode());
    manipulator().setObjectAxisMode(sceneManager().objectAxisMode());

    const int* mode = std::find(std::begin(displayModes), std::end(displayModes), sceneRenderer().current.glRenderMode);
    m_displayMode->setState(mode == std::end(displayModes) ? 0 : int(mode - displayModes));

    m_color->setColor(viewGround());
    const FilePath* path = sceneManager().backgroundImagePath();
    m_picture->setImage(path ? path->text() : nullptr,
                        path ? sceneManager().backgroundImageMap()->getPicture() : nullptr);
    m_picture->setChooseDisabled(path && path->text()[0] == '|');
    setChecked(*m_usePicture, sceneRenderer().current.useBackgroundMedia);
}

void Volmo3DPanel::showLens()
{
    char type[8] = "3";
    if (const CameraX* camera = m_viewer->camera())
        camera->getLensType(type);
    char caption[32];
    if (type[0] == '#') {
        m_lens->selectItemById(otherLensItem);
        std::snprintf(caption, sizeof caption, "%d mm", std::atoi(type + 1));
    } else {
        const int preset = std::clamp(std::atoi(type), 0, int(WildlifeLens));
        m_lens->selectItemById(firstLens + preset);
        std::snprintf(caption, sizeof caption, "%s", lensCaptions[preset]);
    }
    m_lens->setFixedCaption(caption);
}

// ---- What the user chooses

bool Volmo3DPanel::onCommand(qvEvent& event)
{
    if (qvPanelChild::onCommand(event))
        return true;
    switch (event.controlId) {
    case ObjectAxes:
        manipulator().setObjectAxisMode(m_objectAxes->isChecked());
        return false;
    case Views:
        chooseView(int(event.value));
        break;
    case Grids:
        setGuides();
        break;
    case Lens:
        chooseLens(int(event.value));
        break;
    case OfflineCamera:
        switchOfflineCamera(event.value != KeepViews);
        return false;
    case DisplayMode:
        nextDisplayMode();
        break;
    case BackgroundColor:
        sceneRenderer().current.background = toColorF(m_color->color());
        updatePanel(ProfilePanel); // all views have this ground
        updatePanel(LightPanel, 1);
        break;
    case BackgroundPicture:
        if (m_picture->imagePath()[0] == '|')
            attentionBox("The background cannot be changed here\rbecause it has been defined\routside of the main "
                         "Quorvane interface.",
                         topLevel());
        return false;
    case UsePicture:
        sceneRenderer().current.useBackgroundMedia = m_usePicture->isChecked();
        break;
    case RenderButton:
        renderFrame();
        return false;
    case qvPictureChooser::ImageChosen:
        takeBackground();
        break;
    default:
        return false;
    }
    redrawViewer();
    return false;
}

void Volmo3DPanel::chooseView(int id)
{
    VolmoCameraManager& cameras = *getApp()->cameraManager;
    if (id == SaveViewItem)
        return saveView();
    if (cameras.isViewLocked())
        return beep();
    if (id == FitSelectedItem && !cameras.fitSelected())
        return;
    const int preset = id - FirstViewItem;
    if (preset >= 0 && preset < int(std::size(viewPresets)))
        cameras.applyViewPreset(viewPresets[preset], true);
    else if (id == FitAllItem)
        cameras.fitAll(true);
    else if (id > StoredViewItem)
        cameras.applyViewPreset(id - StoredViewItem + VolmoCameraManager::StoredView, true);
    showLens();
    cameras.keepView();
    updatePanel(LightPanel);
}

void Volmo3DPanel::saveView()
{
    VolmoCameraManager& cameras = *getApp()->cameraManager;
    char name[256];
    if (!runValueDialog(topLevel(), "View Name", "Enter View Name:", 120, "", name) || !*name)
        return;
    if (cameras.findView(name)) {
        if (alertBox(topLevel(), "That name is in use. Do you want to replace this view?", "Yes", "No") != 1)
            return;
        cameras.deleteView(name);
    }
    cameras.storeCurrentView(); // the first of the list is always that one
    cameras.addView(name);
    cameras.fillViewMenu(*m_views);
}

void Volmo3DPanel::chooseLens(int id)
{
    if (id != otherLensItem) {
        getApp()->cameraManager->applyLensPreset(id - firstLens, true);
    } else {
        int millimetres = int(currentLens());
        if (askFocalLength(topLevel(), millimetres))
            getApp()->cameraManager->setCustomLens(millimetres, true);
    }
    showLens();
}

void Volmo3DPanel::setGuides()
{
    VolmoPrefs& prefs = *getApp()->prefs;
    prefs.setGroundPlane(m_grids->isItemChecked(m_grids->indexOfId(floorItem)), prefs.groundPlaneValue);
    for (const Guide& guide : guides)
        sceneRenderer().current.*guide.isShown = m_grids->isItemChecked(m_grids->indexOfId(guide.id));
}

void Volmo3DPanel::switchOfflineCamera(bool redraw)
{
    CameraX* camera = m_viewer->camera();
    if (!camera)
        return;
    sceneManager().cameraOffline = m_offlineCamera->isChecked();
    if (sceneManager().cameraOffline)
        sceneManager().showOfflineCamera(*camera);
    else
        sceneManager().holdOfflineCamera(*camera);
    showLens();
    VolmoTrackManager& tracks = *getApp()->trackManager;
    tracks.setCurrentTime(tracks.currentFrame());
    if (!redraw)
        return;
    redrawViewer();
    alignLightView();
    updatePanel(LightPanel, 1);
}

void Volmo3DPanel::nextDisplayMode()
{
    m_displayMode->cycleState();
    sceneRenderer().current.glRenderMode = displayModes[m_displayMode->state()];
    getApp()->prefs->showTexturesSetup = sceneRenderer().current.glRenderMode == RenderContext::Textured;
}

void Volmo3DPanel::takeBackground()
{
    const bool isThere = m_picture->picture();
    sceneRenderer().current.useBackgroundMedia = isThere;
    setChecked(*m_usePicture, isThere);
    if (isThere)
        sceneManager().setBackgroundImage(m_picture->imagePath(), m_picture->picture(), false);
    showTimelineFrame(int(getApp()->trackManager->currentFrame()));
}

// The output panel shows the picture here, and may have gone through other frames.
void Volmo3DPanel::renderFrame()
{
    VolmoTrackManager& tracks = *getApp()->trackManager;
    const double frame = tracks.currentFrame();
    renderPreview();
    tracks.setCurrentTime(frame);
}
