// What becomes of a swatch that is dropped onto a view, onto another swatch, or onto nothing, as after a double click.
//
// All four kinds go by the same rules: onto a swatch of the bin it takes that place, onto an empty cell it goes to the
// end. Materials and lights have an editor besides, materials also the docks of the palette.
#include "views/swatch_drops.h"

#include "document/app.h"
#include "document/member_copy.h"
#include "document/object_manager.h"
#include "document/panel_calls.h"
#include "document/scene_manager.h"
#include "document/undo.h"
#include "modeling/extruded_object.h"
#include "scene/scene.h"
#include "swatches/light_manager.h"
#include "swatches/light_style.h"
#include "swatches/lighting_style_manager.h"
#include "swatches/material_manager.h"
#include "swatches/material_style.h"
#include "swatches/object_style_manager.h"
#include "swatches/style_kinds.h"
#include "views/picking.h"
#include "views/swatch_control.h"

#include <cstring>

// ---- Onto a view

static Camera* cameraOf(const SwatchDrop& drop)
{
    return drop.camera ? drop.camera : currentScene()->findCamera<Camera>("dflt_cam");
}

void VolmoMaterialManager::dropOnScene(const SwatchDrop& drop)
{
    VolmoObjectManager& objects = *getApp()->objectManager;
    SceneX* scene = currentScene();
    auto* material = memberAs<SceneMember>(drop.style->memberRef());
    Object* hit = nullptr;
    const int height = drop.view.height();
    const int slot = pickMaterialSlotAtPixel(cameraOf(drop), drop.view.width(), height, drop.point.x(),
                                             height - drop.point.y() - 1, hit);
    if (slot < 0 || !material)
        return;
    if (!drop.share)
        material = copyMemberToScene(scene, material, CopyWithinScene);
    if (objects.currentObject()) {
        auto* whole = dynamic_cast<Object*>(scene->selectableAncestor(hit));
        objects.setPartMaterialOfSelection(whole ? whole->partOf(hit, slot) : slot, material->ref());
        refreshSwatchesOfSelection();
    } else {
        objects.setPartMaterial(*hit, slot, material->ref());
        if (const auto* extruded = dynamic_cast<ObjectX*>(hit))
            refreshSwatchOfStyle(extruded->style());
    }
    refreshPalette();
}

void VolmoObjectStyleManager::dropOnScene(const SwatchDrop& drop)
{
    SceneX* scene = currentScene();
    auto* preset = memberAs<SceneMember>(drop.style->memberRef());
    const int width = drop.view.width(), height = drop.view.height();
    const PickedElement hit =
        pickAtPixel(cameraOf(drop), width, height, drop.point.x(), height - drop.point.y(), false, false);
    auto* object = dynamic_cast<ObjectX*>(hit.object);
    SceneMember* style = object && preset ? cloneMemberByClass(scene, preset, preset->name()) : nullptr;
    if (!style)
        return;
    recordUndoChangeOne(object, true);
    if (!drop.share)
        style = newMemberCopy(scene, *style, CopyForMerge);
    object->setStyle(style->name());
}

// ---- Onto a swatch

static VolmoStyle* draggedStyle()
{
    return static_cast<VolmoStyle*>(currentDragPayload);
}

static bool isKind(const VolmoSwatchControl& source, const VolmoSwatchControl* target, SwatchDrag kind)
{
    return source.dragKind() == kind && (!target || target->dragKind() == kind);
}

static bool isInBin(const VolmoSwatchControl& swatch)
{
    int row, column;
    swatch.cell(row, column);
    return row >= 0;
}

static VolmoStyle* moveToEnd(StyleList& bin, VolmoStyle* style)
{
    return bin.place(style, bin.rowCount(), 0);
}

// Shows what was dropped, and saves it: the file of a preset that is new in the bin, and the order. One that was only
// moved within the bin leaves the selection as it is.
static bool finishDrop(SwatchKind kind, const VolmoSwatchControl* target, VolmoStyle* dropped, VolmoStyle* added)
{
    StyleList& bin = binOf(kind);
    if (added || !target || !isInBin(*target))
        bin.select(dropped, false);
    bin.packSlots();
    updatePanel(styleKind(kind).panel);
    getApp()->sceneManager->saveSwatchBin(kind, added, !added);
    return true;
}

bool VolmoObjectStyleManager::onSwatchDrop(VolmoSwatchControl& source, VolmoSwatchControl* target, bool alt)
{
    VolmoStyle* style = draggedStyle();
    if (!isKind(source, target, ObjectStyleDrag) || !style)
        return false;
    VolmoStyle* added = nullptr;
    if (!target) {
        applyToSelection(style, alt);
    } else if (target->style()) {
        styles.moveBefore(style, target->style());
    } else {
        if (source.wasAltAtPress())
            style = added = styles.addCopy(style, false);
        moveToEnd(styles, style);
    }
    finishDrop(ObjectStyleSwatch, target, target ? style : nullptr, added);
    updatePanel(PreviewPanel);
    return true;
}

bool VolmoLightingStyleManager::dropSwatch(VolmoSwatchControl& source, VolmoSwatchControl* target)
{
    VolmoStyle* style = draggedStyle();
    if (!isKind(source, target, LightingStyleDrag) || !style)
        return false;
    VolmoStyle* added = nullptr;
    if (!target) {
        applyStyle(style, currentScene());
    } else if (target->style()) {
        styles.moveBefore(style, target->style());
    } else {
        if (source.wasAltAtPress())
            style = added = styles.addCopy(style, true);
        moveToEnd(styles, style);
    }
    return finishDrop(LightingStyleSwatch, target, target ? style : nullptr, added);
}

bool VolmoLightManager::dropSwatch(VolmoSwatchControl& source, VolmoSwatchControl* target)
{
    VolmoStyle* style = draggedStyle();
    if (!isKind(source, target, LightDrag) || !style || (target && target->style() == style))
        return false;
    auto* edited = static_cast<VolmoLightStyle*>(editedLight());
    auto* preset = static_cast<VolmoLightStyle*>(style);
    if (!target || (edited && target->style() == edited)) {
        if (!edited || !preset->light())
            return false;
        preset->applyToPreset(*edited);
        reloadLight();
        updatePanel(PreviewPanel, 1);
        return finishDrop(LightSwatch, nullptr, nullptr, nullptr);
    }
    VolmoStyle* added = nullptr;
    if (style == edited) {
        if (!preset->light())
            return false;
        style = added = addStyleFor(*preset->light(), StyleList::NextFreeCell, StyleList::NextFreeCell);
    } else if (source.wasAltAtPress() && !target->style()) {
        style = added = styles.addCopy(style, true);
    }
    if (target->style())
        styles.moveBefore(style, target->style());
    else
        moveToEnd(styles, style);
    finishDrop(LightSwatch, target, style, added);
    updatePanel(LightPanel);
    return true;
}

// ---- Materials

static int paletteDock(const VolmoSwatchControl* swatch) // -1: none
{
    static constexpr int firstId = 10801, docks = 6;
    const int dock = swatch ? swatch->childId() - firstId : -1;
    return dock < docks ? dock : -1;
}

bool VolmoMaterialManager::onSwatchDrop(VolmoSwatchControl& source, VolmoSwatchControl* target)
{
    VolmoStyle* style = draggedStyle();
    VolmoStyle* replaced = target ? target->style() : nullptr;
    if (!isKind(source, target, MaterialDrag) || !style || replaced == style)
        return false;
    const bool copies = source.wasAltAtPress();
    const int from = paletteDock(&source), to = paletteDock(target);
    VolmoStyle* edited = editedMaterial();
    VolmoStyle* added = nullptr; // to the bin

    if (target && isInBin(*target)) {
        const bool wasPlaced = style->binRow() >= 0;
        if (replaced) {
            styles.moveBefore(style, replaced);
        } else {
            VolmoStyle* dragged = style;
            if (copies)
                style = styles.addCopy(dragged, false);
            else if (!isInBin(source))
                style = offerCopyIfPlaced(dragged);
            const bool isCopy = style != dragged;
            style = moveToEnd(styles, style);
            if (isCopy && !copies && from >= 0)
                setPaletteStyle(from, style);
            else if (isCopy && !copies)
                showMaterial(style);
            added = isCopy ? style : nullptr;
        }
        if (!wasPlaced)
            added = style;
    } else if (to >= 0) {
        if (copies)
            style = styles.addCopy(style, false);
        setPaletteStyle(to, style, copies ? -1 : from);
        if (replaced && replaced != edited)
            keepEditorMaterial(replaced);
    } else if (copies && edited) {
        static_cast<VolmoMaterialStyle*>(style)->applyToPreset(static_cast<VolmoMaterialStyle&>(*edited));
        style = edited;
        reloadMaterial();
    } else {
        bringForward(MaterialPanel);
        showMaterial(style);
    }
    finishDrop(MaterialSwatch, target, style, added);
    updatePanel(MaterialPanel);
    refreshPalette();
    return true;
}
