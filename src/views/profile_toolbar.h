// The tools of the bevel view: one edits the bands of material, three move the view.
#pragma once

#include "ui/menu.h"
#include "views/profile_editor.h"
#include "views/view_manipulator.h"

class VolmoProfileToolbar : public qvWindow
{
public:
    enum Tool { BandTool = 0, MaterialTool = 1, InertTool = 2, DollyTool = 3, HandTool = 4, ZoomTool = 5 };

    VolmoProfileToolbar(const qvRect& frame, qvWindow* parent);

    ProfileCurveEditor& editor() { return m_editor; }
    ViewManipulator& manipulator() { return m_manipulator; }
    void attachView(CameraX* camera, const qvRect& view);

    int tool() const { return m_tool; }
    bool movesView() const { return m_tool >= DollyTool; } // the manipulator's turn, else the editor's
    void setTool(int tool);                                // the band tool also shows the bands
    void borrowTool(int tool);                             // until it is given back
    void giveBackTool() { takeTool(m_ownTool); }

    bool onCommand(qvEvent& event) override;
    void onSize() override;

private:
    void takeTool(int tool);
    void showBands(bool on);

    ViewManipulator m_manipulator{nullptr, {}};
    ProfileCurveEditor m_editor;
    std::unique_ptr<qvMenu> m_commands;
    std::unique_ptr<qvPictureButton> m_bands, m_arrow, m_hand, m_dolly, m_zoom;
    int m_tool = BandTool, m_ownTool = BandTool;
};
