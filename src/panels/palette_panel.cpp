#include "panels/palette_panel.h"

#include "document/app.h"
#include "document/object_manager.h"
#include "document/panel_calls.h"
#include "document/scene_manager.h"
#include "document/ui_strings.h"
#include "panels/material_panel.h"
#include "scene/primitive_object.h"
#include "scene/scene.h"
#include "swatches/material_manager.h"
#include "swatches/style.h"
#include "ui/alerts.h"

#include <algorithm>
#include <cstring>

using namespace kit;

enum Id { Commands = 1, ObjectName, Separator, FirstDock = 10801, FirstBadge = 10807 };
enum MenuItem { Swap = 3, Reset = 4 };

static constexpr int emptyDockPicture = 28101;
static constexpr int badgePictures[] = {185, 181, 182, 183, 184, 180};

static constexpr char defaultMaterial[] = "defaultMtl"; // which an empty dock stands for

static const qvColor lineColor(4);
static const ControlRow rows[] = {
    menu(Commands, 0, 5, {}, "Palette Commands...").sized(137, 17),
    {.kind = ControlRow::Caption, .id = ObjectName, .x = 10, .y = 5, .width = 1, .height = 17},
    {.kind = ControlRow::Line, .id = Separator, .x = 0, .y = 24, .color = &lineColor},
};

VolmoPalettePanel::VolmoPalettePanel(const qvRect& frame, qvWindow* parent)
    : TablePanel(frame, parent, "Material Palette", rows)
{
    auto& menu = *controls.find<qvMenu>(Commands);
    menu.hideCheckMarks();
    menu.setFiller([this](qvMenu& menu) {
        menu.addItem(uiString(69), Swap); // which tells what it needs
        menu.addItem(uiString(70), Reset);
        menu.setItemEnabledById(Reset, !selectedDocks().empty());
    });
    for (int i = 0; i < dockCount; i++) {
        Dock& dock = m_docks[size_t(i)];
        dock.swatch = std::make_unique<VolmoSwatchControl>(qvRect(0, 0, 60, 60), this, FirstDock + i, MaterialDrag,
                                                           true, true, true, true);
        dock.swatch->setPictureResource(emptyDockPicture);
        dock.badge = std::make_unique<qvPictureButton>(qvRect(0, 0, 13, 13), this, FirstBadge + i, DockBadgeDrag);
        dock.badge->setNormalPicture(badgePictures[i]);
    }
    onSize();
    update(0);
}

static constexpr int columnWidth = 90, rowHeight = 80;

int VolmoPalettePanel::columnsFor(int width)
{
    return std::clamp((width - 88) / columnWidth + 1, 1, dockCount);
}

int VolmoPalettePanel::heightFor(int width) const
{
    const int columns = columnsFor(width);
    return (dockCount + columns - 1) / columns * rowHeight + 30;
}

void VolmoPalettePanel::onSize()
{
    const int width = clientRect().width();
    qvControl& menu = *controls.find(Commands);
    menu.moveTo(width - 5 - menu.frameRect().width(), 5);
    controls.find(ObjectName)->setFrame({10, 5, std::max(menu.frameRect().left() - 5, 10), 22});
    controls.find(Separator)->setFrame({0, 24, width, 25});

    const int columns = columnsFor(width);
    for (int i = 0; i < dockCount; i++) {
        const int x = 5 + i % columns * columnWidth, y = 75 + i / columns * rowHeight;
        m_docks[size_t(i)].badge->moveTo(x, y);
        m_docks[size_t(i)].swatch->moveTo(x + 18, y - 45);
    }
    // A scroll bar takes room away. Without it there may be enough.
    const qvRect room = parent()->clientRect();
    const int whole = heightFor(room.width());
    const int height = whole <= room.height() ? whole : heightFor(width);
    setContentWidth(0);
    setContentHeight(height, height != contentHeight());
}

// ---- Showing

static VolmoObjectManager& objects()
{
    return *getApp()->objectManager;
}

void VolmoPalettePanel::update(int kind)
{
    if (kind == 0) {
        fillDocks();
        const Object* object = currentScene() ? objects().currentObject() : nullptr;
        controls.showText(ObjectName, object ? object->name() : "");
    }
    for (const Dock& dock : m_docks)
        dock.swatch->refresh();
}

// A primitive has a slot for each of its faces.
static int slotCount(Object* object)
{
    const auto* solid = dynamic_cast<ObjectP*>(object);
    return solid && solid->primitiveType() != PrimitiveCustom ? std::max(solid->faceCount(), 1) : 6;
}

void VolmoPalettePanel::fillDocks()
{
    Object* const object = currentScene() ? objects().currentObject() : nullptr;
    const int shown = slotCount(object);
    for (int i = 0; i < dockCount; i++) {
        const NamedRef* slot = object ? objects().partMaterial(i) : nullptr;
        auto* material = slot ? memberAs<MaterialX>(*slot) : nullptr;
        VolmoStyle* style = nullptr;
        if (material && std::strcmp(material->name(), defaultMaterial) != 0) {
            style = getApp()->materialManager->styleForMaterial(*material);
            if (!style)
                style = getApp()->materialManager->addStyleFor(*material);
        }
        const Dock& dock = m_docks[size_t(i)];
        dock.swatch->setStyle(style, false);
        for (qvWindow* part : {static_cast<qvWindow*>(dock.swatch.get()), static_cast<qvWindow*>(dock.badge.get())})
            i < shown ? part->show() : part->hide();
    }
    getApp()->materialManager->deselectHidden();
}

VolmoStyle* VolmoPalettePanel::entry(int dock) const
{
    return dock >= 0 && dock < dockCount ? m_docks[size_t(dock)].swatch->style() : nullptr;
}

void VolmoPalettePanel::showEntry(int dock, VolmoStyle* style)
{
    if (dock >= 0 && dock < dockCount)
        m_docks[size_t(dock)].swatch->setStyle(style, true);
}

// ---- Dressing the objects

void VolmoPalettePanel::setEntry(int dock, VolmoStyle* style, int emptiedDock)
{
    if (emptiedDock < 0)
        setEntries({{dock, style}});
    else
        setEntries({{dock, style}, {emptiedDock, nullptr}});
}

// The docks follow the object, also when the user refuses. Without one they keep what they get.
void VolmoPalettePanel::setEntries(const std::vector<Entry>& entries)
{
    if (!currentScene())
        return;
    const NamedRef plain = currentScene()->reference(defaultMaterial);
    std::vector<VolmoObjectManager::PartMaterial> materials;
    for (const Entry& entry : entries) {
        showEntry(entry.dock, entry.style);
        materials.push_back({entry.dock, entry.style ? entry.style->memberRef() : plain});
    }
    objects().setPartMaterialsOfSelection(materials);
    if (objects().currentObject())
        update(0);
    updatePanel(ProfilePanel);
    updatePanel(PreviewPanel, 1);
    refreshSwatchesOfSelection();
}

void VolmoPalettePanel::swapSelected()
{
    int first = -1, second = -1;
    for (int i = 0; i < dockCount && (first < 0 || second < 0); i++) {
        const int selection = entry(i) ? entry(i)->selection() : VolmoStyle::NotSelected;
        if (selection == VolmoStyle::Selected)
            first = i;
        else if (selection == VolmoStyle::AddedToSelection)
            second = i;
    }
    constexpr int twoNeededText = 247;
    if (first < 0 || second < 0)
        alertBox(topLevel(), uiString(twoNeededText), "Ok");
    else
        setEntries({{first, entry(second)}, {second, entry(first)}});
}

std::vector<int> VolmoPalettePanel::selectedDocks()
{
    std::vector<int> docks;
    for (int i = 0; i < dockCount; i++)
        if (entry(i) && entry(i)->selection())
            docks.push_back(i);
    return docks;
}

void VolmoPalettePanel::resetSelected()
{
    std::vector<Entry> entries;
    for (const int dock : selectedDocks())
        entries.push_back({dock, nullptr});
    setEntries(entries);
    selectMaterial(nullptr, false);
}

// ---- Commands

bool VolmoPalettePanel::onMouseDown(qvEvent&)
{
    selectMaterial(nullptr, false);
    return false;
}

void VolmoPalettePanel::onControl(const qvEvent& event)
{
    const int dock = event.controlId - FirstDock;
    if (event.controlId == Commands)
        event.value == Swap ? swapSelected() : resetSelected();
    else if (dock >= 0 && dock < dockCount && event.value != qvControl::HoverChanged)
        selectMaterial(entry(dock), event.shift);
}
