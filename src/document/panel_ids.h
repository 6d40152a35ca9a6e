// The panels of the set-up window, and what other parts of the program send them.
#pragma once

enum PanelId { // stored in workspaces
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

// For sendPanelCommand(): most are controls, which then do what they do for the user.
enum PanelCommand {
    OutputRenderFrame = 11,

    PreviewOfflineCamera = 5, // with KeepViews, or 0
    KeepViews = 111,

    TimelineAddPose = 10047, // with one of the next three
    PoseWithUndo = 0,
    PoseInUndoStep = 1, // the caller has recorded it
    PoseInEdit = 5,     // of a caller who also shows the scene
    TimelinePlayAll = 10080,
    TimelinePlayWorkRange = 10085,

    ObjectsList = 2, // with one of the next two
    SelectAllObjects = 1001,
    DeselectAllObjects = 1002,
    ObjectsCreate = 3, // with one of the next seven
    CreateFromIllustrator = 1,
    CreateLayerCycle = 2,
    CreateText = 3,
    CreatePrimitive = 4,
    CreateFromModel = 5,
    ExportSelected = 6,
    CreateFlag = 7,
    ObjectsClear = 6,
    ObjectsClearScene = 7,
    ObjectsReset = 8,
    ObjectsDelete = 9,
    ObjectsDuplicate = 11,

    BinMenu = 1, // of all swatch panels
    BinToggleTexts = 10310,
    BinScrollBar = 2 // with the types of a scroll bar
};
