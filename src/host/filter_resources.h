// What the image host reads about the filter before it calls it: its place in the menu, the images that it takes, and
// its terms for scripts.
#pragma once

#include <cstdint>

// Type "PiPL" or "aete"; null for others.
const void* filterResource(const char* type, int32_t id, int32_t& size);
