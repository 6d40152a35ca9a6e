// What a camera has noted in a JPEG file, and how its picture stands upright.
//
// The image host reads its photos with this, and 3D Volumora its maps. The host links nothing of this folder, so all of
// it is here.
#pragma once

#include <cstddef>
#include <cstdint>
#include <cstring>
#include <utility>

enum ExifTag { Orientation = 0x0112, ResolutionX = 0x011A, ResolutionY = 0x011B, ResolutionUnit = 0x0128 };

// 0 when it isn't there. The library's decoder has read the header, and was told to save the markers JPEG_APP0 + 1.
template <class Decoder>
double exifValue(const Decoder& jpeg, ExifTag tag)
{
    for (auto* marker = jpeg.marker_list; marker; marker = marker->next) {
        const uint8_t* data = marker->data + 6;
        const size_t size = marker->data_length;
        if (size < 14 || std::memcmp(marker->data, "Exif\0", 6))
            continue;
        auto number = [&](size_t at, int bytes) {
            size_t value = 0;
            for (int i = 0; i < bytes && at + bytes <= size - 6; i++)
                value = value << 8 | data[data[0] == 'I' ? at + bytes - 1 - i : at + i];
            return value;
        };
        size_t table = number(4, 4);
        for (size_t i = 0, count = number(table, 2); i < count; i++) {
            const size_t entry = table + 2 + i * 12;
            if (number(entry, 2) != size_t(tag))
                continue;
            constexpr size_t fraction = 5;
            if (number(entry + 2, 2) != fraction)
                return double(number(entry + 8, 2));
            const size_t place = number(entry + 8, 4), divisor = number(place + 4, 4);
            return divisor ? double(number(place, 4)) / double(divisor) : 0;
        }
    }
    return 0;
}

// How the camera was held: 1 upright, 2 to 8 turned or mirrored. From 5 on, width and height change places.
template <class Decoder>
int orientationOf(const Decoder& jpeg)
{
    const double held = exifValue(jpeg, Orientation);
    return held >= 2 && held <= 8 ? int(held) : 1;
}

// Where a pixel of the file, which has this size, stands in the upright picture. Both count from the top left.
inline std::pair<int, int> uprightPlace(int x, int y, int width, int height, int orientation)
{
    if (orientation == 2 || orientation == 3 || orientation == 7 || orientation == 8)
        x = width - 1 - x;
    if (orientation == 3 || orientation == 4 || orientation == 6 || orientation == 7)
        y = height - 1 - y;
    return orientation < 5 ? std::pair(x, y) : std::pair(y, x);
}
