// The time settings of a scene: its frames, the frame rate and the motion blur. Each scene has one.
#pragma once

#include "scene/member.h"

class AnimGlobals : public SceneMember
{
public:
    AnimGlobals(SceneX* scene, const char* name) : SceneMember(scene, AnimGlobalsMember, name) {}
    void copyFrom(const AnimGlobals& other); // counts as modified: undo and merging only take such settings over

    int frameStart() const { return m_values.frameStart; }
    int frameEnd() const { return m_values.frameEnd; }
    double currFrame() const { return m_values.currFrame; }
    int workFrameStart() const { return m_values.workFrameStart; }
    int workFrameEnd() const { return m_values.workFrameEnd; }
    int visibleFrameStart() const { return m_values.visibleFrameStart; }
    int visibleFrameEnd() const { return m_values.visibleFrameEnd; }
    float framesPerSecond() const { return m_values.framesPerSecond; }
    bool displayAsFrames() const { return m_values.displayAsFrames; }
    int motionBlurPasses() const { return m_values.motionBlurPasses; }
    double motionBlurShutter() const { return m_values.motionBlurShutter; } // degrees

    // Every setter marks the settings as modified, also for the value held.
    void setFrameStart(int frame); // with the work range's start if both were equal
    void setFrameEnd(int frame) { set(&Values::frameEnd, frame); }
    void setCurrFrame(double frame) { set(&Values::currFrame, frame); }
    void setWorkFrameStart(int frame) { set(&Values::workFrameStart, frame); }
    void setWorkFrameEnd(int frame) { set(&Values::workFrameEnd, frame); }
    void setVisibleFrameStart(int frame) { set(&Values::visibleFrameStart, frame); }
    void setVisibleFrameEnd(int frame) { set(&Values::visibleFrameEnd, frame); }
    void setFramesPerSecond(float rate); // 30 when it can't be a rate
    void setDisplayAsFrames(bool on) { set(&Values::displayAsFrames, on); }
    void setMotionBlurPasses(int passes) { set(&Values::motionBlurPasses, passes < 0 ? 0 : passes); }
    void setMotionBlurShutter(double degrees) { set(&Values::motionBlurShutter, degrees); }

    bool isModified() const { return m_modified; } // only then they are written
    void setModified(bool on) { m_modified = on; }

    // "1:02:03:04" is hours, minutes, seconds and frames. Leading zeros are left out, but for the seconds.
    void frameToTimecode(int frame, char out[32], bool forceHours = false) const;
    int timecodeToFrame(const char* text) const; // a single number is a frame; 0 for no number

    // All but the motion blur, which the writer of the scene file adds.
    int write(CommandIO& io) override;
    Registry& keywordTable() override;
    const char* className() const override { return "AnimGlobals"; }

private:
    struct Values {
        int frameStart = 0, frameEnd = 300;
        double currFrame = 0;
        int workFrameStart = 0, workFrameEnd = 300;
        int visibleFrameStart = 0, visibleFrameEnd = 300;
        float framesPerSecond = 30;
        bool displayAsFrames = false;
        int motionBlurPasses = 0;
        double motionBlurShutter = 180;
    };
    template <class T>
    void set(T Values::*field, T value)
    {
        m_values.*field = value;
        m_modified = true;
    }

    Values m_values;
    bool m_modified = false;
};
