// The 3D preview: the scene through its camera, with the tools that move things in it. Around it stand the views and
// lenses of the camera, the guides, and what lies behind the scene.
//
// Every control shows a setting of a manager or of the renderer; the panel holds nothing of its own.
#pragma once

#include "document/panel_ids.h"
#include "ui/check_box.h"
#include "ui/color_swatch.h"
#include "ui/menu.h"
#include "ui/panel.h"
#include "ui/picture_chooser.h"
#include "views/toolbar.h"
#include "views/viewer.h"

class qvCaption;

class Volmo3DPanel : public qvPanelChild
{
public:
    Volmo3DPanel(const qvRect& frame, qvWindow* parent);
    ~Volmo3DPanel() override;

    VolmoViewer& viewer() { return *m_viewer; }
    VolmoToolbar& toolbar() { return *m_toolbar; }
    ViewManipulator& manipulator() { return m_toolbar->manipulator(); }
    void redrawViewer();                                                         // when it can be seen
    void nudge(ViewManipulator::Direction direction, bool shift, bool isRepeat); // an arrow key
    void setOfflineCameraCheckbox(bool on);

    using qvPanelChild::refresh;
    void refresh(int kind) override;
    void update(int kind) override; // 0 all, 1 only the view
    void onSize() override;
    bool onCommand(qvEvent& event) override;

private:
    void makeLensMenu();
    void makeGridsMenu();
    void updateControls();
    void showLens();

    void chooseView(int id);
    void saveView();
    void chooseLens(int id);
    void setGuides();
    void switchOfflineCamera(bool redraw);
    void nextDisplayMode();
    void takeBackground();
    void renderFrame();

    std::unique_ptr<qvFill> m_upperLine, m_lowerLine;
    std::unique_ptr<VolmoToolbar> m_toolbar;
    std::unique_ptr<qvCheckbox> m_objectAxes, m_offlineCamera; // the second only with a timeline
    std::unique_ptr<qvTriPictureButton> m_displayMode;
    std::unique_ptr<qvColorControl> m_color;
    std::unique_ptr<qvPictureChooser> m_picture;
    std::unique_ptr<qvCaption> m_caption;
    std::unique_ptr<qvCheckbox> m_usePicture;
    std::unique_ptr<qvMenu> m_views, m_lens, m_grids;
    std::unique_ptr<qvButton> m_render;
    std::unique_ptr<VolmoViewer> m_viewer;
};
