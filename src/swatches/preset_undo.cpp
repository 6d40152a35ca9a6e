#include "swatches/preset_undo.h"

#include "document/app.h"
#include "document/panel_calls.h"
#include "scene/member.h"
#include "scene/undo_history.h"
#include "swatches/object_style_manager.h"
#include "swatches/style.h"
#include "swatches/style_kinds.h"

#include <unordered_set>

PresetsAcrossStep::PresetsAcrossStep()
{
    for (const SwatchKind kind : {MaterialSwatch, ObjectStyleSwatch}) { // those of the scene itself
        const StyleList& bin = binOf(kind);
        for (int i = 0; i < bin.count(); i++)
            m_presets.push_back({kind, bin.at(i), bin.at(i)->name()});
    }
}

void PresetsAcrossStep::follow(const UndoLevel& step)
{
    std::unordered_set<int> changed;
    for (const UndoEntry& entry : step.entries)
        changed.insert(entry.member);
    VolmoSceneManager& scenes = *getApp()->sceneManager;
    for (const auto& [kind, preset, name] : m_presets) {
        const auto* member = memberAs<SceneMember>(preset->memberRef());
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
}
