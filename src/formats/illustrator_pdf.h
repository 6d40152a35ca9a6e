// Where Illustrator keeps its own text in a PDF: cut into streams that the first page lists.
#pragma once

#include <string_view>
#include <vector>

struct PrivateStream {
    std::string_view data; // of the file given
    bool packed = false;   // with zlib, each stream for itself
};

// In the order of the text. Empty when it isn't there, or the file's table of objects is no plain text.
std::vector<PrivateStream> findPrivateStreams(std::string_view pdf);
