// What the hand feels in the animation controls: a step of a slider may cost little more than the letters that it
// moves.
#include "../../tests/setup_window.h"
#include "../../tools/typed_text.h"
#include "anim/anim_pose.h"
#include "panels/animation_controls.h"
#include "panels/preview_panel.h"
#include "ratio.h"
#include "timeline/track_row.h"
#include "ui/slider.h"

// A pose of 300 letters, which the animation controls show beside the 3D preview
static std::shared_ptr<SetupWindow> longTitle()
{
    auto window = std::make_shared<SetupWindow>([] {
        setenv("QV_EXTRA_PANELS", "2,3", 1);
        typeText(std::string(300, 'n'), textAttr("", 20), true);
    });
    qvFrameWindow& frames = *window->frames().frameWindow;
    qvPanel* panel = window->frames().panelFrame(AnimationControlPanel);
    frames.removePanel(panel);
    panel->placement[0] = 0, panel->placement[1] = 0.6, panel->placement[2] = panel->placement[3] = 1;
    frames.redockPanel(panel);
    VolmoTrackManager& tracks = *window->app->trackManager;
    tracks.updateSegmentSelection(tracks.trackControlAt(0)->segmentControl(0), true, false, true);
    return window;
}

static qvWindow* findControl(const qvWindow& window, int id)
{
    for (qvWindow* child : window.children())
        if (qvWindow* found = child->childId() == id ? child : findControl(*child, id))
            return found;
    return nullptr;
}

static BenchWork dragSpread()
{
    const auto window = longTitle();
    realtimeSlidersFlag = true;
    auto& slider = *findControl(*window->frames().panel(AnimationControlPanel), EasySpread);
    qvEvent event;
    event.point = {50, 25};
    slider.onMouseDown(event);
    return {[window, &slider, event, step = 0]() mutable {
        event.point = {50 + (step = !step), 25};
        slider.onMouseMove(event);
    }};
}

static BenchWork sceneAndPicture()
{
    const auto window = longTitle();
    VolmoViewer& view = window->panel<Volmo3DPanel>(PreviewPanel).viewer();
    VolmoTrackManager& tracks = *window->app->trackManager;
    auto& pose = static_cast<AnimPose&>(*tracks.trackControlAt(0)->track.segment(0));
    return {[window, &view, &tracks, &pose] {
        pose.settings.spread = pose.settings.spread ? 0 : 5;
        tracks.recomputeSegment(tracks.trackControlAt(0), 0);
        tracks.setCurrentTime(0);
        view.refresh();
    }};
}

static RatioBenchmark spread("a step of \"Bunch/Spread\" with 300 letters / their new places and a picture", 1.5,
                             dragSpread, sceneAndPicture);
