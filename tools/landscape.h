// A landscape that passes for a photo: a salt flat, mountains in the haze and a sky with thin clouds.
#pragma once

#include "core/vectors.h"
#include "picture_file.h"

#include <algorithm>
#include <cmath>
#include <cstdint>

namespace landscape
{

inline double between(double a, double b, double t)
{
    return a + (b - a) * t;
}
inline Vec3 between(const Vec3& a, const Vec3& b, double t)
{
    return a + (b - a) * t;
}

// 0 below the first number, 1 above the second, and smooth in between
inline double rise(double low, double high, double x)
{
    const double t = std::clamp((x - low) / (high - low), 0.0, 1.0);
    return t * t * (3 - 2 * t);
}

// 0 to 1, always the same for a point
inline double random(int x, int y)
{
    uint32_t h = uint32_t(x) * 0x9E3779B1u ^ uint32_t(y) * 0x85EBCA77u;
    h = (h ^ h >> 15) * 0x2C1B3C6Du;
    h = (h ^ h >> 12) * 0x297A2D39u;
    return (h ^ h >> 15) / 4294967296.0;
}

// Noise in octaves, 0 to 1. What is finer than a pixel is left out.
inline double noise(double x, double y, int octaves, double roughness = 0.5, double pixel = 0)
{
    double sum = 0, share = 1 - roughness, size = 1;
    for (int k = 0; k < octaves; k++, share *= roughness, size /= 2) {
        const double u = x / size + 17 * k, v = y / size + 31 * k;
        const int i = int(std::floor(u)), j = int(std::floor(v));
        const double across = rise(0, 1, u - i), down = rise(0, 1, v - j);
        const double value = between(between(random(i, j), random(i + 1, j), across),
                                     between(random(i, j + 1), random(i + 1, j + 1), across), down);
        sum += share * between(0.5, value, pixel > 0 ? rise(0.5, 2, size / pixel) : 1);
    }
    return sum;
}

// Crests where the noise passes its middle
inline double ridge(double x, double y, int octaves)
{
    return 1 - std::abs(2 * noise(x, y, octaves) - 1);
}

// All are in parts of the picture's height: x from the middle, `up` and `down` from the horizon.

inline Vec3 sky(double x, double up)
{
    const Vec3 haze(0.93, 0.80, 0.66), pale(0.55, 0.68, 0.82), blue(0.20, 0.36, 0.58), cloud(1.0, 0.93, 0.86);
    const double distance = 0.25 / (up + 0.05);
    Vec3 color = between(between(haze, pale, rise(0, 0.22, up)), blue, rise(0.1, 0.5, up));
    color = between(color, cloud,
                    0.85 * rise(0.48, 0.75, noise(x * distance * 1.2 + 3, distance * 2.2, 7)) * rise(0, 0.1, up));
    for (int range = 0; range < 3; range++) { // the farthest first
        const double crest = ridge(x * (2.2 + 1.2 * range) + 40 * range + 5, 0.3, 6);
        const double top = (0.145 - 0.045 * range) * (0.25 + 0.95 * crest * crest);
        const double size = 11 + 5 * range;
        const auto height = [&](double side) {
            return ridge((x + side) * size + up * 5, up * size * 1.5 + 7 * range, 7);
        };
        const double sunlit = std::clamp(0.45 + (height(-0.0025) - height(0.0025)) * 4.5, 0.0, 1.0);
        const double air = 0.72 - 0.25 * range + 0.25 * rise(0.05, 0, up);
        const Vec3 rock = between(Vec3(0.20, 0.19, 0.24), Vec3(0.66, 0.50, 0.40), sunlit);
        color =
            between(color, between(rock, Vec3(0.78, 0.72, 0.70), std::min(air, 1.0)), rise(-0.0012, 0.0012, top - up));
    }
    return color;
}

// How near a point lies to the border between two cells of a dried-out crust: 0 on it
inline double borderDistance(double x, double y)
{
    double nearest = 9, second = 9;
    for (int j = int(std::floor(y)) - 1, lastRow = j + 2; j <= lastRow; j++)
        for (int i = int(std::floor(x)) - 1, last = i + 2; i <= last; i++) {
            const double distance = std::hypot(i + random(i, j) - x, j + random(i + 57, j + 113) - y);
            second = std::min(second, std::max(nearest, distance));
            nearest = std::min(nearest, distance);
        }
    return second - nearest;
}

inline Vec3 salt(double x, double down, double pixel)
{
    const double distance = 1 / (down + 0.0015), right = x * distance;
    const double size = distance * distance * pixel; // of a pixel on the ground
    const double bend = noise(right * 2, distance * 2, 4), cells = 3.2;
    const double border = borderDistance(right * cells + bend, distance * cells + bend);
    const double light =
        0.92 + 0.14 * (noise(right * 0.3, distance * 0.2, 4, 0.5, size * 0.2) - 0.5) +
        0.35 * (noise(right * 3, distance * 3, 10, 0.75, size * 3) - 0.5) +
        (0.10 * rise(0.16, 0.02, border) - 0.05 * rise(0.0, 0.5, border)) * rise(0.5, 0.1, size * cells);
    return between(Vec3(1.0, 0.97, 0.94) * light, Vec3(0.84, 0.80, 0.78), 0.8 * rise(0.10, 0, down));
}

}

inline Picture paintLandscape(int width, int height)
{
    using namespace landscape;
    const double horizon = 0.24;
    Picture picture{width, height, {}};
    for (int row = 0; row < height; row++)
        for (int column = 0; column < width; column++) {
            const double x = (column - width / 2.0) / height, y = double(row) / height;
            Vec3 color = y < horizon ? sky(x, horizon - y) : salt(x, y - horizon, 1.0 / height);
            color = color * (1.05 - 0.35 * (x * x + (y - 0.5) * (y - 0.5))); // the lens darkens the corners
            for (int i = 0; i < 3; i++)
                picture.rgba.push_back(uint8_t(std::clamp(color.component(i), 0.0, 1.0) * 255 + 0.5));
            picture.rgba.push_back(255);
        }
    return picture;
}
