// The dialog in which 3D text is typed and styled.
//
// Everything happens in the copy of the text that its field edits. So Cancel has nothing to take back, and OK hands the
// copy to the object manager, which makes the letters.
#pragma once

#include "panels/panel_kit.h"
#include "ui/width_marker.h"
#include "views/text_edit.h"

class VolmoTextDialog : public TableDialog
{
public:
    // A null block stands for new text, which begins in that font.
    VolmoTextDialog(TextBlock* block, const char* fontName, bool centre, int width, int height);

    TextBlock* block() const { return m_block; } // after OK: null when nothing was left to show
    bool isCenterChecked() const { return controls.value(CenterOption); }

    void beginEditing() override { m_edit->focus(); }
    bool onKeyDown(qvEvent& event) override;
    bool onMouseUp(qvEvent& event) override;
    void onSize() override;

protected:
    void onControl(const qvEvent& event) override;
    bool accept() override;
    bool onQuit() override;

private:
    enum Id { FontMenu = 3, CenterOption = 10, LeadingField = 14, WidthMarker = 26, Text, AcrossBar, DownBar };
    static constexpr int firstAlignment = 4;
    struct NumberRow; // an attribute that is typed
    static const NumberRow numberRows[];

    void addNumber(const NumberRow& row);
    void replaceMissingFonts(); // and tells the user
    void chooseFont(int place);
    void enterNumber(const NumberRow& row, const qvEvent& event);
    void setNumber(const NumberRow& row, double value);
    void showAttributes();
    void layOut();
    void scroll(bool toCaret);
    bool isChanged(const TextBlock* before) const;
    void takeText();

    TextBlock* m_block;
    std::unique_ptr<VolmoTextEdit> m_edit;
    std::unique_ptr<qvWidthMarker> m_marker;
    std::unique_ptr<qvScrollbar> m_across, m_down;
};
