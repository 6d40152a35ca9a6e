// A text that can't be edited.
#pragma once

#include "ui/control.h"

class qvCaption : public qvControl
{
public:
    enum TextFlags { Left = 1, CenterX = 2, CenterY = 4 };

    // Without a colour the ground is UI colour 1. An opaque caption fills itself with the colour and has one line;
    // others show what lies behind them and break their text into lines.
    qvCaption(const qvRect& frame, qvWindow* parent, const char* text, bool largeFont = false, int textFlags = Left,
              const qvColor* color = nullptr, bool opaque = false);

    void setText(const char* text);               // and redraws
    void setFontSize(int size);                   // 0 small, 1 large
    void setTextBackground(const qvColor* color); // null only redraws

    void onPaint() override;
    bool onMouseDown(qvEvent&) override { return false; }
    bool onMouseUp(qvEvent&) override { return false; }
    bool onMouseMove(qvEvent&) override { return false; }

private:
    bool m_largeFont, m_opaque;
    int m_textFlags;
};
