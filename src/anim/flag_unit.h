// The settings of a cloth flag and its pole, as the panel shows them. Lengths are in units of the scene.
//
// Files may hold any values: they stay as they are, and whoever builds a flag takes usable().
#pragma once

#include "anim/setting_record.h"
#include "core/text.h"

class FlagUnit : public SettingRecord<FlagUnit>
{
public:
    enum MeshType { MeshRight = 1, MeshLeft = 2 }; // how the cells are cut into triangles
    enum LockEdge {                                // the edges that the poles hold
        LockNone = 1,
        LockLeft,
        LockRight,
        LockTop,
        LockBottom,
        LockLeftRight,
        LockTopBottom,
        LockAllSides
    };
    enum LockPoints { // which points of a locked edge are held
        NoPoints = 1,
        AllPoints,
        Corners,
        CornersAndCentre,
        CornersAndThirds,
        Thirds
    };
    enum CapStyle { NoCap = 1, BallCap, CubeCap };

    String name = "FlagCluster";
    double width = 64, height = 48;
    int meshType = MeshRight;
    int nu = 21, nv = 21; // points across and up
    int lockEdge = LockLeft, lockPoints = CornersAndCentre;
    Vec3 flagNudge{0, 24, 0}; // moves the cloth along its poles

    bool showFlagpole = true;
    double flagpoleLength = 100, flagpoleRadius = 1;
    bool showFlagpoleCap = true;
    int flagpoleTopCapStyle = BallCap, flagpoleBottomCapStyle = NoCap;
    double flagpoleTopCapScale = 2, flagpoleBottomCapScale = 2; // in radii of the pole
    String flagpolePicture;                                     // kept for the files that have one

    double stretch = 1, bend = 1, shear = 1; // how far the cloth gives way, 0 to 100
    double mass = 1;
    int accuracySteps = 7;
    double airFriction = 5;      // percent of the speed lost in a thirtieth of a second
    double preRollTime = 4;      // seconds, as shown; what counts are the frames
    int preRollFrames = 120;     // simulated before the timeline begins
    double sloMo = 1;            // 0.5: half as fast
    double windVariation = 0;    // added to the wind's speed, so that flags differ
    bool useLocalForces = false; // wind and weight turn with the flag
    int selfCollision = 1;       // 1 off, 2 on
    double frameRate = 30;       // for the panel: frames of pre-roll to a second

    // The point that the flag is turned about lies so far below the pole's middle. Saved with the flag's placement.
    const Vec3& pivotOffset() const { return m_pivotOffset; }
    void setPivotOffset(double x, double y, double z) { m_pivotOffset = {x, y, z}; }

    FlagUnit usable() const; // with every value within its limits

    static std::span<const SettingLine> lines();
    const char* className() const override { return "FlagUnit"; }
    int openBlock(CommandIO& io); // for "begin" in what holds a unit: -1 for another class

private:
    Vec3 m_pivotOffset{0, 50, 0};
};

// Fits the cloth to its pole: 1 small, 2 medium, 3 large, 4 huge. The side along the pole becomes a share of the pole's
// length, the ratio of the sides stays. Other sizes, and a flag without locked edges, change nothing.
void quickSizeFlag(int size, int lockEdge, double& width, double& height, double poleLength, double& radius,
                   Vec3& nudge);
