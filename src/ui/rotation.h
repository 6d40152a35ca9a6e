// Rotation about X, Y and Z in degrees, set by turning a ball with three rings: a degree for each pixel.
#pragma once

#include "ui/axis_control.h"

class qvRotation : public qvAxisControl
{
public:
    // The ball needs 60 pixels beside the label and 64 in height; the fields lie below it and need 62 more.
    qvRotation(const char* title, const qvRect& frame, qvWindow* parent, int id, double x, double y, double z,
               int labelWidth, bool withEditFields);

protected:
    int partAt(const qvPoint& p) override;
    void drag(const qvEvent& event) override;
    void draw(qvDevice& device) override;

private:
    qvPoint center() const { return {m_labelWidth + 27, 31}; }

    int m_labelWidth;
};
