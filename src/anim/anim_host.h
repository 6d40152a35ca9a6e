// What the animation asks of the application. Without one the values below hold.
#pragma once

class AnimHost
{
public:
    virtual ~AnimHost() = default;

    // The wind, for cloth
    virtual double windSpeedAt(int /*frame*/) { return 11; }
    virtual double windDirAngle() { return -85; }   // degrees
    virtual double windDirElevation() { return 5; } // degrees
    virtual double gravity() { return 9.8; }
    virtual bool simulationOn() { return true; }

    virtual bool isCameraOffline() { return false; } // the tracks leave the cameras alone
};

AnimHost& animHost();
void setAnimHost(AnimHost* host); // null: the values above. Not owned.
