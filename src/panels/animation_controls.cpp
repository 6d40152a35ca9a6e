#include "panels/animation_controls.h"

#include "anim/anim_settings.h"
#include "timeline/animation_colors.h"

using namespace kit;

// ---- Choices

static constexpr Choice shuffles[] = {{10184, "None"},  {10185, "Mix 2"}, {10186, "Mix 3"},
                                      {10187, "Mix 4"}, {10188, "Mix 5"}, {10189, "Mix It Up"}};
static constexpr Choice shapes[] = {{AnimPoseSettings::NoDistribution, "None"},
                                    {AnimPoseSettings::HorizontalLine, "Horizontal Line"},
                                    {AnimPoseSettings::VerticalLine, "Vertical Line"},
                                    {AnimPoseSettings::CircleX, "Circle X"},
                                    {AnimPoseSettings::CircleY, "Circle Y"},
                                    {AnimPoseSettings::CircleZ, "Circle Z"},
                                    {AnimPoseSettings::Square, "Square"},
                                    {AnimPoseSettings::CylinderWrap, "Cylinder Wrap"}};
static constexpr Choice bends[] = {{AnimPoseSettings::HorizontalBend, "Horizontal Bend"},
                                   {AnimPoseSettings::VerticalBend, "Vertical Bend"}};
static constexpr Choice poseActions[] = {{AnimPathAction::PoseHoldStill, "Hold Still"},
                                         {AnimPathAction::PoseRollUp, "Title Roll Up"},
                                         {AnimPathAction::PoseRollDown, "Title Roll Down"},
                                         {AnimPathAction::PoseCrawlRight, "Title Crawl Right"},
                                         {AnimPathAction::PoseCrawlLeft, "Title Crawl Left"},
                                         {AnimPathAction::PosePitchX, "Pitch X"},
                                         {AnimPathAction::PoseSpinY, "Spin Y"},
                                         {AnimPathAction::PoseRollZ, "Roll Z"},
                                         {AnimPathAction::PoseFreeTumble, "Free Tumble"},
                                         {AnimPathAction::PoseOffset, "Offset"},
                                         {AnimPathAction::PoseFreeOffset, "Free Offset"},
                                         {AnimPathAction::PoseFreeOffsetTumble, "Free Offset w/ Tumble"},
                                         {AnimPathAction::PoseFreeArches, "Free Arches"}};
static constexpr Choice pathActions[] = {
    {AnimPathAction::NoAction, "None"},          {AnimPathAction::PitchX, "Pitch X"},
    {AnimPathAction::SpinY, "Spin Y"},           {AnimPathAction::RollZ, "Roll Z"},
    {AnimPathAction::FreeTumble, "Free Tumble"}, {AnimPathAction::Follow2D, "Follow 2D"},
    {AnimPathAction::Follow3D, "Follow 3D"},     {AnimPathAction::Follow3DRollZ, "Follow 3D w/ Roll Z"},
    {AnimPathAction::FaceCamera, "Face Camera"}, {AnimPathAction::Offset, "Offset"},
    {AnimPathAction::FreeOffset, "Free Offset"}, {AnimPathAction::FreeOffsetTumble, "Free Offset w/ Tumble"}};
static constexpr Choice faces[] = {{AnimPathAction::Front, "Front"}, {AnimPathAction::Back, "Back"},
                                   {AnimPathAction::Top, "Top"},     {AnimPathAction::Bottom, "Bottom"},
                                   {AnimPathAction::Left, "Left"},   {AnimPathAction::Right, "Right"}};
static constexpr Choice poseVisibilities[] = {
    {10253, "Visible"}, {10254, "Invisible"}, {10255, "Fade On"}, {10256, "Fade Off"}};
static constexpr Choice pathVisibilities[] = {
    {10174, "Visible"}, {10175, "Invisible"}, {10176, "Fade On"}, {10177, "Fade Off"}};
static constexpr Choice cascadeOrders[] = {{AnimSequenceParams::Birth, "Birth Order"},
                                           {AnimSequenceParams::ReverseBirth, "Reverse Birth"},
                                           {AnimSequenceParams::Random, "Random"},
                                           {AnimSequenceParams::Selection, "Selection Order"},
                                           {AnimSequenceParams::ReverseSelection, "Reverse Selection"},
                                           {AnimSequenceParams::TopToBottom, "Top to Bottom"},
                                           {AnimSequenceParams::BottomToTop, "Bottom to Top"},
                                           {AnimSequenceParams::LeftToRight, "Left to Right"},
                                           {AnimSequenceParams::RightToLeft, "Right to Left"}};
static constexpr Choice spreadStyles[] = {
    {AnimPath::SameForAll, "Same For All"},       {AnimPath::Rising, "Even Spread"},
    {AnimPath::Falling, "Reverse Spread"},        {AnimPath::Alternating, "Two Point Spread"},
    {AnimPath::ThreeSteps, "Three Point Spread"}, {AnimPath::RandomSpread, "Random Spread"}};

// ---- Rows alike

static constexpr unsigned twoValues = ControlRow::TwoValues, unlinked = ControlRow::Unlinked, grip = ControlRow::Grip;
static constexpr unsigned holds = ControlRow::HoldsPlayback, withField = ControlRow::WithField;

static constexpr ControlRow amount(int id, int x, int y, const char* text, double low, double high, double start)
{
    return slider(id, x, y, text, low, high, start).sized(130, 28).rounded(1).with(holds);
}
static constexpr ControlRow percent(int id, int x, int y, const char* text, double start = 0)
{
    return amount(id, x, y, text, 0, 100, start);
}
static constexpr ControlRow wide(const ControlRow& row)
{
    return row.sized(140, 28);
}
static constexpr ControlRow easy(const ControlRow& row)
{
    return row.sized(120, 28).without(withField);
}
static ControlRow titleMenu(int id, int x, int y, const char* text, const qvColor& color)
{
    return menu(id, x, y, {}, text).sized(130, 16).on(color);
}
static ControlRow choiceMenu(int id, int x, int y, const char* text, std::span<const Choice> choices,
                             const qvColor& color, int width = 130)
{
    return menu(id, x, y, choices, text).sized(width, 16).on(color).with(ControlRow::ShowsChoice | holds);
}
static ControlRow heading(int x, const char* text, int width, const qvColor& color)
{
    return caption(x, 0, text).sized(width, 14).on(color);
}
static constexpr ControlRow textLines(int id, int x, int y, int width, int height, const char* text)
{
    return caption(x, y, text).sized(width, height).named(id);
}
static constexpr ControlRow action(int id, int x, int y, const char* text)
{
    return button(id, x, y, text).sized(100, 17);
}
static constexpr ControlRow knob(int id, int x, int y, const char* text, double secondStart = 0)
{
    return {.kind = ControlRow::Knob,
            .id = id,
            .x = x,
            .y = y,
            .text = text,
            .flags = withField | holds,
            .secondStart = secondStart};
}
static constexpr ControlRow turn(int id, int x, int y, int width, int labelWidth, const char* text)
{
    return {.kind = ControlRow::Rotation,
            .id = id,
            .x = x,
            .y = y,
            .width = width,
            .text = text,
            .flags = withField | holds,
            .labelWidth = labelWidth};
}
static constexpr ControlRow scale(int id, int x, int y, const char* text)
{
    return {
        .kind = ControlRow::Scale, .id = id, .x = x, .y = y, .text = text, .start = 100, .flags = withField | holds};
}
static constexpr ControlRow upright(int x)
{
    return line(x, 15, 2, advancedPaneHeight - 15);
}
static constexpr ControlRow pressedTab(int id, int x, int picture)
{
    ControlRow row = pictureButton(id, x, 0, picture, picture + 1);
    row.start = 1;
    return row;
}
static ControlRow engraved(int x, const qvColor& color)
{
    return line(x, 4, 1, easyPaneHeight - 8).on(color);
}

// ---- Panes

static const ControlRow modes[] = {
    radio(EasyMode, 5, 0, "Easy").sized(50),
    radio(AdvancedMode, 60, 0, "Advanced").sized(80),
};
const std::span<const ControlRow> animationModes = modes;

static const ControlRow mainRows[] = {
    textLines(SegmentCaption, 5, 0, 100, 30, "Segment\rTime").with(ControlRow::Centered),
    caption(5, 36, "Start").sized(32),
    field(FirstFrame, 38, 35, 65).with(ControlRow::AllowsEmpty),
    caption(5, 56, "End").sized(32),
    field(LastFrame, 38, 55, 65).with(ControlRow::AllowsEmpty),
    action(ResetTweaks, 5, 80, "Reset Tweaks"),
    action(ResetPose, 5, 100, "Reset Pose"),
    action(ResetTransition, 5, 100, "Reset Transition"),
    action(ResetAll, 5, 120, "Reset All"),
};

static const ControlRow convertRows[] = {
    textLines(0, 5, 0, 600, 30,
              "This track needs to be converted to the new animation format in order to edit it.\rConversion may cause "
              "slight changes in position."),
    action(ConvertTrack, 5, 33, "Convert Track"),
};

static const ControlRow objectPoseRows[] = {
    heading(5, "     Pose Positioning", 590, objectPoseColor),
    titleMenu(PosePresets, 5, 15, "Pose Presets", objectPoseColor),
    check(StartAtCenter, 5, 36, "Start At Center").with(holds),
    amount(Spread, 5, 56, "Bunch/Spread", -200, 300, 0),
    percent(Randomize, 5, 86, "Randomize"),
    choiceMenu(Shuffle, 5, 118, "Shuffle", shuffles, objectPoseColor),
    upright(137),
    choiceMenu(Distribute, 140, 15, "Distribute", shapes, objectPoseColor),
    amount(ShapeSize, 140, 36, "", 100, 1000, 100),
    percent(ShapeParameter, 140, 66, "", 50),
    menu(BendDirection, 140, 66, bends).sized(130, 16).on(objectPoseColor).with(holds),
    check(AroundCylinder, 140, 90, "", true).with(holds),
    textLines(RotateAroundCaption, 160, 85, 100, 13, "Rotate Around"),
    textLines(CylinderCenterCaption, 160, 98, 100, 13, "Cylinder Center"),
    amount(ShapeRange, 140, 96, "", 1, 10, 1).with(unlinked | grip),
    upright(270),
    scale(GlobalScale, 272, 15, "Global Scale"),
    scale(LocalScale, 272, 117, "Local Scale"),
    upright(392),
    turn(CommonRotation, 394, 15, 105, 48, "Rotate\rAround\rCommon\rCenter"),
    turn(LocalRotation, 499, 15, 100, 44, "Rotate\rAround\rLocal\rCenters"),
    caption(394, 146, "Move").sized(35),
    check(MoveXYZ, 434, 145, "XYZ").with(holds),
    amount(MoveDistance, 394, 165, "", 0, 2000, 0),
    {.kind = ControlRow::Direction, .id = MoveDirection, .x = 545, .y = 150, .flags = twoValues},
    number(MoveX, 404, 166, 10, "X", 0, 1, 10).sized(40),
    number(MoveX + 1, 472, 166, 10, "Y", 0, 1, 10).sized(40),
    number(MoveX + 2, 540, 166, 10, "Z", 0, 1, 10).sized(40),
    upright(600),
    heading(604, "   Pose Actions", 229, objectPoseColor),
    titleMenu(PoseActionPresets, 604, 14, "Pose Action Presets", objectPoseColor),
};

// The two tabs of a pose or a transition, each with the buttons for both. The first picture is that of the first tab.
static std::vector<ControlRow> actionTab(int pressedButton, int picture, int duration,
                                         std::initializer_list<ControlRow> menus)
{
    std::vector<ControlRow> rows{
        pressedTab(pressedButton, 0, picture),
        pictureButton(pressedButton + 1, 62, 0, picture + 2, picture + 3),
        percent(duration, 5, 61, "Duration").sized(215, 28).with(twoValues | grip),
        knob(duration + 1, 5, 121, "Rotation"),
        percent(duration + 2, 5, 91, "").sized(215, 28),
        amount(duration + 3, 5, 121, "Offset Y", -500, 500, 0).sized(215, 28),
        amount(duration + 4, 5, 151, "Offset X", -500, 500, 0).sized(215, 28),
        check(duration + 5, 5, 97, "Use Common Center").with(holds),
    };
    rows.insert(rows.end(), menus);
    return rows;
}

static std::vector<ControlRow> visibilityTab(int otherButton, int picture, int menuId, int duration,
                                             std::span<const Choice> choices, const qvColor& color)
{
    return {
        pictureButton(otherButton, 0, 0, picture, picture + 1),
        pressedTab(otherButton + 1, 62, picture + 2),
        menu(menuId, 5, 41, choices).sized(130, 16).on(color).with(holds),
        percent(duration, 5, 61, "Duration").sized(215, 28).with(twoValues),
    };
}

static const std::vector<ControlRow>
    poseActionRows = actionTab(PoseActionTabButton, 1182, PoseDuration,
                               {titleMenu(Grouping, 5, 21, "Pose Grouping", objectPoseColor),
                                choiceMenu(PoseAction, 5, 41, "Action", poseActions, objectPoseColor, 150)}),
    poseVisibilityRows =
        visibilityTab(ToPoseAction, 1182, PoseVisibility, PoseVisibilityDuration, poseVisibilities, objectPoseColor),
    pathActionRows = actionTab(PathActionTabButton, 1188, PathDuration,
                               {choiceMenu(PathAction, 5, 21, "Action", pathActions, objectTransitionColor, 150),
                                menu(Face, 5, 41, faces, "Face").sized(130, 16).on(objectTransitionColor).with(holds)}),
    pathVisibilityRows = visibilityTab(ToPathAction, 1188, PathVisibility, PathVisibilityDuration, pathVisibilities,
                                       objectTransitionColor);

static const char cameraTip[] = "Use the tools in the Scene Preview window to set camera poses.";

static const ControlRow cameraPoseRows[] = {
    heading(5, "     Pose Positioning", 590, cameraPoseColor),
    caption(5, 20, cameraTip).sized(400),
    upright(600),
    heading(604, "", 229, cameraPoseColor),
};

static const ControlRow objectTransitionRows[] = {
    heading(5, "   Timing", 270, objectTransitionColor),
    titleMenu(TransitionPresets, 5, 15, "Transition Presets", objectTransitionColor),
    check(MinimizeRotations, 5, 36, "Minimize Rotations").with(holds),
    titleMenu(Grouping, 5, 56, "Transition Grouping", objectTransitionColor),
    choiceMenu(CascadeOrder, 5, 76, "Cascade Order", cascadeOrders, objectTransitionColor),
    percent(Cascade, 5, 96, "Cascade", 100),
    check(KeyframeBased, 5, 128, "Keyframe-Based").with(holds),
    upright(137),
    percent(Ease, 140, 15, "Ease").with(twoValues),
    percent(EaseAmount, 140, 45, "Ease Amount"),
    percent(StartGaps, 140, 75, "Start Gaps"),
    percent(EndGaps, 140, 105, "End Gaps"),
    amount(ClumpSize, 140, 135, "Clump Size", 0, 25, 0).rounded(0),
    upright(277),
    heading(285, "   Paths", 310, objectTransitionColor),
    choiceMenu(ArchStyle, 285, 15, "Arch Styles", spreadStyles, objectTransitionColor),
    wide(percent(Arch, 285, 36, "Arch")).with(unlinked | grip),
    wide(percent(StartSmoothing, 285, 36, "Start Smoothing", 100)),
    wide(amount(ArchCenter, 285, 66, "Arch Center", -100, 100, 0)),
    wide(percent(EndSmoothing, 285, 66, "End Smoothing", 100)),
    wide(amount(OvershootStart, 285, 96, "Overshoot Start", 0, 360, 0)),
    wide(amount(FlattenStart, 285, 126, "Flatten Start", 0, 200, 0)),
    wide(amount(Twist, 285, 156, "Twist", 0, 360, 0)),
    choiceMenu(ArchDirectionStyle, 440, 15, "Direction Styles", spreadStyles, objectTransitionColor),
    knob(ArchDirection, 440, 36, "Arch Direction", 360),
    wide(amount(OvershootEnd, 440, 96, "Overshoot End", 0, 360, 0)),
    wide(amount(FlattenEnd, 440, 126, "Flatten End", 0, 200, 0)),
    upright(600),
    heading(604, "   Path Actions", 229, objectTransitionColor),
    titleMenu(PathActionPresets, 604, 14, "Path Action Presets", objectTransitionColor),
};

static const ControlRow cameraTransitionRows[] = {
    heading(5, "   Camera Timing", 140, cameraTransitionColor),
    heading(155, "   Camera Path", 140, cameraTransitionColor),
    wide(percent(CameraEase, 5, 20, "Ease")).with(twoValues),
    wide(percent(CameraEaseAmount, 5, 50, "Ease Amount")),
    wide(percent(CameraStartSmoothing, 155, 20, "Start Smoothing", 100)),
    wide(percent(CameraEndSmoothing, 155, 50, "End Smoothing", 100)),
};

static const ControlRow easyPoseRows[] = {
    action(ResetPose, 5, 19, "Reset Pose"),
    engraved(109, animEngraveDark),
    engraved(110, animEngraveLight),
    easy(amount(EasySpread, 115, 12, "Bunch/Spread", -200, 300, 0)),
    easy(percent(EasyRandomize, 245, 12, "Randomize")),
    choiceMenu(EasyShuffle, 375, 19, "Shuffle", shuffles, objectPoseColor, 110),
    engraved(489, animEngraveDark),
    engraved(490, animEngraveLight),
    textLines(0, 495, 1, 44, 54, "Rotate\rAround\rLocal\rCenters"),
    turn(EasyLocalRotation, 539, -3, 60, 0, "").sized(60, 61).without(withField),
    engraved(604, animEngraveDark),
    engraved(605, animEngraveLight),
    amount(EasyMoveDistance, 610, 12, "Move", 0, 2000, 0),
    pictureButton(MoveUp, 755, 16, 1044, 1045),
    pictureButton(MoveLeft, 781, 16, 1046, 1055),
    pictureButton(MoveDown, 807, 16, 1056, 1057),
    pictureButton(MoveRight, 833, 16, 1058, 1059),
    pictureButton(MoveForward, 859, 16, 1051, 1052),
};

static const ControlRow easyCameraPoseRows[] = {caption(115, 20, cameraTip).sized(400)};

static const ControlRow easyTransitionRows[] = {
    action(ResetTransition, 5, 19, "Reset Transition"),
    engraved(109, animEngraveDark),
    engraved(110, animEngraveLight),
    easy(percent(EasyEase, 115, 12, "Ease")).with(twoValues),
    easy(percent(EasyCascade, 245, 12, "Cascade", 100)),
    choiceMenu(EasyCascadeOrder, 375, 19, "Cascade Order", cascadeOrders, objectTransitionColor),
    engraved(509, animEngraveDark),
    engraved(510, animEngraveLight),
    easy(percent(EasyArch, 515, 12, "Arch")).with(unlinked),
    easy(percent(EasyStartSmoothing, 515, 12, "Start Smoothing", 100)),
    knob(EasyArchDirection, 645, -2, "Arch Direction", 360).without(withField),
    easy(percent(EasyEndSmoothing, 645, 12, "End Smoothing", 100)),
};

static constexpr AnimationPaneRow whole(int height, std::span<const ControlRow> rows)
{
    return {-1, 0, animationModesHeight, animationPanelWidth, height, rows};
}
static constexpr AnimationPaneRow beside(std::span<const ControlRow> rows) // the left column
{
    return {MainPane, 110, 0, 835, advancedPaneHeight, rows};
}
static constexpr AnimationPaneRow tab(int parent, std::span<const ControlRow> rows)
{
    return {parent, 604, 31, 229, advancedPaneHeight - 31, rows};
}

const AnimationPaneRow animationPanes[AnimationPaneCount] = {
    whole(advancedPaneHeight, mainRows),
    beside(convertRows),
    beside(objectPoseRows),
    tab(ObjectPosePane, poseActionRows),
    tab(ObjectPosePane, poseVisibilityRows),
    beside(cameraPoseRows),
    beside(objectTransitionRows),
    tab(ObjectTransitionPane, pathActionRows),
    tab(ObjectTransitionPane, pathVisibilityRows),
    beside(cameraTransitionRows),
    whole(easyPaneHeight, convertRows),
    whole(easyPaneHeight, easyPoseRows),
    whole(easyPaneHeight, easyCameraPoseRows),
    whole(easyPaneHeight, easyTransitionRows),
};
