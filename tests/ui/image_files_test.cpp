// Picture files: every reader finds each pixel in its place, and broken files do no harm.
#include "images/image.h"
#include "images/image_files.h"
#include "images/jpeg_io.h"

#include <cmath>
#include <filesystem>
#include <fstream>
#include <functional>
#include <gtest/gtest.h>
#include <unistd.h>

using Bytes = std::vector<uint8_t>;

// A picture of 3 × 2 pixels as it is seen: red, green and blue over white, black and grey
static constexpr uint8_t seen[2][3][3] = {{{255, 0, 0}, {0, 255, 0}, {0, 0, 255}},
                                          {{255, 255, 255}, {0, 0, 0}, {131, 131, 131}}};

class ImageFiles : public testing::Test
{
protected:
    ~ImageFiles() override { std::filesystem::remove_all(m_folder); }

    std::string write(const std::string& name, const Bytes& bytes) const
    {
        const std::string path = m_folder + "/" + name;
        std::filesystem::create_directory(m_folder);
        std::ofstream(path, std::ios::binary).write(reinterpret_cast<const char*>(bytes.data()), long(bytes.size()));
        return path;
    }

private:
    const std::string m_folder = std::filesystem::temp_directory_path() / ("pictures" + std::to_string(getpid()));
};

// Every pixel of the picture as a square with a side of `scale`
static void expectPicture(const RasterImage& image, int scale, double tolerance)
{
    ASSERT_EQ(image.width(), 3 * scale);
    ASSERT_EQ(image.height(), 2 * scale);
    for (int i = 0; i < 6; i++) {
        const int row = i / 3, column = i % 3;
        ColorF color;
        image.getColor(column * scale + scale / 2, (1 - row) * scale + scale / 2, color);
        const uint8_t* wanted = seen[row][column];
        EXPECT_NEAR(color.r * 255, wanted[0], tolerance) << row << column;
        EXPECT_NEAR(color.g * 255, wanted[1], tolerance) << row << column;
        EXPECT_NEAR(color.b * 255, wanted[2], tolerance) << row << column;
    }
}

// ---- Files

static Bytes sgiFile(int channels)
{
    Bytes file(512);
    const uint8_t header[] = {1, 218, 0, 1, 0, 3, 0, 3, 0, 2, 0, uint8_t(channels)};
    std::copy(std::begin(header), std::end(header), file.begin());
    for (int channel = 0; channel < channels; channel++)
        for (int y = 1; y >= 0; y--)
            for (int x = 0; x < 3; x++)
                file.push_back(channel == 3 ? 100 : seen[y][x][channel]);
    return file;
}

static Bytes tgaFile(int bits, bool isPacked, int descriptor)
{
    Bytes file{
        2, 1, uint8_t(isPacked ? 10 : 2), 0, 0, 1, 0, 24, 0, 0, 0, 0, 3, 0, 2, 0, uint8_t(bits), uint8_t(descriptor)};
    file.insert(file.end(), {9, 9, 1, 2, 3}); // an id and a colour map, which don't count
    const bool fromTop = descriptor & 0x20, fromRight = descriptor & 0x10;
    for (int i = 0; i < 6; i++) {
        if (isPacked && i == 0)
            file.push_back(3); // four single pixels, across the end of a row
        if (isPacked && i >= 4)
            file.push_back(128); // one pixel once
        const int row = i / 3, column = i % 3;
        const uint8_t* rgb = seen[fromTop ? row : 1 - row][fromRight ? 2 - column : column];
        if (bits == 16) {
            const int packed = 0x8000 | rgb[0] / 8 << 10 | rgb[1] / 8 << 5 | rgb[2] / 8;
            file.insert(file.end(), {uint8_t(packed), uint8_t(packed >> 8)});
        } else {
            file.insert(file.end(), {rgb[2], rgb[1], rgb[0]});
            if (bits == 32)
                file.push_back(100);
        }
    }
    return file;
}

static constexpr int jpegScale = 16;

static Bytes jpegFile(J_COLOR_SPACE space, bool hasMarker = true)
{
    JpegErrors errors;
    jpeg_compress_struct codec{};
    codec.err = errors.install();
    jpeg_create_compress(&codec);
    Array<uint8_t> bytes;
    int size = 0;
    jpegDestFileOrMemory(&codec, nullptr, &bytes, size);
    codec.image_width = 3 * jpegScale;
    codec.image_height = 2 * jpegScale;
    codec.input_components = space == JCS_CMYK ? 4 : space == JCS_GRAYSCALE ? 1 : 3;
    codec.in_color_space = space;
    jpeg_set_defaults(&codec);
    jpeg_set_quality(&codec, 95, true);
    codec.write_Adobe_marker = space == JCS_CMYK && hasMarker;
    jpeg_start_compress(&codec, true);
    for (int y = 0; y < 2 * jpegScale; y++) {
        Bytes row;
        for (int x = 0; x < 3 * jpegScale; x++) {
            const uint8_t* rgb = seen[y / jpegScale][x / jpegScale];
            for (int i = 0; i < std::min(codec.input_components, 3); i++)
                row.push_back(space != JCS_CMYK || hasMarker ? rgb[i] : uint8_t(255 - rgb[i]));
            if (space == JCS_CMYK)
                row.push_back(hasMarker ? 255 : 0);
        }
        JSAMPROW line = row.data();
        jpeg_write_scanlines(&codec, &line, 1);
    }
    jpeg_finish_compress(&codec);
    jpeg_destroy_compress(&codec);
    EXPECT_EQ(size, bytes.count());
    return Bytes(bytes.begin(), bytes.end());
}

// As a phone notes it that was held upright: the picture lies on its side.
static Bytes phonePhoto()
{
    const uint8_t notes[] = {0xFF, 0xE1, 0, 34, 'E', 'x', 'i', 'f', 0, 0, 'M', 'M', 0, 42, 0, 0, 0, 8,
                             0,    1,    1, 18, 0,   3,   0,   0,   0, 1, 0,   6,   0, 0,  0, 0, 0, 0};
    Bytes file = jpegFile(JCS_RGB);
    file.insert(file.begin() + 2, std::begin(notes), std::end(notes));
    return file;
}

// ---- Tests

TEST_F(ImageFiles, EveryFormatIsReadWithItsBottomRowFirst)
{
    const struct {
        const char* name;
        Bytes bytes;
        int kind, alpha, scale;
        double tolerance;
    } cases[] = {
        {"a.rgb", sgiFile(3), RGB8, 255, 1, 0},
        {"a.SGI", sgiFile(4), RGBA8, 100, 1, 0},
        {"plain.tga", tgaFile(24, false, 0), RGB8, 255, 1, 0},
        {"packed.tga", tgaFile(24, true, 0), RGB8, 255, 1, 0},
        {"top.tga", tgaFile(24, true, 0x20), RGB8, 255, 1, 0},
        {"right.tga", tgaFile(24, false, 0x30), RGB8, 255, 1, 0},
        {"alpha.targa", tgaFile(32, true, 0x28), RGBA8, 100, 1, 0},
        {"no_alpha.tga", tgaFile(32, false, 0), RGBA8, 255, 1, 0}, // the header announces none
        {"small.tga", tgaFile(16, true, 1), RGBA8, 255, 1, 0.01},
        {"a.jpg", jpegFile(JCS_RGB), RGB8, 255, jpegScale, 8},
        {"inks.jpeg", jpegFile(JCS_CMYK), RGB8, 255, jpegScale, 8},
        {"plain_inks.jpg", jpegFile(JCS_CMYK, false), RGB8, 255, jpegScale, 8},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const std::string path = write(c.name, c.bytes);
        RasterImage image;
        loadImageFile(image, path.c_str());
        EXPECT_EQ(image.kind, c.kind);
        EXPECT_STREQ(image.name, path.c_str());
        expectPicture(image, c.scale, c.tolerance);
        ColorF color;
        image.getColor(0, 0, color);
        EXPECT_NEAR(color.a * 255, c.alpha, 0.01);
        EXPECT_EQ(image.hasTransparency, c.alpha < 255);
    }

    RasterImage grey;
    EXPECT_EQ(readJpegImage(grey, write("grey.jpg", jpegFile(JCS_GRAYSCALE)).c_str()), 0);
    ColorF color;
    grey.getColor(0, 31, color); // of red only the first channel was stored
    EXPECT_NEAR(color.r, 1, 0.03);
    EXPECT_NEAR(color.b, 1, 0.03);
}

TEST_F(ImageFiles, PhotosStandUpright)
{
    RasterImage image;
    ASSERT_EQ(readJpegImage(image, write("phone.jpg", phonePhoto()).c_str()), 0);
    ASSERT_EQ(image.width(), 2 * jpegScale);
    ASSERT_EQ(image.height(), 3 * jpegScale);
    for (int i = 0; i < 6; i++) {
        ColorF color;
        image.getColor((1 - i / 3) * jpegScale + 8, (2 - i % 3) * jpegScale + 8, color);
        EXPECT_NEAR(color.r * 255, seen[i / 3][i % 3][0], 8) << i;
        EXPECT_NEAR(color.g * 255, seen[i / 3][i % 3][1], 8) << i;
    }
}

TEST_F(ImageFiles, BrokenFilesGiveNoPictureOrTheRowsThatAreThere)
{
    const std::pair<const char*, Bytes> files[] = {
        {"a.sgi", sgiFile(4)},
        {"a.tga", tgaFile(16, true, 0x21)},
        {"b.tga", tgaFile(32, false, 8)},
        {"a.jpg", phonePhoto()},
    };
    for (const auto& [name, whole] : files) {
        SCOPED_TRACE(name);
        const bool isJpeg = whole[0] == 0xFF;
        for (size_t n = 0; n<whole.size(); n += whole.size()> 100 ? 17 : 1) {
            RasterImage image;
            loadImageFile(image, write(name, Bytes(whole.begin(), whole.begin() + long(n))).c_str());
            if (!isJpeg) {
                EXPECT_EQ(image.width(), -1) << n;
                EXPECT_EQ(image.kind, NoPixels);
            }
        }
        for (size_t i = 0; i<whole.size(); i += whole.size()> 100 ? 3 : 1) {
            Bytes flipped = whole;
            flipped[i] ^= 0xFF;
            RasterImage image;
            loadImageFile(image, write(name, flipped).c_str());
        }
    }

    Bytes cut = jpegFile(JCS_RGB);
    cut.erase(cut.end() - 10, cut.end());
    RasterImage image;
    EXPECT_EQ(readJpegImage(image, write("cut.jpg", cut).c_str()), 0);
    ColorF red;
    image.getColor(8, 24, red);
    EXPECT_NEAR(red.r, 1, 0.03);
    EXPECT_EQ(readJpegImage(image, "/no/such/file.jpg"), -1);
    EXPECT_EQ(image.width(), -1);
}
