// Presets of the settings of one segment. There are four kinds, each with its menu: PosePresets to PathActionPresets.
#pragma once

#include "panels/preset_menu.h"

class SegmentPresets
{
public:
    SegmentPresets();

    void fillMenu(qvMenu& menu); // by its id
    void chooseItem(int menu, int item);

private:
    std::vector<PresetMenu> m_kinds;
};
