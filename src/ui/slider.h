// A slider: a track with a handle, a label, and if wanted a field for typing the number.
//
// It can hold two values, the ends of a span; a grip between their handles then moves both. Besides what all value
// controls tell, the parent hears DragEnded after a drag, in place of the last change.
#pragma once

#include "ui/value_control.h"

#include <optional>

class qvSlider : public qvValueControl
{
public:
    enum LabelMode {
        LabelBefore, // left of the track
        LabelAbove   // and with the values when there are no fields
    };

    // Fields and labels above need a height of 24 or more. Without decimals all values are whole numbers.
    qvSlider(const char* title, const qvRect& frame, qvWindow* parent, int id, double minimum, double maximum,
             double value, int decimals, int labelMode, bool withEditFields, bool logScale = false,
             bool twoValues = false, bool unlinked = false, int secondValue = 0, bool showRangeGrip = false);

    double value() const { return m_values[0]; }
    void setValue(double v); // may lie outside of the range; the handle is then at the end of the track
    double secondValue() const { return m_values[1]; }
    void setSecondValue(double v); // not below the first, unless they are unlinked
    bool hasTwoValues() const { return m_twoValues; }
    void setTwoValues(bool on); // with their fields
    bool isUnlinked() const { return m_unlinked; }
    void setUnlinked(bool on) { m_unlinked = on; } // the values may pass each other
    double maxSpan() const { return m_maxSpan; }
    void setMaxSpan(double span); // the other value follows one that goes further away; below 0: no limit

    double minimum() const { return m_minimum; }
    double maximum() const { return m_maximum; }
    double range() const { return m_maximum - m_minimum; }
    void setMinimum(double v) { setRange(v, m_maximum, m_decimals); }
    void setMaximum(double v) { setRange(m_minimum, v, m_decimals); }
    void setRange(double minimum, double maximum, int decimals); // the first value moves into it
    void setLogScale(bool on);                                   // small values get more of the track
    void setSnapValue(int v) { m_snapValue = v; }                // a drag that comes nearer than 3 stops there

    // Of typed numbers, which the range doesn't limit.
    void setLimits(double low, double high);
    void setLimitsEnabled(bool on) { m_limited = on; }

    void setFrame(const qvRect& frame) override;

protected:
    int partAt(const qvPoint& p) override;
    void drag(const qvEvent& event) override;
    void tellRelease() override;
    void setTyped(int i, double number) override;
    void draw(qvDevice& device) override;

private:
    enum Part { Nothing, First, Second, Both };

    // The track has two scales: pixels, and shares from 0 to 1.
    int trackLeft();
    int trackWidth();
    int trackY() const;
    int handleX(int i);
    int gripX() { return (handleX(0) + handleX(1)) / 2; }
    bool beginsBelowOne() const;
    double exponent() const;
    double shareOf(double value) const;
    double valueAt(double share) const;
    void moveValue(int i, double v); // in order with the other one, or taking it along
    void placeFields();
    void drawLabels(qvDevice& device);
    void drawHandle(qvDevice& device, int i);
    void drawGrip(qvDevice& device);

    double m_minimum, m_maximum, m_maxSpan = -1, m_lowLimit = 0, m_highLimit = 0;
    int m_labelMode;
    bool m_logScale, m_twoValues, m_unlinked, m_rangeGrip;
    bool m_limited = false;
    std::optional<int> m_snapValue;
    int m_grab = 0; // from the pointer to the handle
};
