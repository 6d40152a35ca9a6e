#include "views/track_row.h"

#include "views/track_timeline.h"

VolmoTrackControl::VolmoTrackControl(const qvRect& frame, VolmoMultiTrackControl& timeline, AnimTrack& track)
    : qvControl(frame, &timeline, "", 0), track(track)
{
}

bool VolmoTrackControl::isSelected() const
{
    return false;
}

void VolmoTrackControl::setSelected(bool) {}

int VolmoTrackControl::segmentControlCount() const
{
    return 0;
}

VolmoTrackSegmentControl* VolmoTrackControl::segmentControl(int) const
{
    return nullptr;
}

int VolmoTrackControl::indexOfSegmentControl(const VolmoTrackSegmentControl&) const
{
    return -1;
}

int VolmoTrackControl::firstSelectedSegment() const
{
    return -1;
}

int VolmoTrackControl::lastSelectedSegment() const
{
    return -1;
}

void VolmoTrackControl::selectSegment(VolmoTrackSegmentControl*, bool, bool) {}
void VolmoTrackControl::makeSegmentControls() {}

VolmoTrackSegmentControl& VolmoTrackControl::insertSegmentControl(int i)
{
    return *new VolmoTrackSegmentControl(*this, *track.segments[i]);
}

void VolmoTrackControl::sortSegmentControls() {}
void VolmoTrackControl::deleteSegmentAt(int) {}
void VolmoTrackControl::deleteSelectedSegments() {}
void VolmoTrackControl::deleteSegmentsInRange(int, int) {}

int VolmoTrackControl::moveSegmentStart(int, int)
{
    return 0;
}

int VolmoTrackControl::moveSegmentEnd(int, int)
{
    return 0;
}

bool VolmoTrackControl::isRangeFree(int, int, int, int, bool) const
{
    return false;
}

bool VolmoTrackControl::canFlipSelection() const
{
    return false;
}

void VolmoTrackControl::flipSelection() {}

qvRect VolmoTrackControl::frameSpanRect(int, int) const
{
    return {};
}

int VolmoTrackControl::frameAtX(int) const
{
    return 0;
}

void VolmoTrackControl::layoutSegmentControls() {}
