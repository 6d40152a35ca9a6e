// Pictures, and their thumbnails in command text and in Illustrator files.
#include "core/file_stream.h"
#include "core/memory_stream.h"
#include "text_files.h"
#include "ui/device.h"
#include "ui/illustrator_preview.h"
#include "ui/picture.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstring>
#include <fstream>
#include <sstream>

namespace
{

const std::string path = testing::TempDir() + "thumbnail_test.txt";

// Saves one picture, and something behind it that must still be found.
struct Album : CommandEnabler {
    std::unique_ptr<qvPicture> picture;
    bool binary = false, jpeg = false, legacy = false;
    int pages = 7, result = 1;

    const char* className() const override { return "Album"; }
    Registry& keywordTable() override
    {
        static Registry& table = newKeywordTable({{"ThumbnailSize", readSize},
                                                  {"Thumbnail", readRows<false>},
                                                  {"BinaryThumbnail", readRows<true>},
                                                  {"JPEGThumbnail", readJpeg<false>},
                                                  {"JPEGBinaryThumbnail", readJpeg<true>},
                                                  {"Pages", readPages},
                                                  {"end", endBlock}});
        return table;
    }
    int write(CommandIO& io) override
    {
        result = picture->writeThumbnail(io, binary, jpeg);
        return io.print("Pages %d\n", pages);
    }

    static Album& of(CommandEnabler& object) { return static_cast<Album&>(object); }
    static int readSize(CommandIO& io, CommandEnabler& album)
    {
        int width, height;
        if (io.readInt(width) || io.readInt(height))
            return -1;
        of(album).picture = std::make_unique<qvPicture>(width, height, 24);
        return 0;
    }
    template <bool binary>
    static int readRows(CommandIO& io, CommandEnabler& album)
    {
        return of(album).result = of(album).picture->readThumbnailRows(io, binary, of(album).legacy);
    }
    template <bool binary>
    static int readJpeg(CommandIO& io, CommandEnabler& album)
    {
        return of(album).result = of(album).picture->readJpegThumbnail(io, binary);
    }
    static int readPages(CommandIO& io, CommandEnabler& album) { return io.readInt(of(album).pages); }
};

void saveToFile(Album& album)
{
    AFile file(path.c_str());
    ASSERT_EQ(file.openWrite(), 0);
    AFileIO io(&album);
    io.setOutput(&file);
    album.writeBlock(io);
}

Album loadFromFile(bool legacy = false)
{
    Album album;
    album.pages = 0;
    album.legacy = legacy;
    AFile file(path.c_str());
    EXPECT_EQ(file.openRead(), 0);
    AFileIO io(&album);
    io.setInput(&file);
    io.readBlock(&album);
    return album;
}

Album throughMemory(Album& album)
{
    Album copy;
    copy.pages = 0;
    const HGLOBAL block = GlobalAlloc(GMEM_MOVEABLE, 1);
    {
        MemCmdIO io(&album);
        io.setOutput(block, 0);
        album.writeBlock(io);
        io.finish();
        io.setInput(block, 0);
        io.readBlock(&copy);
    }
    GlobalFree(block);
    return copy;
}

std::unique_ptr<qvPicture> sample(int width, int height)
{
    auto picture = std::make_unique<qvPicture>(width, height, 24);
    for (int y = 0; y < height; y++)
        for (int x = 0; x < width; x++)
            for (int c = 0; c < 3; c++)
                picture->pixelAddress(x, y)[c] = uint8_t(128 + 100 * std::sin(x * 0.1 + c) * std::cos(y * 0.07));
    return picture;
}

int largestDifference(const qvPicture& a, const qvPicture& b)
{
    if (a.width() != b.width() || a.height() != b.height())
        return 999;
    int largest = 0;
    for (int y = 0; y < a.height(); y++)
        for (int x = 0; x < a.width(); x++)
            for (int c = 0; c < 3; c++)
                largest = std::max(largest, std::abs(a.pixelAddress(x, y)[c] - b.pixelAddress(x, y)[c]));
    return largest;
}

std::string pixels(const qvPicture& picture) // "bb gg rr" for each, row by row
{
    std::string text;
    char digits[8];
    for (int i = 0; i < picture.width() * picture.height(); i++) {
        const uint8_t* p = picture.pixelAddress(i % picture.width(), i / picture.width());
        snprintf(digits, sizeof digits, "%02x%02x%02x ", p[0], p[1], p[2]);
        text += digits;
    }
    return text;
}

}

TEST(Thumbnail, ComesBackInEveryForm)
{
    for (const auto& [width, height] : {std::pair(1, 1), {50, 50}, {110, 73}})
        for (const int form : {0, 1, 2, 3}) {
            SCOPED_TRACE(testing::Message() << width << " × " << height << ", form " << form);
            Album album;
            album.picture = sample(width, height);
            album.binary = form & 1;
            album.jpeg = form & 2;
            const Album inMemory = throughMemory(album);
            saveToFile(album);
            const Album inFile = loadFromFile();
            EXPECT_EQ(album.result, 0);
            for (const Album* copy : {&inMemory, &inFile}) {
                EXPECT_EQ(copy->result, 0);
                EXPECT_EQ(copy->pages, 7);
                ASSERT_TRUE(copy->picture);
                EXPECT_LE(largestDifference(*album.picture, *copy->picture), album.jpeg ? 8 : 0);
            }

            const std::string text = TextFiles::read(path); // cut off in the middle
            TextFiles::write(path, text.substr(0, (text.find("Thumbnail\n") + 10 + text.rfind("  Pages")) / 2));
            EXPECT_EQ(loadFromFile().result, -1);
        }
}

TEST(Thumbnail, TextFormIsThatOfOldFiles)
{
    Album album;
    album.picture = std::make_unique<qvPicture>(2, 1, 24);
    memcpy(album.picture->pixelAddress(0, 0), "\1\2\3\4\5\6", 6);
    saveToFile(album);
    EXPECT_EQ(TextFiles::read(path),
              " begin Album\n  ThumbnailSize 2 1\n  Thumbnail\n  010203040506  Pages 7\n end Album\n");

    TextFiles::write(path, "ThumbnailSize 1 2\nThumbnail\n00ff8040 00010203\nPages 3\n");
    const Album legacy = loadFromFile(true);
    EXPECT_EQ(pixels(*legacy.picture), "4080ff 030201 ");
    EXPECT_EQ(legacy.pages, 3);
}

TEST(Thumbnail, JpegDataMayBeLongOrStrange)
{
    Album noisy; // too long for a line at full quality
    noisy.jpeg = true;
    noisy.picture = std::make_unique<qvPicture>(200, 200, 24);
    unsigned seed = 1;
    for (int i = 0; i < 200 * 200 * 3; i++)
        noisy.picture->pixelAddress(0, 0)[i] = uint8_t((seed = seed * 1103515245 + 12345) >> 16);
    const Album copy = throughMemory(noisy);
    EXPECT_EQ(copy.result, 0);
    EXPECT_EQ(copy.pages, 7);

    Album album;
    album.binary = album.jpeg = true;
    album.picture = sample(30, 20);
    saveToFile(album);
    std::string text = TextFiles::read(path);
    const size_t data = text.find("\xff\xd8");
    TextFiles::write(path, text.substr(0, data) + "\n\n" + text.substr(data)); // old texts have line feeds here
    EXPECT_LE(largestDifference(*loadFromFile().picture, *album.picture), 8);
    EXPECT_EQ(loadFromFile().pages, 7);

    for (const char* size : {"10 40", "60 7"}) { // not the size of the data
        text.replace(text.find("ThumbnailSize"), 19, std::string("ThumbnailSize ") + size);
        TextFiles::write(path, text);
        EXPECT_EQ(loadFromFile().result, 0) << size;
    }
    for (const char* length : {"-1", "999999999", "x"}) {
        TextFiles::write(path, std::string("ThumbnailSize 3 3\nJPEGBinaryThumbnail\n") + length + "\n");
        EXPECT_EQ(loadFromFile().result, -1) << length;
    }
}

TEST(Picture, CopiesTakeTheMiddle)
{
    const auto source = sample(100, 40);
    const qvPicture part(source.get(), 50, 20), whole(source.get()), larger(source.get(), 104, 50), empty(nullptr);
    for (int x : {0, 49}) {
        EXPECT_FALSE(memcmp(part.pixelAddress(x, 19), source->pixelAddress(x + 25, 19), 3)) << x;
        EXPECT_FALSE(memcmp(larger.pixelAddress(x + 2, 39), source->pixelAddress(x, 39), 3)) << x;
    }
    EXPECT_EQ(largestDifference(whole, *source), 0);
    EXPECT_FALSE(memcmp(larger.pixelAddress(1, 39), "\0\0\0", 3));
    EXPECT_FALSE(memcmp(larger.pixelAddress(50, 40), "\0\0\0", 3));
    EXPECT_EQ(empty.width(), 0);
}

TEST(Picture, LoadsAndScalesImageFiles)
{
    // 2 × 2, the upper row red, the lower one blue
    const unsigned char targa[18 + 12] = {0, 0,  2, 0,   0, 0, 0,   0, 0, 0, 0, 0,   2, 0, 2,
                                          0, 24, 0, 255, 0, 0, 255, 0, 0, 0, 0, 255, 0, 0, 255};
    const std::string file = testing::TempDir() + "thumbnail_test.tga";
    std::ofstream(file, std::ios::binary).write(reinterpret_cast<const char*>(targa), sizeof targa);
    const qvPicture picture(file.c_str(), 1, 4);
    ASSERT_EQ(picture.height(), 4);
    EXPECT_FALSE(memcmp(picture.pixelAddress(0, 0), "\0\0\xff", 3)) << pixels(picture);
    EXPECT_FALSE(memcmp(picture.pixelAddress(0, 3), "\xff\0\0", 3)) << pixels(picture);
    EXPECT_EQ(qvPicture("missing.tga", 5, 5).width(), 0);
}

TEST(IllustratorPreview, ReadsWhatIsThereAndNoMore)
{
    std::string palette; // grey i for index i
    for (int i = 0; i < 256; i++) {
        char digits[8];
        snprintf(digits, sizeof digits, "%02X%02X%02X", i, i, i);
        palette += (i % 32 ? "" : "\r\n%") + std::string(digits);
    }
    const std::string head = "%!PS-Adobe\r\n%AI7_Thumbnail: ", data = "\r\n%%BeginData: 99 Hex Bytes" + palette,
                      end = "\r\n%%EndData\r\n";
    const struct {
        std::string text, expected;
    } cases[] = {
        {head + "3 1 8" + data + "\r\n%0102" + "\r\n%03" + end, "010101 020202 030303 "},
        {head + "here" + head + "1 1 8" + data + "\r\n%04" + end, "040404 "},
        {head + "3 2 8" + data + "\r\n%524C45FD0307FDFD0809" + end, "070707 070707 070707 fdfdfd 080808 090909 "},
        {head + "2 1 8" + data + "\r\n%524C45FDFF07" + end, "070707 070707 "}, // a run longer than the picture
        {head + "2 1 8" + data + "\r\n%524C4505FD" + end, "050505 000000 "},   // ends within a run
        {head + "2 1 8" + data + "\r\n%0" + end, "000000 000000 "},
        {head + "2 1 8\r\n%%BeginData: 99 Hex Bytes\r\n%0102" + end, "none"},
        {head + "2 1 8\r\n%0102" + end, "none"},
        {head + "2 1 24" + data + end, "none"},
        {head + "0 1 8" + data + end, "none"},
        {head + "100000 100000 8" + data + end, "none"},
        {"%!PS-Adobe\r\n", "none"},
        {"", "none"},
    };
    for (const auto& [text, expected] : cases) {
        TextFiles::write(path, text);
        const auto picture = loadIllustratorThumbnail(path.c_str());
        EXPECT_EQ(picture ? pixels(*picture) : "none", expected) << text.substr(0, 50);
    }
    EXPECT_FALSE(loadIllustratorThumbnail("missing.ai"));
}
