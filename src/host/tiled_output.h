// The way out: lays the rendered picture over the image of the host, which hands out its pixels plane by plane and tile
// by tile.
#pragma once

#include "host/host_image.h"

class QuorvanePlug;

// Renders the current frame, in the size of the box, and writes it.
void renderTiles(FilterRecord& record, QuorvanePlug& plug, const SelectionBox& box);

// Blends a picture of straight floats into the box, where the mask allows it. What the user stops stays half written.
void writeTiles(FilterRecord& record, const RasterImage& picture, const SelectionBox& box);
