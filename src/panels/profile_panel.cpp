#include "panels/profile_panel.h"

#include "document/app.h"
#include "document/camera_manager.h"

#include <algorithm>

static constexpr int headHeight = 41;

VolmoProfilePanel::VolmoProfilePanel(const qvRect& frame, qvWindow* parent) : qvPanelChild(frame, parent)
{
    create();
    m_toolbar = std::make_unique<VolmoProfileToolbar>(qvRect(3, 12, 303, 42), this);
    m_upperLine = std::make_unique<qvFill>(qvRect(), this, qvColor(4));
    m_lowerLine = std::make_unique<qvFill>(qvRect(), this, qvColor(4));
    m_viewer = std::make_unique<VolmoProfileViewer>(viewRect(), this, *m_toolbar);
    onSize();
}

qvRect VolmoProfilePanel::viewRect() const
{
    return {0, headHeight, clientRect().width(), std::max(clientRect().height(), headHeight)};
}

void VolmoProfilePanel::onSize()
{
    const qvRect view = viewRect();
    const int width = view.width();
    m_toolbar->setFrame({10, 7, std::max(width, 10), 37});
    m_upperLine->setFrame({0, headHeight - 1, width, headHeight});
    m_lowerLine->setFrame({0, view.bottom() - 1, width, view.bottom()});
    if (!view.height())
        return m_viewer->qvWindow::hide(); // its own operation does nothing
    m_viewer->setFrame(view);
    m_viewer->show();
    m_toolbar->attachView(VolmoProfileViewer::camera(), view);
    getApp()->cameraManager->updateProfileCameraAspect(width, view.height(), false);
}

void VolmoProfilePanel::refresh(int)
{
    m_toolbar->setTool(VolmoProfileToolbar::BandTool);
    m_toolbar->attachView(VolmoProfileViewer::camera(), viewRect());
    getApp()->cameraManager->updateProfileCameraAspect(viewRect().width(), viewRect().height(), true);
    update(0);
}

void VolmoProfilePanel::update(int)
{
    m_viewer->refresh();
}
