// The settings of poses and transitions, as the panel shows them. Each record is saved as a block of its own, and alone
// in preset files.
//
// The numbers of menu choices are those of the menu items; texts hold them too, so they stay.
#pragma once

#include "anim/setting_record.h"
#include "core/array.h"

// How far a part of a segment, from startTime to endTime percent, has come at a share of the whole. 0 to 1.
double percentWindow(double share, double startTime, double endTime);

// How a pose arranges its objects.
class AnimPoseSettings : public SettingRecord<AnimPoseSettings>
{
public:
    enum Distribution {
        NoDistribution = 10191,
        HorizontalLine,
        VerticalLine,
        CircleX,
        CircleY,
        CircleZ,
        Square,
        CylinderWrap = 10201
    };
    enum Bend { VerticalBend = 10207, HorizontalBend = 10208 };

    bool moveToCenter = false;
    double spread = 0;   // percent
    int shuffleType = 0; // 0, 1 none; 2 to 5 in blocks of that many; all others everything
    int shuffleSeed = 1;
    int distributeType = NoDistribution; // others than those above are kept and arrange nothing
    double distributeSize = 100;         // percent
    double distributeParam1 = 50, distributeParam2 = 1, distributeParam2b = 100; // see pose_arrangement.cpp
    int distributeMenu1 = HorizontalBend;
    bool distributeCheck1 = true; // the common rotation is about the cylinder's axis
    double randomizeDistance = 0;
    int randomizeSeed = 1;
    bool moveXYZ = false; // the panel shows the move as three numbers
    double moveDistance = 0;
    double moveDirection[2] = {0, 0};  // angles of the direction control: elevation and azimuth
    Vec3 moveDirectionVector{0, 0, 1}; // the same as a unit vector
    Vec3 localScale{100, 100, 100}, globalScale{100, 100, 100}; // percent: of each object, and of the whole
    Vec3 localCenterRotation, globalCenterRotation;

    static std::span<const SettingLine> lines();
    const char* className() const override { return "AnimPoseSettings"; }
};

// What objects do while a pose or a transition lasts.
class AnimPathAction : public SettingRecord<AnimPathAction>
{
public:
    enum Type {
        NoAction = 10145,
        // In transitions
        PitchX,
        SpinY,
        RollZ,
        FreeTumble,
        Follow2D,
        Follow3D,
        Follow3DRollZ,
        FaceCamera,
        Offset = 10167,
        FreeOffset,
        FreeOffsetTumble,
        // In poses
        PoseHoldStill = 10231,
        PoseRollUp,
        PoseRollDown,
        PoseCrawlRight,
        PoseCrawlLeft,
        PosePitchX,
        PoseSpinY,
        PoseRollZ,
        PoseFreeTumble,
        PoseOffset,
        PoseFreeOffset,
        PoseFreeOffsetTumble,
        PoseFreeArches
    };
    enum Face { Front = 10161, Back, Top, Bottom, Left, Right };

    void reset() { *this = AnimPathAction(); }
    // The seed only when the other has one; seed 1 then asks for a new one.
    void copyFrom(const AnimPathAction& other);

    int actionType = NoAction;
    double startTime = 0, endTime = 100;                       // percent of the segment
    double amount1 = 0, amount2 = 0, amount3 = 0, amount4 = 0; // see path_action.cpp
    bool useCommonCenter = false;
    int faceValue = Front; // the side that looks ahead
    int randomSeed = 0;

    static std::span<const SettingLine> lines();
    const char* className() const override { return "AnimPathAction"; }
};

class AnimVis : public SettingRecord<AnimVis>
{
public:
    enum Type { Visible, Invisible, FadeOn, FadeOff };

    double opacity(double share) const; // at a share of the segment

    int visType = Visible;
    double startTime = 0, endTime = 100; // percent

    static std::span<const SettingLine> lines();
    const char* className() const override { return "AnimVis"; }
};

// When each object of a transition starts and ends its way.
class AnimSequenceParams : public SettingRecord<AnimSequenceParams>
{
public:
    enum LaunchType {
        Birth = 10106,
        ReverseBirth,
        Random,
        Selection,
        ReverseSelection,
        TopToBottom,
        BottomToTop,
        LeftToRight,
        RightToLeft
    };

    bool minimizeRotations = false;
    int launchType = Birth;
    int launchSeed = 1;
    int overlap = 100;                              // percent: 100 all at once, 0 one after the other
    int startGaps = 0, endGaps = 0;                 // percent
    int clumps = 0;                                 // how many start together; 0 counts as 1
    int startEase = 0, endEase = 0, easeAmount = 0; // percent

    static std::span<const SettingLine> lines();
    const char* className() const override { return "AnimSequenceParams"; }
};

// How closely a way through several poses follows the curve.
class AnimSmoothingParams : public SettingRecord<AnimSmoothingParams>
{
public:
    double startSmooth = 100, endSmooth = 100; // percent

    static std::span<const SettingLine> lines();
    const char* className() const override { return "AnimSmoothingParams"; }
};

// The way of the objects of a transition: an arch whose height and direction may differ from object to object.
class AnimPath : public SettingRecord<AnimPath>
{
public:
    // How two values are spread over the objects.
    enum Style { SameForAll = 1, Rising, Falling, Alternating, ThreeSteps, RandomSpread };

    float bowAmount = 0, bowAmount2 = 0; // percent of the way's length
    int bowAmountStyle = SameForAll;
    float bowCenter = 0;                       // -100 to 100: where the arch is highest
    float bowDirection = 0, bowDirection2 = 0; // degrees: 0 up, 90 left of a path towards the viewer
    int bowDirectionStyle = SameForAll;
    float startOvershoot = 0, endOvershoot = 0;
    float startPinch = 0, endPinch = 0;
    float twist = 0;                             // degrees
    int bowAmountSeed = 0, bowDirectionSeed = 0; // 0 asks for a new one

    // The twelve settings above the seeds at once
    void shape(float& bowAmount, float& bowAmount2, int& bowAmountStyle, float& bowCenter, float& bowDirection,
               float& bowDirection2, int& bowDirectionStyle, float& startOvershoot, float& endOvershoot,
               float& startPinch, float& endPinch, float& twist) const;
    void setShape(float bowAmount, float bowAmount2, int bowAmountStyle, float bowCenter, float bowDirection,
                  float bowDirection2, int bowDirectionStyle, float startOvershoot, float endOvershoot,
                  float startPinch, float endPinch, float twist);

    // Asks for new seeds of the random styles. With a count of objects their values are made at once.
    void renewStyleSeeds(bool amount, bool direction, int count = -1);
    double amountOf(int i) const { return m_amounts[i]; }
    double directionOf(int i) const { return m_directions[i]; }

    static std::span<const SettingLine> lines();
    const char* className() const override { return "AnimPath"; }

private:
    Array<double> m_amounts, m_directions; // not saved
};
