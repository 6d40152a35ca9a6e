// Wind and gravity, for cloth. Scenes and preferences store them.
#pragma once

#include "core/command_io.h"

#include <vector>

class VolmoForcesManager : public CommandEnabler
{
public:
    double windSpeedAt(double frame) const; // below 0: the constant speed
    // Preset 0 and 1: the constant speed; 2 to 9: gusts up to that frame, the same ones for the same seed.
    void setWindSpeedPreset(int preset, int lastFrame, double framesPerSecond);
    void fitGusts(int lastFrame, double framesPerSecond); // the same ones, when the scene's time may have changed
    bool hasGusts() const { return !m_wind.empty(); }

    int currentWindSpeedPreset = 1;
    double windSpeed = 11;
    double windDirAngle = -85;   // degrees
    double windDirElevation = 5; // degrees
    double gravity = 9.8;
    unsigned windGeneratorSeed = 0;

    int write(CommandIO& io) override;
    Registry& keywordTable() override;
    const char* className() const override { return "VolmoForcesManager"; }

private:
    struct WindKey {
        int frame;
        double speed;
    };
    std::vector<WindKey> m_wind; // by frame; empty: the constant speed
    int m_lastFrame = 0;         // for which they were made
    double m_framesPerSecond = 0;
};
