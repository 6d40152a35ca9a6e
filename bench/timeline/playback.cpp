// What the eye sees during playback: a tick may cost little more than the scene at another frame and its pictures.
#include "../../tests/setup_window.h"
#include "../../tests/timeline_rows.h"
#include "panels/preview_panel.h"
#include "panels/timeline_panel.h"
#include "ratio.h"

static std::shared_ptr<SetupWindow> longScene()
{
    auto window = std::make_shared<SetupWindow>([] { setenv("QV_EXTRA_PANELS", "2", 1); });
    std::string segments;
    for (int i = 0; i < 60; i++)
        segments += (i % 2 ? " T" : " P") + std::to_string(i * 10) + "-" + std::to_string(i * 10 + 9);
    for (int i = 0; i < 30; i++)
        makeTrack("Row", segments.c_str());
    qvFrameWindow& frames = *window->frames().frameWindow;
    frames.resize(1016, 900);
    qvPanel* panel = window->frames().panelFrame(TimelinePanel);
    frames.removePanel(panel);
    panel->placement[0] = 0, panel->placement[1] = 0.6, panel->placement[2] = panel->placement[3] = 1;
    frames.redockPanel(panel);
    return window;
}

static BenchWork playTick()
{
    const auto window = longScene();
    return {[window, frame = 0]() mutable { showTimelineFrame(frame = (frame + 1) % 600); }};
}

static BenchWork sceneAndPictures()
{
    const auto window = longScene();
    VolmoViewer& view = window->panel<Volmo3DPanel>(PreviewPanel).viewer();
    VolmoTrackManager& tracks = *window->app->trackManager;
    return {[window, &view, &tracks, frame = 0]() mutable {
        tracks.setCurrentTime(frame = (frame + 1) % 600);
        view.refresh();
        tracks.multiTrack->redrawWithChildren(true, true);
    }};
}

static RatioBenchmark tick("a tick of playback / the scene at another frame, its picture and the timeline", 1.2,
                           playTick, sceneAndPictures);
