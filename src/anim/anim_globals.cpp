#include "anim/anim_globals.h"

#include "scene/keywords.h"
#include "ui/timeline.h"

#include <algorithm>
#include <climits>
#include <cmath>
#include <cstdio>

void AnimGlobals::copyFrom(const AnimGlobals& other)
{
    m_values = other.m_values;
    m_modified = true;
}

void AnimGlobals::setFrameStart(int frame)
{
    if (workFrameStart() == frameStart())
        setWorkFrameStart(frame);
    set(&Values::frameStart, frame);
}

void AnimGlobals::setFramesPerSecond(float rate)
{
    set(&Values::framesPerSecond, rate > 0 && std::isfinite(rate) ? rate : 30);
}

// ---- Timecode

void AnimGlobals::frameToTimecode(int frame, char out[32], bool forceHours) const
{
    const int n = std::abs(std::max(frame, -INT_MAX));
    std::snprintf(out, 32, "%s%s", frame < 0 ? "-" : "", timecodeText(n, framesPerSecond(), forceHours).c_str());
}

int AnimGlobals::timecodeToFrame(const char* text) const
{
    constexpr double limit = 10000000;
    while (*text == ' ')
        text++;
    const bool negative = *text == '-';
    double hours = 0, minutes = 0, seconds = 0, frames = 0;
    for (text += negative; *text == ':' || (*text >= '0' && *text <= '9'); text++)
        if (*text == ':')
            hours = minutes, minutes = seconds, seconds = frames, frames = 0;
        else
            frames = std::min(frames * 10 + (*text - '0'), limit);

    // A second begins with the first frame that isn't before it; the small number takes rounding away.
    const double second = (hours * 60 + minutes) * 60 + seconds;
    const int frame = int(std::min(std::ceil(second * framesPerSecond() - 0.000001) + frames, limit));
    return negative ? -frame : frame;
}

// ---- Text

int AnimGlobals::write(CommandIO& io)
{
    SceneMember::write(io);
    io.print("frameStart %d\n", frameStart());
    io.print("frameEnd %d\n", frameEnd());
    io.printNumbers("currFrame", currFrame());
    io.print("workFrameStart %d\n", workFrameStart());
    io.print("workFrameEnd %d\n", workFrameEnd());
    io.print("visibleFrameStart %d\n", visibleFrameStart());
    io.print("visibleFrameEnd %d\n", visibleFrameEnd());
    io.printNumbers("framesPerSecond", framesPerSecond());
    return io.print("displayAsFrames %d\n", displayAsFrames());
}

Registry& AnimGlobals::keywordTable()
{
    static Registry& table = newKeywordTable({
        {"name",
         [](CommandIO& io, CommandEnabler&) { // there is one in each scene, and it keeps its name
             char name[256];
             return io.readToken(name, sizeof name);
         }},
        {"frameStart", setting<&AnimGlobals::setFrameStart>},
        {"frameEnd", setting<&AnimGlobals::setFrameEnd>},
        {"currFrame", setting<&AnimGlobals::setCurrFrame>},
        {"workFrameStart", setting<&AnimGlobals::setWorkFrameStart>},
        {"workFrameEnd", setting<&AnimGlobals::setWorkFrameEnd>},
        {"visibleFrameStart", setting<&AnimGlobals::setVisibleFrameStart>},
        {"visibleFrameEnd", setting<&AnimGlobals::setVisibleFrameEnd>},
        {"framesPerSecond", setting<&AnimGlobals::setFramesPerSecond>},
        {"displayAsFrames", setting<&AnimGlobals::setDisplayAsFrames>},
        {"end", endBlock},
    });
    return table;
}
