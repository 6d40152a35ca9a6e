#include "core/color.h"

#include <algorithm>

// Reading divides by the largest value, writing multiplies by one more and cuts: so each byte comes back as it was, and
// 1 gives the largest.
template <class Channel>
static Channel channelOf(float value)
{
    const int largest = Channel(-1);
    return value > 0 ? Channel(value < 1 ? value * float(largest + 1) : largest) : 0; // no number gives 0
}

template <class Channel>
static ColorF colorOf(Channel r, Channel g, Channel b, Channel a)
{
    const float scale = 1.0f / Channel(-1);
    return {r * scale, g * scale, b * scale, a * scale};
}

ColorF ColorF::fromRGB8(const uint8_t* p)
{
    return colorOf<uint8_t>(p[0], p[1], p[2], 255);
}

ColorF ColorF::fromRGBA8(const uint8_t* p)
{
    return colorOf(p[0], p[1], p[2], p[3]);
}

ColorF ColorF::fromARGB8(const uint8_t* p)
{
    return colorOf(p[1], p[2], p[3], p[0]);
}

ColorF ColorF::fromRGB16(const uint16_t* p)
{
    return colorOf<uint16_t>(p[0], p[1], p[2], 65535);
}

ColorF ColorF::fromARGB16(const uint16_t* p)
{
    return colorOf(p[1], p[2], p[3], p[0]);
}

ColorF ColorF::fromARGBFloat(const float* p)
{
    return {p[1], p[2], p[3], p[0]};
}

void ColorF::toRGBA8(uint8_t* p) const
{
    rgbToRGB8(*this, p);
    p[3] = channelOf<uint8_t>(a);
}

void ColorF::toARGB8(uint8_t* p) const
{
    p[0] = channelOf<uint8_t>(a);
    rgbToRGB8(*this, p + 1);
}

void ColorF::toARGB16(uint16_t* p) const
{
    p[0] = channelOf<uint16_t>(a);
    rgbToRGB16(*this, p + 1);
}

void ColorF::toARGBFloat(float* p) const
{
    p[0] = a;
    p[1] = r;
    p[2] = g;
    p[3] = b;
}

void rgbToRGB8(const ColorF& colour, uint8_t* p)
{
    p[0] = channelOf<uint8_t>(colour.r);
    p[1] = channelOf<uint8_t>(colour.g);
    p[2] = channelOf<uint8_t>(colour.b);
}

void rgbToRGB16(const ColorF& colour, uint16_t* p)
{
    p[0] = channelOf<uint16_t>(colour.r);
    p[1] = channelOf<uint16_t>(colour.g);
    p[2] = channelOf<uint16_t>(colour.b);
}

void ColorF::addBehind(const ColorF& other)
{
    const float left = 1 - a;
    if (!(left > 0))
        return;
    r += left * other.r;
    g += left * other.g;
    b += left * other.b;
    a += left * other.a;
}

void ColorF::blendOver(const ColorF& other)
{
    if (!(1 - a > 0))
        return;
    ColorF sum = {r * a, g * a, b * a, a};
    sum.addBehind({other.r * other.a, other.g * other.a, other.b * other.a, other.a});
    *this = sum;
    if (a > 0 && a < 1) {
        r /= a;
        g /= a;
        b /= a;
    }
}

void unpremultiplyRGBA8(uint8_t* pixel)
{
    const int alpha = pixel[3];
    for (int i = 0; alpha && i < 3; i++)
        pixel[i] = uint8_t(std::min(255, pixel[i] * 255 / alpha));
}

// Straight colours, neither of them fully transparent
static void composite(const uint8_t* front, const uint8_t* back, uint8_t* out)
{
    const double cover = front[3] / 255.0, left = 1 - cover, backCover = back[3] / 255.0;
    uint8_t sum[4];
    for (int i = 0; i < 3; i++)
        sum[i] = uint8_t(std::min(255.0, left * (backCover * back[i]) + cover * front[i] + 0.5));
    sum[3] = uint8_t(std::min(255.0, left * back[3] + front[3] + 0.5));
    unpremultiplyRGBA8(sum);
    std::copy_n(sum, 4, out);
}

void compositeOverRGBA8(const uint8_t* src, uint8_t* dst)
{
    if (!dst[3])
        std::copy_n(src, 4, dst);
    else if (src[3])
        composite(src, dst, dst);
}

void compositeBehindRGBA8(const uint8_t* colour, uint8_t* pixel)
{
    if (!pixel[3])
        std::copy_n(colour, 4, pixel);
    else if (colour[3])
        composite(pixel, colour, pixel);
}
