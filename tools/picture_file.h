// Finished frames as PNG files.
#pragma once

#include "images/image.h"

#include <png.h>

#include <algorithm>
#include <string>
#include <vector>

// Pixels of four bytes, the top row first, straight colours
struct Picture {
    int width = 0, height = 0;
    std::vector<uint8_t> rgba;
};

inline Picture pictureOf(const RasterImage& frame)
{
    Picture picture{frame.width(), frame.height(), {}};
    for (int y = 0; y < picture.height; y++)
        for (int x = 0; x < picture.width; x++) {
            ColorF color;
            frame.getColor(x, y, color);
            for (float value : {color.r, color.g, color.b, color.a})
                picture.rgba.push_back(uint8_t(std::clamp(value, 0.0f, 1.0f) * 255 + 0.5f));
        }
    return picture;
}

inline bool savePicture(const Picture& picture, const std::string& path)
{
    png_image png{};
    png.version = PNG_IMAGE_VERSION;
    png.width = png_uint_32(picture.width);
    png.height = png_uint_32(picture.height);
    png.format = PNG_FORMAT_RGBA;
    return png_image_write_to_file(&png, path.c_str(), 0, picture.rgba.data(), 0, nullptr);
}

inline Picture loadPicture(const std::string& path) // empty when it can't be read
{
    png_image png{};
    png.version = PNG_IMAGE_VERSION;
    if (!png_image_begin_read_from_file(&png, path.c_str()))
        return {};
    png.format = PNG_FORMAT_RGBA;
    png.flags |= PNG_IMAGE_FLAG_16BIT_sRGB; // as the image host writes them
    Picture picture{int(png.width), int(png.height), std::vector<uint8_t>(PNG_IMAGE_SIZE(png))};
    if (!png_image_finish_read(&png, nullptr, picture.rgba.data(), 0, nullptr))
        return {};
    return picture;
}
