#include "swatches/preset_undo.h"

#include "document/app.h"
#include "document/member_copy.h"
#include "document/panel_calls.h"
#include "scene/material.h"
#include "scene/scene.h"
#include "scene/scene_operations.h"
#include "scene/undo_history.h"
#include "swatches/material_manager.h"
#include "swatches/object_style_manager.h"
#include "swatches/style.h"
#include "swatches/style_kinds.h"

#include <algorithm>

static SceneMember* memberOf(const VolmoStyle& preset)
{
    return memberAs<SceneMember>(preset.memberRef());
}

PresetsAcrossStep::PresetsAcrossStep(UndoLevel& step) : m_step(step.number)
{
    for (const UndoEntry& entry : step.entries)
        m_changed.insert(entry.member);
    if (const VolmoStyle* edited = editedMaterial())
        m_edited = edited->memberRef();
    for (const SwatchKind kind : {MaterialSwatch, ObjectStyleSwatch}) { // those of the scene itself
        const StyleList& bin = binOf(kind);
        for (int i = 0; i < bin.count(); i++) {
            VolmoStyle& preset = *bin.at(i);
            const VolmoStyle::SavePoint& point = preset.savePoint;
            const bool isSwatch = preset.binRow() >= 0 && memberOf(preset);
            m_presets.push_back({kind, &preset, preset.name(), isSwatch && point.partingStep == m_step});
            if (isSwatch && !point.partingStep && m_step <= point.step && changes(*memberOf(preset))) {
                step.entries.push_back({memberOf(preset)->number}); // so it stays for the way back
                exchangeMember(m_presets.back());
            }
        }
    }
}

// ---- Steps that are older than a swatch

bool PresetsAcrossStep::changes(SceneMember& member) const
{
    SceneX& scene = *member.scene();
    scene.clearMarks();
    member.mark();
    return m_changed.count(member.number) || std::ranges::any_of(scene.members(MaterialMember), [&](SceneMember* worn) {
               return worn->marked && m_changed.count(worn->number);
           });
}

// The swatch goes on with the member that it has on the other side of the step, under the name of its file.
void PresetsAcrossStep::exchangeMember(const NamedPreset& swatch)
{
    VolmoStyle& preset = *swatch.preset;
    VolmoStyle::SavePoint& point = preset.savePoint;
    SceneMember& before = *memberOf(preset);
    const Array<SceneMember*>& members = before.scene()->members(before.memberType());
    const auto other = std::ranges::find(members, point.other, &SceneMember::number);
    SceneMember& after = other != members.end() ? **other : *copyMemberToScene(before.scene(), &before, CopyForMerge);
    if (VolmoStyle* known = binOf(swatch.kind).findByName(after.ref())) // by editor and palette
        known->setMember(NamedRef(), nullptr);

    const bool isShown = m_edited == before.ref();
    if (isShown && (swatch.isParted || point.wasShown))
        m_edited = after.ref(); // the editor goes on with the swatch
    point = {point.step, swatch.isParted ? 0 : m_step, before.number, isShown && swatch.isParted};

    if (before.name() == swatch.name)
        before.rename(freeName(*before.scene(), swatch.name).c_str());
    before.keep = 0;
    after.rename(swatch.name.c_str());
    preset.setMember(after.ref(), nullptr);
    preset.setBinCell(preset.binRow(), preset.binColumn()); // which keeps the member
}

// ---- All steps

bool PresetsAcrossStep::follow()
{
    VolmoSceneManager& scenes = *getApp()->sceneManager;
    // Some materials are only kept because another step needs them.
    const bool isSeen = std::ranges::any_of(scenes.currentScene->members(MaterialMember), [&](SceneMember* material) {
        return m_changed.count(material->number) &&
               (material->ref() == m_edited || material->scene()->isMemberUsed(material));
    });

    for (const NamedPreset& swatch : m_presets)
        if (swatch.isParted)
            exchangeMember(swatch);
    for (const auto& [kind, preset, name, isParted] : m_presets) {
        const SceneMember* member = memberOf(*preset);
        if (!member || !m_changed.count(member->number))
            continue;
        preset->setThumbnailDirty(true);
        if (preset->binRow() >= 0) {
            if (name != preset->name()) {
                scenes.takeFreeSwatchNames(kind);
                scenes.renameSwatchFile(kind, name.c_str(), preset->name());
            }
            scenes.saveEditedSwatch(kind, *preset);
            updatePanel(styleKind(kind).panel);
        }
    }
    for (const SceneMember* material : scenes.currentScene->members(MaterialMember))
        if (m_changed.count(material->number))
            getApp()->objectStyleManager->refreshSwatchesUsing(material->ref());
    keepEditor();
    return isSeen;
}

// The editor goes on with its material, whatever preset that has now.
void PresetsAcrossStep::keepEditor()
{
    const VolmoStyle* shown = editedMaterial();
    auto* edited = memberAs<MaterialX>(m_edited);
    if (!shown || !edited || shown->memberRef() == m_edited)
        return;
    VolmoMaterialManager& materials = *getApp()->materialManager;
    VolmoStyle* preset = materials.styleForMaterial(*edited);
    showMaterial(preset ? preset : materials.addStyleFor(*edited));
}
