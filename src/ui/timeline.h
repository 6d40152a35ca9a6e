// A ruler for time, in frames. It shows a part of the frame range, the view, and three marks that can be dragged: the
// current frame, and the in and out points of a part of the range.
//
// The parent hears 1 when a drag has also moved the view, 0 for other changes and at the release.
#pragma once

#include "ui/control.h"

class qvTimeline : public qvControl
{
public:
    // When it clamps, current frame and view stay in the range. Else they may also lie behind its end: the current
    // frame can be dragged up to two seconds past the content.
    qvTimeline(const char* title, const qvRect& frame, qvWindow* parent, int id, int currentFrame, int rangeStart,
               int rangeEnd, int inPoint, int outPoint, int viewStart, int viewEnd, bool showsFrameNumbers,
               double frameRate, bool clampToRange);

    int currentFrame() const { return m_currentFrame; }
    void setCurrentFrame(int frame); // a ruler that clamps scrolls there
    int rangeStart() const { return m_rangeStart; }
    void setRangeStart(int frame); // the marks and the view move with the range's ends
    int rangeEnd() const { return m_rangeEnd; }
    void setRangeEnd(int frame);
    int inPoint() const { return m_inPoint; }
    void setInPoint(int frame);
    int outPoint() const { return m_outPoint; }
    void setOutPoint(int frame);
    void setContentEnd(int frame) { m_contentEnd = frame; } // the last frame in which something happens

    int viewStart() const { return m_viewStart; }
    void setViewStart(int frame);
    int viewEnd() const { return m_viewEnd; }
    void setViewEnd(int frame);
    void setView(int start, int end); // -1: all of the range. The current frame moves into it
    // Half or twice as many frames. The frame given, or -1 for the current one, keeps its place on the ruler. What
    // would lie before frame 0 is cut off.
    void zoomIn(int frame = -1);
    void zoomOut(int frame = -1);

    bool showsFrameNumbers() const { return m_showsFrameNumbers; } // else time codes
    void setShowsFrameNumbers(bool on);
    double frameRate() const { return m_frameRate; } // per second
    void setFrameRate(double fps);

    enum DragTarget { NoTarget, CurrentFrame, InPoint, OutPoint };
    DragTarget dragTarget() const { return m_dragTarget; } // what the user holds
    // The frame at a place on track rows, whose first frame lies 5 pixels further left than on this ruler.
    int frameAtClientX(int x) const { return xToFrame(x + 5); }

    void onPaint() override;
    bool onMouseDown(qvEvent& event) override;
    bool onMouseMove(qvEvent& event) override;
    bool onMouseUp(qvEvent& event) override;
    bool onDoubleClick(qvEvent& event) override { return onMouseDown(event); } // a quick second press

private:
    qvRect rulerRect() const;
    int viewFrames() const; // at least 1
    double pixelsPerFrame() const;
    int frameToX(int frame) const; // both x in the client area
    int xToFrame(int x) const;
    bool isInView(int frame) const { return m_viewStart <= frame && frame <= m_viewEnd; }
    void fitView(int start, int frames); // there, or as near as may be
    DragTarget targetAt(int x);
    void moveTarget(int frame);
    std::string label(int frame) const;
    int labelStep(const qvDevice& device) const; // frames from one label to the next
    void drawGround(qvDevice& device) const;
    void drawLabels(qvDevice& device) const;
    void drawMarks(qvDevice& device) const;

    int m_currentFrame, m_rangeStart, m_rangeEnd, m_inPoint, m_outPoint, m_viewStart, m_viewEnd;
    int m_contentEnd = 0;
    double m_frameRate;
    bool m_showsFrameNumbers, m_clamps;
    DragTarget m_dragTarget = NoTarget;
    int m_pressX = 0;
    int m_grab = 0; // from the mark to the pointer
    bool m_moved = false;
};

// "seconds:frames", before it minutes and hours as far as they are needed. A rate of 0 or less counts as 30.
std::string timecodeText(int frame, double frameRate, bool withHours = false);
