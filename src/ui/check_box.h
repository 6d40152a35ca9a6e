// A check box, or one of several radio buttons: the owner unchecks the others.
#pragma once

#include "ui/control.h"

class qvCheckbox : public qvControl
{
public:
    qvCheckbox(const qvRect& frame, qvWindow* parent, const char* label, int id, bool boxOnLeft = true,
               bool radio = false, const qvColor* color = nullptr, bool largeFont = false);

    void check() { setChecked(true); } // these two redraw and don't report
    void uncheck() { setChecked(false); }
    bool isChecked() const { return m_checked; }
    void setLabel(const char* text); // and redraws

    void onPaint() override;
    bool onMouseDown(qvEvent& event) override;
    bool onMouseUp(qvEvent& event) override; // Clicked, after a change
    bool onMouseMove(qvEvent& event) override;
    bool onDoubleClick(qvEvent& event) override { return onMouseDown(event); } // a quick second click

private:
    void setChecked(bool on);
    qvRect boxRect() const;
    int groundColor() const; // within the box
    void drawBox(qvDevice& device) const;
    void drawRadio(qvDevice& device) const;

    bool m_boxOnLeft, m_radio, m_largeFont, m_checked = false;
    bool m_filled; // with a colour of its own; else it shows what lies behind
};
