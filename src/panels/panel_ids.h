// The panels of the set-up window. Workspaces and commands know them by these numbers.
#pragma once

enum PanelId {
    OutputPanel = 0,
    PreviewPanel = 1,
    TimelinePanel = 2, // like 3 and 13 only opened on request
    AnimationControlPanel = 3,
    ObjectPanel = 4,
    ObjectStylePanel = 5,
    MaterialPanel = 6, // the editor
    PalettePanel = 7,
    MaterialStylePanel = 8,
    LightPanel = 9, // the editor
    LightStylePanel = 10,
    LightingStylePanel = 11,
    ProfilePanel = 12,
    ForcesPanel = 13,
    PanelCount = 14
};
