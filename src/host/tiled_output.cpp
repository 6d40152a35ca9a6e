#include "host/tiled_output.h"
#include "app/plug.h"
#include "images/image.h"
#include "render/render_progress.h"

#include <algorithm>
#include <utility>

// What a plane takes of a pixel, which is alpha, red, green and blue
enum Channel { Opacity, Red, Green, Blue, Brightness };

static double levelOf(const float* pixel, int channel)
{
    if (channel == Opacity) // transparency itself becomes opaque
        return 1;
    if (channel == Brightness) // of a grey exactly its level
        return pixel[Green] + 0.299 * (pixel[Red] - pixel[Green]) + 0.114 * (pixel[Blue] - pixel[Green]);
    return pixel[channel];
}

// In doubles, since what is cut off must not be a rounding error: white over white would lose a level.
template <class Sample>
static void blendRow(void* row, int offset, const uint8_t* mask, const float* pixel, int count, int channel,
                     double full)
{
    Sample* const samples = static_cast<Sample*>(row) + offset;
    for (int i = 0; i < count; i++, pixel += 4) {
        if (pixel[0] == 0 || (mask && !mask[i]))
            continue;
        const double present = samples[i], wanted = levelOf(pixel, channel) * full;
        samples[i] = Sample(present + pixel[0] * (wanted - present));
    }
}

// `tile` is the part that the host serves, counted from the corner of the filter rectangle like the box.
static void compositeTile(const FilterRecord& record, const Rect32& tile, int channel, const RasterImage& picture,
                          const SelectionBox& box)
{
    const int left = std::max(tile.left, box.left), right = std::min(tile.right, box.right + 1);
    const int top = std::max(tile.top, box.top), bottom = std::min(tile.bottom, box.bottom + 1);
    const auto blend = record.depth == 8    ? blendRow<uint8_t>
                       : record.depth == 16 ? blendRow<uint16_t>
                                            : blendRow<float>;
    const double full = record.depth == 8 ? 255 : record.depth == 16 ? 32768 : 1;
    for (int y = top; y < bottom && left < right; y++) {
        const ptrdiff_t row = y - tile.top;
        const uint8_t* mask = static_cast<const uint8_t*>(record.maskData);
        if (mask)
            mask += row * record.maskRowBytes + (left - tile.left);
        blend(static_cast<uint8_t*>(record.outData) + row * record.outRowBytes, left - tile.left, mask,
              reinterpret_cast<const float*>(picture.pixels->at(left - box.left, y - box.top)), right - left, channel,
              full);
    }
}

void writeTiles(FilterRecord& record, const RasterImage& picture, const SelectionBox& box)
{
    const Rect32 all = filterRect(record);
    const int width = record.outTileWidth, height = record.outTileHeight;
    const int tileRows = (all.bottom - all.top + height - 1) / height;
    const int colours = colourPlanes(record);
    int done = 0;
    for (int plane = 0; plane < record.planes; plane++) {
        const int channel = plane >= colours ? Opacity : colours == 1 ? Brightness : Red + plane;
        for (int top = all.top; top < all.bottom; top += height) {
            for (int left = all.left; left < all.right; left += width) {
                const int bottom = std::min(top + height, all.bottom), right = std::min(left + width, all.right);
                advanceTo(record, {top, left, bottom, right}, plane);
                compositeTile(record, {top - all.top, left - all.left, bottom - all.top, right - all.left}, channel,
                              picture, box);
            }
            reportProgress(record, ++done, record.planes * tileRows);
        }
    }
}

namespace
{

// Tells the host how far the rendering is, and lets it stop that, while this lives.
struct StopsForHost {
    explicit StopsForHost(const FilterRecord& record) : record(record) { setRenderProgressCallback(ask, this); }
    ~StopsForHost() { setRenderProgressCallback(nullptr, nullptr); }

    static void ask(void* data, int done, int total)
    {
        auto& [record, told] = *static_cast<StopsForHost*>(data);
        if (total && std::exchange(told, done) != done) // some ask for every row of pixels
            record.progressProc(done, total);
        if (record.abortProc())
            setRenderAbort(true, 0);
    }

    const FilterRecord& record;
    int told = 0;
};

}

void renderTiles(FilterRecord& record, QuorvanePlug& plug, const SelectionBox& box)
{
    const StopsForHost stops(record);
    const std::unique_ptr<RasterImage> picture(plug.renderFrame(true));
    if (!picture)
        throw HostError{renderProgress(1, 1) ? UserCancelled : OutOfMemory};
    writeTiles(record, *picture, box);
}
