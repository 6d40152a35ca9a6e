// Shoots every panel and dialog of the program, and prints what doesn't fit in them.
//     panel_sheet FOLDER [WORD]      only those whose name holds the word
//
// Panels come from the panel table. A new dialog takes a line in `dialogs`.
#include "anim/anim_pose.h"
#include "anim/anim_transition.h"
#include "app/plug.h"
#include "document/frame_manager.h"
#include "each_object.h"
#include "layout_check.h"
#include "own_settings.h"
#include "panels/animation_controls.h"
#include "panels/material_dialogs.h"
#include "panels/panel_table.h"
#include "panels/value_dialog.h"
#include "platform/own.h"
#include "platform/script.h"
#include "scene/image_map.h"
#include "scene/material.h"
#include "timeline/track_timeline.h"
#include "ui/frame_window.h"

#include <cstdio>
#include <cstring>
#include <filesystem>

static void editLines(MaterialX::Style style)
{
    MaterialX& material = *new MaterialX(currentScene(), "lines");
    material.style = style;
    VolmoMaterialOptionsDialog(material).run();
}

static const struct {
    const char* name;
    void (*open)();
} dialogs[] = {
    {"start-up", [] { getApp()->runStartupDialog("Welcome"); }},
    {"about", [] { getApp()->showAbout(); }},
    {"help", [] { getApp()->showHelp(); }},
    {"preferences", [] { getApp()->sceneManager->showPreferences(); }},
    {"text", [] { getApp()->objectManager->editText(currentScene()->textBlockAt<TextBlock>(0)); }},
    {"value",
     [] {
         char text[256];
         runValueDialog(nullptr, "View Name", "Enter View Name:", 120, "Front", text);
     }},
    {"focal length",
     [] {
         int millimetres = 35;
         askFocalLength(nullptr, millimetres);
     }},
    {"wireframe options", [] { editLines(MaterialX::WIREFRAME); }},
    {"hidden line options", [] { editLines(MaterialX::HIDDENLINE); }},
    {"texture options", [] { VolmoTextureOptionsDialog(*new ImageMap(currentScene(), "movie")).run(); }},
};

static std::filesystem::path folder;
static const char* wanted = "";
static int faults = 0;

static void savePicture(qvWindow& window, const std::string& name)
{
    std::string file = name + ".png";
    for (char& c : file)
        c = c == ' ' ? '-' : char(tolower(c));
    plat::savePicture({plat::windowOf(window.handle())}, (folder / file).string());
}

static void shoot(qvWindow& window, const std::string& name)
{
    savePicture(window, name);
    const LayoutCheck check(window);
    std::printf("%s (%d x %d)\n", name.c_str(), window.clientRect().width(), window.clientRect().height());
    for (const std::string& fault : check.faults)
        std::printf("    %s\n", fault.c_str());
    faults += int(check.faults.size());
}

// Handles what waits, so that all is painted.
static void settle()
{
    if (!plat::playScript("wait 100"))
        std::fprintf(stderr, "%s\n", plat::scriptError());
}

static void shootPanel(const PanelRow& row, const std::string& name, int command = 0)
{
    if (!std::strstr(name.c_str(), wanted))
        return;
    const int width = row.width ? row.width : 500, height = row.height ? row.height : 400;
    qvWindow window({0, 0, width, height}, nullptr, row.title, qvWindow::Popup);
    window.create();
    const std::unique_ptr<qvPanelChild> panel = row.make({0, 0, width, height}, &window);
    panel->refresh(0);
    if (command)
        panel->sendCommand(command);
    for (qvWindow* child : panel->children())
        if (auto* pane = dynamic_cast<qvTwirlyPane*>(child))
            pane->open();
    if (panel->contentHeight() > height) { // as if it were scrolled
        window.resize(width, panel->contentHeight());
        panel->setFrame({0, 0, width, panel->contentHeight()});
    }
    panel->show();
    settle();
    shoot(window, name);
}

// The animation controls in all their states, for a pose and a transition of an object and of the camera
static void shootAnimationControls()
{
    const PanelRow& panel = panelTable[AnimationControlPanel];
    if (!std::strstr(panel.title, wanted))
        return;
    qvWindow window({0, 0, 1000, 200}, nullptr, "Timeline", qvWindow::Popup | qvWindow::Hidden);
    window.create();
    VolmoMultiTrackControl timeline(window.clientRect(), &window);
    VolmoTrackManager& tracks = *getApp()->trackManager;
    tracks.multiTrack = &timeline;
    tracks.rebuildTimelineRows();
    tracks.addTrack("Camera", VolmoTrackManager::Members(), AnimTrack::CameraTrack);
    const auto shoot = [&](const std::string& state, int command = 0) {
        for (const bool advanced : {false, true}) {
            getApp()->sceneManager->setAnimationWindowAdvanced(advanced);
            shootPanel(panel, std::string(panel.title) + (advanced ? " advanced " : " easy ") + state, command);
        }
    };
    shoot("without segment");
    for (const int i : {1, 0}) {
        VolmoTrackControl* const row = tracks.trackControlAt(i);
        const std::string kind = i ? "object " : "camera ";
        tracks.clearRange(row, 0, 1000);
        tracks.insertPose(row, 0, 29, -1, true);
        auto& pose = static_cast<AnimPose&>(*row->track.segment(0));
        shoot(kind + "pose");
        tracks.insertTransition(row, 30, 59);
        auto& transition = static_cast<AnimTransition&>(*row->track.segment(1));
        tracks.updateSegmentSelection(row->segmentControl(1), true, false, false);
        shoot(kind + "transition");
        if (!i)
            continue;
        shoot("transition visibility", ToPathVisibility);
        transition.doAutoSmooth = true;
        transition.path.bowAmountStyle = transition.path.bowDirectionStyle = AnimPath::Rising;
        shoot("keyframe-based transition");
        transition.doAutoSmooth = false;
        for (const int action : {AnimPathAction::PitchX, AnimPathAction::Follow3DRollZ, AnimPathAction::Offset,
                                 AnimPathAction::FreeOffsetTumble}) {
            transition.action.actionType = action;
            shoot("transition action " + std::to_string(action));
        }
        tracks.updateSegmentSelection(row->segmentControl(0), true, false, false);
        shoot("pose visibility", ToPoseVisibility);
        pose.settings.moveXYZ = true;
        for (const int shape :
             {AnimPoseSettings::HorizontalLine, AnimPoseSettings::CircleX, AnimPoseSettings::CylinderWrap}) {
            pose.settings.distributeType = shape;
            shoot("pose shape " + std::to_string(shape));
        }
        for (const int action : {AnimPathAction::PoseRollUp, AnimPathAction::PosePitchX, AnimPathAction::PoseOffset,
                                 AnimPathAction::PoseFreeArches}) {
            pose.action.actionType = action;
            shoot("pose action " + std::to_string(action));
        }
        pose.versionMajor = 3;
        shoot("old pose");
        pose.versionMajor = 4;
    }
    tracks.multiTrack = nullptr;
}

// Opens it in a loop of its own, shoots it there and closes it.
static void shootDialog(const char* name, void (*open)())
{
    if (!std::strstr(name, wanted))
        return;
    bool isOpen = false;
    const HWND before = GetForegroundWindow();
    plat::addScriptCommand("open", [&](const auto&) {
        isOpen = true;
        open();
        isOpen = false;
        return std::string();
    });
    plat::addScriptCommand("shoot", [&](const auto&) {
        if (qvWindow* dialog =
                isOpen && GetForegroundWindow() != before ? qvWindow::of(GetForegroundWindow()) : nullptr) {
            shoot(*dialog, name);
            PostMessage(dialog->handle(), WM_CLOSE, 0, 0);
        } else
            std::printf("%s: doesn't open\n", name);
        return std::string();
    });
    if (!plat::playScript("open\nwait 100\nshoot\nwait 100"))
        std::fprintf(stderr, "%s: %s\n", name, plat::scriptError());
}

// The whole window, as it opens on a screen of that size
static void shootWindow(int width, int height)
{
    const std::string name = "window " + std::to_string(width);
    if (!std::strstr(name.c_str(), wanted))
        return;
    VolmoFrameManager& frames = *getApp()->frameManager;
    frames.buildWindows(true, true);
    frames.frameWindow->resize(width, height);
    getApp()->sceneManager->afterSceneLoad(true);
    frames.showFrameWindow();
    frames.frameWindow->resize(width, height);
    settle();
    savePicture(*frames.frameWindow, name);
    frames.destroyWindows();
}

int main(int argc, char** argv)
{
    if (argc < 2) {
        std::fprintf(stderr, "panel_sheet FOLDER [WORD]\n");
        return 2;
    }
    folder = std::filesystem::absolute(argv[1]);
    std::filesystem::create_directories(folder);
    if (argc > 2)
        wanted = argv[2];
    setenv("QV_OUTLET", "none", 1);
    const OwnSettings settings;
    const std::unique_ptr<VolumoraPlug> plug(newVolumoraPlug(3));
    if (plug->start(0))
        return 1;

    static const char* const kinds[] = {"primitive", "model", "text", "vector", "layer cycle", "flag"};
    Object* title = nullptr;
    for (const ObjectKind kind : everyObjectKind) {
        Object* made = makeObject(kind, "Volumora");
        shootPanel(panelTable[ObjectPanel], std::string("Objects ") + kinds[int(kind)]);
        if (kind == ObjectKind::Text)
            title = made;
    }
    currentScene()->select(title);
    for (int i = 0; i < PanelCount; i++)
        if (i != ObjectPanel && i != AnimationControlPanel)
            shootPanel(panelTable[i], panelTable[i].title);
    shootAnimationControls();
    for (const auto& [name, open] : dialogs)
        shootDialog(name, open);
    shootWindow(1280, 1024);
    shootWindow(1920, 1080);
    plug->destroyApp();
    std::printf("%d faults\n", faults);
    return faults ? 1 : 0;
}
