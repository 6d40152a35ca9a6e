// The output panel: how finely renders are sampled.
#pragma once

#include "ui/caption.h"
#include "ui/menu.h"
#include "ui/panel.h"

class VolmoOutputPanel : public qvPanelChild
{
public:
    VolmoOutputPanel(const qvRect& frame, qvWindow* parent);

    using qvPanelChild::refresh;
    void refresh(int) override { update(0); }
    void update(int kind) override;
    bool onCommand(qvEvent& event) override;

private:
    std::unique_ptr<qvMenu> m_antiAlias;
    std::unique_ptr<qvCaption> m_rendererName;
};

// Renders the scene over its background, in the shape of the output and the size of the 3D preview, which then shows it
// until it is painted again. A render that fails or is stopped leaves the view as it was.
void showRenderedPreview();
