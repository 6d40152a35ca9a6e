// Means over small and large areas of a picture.
#include "images/image.h"
#include "ratio.h"
#include "render/texture.h"

#include <memory>

// Means over squares of a size, all over a picture
static BenchWork sampling(double side)
{
    auto image = std::make_shared<RasterImage>(1000, 1000, RGBA8);
    for (int i = 0; i < 1000 * 1000; i++)
        image->pixelData()[4 * i + i % 4] = uint8_t(i / 7);
    auto sampler = std::make_shared<TextureSampler>(image.get());
    ColorF color;
    sampler->areaSample(0, 0, side, side, color); // makes the halved copies
    return {[=] {
        ColorF sum;
        for (int i = 0; i < 200000; i++) {
            const double x = i * 37 % 1000 + 0.3, y = i * 53 % 1000 + 0.6;
            sampler->areaSample(x, y, x + side, y + side, sum);
            keep(sum);
        }
    }};
}

static RatioBenchmark areas(
    "mean over 500 × 500 pixels / over 2 × 2", 5, [] { return sampling(500); }, [] { return sampling(2); });
