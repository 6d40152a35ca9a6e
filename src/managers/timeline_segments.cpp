// Segments on the rows of the timeline: finding, selecting, making and changing them.
#include "managers/track_manager.h"

#include "views/track_segment.h"

// ---- Finding

VolmoTrackSegmentControl* VolmoTrackManager::segmentControlAt(Row*, int) const
{
    return nullptr;
}

int VolmoTrackManager::indexOfSegmentControl(Row*, const SegmentControl&) const
{
    return -1;
}

int VolmoTrackManager::selectedSegmentCount(Row*) const
{
    return 0;
}

int VolmoTrackManager::firstSelectedSegment(Row*) const
{
    return -1;
}

int VolmoTrackManager::lastSelectedSegment(Row*) const
{
    return -1;
}

int VolmoTrackManager::shownSegment(Row*) const
{
    return -1;
}

VolmoTrackControl* VolmoTrackManager::currentSegment(int* row, int* segment) const
{
    if (row)
        *row = -1;
    if (segment)
        *segment = -1;
    return nullptr;
}

VolmoTrackSegmentControl* VolmoTrackManager::currentSelectedSegmentControl() const
{
    return nullptr;
}

VolmoTrackSegmentControl* VolmoTrackManager::firstSelectedSegmentControl(int* row, int* segment) const
{
    if (row)
        *row = -1;
    if (segment)
        *segment = -1;
    return nullptr;
}

VolmoTrackSegmentControl* VolmoTrackManager::soleSegmentOfFirstRow() const
{
    return nullptr;
}

void VolmoTrackManager::segmentFrameSpan(int& first, int& last) const
{
    first = last = -1;
}

// ---- Selecting

void VolmoTrackManager::updateSegmentSelection(SegmentControl*, bool, bool, bool) {}
void VolmoTrackManager::selectNextSegment(Row*, bool) {}
void VolmoTrackManager::selectPreviousSegment(Row*, bool) {}
void VolmoTrackManager::selectAllSegmentsOfRow(int) {}
void VolmoTrackManager::deselectAllSegments(Row*) {}
void VolmoTrackManager::selectSegmentsAtCurrentFrame() {}

// ---- Making and changing

int VolmoTrackManager::insertPose(Row*, int, int, int, bool)
{
    return -1;
}

int VolmoTrackManager::insertTransition(Row*, int, int)
{
    return -1;
}

int VolmoTrackManager::insertSegment(Row*, int, int, int, SegmentControl*, bool, bool)
{
    return -1;
}

void VolmoTrackManager::deleteSelectedSegments() {}
void VolmoTrackManager::clearSegmentsOfRows(Row*) {}
void VolmoTrackManager::clearRange(Row*, int, int) {}
void VolmoTrackManager::applyFirstPoseFrom(Row*, int) {}

bool VolmoTrackManager::repairSegments()
{
    return false;
}

int VolmoTrackManager::flipSegments()
{
    return -1;
}

void VolmoTrackManager::scaleAllSegments(double) {}
void VolmoTrackManager::setSegmentStart(Row*, int, int) {}
void VolmoTrackManager::setSegmentEnd(Row*, int, int) {}
void VolmoTrackManager::applySegmentControlEdit(Row*, SegmentControl&, bool) {}
void VolmoTrackManager::editSegmentLabel() {}
void VolmoTrackManager::refreshSegmentLabels() {}
void VolmoTrackManager::setSegmentGroupMembers(Row*, SceneMember*, const Members&) {}
void VolmoTrackManager::segmentGroupNames(Row*, Array<String>&) const {}
void VolmoTrackManager::segmentElementLines(Row*, Array<String>&) const {}
