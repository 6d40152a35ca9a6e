// What an edit in a panel costs besides the change itself, and how that grows with the scene.
#include "../../tests/setup_window.h"
#include "../../tools/typed_text.h"
#include "modeling/extruded_object.h"
#include "panels/material_panel.h"
#include "panels/object_panel.h"
#include "panels/preview_panel.h"
#include "ratio.h"
#include "swatches/material_style.h"
#include "swatches/object_style.h"
#include "swatches/object_style_manager.h"
#include "timeline/track_manager.h"

static std::shared_ptr<SetupWindow> windowWithTexts(int texts, int letters)
{
    return std::make_shared<SetupWindow>([=] {
        for (int i = 0; i < texts; i++) {
            std::string text;
            for (int j = 0; j < letters; j++)
                text += j % 30 == 29 ? '\r' : char('A' + j % 26);
            typeText(text, textAttr("Liberation Sans", 90), true);
        }
        getApp()->objectManager->selectByVisibility(true);
    });
}

// Beside the preview: in front of it, it would hide what a change redraws.
static void showBeside(SetupWindow& window, PanelId id)
{
    qvPanel* panel = window.frames().panelFrame(id);
    window.frames().frameWindow->removePanel(panel);
    panel->placement[0] = 0.5, panel->placement[1] = 0, panel->placement[2] = panel->placement[3] = 1;
    window.frames().frameWindow->redockPanel(panel);
}

static qvControl* findControl(const qvWindow& window, int id)
{
    for (qvWindow* child : window.children()) {
        if (auto* control = dynamic_cast<qvControl*>(child);
            control && control->childId() == id && !control->isHidden())
            return control;
        if (qvControl* inside = child->isHidden() ? nullptr : findControl(*child, id))
            return inside;
    }
    return nullptr;
}

// Holds the handle of a slider; each run moves it by one pixel there or back.
template <class Window>
static BenchWork dragSlider(const std::shared_ptr<Window>& window, qvWindow& panel, int id)
{
    auto& slider = dynamic_cast<qvSlider&>(*findControl(panel, id));
    qvEvent event;
    event.point = {60, slider.clientRect().bottom() - 5};
    slider.onMouseDown(event);
    return {[window, &slider, event]() mutable {
        event.point.set(event.point.x() ^ 8, event.point.y());
        slider.onMouseMove(event);
    }};
}

// ---- The objects

static BenchWork dragDepth(bool onlyTheChange)
{
    const auto window = windowWithTexts(1, 100);
    showBeside(*window, ObjectPanel);
    auto& panel = window->panel<VolmoObjectPanel>(ObjectPanel);
    if (!onlyTheChange)
        return dragSlider(window, panel, Depth);
    VolmoViewer& view = window->panel<Volmo3DPanel>(PreviewPanel).viewer();
    return {[window, &view, depth = 20]() mutable {
        depth ^= 1;
        Array<ObjectXStyle*> styles;
        getApp()->objectManager->selectedStyles(styles);
        for (ObjectXStyle* style : styles)
            style->setDepth(depth);
        view.refresh();
    }};
}

static BenchWork typePosition(int letters)
{
    const auto window = windowWithTexts(1, letters);
    showBeside(*window, ObjectPanel);
    auto& panel = window->panel<VolmoObjectPanel>(ObjectPanel);
    panel.forEachChild([](qvWindow& child) {
        if (auto* pane = dynamic_cast<qvTwirlyPane*>(&child); pane && !pane->isHidden())
            pane->open();
    });
    auto& field = dynamic_cast<qvCapEd&>(*findControl(panel, Position)).field();
    return {[window, &panel, &field, place = 0]() mutable {
        field.setInt(place ^= 1);
        panel.sendCommand(Position, qvControl::DoubleClicked);
    }};
}

static BenchWork updateList(int texts)
{
    const auto window = windowWithTexts(texts, 12);
    auto& panel = window->panel<VolmoObjectPanel>(ObjectPanel);
    return {[window, &panel] { panel.update(0); }};
}

// ---- A material that many object styles of the bin use

static BenchWork dragTransparency(int styles)
{
    const auto window = windowWithTexts(1, 3);
    showBeside(*window, MaterialPanel);
    auto* const edited = static_cast<VolmoMaterialStyle*>(editedMaterial());
    for (int i = 0; i < styles; i++) {
        auto* style = new ObjectXStyle(&window->scene(), ("style" + std::to_string(i)).c_str());
        style->setMaterial(0, edited->material()->name(), true);
        auto* preset = new VolmoObjectStyle(&window->scene(), *style, true, CopyShared);
        window->app->objectStyleManager->styles.place(preset, StyleList::NextFreeCell, StyleList::NextFreeCell);
    }
    updatePanel(ObjectStylePanel, 0);
    constexpr int transparencySlider = 14;
    return dragSlider(window, window->panel<VolmoMaterialPanel>(MaterialPanel), transparencySlider);
}

static RatioBenchmark transparency(
    "a drag step of a material that 100 swatches of styles show / that none shows", 2,
    [] { return dragTransparency(100); }, [] { return dragTransparency(0); });
static RatioBenchmark depth(
    "a drag step of the depth of 100 letters / the change and the redraw alone", 2, [] { return dragDepth(false); },
    [] { return dragDepth(true); });
static RatioBenchmark position(
    "a position typed for 300 letters / 75", 6, [] { return typePosition(300); }, [] { return typePosition(75); });
static RatioBenchmark objectList(
    "an update of the Objects panel with 1,200 letters in 100 texts / 300 in 25", 6, [] { return updateList(100); },
    [] { return updateList(25); });
