// The small picture of a preset, which can be dragged onto views and other swatches.
//
// It owns nothing: a preset that goes empties the swatches that show it. What a drop does is up to swatch_kinds.
#pragma once

#include "ui/drag_source.h"

#include <memory>

class VolmoStyle;

// What a drag carries. A swatch takes only its own kind.
enum SwatchDrag { NoSwatchDrag, MaterialDrag, DockBadgeDrag, ObjectStyleDrag, LightingStyleDrag, LightDrag };

class VolmoSwatchControl : public qvDragCtl
{
public:
    // showSelection: its frame tells whether the preset is selected. alwaysHighlight: a drag over it lights the whole
    // frame, also when it shows a preset; else it then shows where the other one would be put in, if acceptOnFilled,
    // and refuses it if not. horizontal: that place is beside it, else above it.
    VolmoSwatchControl(const qvRect& frame, qvWindow* parent, int id, SwatchDrag kind, bool showSelection,
                       bool alwaysHighlight, bool acceptOnFilled, bool horizontal);
    ~VolmoSwatchControl() override;
    static void forget(const VolmoStyle& style); // empties all that show it, and ends its drag

    VolmoStyle* style() const { return m_style; } // null: empty
    void setStyle(VolmoStyle* style, bool redraw);
    void setPictureResource(int id);        // shown while it is empty
    void setCell(int row, int column);      // as its panel laid it out, from the first visible row
    void cell(int& row, int& column) const; // -1 and -1: not in a bin

    bool canDrag() const override { return m_style; }
    void* dragPayload() override { return m_style; }

    void onPaint() override;
    bool onMouseDown(qvEvent& event) override;
    bool onDoubleClick(qvEvent& event) override; // as a drop on nothing
    bool dragEnter(qvDragCtl& source, const qvEvent& event) override;
    void dragLeave(qvDragCtl& source, const qvEvent& event) override;
    void dragOver(qvDragCtl& source, const qvEvent& event, bool& showOutline) override; // scrolls a bin near its edges
    void drop(qvDragCtl& source, const qvEvent& event) override;

private:
    enum Mark { NoMark, WholeFrame, InsertionPlace }; // of a drag

    SwatchDrag kind() const { return SwatchDrag(dragKind()); }
    void drawFrame(qvDevice& device) const;
    void drawStyle(qvDevice& device);
    qvRect warningRect() const; // of the mark for missing images

    const bool m_showSelection, m_alwaysHighlight, m_acceptOnFilled, m_horizontal;
    VolmoStyle* m_style = nullptr;
    std::unique_ptr<qvPicture> m_emptyPicture;
    int m_row = -1, m_column = -1;
    Mark m_mark = NoMark;
};
