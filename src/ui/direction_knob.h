// A knob with one or two pointers, for angles in a plane: in degrees, clockwise from the top.
//
// With two pointers, a press on the arc between them turns both. Pointers stop at right angles, unless Shift is held.
#pragma once

#include "ui/value_control.h"

class qvDirectionKnob : public qvValueControl
{
public:
    // Made for 145 x 60 pixels.
    qvDirectionKnob(const char* title, const qvRect& frame, qvWindow* parent, int id, double firstAngle,
                    double secondAngle, bool hasSecondAngle, bool withEditFields);

    // Any angles: they aren't brought into one turn.
    double firstAngle() const { return m_values[0]; }
    double secondAngle() const { return m_values[1]; }
    void setFirstAngle(double degrees);
    void setSecondAngle(double degrees);
    bool hasSecondAngle() const { return m_hasSecond; }
    void setHasSecondAngle(bool on); // with its field

protected:
    int partAt(const qvPoint& p) override;
    void drag(const qvEvent& event) override;
    void draw(qvDevice& device) override;

private:
    enum Part { Nothing, First, Second, Both };

    void placeFields();
    void drawArc(qvDevice& device) const;

    bool m_hasSecond;
    double m_grab = 0; // from the pointer's angle to the mouse
};
