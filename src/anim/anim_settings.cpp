#include "anim/anim_settings.h"

#include "anim/seeds.h"

#include <algorithm>

double percentWindow(double share, double startTime, double endTime)
{
    const double percent = 100 * share;
    if (endTime <= startTime)
        return percent >= endTime;
    return std::clamp((percent - startTime) / (endTime - startTime), 0.0, 1.0);
}

// ---- Texts

static int readDirection(CommandIO& io, CommandEnabler& record)
{
    Vec2 angles;
    if (!io.readVec2(angles)) {
        double(&direction)[2] = static_cast<AnimPoseSettings&>(record).moveDirection;
        direction[0] = angles.x, direction[1] = angles.y;
    }
    return 0;
}
static int writeDirection(CommandIO& io, const char* keyword, const CommandEnabler& record)
{
    const double(&direction)[2] = static_cast<const AnimPoseSettings&>(record).moveDirection;
    return io.printNumbers(keyword, direction[0], direction[1]);
}

// The line of a field of R, which is called like its keyword
#define FIELD(name) settingLine<&R::name>(#name)

std::span<const SettingLine> AnimPoseSettings::lines()
{
    using R = AnimPoseSettings;
    static const SettingLine table[] = {
        FIELD(moveToCenter),         FIELD(spread),
        FIELD(shuffleType),          FIELD(shuffleSeed),
        FIELD(distributeType),       FIELD(distributeSize),
        FIELD(distributeParam1),     FIELD(distributeParam2),
        FIELD(distributeParam2b),    FIELD(distributeMenu1),
        FIELD(distributeCheck1),     FIELD(randomizeDistance),
        FIELD(randomizeSeed),        FIELD(moveXYZ),
        FIELD(moveDistance),         {"moveDirection", readDirection, writeDirection},
        FIELD(moveDirectionVector),  FIELD(localScale),
        FIELD(globalScale),          FIELD(localCenterRotation),
        FIELD(globalCenterRotation),
    };
    return table;
}

std::span<const SettingLine> AnimPathAction::lines()
{
    using R = AnimPathAction;
    static const SettingLine table[] = {
        FIELD(actionType), FIELD(startTime), FIELD(endTime),         FIELD(amount1),   FIELD(amount2),
        FIELD(amount3),    FIELD(amount4),   FIELD(useCommonCenter), FIELD(faceValue), FIELD(randomSeed),
    };
    return table;
}

std::span<const SettingLine> AnimVis::lines()
{
    using R = AnimVis;
    static const SettingLine table[] = {FIELD(visType), FIELD(startTime), FIELD(endTime)};
    return table;
}

std::span<const SettingLine> AnimSequenceParams::lines()
{
    using R = AnimSequenceParams;
    static const SettingLine table[] = {
        FIELD(minimizeRotations), FIELD(launchType), FIELD(launchSeed), FIELD(overlap), FIELD(startGaps),
        FIELD(endGaps),           FIELD(clumps),     FIELD(startEase),  FIELD(endEase), FIELD(easeAmount),
    };
    return table;
}

std::span<const SettingLine> AnimSmoothingParams::lines()
{
    using R = AnimSmoothingParams;
    static const SettingLine table[] = {FIELD(startSmooth), FIELD(endSmooth)};
    return table;
}

std::span<const SettingLine> AnimPath::lines()
{
    using R = AnimPath;
    static const SettingLine table[] = {
        FIELD(bowAmount),     FIELD(bowAmount2),       FIELD(bowAmountStyle),    FIELD(bowCenter),
        FIELD(bowDirection),  FIELD(bowDirection2),    FIELD(bowDirectionStyle), FIELD(startOvershoot),
        FIELD(endOvershoot),  FIELD(startPinch),       FIELD(endPinch),          FIELD(twist),
        FIELD(bowAmountSeed), FIELD(bowDirectionSeed),
    };
    return table;
}

// ---- AnimPathAction, AnimVis

void AnimPathAction::copyFrom(const AnimPathAction& other)
{
    const int seed = other.randomSeed ? other.randomSeed : randomSeed;
    *this = other;
    randomSeed = seed == 1 ? freshSeed() : seed;
}

double AnimVis::opacity(double share) const
{
    switch (visType) {
    case Invisible:
        return 0;
    case FadeOn:
        return percentWindow(share, startTime, endTime);
    case FadeOff:
        return 1 - percentWindow(share, startTime, endTime);
    default:
        return 1;
    }
}

// ---- AnimPath

void AnimPath::shape(float& amount, float& amount2, int& amountStyle, float& center, float& direction,
                     float& direction2, int& directionStyle, float& overshootStart, float& overshootEnd,
                     float& pinchStart, float& pinchEnd, float& twistAngle) const
{
    amount = bowAmount, amount2 = bowAmount2, amountStyle = bowAmountStyle;
    center = bowCenter;
    direction = bowDirection, direction2 = bowDirection2, directionStyle = bowDirectionStyle;
    overshootStart = startOvershoot, overshootEnd = endOvershoot;
    pinchStart = startPinch, pinchEnd = endPinch;
    twistAngle = twist;
}

void AnimPath::setShape(float amount, float amount2, int amountStyle, float center, float direction, float direction2,
                        int directionStyle, float overshootStart, float overshootEnd, float pinchStart, float pinchEnd,
                        float twistAngle)
{
    bowAmount = amount, bowAmount2 = amount2, bowAmountStyle = amountStyle;
    bowCenter = center;
    bowDirection = direction, bowDirection2 = direction2, bowDirectionStyle = directionStyle;
    startOvershoot = overshootStart, endOvershoot = overshootEnd;
    startPinch = pinchStart, endPinch = pinchEnd;
    twist = twistAngle;
}

// The value of object i of n.
static double styleValue(int style, double v1, double v2, int seed, int i, int n)
{
    const double steps = std::max(n - 1, 1);
    switch (style) {
    case AnimPath::Rising:
        return v1 + (v2 - v1) * i / steps;
    case AnimPath::Falling:
        return v1 + (v2 - v1) * (n - 1 - i) / steps;
    case AnimPath::Alternating:
        return i % 2 ? v2 : v1;
    case AnimPath::ThreeSteps:
        return v1 + (v2 - v1) * (i % 3) / 2;
    case AnimPath::RandomSpread:
        return v1 + (v2 - v1) * unitRandom(seed, i);
    default:
        return v1;
    }
}

void AnimPath::renewStyleSeeds(bool amount, bool direction, int count)
{
    const struct {
        bool renew;
        int style;
        int& seed;
        double v1, v2;
        Array<double>& values;
    } sides[] = {
        {amount, bowAmountStyle, bowAmountSeed, bowAmount, bowAmount2, m_amounts},
        {direction, bowDirectionStyle, bowDirectionSeed, bowDirection, bowDirection2, m_directions},
    };
    for (const auto& [renew, style, seed, v1, v2, values] : sides) {
        if (renew && style == RandomSpread)
            seed = 0;
        if (count < 0)
            continue;
        if (!seed && style == RandomSpread)
            seed = freshSeed();
        values.setCount(count);
        for (int i = 0; i < count; i++)
            values[i] = count == 1 ? v1 : styleValue(style, v1, v2, seed, i, count);
    }
}
