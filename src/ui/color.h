// The colours that the toolkit draws with.
//
// Channels have 16 bits. Drawing needs 8: some places take the high byte, others divide by 257, and the results can
// differ by one. Each place keeps to its way, so that neighbours fit together.
#pragma once

#include "platform/api.h"

class qvColor
{
public:
    qvColor() = default; // black
    qvColor(int red, int green, int blue) { setRGB(red, green, blue); }
    explicit qvColor(int uiColor) { setUiColor(uiColor); }
    static qvColor fromRef(COLORREF c) { return {GetRValue(c) << 8, GetGValue(c) << 8, GetBValue(c) << 8}; }

    int red() const { return m_red; }
    int green() const { return m_green; }
    int blue() const { return m_blue; }
    bool operator==(const qvColor&) const = default;

    void setRGB(int red, int green, int blue);
    void setHSV(int hue, int saturation, int value); // each from 0 to 65535, which is a whole turn of the hue
    // Entry 0 to 29 of the table of greys and plain colours; others change nothing. 1 is the ground of windows, 6
    // black, 7 the grey of frames and pressed parts, 8 light edges, 10 white.
    void setUiColor(int index);

    COLORREF highBytes() const { return RGB(m_red >> 8, m_green >> 8, m_blue >> 8); } // what devices draw with

private:
    uint16_t m_red = 0, m_green = 0, m_blue = 0;
};

// Entry 0 to 19 of the palette of buttons and menus: 0 white, 2 their face, 6 and 10 grey text, 13 black.
COLORREF paletteColor(int index);
