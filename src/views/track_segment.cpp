#include "views/track_segment.h"

#include "views/track_row.h"

VolmoTrackSegmentControl::VolmoTrackSegmentControl(VolmoTrackControl& row, AnimTrackSegment& segment)
    : qvControl({}, &row, "", 0), row(row), segment(&segment)
{
}

bool VolmoTrackSegmentControl::isSelected() const
{
    return false;
}

bool VolmoTrackSegmentControl::isCurrent() const
{
    return false;
}

void VolmoTrackSegmentControl::setSelected(bool) {}
void VolmoTrackSegmentControl::setCurrent(bool) {}
void VolmoTrackSegmentControl::editLabel() {}
void VolmoTrackSegmentControl::drawSegment(qvDevice&, const qvRect&, int) const {}
void VolmoTrackSegmentControl::beginDrag(int, bool, bool) {}
void VolmoTrackSegmentControl::drag(int, bool, int*) {}
void VolmoTrackSegmentControl::endDrag(bool) {}
