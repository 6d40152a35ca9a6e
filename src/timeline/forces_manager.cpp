#include "timeline/forces_manager.h"

#include "anim/anim_globals.h"
#include "core/random_values.h"
#include "document/scene_manager.h"
#include "scene/keywords.h"
#include "scene/scene.h"

#include <algorithm>

double VolmoForcesManager::windSpeedAt(double frame) const
{
    if (m_wind.empty() || frame < 0)
        return windSpeed;
    const auto next = std::upper_bound(m_wind.begin(), m_wind.end(), frame,
                                       [](double wanted, const WindKey& key) { return wanted < key.frame; });
    if (next == m_wind.begin())
        return next->speed;
    const WindKey& last = next[-1];
    if (next == m_wind.end())
        return last.speed;
    return last.speed + (frame - last.frame) / (next->frame - last.frame) * (next->speed - last.speed);
}

// ---- Gusts: the wind rises or falls from its usual speed, and comes back in a straight line.

namespace
{

struct Gusts {
    double speed, swing;      // at most this much faster or slower
    double away, back;        // change in a second
    double shortest, longest; // seconds
};

}

static constexpr int firstGustyPreset = 2;
static constexpr Gusts gustyPresets[] = {
    {6, 4, 2, 4, 2, 6},    {5, 4, 1, 1, 4, 8},  {10, 7, 3, 5, 2, 6},    {10, 4, 1, 3, 4, 8},
    {14, 10, 10, 6, 1, 2}, {16, 6, 4, 4, 2, 4}, {20, 15, 20, 20, 1, 4}, {20, 8, 10, 10, 3, 5},
};

static void seedWind(unsigned seed)
{
    randomFromSeed(seed ? int(-seed) : 1000000000); // 0 would go on from the last number drawn
}

void VolmoForcesManager::setWindSpeedPreset(int preset, int lastFrame, double framesPerSecond)
{
    currentWindSpeedPreset = preset;
    m_lastFrame = lastFrame;
    m_framesPerSecond = framesPerSecond;
    m_wind.clear();
    if (preset < firstGustyPreset || preset - firstGustyPreset >= int(std::size(gustyPresets)))
        return;
    const Gusts& gusts = gustyPresets[preset - firstGustyPreset];
    const double rate = std::clamp(framesPerSecond, 1.0, 1000.0);
    lastFrame = std::min(lastFrame, 1000000); // files may hold any number

    seedWind(windGeneratorSeed);
    const auto draw = [] { return double(randomFromSeed(0)); };
    double speed = gusts.speed;
    m_wind.push_back({0, speed});
    bool isGust = draw() <= 0.5;
    for (int frame = 0; frame <= lastFrame; frame++, isGust = !isGust) {
        if (!isGust) { // a frame between two gusts
            draw();
            continue;
        }
        const bool rises = draw() >= 0.5;
        const int end = frame + int((gusts.shortest + draw() * (gusts.longest - gusts.shortest)) * rate);
        const double limit = gusts.speed + (rises ? gusts.swing : -gusts.swing);
        for (; frame < end; frame++) {
            const double wayBack = (end - frame) * gusts.back / rate;
            if (rises ? speed - wayBack >= gusts.speed : speed + wayBack <= gusts.speed) {
                m_wind.push_back({frame, speed}); // just in time to be back at the end
                speed = gusts.speed;
                break;
            }
            if (speed == limit)
                continue;
            speed = rises ? std::min(speed + gusts.away / rate, limit) : std::max(speed - gusts.away / rate, limit);
            if (speed == limit)
                m_wind.push_back({frame, speed});
        }
        frame = end;
        m_wind.push_back({frame, speed});
    }
}

void VolmoForcesManager::fitGusts(int lastFrame, double framesPerSecond)
{
    if (hasGusts() && (lastFrame != m_lastFrame || framesPerSecond != m_framesPerSecond))
        setWindSpeedPreset(currentWindSpeedPreset, lastFrame, framesPerSecond);
}

// ---- Text

int VolmoForcesManager::write(CommandIO& io)
{
    io.printNumbers("WindSpeed", windSpeed);
    io.printNumbers("WindDirAngle", windDirAngle);
    io.printNumbers("WindDirElevation", windDirElevation);
    io.printNumbers("Gravity", gravity);
    io.print("WindGeneratorSeed %u\n", windGeneratorSeed); // before the preset, which makes the gusts anew
    return io.print("CurrentWindSpeedPreset %d\n", currentWindSpeedPreset);
}

static int readPreset(CommandIO& io, CommandEnabler& forces)
{
    return readValue<int>(io, [&](int preset) {
        const AnimGlobals* time = currentScene() ? currentScene()->animGlobals() : nullptr;
        static_cast<VolmoForcesManager&>(forces).setWindSpeedPreset(preset, time ? time->frameEnd() : 0,
                                                                    time ? time->framesPerSecond() : 30);
    });
}

Registry& VolmoForcesManager::keywordTable()
{
    using Forces = VolmoForcesManager;
    static Registry& table = newKeywordTable({
        {"CurrentWindSpeedPreset", readPreset},
        {"WindSpeed", setting<&Forces::windSpeed>},
        {"WindDirAngle", setting<&Forces::windDirAngle>},
        {"WindDirElevation", setting<&Forces::windDirElevation>},
        {"Gravity", setting<&Forces::gravity>},
        {"WindGeneratorSeed",
         [](CommandIO& io, CommandEnabler& forces) {
             return io.readULong(static_cast<Forces&>(forces).windGeneratorSeed);
         }},
        {"end", endBlock},
    });
    return table;
}
