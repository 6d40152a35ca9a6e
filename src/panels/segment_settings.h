// What poses and transitions have in common in the animation controls: how their records become settings, their action
// and their visibility.
#pragma once

#include "anim/anim_settings.h"
#include "panels/animation_controls.h"

#include <algorithm>

class AnimPose;

// ---- A field of a segment's record. Whole numbers lose what stands behind the point.

template <auto Record, auto Field>
struct RecordField;
template <class Segment, class Settings, Settings Segment::*Record, class Owner, class Value, Value Owner::*Field>
struct RecordField<Record, Field> {
    using Setting = ::Setting<Segment>;
    static double get(Segment& segment) { return double(segment.*Record.*Field); }
    static void set(Segment& segment, double value)
    {
        constexpr double limit = 1e9; // anything can be typed
        segment.*Record.*Field = Value(std::clamp(value, -limit, limit));
    }
};
template <auto Record, auto Field>
typename RecordField<Record, Field>::Setting fieldSetting(int id)
{
    return {id, RecordField<Record, Field>::get, RecordField<Record, Field>::set};
}

// The same settings for the controls of the other panes that show them, too
template <class Segment>
std::vector<Setting<Segment>> withTwins(std::vector<Setting<Segment>> settings)
{
    for (size_t i = 0, count = settings.size(); i < count; i++)
        for (const auto& [control, advanced] : animationTwins)
            if ((settings[i].id - advanced) % nextField == 0)
                settings.push_back({settings[i].id - advanced + control, settings[i].get, settings[i].set});
    return settings;
}

// ---- Sliders whose meaning depends on a choice

struct SliderLook {
    const char* text; // null: the slider is hidden; empty: it means nothing now
    double low = 0, high = 100;
    double start = 0; // what a new choice sets
    int decimals = 1;

    bool isUsed() const { return text && *text; }
    bool hasRangeOf(const SliderLook& other) const { return low == other.low && high == other.high; }
};
void showSlider(Controls& controls, int id, const SliderLook& look);

// ---- The action. Its controls follow each other: duration, rotation, amount, offset Y, offset X, common centre.

void chooseAction(AnimPathAction& action, int type); // what both actions have stays, and the rest starts anew
double actionAngle(const AnimPathAction& action);
double& actionAmount(AnimPathAction& action);
void showAction(Controls& controls, const AnimPathAction& action, int duration);
void showVisibility(Controls& controls, const AnimVis& vis, int duration);

template <class Segment>
void addActionSettings(std::vector<Setting<Segment>>& out)
{
    constexpr bool isPose = std::is_same_v<Segment, AnimPose>;
    constexpr int menu = isPose ? PoseAction : PathAction, duration = isPose ? PoseDuration : PathDuration;
    constexpr auto action = &Segment::action;
    using A = AnimPathAction;
    const auto type = [](Segment& s) -> double {
        return isPose && s.action.actionType == A::NoAction ? int(A::PoseHoldStill) : s.action.actionType;
    };
    out.insert(out.end(), {
                              {menu, type, [](Segment& s, double item) { chooseAction(s.action, int(item)); }},
                              fieldSetting<action, &A::startTime>(duration),
                              fieldSetting<action, &A::endTime>(duration + nextField),
                              {duration + 1, [](Segment& s) { return actionAngle(s.action); },
                               [](Segment& s, double angle) { s.action.amount1 = angle; }},
                              {duration + 2, [](Segment& s) { return actionAmount(s.action); },
                               [](Segment& s, double amount) { actionAmount(s.action) = amount; }},
                              fieldSetting<action, &A::amount3>(duration + 3),
                              fieldSetting<action, &A::amount4>(duration + 4),
                              fieldSetting<action, &A::useCommonCenter>(duration + 5),
                          });
}

template <class Segment>
void addVisibilitySettings(std::vector<Setting<Segment>>& out)
{
    constexpr bool isPose = std::is_same_v<Segment, AnimPose>;
    constexpr int menu = isPose ? PoseVisibility : PathVisibility, firstItem = menu + 1;
    constexpr int duration = isPose ? PoseVisibilityDuration : PathVisibilityDuration;
    out.insert(out.end(), {
                              {menu, [](Segment& s) { return double(firstItem + s.vis.visType); },
                               [](Segment& s, double item) { s.vis.visType = int(item) - firstItem; }},
                              fieldSetting<&Segment::vis, &AnimVis::startTime>(duration),
                              fieldSetting<&Segment::vis, &AnimVis::endTime>(duration + nextField),
                          });
}
