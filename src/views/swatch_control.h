// The small picture of a preset, which can be dragged onto views and other swatches.
#pragma once

#include "ui/drag_source.h"

class VolmoStyle;

// What a drag carries. A swatch takes only its own kind.
enum SwatchDrag { NoSwatchDrag, MaterialDrag, DockBadgeDrag, ObjectStyleDrag, LightingStyleDrag, LightDrag };

class VolmoSwatchControl : public qvDragCtl
{
public:
    VolmoSwatchControl(const qvRect& frame, qvWindow* parent, int id, SwatchDrag kind, bool showSelection,
                       bool alwaysHighlight, bool acceptOnFilled, bool horizontal);
    static void forget(const VolmoStyle& style); // empties all that show it, and ends its drag

    VolmoStyle* style() const; // null: empty
    void setStyle(VolmoStyle* style, bool redraw);
    void setPictureResource(int id);        // shown while it is empty
    void setCell(int row, int column);      // as its panel laid it out, from the first visible row
    void cell(int& row, int& column) const; // -1 and -1: not in a bin

private:
    VolmoStyle* m_style = nullptr;
    int m_row = -1, m_column = -1;
};
