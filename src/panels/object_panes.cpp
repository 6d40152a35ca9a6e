#include "panels/object_panes.h"

using namespace kit;

// Two columns with a line between them. The text of a slider is inset; numbers have their label before them.
static constexpr int Left = 9, Right = 164, Middle = 153, inset = 10;
static constexpr int LeftNumber = 85, RightNumber = 240, labelWidth = 76;
static constexpr int paneWidth = 317, paneGap = 5;

static constexpr ControlRow slide(int id, int x, int y, const char* text, double low, double high, double start)
{
    return slider(id, x - inset, y, text, low, high, start);
}

static constexpr ControlRow twoLines(int id, int x, int y, const char* text)
{
    return check(id, x, y, text, true).with(ControlRow::TwoLines);
}

// ---- Info

static constexpr ControlRow position(int id, int y, const char* axis)
{
    return number(id, 21, y, 12, axis, 0, 10, 50).sized(90, 17);
}

static constexpr ControlRow rotation(int id, int y, const char* axis)
{
    return number(id, 151, y, 12, axis, 0, 10, 200);
}

static constexpr ControlRow scale(int id, int y, const char* axis)
{
    return number(id, 236, y, 12, axis, 100, 1, 5);
}

static constexpr ControlRow infoRows[] = {
    caption(134, 5, "Hard Shading Angle"),
    number(HardAngle, 236, 5, 0, "", 40, 0, 0)
        .within(0, 180)
        .explained("Sets the angle at which\rhard edges are shown"),
    caption(52, 27, "Position"),
    position(Position, 44, "X"),
    position(Position + 1, 67, "Y"),
    position(Position + 2, 90, "Z"),
    button(ResetPosition, 43, 112, "Reset").explained("Reset position values to zero"),
    caption(159, 27, "Rotation"),
    rotation(Rotation, 44, "X"),
    rotation(Rotation + 1, 67, "Y"),
    rotation(Rotation + 2, 90, "Z"),
    button(ResetRotation, 150, 112, "Reset").explained("Reset rotation values to zero"),
    caption(251, 27, "Scale"),
    scale(Scale, 44, "X"),
    scale(Scale + 1, 67, "Y"),
    scale(Scale + 2, 90, "Z"),
    button(ResetScale, 235, 112, "Reset").explained("Reset scale values to 100%"),
};

static constexpr ControlRow tile(int id, int x, int y, const char* axis)
{
    return number(id, x, y, 12, axis, 0, 10, 100).within(1, 100);
}

static constexpr ControlRow meshingRows[] = {
    check(Meshing, Left, 141, "Meshing"),  caption(24, 161, "Preview"),           tile(DraftMeshing, 80, 159, "X"),
    tile(DraftMeshing + 1, 158, 159, "Y"), tile(DraftMeshing + 2, 236, 159, "Z"), caption(24, 183, "Final"),
    tile(BestMeshing, 80, 181, "X"),       tile(BestMeshing + 1, 158, 181, "Y"),  tile(BestMeshing + 2, 236, 181, "Z"),
};

static constexpr ControlRow smoothnessRows[] = {
    slide(PreviewSmoothness, Left, 5, "Preview", 0, 100, 10),
    slide(FinalSmoothness, Right, 5, "Final", 0, 100, 50),
};

// ---- Extruded objects. The menus of bevels are filled by the panel.

static constexpr int bevelWidth = 141; // for all names but three, which are longer than the column

static constexpr ControlRow bevelRows[] = {
    slide(Depth, Left, 15, "Depth", 0, 100, 20),
    slide(SpikeLimit, Left, 53, "Spike Limit", 0, 110, 0),
    caption(Left, 93, "OUTSIDE Bevels"),
    menu(OutsideBevel, Left, 110).sized(bevelWidth),
    slide(OutsideScale, Left, 137, "Bevel Scale", -100, 200, 100),
    slide(EdgeOffset, Left, 175, "Edge Offset", -10, 10, 0).rounded(1),
    line(Middle, 5, 1, 257),
    caption(Right, 5, "Object Parts"),
    check(FrontFaces, Right, 21, "Front Faces", true),
    check(BackFaces, Right, 37, "Back Faces", true),
    check(OutsideBevels, Right, 53, "Outside Bevels", true),
    check(HoleBevels, Right, 69, "Hole Bevels", true),
    caption(Right, 93, "HOLE Bevels"),
    twoLines(SameProfile, Right, 109, "Use Same Profile\rfor Hole Bevels"),
    menu(HoleBevel, Right, 145).sized(bevelWidth),
    twoLines(SameMaterials, Right, 165, "Use Same Materials\rfor Hole Bevels"),
    twoLines(SameScale, Right, 199, "Use Same Scale\rfor Hole Bevels"),
    slide(HoleScale, Right, 234, "Bevel Scale", -100, 200, 100),
};

static constexpr Choice changeChoices[] = {
    {1, "1 Frame"},    {2, "2 Frames"},   {3, "3 Frames"},   {4, "4 Frames"},   {5, "5 Frames"},
    {7, "7 Frames"},   {10, "10 Frames"}, {12, "12 Frames"}, {15, "15 Frames"}, {20, "20 Frames"},
    {24, "24 Frames"}, {25, "25 Frames"}, {30, "30 Frames"},
};
static constexpr Choice sequenceChoices[] = {
    {1, "Play Once"}, {2, "Play Once, Hold"}, {3, "Loop"},          {4, "Ping Pong"},
    {5, "Randomize"}, {6, "Reverse Once"},    {7, "Reverse, Hold"}, {8, "Reverse Loop"},
};

static constexpr ControlRow cycleRows[] = {
    number(StartFrame, LeftNumber, 21, labelWidth, "Start Frame", 0, 1, 10),
    number(TotalFrames, LeftNumber, 57, labelWidth, "Total Frames", 100, 1, 10).within(1, 1e6),
    check(ShowBefore, Left, 84, "Show before Start frame", true),
    caption(Right, 3, "Change every"),
    menu(ChangeEvery, Right, 21, changeChoices),
    caption(Right, 39, "Sequence"),
    menu(Sequence, Right, 57, sequenceChoices),
    number(RandomSeed, RightNumber, 85, labelWidth, "Random Seed", 0, 1, 10),
};

// ---- Primitives. Labels follow the kind.

static constexpr Choice primitiveChoices[] = {
    {1, "Sphere"}, {2, "Plane"}, {3, "Cube"},        {4, "Cylinder"},
    {5, "Cone"},   {6, "Torus"}, {7, "Pyramid (3)"}, {8, "Pyramid (4)"},
};

static constexpr ControlRow face(int i, const char* text)
{
    return check(PrimitiveFace + i, Right, 5 + 20 * i, text, true).sized(110, 16);
}

static constexpr ControlRow primitiveRows[] = {
    menu(PrimitiveMenu, Left, 5, primitiveChoices),
    slide(PrimitiveSize, Left, 27, "Size 1", 1, 1000, 100),
    slide(PrimitiveSize + 1, Left, 63, "Size 2", 1, 1000, 100),
    slide(PrimitiveSize + 2, Left, 99, "Size 3", 1, 1000, 100),
    line(Middle, 5, 1, 123),
    face(0, "Face 1"),
    face(1, "Face 2"),
    face(2, "Face 3"),
    face(3, "Face 4"),
    face(4, "Face 5"),
    face(5, "Face 6"),
};

// ---- Flags

static constexpr Choice directionChoices[] = {{1, "Right"}, {2, "Left"}};
static constexpr Choice sizeChoices[] = {{1, "Small"}, {2, "Medium"}, {3, "Large"}, {4, "Huge"}};
static constexpr Choice edgeChoices[] = {{2, "Left"},           {3, "Right"},          {4, "Top"},      {5, "Bottom"},
                                         {6, "Left And Right"}, {7, "Top And Bottom"}, {8, "All Sides"}};
static constexpr Choice pointChoices[] = {{1, "None"},
                                          {2, "All Edge Points"},
                                          {3, "Corners Only"},
                                          {4, "Corners And One Center"},
                                          {5, "Corners And Two Centers"},
                                          {6, "Two Centers"}};
static constexpr Choice capChoices[] = {{1, "None"}, {2, "Ball"}, {3, "Cube"}};
static constexpr Choice clothChoices[] = {{1, "Stiff Flag"}, {2, "Loose Flag"}, {3, "Limp Flag"}, {4, "Rubbery Flag"}};

// Wide enough for the longest choice. The line between the columns makes room.
static constexpr int Lock = 148, lockWidth = 156;

static constexpr ControlRow flagRows[] = {
    slide(FlagWidth, Left, 10, "Width", 1, 200, 64),
    slide(FlagHeight, Left, 48, "Height", 1, 200, 48),
    caption(Left, 90, "Meshing Direction"),
    menu(MeshDirection, Left, 109, directionChoices).sized(127),
    slide(HorizontalMeshes, Left, 133, "Horiz Mesh Count", 2, 50, 21),
    slide(VerticalMeshes, Left, 169, "Vert Mesh Count", 2, 50, 21),
    line(Lock - 6, 5, 1, 198),
    menu(QuickSize, Right, 16, sizeChoices, "Quick Size"),
    outline(159, 10, 145, 28),
    caption(Lock, 45, "Lock Edges"),
    menu(LockEdges, Lock, 60, edgeChoices).sized(lockWidth),
    caption(Lock, 84, "Lock Points"),
    menu(LockPoints, Lock, 99, pointChoices).sized(lockWidth),
    caption(Right, 126, "Flag Alignment"),
    number(FlagNudge, RightNumber, 141, labelWidth, "Nudge X", 0, 1, 10),
    number(FlagNudge + 1, RightNumber, 161, labelWidth, "Nudge Y", 0, 1, 10),
    number(FlagNudge + 2, RightNumber, 181, labelWidth, "Nudge Z", 0, 1, 10),
};

static constexpr ControlRow poleRows[] = {
    check(ShowPole, Left, 5, "Show Flag Pole", true),
    slide(PoleLength, Left, 30, "Pole Length", 0, 500, 100),
    slide(PoleRadius, Left, 89, "Pole Radius", 0, 10, 5).rounded(1),
    slide(PivotOffset, Left, 148, "Pivot Offset", -500, 500, 50),
    line(Middle, 5, 1, 176),
    check(ShowCaps, Right, 5, "Show End Caps", true),
    caption(Right, 26, "Top Cap And Style"),
    menu(TopCap, Right, 46, capChoices),
    slide(TopCapScale, Right, 70, "Cap Scale", 0, 500, 200),
    caption(Right, 104, "Bottom Cap And Style"),
    menu(BottomCap, Right, 124, capChoices),
    slide(BottomCapScale, Right, 148, "Cap Scale", 0, 500, 200),
};

static constexpr ControlRow clothRows[] = {
    menu(ClothPresets, Left, 10, clothChoices, "Cloth Presets"),
    number(ClothStretch, LeftNumber, 36, labelWidth, "Cloth Stretch", 1, 0.1, 1).within(0, 100),
    number(ClothBend, LeftNumber, 56, labelWidth, "Cloth Bend", 1, 1, 10).within(0, 100),
    number(ClothShear, LeftNumber, 76, labelWidth, "Cloth Shear", 1, 1, 10).within(0, 100),
    number(ClothWeight, RightNumber, 36, labelWidth, "Cloth Weight", 1, 0.1, 0.2).within(0, 5),
    number(ClothConform, RightNumber, 56, labelWidth, "Cloth Conform", 7, 1, 10).within(0, 100),
    number(AirFriction, RightNumber, 76, labelWidth, "Air Friction", 5, 1, 10).within(0, 100),
};

static constexpr ControlRow environmentRows[] = {
    slide(PreRoll, Left, 10, "Pre-Roll (seconds)", 0, 10, 4).rounded(1).sized(149, 28),
    slide(SlowMotion, Left, 51, "Slow-Motion", 1, 200, 100).sized(149, 28),
    line(Middle, 5, 1, 74),
    slide(WindVariation, Right, 10, "Wind Variation", -10, 10, 0).rounded(1),
    check(RelativeForces, Right, 44, "Use Relative Forces"),
    check(SelfCollision, Right, 64, "Prevent Self-Collision"),
};

// ---- Groups

namespace
{

struct Pane {
    const char* title;
    int height;
    bool isOpen;
    std::span<const ControlRow> rows, moreRows = {};
};

constexpr Pane info{"Info", 150, false, infoRows}, infoWithMeshing{"Info", 223, false, infoRows, meshingRows},
    smoothness{"Object Smoothness", 57, false, smoothnessRows},
    bevels{"Extrude and Bevel Settings", 284, true, bevelRows};

constexpr Pane primitivePanes[] = {info, smoothness, {"Primitive Settings", 150, true, primitiveRows}};
constexpr Pane modelPanes[] = {info};
constexpr Pane extrudedPanes[] = {infoWithMeshing, smoothness, bevels};
constexpr Pane cyclePanes[] = {infoWithMeshing, smoothness, bevels, {"Layer Cycling Settings", 124, true, cycleRows}};
constexpr Pane flagPanes[] = {info,
                              {"Flagpole Smoothness", 57, false, smoothnessRows},
                              {"Flag Settings", 223, true, flagRows},
                              {"Flag Pole", 202, true, poleRows},
                              {"Cloth Settings", 117, true, clothRows},
                              {"Environmental Settings", 104, true, environmentRows}};

constexpr std::span<const Pane> panesOf[] = {primitivePanes, modelPanes, extrudedPanes,
                                             extrudedPanes,  cyclePanes, flagPanes}; // by ObjectKind

}

PaneGroup::PaneGroup(ObjectKind kind, qvWindow* parent, int x, int y)
{
    for (const Pane& pane : panesOf[int(kind)]) {
        const qvRect frame(x, y, x + paneWidth, y + pane.height);
        m_panes.push_back(std::make_unique<qvTwirlyPane>(frame, parent, PaneToggled, pane.title, pane.isOpen));
        controls.add(*m_panes.back(), pane.rows);
        controls.add(*m_panes.back(), pane.moreRows);
    }
}

void PaneGroup::show()
{
    for (const auto& pane : m_panes)
        pane->show();
}

void PaneGroup::hide()
{
    for (const auto& pane : m_panes)
        pane->hide();
}

int PaneGroup::stack()
{
    int y = m_panes[0]->frameRect().top();
    for (const auto& pane : m_panes) {
        pane->moveToY(y);
        y = pane->frameRect().bottom() + paneGap;
    }
    return y;
}
