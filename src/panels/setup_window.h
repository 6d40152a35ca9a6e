// The set-up window with its keys: the shortcuts of the menus, the letters that choose modes and tools, and the arrows
// that move what is selected. Keys reach it when no control wants them.
#pragma once

#include "ui/frame_window.h"

class VolmoFrameWindow : public qvFrameWindow
{
public:
    using qvFrameWindow::qvFrameWindow;

    bool onKeyDown(qvEvent& event) override;
    bool onKeyUp(qvEvent& event) override;
    bool onOtherMessage(qvEvent& event) override;

protected:
    void controlKeyDown(const qvEvent& event);
    void plainKeyDown(const qvEvent& event);
};
