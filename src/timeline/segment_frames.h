// How dragged segments share the frames of a row with their neighbours: frames in, frames out.
//
// All is computed from the frames at the press. So it doesn't matter in how many steps the pointer came, and a drag out
// and back leaves everything as it was. No pose ever loses its last frame or shares one with another segment.
#pragma once

#include <vector>

struct SegmentFrames {
    int first, last; // last = first - 1: a transition without frames
    bool isPose;

    bool operator==(const SegmentFrames&) const = default;
};

struct FrameLimits {
    int first = 0, last = 10'000'000;
};

// One row, and the run of its segments that is dragged. Results have the order that the segments had at the press.
struct DraggedRow {
    std::vector<SegmentFrames> segments; // at the press, by time
    int runFirst, runLast;               // indices

    int firstFrame() const { return segments[runFirst].first; } // of the run
    int lastFrame() const { return segments[runLast].last; }

    // ---- By an edge: the run is one segment
    enum Neighbour {
        Follows, // when it touches
        Stays,
        GivesWay // follows, and is cut when it doesn't touch
    };
    std::vector<SegmentFrames> withStart(int first, Neighbour neighbour, const FrameLimits& limits) const;
    std::vector<SegmentFrames> withEnd(int last, Neighbour neighbour, const FrameLimits& limits) const;

    // ---- By its body. Between its neighbours the run pushes and pulls those that touch it. With a
    // pose in it, it can also jump over them to free frames, and they stay.
    std::vector<SegmentFrames> moved(int offset) const;
    std::vector<SegmentFrames> shifted(int offset) const; // the run alone
    bool isFree(int offset) const; // the run would cover no frame of any segment, its own ones included
};

struct FrameBlock {
    int first, last;
};
FrameBlock selectedBlock(const std::vector<DraggedRow>& rows); // from the first frame of all runs to the last one

int withinLimits(const std::vector<DraggedRow>& rows, int offset, const FrameLimits& limits);
// The offset nearest to the wanted one that all rows can take, on the way there from the present one.
int possibleMove(const std::vector<DraggedRow>& rows, int wanted, int present, const FrameLimits& limits);

// Makes all runs longer or shorter in the same proportion. They are seen as one block: its edge goes to the wanted
// frame, or as near as all rows allow, and the other edge stays. One result for each row.
std::vector<std::vector<SegmentFrames>> scaledToStart(const std::vector<DraggedRow>& rows, int first,
                                                      const FrameLimits& limits);
std::vector<std::vector<SegmentFrames>> scaledToEnd(const std::vector<DraggedRow>& rows, int last,
                                                    const FrameLimits& limits);
