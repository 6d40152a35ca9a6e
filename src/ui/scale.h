// Scale factors for X, Y and Z, set by dragging the edges of a box, or its faces for all three.
//
// 200 pixels to the right or up double a factor, to the left or down they bring it to 0.
#pragma once

#include "ui/axis_control.h"

class qvScale : public qvAxisControl
{
public:
    // Made for 120 x 100 pixels; without fields for 70 x 92.
    qvScale(const char* title, const qvRect& frame, qvWindow* parent, int id, double x, double y, double z,
            bool withEditFields);

protected:
    int partAt(const qvPoint& p) override;
    void drag(const qvEvent& event) override;
    void draw(qvDevice& device) override;
};
