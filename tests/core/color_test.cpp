// Colours: stored pixels, blending.
#include "core/color.h"

#include <gtest/gtest.h>

#include <array>
#include <cmath>

using Pixel = std::array<uint8_t, 4>;

TEST(Color, StoredChannelsComeBack)
{
    for (int i = 0; i < 65536; i++) {
        const uint16_t in[4] = {uint16_t(i), 65535, 0, uint16_t(65535 - i)};
        uint16_t out[4];
        ColorF::fromARGB16(in).toARGB16(out);
        for (int c = 0; c < 4; c++)
            ASSERT_NEAR(out[c], in[c], 1); // a float is just too short for all 65,536
        ASSERT_EQ(ColorF::fromRGB16(in).a, 1);
    }
    for (int i = 0; i < 256; i++) {
        const Pixel in = {uint8_t(i), 255, 0, uint8_t(255 - i)};
        Pixel out;
        ColorF::fromRGBA8(in.data()).toRGBA8(out.data());
        ASSERT_EQ(out, in);
        ColorF::fromARGB8(in.data()).toARGB8(out.data());
        ASSERT_EQ(out, in);
        ASSERT_EQ(ColorF::fromRGB8(in.data()).a, 1);
    }
}

TEST(Color, IsClampedBeforeItIsCut)
{
    const struct {
        float value;
        int stored;
    } cases[] = {{0.5f, 128}, {0.999f, 255}, {1, 255}, {1e20f, 255},
                 {-0.2f, 0},  {-1e20f, 0},   {NAN, 0}, {INFINITY, 255}};
    for (const auto& c : cases) {
        uint8_t rgb[3];
        rgbToRGB8({c.value, 0, 0, 1}, rgb);
        EXPECT_EQ(rgb[0], c.stored) << c.value;
    }
}

TEST(Color, BlendsStraightAndPremultiplied)
{
    ColorF straight = {1, 0, 0, 0.5f};
    straight.blendOver({0, 1, 0, 0.5f});
    EXPECT_FLOAT_EQ(straight.r, 2 / 3.0f);
    EXPECT_FLOAT_EQ(straight.g, 1 / 3.0f);
    EXPECT_FLOAT_EQ(straight.a, 0.75f);

    ColorF premultiplied = {0.5f, 0, 0, 0.5f};
    premultiplied.addBehind({0, 0.5f, 0, 0.5f});
    EXPECT_EQ(premultiplied, (ColorF{0.5f, 0.25f, 0, 0.75f}));
}

TEST(Color, CompositesPixels)
{
    const struct {
        Pixel front, back, result;
    } cases[] = {
        {{10, 20, 30, 255}, {1, 2, 3, 200}, {10, 20, 30, 255}},
        {{10, 20, 30, 40}, {1, 2, 3, 0}, {10, 20, 30, 40}},
        {{10, 20, 30, 0}, {1, 2, 3, 77}, {1, 2, 3, 77}},
        {{255, 255, 255, 128}, {0, 0, 0, 255}, {128, 128, 128, 255}},
        {{255, 255, 255, 90}, {255, 255, 255, 90}, {255, 255, 255, 148}},
    };
    for (const auto& c : cases) {
        Pixel over = c.back, behind = c.front;
        compositeOverRGBA8(c.front.data(), over.data());
        compositeBehindRGBA8(c.back.data(), behind.data());
        EXPECT_EQ(over, c.result);
        EXPECT_EQ(behind, c.result);
    }
    for (int alpha = 0; alpha < 256; alpha++) {
        Pixel white = {uint8_t(alpha), uint8_t(alpha), uint8_t(alpha), uint8_t(alpha)};
        unpremultiplyRGBA8(white.data());
        EXPECT_EQ(white[0], alpha ? 255 : 0) << alpha;
    }
}
