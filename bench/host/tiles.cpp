// Handing a finished picture to the image host, tile by tile.
#include "../../tests/host_picture.h"
#include "host/tiled_output.h"
#include "images/image.h"
#include "ratio.h"

#include <algorithm>
#include <memory>
#include <numeric>

constexpr int side = 3000;

static std::unique_ptr<RasterImage> makePicture(float value)
{
    auto picture = std::make_unique<RasterImage>(side, side, ARGBFloat);
    std::fill_n(reinterpret_cast<float*>(picture->pixelData()), size_t(4) * side * side, value);
    return picture;
}

// The way out of a finished picture, in four planes of 8 bits
static BenchWork writing(float alpha)
{
    const std::shared_ptr<RasterImage> picture = makePicture(alpha);
    auto host = std::make_shared<HostPicture>(side, side, 4, 8);
    return {[=] { writeTiles(host->record, *picture, {0, 0, side - 1, side - 1}); }};
}

static BenchWork addingUp()
{
    const std::shared_ptr<RasterImage> picture = makePicture(0.5f);
    return {[=] {
        const auto* const samples = reinterpret_cast<const float*>(picture->pixelData());
        keep(std::accumulate(samples, samples + size_t(4) * side * side, 0.0));
    }};
}

static RatioBenchmark clear(
    "writing a clear picture of 3000 × 3000 / adding up its samples", 6, [] { return writing(0); }, addingUp);
static RatioBenchmark covered(
    "writing a half covered picture of 3000 × 3000 / adding up its samples", 8, [] { return writing(0.5f); }, addingUp);
