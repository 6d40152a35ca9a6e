// A number with its label and two arrows.
//
// The three parts lie in the parent, at (x, y) in its client area; this control itself has no place. The field and the
// arrows tell the parent themselves, both under this control's id.
#pragma once

#include "ui/caption.h"
#include "ui/edit_field.h"
#include "ui/scroll_button.h"

#include <array>

class qvCapEd : public qvControl
{
public:
    // The label ends at x, or lies above the field. The arrows change the number by `step`, with Shift by `bigStep`.
    // The field is entered into the parent's tab stops.
    qvCapEd(qvWindow* parent, int id, const char* label, bool labelAbove, int x, int y, int labelWidth, double value,
            double step, double bigStep, int fieldWidth);

    qvEditField& field() { return m_field; }

    void show() override;
    void hide() override;
    bool isHidden() const override { return m_field.isHidden(); }
    void setBackgroundColor(const qvColor& color) override;
    void redrawControl() override { m_field.redrawControl(); }
    void disable() override;
    void enable() override;
    void beginEditing() override { m_field.beginEditing(); }
    bool focusFirstField() override { return m_field.focusFirstField(); }

private:
    std::array<qvControl*, 3> parts() { return {&m_caption, &m_field, &m_arrows}; }

    qvCaption m_caption;
    qvEditField m_field;
    qvScrollButton m_arrows;
};
