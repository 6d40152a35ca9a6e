#include "ui/tabbed_window.h"

#include <algorithm>

void qvTabbedWindow::addTabStop(qvControl* control)
{
    std::erase_if(m_stops, [](const Stop& stop) { return !stop.watch; });
    const auto same = [&](const Stop& stop) { return stop.control->childId() == control->childId(); };
    if (std::none_of(m_stops.begin(), m_stops.end(), same))
        m_stops.push_back({control, WindowWatch(*control)});
}

bool qvTabbedWindow::onCommand(qvEvent& event)
{
    if (event.type != qvEvent::Command || event.value != qvControl::TabPressed)
        return false;
    std::erase_if(m_stops, [](const Stop& stop) { return !stop.watch; });
    const auto sender = std::find_if(m_stops.begin(), m_stops.end(),
                                     [&](const Stop& stop) { return stop.control->childId() == event.controlId; });
    if (sender == m_stops.end())
        return false;
    // The sender comes first: a control with several fields may have another one.
    const size_t count = m_stops.size(), start = size_t(sender - m_stops.begin()), step = event.shift ? count - 1 : 1;
    for (size_t i = 0, at = start; i < count; i++, at = (at + step) % count) {
        qvControl& control = *m_stops[at].control;
        if (!control.isHidden() && !control.isDisabled() &&
            (event.shift ? control.focusLastField() : control.focusFirstField()))
            break;
    }
    return true;
}
