// The room of the swatch rows inside a panel that scrolls.
#pragma once

#include "ui/window.h"

class VolmoPane : public qvWindow // holds the rows of a swatch panel, which hears their commands
{
public:
    VolmoPane(const qvRect& frame, qvWindow* parent);
    bool onCommand(qvEvent& event) override;
    void onPaint() override;
};
