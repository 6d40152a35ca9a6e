#include "views/swatch_pane.h"

#include "ui/device.h"

VolmoPane::VolmoPane(const qvRect& frame, qvWindow* parent) : qvWindow(frame, parent, "")
{
    create();
}

bool VolmoPane::onCommand(qvEvent& event)
{
    return parent()->onCommand(event);
}

void VolmoPane::onPaint()
{
    qvPaintDevice device(this);
    paintBackground(device);
}
