// A marker that is dragged along a strip, to set a width in pixels.
//
// The parent hears 1 at the press, which already sets the width, then 0 for each change and at the release; not at that
// when Shift is held.
#pragma once

#include "ui/control.h"

class qvWidthMarker : public qvControl
{
public:
    // Made for a height of 10 pixels.
    qvWidthMarker(const qvRect& frame, qvWindow* parent, int id, double minimum, double maximum, double value);

    double value() const { return m_value; }
    void setValue(double v); // drags keep it in the range; this may set any
    void setMinimum(double v);
    void setMaximum(double v);
    void setOffset(int pixels) { m_offset = pixels; } // how far the text below is scrolled. Doesn't redraw

    void onPaint() override;
    bool onMouseDown(qvEvent& event) override;
    bool onMouseMove(qvEvent& event) override;
    bool onMouseUp(qvEvent& event) override;
    bool onDoubleClick(qvEvent& event) override { return onMouseDown(event); } // a quick second press

private:
    double valueAt(int x) const;

    double m_minimum, m_maximum, m_value;
    int m_offset = 0;
};
