// Thumbnails in command text: a picture's pixels, row by row or as JPEG data, as raw bytes or as hexadecimal digits.
#include "core/command_io.h"
#include "images/jpeg_io.h"
#include "ui/picture.h"

#include <algorithm>
#include <charconv>
#include <cstring>
#include <vector>

namespace
{

constexpr int mostBytesAsText = 24999; // what a line can hold as digits
constexpr int mostJpegBytes = 16 << 20;

// ---- JPEG. The library's errors jump back to setjmp: see images/jpeg_io.h.

J_COLOR_SPACE pixelOrder(const qvPicture& picture)
{
    return picture.bytesPerPixel() == 4 ? JCS_EXT_BGRX : JCS_EXT_BGR;
}

// The best quality that fits; empty when none does.
Array<uint8_t> jpegOf(const qvPicture& picture, int mostBytes)
{
    Array<uint8_t> bytes;
    for (int quality = 100; quality > 0; quality -= 10) {
        picture.encodeJpeg(quality, bytes);
        if (bytes.count() <= mostBytes)
            break;
        bytes.clear();
    }
    return bytes;
}

// Damaged data fill the rows up to the damage.
void decode(const uint8_t* data, int size, qvPicture& picture)
{
    JpegErrors errors;
    jpeg_decompress_struct jpeg;
    jpeg.err = errors.install();
    jpeg_create_decompress(&jpeg);
    if (!setjmp(errors.back)) {
        jpegSrcFileOrMemory(&jpeg, nullptr, data, size);
        jpeg_read_header(&jpeg, TRUE);
        jpeg.out_color_space = pixelOrder(picture);
        jpeg_start_decompress(&jpeg);
        const JDIMENSION step = JDIMENSION(picture.bytesPerPixel());
        JSAMPARRAY row = jpeg.mem->alloc_sarray(j_common_ptr(&jpeg), JPOOL_IMAGE, jpeg.output_width * step, 1);
        const size_t bytes = std::min(jpeg.output_width, JDIMENSION(picture.width())) * step;
        const int rows = std::min(int(jpeg.output_height), picture.height());
        for (int y = 0; y < rows && jpeg_read_scanlines(&jpeg, row, 1); y++)
            memcpy(picture.pixelAddress(0, y), row[0], bytes);
    }
    jpeg_destroy_decompress(&jpeg);
}

// ---- Bytes in the text

int writeBytes(CommandIO& io, const Array<uint8_t>& bytes, bool binary)
{
    const int n = bytes.count();
    if (binary)
        return io.writeRaw(bytes.begin(), n);
    io.hexEncode(bytes.begin(), n);
    return io.writeLine();
}

// The next word holds the digits; what is behind them is dropped with it.
int readBytes(CommandIO& io, uint8_t* out, int n, bool binary)
{
    if (binary)
        return io.readRaw(out, n) ? -1 : 0;
    std::vector<char> digits(size_t(n) * 2 + 1);
    if (io.readToken(digits.data(), int(digits.size())))
        return -1;
    for (const char* pair = digits.data(); n > 0; n--, pair += 2)
        if (std::from_chars(pair, pair + 2, *out++, 16).ptr != pair + 2)
            return -1;
    return 0;
}

}

void qvPicture::encodeJpeg(int quality, Array<uint8_t>& out) const
{
    JpegErrors errors;
    jpeg_compress_struct jpeg;
    jpeg.err = errors.install();
    jpeg_create_compress(&jpeg);
    int size = 0;
    if (!setjmp(errors.back)) {
        jpegDestFileOrMemory(&jpeg, nullptr, &out, size);
        jpeg.image_width = JDIMENSION(width());
        jpeg.image_height = JDIMENSION(height());
        jpeg.input_components = bytesPerPixel();
        jpeg.in_color_space = pixelOrder(*this);
        jpeg_set_defaults(&jpeg);
        jpeg_set_quality(&jpeg, quality, TRUE);
        jpeg_start_compress(&jpeg, TRUE);
        while (jpeg.next_scanline < jpeg.image_height) {
            JSAMPROW row = pixelAddress(0, int(jpeg.next_scanline));
            jpeg_write_scanlines(&jpeg, &row, 1);
        }
        jpeg_finish_compress(&jpeg);
    } else
        out.clear();
    jpeg_destroy_compress(&jpeg);
}

bool qvPicture::hasPixelsOf(const Array<uint8_t>& jpeg) const
{
    if (!jpeg.count())
        return false;
    qvPicture decoded(width(), height(), m_header->biBitCount);
    decode(jpeg.begin(), jpeg.count(), decoded);
    for (int y = 0; y < height(); y++)
        if (memcmp(pixelAddress(0, y), decoded.pixelAddress(0, y), size_t(width()) * size_t(bytesPerPixel())))
            return false;
    return true;
}

int qvPicture::writeThumbnail(CommandIO& io, bool binary, bool jpeg) const
{
    const int mostBytes = binary ? mostJpegBytes : mostBytesAsText;
    if (!m_bitmap || !width() || !height() || (!jpeg && width() * 3 > mostBytes))
        return -1;
    Array<uint8_t> coded;
    if (jpeg)
        coded = m_jpeg.count() <= mostBytes && hasPixelsOf(m_jpeg) ? m_jpeg : jpegOf(*this, mostBytes);
    if (jpeg && !coded.count())
        return -1;

    io.print("ThumbnailSize %d %d\n", width(), height());
    if (jpeg) {
        io.print(binary ? "JPEGBinaryThumbnail\n" : "JPEGThumbnail\n");
        io.print("%d\n", coded.count() * (binary ? 1 : 2));
        return writeBytes(io, coded, binary);
    }
    io.print(binary ? "BinaryThumbnail\n" : "Thumbnail\n");
    Array<uint8_t> row;
    row.setCount(width() * 3);
    for (int y = 0; y < height(); y++) {
        for (int x = 0; x < width(); x++)
            memcpy(&row[x * 3], pixelAddress(x, y), 3);
        if (writeBytes(io, row, binary))
            return -1;
    }
    return 0;
}

int qvPicture::readThumbnailRows(CommandIO& io, bool binary, bool legacy32)
{
    if (!m_bitmap || !width() || !height())
        return -1;
    const size_t step = legacy32 ? 4 : 3;
    std::vector<uint8_t> row(size_t(width()) * step);
    for (int y = 0; y < height(); y++) {
        if (readBytes(io, row.data(), int(row.size()), binary))
            return -1;
        for (int x = 0; x < width(); x++) {
            const uint8_t* from = &row[size_t(x) * step];
            if (legacy32) // an unused byte, then red, green, blue
                std::reverse_copy(from + 1, from + 4, pixelAddress(x, y));
            else
                memcpy(pixelAddress(x, y), from, 3);
        }
    }
    return 0;
}

int qvPicture::readJpegThumbnail(CommandIO& io, bool binary)
{
    int n;
    if (!m_bitmap || !width() || !height() || io.readInt(n) || n < 1 || n / (binary ? 1 : 2) > mostJpegBytes)
        return -1;
    if (!binary)
        n /= 2;
    std::vector<uint8_t> data(size_t(n) + 19);
    if (readBytes(io, data.data(), n, binary))
        return -1;
    // Some texts have line feeds in front of the data, which the number doesn't count.
    const int lineFeeds =
        int(std::find_if(data.begin(), data.begin() + n, [](uint8_t c) { return c != '\n'; }) - data.begin());
    const int skip = binary && lineFeeds < 20 ? lineFeeds : 0;
    if (skip && io.readRaw(&data[size_t(n)], skip))
        return -1;
    m_jpeg.clear();
    m_jpeg.appendRange(&data[size_t(skip)], n);
    decode(m_jpeg.begin(), n, *this);
    return 0;
}
