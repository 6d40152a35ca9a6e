// The buttons beside the name of a track: whether it is shown, shown alone, and locked. A press that goes on over other
// rows sets them all to the same state.
#pragma once

#include "ui/control.h"

class VolmoTrackControl;

class VolmoTrackPictureButtonControl : public qvControl
{
public:
    enum Column { Visibility, Solo, Lock, ColumnCount };

    VolmoTrackPictureButtonControl(qvWindow* parent, VolmoTrackControl& row, Column column);

    VolmoTrackControl& row;
    const Column column;
    int state() const; // that of the track
    // False when the track can't have it: cameras are always shown, and a hidden track can't be shown alone.
    bool setState(int state);

    void onPaint() override;
    bool onMouseDown(qvEvent& event) override;
    bool onMouseMove(qvEvent& event) override;
    bool onMouseUp(qvEvent& event) override;
    bool onDoubleClick(qvEvent& event) override { return onMouseDown(event); } // a quick second press

private:
    int nextState() const;
    bool canChange() const;

    bool m_sweeping = false;
    int m_sweepState = 0, m_lastRow = 0; // reached by the sweep
};
