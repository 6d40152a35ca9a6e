// The file of pictures and cursors that resources/draw.cpp writes at build time and that is linked into a module.
//
//   ResourceHeader
//   ResourceEntry × count
//   the data of each entry, at its offset
//
// All numbers have 32 bits in the machine's own order, and all offsets are multiples of 4. What an entry holds depends
// on its type:
//   RT_BITMAP            a BITMAPINFOHEADER of 40 bytes, then 24-bit rows from the bottom, each padded to 4 bytes
//   RT_CURSOR, RT_ICON   a PictureHeader, then width × height pixels 0xAARRGGBB in rows from the top; a cursor's pixels
//                        are black, white or clear
#pragma once

#include "platform/outlet.h"

#include <cstdint>

namespace plat
{

constexpr uint32_t resourceMark = 0x31525651; // "QVR1"

struct ResourceHeader {
    uint32_t mark = resourceMark;
    uint32_t count = 0;
};
struct ResourceEntry {
    int32_t type = 0, id = 0;
    uint32_t offset = 0, size = 0; // the offset counts from the start of the file
};
struct PictureHeader {
    int32_t width = 0, height = 0, hotX = 0, hotY = 0;
};

// The file itself. A module that has pictures links resources/embed.cpp; in all others this is null.
extern "C" const unsigned char linkedResources[] __attribute__((weak));

// A cursor or icon of this module; false when there is none.
bool resourcePicture(int id, int type, Picture& out);

}
