// The Light Editor: the lights of the scene, one at a time.
#pragma once

#include "panels/lighting_view.h"
#include "panels/panel_kit.h"
#include "views/swatch_control.h"

class LightX;
class VolmoLightStyle;

class VolmoLightPanel : public TablePanel
{
public:
    VolmoLightPanel(const qvRect& frame, qvWindow* parent);
    ~VolmoLightPanel() override;

    using TablePanel::refresh;
    void refresh(int kind) override;
    void update(int kind) override; // 1: only the view, from where the 3D preview looks now

    VolmoLightStyle* style() const { return m_style.get(); } // of the light that is edited; null: none
    void selectLight(int index);                             // outside the list: nothing
    void reloadLight();                                      // its settings have been changed elsewhere
    void releaseStyle();                                     // the scene is about to go

    void onPaint() override;

private:
    void onControl(const qvEvent& event) override;
    LightX* light() const; // null: none
    void showLight();
    void fillMenu();
    void editColor();
    void saveToBin();
    void afterEdit(Edit edit);

    int m_index = 1; // behind "Ambient"
    std::unique_ptr<VolmoLightStyle> m_style;
    VolmoSwatchControl m_swatch;
    VolmoLightingViewer m_viewer;
};
