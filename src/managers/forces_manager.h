// Wind and gravity, for cloth. Scenes and preferences store them.
#pragma once

#include "core/command_io.h"

class VolmoForcesManager : public CommandEnabler
{
public:
    virtual double windSpeedAt(double frame) const = 0; // below 0: the constant speed
    // Preset 0 and 1: the constant speed; 2 to 9: gusts up to that frame, the same ones for the same seed.
    virtual void setWindSpeedPreset(int preset, int lastFrame, double framesPerSecond) = 0;

    int currentWindSpeedPreset = 1;
    double windSpeed = 11;
    double windDirAngle = -85;   // degrees
    double windDirElevation = 5; // degrees
    double gravity = 9.8;
    unsigned windGeneratorSeed = 0;
};
