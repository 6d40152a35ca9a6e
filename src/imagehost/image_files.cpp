#include "imagehost/image_files.h"

#include "images/exif.h"

#include <algorithm>
#include <cctype>
#include <cmath>
#include <csetjmp>
#include <cstdlib>
#include <cstring>
#include <sys/stat.h>

#include <png.h>

#include <jpeglib.h>
#include <zlib.h>

namespace
{

// The libraries leave a failed call by longjmp. So every function that calls them after setjmp works on objects of its
// caller only, and the caller cleans up.

// Files hold the samples of a pixel side by side.
void setRow(Image& image, int y, const uint8_t* pixels)
{
    const int size = image.sampleBytes();
    for (int plane = 0; plane < image.planes; plane++) {
        uint8_t* row = image.row(plane, y);
        for (int x = 0; x < image.width; x++)
            memcpy(row + x * size, pixels + (x * image.planes + plane) * size, size);
    }
}

void getRow(const Image& image, int y, uint8_t* pixels)
{
    const int size = image.sampleBytes();
    for (int plane = 0; plane < image.planes; plane++) {
        const uint8_t* row = image.row(plane, y);
        for (int x = 0; x < image.width; x++)
            memcpy(pixels + (x * image.planes + plane) * size, row + x * size, size);
    }
}

[[noreturn]] void failDamaged(const std::string& path)
{
    fail(path,
         "the file is damaged, or of another kind than its name says. Open it in another program and save it anew.");
}

// A header may promise anything. Before memory is taken for the samples, the file must be long enough to hold them when
// a byte of it stands for at most `packing` bytes.
void expectSamples(FILE* file, const std::string& path, const Image& image, double packing = 1)
{
    constexpr int longestSide = 1000000;
    struct stat status;
    if (fstat(fileno(file), &status) || image.width < 1 || image.height < 1 || image.planes < 1 || image.planes > 5 ||
        std::max(image.width, image.height) > longestSide ||
        double(image.samples()) * image.sampleBytes() > packing * double(status.st_size))
        failDamaged(path);
}
constexpr double densest = 33000; // a blank page in PNG, one bit a pixel

constexpr double inch = 0.0254; // metres

// Files may hold any numbers; those that can't be meant, or written again, are left out.
Resolution resolutionOf(double x, double y)
{
    const auto isSound = [](double value) { return value >= 1 && value <= 65535; };
    return isSound(x) && isSound(y) ? Resolution{x, y} : Resolution{};
}

// ---- PNG

struct PngFile {
    explicit PngFile(bool writes) : writes(writes)
    {
        auto create = writes ? png_create_write_struct : png_create_read_struct;
        png = create(
            PNG_LIBPNG_VER_STRING, this,
            [](png_structp png, png_const_charp message) {
                static_cast<PngFile*>(png_get_error_ptr(png))->error = message;
                png_longjmp(png, 1);
            },
            [](png_structp, png_const_charp) {});
        info = png_create_info_struct(png);
        png_set_benign_errors(png, 1);
    }
    ~PngFile() { writes ? png_destroy_write_struct(&png, &info) : png_destroy_read_struct(&png, &info, nullptr); }

    void allocate(int height, size_t rowBytes)
    {
        pixels.resize(height * rowBytes);
        for (int y = 0; y < height; y++)
            rows.push_back(pixels.data() + y * rowBytes);
    }

    bool writes;
    png_structp png;
    png_infop info;
    std::string error;
    std::vector<uint8_t> pixels;
    std::vector<png_bytep> rows;
};

bool readPngHeader(PngFile& f, FILE* file, Image& image)
{
    if (setjmp(png_jmpbuf(f.png)))
        return false;
    png_init_io(f.png, file);
    png_read_info(f.png, f.info);
    png_set_expand(f.png);
    png_set_swap(f.png);
    png_set_interlace_handling(f.png);
    png_read_update_info(f.png, f.info);
    image.width = int(png_get_image_width(f.png, f.info));
    image.height = int(png_get_image_height(f.png, f.info));
    image.planes = png_get_channels(f.png, f.info);
    image.depth = png_get_bit_depth(f.png, f.info);
    image.maximum = image.depth == 8 ? 255 : 65535;
    png_charp name;
    png_bytep profile;
    png_uint_32 length;
    int compression;
    if (png_get_iCCP(f.png, f.info, &name, &compression, &profile, &length))
        image.profile.assign(reinterpret_cast<char*>(profile), length);
    image.resolution = resolutionOf(png_get_x_pixels_per_meter(f.png, f.info) * inch,
                                    png_get_y_pixels_per_meter(f.png, f.info) * inch);
    return true;
}

bool readPngRows(PngFile& f)
{
    if (setjmp(png_jmpbuf(f.png)))
        return false;
    png_read_image(f.png, f.rows.data());
    png_read_end(f.png, nullptr);
    return true;
}

// Photos get as small when only runs of equal bytes are packed, which takes less than half the time. Patterns and texts
// would get up to twenty times as large: their rows repeat themselves.
bool repeatsItself(const PngFile& f)
{
    const size_t rowBytes = f.pixels.size() / f.rows.size();
    std::vector<uint8_t> some;
    for (size_t y = 0; y < f.rows.size(); y += f.rows.size() / 32 + 1)
        some.insert(some.end(), f.rows[y], f.rows[y] + rowBytes);
    uLongf length = compressBound(some.size());
    std::vector<uint8_t> packed(length);
    compress2(packed.data(), &length, some.data(), some.size(), Z_BEST_SPEED);
    return double(length) < 0.3 * double(some.size());
}

bool writePng(PngFile& f, FILE* file, const Image& image)
{
    static const int colourTypes[] = {PNG_COLOR_TYPE_GRAY, PNG_COLOR_TYPE_GRAY_ALPHA, PNG_COLOR_TYPE_RGB,
                                      PNG_COLOR_TYPE_RGB_ALPHA};
    if (setjmp(png_jmpbuf(f.png)))
        return false;
    png_init_io(f.png, file);
    png_set_IHDR(f.png, f.info, image.width, image.height, image.depth, colourTypes[image.planes - 1],
                 PNG_INTERLACE_NONE, PNG_COMPRESSION_TYPE_DEFAULT, PNG_FILTER_TYPE_DEFAULT);
    png_set_compression_level(f.png, 4); // a third of the usual time, for a file that is about 8 % larger
    if (!repeatsItself(f)) {
        png_set_filter(f.png, PNG_FILTER_TYPE_BASE, PNG_FILTER_PAETH);
        png_set_compression_strategy(f.png, Z_RLE);
    }
    if (!image.profile.empty())
        png_set_iCCP(f.png, f.info, "profile", PNG_COMPRESSION_TYPE_BASE,
                     reinterpret_cast<png_const_bytep>(image.profile.data()), png_uint_32(image.profile.size()));
    if (image.resolution.x > 0)
        png_set_pHYs(f.png, f.info, png_uint_32(lround(image.resolution.x / inch)),
                     png_uint_32(lround(image.resolution.y / inch)), PNG_RESOLUTION_METER);
    png_write_info(f.png, f.info);
    png_set_swap(f.png);
    png_write_image(f.png, f.rows.data());
    png_write_end(f.png, nullptr);
    return true;
}

// ---- JPEG

struct JpegErrors : jpeg_error_mgr {
    JpegErrors()
    {
        jpeg_std_error(this);
        error_exit = [](j_common_ptr codec) {
            auto errors = static_cast<JpegErrors*>(codec->err);
            codec->err->format_message(codec, errors->message);
            longjmp(errors->back, 1);
        };
    }
    jmp_buf back;
    char message[JMSG_LENGTH_MAX] = "";
};

struct JpegReader : jpeg_decompress_struct {
    JpegReader()
    {
        err = &errors;
        jpeg_create_decompress(this);
    }
    ~JpegReader()
    {
        jpeg_destroy_decompress(this);
        free(profile);
    }
    JpegErrors errors;
    JOCTET* profile = nullptr;
    unsigned profileSize = 0;
};

struct JpegWriter : jpeg_compress_struct {
    JpegWriter()
    {
        err = &errors;
        jpeg_create_compress(this);
    }
    ~JpegWriter() { jpeg_destroy_compress(this); }
    JpegErrors errors;
};

bool readJpegHeader(JpegReader& jpeg, FILE* file)
{
    if (setjmp(jpeg.errors.back))
        return false;
    jpeg_stdio_src(&jpeg, file);
    jpeg_save_markers(&jpeg, JPEG_APP0 + 1, 0xFFFF);
    jpeg_save_markers(&jpeg, JPEG_APP0 + 2, 0xFFFF);
    jpeg_read_header(&jpeg, TRUE);
    jpeg_read_icc_profile(&jpeg, &jpeg.profile, &jpeg.profileSize);
    jpeg_start_decompress(&jpeg);
    return true;
}

bool readJpegRows(JpegReader& jpeg, Image& image, std::vector<uint8_t>& row)
{
    if (setjmp(jpeg.errors.back))
        return false;
    while (jpeg.output_scanline < jpeg.output_height) {
        JSAMPROW rows[] = {row.data()};
        int y = int(jpeg.output_scanline);
        jpeg_read_scanlines(&jpeg, rows, 1);
        setRow(image, y, row.data());
    }
    jpeg_finish_decompress(&jpeg);
    return true;
}

bool writeJpeg(JpegWriter& jpeg, FILE* file, const Image& image, std::vector<uint8_t>& row)
{
    if (setjmp(jpeg.errors.back))
        return false;
    jpeg_stdio_dest(&jpeg, file);
    jpeg.image_width = image.width;
    jpeg.image_height = image.height;
    jpeg.input_components = image.planes;
    jpeg.in_color_space = image.planes == 1 ? JCS_GRAYSCALE : JCS_RGB;
    jpeg_set_defaults(&jpeg);
    jpeg_set_quality(&jpeg, 95, TRUE);
    jpeg.comp_info[0].h_samp_factor = jpeg.comp_info[0].v_samp_factor = 1; // colours as sharp as the rest
    if (image.resolution.x > 0) {
        jpeg.density_unit = 1; // inches
        jpeg.X_density = UINT16(lround(image.resolution.x));
        jpeg.Y_density = UINT16(lround(image.resolution.y));
    }
    jpeg_start_compress(&jpeg, TRUE);
    if (!image.exif.empty())
        jpeg_write_marker(&jpeg, JPEG_APP0 + 1, reinterpret_cast<const JOCTET*>(image.exif.data()),
                          unsigned(image.exif.size()));
    if (!image.profile.empty())
        jpeg_write_icc_profile(&jpeg, reinterpret_cast<const JOCTET*>(image.profile.data()),
                               unsigned(image.profile.size()));
    for (int y = 0; y < image.height; y++) {
        getRow(image, y, row.data());
        JSAMPROW rows[] = {row.data()};
        jpeg_write_scanlines(&jpeg, rows, 1);
    }
    jpeg_finish_compress(&jpeg);
    return true;
}

Resolution resolutionOf(const JpegReader& jpeg)
{
    enum { Inches = 1, Centimetres = 2 }; // Exif counts from 2
    double x = jpeg.X_density, y = jpeg.Y_density;
    int unit = jpeg.saw_JFIF_marker ? jpeg.density_unit : 0;
    if (unit != Inches && unit != Centimetres) {
        x = exifValue(jpeg, ResolutionX);
        y = exifValue(jpeg, ResolutionY);
        unit = exifValue(jpeg, ResolutionUnit) == 3 ? Centimetres : Inches;
    }
    const double scale = unit == Centimetres ? 100 * inch : 1;
    return resolutionOf(x * scale, y * scale);
}

std::string exifOf(const JpegReader& jpeg)
{
    for (jpeg_saved_marker_ptr marker = jpeg.marker_list; marker; marker = marker->next)
        if (!ExifNotes(marker->data, marker->data_length).isEmpty())
            return {reinterpret_cast<char*>(marker->data), marker->data_length};
    return {};
}

// Makes the camera's notes true for the new picture. That one is upright, and the small picture among them, which file
// managers show, lacks the title.
void renewExif(Image& image)
{
    enum { // a height's tag follows that of the width
        Width = 0x0100,
        SmallPicture = 0x0201,
        SmallPictureSize = 0x0202,
        ExchangeWidth = 0x1001,
        CameraTable = 0x8769,
        CameraWidth = 0xA002,
        ExchangeTable = 0xA005
    };
    ExifNotes notes(reinterpret_cast<uint8_t*>(image.exif.data()), image.exif.size());
    const size_t first = notes.firstTable(), camera = notes.value(notes.entry(first, CameraTable)),
                 exchange = notes.value(notes.entry(camera, ExchangeTable));
    notes.setValue(notes.entry(first, Orientation), 1);
    for (const auto& [table, width] : {std::pair(first, Width), {camera, CameraWidth}, {exchange, ExchangeWidth}}) {
        notes.setValue(notes.entry(table, width), size_t(image.width));
        notes.setValue(notes.entry(table, width + 1), size_t(image.height));
    }

    const size_t end = notes.tableEnd(first), second = notes.number(end, 4);
    const size_t start = notes.value(notes.entry(second, SmallPicture));
    const size_t size = notes.value(notes.entry(second, SmallPictureSize));
    if (notes.number(start, 1) == 0xFF && notes.number(start + 1, 1) == 0xD8) // else the place is wrong
        for (size_t i = 0; i < std::min(size, image.exif.size()); i++)
            notes.setNumber(start + i, 1, 0);
    notes.setNumber(end, 4, 0);
}

Image upright(const Image& image, int orientation)
{
    if (orientation == 1)
        return image;
    Image out = image;
    if (orientation >= 5) {
        std::swap(out.width, out.height);
        std::swap(out.resolution.x, out.resolution.y);
    }
    for (int plane = 0; plane < out.planes; plane++)
        for (int y = 0; y < image.height; y++)
            for (int x = 0; x < image.width; x++) {
                const auto [toX, toY] = uprightPlace(x, y, image.width, image.height, orientation);
                out.row(plane, toY)[toX] = image.row(plane, y)[x];
            }
    return out;
}

// ---- Plain formats

// The next word of a header; "#" begins a comment.
std::string headerWord(FILE* file)
{
    std::string word;
    int c = getc(file);
    while (c == '#' || isspace(c)) {
        if (c == '#')
            while (c != '\n' && c != EOF)
                c = getc(file);
        c = getc(file);
    }
    for (; c != EOF && !isspace(c) && word.size() < 100; c = getc(file))
        word += char(c);
    return word; // the blank after it is used up
}

int headerNumber(FILE* file)
{
    return atoi(headerWord(file).c_str());
}

void swapBytes(std::vector<uint8_t>& row)
{
    for (size_t i = 0; i + 1 < row.size(); i += 2)
        std::swap(row[i], row[i + 1]);
}

void writeRows(const Image& image, NewFile& file)
{
    std::vector<uint8_t> row(image.rowBytes() * image.planes);
    for (int y = 0; y < image.height; y++) {
        getRow(image, y, row.data());
        if (image.depth == 16)
            swapBytes(row);
        file.write(row.data(), row.size());
    }
}

}

Image loadPng(FILE* file, const std::string& path)
{
    Image image;
    PngFile f(false);
    if (!readPngHeader(f, file, image))
        failDamaged(path);
    expectSamples(file, path, image, densest);
    f.allocate(image.height, image.rowBytes() * image.planes);
    if (!readPngRows(f))
        failDamaged(path);
    image.allocate();
    for (int y = 0; y < image.height; y++)
        setRow(image, y, f.rows[y]);
    return image;
}

void savePng(const Image& given, NewFile& file)
{
    const Image image = given.maximum == 255 ? given : withSamples(given, 16, 65535);
    PngFile f(true);
    f.allocate(image.height, image.rowBytes() * image.planes);
    for (int y = 0; y < image.height; y++)
        getRow(image, y, f.rows[y]);
    if (!writePng(f, file.stream(), image))
        file.fail(f.error);
}

Image loadJpeg(FILE* file, const std::string& path)
{
    JpegReader jpeg;
    if (!readJpegHeader(jpeg, file))
        failDamaged(path);
    const int orientation = orientationOf(jpeg); // the markers go with the last row
    Image image;
    image.exif = exifOf(jpeg);
    image.resolution = resolutionOf(jpeg);
    image.width = int(jpeg.output_width);
    image.height = int(jpeg.output_height);
    image.planes = jpeg.output_components;
    expectSamples(file, path, image, densest);
    image.allocate();
    std::vector<uint8_t> row(image.rowBytes() * image.planes);
    if (!readJpegRows(jpeg, image, row))
        failDamaged(path);
    if (image.planes == 4) { // inks: what cyan, magenta and yellow leave of the light, black dims
        const size_t size = size_t(image.width) * image.height;
        for (size_t i = 0; i < 4 * size && !jpeg.saw_Adobe_marker; i++)
            image.bytes[i] = 255 - image.bytes[i]; // Adobe's files hold them inverted
        for (size_t i = 0; i < 3 * size; i++)
            image.bytes[i] = uint8_t(image.bytes[i] * image.bytes[3 * size + i % size] / 255);
        image.planes = 3;
        image.bytes.resize(3 * size);
    } else {
        image.profile.assign(reinterpret_cast<char*>(jpeg.profile), jpeg.profileSize);
    }
    return upright(image, orientation);
}

void saveJpeg(const Image& given, NewFile& file)
{
    Image image = withSamples(given, 8, 255);
    layOverWhite(image);
    if (image.alphaPlane())
        image.planes = image.alphaPlane();
    renewExif(image);
    std::vector<uint8_t> row(image.rowBytes() * image.planes);
    JpegWriter jpeg;
    if (!writeJpeg(jpeg, file.stream(), image, row))
        file.fail(jpeg.errors.message);
}

Image loadPortable(FILE* file, const std::string& path)
{
    Image image;
    const std::string kind = headerWord(file);
    if (kind == "P5" || kind == "P6") {
        image.planes = kind == "P5" ? 1 : 3;
        image.width = headerNumber(file);
        image.height = headerNumber(file);
        image.maximum = headerNumber(file);
    } else if (kind == "P7") {
        for (std::string word = headerWord(file); word != "ENDHDR"; word = headerWord(file)) {
            if (word.empty())
                failDamaged(path);
            int* field = word == "WIDTH"    ? &image.width
                         : word == "HEIGHT" ? &image.height
                         : word == "DEPTH"  ? &image.planes
                         : word == "MAXVAL" ? &image.maximum
                                            : nullptr;
            if (field)
                *field = headerNumber(file);
        }
    } else {
        fail(path, "only the binary forms P5, P6 and P7 are known");
    }
    if (image.maximum < 1 || image.maximum > 65535)
        fail(path, "the greatest sample value must lie between 1 and 65535");
    image.depth = image.maximum < 256 ? 8 : 16;
    expectSamples(file, path, image);
    image.allocate();
    std::vector<uint8_t> row(image.rowBytes() * image.planes);
    for (int y = 0; y < image.height; y++) {
        if (fread(row.data(), 1, row.size(), file) != row.size())
            failDamaged(path);
        if (image.depth == 16)
            swapBytes(row);
        setRow(image, y, row.data());
    }
    return image;
}

void savePortable(const Image& given, NewFile& file)
{
    const Image image = given.depth == 32 ? withSamples(given, 16, 65535) : given;
    fprintf(file.stream(), "P%d\n%d %d\n%d\n", image.planes == 1 ? 5 : 6, image.width, image.height, image.maximum);
    writeRows(image, file);
}

void savePam(const Image& given, NewFile& file)
{
    static const char* const kinds[] = {"GRAYSCALE", "GRAYSCALE_ALPHA", "RGB", "RGB_ALPHA", "RGB_ALPHA_MORE"};
    const Image image = given.depth == 32 ? withSamples(given, 16, 65535) : given;
    fprintf(file.stream(), "P7\nWIDTH %d\nHEIGHT %d\nDEPTH %d\nMAXVAL %d\nTUPLTYPE %s\nENDHDR\n", image.width,
            image.height, image.planes, image.maximum, kinds[image.planes - 1]);
    writeRows(image, file);
}

Image loadFloats(FILE* file, const std::string& path)
{
    Image image;
    if (headerWord(file) != "FPLANES")
        fail(path, "the line \"FPLANES width height planes\" is missing");
    image.width = headerNumber(file);
    image.height = headerNumber(file);
    image.planes = headerNumber(file);
    image.depth = 32;
    image.maximum = 1;
    expectSamples(file, path, image);
    image.allocate();
    if (fread(image.bytes.data(), 1, image.bytes.size(), file) != image.bytes.size())
        failDamaged(path);
    return image;
}

void saveFloats(const Image& given, NewFile& file)
{
    const Image image = withSamples(given, 32, 1);
    fprintf(file.stream(), "FPLANES %d %d %d\n", image.width, image.height, image.planes);
    file.write(image.bytes.data(), image.bytes.size());
}
