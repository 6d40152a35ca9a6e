// The panes of the animation controls, and what lies in them.
//
// Everything is a table: where a control lies, what it offers, and what a pane shows of which segment.
#pragma once

#include "panels/panel_kit.h"

// Further values of a control have its id + nextField and + 2 * nextField.
enum AnimationControl {
    EasyMode = 1,
    AdvancedMode = 2,

    // Captions that change or go away
    SegmentCaption = 3,
    RotateAroundCaption = 4,
    CylinderCenterCaption = 5,

    FirstFrame = 10067,
    LastFrame = 10069,
    ConvertTrack = 10070,
    ResetTweaks = 10071,
    ResetPose = 10072,
    ResetTransition = 10073,
    ResetAll = 10074,
    Grouping = 10088,

    // Transitions
    MinimizeRotations = 10103,
    CascadeOrder = 10104,
    EasyCascadeOrder = 10105,
    KeyframeBased = 10115,
    StartSmoothing = 10116,
    EasyStartSmoothing = 10117,
    CameraStartSmoothing = 10118,
    EndSmoothing = 10119,
    EasyEndSmoothing = 10120,
    CameraEndSmoothing = 10121,
    Arch = 10122,
    EasyArch = 10123,
    ArchCenter = 10124,
    ArchDirection = 10125,
    EasyArchDirection = 10126,
    OvershootStart = 10127,
    OvershootEnd = 10128,
    FlattenStart = 10129,
    FlattenEnd = 10130,
    Twist = 10131,
    Cascade = 10132,
    EasyCascade = 10133,
    StartGaps = 10134,
    EndGaps = 10135,
    ClumpSize = 10136,
    Ease = 10137,
    EasyEase = 10138,
    CameraEase = 10139,
    EaseAmount = 10140,
    CameraEaseAmount = 10141,
    PathActionTabButton = 10142,
    ToPathVisibility = 10143,
    PathAction = 10144,
    PathDuration = 10154, // the first of six, see action_settings.h
    Face = 10160,
    ToPathAction = 10171,
    PathVisibilityTabButton = 10172,
    PathVisibility = 10173,
    PathVisibilityDuration = 10178,
    ArchStyle = 10258,
    ArchDirectionStyle = 10259,

    // Poses
    StartAtCenter = 10179,
    Spread = 10180,
    EasySpread = 10181,
    Shuffle = 10182,
    EasyShuffle = 10183,
    Distribute = 10190,
    ShapeSize = 10202, // what these three mean depends on the shape
    ShapeParameter = 10203,
    ShapeRange = 10204,
    BendDirection = 10205,
    AroundCylinder = 10206,
    Randomize = 10209,
    EasyRandomize = 10210,
    LocalScale = 10211,
    GlobalScale = 10212,
    MoveXYZ = 10213,
    MoveX = 10214, // to Z
    MoveDistance = 10217,
    EasyMoveDistance = 10218,
    MoveDirection = 10219,
    MoveUp = 10220,
    MoveLeft = 10221,
    MoveDown = 10222,
    MoveRight = 10223,
    MoveForward = 10224,
    CommonRotation = 10225,
    LocalRotation = 10226,
    EasyLocalRotation = 10227,
    PoseActionTabButton = 10228,
    ToPoseVisibility = 10229,
    PoseAction = 10230,
    PoseDuration = 10244, // the first of six, see action_settings.h
    ToPoseAction = 10250,
    PoseVisibilityTabButton = 10251,
    PoseVisibility = 10252,
    PoseVisibilityDuration = 10257,

    PosePresets = 10266,
    PoseActionPresets = 10267,
    TransitionPresets = 10268,
    PathActionPresets = 10269
};

enum AnimationPane {
    MainPane, // the left column, and with it the advanced panes
    ConvertPane,
    ObjectPosePane,
    PoseActionTab,
    PoseVisibilityTab,
    CameraPosePane,
    ObjectTransitionPane,
    PathActionTab,
    PathVisibilityTab,
    CameraTransitionPane,
    EasyConvertPane,
    EasyPosePane,
    EasyCameraPosePane,
    EasyTransitionPane,
    AnimationPaneCount
};

struct AnimationPaneRow {
    int parent; // an AnimationPane, or -1: the panel
    int x, y, width, height;
    std::span<const ControlRow> rows;
};
extern const AnimationPaneRow animationPanes[AnimationPaneCount];
extern const std::span<const ControlRow> animationModes; // above the panes

constexpr int animationPanelWidth = 950, animationModesHeight = 16;
constexpr int easyPaneHeight = 55, advancedPaneHeight = 220;

// The controls of the easy panes and of the camera's show a setting of the advanced ones.
struct AnimationTwin {
    int control, advanced;
};
constexpr AnimationTwin animationTwins[] = {
    {EasyCascadeOrder, CascadeOrder},
    {EasyStartSmoothing, StartSmoothing},
    {CameraStartSmoothing, StartSmoothing},
    {EasyEndSmoothing, EndSmoothing},
    {CameraEndSmoothing, EndSmoothing},
    {EasyArch, Arch},
    {EasyArchDirection, ArchDirection},
    {EasyCascade, Cascade},
    {CameraEase, Ease},
    {CameraEaseAmount, EaseAmount},
    {EasySpread, Spread},
    {EasyShuffle, Shuffle},
    {EasyRandomize, Randomize},
    {EasyMoveDistance, MoveDistance},
    {EasyLocalRotation, LocalRotation},
};
