#include "panels/light_panel.h"

#include "document/app.h"
#include "document/panel_calls.h"
#include "document/scene_manager.h"
#include "document/undo.h"
#include "render/scene_renderer.h"
#include "scene/light.h"
#include "scene/scene.h"
#include "swatches/light_manager.h"
#include "swatches/light_style.h"
#include "ui/device.h"
#include "ui/float_color.h"

#include <cstring>

using namespace kit;

enum Id {
    LightMenu = 1,
    LightCommands = 2,
    Swatch = 3,
    TurnedOn = 4,
    Color = 6,
    Dropper = 7,
    Intensity = 8,
    CastsShadow = 9,
    ShadowDarkness = 11,
    ShadowSoftness = 12,
    NoShadows = 13,
    Viewer = 14,
    FirstLight = 10605 // an item of the menu of lights
};

static constexpr Choice commands[] = {{1, "Save Light To Bin"}};

static const ControlRow rows[] = {
    menu(LightMenu, 5, 5).sized(130, 17),
    menu(LightCommands, 180, 5, commands, "Light Commands...").sized(130, 17),
    check(TurnedOn, 21, 30, "Turn On This Light").sized(130, 17),
    caption(21, 60, "Color").sized(30, 17),
    colorWell(Color, 53, 57),
    dropper(Dropper, 83, 57),
    slider(Intensity, 11, 92, "Light Intensity", 0, 100, 100).sized(148, 28),
    check(CastsShadow, 180, 97, "Shadow Casting").sized(98, 17),
    slider(ShadowDarkness, 170, 118, "Shadow Darkness", 0, 100, 70).sized(148, 24).without(ControlRow::WithField),
    slider(ShadowSoftness, 170, 148, "Shadow Softness", 1, 20, 8).sized(148, 24).without(ControlRow::WithField),
    outline(167, 105, 153, 75),
    check(NoShadows, 180, 197, "Disable All Shadows").sized(130, 17),
};

static const Setting<LightX> settings[] = {
    {TurnedOn, [](LightX& l) { return double(l.isEnabled()); },
     [](LightX& l, double on) { l.setFlag(!on, DAGNode::Disabled); }},
    {Intensity, [](LightX& l) { return l.getIntensity() * 100; },
     [](LightX& l, double percent) { l.setIntensity(percent / 100); }},
    {CastsShadow, [](LightX& l) { return double(l.isShadowOn()); }, [](LightX& l, double on) { l.setShadow(on); }},
    {ShadowDarkness, [](LightX& l) { return l.getShadowDarkness() * 100; },
     [](LightX& l, double percent) { l.setShadowDarkness(percent / 100); }},
    {ShadowSoftness, [](LightX& l) { return double(l.getShadowSoftness()); },
     [](LightX& l, double value) { l.setShadowSoftness(int(value)); }},
};

static bool isAmbient(const LightX& light)
{
    return strcmp(light.name(), "Ambient") == 0;
}

VolmoLightPanel::VolmoLightPanel(const qvRect& frame, qvWindow* parent)
    : TablePanel(frame, parent, "Light Editor", rows),
      m_swatch({215, 30, 275, 90}, this, Swatch, LightDrag, false, true, true, true),
      m_viewer({27, 137, 145, 257}, this, Viewer)
{
    refresh(0);
}

VolmoLightPanel::~VolmoLightPanel() = default;

LightX* VolmoLightPanel::light() const
{
    return currentScene() ? currentScene()->lightAt(m_index) : nullptr;
}

// ---- Showing

void VolmoLightPanel::refresh(int)
{
    m_style.reset();
    m_index = currentScene() && currentScene()->lightCount() > 1 ? 1 : 0;
    m_viewer.setup();
    update(0);
}

void VolmoLightPanel::update(int kind)
{
    if (kind == 0) {
        fillMenu();
        showLight();
    }
    m_viewer.align();
    m_viewer.refresh();
}

void VolmoLightPanel::fillMenu()
{
    auto& menu = *controls.find<qvMenu>(LightMenu);
    menu.clearItems();
    for (int i = 0; currentScene() && i < currentScene()->lightCount(); i++) {
        LightX& item = *currentScene()->lightAt(i);
        menu.addItem(item.name(), FirstLight + i);
        menu.setItemStyleAt(i, item.isShadowOn(), !item.isEnabled());
    }
    menu.selectIndex(m_index);
}

void VolmoLightPanel::selectLight(int index)
{
    if (!currentScene() || !currentScene()->lightAt(index))
        return;
    m_index = index;
    update(0);
}

void VolmoLightPanel::showLight()
{
    LightX* const shown = light();
    for (const int id : {int(TurnedOn), int(Color), int(Dropper), int(Intensity), int(LightCommands)})
        controls.enable(id, shown);
    const bool hasShadow = shown && !isAmbient(*shown);
    controls.enable(CastsShadow, hasShadow);
    controls.enable(NoShadows, hasShadow);
    for (const int id : {int(ShadowDarkness), int(ShadowSoftness)})
        controls.enable(id, hasShadow && shown->isShadowOn());
    m_viewer.setLight(hasShadow ? shown : nullptr);
    if (!shown) {
        m_style.reset();
        return;
    }
    setOrbitLight(m_index);
    controls.fill(*shown, settings);
    controls.find<qvColorControl>(Color)->setColor(toUiColor(shown->getColor()));
    controls.show(NoShadows, hasShadow && !sceneRenderer().current.shadows);
    if (!hasShadow)
        controls.show(CastsShadow, false);
    if (!m_style || m_style->light() != shown) {
        m_style = std::make_unique<VolmoLightStyle>(currentScene(), *shown, CopyShared);
        m_swatch.setStyle(m_style.get(), true);
    }
}

void VolmoLightPanel::reloadLight()
{
    if (m_style)
        m_style->setThumbnailDirty(true);
    update(0);
    m_swatch.redrawControl();
}

void VolmoLightPanel::releaseStyle()
{
    m_index = -1;
    m_style.reset();
}

void VolmoLightPanel::onPaint()
{
    qvPaintDevice screen(this);
    paintBackground(screen);
    qvRect frame = m_viewer.frameRect();
    frame.inset(-5, -5);
    for (const int color : {11, 12, 13, 14, 11}) {
        screen.frameRect(frame, qvColor(color));
        frame.inset(1, 1);
    }
}

// ---- Commands

void VolmoLightPanel::onControl(const qvEvent& event)
{
    LightX* const edited = light();
    switch (event.controlId) {
    case Swatch:
        return;
    case LightMenu:
        return selectLight(int(event.value) - FirstLight);
    case LightCommands:
        return saveToBin();
    case Viewer:
        return afterEdit(event.value == VolmoLightingViewer::LightTurned ? Edit::Done : Edit::Live);
    case Color:
    case Dropper:
        return editColor();
    case NoShadows:
        sceneRenderer().current.shadows = !controls.value(NoShadows);
        return afterEdit(Edit::Done);
    }
    if (edited)
        afterEdit(controls.apply(event, settings, std::vector{edited}, [=] { recordUndoChangeOne(edited, true); }));
}

void VolmoLightPanel::editColor()
{
    LightX* const edited = light();
    const qvColor& chosen = controls.find<qvColorControl>(Color)->color();
    if (!edited || chosen == toUiColor(edited->getColor()))
        return; // the chooser was cancelled
    recordUndoChangeOne(edited, true);
    edited->setColor(toColorF(chosen));
    afterEdit(Edit::Done);
}

void VolmoLightPanel::saveToBin()
{
    LightX* const saved = light();
    if (!saved)
        return;
    VolmoStyle* const preset =
        getApp()->lightManager->addStyleFor(*saved, StyleList::NextFreeCell, StyleList::NextFreeCell);
    showSwatch(*preset);
    getApp()->sceneManager->saveSwatchBin(LightSwatch, preset, false);
}

void VolmoLightPanel::afterEdit(Edit edit)
{
    if (edit == Edit::None)
        return;
    if (m_style)
        m_style->setThumbnailDirty(true);
    m_swatch.redrawControl();
    updatePanel(PreviewPanel, 1);
    update(edit == Edit::Done ? 0 : 1);
}
