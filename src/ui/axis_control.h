// The base of controls that set a value for each of X, Y and Z by dragging the parts of a picture.
//
// The part that is held is lit. A double click brings the first values back.
#pragma once

#include "core/vectors.h"
#include "ui/value_control.h"

class qvAxisControl : public qvValueControl
{
public:
    double valueX() const { return m_values[0]; }
    double valueY() const { return m_values[1]; }
    double valueZ() const { return m_values[2]; }
    Vec3 values() const { return {m_values[0], m_values[1], m_values[2]}; }
    void setValueX(double v) { setValues(v, m_values[1], m_values[2]); }
    void setValueY(double v) { setValues(m_values[0], v, m_values[2]); }
    void setValueZ(double v) { setValues(m_values[0], m_values[1], v); }
    void setValues(double x, double y, double z);

    bool onDoubleClick(qvEvent& event) override;

protected:
    enum Part { Outside, All, X, Y, Z }; // each has a picture; their resources follow each other

    qvAxisControl(const char* title, const qvRect& frame, qvWindow* parent, int id, double x, double y, double z);
    void placeFields(const qvPoint& first); // in a column, each with its letter before it
    void drawLetters(qvDevice& device) const;
    void drawPicture(qvDevice& device, int resource, int x, int y) const; // pale while disabled

private:
    Values m_defaults;
    qvPoint m_firstField;
};
