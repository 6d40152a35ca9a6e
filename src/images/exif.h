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

// The notes in a marker JPEG_APP0 + 1. They are tables: a tag has an entry of 12 bytes, with its value or the place of
// it. Places count from behind the marker's name. What lies beyond the end reads as 0, and can't be written.
class ExifNotes
{
public:
    ExifNotes(uint8_t* marker, size_t size)
        : m_marker(marker), m_size(size < nameSize + 8 || std::memcmp(marker, "Exif\0", nameSize) ? 0 : size - nameSize)
    {
    }
    bool isEmpty() const { return !m_size; } // the marker holds something else

    size_t number(size_t place, size_t bytes) const
    {
        size_t number = 0;
        for (size_t i = 0; i < bytes && place + bytes <= m_size; i++)
            number |= size_t(byte(place, i, bytes)) << 8 * i;
        return number;
    }
    void setNumber(size_t place, size_t bytes, size_t number)
    {
        for (size_t i = 0; i < bytes && place + bytes <= m_size; i++)
            byte(place, i, bytes) = uint8_t(number >> 8 * i);
    }

    size_t firstTable() const { return number(4, 4); }
    size_t tableEnd(size_t table) const { return table + 2 + 12 * number(table, 2); } // the next table's place is there
    size_t entry(size_t table, size_t tag) const                                      // 0 when it isn't there
    {
        for (size_t entry = table + 2, end = table ? tableEnd(table) : 0; entry < end; entry += 12)
            if (number(entry, 2) == tag)
                return entry;
        return 0;
    }

    enum Kind { Long = 4, Fraction = 5 }; // of a value; all others are read as short numbers
    size_t kind(size_t entry) const { return number(entry + 2, 2); }
    size_t value(size_t entry) const { return entry ? number(entry + 8, valueSize(entry)) : 0; }
    void setValue(size_t entry, size_t value)
    {
        if (entry)
            setNumber(entry + 8, valueSize(entry), value);
    }

private:
    static constexpr size_t nameSize = 6;
    uint8_t& byte(size_t place, size_t i, size_t bytes) const // i counts from the lowest one
    {
        return m_marker[nameSize + place + (m_marker[nameSize] == 'I' ? i : bytes - 1 - i)];
    }
    size_t valueSize(size_t entry) const { return kind(entry) == Long ? 4 : 2; }

    uint8_t* m_marker;
    size_t m_size;
};

// 0 when it isn't there. The library's decoder has read the header, and was told to save the markers JPEG_APP0 + 1.
template <class Decoder>
double exifValue(const Decoder& jpeg, ExifTag tag)
{
    for (auto* marker = jpeg.marker_list; marker; marker = marker->next) {
        const ExifNotes notes(marker->data, marker->data_length);
        const size_t entry = notes.entry(notes.firstTable(), tag);
        if (!entry)
            continue;
        if (notes.kind(entry) != ExifNotes::Fraction)
            return double(notes.value(entry));
        const size_t place = notes.number(entry + 8, 4), divisor = notes.number(place + 4, 4);
        return divisor ? double(notes.number(place, 4)) / double(divisor) : 0;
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
