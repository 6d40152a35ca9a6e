// A push button with a text.
#pragma once

#include "ui/control.h"

#include <optional>

// The face of buttons and menus: grey, or in a colour of its own and then darker while pressed.
class ButtonFace
{
public:
    explicit ButtonFace(const qvColor* color); // copied; null for grey

    const std::optional<qvColor>& color(bool pressed) const { return pressed ? m_pressedColor : m_color; }
    // Rounded, with lines that catch the light
    void draw(qvDevice& device, const qvRect& area, bool pressed, bool disabled) const;

private:
    std::optional<qvColor> m_color, m_pressedColor;
};

// On one line in the middle of the area; when it doesn't fit, from its beginning on.
void drawButtonText(qvDevice& device, const char* text, qvRect area, bool largeFont, bool disabled);

class qvButton : public qvControl
{
public:
    qvButton(const qvRect& frame, qvWindow* parent, const char* title, int id, bool largeFont = false,
             const qvColor* color = nullptr);

    void setButtonText(const char* text); // and redraws

    void onPaint() override;

private:
    ButtonFace m_face;
    bool m_largeFont;
};
