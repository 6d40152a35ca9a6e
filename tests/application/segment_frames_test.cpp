// Which frames the segments of a track take when one is dragged.
#include "timeline/segment_frames.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <string>

using Frames = std::vector<SegmentFrames>;

// "P0-9 T10-29": a pose and a transition
static Frames frames(const char* text)
{
    Frames out;
    char kind;
    for (int first, last, length; std::sscanf(text, " %c%d-%d%n", &kind, &first, &last, &length) == 3; text += length)
        out.push_back({first, last, kind == 'P'});
    return out;
}

static std::string text(const Frames& frames)
{
    std::string out;
    for (const SegmentFrames& s : frames)
        out += (s.isPose ? " P" : " T") + std::to_string(s.first) + "-" + std::to_string(s.last);
    return out.substr(1);
}

static const FrameLimits upTo90{0, 90};

TEST(SegmentFrames, AnEdgeTakesFramesFromWhatTouchesIt)
{
    const struct {
        const char* row;
        int segment;
        bool atStart;
        int frame;
        DraggedRow::Neighbour neighbour;
        const char* result;
    } cases[] = {
        {"P0-9 T10-29 P30-39", 1, true, 5, DraggedRow::Follows, "P0-4 T5-29 P30-39"},
        {"P0-9 T10-29 P30-39", 1, true, -5, DraggedRow::Follows, "P0-0 T1-29 P30-39"},
        {"P0-9 T10-29 P30-39", 2, true, 5, DraggedRow::Follows, "P0-9 T10-9 P10-39"},
        {"P0-9 T10-29 P30-39", 1, true, 200, DraggedRow::Follows, "P0-29 T30-29 P30-39"},
        {"P0-9 T10-29 P30-39", 2, true, 200, DraggedRow::Follows, "P0-9 T10-38 P39-39"},
        {"P0-9 T10-29 P30-39", 0, false, 200, DraggedRow::Follows, "P0-29 T30-29 P30-39"},
        {"P0-9 T10-29 P30-39", 1, false, 200, DraggedRow::Follows, "P0-9 T10-38 P39-39"},
        {"P0-9 T10-29 P30-39", 2, false, 200, DraggedRow::Follows, "P0-9 T10-29 P30-90"},
        {"P5-9", 0, true, -8, DraggedRow::Follows, "P0-9"},
        {"P0-9 P10-19", 1, true, 5, DraggedRow::Stays, "P0-9 P10-19"},
        {"P0-9 P10-19", 1, true, 15, DraggedRow::Stays, "P0-9 P15-19"},
        {"P0-9 P20-29", 1, true, 5, DraggedRow::Follows, "P0-9 P10-29"},
        {"P0-9 P20-29", 1, true, 5, DraggedRow::GivesWay, "P0-4 P5-29"},
    };
    for (const auto& c : cases) {
        const DraggedRow row{frames(c.row), c.segment, c.segment};
        const Frames result =
            c.atStart ? row.withStart(c.frame, c.neighbour, upTo90) : row.withEnd(c.frame, c.neighbour, upTo90);
        EXPECT_EQ(text(result), c.result) << c.row << ", segment " << c.segment << " to " << c.frame;
    }
}

TEST(SegmentFrames, ABodyPushesItsNeighboursOrJumpsOverThem)
{
    const struct {
        const char* row;
        int first, last, offset;
        const char* result;
    } cases[] = {
        {"P0-9 T10-29 P30-39", 2, 2, 7, "P0-9 T10-36 P37-46"},
        {"P0-9 T10-29 P30-39", 2, 2, -25, "P0-9 T10-9 P10-19"},
        {"P0-9 T10-29 P30-39", 0, 0, 25, "P20-29 T30-29 P30-39"}, // no room for all of it
        {"P0-9 T10-29 P30-39", 0, 0, 45, "P45-54 T10-29 P30-39"}, // behind the last pose there is
        {"P0-9 T10-29 P30-39", 0, 0, -5, "P0-9 T10-29 P30-39"},
        {"P0-9 T10-29 P30-39", 1, 1, 50, "P0-18 T19-38 P39-39"},
        {"P0-9 T10-29 P30-39", 0, 2, 500, "P51-60 T61-80 P81-90"},
        {"P0-9 T10-29 P30-39 T40-59 P60-69", 2, 4, -40, "P0-9 T10-9 P10-19 T20-39 P40-49"},
    };
    for (const auto& c : cases) {
        const DraggedRow row{frames(c.row), c.first, c.last};
        EXPECT_EQ(text(row.moved(possibleMove({row}, c.offset, 0, upTo90))), c.result) << c.row << " by " << c.offset;
    }
}

TEST(SegmentFrames, RowsMoveTogetherAsFarAsTheLeastOfThem)
{
    const DraggedRow a{frames("P0-9 T10-21 P22-30"), 0, 0}, b{frames("P0-9 T10-14 P15-60"), 0, 0};
    EXPECT_EQ(possibleMove({a}, 30, 0, upTo90), 12);
    EXPECT_EQ(possibleMove({a, b}, 12, 0, upTo90), 5);
    EXPECT_EQ(possibleMove({b, a}, 12, 0, upTo90), 5);
    EXPECT_EQ(possibleMove({a, b}, 70, 0, upTo90), 70);
    EXPECT_EQ(possibleMove({a, b}, 40, 70, upTo90), 61); // it stays on the side where it is
}

TEST(SegmentFrames, ARunGrowsInProportion)
{
    const DraggedRow run{frames("P10-19 T20-29 P30-39 T45-80"), 0, 2};
    EXPECT_EQ(text(scaledToEnd({run}, 69, {})[0]), "P10-28 T29-48 P49-68 T69-80");
    EXPECT_EQ(text(scaledToEnd({run}, 0, {})[0]), "P10-10 T11-11 P12-12 T45-80");
    EXPECT_EQ(text(scaledToStart({{frames("P0-3 T4-9 P10-19 T20-29 P30-39"), 2, 4}}, -50, {})[0]),
              "P0-3 T4-4 P5-16 T17-28 P29-39");
}

// Whatever the user does: every pose keeps a frame of its own, and only neighbours change their length.
TEST(SegmentFrames, NoPoseIsLostInAnyDrag)
{
    std::mt19937 random(5);
    const auto upTo = [&](int n) { return int(random() % unsigned(n + 1)); };
    const auto randomRow = [&] {
        DraggedRow row;
        for (int frame = upTo(20), n = 1 + upTo(6), i = 0; i < n; i++) {
            const bool isPose = i % 2 == 0 || !upTo(4);
            const int length = isPose ? 1 + upTo(20) : upTo(30);
            row.segments.push_back({frame, frame + length - 1, isPose});
            frame += length + (upTo(5) ? 0 : upTo(30));
        }
        row.runFirst = upTo(int(row.segments.size()) - 1);
        row.runLast = row.runFirst + upTo(int(row.segments.size()) - 1 - row.runFirst);
        return row;
    };
    const FrameLimits limits{0, 400};
    for (int i = 0; i < 20000; i++) {
        const std::vector<DraggedRow> rows{randomRow(), randomRow()};
        const DraggedRow edge{rows[0].segments, rows[0].runFirst, rows[0].runFirst};
        std::vector<Frames> results;
        const int kind = upTo(3);
        if (kind == 0) {
            int offset = 0;
            for (int step = upTo(4); step >= 0; step--)
                offset = possibleMove(rows, upTo(500) - 250, offset, limits);
            results = {rows[0].moved(offset), rows[1].moved(offset)};
        } else if (kind == 1) {
            const auto neighbour = DraggedRow::Neighbour(upTo(2));
            results = {upTo(1) ? edge.withStart(upTo(300) - 50, neighbour, limits)
                               : edge.withEnd(upTo(300) - 50, neighbour, limits)};
        } else {
            results =
                kind == 2 ? scaledToStart(rows, upTo(300) - 50, limits) : scaledToEnd(rows, upTo(500) - 50, limits);
        }
        for (size_t r = 0; r < results.size(); r++) {
            const DraggedRow& row = kind == 1 ? edge : rows[r];
            Frames sorted = results[r];
            std::stable_sort(sorted.begin(), sorted.end(), [](const SegmentFrames& a, const SegmentFrames& b) {
                return a.first != b.first ? a.first < b.first : a.last < b.last;
            });
            bool sound = sorted[0].first >= 0 && sorted.back().last <= 400;
            for (size_t k = 0; k < sorted.size(); k++)
                sound &= sorted[k].last >= sorted[k].first - !sorted[k].isPose &&
                         (k == 0 || !sorted[k].isPose || sorted[k - 1].last < sorted[k].first);
            for (int k = 0; k < int(sorted.size()); k++)
                sound &= (k >= row.runFirst - 1 && k <= row.runLast + 1) || results[r][k] == row.segments[k];
            ASSERT_TRUE(sound) << "drag " << i << " of kind " << kind << ": " << text(row.segments) << " (run "
                               << row.runFirst << " to " << row.runLast << ") -> " << text(results[r]);
        }
    }
}
