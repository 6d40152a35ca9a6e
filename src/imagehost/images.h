// Pictures in memory, and the files they come from and go to. What fails throws std::runtime_error.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

class NewFile;

struct Resolution {
    double x = 0, y = 0; // pixels an inch; 0 when the file doesn't tell
};

struct Image {
    int width = 0, height = 0, planes = 0;
    int depth = 8;              // bits of a sample; 32 are floats
    int maximum = 255;          // the sample of full value; 1 for floats
    std::vector<uint8_t> bytes; // plane after plane, rows from the top
    std::string profile;        // the colour profile, as it stands in the file
    Resolution resolution;
    std::string exif; // what the camera has noted, as it stands in a JPEG file

    void allocate();
    int sampleBytes() const { return depth / 8; }
    size_t rowBytes() const { return size_t(width) * sampleBytes(); }
    uint8_t* row(int plane, int y) { return bytes.data() + (size_t(plane) * height + y) * rowBytes(); }
    const uint8_t* row(int plane, int y) const { return const_cast<Image*>(this)->row(plane, y); }
    size_t samples() const { return size_t(width) * height * planes; }
    int alphaPlane() const { return planes < 3 ? planes - 1 : planes > 3 ? 3 : 0; } // 0 when all is opaque
    double sample(size_t i) const;
    void setSample(size_t i, double value); // clamped, and rounded to the nearest unless floats
};

// The extension decides the format: png, jpg, pgm, ppm, pam or fplanes.
Image loadImage(const std::string& path);
void saveImage(const Image&, NewFile&);
std::string picturePatterns();         // of all formats, for a file chooser: "*.png;*.jpg"
bool isPhoto(const std::string& path); // the other formats hold what they are told to
bool canHold(const std::string& path, int planes);
// Fails when the format of `path` can't hold so many planes: better before the user's work than after it.
void checkFormat(const std::string& path, int planes);

// The same picture with other samples or planes.
Image withSamples(const Image&, int depth, int maximum);
Image withPlanes(const Image&, int planes);

// Turns the colours into what they look like on white paper. The transparency stays.
void layOverWhite(Image&);

// Changes `picture` as a copy of it was changed, from `lent` to `edited`. The copy may have other samples and lie over
// white. What wasn't changed stays exact. Takes no memory: it follows the user's work, which a failure would lose.
void takeChanges(const Image& lent, const Image& edited, bool isOverWhite, Image& picture);
