// The forces on flags: wind and gravity. The forces manager holds the values.
#pragma once

#include "panels/panel_kit.h"

class VolmoForcesPanel : public TablePanel
{
public:
    VolmoForcesPanel(const qvRect& frame, qvWindow* parent);

    using TablePanel::refresh;
    void refresh(int) override { update(0); }
    void update(int kind) override;

private:
    void onControl(const qvEvent& event) override;
    void afterEdit(Edit edit);

    DWORD m_flagTime = 0; // milliseconds that the flags took last
};
