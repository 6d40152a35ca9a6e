#include "panels/panel_kit.h"

void Controls::add(qvTwirlyPane&, std::span<const ControlRow>) {}
void Controls::add(qvTabbedWindow&, std::span<const ControlRow>) {}

qvControl* Controls::find(int) const
{
    return nullptr;
}

double Controls::value(int) const
{
    return 0;
}

void Controls::show(int, double) {}

TablePanel::TablePanel(const qvRect& frame, qvWindow* parent, const char* title, std::span<const ControlRow> rows)
    : qvPanelChild(frame, parent, title)
{
    controls.add(*this, rows);
}

bool TablePanel::onCommand(qvEvent& event)
{
    if (qvPanelChild::onCommand(event))
        return true;
    onControl(event);
    return false;
}
