// A row of the timeline: the segments of one track.
#pragma once

#include "anim/anim_track.h"
#include "views/track_segment.h"

class VolmoMultiTrackControl;

class VolmoTrackControl : public qvControl
{
public:
    VolmoTrackControl(const qvRect& frame, VolmoMultiTrackControl& timeline, AnimTrack& track);

    AnimTrack& track;
    bool isSelected() const;
    void setSelected(bool on); // off: its segments, too

    // Control i belongs to segment i, always. Without a match: null, -1.
    int segmentControlCount() const;
    VolmoTrackSegmentControl* segmentControl(int i) const;
    int indexOfSegmentControl(const VolmoTrackSegmentControl& control) const;
    int firstSelectedSegment() const, lastSelectedSegment() const;
    void selectSegment(VolmoTrackSegmentControl* control, bool select, bool extend);
    void makeSegmentControls();                            // anew, after the track got other segments
    VolmoTrackSegmentControl& insertSegmentControl(int i); // for the segment that the track has there
    void sortSegmentControls();                            // with the segments
    void deleteSegmentAt(int i), deleteSelectedSegments(), deleteSegmentsInRange(int first, int last);
    int moveSegmentStart(int i, int frame), moveSegmentEnd(int i, int frameAfter);
    bool isRangeFree(int first, int last, int windowFirst, int windowLast, bool withDragged) const;
    bool canFlipSelection() const;
    void flipSelection();

    qvRect frameSpanRect(int first, int last) const;
    int frameAtX(int x) const;
    void layoutSegmentControls();
};
