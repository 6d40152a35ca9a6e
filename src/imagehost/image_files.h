// The picture formats, for images.cpp. `path` is for messages.
#pragma once

#include "imagehost/images.h"
#include "imagehost/new_file.h"

// Palettes and low depths are expanded. Floats are written with 16 bits.
Image loadPng(FILE*, const std::string& path);
void savePng(const Image&, NewFile&);

// 8 bits; transparency is laid over white.
Image loadJpeg(FILE*, const std::string& path);
void saveJpeg(const Image&, NewFile&);

// PGM, PPM and PAM in their binary forms. The greatest sample value stays as it was read.
Image loadPortable(FILE*, const std::string& path);
void savePortable(const Image&, NewFile&); // PGM or PPM, by the number of planes
void savePam(const Image&, NewFile&);

// The line "FPLANES width height planes", then little-endian floats, plane after plane, rows from the top.
Image loadFloats(FILE*, const std::string& path);
void saveFloats(const Image&, NewFile&);
