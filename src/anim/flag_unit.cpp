#include "anim/flag_unit.h"

#include <algorithm>

static void limit(int& value, int low, int high)
{
    value = std::clamp(value, low, high);
}
static void limit(double& value, double low, double high)
{
    value = std::clamp(value, low, high);
}
static void limitChoice(int& value, int count)
{
    value = value >= 1 && value <= count ? value : 1;
}

FlagUnit FlagUnit::usable() const
{
    constexpr double largest = 100000;
    FlagUnit unit = *this;
    for (double* size : {&unit.width, &unit.height})
        limit(*size, 0.01, largest);
    for (double* size :
         {&unit.flagpoleLength, &unit.flagpoleRadius, &unit.flagpoleTopCapScale, &unit.flagpoleBottomCapScale})
        limit(*size, 0, largest);
    for (double* offset : {&unit.flagNudge.x, &unit.flagNudge.y, &unit.flagNudge.z})
        limit(*offset, -largest, largest);
    for (double* percent : {&unit.stretch, &unit.bend, &unit.shear, &unit.airFriction})
        limit(*percent, 0, 100);
    limit(unit.mass, 0.01, 1000);
    limit(unit.windVariation, -1000, 1000);
    limit(unit.sloMo, 0.01, 2);
    for (int* count : {&unit.nu, &unit.nv})
        limit(*count, 2, 50);
    limit(unit.accuracySteps, 0, 100);
    limit(unit.preRollFrames, 0, 3000);
    limitChoice(unit.meshType, MeshLeft);
    limitChoice(unit.lockEdge, LockAllSides);
    limitChoice(unit.lockPoints, Thirds);
    limitChoice(unit.flagpoleTopCapStyle, CubeCap);
    limitChoice(unit.flagpoleBottomCapStyle, CubeCap);
    return unit;
}

// ---- Text

template <String FlagUnit::*Text>
static SettingLine textLine(const char* keyword)
{
    return {keyword,
            [](CommandIO& io, CommandEnabler& unit) {
                return readValue<const char*>(io, [&](const char* text) { static_cast<FlagUnit&>(unit).*Text = text; });
            },
            [](CommandIO& io, const char* keyword, const CommandEnabler& unit) {
                const String& text = static_cast<const FlagUnit&>(unit).*Text;
                return io.print("%s \"%s\"\n", keyword, Escaped(text.cStr()).text);
            }};
}

std::span<const SettingLine> FlagUnit::lines()
{
    using F = FlagUnit;
    static const SettingLine table[] = {
        textLine<&F::name>("Name"),
        settingLine<&F::width>("Width"),
        settingLine<&F::height>("Height"),
        settingLine<&F::meshType>("MeshType"),
        settingLine<&F::nu>("Nu"),
        settingLine<&F::nv>("Nv"),
        settingLine<&F::lockEdge>("LockEdge"),
        settingLine<&F::lockPoints>("LockPoints"),
        settingLine<&F::flagNudge>("FlagNudge"),
        settingLine<&F::showFlagpole>("ShowFlagpole"),
        settingLine<&F::flagpoleLength>("FlagpoleLength"),
        settingLine<&F::flagpoleRadius>("FlagpoleRadius"),
        settingLine<&F::showFlagpoleCap>("ShowFlagpoleCap"),
        settingLine<&F::flagpoleTopCapStyle>("FlagpoleTopCapStyle"),
        settingLine<&F::flagpoleTopCapScale>("FlagpoleTopCapScale"),
        settingLine<&F::flagpoleBottomCapStyle>("FlagpoleBottomCapStyle"),
        settingLine<&F::flagpoleBottomCapScale>("FlagpoleBottomCapScale"),
        settingLine<&F::stretch>("Stretch"),
        settingLine<&F::bend>("Bend"),
        settingLine<&F::shear>("Shear"),
        settingLine<&F::mass>("Mass"),
        settingLine<&F::accuracySteps>("AccuracySteps"),
        settingLine<&F::airFriction>("AirFriction"),
        settingLine<&F::preRollTime>("PreRollTime"),
        settingLine<&F::preRollFrames>("PreRollFrames"),
        settingLine<&F::sloMo>("SloMo"),
        settingLine<&F::windVariation>("WindVariation"),
        settingLine<&F::useLocalForces>("UseLocalForces"),
        settingLine<&F::selfCollision>("SelfCollision"),
        settingLine<&F::frameRate>("FrameRate"),
        textLine<&F::flagpolePicture>("FlagpolePicture"),
    };
    return table;
}

int FlagUnit::openBlock(CommandIO& io)
{
    char name[64];
    if (io.readToken(name, sizeof name) || std::strcmp(name, className()))
        return -1;
    io.pushBlock(this);
    return 0;
}

// ---- Quick sizes

void quickSizeFlag(int size, int lockEdge, double& width, double& height, double poleLength, double& radius,
                   Vec3& nudge)
{
    static constexpr double sides[] = {0.2, 0.35, 0.5, 0.9}, nudges[] = {0.35, 0.3, 0.2, 0}; // in lengths of the pole
    using F = FlagUnit;
    if (size < 1 || size > 4 || lockEdge <= F::LockNone || lockEdge > F::LockAllSides)
        return;
    const bool level = lockEdge == F::LockTop || lockEdge == F::LockBottom || lockEdge == F::LockTopBottom;
    const bool upright = !level && lockEdge != F::LockAllSides;
    double &along = level ? width : height, &across = level ? height : width;
    const double side = poleLength * sides[size - 1];
    across *= side / std::max(along, 0.01);
    along = side;
    radius = poleLength / 100;
    nudge = {0, upright ? poleLength * nudges[size - 1] : 0, 0};
}
