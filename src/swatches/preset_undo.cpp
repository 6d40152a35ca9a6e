#include "swatches/preset_undo.h"

#include "document/app.h"
#include "document/default_scene.h"
#include "document/member_copy.h"
#include "document/panel_calls.h"
#include "scene/image_map.h"
#include "scene/material.h"
#include "scene/scene.h"
#include "scene/scene_operations.h"
#include "scene/undo_history.h"
#include "swatches/material_manager.h"
#include "swatches/member_scene.h"
#include "swatches/object_style_manager.h"
#include "swatches/style.h"
#include "swatches/style_kinds.h"

#include <algorithm>
#include <unordered_set>

static SceneMember* memberOf(const VolmoStyle& preset)
{
    return memberAs<SceneMember>(preset.memberRef());
}

// Of those that are older than the swatch, the last one that can be undone
static int lastStepBefore(const VolmoStyle& preset)
{
    SceneX& scene = *preset.scene();
    return scene.hasUndoHistory() ? scene.undoHistory().lastStep(preset.savePoint.step) : 0;
}

// Of the preset's kind; null when it is gone
static SceneMember* memberNumbered(int number, const VolmoStyle& preset)
{
    const Array<SceneMember*>& members = preset.scene()->members(memberOf(preset)->memberType());
    const auto found = std::ranges::find(members, number, &SceneMember::number);
    return found == members.end() ? nullptr : *found;
}

// Nobody may have needed it meanwhile; but steps know it by its number. 0: a new one
static SceneMember& bringBack(int number, const VolmoStyle& preset, SceneMember& look)
{
    if (SceneMember* member = memberNumbered(number, preset))
        return *member;
    SceneMember& member = *copyMemberToScene(preset.scene(), &look, CopyForMerge);
    if (number)
        member.number = number;
    return member;
}

PresetsAcrossStep::PresetsAcrossStep()
{
    if (const VolmoStyle* edited = editedMaterial())
        m_edited = edited->memberRef();
    for (const SwatchKind kind : {MaterialSwatch, ObjectStyleSwatch}) { // those of the scene itself
        const StyleList& bin = binOf(kind);
        for (int i = 0; i < bin.count(); i++) {
            VolmoStyle* preset = bin.at(i);
            if (preset->savePoint.original && memberOf(*preset))
                bringBack(preset->savePoint.original, *preset, *memberOf(*preset));
            const bool isNew = preset->binRow() >= 0 && preset->savePoint.step && memberOf(*preset);
            m_presets.push_back({kind, preset, preset->name(), lastStepBefore(*preset),
                                 isNew ? sceneOfMember(*memberOf(*preset), "saved") : nullptr});
        }
    }
}

PresetsAcrossStep::~PresetsAcrossStep() = default;

// ---- Steps that are older than a swatch

// From now on the swatch is that member, under the name of its file.
static void exchangeMember(VolmoStyle& preset, SceneMember& member, const std::string& name)
{
    SceneMember& before = *memberOf(preset);
    if (before.name() == name)
        before.rename(freeName(*before.scene(), name).c_str());
    before.keep = 0;
    member.rename(name.c_str());
    preset.setMember(member.ref(), nullptr);
    preset.setBinCell(preset.binRow(), preset.binColumn()); // which keeps the member
}

// What can be seen of it: its materials may have other names, and share their pictures or not.
static std::string lookOf(SceneMember& member)
{
    const std::unique_ptr<SceneX> scene = sceneOfMember(member, "look");
    for (SceneMember* picture : scene->members(ImageMapMember))
        if (auto& map = static_cast<ImageMap&>(*picture); map.getImagePath() && !map.getImagePath()->isMovFile()) {
            const FilePath path = *map.getImagePath();
            map.setImageFileName(nullptr);
            map.holdFile(path); // the first one with that path
        }
    int number = 0;
    for (SceneMember* material : scene->members(MaterialMember))
        if (!isStandardMember(*material))
            material->rename(("look " + std::to_string(++number)).c_str());
    return contentOf(*scene->members(member.memberType())[0]);
}

SceneMember& PresetsAcrossStep::savedMember(const NamedPreset& swatch)
{
    return *swatch.saved->members(styleKind(swatch.kind).memberType)[0];
}

// The step has changed what was saved later: the title goes on with that, and the swatch with a copy as it was.
void PresetsAcrossStep::part(const NamedPreset& swatch, int step)
{
    VolmoStyle& preset = *swatch.preset;
    SceneMember *worn = memberOf(preset), &saved = savedMember(swatch);
    if (!worn || (swatch.name == worn->name() && lookOf(*worn) == lookOf(saved)))
        return;

    SceneMember* copy = &bringBack(preset.savePoint.copy, preset, saved); // when they part again, as the first time
    if (lookOf(*copy) != lookOf(saved))
        copy = &bringBack(0, preset, saved);
    preset.savePoint.copy = copy->number;
    preset.savePoint.partingStep = step;
    preset.savePoint.original = worn->number;
    if (preset.savePoint.wasShown && m_edited == worn->ref())
        m_edited = copy->ref();
    exchangeMember(preset, *copy, swatch.name);
}

// Whether the step has led back to where the two have parted
static bool isBack(const VolmoStyle& preset, int lastStep)
{
    const int parting = preset.savePoint.partingStep;
    return memberNumbered(preset.savePoint.original, preset) &&
           (lastStep < parting) != (lastStepBefore(preset) < parting);
}

// Unless what the title wears was saved, too.
void PresetsAcrossStep::rejoin(const NamedPreset& swatch)
{
    VolmoStyle& preset = *swatch.preset;
    SceneMember* original = memberNumbered(preset.savePoint.original, preset);
    std::vector<VolmoStyle*> others; // by which editor and palette know it
    for (const NamedPreset& other : m_presets)
        if (other.preset->memberRef() == original->ref())
            others.push_back(other.preset);
    if (std::ranges::any_of(others, [](const VolmoStyle* other) { return other->binRow() >= 0; }) ||
        lookOf(*original) != lookOf(savedMember(swatch)))
        return;

    for (VolmoStyle* other : others)
        other->setMember(NamedRef(), nullptr);
    preset.savePoint.original = 0;
    preset.savePoint.wasShown = m_edited == preset.memberRef();
    if (preset.savePoint.wasShown)
        m_edited = original->ref(); // the editor goes on with the swatch
    exchangeMember(preset, *original, swatch.name);
}

// ---- All steps

bool PresetsAcrossStep::follow(const UndoLevel& step)
{
    VolmoSceneManager& scenes = *getApp()->sceneManager;
    std::vector<const NamedPreset*> back;
    for (const NamedPreset& swatch : m_presets)
        if (swatch.saved && isBack(*swatch.preset, swatch.lastStep))
            back.push_back(&swatch);
        else if (swatch.saved && step.number <= swatch.preset->savePoint.step)
            part(swatch, step.number);

    std::unordered_set<int> changed;
    for (const UndoEntry& entry : step.entries)
        changed.insert(entry.member);
    // Some materials are only kept because another step needs them.
    const bool isSeen = std::ranges::any_of(scenes.currentScene->members(MaterialMember), [&](SceneMember* material) {
        return changed.count(material->number) &&
               (material->ref() == m_edited || material->scene()->isMemberUsed(material));
    });

    for (const NamedPreset* swatch : back)
        rejoin(*swatch);
    for (const auto& [kind, preset, name, lastStep, saved] : m_presets) {
        const SceneMember* member = memberOf(*preset);
        if (!member || !changed.count(member->number))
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
        if (kind == MaterialSwatch)
            getApp()->objectStyleManager->refreshSwatchesUsing(member->ref());
    }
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
