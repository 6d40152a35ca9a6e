// Dragging segments of the timeline, in all selected rows at once.
#include "managers/track_manager.h"

void VolmoTrackManager::beginMultiRowDrag(qvEvent&, SegmentControl&, int, bool, bool) {}
void VolmoTrackManager::continueMultiRowDrag(qvEvent&, SegmentControl&, int, bool, bool) {}
void VolmoTrackManager::endMultiRowDrag(qvEvent&, SegmentControl&, int, bool, bool) {}
void VolmoTrackManager::buildSnapPoints(int, bool, bool, const SegmentControl*) {}

int VolmoTrackManager::snapToMarker(int frame) const
{
    return frame;
}

int VolmoTrackManager::dragSegmentStart(SegmentControl&, int, int, int, bool, bool, int, int, bool, bool, int*)
{
    return -1;
}

int VolmoTrackManager::dragSegmentEnd(SegmentControl&, int, int, int, bool, bool, int, int, bool, bool, int*)
{
    return -1;
}

int VolmoTrackManager::dragSegments(SegmentControl&, int, int, const SegmentRun&, int, bool, bool, int*)
{
    return -1;
}
