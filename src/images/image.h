// Images: pictures from files, textures, and finished frames.
//
// Row 0 is the bottom row of pictures from files and of every texture, but the top row of finished frames, of images
// made from a bitmap resource, and of every qvPicture.
#pragma once

#include "core/file_path.h"
#include "images/pixel_buffer.h"

class qvPicture;

// 3 or 4 channels of 8 bits, or one channel of 32 bits.
struct RasterFormat {
    int width, height, channels, bits;
    const char* name = nullptr;
    int64_t memoryLimit = 0;
    bool extraPlane = false;
};

// A part of an image; right and bottom lie outside.
struct PixelRect {
    int left, top, right, bottom;
};

class RasterImage
{
public:
    // Pixels start at zero. All constructors but the first throw std::bad_alloc when the image can't be made.
    RasterImage() = default;
    explicit RasterImage(const RasterFormat& format); // throws eBaseError 101 for another format
    RasterImage(int width, int height, int kind, int64_t memoryLimit = 0, bool extraPlane = false);
    RasterImage(const RasterImage& source, int kind); // a copy in another kind
    RasterImage(int flags, int bitmapId);             // a bitmap resource; flags is 0
    RasterImage(const RasterImage&) = delete;
    RasterImage& operator=(const RasterImage&) = delete;

    void deletePixels(); // and the matte plane
    void reset();        // as a new one, but for the path
    void createPixels(int width, int height, int kind, int64_t memoryLimit = 0);

    int width() const { return pixels ? pixels->width : -1; }
    int height() const { return pixels ? pixels->height : -1; }
    bool hasAlpha() const { return kind == RGBA8 || kind == ARGB16 || kind == Zero16 || kind == ARGBFloat; }
    uint8_t* pixelData() const;     // null without pixels, and for an image that lies in a file
    void setName(const char* text); // the path too; null clears the name alone

    // 0, or -1 for a place outside: then the nearest pixel is meant. Colours as they are stored, see `premultiplied`.
    int putColor(int x, int y, const ColorF& color); // an alpha below 1 sets hasTransparency
    int getColor(int x, int y, ColorF& out) const;

    void scanTransparency(); // sets hasTransparency when a pixel isn't opaque
    int flipVertical();      // 0, or -1 without pixels
    void premultiplyAlpha(); // once
    void unpremultiplyAlpha();

    // Both fill the second image, at its own size, with the first one scaled.
    void resampleFrom(const RasterImage& source);
    void resampleInto(RasterImage& target) const { target.resampleFrom(*this); }

    // Lays the image over a straight background of its size, whose rows `flip` reads from the last to the first. The
    // image counts as straight when `straight` is set and it isn't marked as premultiplied. -1, and no change, when
    // the sizes differ or pixels are missing.
    int compositeOver(const RasterImage& background, bool straight, bool flip);

    // Each pixel becomes the mean of a square window with sides of twice the radius. Only the part given changes.
    void blur(double radius, const PixelRect& part);
    void blur(double radius) { blur(radius, {0, 0, width(), height()}); }

    // The image over a background of its size, or over black, as a 24-bit picture that the caller deletes: a new one
    // with margins around the image, or the target given. There, `blackEdges` blackens the margins.
    qvPicture* toPicture(const RasterImage* background = nullptr, qvPicture* target = nullptr, bool blackEdges = false,
                         int marginX = 0, int marginY = 0) const;

    // Whole rows at once
    void readRow(int y, ColorF* out) const;
    void writeRow(int y, const ColorF* colors);

    std::unique_ptr<PixelBuffer> pixels; // null without pixels
    int kind = NoPixels;                 // PixelKind
    FilePath path;
    char name[264] = {};
    bool hasTransparency = false;
    bool premultiplied = false;      // colours already hold their alpha
    std::unique_ptr<double[]> matte; // one value a pixel, or null: how much of it a matte surface hides
};
