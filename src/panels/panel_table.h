// The panels of the set-up window: titles, sizes, and what makes them.
#pragma once

#include "document/panel_ids.h"
#include "ui/panel.h"

#include <memory>

struct PanelRow {
    const char *title, *menuItem;
    int width, height; // of the content; 0: what the panel itself says
    bool scrollsAcross, scrollsDown;
    std::unique_ptr<qvPanelChild> (*make)(const qvRect& frame, qvWindow* parent);
};
extern const PanelRow panelTable[PanelCount]; // by PanelId

template <class Panel>
std::unique_ptr<qvPanelChild> makePanel(const qvRect& frame, qvWindow* parent)
{
    return std::make_unique<Panel>(frame, parent);
}
