#include "timeline/segment_frames.h"

#include <algorithm>
#include <cmath>

using Frames = std::vector<SegmentFrames>;

// ---- Time read backwards: so each rule about ends is written for one of them only.

static Frames mirrored(Frames segments)
{
    std::reverse(segments.begin(), segments.end());
    for (SegmentFrames& s : segments)
        s = {-s.last, -s.first, s.isPose};
    return segments;
}

static DraggedRow mirrored(const DraggedRow& row)
{
    const int n = int(row.segments.size());
    return {mirrored(row.segments), n - 1 - row.runLast, n - 1 - row.runFirst};
}

static FrameLimits mirrored(const FrameLimits& limits)
{
    return {-limits.last, -limits.first};
}

// ---- Edges

Frames DraggedRow::withEnd(int last, Neighbour neighbour, const FrameLimits& limits) const
{
    Frames out = segments;
    SegmentFrames& dragged = out[runLast];
    last = std::max(std::min(last, limits.last), dragged.first - !dragged.isPose);
    if (runLast + 1 < int(out.size())) {
        SegmentFrames& next = out[runLast + 1];
        const bool touches = dragged.last + 1 == next.first;
        if ((touches && neighbour != Stays) || (last >= next.first && neighbour == GivesWay)) {
            last = std::min(last, next.last - next.isPose);
            next.first = last + 1;
        } else {
            last = std::min(last, next.first - 1);
        }
    }
    dragged.last = last;
    return out;
}

Frames DraggedRow::withStart(int first, Neighbour neighbour, const FrameLimits& limits) const
{
    return mirrored(mirrored(*this).withEnd(-first, neighbour, mirrored(limits)));
}

// ---- Body

// The offsets with which the run stays between its neighbours
static FrameLimits betweenNeighbours(const DraggedRow& row)
{
    // The frames that the segment behind the run can give it
    const auto roomBehind = [](const DraggedRow& row) {
        if (row.runLast + 1 == int(row.segments.size()))
            return FrameLimits().last;
        const SegmentFrames& next = row.segments[row.runLast + 1];
        const bool touches = row.lastFrame() + 1 == next.first;
        return (touches ? next.last - next.isPose : next.first - 1) - row.lastFrame();
    };
    return {-roomBehind(mirrored(row)), roomBehind(row)};
}

static bool contains(const FrameLimits& limits, int n)
{
    return limits.first <= n && n <= limits.last;
}

Frames DraggedRow::shifted(int offset) const
{
    Frames out = segments;
    for (int i = runFirst; i <= runLast; i++) {
        out[i].first += offset;
        out[i].last += offset;
    }
    return out;
}

Frames DraggedRow::moved(int offset) const
{
    Frames out = shifted(offset);
    if (!contains(betweenNeighbours(*this), offset))
        return out;
    if (runFirst > 0 && segments[runFirst - 1].last + 1 == firstFrame())
        out[runFirst - 1].last += offset;
    if (runLast + 1 < int(out.size()) && segments[runLast + 1].first == lastFrame() + 1)
        out[runLast + 1].first += offset;
    return out;
}

static bool overlap(const SegmentFrames& a, int first, int last)
{
    return a.first <= last && first <= a.last && a.first <= a.last;
}

bool DraggedRow::isFree(int offset) const
{
    return std::none_of(segments.begin(), segments.end(), [&](const SegmentFrames& s) {
        return overlap(s, firstFrame() + offset, lastFrame() + offset);
    });
}

// The offset itself when the row can take it, else the next one upwards that may be possible.
static int nextPossible(const DraggedRow& row, int offset)
{
    const FrameLimits between = betweenNeighbours(row);
    if (contains(between, offset))
        return offset;
    const auto begin = row.segments.begin();
    if (std::none_of(begin + row.runFirst, begin + row.runLast + 1, [](const SegmentFrames& s) { return s.isPose; }))
        return offset < between.first ? between.first : FrameLimits().last; // it leads nowhere without its poses
    for (int i = 0; i < int(row.segments.size()); i++) {
        const SegmentFrames& other = row.segments[i];
        if ((i >= row.runFirst && i <= row.runLast) ||
            !overlap(other, row.firstFrame() + offset, row.lastFrame() + offset))
            continue;
        const int behind = other.last + 1 - row.firstFrame();
        return offset < between.first ? std::min(behind, between.first) : behind;
    }
    return offset;
}

int withinLimits(const std::vector<DraggedRow>& rows, int offset, const FrameLimits& limits)
{
    for (const DraggedRow& row : rows) { // what lies beyond a limit already can stay there
        offset = std::max(offset, std::min(limits.first - row.firstFrame(), 0));
        offset = std::min(offset, std::max(limits.last - row.lastFrame(), 0));
    }
    return offset;
}

int possibleMove(const std::vector<DraggedRow>& rows, int wanted, int present, const FrameLimits& limits)
{
    wanted = withinLimits(rows, wanted, limits);
    if (wanted > present) {
        std::vector<DraggedRow> backwards;
        for (const DraggedRow& row : rows)
            backwards.push_back(mirrored(row));
        return -possibleMove(backwards, -wanted, -present, mirrored(limits));
    }
    int offset = wanted, before;
    do {
        before = offset;
        for (const DraggedRow& row : rows)
            offset = nextPossible(row, offset);
    } while (offset != before && offset < present);
    return std::min(offset, present);
}

// ---- Proportion

// The run `factor` times as long, seen from the fixed frame on. Neighbours that touch follow; others are cut if need
// be.
static Frames scaled(const DraggedRow& row, double factor, int fixed)
{
    const auto place = [&](int frame) { return fixed + int(std::floor((frame - fixed) * factor + 1e-9)); };
    const Frames& old = row.segments;
    Frames out = old;
    for (int i = row.runFirst; i <= row.runLast; i++) {
        const bool touches = i > row.runFirst && old[i - 1].last + 1 == old[i].first;
        out[i].first = touches ? out[i - 1].last + 1 : place(old[i].first);
        if (i > row.runFirst)
            out[i].first = std::max(out[i].first, out[i - 1].last + 1);
        const int least = old[i].last < old[i].first ? out[i].first - 1 : out[i].first;
        out[i].last = std::max(place(old[i].last), least);
    }
    if (row.runFirst > 0) {
        SegmentFrames& before = out[row.runFirst - 1];
        const int free = out[row.runFirst].first - 1;
        before.last = before.last + 1 == row.firstFrame() ? free : std::min(before.last, free);
    }
    if (row.runLast + 1 < int(out.size())) {
        SegmentFrames& next = out[row.runLast + 1];
        const int free = out[row.runLast].last + 1;
        next.first = next.first == row.lastFrame() + 1 ? free : std::max(next.first, free);
    }
    return out;
}

// Nothing that had frames may lose all of them.
static bool isSound(const Frames& frames, const DraggedRow& row, const FrameLimits& limits)
{
    for (int i = 0; i < int(frames.size()); i++)
        if (frames[i].last < frames[i].first - (row.segments[i].last < row.segments[i].first))
            return false;
    return frames[row.runFirst].first >= std::min(limits.first, row.firstFrame()) &&
           frames[row.runLast].last <= std::max(limits.last, row.lastFrame());
}

FrameBlock selectedBlock(const std::vector<DraggedRow>& rows)
{
    FrameBlock block{rows[0].firstFrame(), rows[0].lastFrame()};
    for (const DraggedRow& row : rows) {
        block.first = std::min(block.first, row.firstFrame());
        block.last = std::max(block.last, row.lastFrame());
    }
    return block;
}

std::vector<Frames> scaledToEnd(const std::vector<DraggedRow>& rows, int last, const FrameLimits& limits)
{
    const auto [blockFirst, blockLast] = selectedBlock(rows);
    std::vector<Frames> out;
    const auto fits = [&](int end) { // and then the result is in `out`
        const double factor = double(end - blockFirst + 1) / (blockLast - blockFirst + 1);
        std::vector<Frames> result;
        for (const DraggedRow& row : rows) {
            result.push_back(scaled(row, factor, blockFirst));
            if (!isSound(result.back(), row, limits))
                return false;
        }
        out = std::move(result);
        return true;
    };
    for (const DraggedRow& row : rows)
        out.push_back(row.segments);
    if (last < blockFirst)
        last = blockFirst;
    if (fits(last))
        return out;
    for (int good = blockLast, bad = last; std::abs(bad - good) > 1;) {
        const int middle = good + (bad - good) / 2;
        (fits(middle) ? good : bad) = middle;
    }
    return out;
}

std::vector<Frames> scaledToStart(const std::vector<DraggedRow>& rows, int first, const FrameLimits& limits)
{
    std::vector<DraggedRow> backwards;
    for (const DraggedRow& row : rows)
        backwards.push_back(mirrored(row));
    std::vector<Frames> out = scaledToEnd(backwards, -first, mirrored(limits));
    for (Frames& frames : out)
        frames = mirrored(std::move(frames));
    return out;
}
