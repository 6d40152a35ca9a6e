// What the hand feels: a step of a drag may cost little more than the picture that it changes.
#include "../../tests/setup_window.h"
#include "../../tools/typed_text.h"
#include "modeling/extruded_object.h"
#include "panels/preview_panel.h"
#include "panels/profile_panel.h"
#include "ratio.h"

static std::shared_ptr<SetupWindow> windowWithLetters(int count)
{
    return std::make_shared<SetupWindow>([count] {
        std::string text;
        for (int i = 0; i < count; i++) {
            if (i && i % 30 == 0)
                text += '\r';
            text += char('A' + i % 26);
        }
        typeText(text, textAttr("Liberation Sans", 90), true);
        getApp()->objectManager->finishCreation(true);
    });
}

// ---- One letter among many

static BenchWork dragLetter(bool onlyRedraw)
{
    const auto window = windowWithLetters(600);
    auto& panel = window->panel<Volmo3DPanel>(PreviewPanel);
    VolmoViewer& view = panel.viewer();
    window->scene().select(window->scene().objectAt(300));
    panel.toolbar().setModeAndTool(ObjectMode, TrackTool);
    if (onlyRedraw)
        return {[window, &view] { view.refresh(); }};
    qvEvent event;
    event.point = {100, 100};
    view.onMouseDown(event);
    return {[window, &view, event]() mutable {
        event.point.set(event.point.x() ^ 1, 101);
        view.onMouseMove(event);
    }};
}

// ---- A boundary on the bevels of many

static void showBelow(SetupWindow& window, PanelId id)
{
    qvPanel* panel = window.frames().panelFrame(id);
    window.frames().frameWindow->removePanel(panel);
    panel->placement[0] = 0, panel->placement[1] = 0.5, panel->placement[2] = panel->placement[3] = 1;
    window.frames().frameWindow->redockPanel(panel);
}

static BenchWork dragBoundary(bool onlyRedraw)
{
    const auto window = windowWithLetters(60);
    showBelow(*window, ProfilePanel);
    VolmoProfileViewer& view = window->panel<VolmoProfilePanel>(ProfilePanel).viewer();
    VolmoViewer& preview = window->panel<Volmo3DPanel>(PreviewPanel).viewer();
    if (onlyRedraw)
        return {[window, &view, &preview] { view.refresh(), preview.refresh(); }};
    // The outer side of the left bevel is upright: a click makes the boundary, a press there grabs it.
    const CameraX& shown = *VolmoProfileViewer::camera();
    const double perUnit = view.clientRect().height() / shown.getOrthoWidth();
    const Box2 bevel = shownProfileStyle()->perimProfile()->bounds();
    qvEvent event;
    event.point = {int(view.clientRect().centerX() - (33 + bevel.xmax + shown.getTarget().x) * perUnit),
                   view.clientRect().centerY()};
    view.onMouseDown(event);
    view.onMouseUp(event);
    view.onMouseDown(event);
    return {[window, &view, event, step = 0]() mutable {
        step = (step + 1) % 10;
        qvEvent there = event;
        there.point.offset(0, step);
        view.onMouseMove(there);
    }};
}

static RatioBenchmark letter(
    "a drag step of one letter among 600, with its redraw / the redraw alone", 1.5, [] { return dragLetter(false); },
    [] { return dragLetter(true); });
static RatioBenchmark boundary(
    "a boundary dragged on 60 letters, both views redrawn / the redraw alone", 2.5, [] { return dragBoundary(false); },
    [] { return dragBoundary(true); });
