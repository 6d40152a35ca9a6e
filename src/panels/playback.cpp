#include "panels/playback.h"

PlayedFrame playedFrame(double elapsed, int start, double framesPerSecond, PlayedRange range, AtEnd atEnd)
{
    constexpr double pause = 2; // seconds
    if (start < range.first || start >= range.last)
        start = range.first;
    const double frame = elapsed * framesPerSecond / 1000 + start;
    if (frame < range.last + 1.0)
        return {int(frame), PlayedFrame::Plays};
    if (atEnd == AtEnd::Stops)
        return {range.last, PlayedFrame::Ends};
    if (atEnd == AtEnd::Pauses && frame < range.last + pause * framesPerSecond)
        return {range.last, PlayedFrame::Waits};
    return {range.first, PlayedFrame::StartsAnew};
}
