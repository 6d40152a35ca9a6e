// Which frame playback shows. Time alone decides: a slow scene skips frames, it doesn't fall behind.
#pragma once

struct PlayedRange {
    int first, last;
};

enum class AtEnd { Stops, Loops, Pauses }; // for two seconds on the last frame, then it loops

struct PlayedFrame {
    int frame;
    enum { Plays, Waits, StartsAnew, Ends } state;
};

// `start` was shown `elapsed` milliseconds ago.
PlayedFrame playedFrame(double elapsed, int start, double framesPerSecond, PlayedRange range, AtEnd atEnd);
