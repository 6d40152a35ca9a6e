// Controls that show a colour.
#pragma once

#include "ui/control.h"

// A click opens the colour chooser. The parent hears Clicked afterwards, also after Cancel.
class qvColorControl : public qvControl
{
public:
    qvColorControl(const qvRect& frame, qvWindow* parent, const char* title, int id, const qvColor& color);

    const qvColor& color() const { return m_color; }
    void setColor(const qvColor& color); // and redraws

    void onPaint() override;
    bool onMouseUp(qvEvent& event) override;

private:
    qvColor m_color;
};

// A line, a frame or a ground for other controls. It tells nothing. Of windows with the same parent the one made first
// is in front: make a ground after what lies on it.
class qvFill : public qvControl
{
public:
    qvFill(const qvRect& frame, qvWindow* parent, const qvColor& color, bool frameOnly = false);

    void setColor(const qvColor& color); // and redraws

    void onPaint() override;
    bool onMouseDown(qvEvent&) override { return true; }
    bool onMouseUp(qvEvent&) override { return true; }
    bool onMouseMove(qvEvent&) override { return true; }

private:
    qvColor m_color;
    bool m_frameOnly;
};
