// A bin of swatches: a grid of presets with a menu of commands, or a list that also shows their names and notes.
//
// All bins are of this class; a record tells what differs. Only a click on a swatch selects: names and notes are
// reported whenever something else takes the keyboard, a question for instance.
#pragma once

#include "swatches/style_kinds.h"
#include "ui/color_swatch.h"
#include "ui/edit_field.h"
#include "ui/menu.h"
#include "ui/panel.h"
#include "views/swatch_control.h"
#include "views/swatch_pane.h"

#include <span>
#include <vector>

class SwatchPanel;

struct SwatchCommand {
    int id, text; // of uiString. Without an id a separator, without a text not in the menu
    void (*run)(SwatchPanel& panel, const qvEvent& event);
    bool (*isPossible)(SwatchPanel& panel) = nullptr; // null: always
    int textWhenNamed = 0;                            // in place of the other text while names and notes are shown
};

struct SwatchBin {
    SwatchKind kind;
    SwatchDrag drag;
    int cellWidth, cellHeight;
    int swatchId, nameId, notesId; // of the first row
    bool onlyPlaced;               // others have no swatch
    enum { NoTexts, TextsOnDemand, AlwaysTexts } texts;
    int menuWidth, menuText;
    std::span<const SwatchCommand> commands;
};

class SwatchPanel : public qvPanelChild
{
public:
    SwatchPanel(const qvRect& frame, qvWindow* parent, const SwatchBin& bin);

    const SwatchBin& bin;
    StyleList& presets() const { return binOf(bin.kind); }
    qvMenu& menu() { return *m_menu; }

    bool showsTexts() const { return m_showsTexts; }
    void showTexts(bool on);
    void redrawSwatches();
    void scrollTo(const VolmoStyle& preset); // as far as it must to show the whole swatch

    using qvPanelChild::refresh;
    void refresh(int) override { update(1); }
    void update(int kind) override; // 1: makes the swatches anew
    void onSize() override { layOut(); }
    int heightFor(int width) const override;
    void onPaint() override;
    bool onCommand(qvEvent& event) override;

private:
    struct Row {
        std::unique_ptr<VolmoSwatchControl> swatch;
        std::unique_ptr<qvEditField> name, notes; // null in a grid
    };

    void fillMenu(qvMenu& menu);
    std::vector<VolmoStyle*> shownPresets() const;
    int columnsFor(int width) const;
    void makeRows(size_t count);
    void layOut(); // when it is hidden, that waits for the next paint
    void layOutRow(int i, VolmoStyle& preset, const qvRect& cell);
    Row* rowOfId(int firstId, int id); // null: none
    void select(VolmoStyle* preset, bool extend);
    void storeText(const qvEvent& event);

    std::unique_ptr<qvMenu> m_menu;
    std::unique_ptr<qvFill> m_line;
    std::unique_ptr<qvScrollbar> m_bar;
    std::unique_ptr<VolmoPane> m_pane;
    std::vector<Row> m_rows;
    bool m_showsTexts, m_isOutdated = true;
};
