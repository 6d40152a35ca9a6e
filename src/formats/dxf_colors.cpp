#include "formats/dxf_colors.h"

#include <array>
#include <cmath>

namespace
{

float rounded(double value)
{
    return float(std::round(value * 1000) / 1000);
}

// Ten entries: the hue and its pastel, each in five steps towards black. A level is 0 to 4.
void addHue(ColorF* out, const std::array<int, 3>& levels)
{
    constexpr int full[] = {0, 63, 127, 191, 255}, pastel[] = {127, 159, 191, 223, 255};
    constexpr double brightness[] = {1, 0.651, 0.498, 0.298, 0.149};
    for (int i = 0; i < 10; i++) {
        const auto channel = [&](int level) {
            return rounded(std::round((i % 2 ? pastel : full)[level] * brightness[i / 2]) / 255);
        };
        out[i] = {channel(levels[0]), channel(levels[1]), channel(levels[2]), 1};
    }
}

std::array<ColorF, 256> makePalette()
{
    std::array<ColorF, 256> colors = {{{1, 0, 0, 1},
                                       {1, 1, 0, 1},
                                       {0, 1, 0, 1},
                                       {0, 1, 1, 1},
                                       {0, 0, 1, 1},
                                       {1, 0, 1, 1},
                                       {1, 1, 1, 1},
                                       {0, 0, 0, 1},
                                       {0, 0, 1, 1}}};
    // Around the circle from red, one channel at a time: green up, red down, blue up, green down, red up, blue down.
    std::array<int, 3> levels = {4, 0, 0};
    for (int hue = 0; hue < 24; hue++) {
        addHue(&colors[size_t(9 + hue * 10)], levels);
        const int side = hue / 4;
        levels[size_t((4 - side % 3) % 3)] += side % 2 ? -1 : 1;
    }
    // Entries that don't follow the rule
    colors[33] = {1, 1, 1, 1};
    colors[61] = {0.496F, 0.651F, 0, 1};
    colors[213] = {0.498F, 0, 0.506F, 1};

    int next = 249;
    for (float grey : {0.196F, 0.329F, 0.463F, 0.6F, 0.733F, 0.867F, 1.0F})
        colors[size_t(next++)] = {grey, grey, grey, 1};
    return colors;
}

const std::array<ColorF, 256>& palette()
{
    static const std::array<ColorF, 256> colors = makePalette();
    return colors;
}

}

int nearestDxfColor(const ColorF& color)
{
    int best = 0;
    float bestDistance = 400000;
    for (int i = 0; i < 256; i++) {
        const ColorF& entry = palette()[size_t(i)];
        const float r = entry.r - color.r, g = entry.g - color.g, b = entry.b - color.b;
        const float distance = r * r + g * g + b * b;
        if (distance < bestDistance) {
            bestDistance = distance;
            best = i;
        }
    }
    return best + 1;
}

ColorF dxfColor(int number)
{
    return number >= 1 && number <= 256 ? palette()[size_t(number - 1)] : ColorF{0, 0, 0, 1};
}
