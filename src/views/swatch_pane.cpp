#include "views/swatch_pane.h"

VolmoPane::VolmoPane(const qvRect& frame, qvWindow* parent) : qvWindow(frame, parent, "") {}

bool VolmoPane::onCommand(qvEvent&)
{
    return false;
}

void VolmoPane::onPaint() {}
