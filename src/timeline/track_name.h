// The name of a track on the timeline. A press selects the row, a drag moves it to another place, a double click opens
// a field to rename the track.
#pragma once

#include "ui/control.h"

class VolmoTrackControl;

class VolmoTrackEditControl : public qvControl
{
public:
    VolmoTrackEditControl(qvWindow* parent, VolmoTrackControl& row);

    VolmoTrackControl& row;

    void onPaint() override;
    bool onMouseDown(qvEvent& event) override;
    bool onMouseMove(qvEvent& event) override;
    bool onMouseUp(qvEvent& event) override;
    bool onDoubleClick(qvEvent& event) override;

private:
    bool m_dragging = false;
};
