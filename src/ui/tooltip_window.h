// A hover help: its title on light yellow, above all other windows. The owner places, shows and hides it.
#pragma once

#include "ui/window.h"

class qvToolTipWindow : public qvWindow
{
public:
    explicit qvToolTipWindow(const qvRect& frame); // hidden

    void show() override; // leaves the keyboard where it is
    void onPaint() override;

protected:
    DWORD windowStyle() const override;
    DWORD extendedStyle() const override;
};
