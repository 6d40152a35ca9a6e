// The panes of the Objects panel. Each kind of object has a group of them, and most panes serve several kinds.
#pragma once

#include "panels/panel_kit.h"

enum class ObjectKind { Primitive, Model, Text, Vector, LayerCycle, Flag };
constexpr ObjectKind everyObjectKind[] = {ObjectKind::Primitive, ObjectKind::Model,      ObjectKind::Text,
                                          ObjectKind::Vector,    ObjectKind::LayerCycle, ObjectKind::Flag};

// The controls. Three that follow each other stand for X, Y and Z.
enum ObjectControl {
    PaneToggled = 1,

    HardAngle = 16,
    Position = 17,
    ResetPosition = 20,
    Rotation = 21,
    ResetRotation = 24,
    Scale = 25,
    ResetScale = 28,
    Meshing = 29,
    DraftMeshing = 30,
    BestMeshing = 33,
    PreviewSmoothness = 36,
    FinalSmoothness = 37,

    OutsideBevel = 38,
    OutsideScale = 39,
    EdgeOffset = 40,
    SameProfile = 41,
    HoleBevel = 42,
    SameMaterials = 43,
    SameScale = 44,
    HoleScale = 45,
    Depth = 46,
    SpikeLimit = 47,
    FrontFaces = 48,
    BackFaces = 49,
    OutsideBevels = 50,
    HoleBevels = 51,

    StartFrame = 201,
    TotalFrames = 202,
    ShowBefore = 203,
    ChangeEvery = 204,
    Sequence = 205,
    RandomSeed = 206,

    PrimitiveMenu = 301,
    PrimitiveSize = 302, // to 304
    PrimitiveFace = 305, // to 310

    FlagWidth = 601,
    FlagHeight = 602,
    MeshDirection = 603,
    HorizontalMeshes = 604,
    VerticalMeshes = 605,
    QuickSize = 606,
    LockEdges = 607,
    LockPoints = 608,
    FlagNudge = 609,
    ShowPole = 612,
    PoleLength = 613,
    PoleRadius = 614,
    PivotOffset = 615,
    ShowCaps = 616,
    TopCap = 617,
    TopCapScale = 618,
    BottomCap = 619,
    BottomCapScale = 620,
    ClothPresets = 621,
    ClothStretch = 622,
    ClothBend = 623,
    ClothShear = 624,
    ClothWeight = 625,
    ClothConform = 626,
    AirFriction = 627,
    PreRoll = 628,
    SlowMotion = 629,
    WindVariation = 630,
    RelativeForces = 631,
    SelfCollision = 632
};

class PaneGroup
{
public:
    PaneGroup(ObjectKind kind, qvWindow* parent, int x, int y);

    void show();
    void hide();
    int stack(); // one below the other; answers where the last one ends

    Controls controls;

private:
    std::vector<std::unique_ptr<qvTwirlyPane>> m_panes;
};
