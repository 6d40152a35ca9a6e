// A scroll bar: two arrows, a track and a thumb as long as its share of the range.
//
// The parent hears qvEvent::LineDown, LineUp, PageDown, PageUp and ThumbPosition, with the position as the value. A
// press on an arrow or the track reports the unchanged position: the owner scrolls. While it is held, the bar scrolls,
// too, every 250 ms.
#pragma once

#include "ui/control.h"

class qvScrollbar : public qvControl
{
public:
    qvScrollbar(const qvRect& frame, qvWindow* parent, int id, bool vertical, int minimum = 0, int maximum = 0,
                int position = 0);

    int minimum() const { return m_minimum; }
    int maximum() const { return m_maximum; }
    int position() const { return m_position; }
    int pageStep() const { return m_pageStep; } // 1 until set

    // These keep the position in the range, and neither redraw nor report.
    void setMinimum(int n) { setRange(n, m_maximum); }
    void setMaximum(int n) { setRange(m_minimum, n); }
    void setPosition(int n) { setRangeAndPosition(m_minimum, m_maximum, n); }
    void setRange(int minimum, int maximum) { setRangeAndPosition(minimum, maximum, m_position); }
    void setRangeAndPosition(int minimum, int maximum, int position);
    void setPageStep(int n) { m_pageStep = n; }
    void setArrowStep(int n) { m_arrowStep = n; } // 1 until set
    void scrollBy(int n) { setPosition(m_position + n); }
    void scrollSteps(int n) { scrollBy(n * m_arrowStep); }
    void scrollPages(int n) { scrollBy(n * m_pageStep); }
    bool follow(const qvEvent& told); // scrolls as the bar has told its parent. False: it told something else

    void onPaint() override;
    bool onMouseDown(qvEvent& event) override;
    bool onMouseMove(qvEvent& event) override;
    bool onMouseUp(qvEvent& event) override;
    bool onDoubleClick(qvEvent& event) override { return onMouseDown(event); } // a quick second press
    void onIdle() override;

private:
    enum Zone { None, TrackBefore, TrackAfter, Thumb, ArrowBefore, ArrowAfter };
    // Places along the bar. One that is too short for a track is two arrows; without a range it is all track.
    struct Geometry {
        int length, thumbStart, thumbEnd;
        double scale; // pixels for one position; 0 without a thumb
        bool isTooShort;
    };
    Geometry geometry() const;
    Zone zoneAt(int place) const;
    int placeOf(const qvPoint& p) const { return m_vertical ? p.y() : p.x(); }
    void report();
    qvRect part(int from, int to) const;
    void drawArrow(qvDevice& device, const qvRect& area, bool before) const;
    void drawThumb(qvDevice& device, const qvRect& area) const;

    bool m_vertical;
    int m_minimum = 0, m_maximum = 0, m_position = 0, m_pageStep = 1, m_arrowStep = 1;
    Zone m_held = None;
    int m_pressPlace = 0, m_pressPosition = 0; // of a drag of the thumb
};
