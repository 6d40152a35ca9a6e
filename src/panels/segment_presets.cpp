#include "panels/segment_presets.h"

#include "document/app.h"
#include "document/ui_strings.h"
#include "panels/animation_controls.h"
#include "timeline/track_manager.h"

using Tracks = VolmoTrackManager;

static constexpr struct {
    int folderText;
    const char* newName;
    int (Tracks::*save)(Tracks::Row*, const char*);
    int (Tracks::*load)(Tracks::Row*, const char*);
} kinds[] = {
    // in the order of the menus' ids
    {345, "Pose Preset", &Tracks::savePosePreset, &Tracks::loadPosePreset},
    {392, "Pose Action Preset", &Tracks::savePoseActionPreset, &Tracks::loadPoseActionPreset},
    {440, "Transition Preset", &Tracks::saveTransitionPreset, &Tracks::loadTransitionPreset},
    {471, "Path Action Preset", &Tracks::savePathActionPreset, &Tracks::loadPathActionPreset},
};

SegmentPresets::SegmentPresets()
{
    for (const auto& kind : kinds)
        m_kinds.emplace_back(uiString(kind.folderText), kind.newName);
}

void SegmentPresets::fillMenu(qvMenu& menu)
{
    menu.clearItems();
    m_kinds[size_t(menu.childId() - PosePresets)].addItems(menu);
}

void SegmentPresets::chooseItem(int menu, int item)
{
    const auto i = size_t(menu - PosePresets);
    const auto [action, name] = m_kinds[i].choose(item);
    Tracks& tracks = *getApp()->trackManager;
    if (action != PresetMenu::Nothing)
        (tracks.*(action == PresetMenu::Save ? kinds[i].save : kinds[i].load))(tracks.currentSegment(nullptr, nullptr),
                                                                               name.c_str());
}
