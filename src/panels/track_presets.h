// Animations of whole tracks that the user keeps as files: a menu to save and apply them, and a button that tries one
// after the other, in an order of its own. There is one of these for objects and one for cameras.
#pragma once

#include "panels/preset_menu.h"

#include <functional>

class VolmoTrackControl;

class TrackPresets
{
public:
    explicit TrackPresets(bool forCamera);

    void fillMenu(qvMenu& menu);
    void chooseItem(int item);
    void tryNext(bool back);

private:
    VolmoTrackControl* targetRow() const; // null: there is none
    VolmoTrackControl* targetRow(const std::function<void()>& recordUndo);
    bool prepareTrack(int item);
    bool load(const std::string& name, bool append);
    void updateOrder();

    const bool m_forCamera;
    PresetMenu m_presets;
    std::vector<std::string> m_order; // of the button
    size_t m_next = 0;                // in it
};
