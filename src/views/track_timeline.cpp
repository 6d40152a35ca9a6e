#include "views/track_timeline.h"

VolmoMultiTrackControl::VolmoMultiTrackControl(const qvRect& frame, qvWindow* parent)
    : qvWindow(frame, parent, ""), m_ruler(new qvTimeline("", {}, this, 0, 0, 0, 300, 0, 300, 0, 300, true, 30, false))
{
}

qvTimeline& VolmoMultiTrackControl::ruler()
{
    return *m_ruler;
}

int VolmoMultiTrackControl::rowCount() const
{
    return 0;
}

VolmoTrackControl* VolmoMultiTrackControl::trackControl(int) const
{
    return nullptr;
}

int VolmoMultiTrackControl::rowOfId(int) const
{
    return -1;
}

VolmoTrackControl& VolmoMultiTrackControl::addTrackRow(AnimTrack& track)
{
    return *new VolmoTrackControl({}, *this, track);
}

void VolmoMultiTrackControl::removeRows(VolmoTrackControl*) {}
void VolmoMultiTrackControl::removeAllRows(bool) {}
void VolmoMultiTrackControl::moveTrackRow(int, int, bool) {}
void VolmoMultiTrackControl::layoutSegments() {}
void VolmoMultiTrackControl::updateScrollbars() {}
void VolmoMultiTrackControl::redrawRows() {}
void VolmoMultiTrackControl::closeEditors() {}
