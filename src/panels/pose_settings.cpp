#include "panels/pose_settings.h"

#include "anim/anim_pose.h"
#include "anim/seeds.h"
#include "panels/segment_settings.h"
#include "ui/direction.h"
#include "ui/slider.h"

#include <cmath>

using S = AnimPoseSettings;

// ---- Shapes

namespace
{

struct ShapeLook {
    int first, last; // distributions
    SliderLook size, parameter, range;
    double rangeEnd = 0; // another value than the range's start: the slider has two
    bool isCylinder = false;

    bool isLogarithmic() const { return size.isUsed() && !isCylinder; }
    bool hasRange() const { return rangeEnd != 0; }
};

constexpr SliderLook unused{""}, hidden{nullptr};
constexpr ShapeLook shapes[] = {
    {S::NoDistribution, S::NoDistribution, unused, unused, unused}, // and all that aren't listed
    {S::HorizontalLine,
     S::VerticalLine,
     {"Size", 100, 1000, 100},
     {"Num Lines", 1, 10, 1, 0},
     {"Line Spacing", 0, 1000, 500}},
    {S::CircleX, S::Square, {"Size", 100, 1000, 100}, {"Shape", -500, 500}, {"Range", -360, 360}, 360},
    {S::CylinderWrap, S::CylinderWrap, {"Bend", -100, 100, 25}, hidden, hidden, 0, true},
};

}

static const ShapeLook& lookOf(const S& settings)
{
    for (const ShapeLook& look : shapes)
        if (look.first <= settings.distributeType && settings.distributeType <= look.last)
            return look;
    return shapes[0];
}

// Shapes that share their controls keep the values.
static void chooseShape(AnimPose& pose, double shape)
{
    S& s = pose.settings;
    const ShapeLook& before = lookOf(s);
    s.distributeType = int(shape);
    const ShapeLook& after = lookOf(s);
    if (&before == &after || !after.size.isUsed())
        return;
    s.distributeSize = after.size.start;
    s.distributeParam1 = after.parameter.start;
    s.distributeParam2 = after.range.start;
    if (after.hasRange())
        s.distributeParam2b = after.rangeEnd;
    if (after.isCylinder) {
        s.distributeMenu1 = S::HorizontalBend;
        s.distributeCheck1 = true;
    }
}

static void showShape(Controls& controls, const S& settings)
{
    const ShapeLook& look = lookOf(settings);
    showSlider(controls, ShapeSize, look.size);
    showSlider(controls, ShapeParameter, look.parameter);
    showSlider(controls, ShapeRange, look.range);
    if (auto* size = controls.find<qvSlider>(ShapeSize)) {
        size->setLogScale(look.isLogarithmic());
        size->setLimits(look.size.low, look.size.high);
        size->setLimitsEnabled(look.isCylinder);
    }
    if (auto* range = controls.find<qvSlider>(ShapeRange)) {
        range->setTwoValues(look.hasRange());
        range->setMaxSpan(look.hasRange() ? look.rangeEnd : -1);
    }
    for (const int id : {int(BendDirection), int(AroundCylinder), int(RotateAroundCaption), int(CylinderCenterCaption)})
        controls.setVisible(id, look.isCylinder);
}

// ---- Shuffling

static constexpr int noShuffle = Shuffle + 2, mixAll = noShuffle + 5; // items of the menu

static double shuffleItem(AnimPose& pose)
{
    const int type = pose.settings.shuffleType;
    return type == 0 ? noShuffle : type > 0 && type < 6 ? noShuffle - 1 + type : mixAll;
}

static void chooseShuffle(AnimPose& pose, double item)
{
    pose.settings.shuffleType = item == noShuffle ? 0 : item == mixAll ? -1 : int(item) - noShuffle + 1;
    pose.settings.shuffleSeed = freshSeed();
}

static void setRandomize(AnimPose& pose, double distance)
{
    pose.settings.randomizeDistance = distance;
    pose.settings.randomizeSeed = freshSeed();
}

// ---- The move

static void setDirection(S& settings, const BallAngles& angles)
{
    settings.moveDirection[0] = angles.elevation;
    settings.moveDirection[1] = angles.azimuth;
    settings.moveDirectionVector = ballDirection(angles);
}

static BallAngles directionOf(const AnimPose& pose)
{
    return {pose.settings.moveDirection[0], pose.settings.moveDirection[1]};
}

static Vec3 moveOf(const AnimPose& pose)
{
    return ballDirection(directionOf(pose)) * pose.settings.moveDistance;
}

template <double Vec3::*Axis>
static Setting<AnimPose> moveSetting(int id)
{
    return {id, [](AnimPose& pose) { return moveOf(pose).*Axis; },
            [](AnimPose& pose, double value) {
                Vec3 move = moveOf(pose);
                move.*Axis = value;
                pose.settings.moveDistance = length(move);
                setDirection(pose.settings, ballAngles({-move.x, move.y, move.z}));
            }};
}

static constexpr struct {
    int button;
    BallAngles angles;
} moveButtons[] = {{MoveUp, {90, 0}},     {MoveLeft, {0, 90}},   {MoveDown, {-90, 0}},
                   {MoveRight, {0, -90}}, {MoveForward, {0, 0}}, {MoveForward, {0, 180}}};

void setMoveDirection(AnimPose& pose, int button, bool backwards)
{
    for (const auto& row : moveButtons)
        if (row.button == button && (row.angles.azimuth == 180) == backwards)
            setDirection(pose.settings, row.angles);
}

static void showMove(Controls& controls, const AnimPose& pose)
{
    const bool inAxes = pose.settings.moveXYZ;
    controls.setVisible(MoveDistance, !inAxes);
    controls.setVisible(MoveDirection, !inAxes);
    for (int axis = 0; axis < 3; axis++)
        controls.setVisible(MoveX + axis, inAxes);

    const BallAngles shown = directionOf(pose);
    const auto isShown = [&](const BallAngles& angles) {
        return shown.elevation == angles.elevation && wrapDegrees(shown.azimuth) == wrapDegrees(angles.azimuth);
    };
    for (const auto& row : moveButtons)
        controls.show(row.button, false);
    for (const auto& [button, angles] : moveButtons)
        if (auto* picture = controls.find<qvPictureButton>(button); picture && isShown(angles)) {
            controls.show(button, true);
            if (button == MoveForward)
                picture->setLatchedPicture(angles.azimuth ? 1066 : 1052);
        }
}

// ---- All of it

template <auto Field>
static Setting<AnimPose> arranged(int id)
{
    return fieldSetting<&AnimPose::settings, Field>(id);
}

template <Vec3 S::*Field, double Vec3::*Axis>
static Setting<AnimPose> axisSetting(int id)
{
    return {id, [](AnimPose& pose) { return pose.settings.*Field.*Axis; },
            [](AnimPose& pose, double value) { pose.settings.*Field.*Axis = value; }};
}

template <Vec3 S::*Field>
static void addAxes(std::vector<Setting<AnimPose>>& out, int id)
{
    out.push_back(axisSetting<Field, &Vec3::x>(id));
    out.push_back(axisSetting<Field, &Vec3::y>(id + nextField));
    out.push_back(axisSetting<Field, &Vec3::z>(id + 2 * nextField));
}

static std::vector<Setting<AnimPose>> allSettings()
{
    std::vector<Setting<AnimPose>> all{
        arranged<&S::moveToCenter>(StartAtCenter),
        arranged<&S::spread>(Spread),
        {Shuffle, shuffleItem, chooseShuffle},
        {Distribute, [](AnimPose& pose) { return double(pose.settings.distributeType); }, chooseShape},
        arranged<&S::distributeSize>(ShapeSize),
        arranged<&S::distributeParam1>(ShapeParameter),
        arranged<&S::distributeParam2>(ShapeRange),
        arranged<&S::distributeParam2b>(ShapeRange + nextField),
        arranged<&S::distributeMenu1>(BendDirection),
        arranged<&S::distributeCheck1>(AroundCylinder),
        {Randomize, [](AnimPose& pose) { return pose.settings.randomizeDistance; }, setRandomize},
        arranged<&S::moveXYZ>(MoveXYZ),
        moveSetting<&Vec3::x>(MoveX),
        moveSetting<&Vec3::y>(MoveX + 1),
        moveSetting<&Vec3::z>(MoveX + 2),
        arranged<&S::moveDistance>(MoveDistance),
        {MoveDirection, [](AnimPose& pose) { return directionOf(pose).elevation; },
         [](AnimPose& pose, double elevation) {
             setDirection(pose.settings, {elevation, directionOf(pose).azimuth});
         }},
        {MoveDirection + nextField, [](AnimPose& pose) { return directionOf(pose).azimuth; },
         [](AnimPose& pose, double azimuth) {
             setDirection(pose.settings, {directionOf(pose).elevation, azimuth});
         }},
    };
    addAxes<&S::localScale>(all, LocalScale);
    addAxes<&S::globalScale>(all, GlobalScale);
    addAxes<&S::globalCenterRotation>(all, CommonRotation);
    addAxes<&S::localCenterRotation>(all, LocalRotation);
    addActionSettings(all);
    addVisibilitySettings(all);
    return withTwins(all);
}

std::span<const Setting<AnimPose>> poseSettings()
{
    static const std::vector<Setting<AnimPose>> all = allSettings();
    return all;
}

void showPose(Controls& controls, AnimPose& pose)
{
    showShape(controls, pose.settings);
    showMove(controls, pose);
    showAction(controls, pose.action, PoseDuration);
    showVisibility(controls, pose.vis, PoseVisibilityDuration);
    controls.fill(pose, poseSettings()); // last: ranges limit the values
}
