// A profile that changes with time: it shows one of several other profiles, by the frame of the sequence clock.
//
// It holds nothing itself. Whenever it is asked for something, it finds the profile to show and passes the question on.
#pragma once

#include "modeling/outline_profiles.h"

// The clock of all sequences. Frames count from the start of the timeline.
extern int sequenceFrame;
extern int sequenceFrameCount;
void setProfileSequenceFrame(int frame); // at most the count; below 0: stays
void setProfileSequenceFrameCount(int count);
// As it stands: reading sequences sets it for all.
struct SequenceClock {
    int frame = sequenceFrame, frameCount = sequenceFrameCount;
    void restore() const;
};

class ProfileM : public Profile
{
public:
    enum CycleOption {
        PlayOnce = 1,
        PlayThenHold,
        Loop,
        PingPong,
        Randomize,
        ReversePlayOnce,
        ReversePlayThenHold,
        ReverseLoop
    };

    ProfileM(SceneX* scene, const char* name) : Profile(scene, name) {}
    ProfileM(SceneX* scene, const char* name, ProfileM& other); // shows the same profiles
    ProfileM(SceneX* scene, ProfileM& other, CopyMode copyMode);
    Profile* copyTo(SceneX* scene, CopyMode copyMode) override { return new ProfileM(scene, *this, copyMode); }
    bool copyFrom(Profile& other) override; // profiles of the same names take others' content
    void copyFromShared(ProfileM& other);   // they stay as they are

    // What it shows, in cycle order. Sequences among them don't count.
    void appendSubProfile(Profile* profile);
    void appendSubProfileByName(const char* name); // the member may come later
    void clearSubProfiles();
    int subProfileCount() const { return m_profiles.count(); }
    Profile* subProfile(int i) const; // null for one that is missing
    int currentIndex();               // -1: nothing is shown
    Profile* currentSubProfile();     // null: nothing is shown
    Box2 boundsOfAll();               // not only of what is shown
    const char* currentFileName();    // null when there is none
    void setCurrentFileName(const char* path);

    int startFrame() const { return m_startFrame; }
    int setStartFrame(int frame);                         // 0, or -1 outside the clock's frames
    int changeCounter() const { return m_changeCounter; } // how many frames each one stays
    void setChangeCounter(int frames);
    int randomSeed() const { return m_randomSeed; }
    void setRandomSeed(int seed);
    int cycleOption = Loop;
    int showBeforeStart = 1;

    InputProfile2* inputOutline() override;
    void touch() override;
    void markReferences() override;
    int write(CommandIO& io) override;
    Registry& keywordTable() override;
    const char* className() const override { return "ProfileM"; }

private:
    // Passes the polygons of the profile shown on.
    class SwitchPort : public OutputPort
    {
    public:
        explicit SwitchPort(ProfileM* owner) : OutputPort(FlattenedOutline, owner), m_sequence(*owner) {}
        void* get() override;
        void setSettings(const Settings& settings) override;
        bool isUpToDate() override;
        void* data() override;

    protected:
        bool compute(Settings*) override { return false; }

    private:
        OutputPort* source();
        void takeStamp(const OutputPort* source);

        ProfileM& m_sequence;
        const OutputPort* m_shown = nullptr; // only compared: it may be gone
        int m_shownSince = 0;                // stamp
    };

    void copySettings(const ProfileM& other);
    void takeProfiles(ProfileM& other, CopyMode copyMode);
    int randomIndex(int frame);

    Array<NamedRef> m_profiles;
    int m_startFrame = 0;
    int m_changeCounter = 1;
    int m_randomSeed = 1;
    Array<int> m_randomOrder; // one index for each change; made when it is needed
    SwitchPort m_flattened{this};
};
