// The timeline: a ruler, and below it a row for each track, with its name and buttons.
#pragma once

#include "ui/timeline.h"
#include "views/track_row.h"

#include <memory>

class VolmoMultiTrackControl : public qvWindow
{
public:
    VolmoMultiTrackControl(const qvRect& frame, qvWindow* parent);

    qvTimeline& ruler();
    int rowCount() const;
    VolmoTrackControl* trackControl(int i) const;     // null out of range
    int rowOfId(int id) const;                        // of a name or button; -1: none
    VolmoTrackControl& addTrackRow(AnimTrack& track); // shows it as it is: segments, flags, name, buttons
    void removeRows(VolmoTrackControl* row);          // with their tracks; null: the selected ones
    void removeAllRows(bool deleteTracks);
    void moveTrackRow(int from, int to, bool below);
    void layoutSegments(), updateScrollbars(), redrawRows();
    void closeEditors(); // stores the label or name that is being typed

private:
    std::unique_ptr<qvTimeline> m_ruler;
};
