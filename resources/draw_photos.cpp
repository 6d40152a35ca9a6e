// Pictures that are files, not parts of a module: the surroundings that metals mirror, textures, and the ground of the
// installer.
//
// Surroundings show all directions at once: longitude across, from -180 to 180 degrees, and latitude from 90 down to
// -90. All of them but the installer's ground go on without a seam from the last column to the first.
#include "draw.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <memory>
#include <stdexcept>

#include <jpeglib.h>

namespace
{

struct Light {
    double red, green, blue; // 0 to 1
};

COLORREF toColour(const Light& light)
{
    const auto level = [](double x) { return int(std::clamp(x, 0.0, 1.0) * 255 + 0.5); };
    return RGB(level(light.red), level(light.green), level(light.blue));
}

Light between(const Light& a, const Light& b, double part)
{
    return {std::lerp(a.red, b.red, part), std::lerp(a.green, b.green, part), std::lerp(a.blue, b.blue, part)};
}

// From 0 to 1 within a range of x, with soft ends
double step(double from, double to, double x)
{
    const double t = std::clamp((x - from) / (to - from), 0.0, 1.0);
    return t * t * (3 - 2 * t);
}

// Soft random values from 0 to 1, the same in every build. They repeat after `columns` across and `rows` down.
double noise(double x, double y, int columns, int rows, uint32_t seed)
{
    const auto value = [&](int column, int row) {
        uint32_t n = seed + uint32_t(column % columns) * 374761393u + uint32_t(row % rows) * 668265263u;
        n = (n ^ (n >> 13)) * 1274126177u;
        return ((n ^ (n >> 16)) & 0xFFFF) / 65535.0;
    };
    const int column = int(x), row = int(y);
    const double a = step(0, 1, x - column), b = step(0, 1, y - row);
    return std::lerp(std::lerp(value(column, row), value(column + 1, row), a),
                     std::lerp(value(column, row + 1), value(column + 1, row + 1), a), b);
}

// Several of them, each twice as fine and half as strong. x and y go from 0 to 1.
double cloudiness(double x, double y, int columns, int rows, int layers)
{
    double sum = 0, strength = 0.5;
    for (int i = 0; i < layers; i++, strength /= 2, columns *= 2, rows *= 2)
        sum += strength * noise(x * columns, y * rows, columns, rows, 17 + uint32_t(i));
    return sum;
}

// ---- Surroundings

// A room: what is seen in a direction, from 0 to 1, with a window above and strips of light at the sides.
double brightness(double up, double round)
{
    const auto edge = [](double x) { return 1 / (1 + std::exp(-x)); }; // soft, from 0 to 1
    const double hill = up + 17 - 8 * std::sin((3 * round + 60) * M_PI / 180);
    const double ground = 0.2 + 0.75 * std::exp(hill > 0 ? -hill / 2.5 : hill / 18);
    const double sky = 0.2 + 0.8 * std::exp(-std::max(up, 0.0) / 16);
    const double window = edge((16 - std::abs(up + round / 6 - 42)) / 2) * edge((75 - std::abs(round)) / 4);
    const double strips = edge((7 - std::abs(std::abs(round) - 105)) / 2) * edge((50 - std::abs(up - 10)) / 4);
    return std::min(std::lerp(ground, sky, edge(1.25 * (up + 1))) + 0.95 * window + 0.8 * strips, 1.0);
}

template <int Red, int Green, int Blue> // powers, in hundredths
Light room(double x, double y)
{
    const double light = brightness(90 - 180 * y, 360 * x - 180);
    return {std::pow(light, Red / 100.0), std::pow(light, Green / 100.0), std::pow(light, Blue / 100.0)};
}

Light sky(double x, double y)
{
    const Light zenith{0.13, 0.33, 0.72}, horizon{0.97, 0.97, 0.95}, earth{0.42, 0.31, 0.21}, depth{0.16, 0.11, 0.08};
    const double up = 90 - 180 * y;
    if (up < 0)
        return between(between(horizon, earth, step(0, 4, -up)), depth, step(5, 80, -up));
    const double clouds = step(0.45, 0.75, cloudiness(x, y, 6, 9, 5)) * step(6, 25, up) * 0.8;
    return between(between(horizon, zenith, std::pow(up / 90, 0.6)), {1, 1, 1}, clouds);
}

// ---- Textures: the last row is the first one, too

Light brushed(double x, double y)
{
    const double grey =
        0.5 + 0.35 * (noise(x * 3, y * 256, 3, 256, 5) - 0.5) + 0.3 * (noise(x * 9, y * 511, 9, 511, 6) - 0.5);
    return {grey, grey, grey};
}

Light clouds(double x, double y)
{
    const double grey = 0.15 + 0.8 * cloudiness(x, y, 4, 4, 6);
    return {grey, grey, grey};
}

struct Photo {
    const char* name;
    int width, height;
    Light (*seen)(double x, double y); // both from 0 to 1
};
constexpr Photo photos[] = {
    {"Studio", 1024, 512, room<104, 102, 100>},
    {"Gold", 1024, 512, room<30, 75, 300>},
    {"Copper", 1024, 512, room<55, 145, 230>},
    {"Sky", 1024, 512, sky},
    {"Brushed", 512, 512, brushed},
    {"Clouds", 512, 512, clouds},
};

std::unique_ptr<Picture> paint(const std::string& name)
{
    if (name == "bkgd") { // of the installer
        auto picture = std::make_unique<Picture>(620, 420, FrameGround);
        paintTitle(*picture, {"3D Volumora", {20, 4, 600, 60}, 46, 2, 4});
        return picture;
    }
    for (const Photo& photo : photos)
        if (name == photo.name) {
            auto picture = std::make_unique<Picture>(photo.width, photo.height, 0);
            for (int y = 0; y < photo.height; y++)
                for (int x = 0; x < photo.width; x++)
                    picture->setColour(
                        x, y, toColour(photo.seen(double(x) / (photo.width - 1), double(y) / (photo.height - 1))));
            return picture;
        }
    throw std::runtime_error("there is no photo " + name);
}

void writeJpeg(const Picture& picture, const std::string& path)
{
    FILE* file = std::fopen(path.c_str(), "wb");
    if (!file)
        throw std::runtime_error("cannot write " + path);
    jpeg_compress_struct codec;
    jpeg_error_mgr errors;
    codec.err = jpeg_std_error(&errors); // which ends the program
    jpeg_create_compress(&codec);
    jpeg_stdio_dest(&codec, file);
    codec.image_width = JDIMENSION(picture.width());
    codec.image_height = JDIMENSION(picture.height());
    codec.input_components = 3;
    codec.in_color_space = JCS_RGB;
    jpeg_set_defaults(&codec);
    jpeg_set_quality(&codec, 90, true);
    jpeg_start_compress(&codec, true);
    std::vector<JSAMPLE> row(size_t(picture.width()) * 3);
    for (int y = 0; y < picture.height(); y++) {
        for (int x = 0; x < picture.width(); x++) {
            const COLORREF colour = picture.colour(x, y);
            JSAMPLE* const pixel = &row[size_t(x) * 3];
            pixel[0] = GetRValue(colour), pixel[1] = GetGValue(colour), pixel[2] = GetBValue(colour);
        }
        JSAMPROW line = row.data();
        jpeg_write_scanlines(&codec, &line, 1);
    }
    jpeg_finish_compress(&codec);
    jpeg_destroy_compress(&codec);
    if (std::fclose(file))
        throw std::runtime_error("cannot write " + path);
}

}

void writePhotos(const std::string& folder, const std::vector<std::string>& names)
{
    for (const std::string& name : names)
        writeJpeg(*paint(name), folder + "/" + name + ".jpg");
}
