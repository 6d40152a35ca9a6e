#include "ui/caption.h"

#include "ui/device.h"

qvCaption::qvCaption(const qvRect& frame, qvWindow* parent, const char* text, bool largeFont, int textFlags,
                     const qvColor* color, bool opaque)
    : qvControl(frame, parent, text, -1), m_largeFont(largeFont), m_opaque(opaque), m_textFlags(textFlags)
{
    if (color)
        setBackgroundColor(*color);
    create();
}

void qvCaption::setText(const char* text)
{
    setTitle(text);
    redrawControl();
}

void qvCaption::setFontSize(int size)
{
    m_largeFont = size == 1;
}

void qvCaption::setTextBackground(const qvColor* color)
{
    if (color)
        setBackgroundColor(*color);
    redrawControl();
}

void qvCaption::onPaint()
{
    qvPaintDevice screen(this);
    qvOffscreenDevice image(this);
    if (m_opaque)
        image.fillRect(clientRect(), backgroundColor());
    else
        paintBackground(image);
    qvFont font(m_largeFont ? qvFont::Large : qvFont::Small);
    font.select(image);
    const int flags = (m_textFlags & CenterX ? qvDevice::CenterX : 0) | (m_textFlags & CenterY ? qvDevice::CenterY : 0);
    SetTextColor(image.dc(), paletteColor(isDisabled() ? 10 : 13));
    image.drawTextTransparent(title(), clientRect(), flags, !m_opaque);
    image.copyTo(screen);
}
