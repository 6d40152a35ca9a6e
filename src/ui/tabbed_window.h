// A window in which the Tab key leads from field to field.
#pragma once

#include "ui/control.h"

#include <vector>

class qvTabbedWindow : public qvWindow
{
public:
    using qvWindow::qvWindow;

    // In the order of the Tab key; a second control with the same id is ignored. Deleted ones leave the list.
    void addTabStop(qvControl* control);

    // Answers true for a Tab that it has handled: its field is one of the tab stops. Derived windows call it first.
    bool onCommand(qvEvent& event) override;

private:
    struct Stop {
        qvControl* control;
        WindowWatch watch;
    };
    std::vector<Stop> m_stops;
};
