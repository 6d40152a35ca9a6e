#include "host/host_image.h"
#include "core/color.h"
#include "images/image.h"

#include <algorithm>
#include <climits>
#include <iterator>
#include <new>

static int rowsOf(const Rect32& rect)
{
    return rect.bottom - rect.top;
}
static int columnsOf(const Rect32& rect)
{
    return rect.right - rect.left;
}

int colourPlanes(const FilterRecord& record)
{
    constexpr int multichannel = 7; // two planes are two inks
    return record.planes == 1 || (record.planes == 2 && record.imageMode != multichannel) ? 1 : 3;
}

// ---- Selection. A pixel is selected when any of its bits is set.

static SelectionBox maskBounds(const uint8_t* bytes, ptrdiff_t rowBytes, int pixelBytes, int width, int height)
{
    SelectionBox box{INT_MAX, 0, -1, -1};
    const auto isSet = [](uint8_t byte) { return byte != 0; };
    for (int y = 0; y < height; y++) {
        const uint8_t* const row = bytes + y * rowBytes;
        const uint8_t* const end = row + ptrdiff_t(width) * pixelBytes;
        const uint8_t* const first = std::find_if(row, end, isSet);
        if (first == end)
            continue;
        const auto last = std::find_if(std::reverse_iterator(end), std::reverse_iterator(first), isSet);
        box.left = std::min(box.left, int((first - row) / pixelBytes));
        box.right = std::max(box.right, int((last.base() - 1 - row) / pixelBytes));
        if (box.bottom < 0)
            box.top = y;
        box.bottom = y;
    }
    return box;
}

static SelectionBox channelBounds(const ChannelInfo& channel, const Rect32& area, const ChannelPortsSuite& ports,
                                  const BufferSuite& buffers)
{
    bool canRead = false;
    checkHost(channel.port ? ports.CanRead(channel.port, &canRead) : BadParameters);
    checkHost(canRead ? 0 : BadParameters);

    const int pixelBytes = std::max(channel.depth / 8, 1);
    const int64_t rowBytes = int64_t(columnsOf(area)) * pixelBytes, size = rowBytes * rowsOf(area);
    void* buffer = size <= INT_MAX ? buffers.New(nullptr, uint32_t(size)) : nullptr;
    if (!buffer)
        throw std::bad_alloc();
    const PixelMemory memory = {buffer, int32_t(rowBytes * 8), pixelBytes * 8, 0, channel.depth};
    const int32_t error = ports.ReadPixelsFromLevel(channel.port, 0, &area, &memory);
    const SelectionBox box =
        error ? SelectionBox()
              : maskBounds(static_cast<uint8_t*>(buffer), rowBytes, pixelBytes, columnsOf(area), rowsOf(area));
    buffers.Dispose(&buffer);
    checkHost(error);
    return box;
}

SelectionBox selectionBox(const FilterRecord& record, const ChannelPortsSuite& ports, const BufferSuite& buffers)
{
    const Rect32 area = filterRect(record);
    if (record.maskData)
        return maskBounds(static_cast<uint8_t*>(record.maskData), record.maskRowBytes, 1, columnsOf(area),
                          rowsOf(area));
    if (record.documentInfo && record.documentInfo->selection)
        return channelBounds(*record.documentInfo->selection, area, ports, buffers);
    return {0, 0, columnsOf(area) - 1, rowsOf(area) - 1};
}

// ---- Background

static uint8_t levelOf(const void* samples, int depth, int x)
{
    if (depth == 8)
        return static_cast<const uint8_t*>(samples)[x];
    if (depth == 16)
        return uint8_t(std::min(static_cast<const uint16_t*>(samples)[x] * 255 / 32768, 255));
    const float level = static_cast<const float*>(samples)[x] * 255;
    return level > 0 ? uint8_t(std::min(level, 255.0f)) : 0;
}

// Takes over the plane that the host serves: `channel` 0 to 2 are colours, 3 is the transparency.
static void fillChannel(const FilterRecord& record, int channel, const SelectionBox& box, RasterImage& image)
{
    constexpr uint8_t checkers[2][4] = {{255, 255, 255, 255}, {204, 204, 204, 255}};
    for (int y = 0; y < image.height(); y++) {
        const uint8_t* const samples =
            static_cast<uint8_t*>(record.outData) + ptrdiff_t(box.top + y) * record.outRowBytes;
        const uint8_t* const mask =
            record.maskData ? static_cast<uint8_t*>(record.maskData) + ptrdiff_t(box.top + y) * record.maskRowBytes
                            : nullptr;
        uint8_t* pixel = image.pixels->at(0, image.height() - 1 - y);
        for (int x = 0; x < image.width(); x++, pixel += 4) {
            if (mask && !mask[box.left + x])
                continue;
            pixel[channel] = levelOf(samples, record.depth, box.left + x);
            if (channel == 3)
                compositeBehindRGBA8(checkers[(x / 8 + y / 8) % 2], pixel);
        }
    }
}

std::unique_ptr<RasterImage> hostImageToBackground(FilterRecord& record, const SelectionBox& box)
{
    const int colours = colourPlanes(record);
    if (record.planes < colours)
        return nullptr;
    auto image = std::make_unique<RasterImage>(box.width(), box.height(), RGBA8);
    image->setName("|ExtMapBGMedia");
    for (int plane = 0; plane < std::min<int>(record.planes, colours + 1); plane++) {
        advanceTo(record, filterRect(record), plane);
        if (plane == colours)
            fillChannel(record, 3, box, *image);
        else
            for (int channel = plane; channel < 3; channel += colours)
                fillChannel(record, channel, box, *image);
    }
    if (record.planes == colours)
        for (size_t i = 0, count = size_t(image->width()) * size_t(image->height()); i < count; i++)
            image->pixelData()[4 * i + 3] = 255;
    reportProgress(record, 1, record.planes);
    return image;
}
