#include "panels/transition_settings.h"

#include "anim/anim_track.h"
#include "anim/anim_transition.h"
#include "panels/segment_settings.h"
#include "scene/scene.h"
#include "ui/direction_knob.h"
#include "ui/slider.h"

#include <utility>

using Transition = AnimTransition;

// The user can choose the order of the selection only while there is one; reversed, the order that is kept turns round.
static void chooseOrder(Transition& t, double item)
{
    const int order = t.sequence.launchType = int(item);
    if (order == AnimSequenceParams::Random)
        t.sequence.launchSeed = 1; // asks for a new one
    if (order != AnimSequenceParams::Selection && order != AnimSequenceParams::ReverseSelection)
        return;
    if (t.track.scene()->selectionCount())
        t.fillLaunchOrder();
    else if (order == AnimSequenceParams::ReverseSelection)
        t.reverseLaunchOrder();
}

// ---- The path. Its angles turn the other way than those of the knob.

static void chooseArchStyle(Transition& t, double style)
{
    AnimPath& path = t.path;
    const int before = std::exchange(path.bowAmountStyle, int(style));
    if (before == AnimPath::SameForAll && path.bowAmountStyle != before)
        path.bowAmount2 = path.bowAmount + 20;
    path.renewStyleSeeds(true, false);
}

static void chooseDirectionStyle(Transition& t, double style)
{
    AnimPath& path = t.path;
    const int before = std::exchange(path.bowDirectionStyle, int(style));
    if (before == AnimPath::SameForAll && path.bowDirectionStyle != before)
        path.bowDirection2 = path.bowDirection - 90;
    path.renewStyleSeeds(false, true);
}

template <float AnimPath::*Field>
static Setting<Transition> angleSetting(int id)
{
    return {id, [](Transition& t) { return t.path.*Field ? -double(t.path.*Field) : 0; },
            [](Transition& t, double angle) { t.path.*Field = float(-angle); }};
}

// ---- The ease

static double easeEnd(Transition& t)
{
    return 100.0 - t.sequence.endEase;
}

static void setEaseEnd(Transition& t, double end)
{
    t.sequence.endEase = 100 - int(std::clamp(end, -1e9, 1e9));
}

// The easy pane has no slider for the amount, and without one an ease does nothing.
template <auto Set>
static void easeInFull(Transition& t, double value)
{
    Set(t, value);
    if (!t.sequence.easeAmount)
        t.sequence.easeAmount = 100;
}

// ---- All of it

template <auto Record, auto Field>
static Setting<Transition> of(int id)
{
    return fieldSetting<Record, Field>(id);
}

static std::vector<Setting<Transition>> allSettings()
{
    using Q = AnimSequenceParams;
    using P = AnimPath;
    constexpr auto sequence = &Transition::sequence;
    constexpr auto path = &Transition::path;
    std::vector<Setting<Transition>> all{
        of<sequence, &Q::minimizeRotations>(MinimizeRotations),
        {CascadeOrder, [](Transition& t) { return double(t.sequence.launchType); }, chooseOrder},
        of<sequence, &Q::overlap>(Cascade),
        of<sequence, &Q::startGaps>(StartGaps),
        of<sequence, &Q::endGaps>(EndGaps),
        of<sequence, &Q::clumps>(ClumpSize),
        of<sequence, &Q::startEase>(Ease),
        {Ease + nextField, easeEnd, setEaseEnd},
        {EasyEase, RecordField<sequence, &Q::startEase>::get, easeInFull<RecordField<sequence, &Q::startEase>::set>},
        {EasyEase + nextField, easeEnd, easeInFull<setEaseEnd>},
        of<sequence, &Q::easeAmount>(EaseAmount),
        {KeyframeBased, [](Transition& t) { return double(t.doAutoSmooth); },
         [](Transition& t, double on) { t.doAutoSmooth = on; }},
        of<&Transition::smoothing, &AnimSmoothingParams::startSmooth>(StartSmoothing),
        of<&Transition::smoothing, &AnimSmoothingParams::endSmooth>(EndSmoothing),
        of<path, &P::bowAmount>(Arch),
        of<path, &P::bowAmount2>(Arch + nextField),
        {ArchStyle, [](Transition& t) { return double(t.path.bowAmountStyle); }, chooseArchStyle},
        of<path, &P::bowCenter>(ArchCenter),
        angleSetting<&P::bowDirection>(ArchDirection),
        angleSetting<&P::bowDirection2>(ArchDirection + nextField),
        {ArchDirectionStyle, [](Transition& t) { return double(t.path.bowDirectionStyle); }, chooseDirectionStyle},
        of<path, &P::startOvershoot>(OvershootStart),
        of<path, &P::endOvershoot>(OvershootEnd),
        of<path, &P::startPinch>(FlattenStart),
        of<path, &P::endPinch>(FlattenEnd),
        of<path, &P::twist>(Twist),
        of<&Transition::action, &AnimPathAction::faceValue>(Face),
    };
    addActionSettings(all);
    addVisibilitySettings(all);
    return withTwins(all);
}

std::span<const Setting<Transition>> transitionSettings()
{
    static const std::vector<Setting<Transition>> all = allSettings();
    return all;
}

void showTransition(Controls& controls, Transition& transition)
{
    const bool isSmooth = transition.doAutoSmooth;
    for (const int id : {StartSmoothing, EndSmoothing, EasyStartSmoothing, EasyEndSmoothing})
        controls.setVisible(id, isSmooth);
    for (const int id : {Arch, ArchStyle, ArchCenter, ArchDirection, ArchDirectionStyle, OvershootStart, OvershootEnd,
                         FlattenStart, FlattenEnd, Twist, EasyArch, EasyArchDirection})
        controls.setVisible(id, !isSmooth);
    const bool hasOrder = !isSmooth || !transition.isCameraSegment();
    controls.setVisible(EasyCascade, hasOrder);
    controls.setVisible(EasyCascadeOrder, hasOrder);
    for (const int id : {Arch, EasyArch})
        if (auto* arch = controls.find<qvSlider>(id))
            arch->setTwoValues(transition.path.bowAmountStyle != AnimPath::SameForAll);
    for (const int id : {ArchDirection, EasyArchDirection})
        if (auto* direction = controls.find<qvDirectionKnob>(id))
            direction->setHasSecondAngle(transition.path.bowDirectionStyle != AnimPath::SameForAll);
    controls.enable(MinimizeRotations, transition.action.actionType == AnimPathAction::NoAction);
    showAction(controls, transition.action, PathDuration);
    showVisibility(controls, transition.vis, PathVisibilityDuration);
    controls.fill(transition, transitionSettings());
}
