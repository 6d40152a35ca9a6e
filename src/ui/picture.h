// Bitmaps: pictures on buttons and behind windows, and the thumbnails in scenes and preset files.
//
// A picture is either pixels of its own, rows from the top, or one of the module's bitmap resources, which is only
// read.
#pragma once

#include "core/array.h"
#include "platform/api.h"

#include <cstdlib>

class CommandIO;
class qvColor;
class qvDevice;
class qvFileSpec;
class qvRect;

class qvPicture
{
public:
    explicit qvPicture(int resourceId); // empty when there is no such bitmap
    // Black; 24 or 32 bits. Throws the integer -1 when it can't be made.
    qvPicture(int width, int height, int bitsPerPixel);
    // A copy. Another size takes the middle of each row, from the top; what the source lacks stays black.
    explicit qvPicture(const qvPicture* source, int width = -1, int height = -1);
    // An image file, scaled. Empty when it can't be read.
    qvPicture(const char* path, int width, int height);
    ~qvPicture();
    qvPicture(const qvPicture&) = delete;
    qvPicture& operator=(const qvPicture&) = delete;

    int width() const { return m_header ? m_header->biWidth : 0; } // 0 for an empty picture
    int height() const { return m_header ? std::abs(m_header->biHeight) : 0; }
    int bytesPerPixel() const { return m_header->biBitCount / 8; }
    // Blue, green, red. Rows lie from the top, but in a resource: step by rows with this.
    uint8_t* pixelAddress(int x, int y) const;
    qvColor centerColor() const;                // of the pixel in the middle
    HBITMAP bitmap() const { return m_bitmap; } // null for a resource

    void loadResource(int id); // in place of what is there; 0 empties the picture
    void loadImageFile(const char* path, int width, int height);

    // A resource is repeated along `width` (0: shown once), the last one ending exactly there.
    void draw(qvDevice& device, int x, int y, int width = 0) const;
    void drawPale(qvDevice& device, int x, int y, const qvColor& ground) const;             // of a disabled control
    void drawPart(qvDevice& device, const qvRect& source, const qvRect& destination) const; // unscaled

    void encodeJpeg(int quality, Array<uint8_t>& out) const; // quality: 1 to 100. Empty when it fails

    // ---- Thumbnails in command text. Each answers 0, or -1 for a picture without own pixels.
    // "ThumbnailSize", then the keyword of the form chosen, then the pixels.
    int writeThumbnail(CommandIO& io, bool binary, bool jpeg) const;
    // The owner has read the size and made a 24-bit picture. Data that are wrong or end early give -1, too.
    int readThumbnailRows(CommandIO& io, bool binary, bool legacy32); // "BinaryThumbnail" or "Thumbnail"
    int readJpegThumbnail(CommandIO& io, bool binary);                // "JPEGBinaryThumbnail" or "JPEGThumbnail"

private:
    void createPixels(int width, int height, int bitsPerPixel);
    void clear();
    bool hasPixelsOf(const Array<uint8_t>& jpeg) const;

    BITMAPINFOHEADER m_ownHeader{};
    const BITMAPINFOHEADER* m_header = nullptr; // of own pixels or of the resource; null for an empty picture
    uint8_t* m_bits = nullptr;
    HBITMAP m_bitmap = nullptr;
    Array<uint8_t> m_jpeg; // what the pixels were read from: written again, so that they don't fade with every save
};
