// What passes between the image of the host and the filter: the selection, the background, and the finished picture.
#include "host/filter_resources.h"
#include "host/tiled_output.h"
#include "host_picture.h"
#include "images/image.h"

#include <gtest/gtest.h>

#include <string>

static void putPixel(RasterImage& picture, int x, int y, float a, float r, float g, float b)
{
    const float argb[] = {a, r, g, b};
    picture.pixels->writePixelFloat(x, y, argb);
}

// ---- The way out

TEST(WriteTiles, BlendsEachKindOfPlane)
{
    constexpr int grey = 1, rgb = 3, multichannel = 7;
    const struct {
        int depth, mode;
        double before;
        float alpha; // of a pixel with red 1, green 0.5 and blue 0
        std::vector<double> after;
    } cases[] = {
        {8, rgb, 100, 0, {100, 100, 100}},
        {8, rgb, 100, 1, {255, 127, 0}},
        {8, rgb, 100, 0.5, {177, 113, 50}},
        {8, rgb, 0, 0.5, {127, 63, 0, 127}},
        {8, grey, 100, 0.5, {125}},
        {8, grey, 0, 1, {151, 255}}, // with transparency
        {8, multichannel, 0, 1, {255, 127}},
        {16, rgb, 1000, 1, {32768, 16384, 0, 32768}},
        {16, rgb, 32768, 0.25, {32768, 28672, 24576}},
        {32, rgb, 0.5, 0.5, {0.75, 0.5, 0.25, 0.75}},
    };
    for (const auto& c : cases) {
        HostPicture host(1, 1, int(c.after.size()), c.depth);
        host.record.imageMode = int16_t(c.mode);
        host.fill(c.before);
        RasterImage picture(1, 1, ARGBFloat);
        putPixel(picture, 0, 0, c.alpha, 1, 0.5, 0);
        writeTiles(host.record, picture, {0, 0, 0, 0});
        for (int plane = 0; plane < host.record.planes; plane++)
            EXPECT_EQ(host.sample(plane, 0, 0), c.after[plane])
                << c.depth << " bits, alpha " << c.alpha << ", plane " << plane;
    }
}

TEST(WriteTiles, WhiteOverWhiteStaysWhite)
{
    constexpr int steps = 1000;
    HostPicture host(steps, 1, 1, 8);
    host.fill(255);
    RasterImage picture(steps, 1, ARGBFloat);
    for (int i = 0; i < steps; i++)
        putPixel(picture, i, 0, float(i) / steps, 1, 1, 1);
    writeTiles(host.record, picture, {0, 0, steps - 1, 0});
    for (int i = 0; i < steps; i++)
        EXPECT_EQ(host.sample(0, i, 0), 255) << i;
}

TEST(WriteTiles, EveryPixelInItsPlace)
{
    // The filter works on a part of the image, the picture covers a part of that, and the mask has holes.
    const Rect16 area = {1, 2, 9, 12};
    const SelectionBox box = {1, 2, 8, 6};
    RasterImage picture(box.width(), box.height(), ARGBFloat);
    for (int y = 0; y < box.height(); y++)
        for (int x = 0; x < box.width(); x++)
            putPixel(picture, x, y, 1, float(x + 10 * y) / 255, 0, 1);
    std::vector<uint8_t> mask(14 * 10);
    for (size_t i = 0; i < mask.size(); i++)
        mask[i] = i % 3 ? 1 : 0;

    for (const int side : {1, 3, 4, 99})
        for (const bool isMasked : {false, true}) {
            HostPicture host(14, 10, 3, 8);
            host.fill(200);
            host.record.filterRect = area;
            host.record.outTileWidth = int16_t(side);
            host.record.outTileHeight = int16_t(side + 1);
            if (isMasked)
                host.setMask(mask);
            writeTiles(host.record, picture, box);
            for (int i = 0; i < 14 * 10; i++) {
                const int x = i % 14 - area.left - box.left, y = i / 14 - area.top - box.top;
                const bool isInside = x >= 0 && x < box.width() && y >= 0 && y < box.height();
                const bool isWritten = isInside && (!isMasked || mask[i]);
                EXPECT_NEAR(host.sample(0, i % 14, i / 14), isWritten ? x + 10 * y : 200, 1) << i << " " << side;
                EXPECT_EQ(host.sample(2, i % 14, i / 14), isWritten ? 255 : 200) << i << " " << side;
            }
        }
}

TEST(WriteTiles, WalksAndReportsRowByRow)
{
    HostPicture host(1000, 700, 4, 8);
    const RasterImage picture(1, 1, ARGBFloat);
    writeTiles(host.record, picture, {0, 0, 0, 0});
    EXPECT_EQ(host.advances, 4 * 3 * 4);
    EXPECT_EQ(host.reports.done, 12);
    EXPECT_EQ(host.reports.total, 12);

    host.abortAt = 5;
    try {
        writeTiles(host.record, picture, {0, 0, 0, 0});
        ADD_FAILURE() << "not stopped";
    } catch (const HostError& error) {
        EXPECT_EQ(error.code, UserCancelled);
    }
    EXPECT_EQ(host.reports.done, 5);
}

// ---- The background

TEST(Background, TakesColoursAndTransparency)
{
    const struct {
        int depth;
        double full;
    } depths[] = {{8, 255}, {16, 32768}, {32, 1}};
    for (const auto& [depth, full] : depths)
        for (const int planes : {3, 4}) {
            HostPicture host(20, 10, planes, depth);
            host.fill(full);
            for (int x = 0; x < 20; x++)
                host.setSample(1, x, 2, 0); // a row in magenta
            if (depth == 32)
                host.setSample(0, 5, 2, 3); // brighter than white
            if (planes == 4) {
                host.setSample(3, 6, 2, 0);
                host.setSample(3, 12, 2, 0);
                host.setSample(3, 7, 2, full / 2);
            }
            const auto image = hostImageToBackground(host.record, {4, 2, 18, 8});
            ASSERT_TRUE(image);
            EXPECT_STREQ(image->name, "|ExtMapBGMedia");
            EXPECT_EQ(image->width(), 15);
            EXPECT_EQ(image->height(), 7);
            const auto pixel = [&](int x, int y) {
                const uint8_t* p = image->pixels->at(x - 4, 8 - y);
                return std::vector<int>(p, p + 4);
            };
            using Pixel = std::vector<int>;
            EXPECT_EQ(pixel(5, 2), Pixel({255, 0, 255, 255}));
            EXPECT_EQ(pixel(5, 3), Pixel({255, 255, 255, 255}));
            if (planes == 4) {
                EXPECT_EQ(pixel(6, 2), Pixel({255, 255, 255, 255})); // the squares count from the picture's corner
                EXPECT_EQ(pixel(12, 2), Pixel({204, 204, 204, 255}));
                EXPECT_NEAR(pixel(7, 2)[1], 128, 1);
                EXPECT_EQ(pixel(7, 2)[3], 255);
            }
        }
    for (const int planes : {1, 2}) {
        HostPicture grey(20, 10, planes, 8);
        grey.fill(255);
        grey.setSample(0, 5, 2, 77);
        const auto image = hostImageToBackground(grey.record, {0, 0, 19, 9});
        ASSERT_TRUE(image);
        const uint8_t* const pixel = image->pixels->at(5, 7);
        EXPECT_EQ(std::vector<int>(pixel, pixel + 4), std::vector<int>({77, 77, 77, 255})) << planes;
    }
    HostPicture inks(20, 10, 2, 8);
    inks.record.imageMode = 7;
    EXPECT_FALSE(hostImageToBackground(inks.record, {0, 0, 19, 9}));
}

// ---- The selection

static std::vector<uint8_t> channelBytes; // of a selection channel
static int16_t channelError;

static SelectionBox selectedIn(const FilterRecord& record)
{
    const ChannelPortsSuite ports = {[](void*, bool* can) {
                                         *can = true;
                                         return 0;
                                     },
                                     [](void*, int32_t, const Rect32*, const PixelMemory* memory) -> int32_t {
                                         std::copy(channelBytes.begin(), channelBytes.end(),
                                                   static_cast<uint8_t*>(memory->data));
                                         return channelError;
                                     }};
    const BufferSuite buffers = {[](const uint32_t*, uint32_t size) -> void* { return new uint8_t[size](); },
                                 [](void** buffer) { delete[] static_cast<uint8_t*>(*buffer); }};
    return selectionBox(record, ports, buffers);
}

static std::vector<int> sides(const SelectionBox& box)
{
    return {box.left, box.top, box.right, box.bottom};
}

TEST(Selection, Box)
{
    HostPicture host(6, 4, 1, 8);
    EXPECT_EQ(sides(selectedIn(host.record)), std::vector({0, 0, 5, 3}));

    std::vector<uint8_t> mask(24);
    host.record.maskRowBytes = 6;
    host.record.maskData = mask.data();
    EXPECT_TRUE(selectedIn(host.record).isEmpty());
    mask[2 * 6 + 3] = 1;
    EXPECT_EQ(sides(selectedIn(host.record)), std::vector({3, 2, 3, 2}));
    mask[1 * 6 + 5] = mask[3 * 6 + 1] = 255;
    EXPECT_EQ(sides(selectedIn(host.record)), std::vector({1, 1, 5, 3}));
}

TEST(Selection, ChannelOfAnyDepth)
{
    HostPicture host(6, 4, 1, 8);
    int port;
    ChannelInfo channel{&port, 8};
    DocumentInfo document{&channel};
    host.record.documentInfo = &document;
    for (const int bytes : {1, 2, 4}) {
        channel.depth = 8 * bytes;
        channelBytes.assign(24 * bytes, 0);
        EXPECT_TRUE(selectedIn(host.record).isEmpty()) << bytes;
        channelBytes[(6 + 4) * bytes] = 1;                 // the lowest byte
        channelBytes[(2 * 6 + 2) * bytes + bytes - 1] = 1; // the highest one
        EXPECT_EQ(sides(selectedIn(host.record)), std::vector({2, 1, 4, 2})) << bytes;
    }
    channelError = -43;
    EXPECT_THROW(selectedIn(host.record), HostError);
    channelError = 0;
    host.record.filterRect = {0, 0, 30000, 30000}; // with 32 bits more than a buffer can hold
    EXPECT_THROW(selectedIn(host.record), std::bad_alloc);
}

// ---- Resources

TEST(FilterResources, ListIsWellFormed)
{
    int32_t size = 0;
    const char* const list = static_cast<const char*>(filterResource("PiPL", 16000, size));
    ASSERT_TRUE(list);
    const auto number = [&](int at) {
        int32_t value;
        std::memcpy(&value, list + at, sizeof value);
        return value;
    };
    std::string keys;
    int at = 8;
    while (at + 16 <= size) {
        for (int shift = 24; shift >= 0; shift -= 8)
            keys += char(number(at + 4) >> shift);
        at += 16 + ((number(at + 12) + 3) & ~3);
    }
    EXPECT_EQ(at, size);
    EXPECT_EQ(number(4), 11);
    EXPECT_EQ(keys, "kindnamecatgverswx86modehstmenblms32fllyfici");
    EXPECT_TRUE(filterResource("aete", 16000, size));
    EXPECT_FALSE(filterResource("PiPL", 1, size));
}
