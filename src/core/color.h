// Colours, and their conversions from and to stored pixels.
#pragma once

#include <cstdint>

// Channels from 0 to 1. The colour is straight (not multiplied with alpha) unless an operation says otherwise.
struct ColorF {
    float r = 0, g = 0, b = 0, a = 0;

    bool operator==(const ColorF&) const = default;

    [[nodiscard]] static ColorF fromRGB8(const uint8_t* rgb); // opaque
    [[nodiscard]] static ColorF fromRGBA8(const uint8_t* rgba);
    [[nodiscard]] static ColorF fromARGB8(const uint8_t* argb);
    [[nodiscard]] static ColorF fromRGB16(const uint16_t* rgb); // opaque
    [[nodiscard]] static ColorF fromARGB16(const uint16_t* argb);
    [[nodiscard]] static ColorF fromARGBFloat(const float* argb);

    void toRGBA8(uint8_t* rgba) const;
    void toARGB8(uint8_t* argb) const;
    void toARGB16(uint16_t* argb) const;
    void toARGBFloat(float* argb) const;

    void addBehind(const ColorF& other); // both premultiplied: other goes behind this one
    void blendOver(const ColorF& other); // both straight: this one over the other
};

// Channel by channel, alpha too
inline ColorF operator+(const ColorF& c, const ColorF& d)
{
    return {c.r + d.r, c.g + d.g, c.b + d.b, c.a + d.a};
}
inline ColorF operator*(const ColorF& c, const ColorF& d)
{
    return {c.r * d.r, c.g * d.g, c.b * d.b, c.a * d.a};
}
inline ColorF operator*(const ColorF& c, float s)
{
    return {c.r * s, c.g * s, c.b * s, c.a * s};
}

void rgbToRGB8(const ColorF& colour, uint8_t* rgb);
void rgbToRGB16(const ColorF& colour, uint16_t* rgb);

// Pixels of four bytes: r, g, b, a
void unpremultiplyRGBA8(uint8_t* pixel);
void compositeOverRGBA8(const uint8_t* src, uint8_t* dst);        // src in front; dst takes the result
void compositeBehindRGBA8(const uint8_t* colour, uint8_t* pixel); // pixel in front; it takes the result
