#include "views/swatch_control.h"

VolmoSwatchControl::VolmoSwatchControl(const qvRect& frame, qvWindow* parent, int id, SwatchDrag kind, bool, bool, bool,
                                       bool)
    : qvDragCtl(frame, parent, "", id, kind)
{
}

void VolmoSwatchControl::forget(const VolmoStyle&) {}

VolmoStyle* VolmoSwatchControl::style() const
{
    return m_style;
}

void VolmoSwatchControl::setStyle(VolmoStyle* style, bool)
{
    m_style = style;
}

void VolmoSwatchControl::setPictureResource(int) {}

void VolmoSwatchControl::setCell(int row, int column)
{
    m_row = row, m_column = column;
}

void VolmoSwatchControl::cell(int& row, int& column) const
{
    row = m_row, column = m_column;
}
