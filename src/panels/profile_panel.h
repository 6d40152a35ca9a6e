// The profile viewer: the bevels of the current object, with the bands of material along them.
#pragma once

#include "ui/color_swatch.h"
#include "ui/panel.h"
#include "views/profile_toolbar.h"
#include "views/profile_viewer.h"

class VolmoProfilePanel : public qvPanelChild
{
public:
    VolmoProfilePanel(const qvRect& frame, qvWindow* parent);

    VolmoProfileViewer& viewer() { return *m_viewer; }
    ProfileCurveEditor& editor() { return m_toolbar->editor(); }
    VolmoProfileToolbar& toolbar() { return *m_toolbar; }

    using qvPanelChild::refresh;
    void refresh(int kind) override;
    void update(int kind) override;
    void onSize() override;

private:
    qvRect viewRect() const; // of height 0 when there is no room

    std::unique_ptr<VolmoProfileToolbar> m_toolbar;
    std::unique_ptr<qvFill> m_upperLine, m_lowerLine;
    std::unique_ptr<VolmoProfileViewer> m_viewer;
};
