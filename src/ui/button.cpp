#include "ui/button.h"

#include "ui/device.h"

ButtonFace::ButtonFace(const qvColor* color)
{
    if (!color)
        return;
    m_color = *color;
    m_pressedColor = qvColor(color->red() * 3 / 4, color->green() * 3 / 4, color->blue() * 3 / 4);
}

void ButtonFace::draw(qvDevice& device, const qvRect& area, bool pressed, bool disabled) const
{
    const auto grey = [](int index) { return qvColor::fromRef(paletteColor(index)); };
    qvPen outline(1, grey(disabled ? 7 : 13));
    qvBrush face(color(pressed && !disabled).value_or(grey(pressed && !disabled ? 9 : 2)));
    outline.select(device);
    face.select(device);
    const int left = area.left(), top = area.top(), right = area.right(), bottom = area.bottom();
    RoundRect(device.dc(), left, top, right, bottom, 8, 8);
    if (disabled)
        return;
    const qvColor lit = grey(pressed ? 10 : 0), shaded = grey(pressed ? 7 : 8);
    device.drawLines({{left + 1, bottom - 4}, {left + 1, top + 2}}, lit);
    device.drawLines({{left + 3, top + 1}, {right - 3, top + 1}}, lit);
    device.drawLines({{left + 3, bottom - 2}, {right - 3, bottom - 2}}, shaded);
    device.drawLines({{right - 2, bottom - 4}, {right - 2, top + 2}}, shaded);
}

void drawButtonText(qvDevice& device, const char* text, qvRect area, bool largeFont, bool disabled)
{
    qvFont font(largeFont ? qvFont::Large : qvFont::Small);
    font.select(device);
    area.setHeight(device.textHeight("X"), qvRect::Middle);
    SetTextColor(device.dc(), disabled ? qvColor(3).highBytes() : 0);
    device.drawTextTransparent(text, area, device.textWidth(text) > area.width() ? qvDevice::Left : qvDevice::CenterX);
}

qvButton::qvButton(const qvRect& frame, qvWindow* parent, const char* title, int id, bool largeFont,
                   const qvColor* color)
    : qvControl(frame, parent, title, id), m_face(color), m_largeFont(largeFont)
{
    create();
}

void qvButton::setButtonText(const char* text)
{
    setTitle(text);
    redrawControl();
}

void qvButton::onPaint()
{
    qvPaintDevice screen(this);
    qvOffscreenDevice image(this);
    const qvRect area = clientRect();
    paintBackground(image);
    m_face.draw(image, area, isPressedInside(), isDisabled());
    drawButtonText(image, title(), {2, 0, area.right() - 2, area.bottom()}, m_largeFont, isDisabled());
    image.copyTo(screen);
}
