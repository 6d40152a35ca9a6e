// The Material Palette: the materials of the selected object in six docks, by slot.
//
// An empty dock stands for "defaultMtl". A preset that comes into a dock dresses that slot of all selected objects. The
// numbered badges can be dragged onto the view of the bevels.
#pragma once

#include "panels/panel_kit.h"
#include "ui/picture_button.h"
#include "views/swatch_control.h"

#include <array>

class VolmoPalettePanel : public TablePanel
{
public:
    VolmoPalettePanel(const qvRect& frame, qvWindow* parent);

    using TablePanel::refresh;
    void refresh(int) override {}
    void update(int kind) override; // 1: only the docks, as they are

    // 0 to 5; outside of them null, and nothing
    VolmoStyle* entry(int dock) const;
    void showEntry(int dock, VolmoStyle* style);
    // The selected objects take it, too, unless the user refuses. One more dock may be emptied: it was moved.
    void setEntry(int dock, VolmoStyle* style, int emptiedDock = -1);

    void swapSelected();
    std::vector<int> selectedDocks();
    void resetSelected();

    bool onMouseDown(qvEvent& event) override;
    void onSize() override;
    int heightFor(int width) const override;

private:
    static constexpr int dockCount = 6;
    struct Entry {
        int dock;
        VolmoStyle* style;
    };
    struct Dock {
        std::unique_ptr<VolmoSwatchControl> swatch;
        std::unique_ptr<qvPictureButton> badge;
    };

    static int columnsFor(int width);
    void onControl(const qvEvent& event) override;
    void fillDocks();
    void setEntries(const std::vector<Entry>& entries); // as one undo step

    std::array<Dock, dockCount> m_docks;
};
