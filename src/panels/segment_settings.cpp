#include "panels/segment_settings.h"

#include "ui/slider.h"

void showSlider(Controls& controls, int id, const SliderLook& look)
{
    auto* slider = controls.find<qvSlider>(id);
    if (!slider)
        return;
    controls.setVisible(id, look.text);
    controls.enable(id, look.isUsed());
    controls.showText(id, look.text ? look.text : "");
    slider->setRange(look.low, look.high, look.decimals);
}

// ---- Actions

namespace
{

enum ActionPart : unsigned { Angle = 1, CommonCentre = 2, Offsets = 4, Faces = 8, Duration = 16 };

struct ActionLook {
    int first, last; // types
    SliderLook amount;
    unsigned parts;
};

using A = AnimPathAction;
constexpr SliderLook noAmount{""}, hidden{nullptr}, banking{"Banking", 0, 100, 100},
    distance{"Maximum Distance", -500, 500}, rate{"Rate", 0, 1000}, offset{"Offset Z", -500, 500};
constexpr ActionLook actions[] = {
    {A::NoAction, A::NoAction, noAmount, 0}, // and all that aren't listed
    {A::PitchX, A::FreeTumble, hidden, Duration | Angle | CommonCentre},
    {A::Follow2D, A::Follow3D, banking, Duration | Faces},
    {A::Follow3DRollZ, A::Follow3DRollZ, banking, Duration | Faces | Angle},
    {A::FaceCamera, A::FaceCamera, noAmount, Duration},
    {A::Offset, A::Offset, offset, Duration | Offsets},
    {A::FreeOffset, A::FreeOffset, distance, Duration},
    {A::FreeOffsetTumble, A::FreeOffsetTumble, distance, Duration | Angle},

    {A::PoseRollUp, A::PoseCrawlLeft, rate, Duration},
    {A::PosePitchX, A::PoseFreeTumble, hidden, Duration | Angle | CommonCentre},
    {A::PoseOffset, A::PoseOffset, offset, Duration | Offsets},
    {A::PoseFreeOffset, A::PoseFreeOffset, distance, Duration},
    {A::PoseFreeOffsetTumble, A::PoseFreeArches, distance, Duration | Angle},
};

const ActionLook& lookOf(int type)
{
    for (const ActionLook& look : actions)
        if (look.first <= type && type <= look.last)
            return look;
    return actions[0];
}

}

double& actionAmount(AnimPathAction& action)
{
    const bool isTitle = action.actionType >= A::PoseRollUp && action.actionType <= A::PoseCrawlLeft;
    return isTitle ? action.amount1 : action.amount2;
}

double actionAngle(const AnimPathAction& action)
{
    return lookOf(action.actionType).parts & Angle ? action.amount1 : 0;
}

void chooseAction(AnimPathAction& action, int type)
{
    const ActionLook &before = lookOf(action.actionType), &after = lookOf(type);
    const unsigned common = before.parts & after.parts;
    AnimPathAction chosen;
    chosen.actionType = type;
    chosen.startTime = action.startTime;
    chosen.endTime = action.endTime;
    if (common & Angle)
        chosen.amount1 = action.amount1;
    if (common & CommonCentre)
        chosen.useCommonCenter = action.useCommonCenter;
    if (common & Faces)
        chosen.faceValue = action.faceValue;
    if (common & Offsets) {
        chosen.amount3 = action.amount3;
        chosen.amount4 = action.amount4;
    }
    if (after.amount.isUsed())
        actionAmount(chosen) = before.amount.isUsed() && before.amount.hasRangeOf(after.amount) ? actionAmount(action)
                                                                                                : after.amount.start;
    chosen.randomSeed = 1; // a new one
    action.copyFrom(chosen);
}

void showAction(Controls& controls, const AnimPathAction& action, int duration)
{
    const ActionLook& look = lookOf(action.actionType);
    const int angle = duration + 1, amount = duration + 2, offsetY = duration + 3, offsetX = duration + 4;
    const int commonCentre = duration + 5;
    controls.enable(duration, look.parts & Duration);
    controls.setVisible(angle, !(look.parts & Offsets));
    controls.enable(angle, look.parts & Angle);
    showSlider(controls, amount, look.amount);
    controls.setVisible(offsetY, look.parts & Offsets);
    controls.setVisible(offsetX, look.parts & Offsets);
    controls.setVisible(commonCentre, look.parts & CommonCentre);
    controls.enable(Face, look.parts & Faces);
}

void showVisibility(Controls& controls, const AnimVis& vis, int duration)
{
    controls.enable(duration, vis.visType == AnimVis::FadeOn || vis.visType == AnimVis::FadeOff);
}
