// Images: pixels of every kind, and what is done with whole pictures.
#include "core/errors.h"
#include "images/image.h"
#include "near.h"
#include "ui/picture.h"

#include <cmath>
#include <gtest/gtest.h>

static ColorF colorOf(const RasterImage& image, int x, int y)
{
    ColorF color;
    image.getColor(x, y, color);
    return color;
}

TEST(Image, KeepsColorsInEveryKind)
{
    const ColorF color{1, 0.5f, 0.25f, 0.75f};
    for (int64_t memoryLimit : {0, 200000}) // in memory, and in a file with one or more tiles held
        for (int kind = RGB8; kind <= ARGBFloat; kind++) {
            SCOPED_TRACE(testing::Message() << "kind " << kind << ", limit " << memoryLimit);
            RasterImage image(300, 200, kind, memoryLimit);
            EXPECT_EQ(image.pixelData() == nullptr,
                      memoryLimit > 0 && kind != RGB8 && 300 * 200 * pixelBytes(kind) > memoryLimit);
            EXPECT_FALSE(image.hasTransparency);
            EXPECT_EQ(image.putColor(299, 0, color), 0);
            EXPECT_EQ(image.putColor(0, 250, color), -1); // the nearest pixel takes it
            EXPECT_TRUE(image.hasTransparency);
            image.flipVertical();
            const double step = kind <= ARGB8 ? 0.005 : 0.0001;
            const bool isZero = kind == Zero16 || kind == Zero16Opaque;
            const ColorF wanted = isZero ? ColorF() : kind == RGB8 ? ColorF{1, 0.5f, 0.25f, 1} : color;
            expectColor(colorOf(image, 299, 199), wanted, step);
            expectColor(colorOf(image, 0, 0), wanted, step);
            expectColor(colorOf(image, 150, 100), kind == RGB8 ? ColorF{0, 0, 0, 1} : ColorF());
            expectColor(colorOf(RasterImage(image, ARGBFloat), 299, 199), wanted, step);
        }
    const RasterImage empty;
    EXPECT_EQ(empty.width(), -1);
    EXPECT_THROW(RasterImage(1, 1, NoPixels), std::bad_alloc);
    EXPECT_THROW(RasterImage(RasterFormat{1, 1, 2, 8}), eBaseError);
    EXPECT_EQ(RasterImage(RasterFormat{4, 3, 4, 8, "name"}).kind, RGBA8);
}

TEST(Image, IsLaidOverABackground)
{
    const struct {
        bool straight, isMarked;
        ColorF image, result; // over blue with alpha 0.5
    } cases[] = {
        {true, false, {1, 0, 0, 0.5f}, {2 / 3.0f, 0, 1 / 3.0f, 0.75f}},
        {true, false, {1, 1, 1, 0}, {0, 0, 1, 0.5f}},
        {false, false, {0.5f, 0, 0, 0.5f}, {0.5f, 0, 0.25f, 0.75f}},
        {true, true, {0.5f, 0, 0, 0.5f}, {0.5f, 0, 0.25f, 0.75f}}, // the mark decides
    };
    for (const auto& c : cases) {
        RasterImage image(1, 2, ARGBFloat), background(1, 2, ARGBFloat);
        background.putColor(0, 0, {0, 0, 1, 0.5f});
        for (int y = 0; y < 2; y++)
            image.putColor(0, y, c.image);
        image.premultiplied = c.isMarked;
        EXPECT_EQ(image.compositeOver(background, c.straight, true), 0);
        expectColor(colorOf(image, 0, 1), c.result);
        expectColor(colorOf(image, 0, 0), c.image.a > 0 ? c.image : ColorF());
        EXPECT_EQ(image.compositeOver(RasterImage(2, 1, RGB8), true, false), -1);
    }
}

TEST(Image, BlurSpreadsCoverageAndKeepsColors)
{
    // A window of 2 × 2 pixels: the middle one counts whole, its neighbours half.
    RasterImage dot(5, 5, ARGBFloat);
    dot.putColor(0, 2, {1, 0.5f, 0, 1});
    dot.blur(1);
    expectColor(colorOf(dot, 0, 2), {1, 0.5f, 0, 1 / 1.5f / 2});
    expectColor(colorOf(dot, 1, 1), {1, 0.5f, 0, 0.5f / 2 * 0.5f / 2});
    expectColor(colorOf(dot, 2, 2), {});

    RasterImage disc(40, 40, RGBA8);
    for (int i = 0; i < 1600; i++)
        if (std::hypot(i % 40 - 20, i / 40 - 20) < 12)
            disc.putColor(i % 40, i / 40, {1, 1, 1, 1});
    disc.blur(1.5, {0, 0, 40, 20});
    int edges = 0;
    for (int i = 0; i < 1600; i++) {
        const ColorF color = colorOf(disc, i % 40, i / 40);
        const bool isEdge = color.a > 0 && color.a < 1;
        edges += isEdge;
        EXPECT_EQ(color.r, color.a > 0 ? 1 : 0) << i;
        EXPECT_FALSE(isEdge && i / 40 >= 20);
    }
    EXPECT_GT(edges, 40);
}

TEST(Image, ScalesByArea)
{
    RasterImage source(3, 1, RGBA8), half(2, 1, RGBA8), large(6, 2, RGB8);
    source.putColor(0, 0, {1, 0, 0, 1});
    source.putColor(1, 0, {0, 1, 0, 1});
    source.resampleInto(half);
    expectColor(colorOf(half, 0, 0), {2 / 3.0f, 1 / 3.0f, 0, 1}, 0.004);
    expectColor(colorOf(half, 1, 0), {0, 1, 0, 1 / 3.0f}, 0.004); // what is clear has no colour
    large.resampleFrom(source);
    expectColor(colorOf(large, 1, 1), {1, 0, 0, 1});
    expectColor(colorOf(large, 2, 0), {0, 1, 0, 1});
    EXPECT_FALSE(large.hasTransparency && large.hasAlpha());
}

TEST(Image, BecomesAPicture)
{
    const struct {
        ColorF color;
        bool isPremultiplied, hasBackground;
        int red, green;
    } cases[] = {
        {{1, 0, 0, 0.5f}, false, false, 127, 0},
        {{0.5f, 0, 0, 0.5f}, true, false, 127, 0},
        {{1, 0, 0, 0.5f}, false, true, 127, 127},
        {{2, -1, 0, 1}, false, true, 255, 0},
    };
    for (const auto& c : cases) {
        RasterImage image(2, 1, ARGBFloat), background(2, 1, RGB8);
        image.putColor(1, 0, c.color);
        image.premultiplied = c.isPremultiplied;
        background.putColor(1, 0, {0, 1, 0, 1});
        const std::unique_ptr<qvPicture> picture(
            image.toPicture(c.hasBackground ? &background : nullptr, nullptr, false, 3, 1));
        EXPECT_EQ(picture->width(), 8);
        EXPECT_EQ(picture->height(), 3);
        const uint8_t* pixel = picture->pixelAddress(4, 1);
        EXPECT_EQ(pixel[2], c.red);
        EXPECT_EQ(pixel[1], c.green);
        EXPECT_EQ(picture->pixelAddress(4, 0)[2], 0);
    }

    // Every byte comes through as it is, into a picture given.
    RasterImage bytes(256, 1, RGB8);
    for (int i = 0; i < 256; i++)
        std::fill_n(bytes.pixels->at(i, 0), 3, uint8_t(i));
    qvPicture target(258, 3, 24);
    std::fill_n(target.pixelAddress(0, 0), 3 * 258, 77);
    for (bool blackEdges : {false, true}) {
        EXPECT_EQ(bytes.toPicture(nullptr, &target, blackEdges, 1, 1), &target);
        for (int i = 0; i < 256; i++)
            EXPECT_EQ(*target.pixelAddress(i + 1, 1), i);
        EXPECT_EQ(*target.pixelAddress(5, 0), blackEdges ? 0 : 77);
    }
    EXPECT_EQ(std::unique_ptr<qvPicture>(RasterImage().toPicture())->width(), 0);
}
