// A button that takes a colour from anywhere on the screen. After a click on it, the next press takes the colour under
// the pointer, live while it is held; then the parent hears Clicked.
#pragma once

#include "ui/picture_button.h"

class qvColorControl;

class qvDropper : public qvPictureButton
{
public:
    qvDropper(const qvRect& frame, qvWindow* parent, int id, qvColorControl* target); // shows the colour; may be null

    void notifyParent(intptr_t value, int type = qvEvent::Other) override;

private:
    void takeColor();

    HWND m_target;
};
