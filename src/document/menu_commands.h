// The ids of the menu items. QuorvaneApp carries them out; the frame manager builds the menus.
#pragma once

enum MenuCommand {
    FirstRecentCommand = 201, // + i: project i of the list of recent ones

    FileMenu = 1000,
    NewSceneCommand = 1001,
    OpenSceneCommand = 1002,
    MergeSceneCommand = 1003,
    CloseRenderWindowCommand = 1006,
    SaveSceneCommand = 1007,
    SaveSceneAsCommand = 1008,
    SavePictureCommand = 1009,
    RevertCommand = 1010,
    RenderFrameCommand = 1012,
    PreferencesCommand = 1014,
    QuitCommand = 1016,

    EditMenu = 2000,
    UndoCommand = 2001,
    RedoCommand = 2002,
    DeleteCommand = 2004,
    ClearObjectsCommand = 2005,
    ClearSceneCommand = 2006,
    DuplicateCommand = 2008,
    SelectAllCommand = 2009,
    DeselectAllCommand = 2010,
    EditSegmentLabelCommand = 2012,

    ObjectMenu = 3000,
    ResetTransformCommand = 3001,
    CreateTextCommand = 3003,
    OpenIllustratorCommand = 3004,
    CreatePrimitiveCommand = 3005,
    CreateLayerCycleCommand = 3006,
    ImportModelCommand = 3007,
    ExportObjectsCommand = 3008,
    CreateFlagCommand = 3009,

    PanelsMenu = 4000,
    FirstPanelCommand = 4001, // + PanelId

    WindowMenu = 5000,
    MainWindowCommand = 5004,
    FirstRenderWindowCommand = 5005, // + i: render window i

    HelpMenu = 6000,
    HelpCommand = 6001,
    AboutCommand = 6003
};
