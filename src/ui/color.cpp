#include "ui/color.h"

#include <algorithm>
#include <cmath>

static constexpr uint16_t uiColors[30][3] = {{0xE600, 0xE600, 0xE600},
                                             {0x8C8C, 0x8C8C, 0x8C8C},
                                             {0xDFDF, 0xDFDF, 0xDFDF},
                                             {0x6464, 0x6464, 0x6464},
                                             {0x2828, 0x2828, 0x2828},
                                             {0xA000, 0xA000, 0xA000},
                                             {0, 0, 0},
                                             {0x8000, 0x8000, 0x8000},
                                             {0xEEEE, 0xEEEE, 0xEEEE},
                                             {0x6464, 0x6464, 0x6464},
                                             {0xFFFF, 0xFFFF, 0xFFFF},
                                             {0, 0, 0},
                                             {0x8D00, 0x8D00, 0xA900},
                                             {0xC700, 0xC700, 0xC700},
                                             {0xD600, 0xD600, 0xFE00},
                                             {0xB4B4, 0xB4B4, 0xB4B4},
                                             {0xE1E1, 0xE1E1, 0xE1E1},
                                             {0x7777, 0x7777, 0x7777},
                                             {0, 0, 0},
                                             {0, 0, 0},
                                             {0xB4B4, 0xB4B4, 0xB4B4},
                                             {0x8888, 0x8888, 0x8888},
                                             {0x8888, 0x8888, 0x8888},
                                             {0x8080, 0x8080, 0x8080},
                                             {0x6666, 0x6666, 0x6666},
                                             {0xFC00, 0, 0},
                                             {0, 0, 0xFC00},
                                             {0, 0xFC00, 0},
                                             {0xC2C2, 0xC2C2, 0xC2C2},
                                             {0x6D00, 0x6D00, 0x6D00}};

static constexpr COLORREF palette[20] = {0xFFFFFF, 0xEEEEEE, 0xB4B4B4, 0xCCCCCC, 0xBBBBBB, 0xAAAAAA, 0x999999,
                                         0x888888, 0x777777, 0x666666, 0x555555, 0x444444, 0x222222, 0x000000,
                                         0x333333, 0x111111, 0xFFCCCC, 0xFF9999, 0xCC6666, 0x993333}; // blue first

COLORREF paletteColor(int index)
{
    return index >= 0 && index < 20 ? palette[index] : 0;
}

void qvColor::setRGB(int red, int green, int blue)
{
    m_red = uint16_t(red);
    m_green = uint16_t(green);
    m_blue = uint16_t(blue);
}

void qvColor::setUiColor(int index)
{
    if (index >= 0 && index < 30)
        setRGB(uiColors[index][0], uiColors[index][1], uiColors[index][2]);
}

void qvColor::setHSV(int hue, int saturation, int value)
{
    // Along the colour circle each channel is full for a third, none for a third, and between them it rises or falls.
    const auto channel = [&](int sixthsFromFull) {
        const double place = std::fmod(hue / 65535.0 * 6 + sixthsFromFull, 6);
        const double missing = std::clamp(std::min(place, 4 - place), 0.0, 1.0);
        return int(value * (1 - saturation / 65535.0 * missing) + 0.5);
    };
    setRGB(channel(5), channel(3), channel(1));
}
