// A segment on a row of the timeline: a pose or a transition, which can be dragged by its body and its edges.
//
// The control only shows its segment and follows the mouse. What a drag does to the frames of all rows is the track
// manager's business.
#pragma once

#include "anim/anim_segment.h"
#include "timeline/track_manager.h"
#include "ui/control.h"

class VolmoTrackControl;

class VolmoTrackSegmentControl : public qvControl
{
public:
    VolmoTrackSegmentControl(VolmoTrackControl& row, AnimTrackSegment& segment);
    ~VolmoTrackSegmentControl() override;

    VolmoTrackControl& row;
    AnimTrackSegment* const segment; // the track owns it
    bool isSelected() const { return segment->selected; }
    bool isCurrent() const { return segment->current; }
    void setSelected(bool on), setCurrent(bool on);
    void editLabel();

    // The frames on the row. A pose can always be seen. The window holds no more than what the row shows of it.
    qvRect bar() const;
    void layOut();
    void bringToTop();
    void drawSegment(qvDevice& device, const qvRect& bar) const;

    // While it is dragged with Alt, a copy of it will stand where it is now. The row also shows where it came from.
    struct Copying {
        int first, last; // frames at the press
        bool blocked;    // there is no room
    };
    std::optional<Copying> copying;

    bool containsPoint(const qvPoint& p) const override;
    void onPaint() override;
    bool onMouseDown(qvEvent& event) override;
    bool onMouseMove(qvEvent& event) override;
    bool onMouseUp(qvEvent& event) override;
    bool onDoubleClick(qvEvent& event) override;

private:
    VolmoTrackManager::DragMode modeAt(int x) const; // on the row
    void click(bool shift);
    void addPoseAt(int x);

    bool m_dragging = false, m_shift = false, m_alt = false; // keys at the press
    int m_pressX = 0;                                        // on the row
};

// The frame that selected segments have: it crawls.
int hatchPhase();
