// How far two frames are apart, on the scale from 0 to 255.
#pragma once

#include "images/image.h"

#include <algorithm>
#include <cmath>
#include <vector>

struct FrameDifference {
    double mean = 0;
    double most = 0;      // 99 % of the pixels differ by no more, in any channel
    double sameAlpha = 0; // the share of pixels whose alpha differs by 1 or less, in per cent
};

// Both of kind ARGBFloat and of one size
inline FrameDifference frameDifference(const RasterImage& a, const RasterImage& b)
{
    const size_t count = size_t(a.width()) * size_t(a.height());
    const float *p = reinterpret_cast<const float*>(a.pixelData()), *q = reinterpret_cast<const float*>(b.pixelData());
    std::vector<double> differences(count);
    FrameDifference out;
    for (size_t i = 0; i < count; i++) {
        for (size_t channel = 4 * i; channel < 4 * i + 4; channel++)
            differences[i] = std::max(differences[i], 255.0 * std::abs(p[channel] - q[channel]));
        out.mean += differences[i] / double(count);
        out.sameAlpha += (255 * std::abs(p[4 * i] - q[4 * i]) <= 1) * 100.0 / double(count);
    }
    std::nth_element(differences.begin(), differences.begin() + int(0.99 * double(count)), differences.end());
    out.most = differences[size_t(0.99 * double(count))];
    return out;
}
