#include "images/image_files.h"

#include "core/byte_reader.h"
#include "core/file.h"
#include "images/exif.h"
#include "images/image.h"
#include "images/jpeg_io.h"
#include "images/movie_service.h"

#include <algorithm>
#include <cctype>
#include <cstring>
#include <string>

int imageFormatFromExtension(const char* path)
{
    static constexpr struct {
        const char* extension;
        ImageFormat format;
    } formats[] = {
        {".rgba", SgiFile},  {".rgb", SgiFile},       {".sgi", SgiFile},     {".tif", TiffFile},
        {".tiff", TiffFile}, {".tga", TargaFile},     {".targa", TargaFile}, {".jpg", JpegFile},
        {".jpeg", JpegFile}, {".psd", PhotoshopFile}, {".shd", ShaderFile},
    };
    std::string extension = path ? path : "";
    extension.erase(0, std::min(extension.rfind('.'), extension.size()));
    for (char& c : extension)
        c = char(std::tolower(static_cast<unsigned char>(c)));
    for (const auto& known : formats)
        if (extension == known.extension)
            return known.format;
    return UnknownFile;
}

static int noPixels(RasterImage& image)
{
    image.deletePixels();
    image.kind = NoPixels;
    return -1;
}

// ---- JPEG

namespace
{
struct JpegDecoder {
    jpeg_decompress_struct codec{};
    JpegErrors errors;

    JpegDecoder()
    {
        codec.err = errors.install();
        errors.output_message = [](j_common_ptr) {}; // a broken file is told by its missing picture
        jpeg_create_decompress(&codec);
    }
    ~JpegDecoder() { jpeg_destroy_decompress(&codec); }
};
}

// Inks, which are stored inverted by the programs that also write this marker
static void storeInks(const uint8_t* inks, bool inverted, uint8_t* rgb)
{
    for (int i = 0; i < 3; i++)
        rgb[i] = uint8_t(inverted ? inks[i] * inks[3] / 255 : (255 - inks[i]) * (255 - inks[3]) / 255);
}

// Errors jump back into this function, so it holds no objects with destructors.
static void decodeJpeg(JpegDecoder& decoder, const std::string& file, RasterImage& image)
{
    jpeg_decompress_struct& codec = decoder.codec;
    if (setjmp(decoder.errors.back))
        return;
    jpegSrcFileOrMemory(&codec, nullptr, reinterpret_cast<const uint8_t*>(file.data()), int(file.size()));
    jpeg_save_markers(&codec, JPEG_APP0 + 1, 0xFFFF);
    jpeg_read_header(&codec, true);
    if (int64_t(codec.image_width) * codec.image_height > 4096 * int64_t(file.size()))
        return; // the size is wrong: a block of 8 × 8 pixels takes a bit at least
    codec.out_color_space = codec.num_components == 4 ? JCS_CMYK : JCS_RGB;
    jpeg_start_decompress(&codec);
    const int width = int(codec.output_width), height = int(codec.output_height), orientation = orientationOf(codec);
    image.createPixels(orientation < 5 ? width : height, orientation < 5 ? height : width, RGB8);

    JSAMPARRAY line = codec.mem->alloc_sarray(reinterpret_cast<j_common_ptr>(&codec), JPOOL_IMAGE,
                                              JDIMENSION(width * codec.output_components), 1);
    while (int(codec.output_scanline) < height) {
        const int y = int(codec.output_scanline);
        if (jpeg_read_scanlines(&codec, line, 1) != 1)
            return;
        for (int x = 0; x < width; x++) {
            const auto [toX, toY] = uprightPlace(x, y, width, height, orientation);
            uint8_t* pixel = image.pixels->at(toX, image.height() - 1 - toY);
            if (codec.output_components == 4)
                storeInks(line[0] + 4 * x, codec.saw_Adobe_marker, pixel);
            else
                std::memcpy(pixel, line[0] + 3 * x, 3);
        }
    }
}

int readJpegImage(RasterImage& image, const char* path)
{
    noPixels(image);
    std::string file;
    if (!readWholeFile(path, file) || file.empty())
        return -1;
    JpegDecoder decoder;
    decodeJpeg(decoder, file, image);
    return image.pixels ? 0 : -1;
}

// ---- SGI

int readSgiImage(RasterImage& image, const char* path)
{
    noPixels(image);
    std::string bytes;
    if (!readWholeFile(path, bytes))
        return -1;
    ByteReader file(bytes);
    const int magic = file.be16(), storage = file.byte(), channelBytes = file.byte();
    file.skip(2);
    const int width = file.be16(), height = file.be16(), channels = file.be16();
    file.skip(92);
    const int colorMap = file.be16() | file.be16();
    file.skip(404);
    const int64_t planeSize = int64_t(width) * height;
    if (magic != 474 || storage || channelBytes != 1 || (channels != 3 && channels != 4) || colorMap || !planeSize ||
        int64_t(file.left()) < planeSize * channels)
        return -1;

    image.createPixels(width, height, channels == 4 ? RGBA8 : RGB8);
    for (int channel = 0; channel < channels; channel++)
        for (uint8_t *pixel = image.pixelData() + channel, *end = pixel + planeSize * channels; pixel != end;
             pixel += channels)
            *pixel = uint8_t(file.byte());
    return 0;
}

// ---- Targa

static void readTgaPixel(ByteReader& file, int bits, bool hasAlpha, uint8_t* out)
{
    if (bits == 8) {
        out[0] = out[1] = out[2] = uint8_t(file.byte());
    } else if (bits == 16) {
        const int packed = file.le16();
        for (int i = 0; i < 3; i++)
            out[i] = uint8_t((packed >> (10 - 5 * i) & 31) * 255 / 31);
        out[3] = hasAlpha && !(packed & 0x8000) ? 0 : 255;
    } else {
        for (int i = 2; i >= 0; i--)
            out[i] = uint8_t(file.byte());
        if (bits == 32) {
            const int alpha = file.byte();
            out[3] = hasAlpha ? uint8_t(alpha) : 255;
        }
    }
}

int readTgaImage(RasterImage& image, const char* path)
{
    noPixels(image);
    std::string bytes;
    if (!readWholeFile(path, bytes))
        return -1;
    ByteReader file(bytes);
    const int idLength = file.byte();
    file.skip(1);
    const int type = file.byte();
    file.skip(2);
    const int mapLength = file.le16(), mapBits = file.byte();
    file.skip(4);
    const int width = file.le16(), height = file.le16(), bits = file.byte(), descriptor = file.byte();
    file.skip(uint64_t(idLength + mapLength * ((mapBits + 7) / 8)));

    const bool isPacked = type == 10 || type == 11;
    const int64_t count = int64_t(width) * height, pixelSize = bits / 8;
    const int64_t needed = isPacked ? (count + 127) / 128 * (1 + pixelSize) : count * pixelSize;
    if ((type != 2 && type != 3 && !isPacked) || (bits != 8 && bits != 16 && bits != 24 && bits != 32) || !count ||
        int64_t(file.left()) < needed)
        return -1;

    const bool hasAlpha = descriptor & 15, fromRight = descriptor & 0x10, fromTop = descriptor & 0x20;
    image.createPixels(width, height, bits == 16 || bits == 32 ? RGBA8 : RGB8);
    uint8_t pixel[4] = {};
    int run = 0; // pixels left in the packet
    bool repeats = false;
    for (int64_t i = 0; i < count; i++) {
        bool isNew = true;
        if (isPacked && !run) {
            const int packet = file.byte();
            run = (packet & 127) + 1;
            repeats = packet & 128;
        } else {
            isNew = !repeats;
        }
        if (isNew && int64_t(file.left()) < pixelSize)
            return noPixels(image);
        if (isNew)
            readTgaPixel(file, bits, hasAlpha, pixel);
        run--;
        const int x = int(i % width), y = int(i / width);
        std::memcpy(image.pixels->at(fromRight ? width - 1 - x : x, fromTop ? height - 1 - y : y), pixel,
                    size_t(image.pixels->pixelSize));
    }
    return 0;
}

// ---- Any file

static void loadMovieFrame(RasterImage& image, const char* path)
{
    const auto movie = openMovie(path);
    const auto frame = movie ? movie->frame(0) : nullptr;
    if (!frame)
        return;
    image.pixels = std::move(frame->pixels);
    image.kind = frame->kind;
    image.setName(path);
}

void loadImageFile(RasterImage& image, const char* path)
{
    image.reset();
    image.path.assign(path);
    const int format = imageFormatFromExtension(path);
    if (isForMovieService(path)) {
        loadMovieFrame(image, path);
    } else if (format == JpegFile) {
        readJpegImage(image, path);
        image.setName(path);
    } else if (format == TargaFile) {
        readTgaImage(image, path);
        image.setName(path);
    } else if (format == SgiFile && !readSgiImage(image, path)) {
        image.setName(path);
    }
    image.scanTransparency();
}
