#include "modeling/profile_sequence.h"

#include "core/random_values.h"
#include "scene/keywords.h"
#include "scene/scene.h"

#include <algorithm>
#include <climits>

// ---- The clock

int sequenceFrame = 0;
int sequenceFrameCount = 30;

void setProfileSequenceFrame(int frame)
{
    if (frame >= 0)
        sequenceFrame = std::min(frame, sequenceFrameCount);
}

void setProfileSequenceFrameCount(int count)
{
    sequenceFrameCount = std::max(count, 0);
    sequenceFrame = std::min(sequenceFrame, sequenceFrameCount);
}

void SequenceClock::restore() const
{
    setProfileSequenceFrameCount(frameCount);
    setProfileSequenceFrame(frame);
}

// ---- Polygons

OutputPort* ProfileM::SwitchPort::source()
{
    Profile* profile = m_sequence.currentSubProfile();
    OutputPort* port = profile ? profile->findPort(FlattenedOutline) : nullptr;
    if (port != m_shown) {
        m_shown = port;
        m_shownSince = nextChangeStamp();
    }
    return port;
}

void ProfileM::SwitchPort::takeStamp(const OutputPort* source)
{
    m_changeStamp = source ? std::max(m_shownSince, source->changeStamp()) : m_shownSince;
}

void* ProfileM::SwitchPort::get()
{
    OutputPort* port = source();
    void* polygons = port ? port->get() : nullptr;
    takeStamp(port);
    return polygons;
}

void ProfileM::SwitchPort::setSettings(const Settings& settings)
{
    if (OutputPort* port = source())
        port->setSettings(settings);
}

bool ProfileM::SwitchPort::isUpToDate()
{
    OutputPort* port = source();
    const bool upToDate = !port || port->isUpToDate();
    takeStamp(port);
    return upToDate;
}

void* ProfileM::SwitchPort::data()
{
    OutputPort* port = source();
    return port ? port->data() : nullptr;
}

// ---- What is shown

int ProfileM::randomIndex(int frame)
{
    constexpr int longest = 1000000; // frames; then the order starts over
    const int n = m_profiles.count(), wanted = frame % longest / std::max(m_changeCounter, 1);
    if (n == 1)
        return 0;
    if (wanted >= m_randomOrder.count()) {
        const int length = std::max(wanted + 1, 2 * m_randomOrder.count());
        m_randomOrder.clear();
        const int seed = int(unsigned(m_randomSeed) + 1);
        randomFromSeed(seed ? seed : 1000000000); // 0 would go on from the last number drawn
        Array<char> drawn;
        while (m_randomOrder.count() < length) { // each round shows every profile once
            drawn.clear();
            drawn.setCount(n);
            auto add = [&](int i) {
                if (drawn[i])
                    return false;
                drawn[i] = 1;
                m_randomOrder.append(i);
                return true;
            };
            for (int misses = 0, left = n; left > 0 && misses < 2000; misses++)
                if (add(int(randomFromSeed(0) * n))) {
                    left--;
                    misses = 0;
                }
            for (int i = 0; i < n; i++)
                add(i);
        }
    }
    return m_randomOrder[wanted];
}

int ProfileM::currentIndex()
{
    const int n = m_profiles.count(), last = n - 1;
    if (n == 0)
        return -1;
    const bool reverse = cycleOption >= ReversePlayOnce;
    if (sequenceFrame < m_startFrame) {
        if (!showBeforeStart)
            return -1;
        return cycleOption == Randomize ? randomIndex(m_startFrame) : reverse ? last : 0;
    }
    const int step = (sequenceFrame - m_startFrame) / std::max(m_changeCounter, 1);
    const int length = cycleOption == PingPong ? std::max(last, 1) : n;
    const int cycle = step / length, position = step % length;
    switch (cycleOption) {
    case PlayOnce:
        return cycle ? -1 : position;
    case PlayThenHold:
        return cycle ? last : position;
    case Loop:
        return position;
    case PingPong:
        return cycle % 2 ? last - position : position;
    case Randomize:
        return randomIndex(sequenceFrame);
    case ReversePlayOnce:
        return cycle ? -1 : last - position;
    case ReversePlayThenHold:
        return cycle ? 0 : last - position;
    case ReverseLoop:
        return last - position;
    default:
        return -1;
    }
}

Profile* ProfileM::subProfile(int i) const
{
    return memberAs<OutlineProfile>(m_profiles[i]);
}

Profile* ProfileM::currentSubProfile()
{
    const int i = currentIndex();
    return i < 0 ? nullptr : subProfile(i);
}

Box2 ProfileM::boundsOfAll()
{
    Box2 bounds;
    for (int i = 0; i < m_profiles.count(); i++)
        if (Profile* profile = subProfile(i))
            if (const Box2 box = profile->bounds(); box.xmin <= box.xmax) {
                bounds.extend(box.xmin, box.ymin);
                bounds.extend(box.xmax, box.ymax);
            }
    return bounds;
}

const char* ProfileM::currentFileName()
{
    auto* drawing = dynamic_cast<ProfileI*>(currentSubProfile());
    return drawing ? drawing->fileName().text() : nullptr;
}

void ProfileM::setCurrentFileName(const char* path)
{
    if (auto* drawing = dynamic_cast<ProfileI*>(currentSubProfile()))
        drawing->setFileName(path);
}

InputProfile2* ProfileM::inputOutline()
{
    Profile* profile = currentSubProfile();
    return profile ? profile->inputOutline() : nullptr;
}

void ProfileM::touch()
{
    if (Profile* profile = currentSubProfile())
        profile->touch();
}

void ProfileM::markReferences()
{
    for (const NamedRef& reference : m_profiles)
        if (auto* profile = memberAs<SceneMember>(reference))
            profile->mark();
}

// ---- Settings

void ProfileM::appendSubProfile(Profile* profile)
{
    profile->finishOutline();
    appendSubProfileByName(profile->name());
}

void ProfileM::appendSubProfileByName(const char* name)
{
    m_profiles.append(scene()->reference(name));
    m_randomOrder.clear();
}

void ProfileM::clearSubProfiles()
{
    m_profiles.clear();
    m_randomOrder.clear();
}

int ProfileM::setStartFrame(int frame)
{
    if (frame < 0 || frame >= sequenceFrameCount)
        return -1;
    m_startFrame = frame;
    return 0;
}

void ProfileM::setChangeCounter(int frames)
{
    m_changeCounter = frames;
    m_randomOrder.clear();
}

void ProfileM::setRandomSeed(int seed)
{
    m_randomSeed = seed;
    m_randomOrder.clear();
}

// ---- Copies

ProfileM::ProfileM(SceneX* scene, const char* name, ProfileM& other) : ProfileM(scene, name)
{
    copySettings(other);
    m_profiles = other.m_profiles;
}

ProfileM::ProfileM(SceneX* scene, ProfileM& other, CopyMode copyMode) : ProfileM(scene, other.name())
{
    saveFlag = other.saveFlag;
    copySettings(other);
    takeProfiles(other, copyMode);
}

bool ProfileM::copyFrom(Profile& other)
{
    auto* sequence = dynamic_cast<ProfileM*>(&other);
    if (!sequence)
        return false;
    copySettings(*sequence);
    takeProfiles(*sequence, CopyOver);
    return true;
}

void ProfileM::copyFromShared(ProfileM& other)
{
    copySettings(other);
    takeProfiles(other, CopyForLibrary);
}

void ProfileM::copySettings(const ProfileM& other)
{
    paintKind = other.paintKind;
    m_startFrame = other.m_startFrame;
    m_changeCounter = other.m_changeCounter;
    m_randomSeed = other.m_randomSeed;
    cycleOption = other.cycleOption;
    showBeforeStart = other.showBeforeStart;
}

void ProfileM::takeProfiles(ProfileM& other, CopyMode copyMode)
{
    const NamedRef missing = scene()->reference("defaultProfileI");
    Array<NamedRef> taken;
    for (const NamedRef& reference : other.m_profiles) {
        const bool counts =
            copyMode == CopyShared || memberAs<OutlineProfile>(reference); // no sequences: it may name itself
        taken.append(counts ? profileForCopy(scene(), reference, copyMode, copyMode == CopyWithinScene, missing)
                            : missing);
    }
    clearSubProfiles();
    m_profiles = taken;
}

// ---- Text

static const char* const cycleWords[] = { // by CycleOption, from 1
    "PLAY_ONCE",         "PLAY_THEN_HOLD",         "LOOP",        "PING_PONG", "RANDOMIZE",
    "REVERSE_PLAY_ONCE", "REVERSE_PLAY_THEN_HOLD", "REVERSE_LOOP"};

int ProfileM::write(CommandIO& io)
{
    Profile::write(io);
    io.print("startFrame %d\n", m_startFrame);
    io.print("totalFrames %d\n", sequenceFrameCount);
    io.print("changeCounter %d\n", m_changeCounter);
    if (cycleOption >= PlayOnce && cycleOption <= ReverseLoop)
        io.print("cycleOption \"%s\"\n", cycleWords[cycleOption - 1]);
    io.print("randomSeed %d\n", m_randomSeed);
    io.print("showBeforeStart %d\n", showBeforeStart);
    for (const NamedRef& reference : m_profiles)
        io.print("profileName \"%s\"\n", Escaped(reference.name()).text);
    return 0;
}

Registry& ProfileM::keywordTable()
{
    static Registry& table = newKeywordTable({
        {"name", readName},
        {"profileName", nameSetting<&ProfileM::appendSubProfileByName>},
        {"startFrame",
         [](CommandIO& io, CommandEnabler& object) {
             return readValue<int>(io, [&](int frame) { // the total comes later
                 setProfileSequenceFrameCount(std::max(sequenceFrameCount, std::min(frame, INT_MAX - 1) + 1));
                 static_cast<ProfileM&>(object).setStartFrame(frame);
             });
         }},
        {"totalFrames",
         [](CommandIO& io, CommandEnabler&) { return readValue<int>(io, setProfileSequenceFrameCount); }},
        {"showBeforeStart", setting<&ProfileM::showBeforeStart>},
        {"changeCounter", setting<&ProfileM::setChangeCounter>},
        {"cycleOption",
         [](CommandIO& io, CommandEnabler& object) {
             const int word = readWord(io, cycleWords);
             static_cast<ProfileM&>(object).cycleOption = word < 0 ? int(Loop) : word + 1;
             return 0;
         }},
        {"randomSeed", setting<&ProfileM::setRandomSeed>},
        {"end", endBlock},
    });
    return table;
}
