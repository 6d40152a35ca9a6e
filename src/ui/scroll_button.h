// Two arrows beside a number field: each press adds a step or takes it away, with Shift a big one.
#pragma once

#include "ui/edit_field.h"

class qvScrollButton : public qvControl
{
public:
    // 14 x 17 pixels. The parent hears Clicked, under the id of the field.
    qvScrollButton(const qvRect& frame, qvWindow* parent, int id, qvEditField& field, double step, double bigStep);

    void onPaint() override;
    bool onMouseDown(qvEvent& event) override;
    bool onDoubleClick(qvEvent& event) override { return onMouseDown(event); }

private:
    qvEditField& m_field;
    double m_step, m_bigStep;
    bool m_lower = false; // the half that is pressed
};
