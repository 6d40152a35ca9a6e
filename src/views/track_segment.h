// A segment on a row of the timeline: a pose or a transition, which can be dragged by its body and its edges.
#pragma once

#include "anim/anim_segment.h"
#include "managers/track_manager.h"
#include "ui/control.h"

class VolmoTrackControl;

class VolmoTrackSegmentControl : public qvControl
{
public:
    VolmoTrackSegmentControl(VolmoTrackControl& row, AnimTrackSegment& segment);

    VolmoTrackControl& row;
    AnimTrackSegment* segment;                  // the track owns it
    bool isSelected() const, isCurrent() const; // the segment's own flags
    void setSelected(bool on), setCurrent(bool on);
    void editLabel();
    void drawSegment(qvDevice& device, const qvRect& area, int trackType) const;

    // The track manager calls these for each control that takes part in a drag. No mouse event is forwarded.
    void beginDrag(int mode, bool shift, bool alt);
    void drag(int offset, bool snap, int* channel); // pixels since the press; the channel as for dragSegments
    void endDrag(bool isClick);
    int dragMode = VolmoTrackManager::NoDrag;
    int dragStart = 0, dragEnd = 0;                      // its frames at the press
    int runStart = 0, runEnd = 0;                        // the same of the selected runs of all rows
    bool moved = false, copies = false, blocked = false; // copies: with Alt; blocked: there is no room
};
