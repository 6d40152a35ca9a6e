// The image of the host: which part of it is selected, and how it becomes the background of the scene.
#pragma once

#include "host/host_calls.h"

#include <memory>

class RasterImage;

// Pixels counted from the upper left corner of the filter rectangle, both ends included.
struct SelectionBox {
    int left = 0, top = 0, right = -1, bottom = -1;

    bool isEmpty() const { return right < left; }
    int width() const { return right - left + 1; }
    int height() const { return bottom - top + 1; }
};

// How many planes hold colours: 1 in a grey image, else 3. The next one is the transparency.
int colourPlanes(const FilterRecord& record);

// The box round all selected pixels; the whole rectangle when nothing limits the filter. The host must have advanced to
// the whole rectangle.
SelectionBox selectionBox(const FilterRecord& record, const ChannelPortsSuite& ports, const BufferSuite& buffers);

// The part of the image in the box as a texture, its bottom row first, with a checkerboard behind transparent pixels.
// A grey plane is red, green and blue. Null for an image of two inks.
std::unique_ptr<RasterImage> hostImageToBackground(FilterRecord& record, const SelectionBox& box);
