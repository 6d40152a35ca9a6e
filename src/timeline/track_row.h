// A row of the timeline: the segments of one track.
#pragma once

#include "anim/anim_track.h"
#include "timeline/track_segment.h"

#include <memory>
#include <vector>

class VolmoMultiTrackControl;

class VolmoTrackControl : public qvControl
{
public:
    VolmoTrackControl(const qvRect& frame, VolmoMultiTrackControl& timeline, AnimTrack& track);

    VolmoMultiTrackControl& timeline;
    AnimTrack& track;
    bool isLocked() const { return track.lock != 1; }
    bool isSelected() const { return track.selected; }
    void setSelected(bool on); // off: its segments, too

    // Control i belongs to segment i, always. Without a match: null, -1.
    int segmentControlCount() const { return int(m_segments.size()); }
    VolmoTrackSegmentControl* segmentControl(int i) const;
    int indexOfSegmentControl(const VolmoTrackSegmentControl& control) const;
    int firstSelectedSegment() const, lastSelectedSegment() const;
    // Selects it alone, or with `extend` all from the present selection to it. Taken out of a longer selection, the
    // first one shortens it at the front, others at the end. Null: selects nothing.
    void selectSegment(VolmoTrackSegmentControl* control, bool select, bool extend);
    // After the track got or lost segments, or their frames have changed: sorts them by time, makes the controls that
    // are missing and deletes those whose segment is gone.
    void updateSegmentControls();

    // A visible range without frames counts as one of 1 frame. Pixels and frames have different margins.
    qvRect frameSpanRect(int first, int last) const;
    int frameAtX(int x) const;
    void layoutSegmentControls();

    void setFrame(const qvRect& frame) override;
    bool containsPoint(const qvPoint& p) const override;
    void onPaint() override;
    void onIdle() override;
    bool onMouseDown(qvEvent& event) override;
    bool onDoubleClick(qvEvent& event) override; // adds a pose there

private:
    std::vector<std::unique_ptr<VolmoTrackSegmentControl>> m_segments;
    int m_shownHatch = 0;
};
