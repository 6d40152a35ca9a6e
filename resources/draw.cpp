// Draws all pictures, cursors and icons, and writes them into the file that is linked into the modules.
//
//   draw FILE [WHICH …]              writes the resource file (platform/resource_data.h)
//   draw --png FOLDER [WHICH …]      writes each one as a picture, to be looked at
//   draw --sheet FILE.png [WHICH …]  shows them beside one another: at their size and three times as large,
//                                    on the grey of panels and on that of frames
//   draw --jpeg FOLDER NAME …        writes photos: surroundings, textures, the installer's ground (draw_photos.cpp)
//
// WHICH names some of them: "1087", "1029-1065", "cursor:209-216". Without it all are taken.
#include "draw.h"

#include "platform/resource_data.h"

#include <png.h>

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <stdexcept>

namespace
{

template <class Record>
void append(std::string& data, const Record& record)
{
    data.append(reinterpret_cast<const char*>(&record), sizeof record);
}

using Items = std::vector<Artwork::Item>;

std::string nameOf(const Artwork::Item& item)
{
    return item.type == RT_BITMAP ? "bitmap" : item.type == RT_CURSOR ? "cursor" : "icon";
}

bool matches(const Artwork::Item& item, const std::string& which)
{
    size_t colon = which.find(':'), start = colon == std::string::npos ? 0 : colon + 1, dash = which.find('-', start);
    int first = std::stoi(which.substr(start));
    int last = dash == std::string::npos ? first : std::stoi(which.substr(dash + 1));
    return (!start || which.substr(0, colon) == nameOf(item)) && item.id >= first && item.id <= last;
}

// ---- The resource file

void writeFile(const Items& items, const std::string& path)
{
    std::string head, data;
    append(head, plat::ResourceHeader{.count = uint32_t(items.size())});
    size_t start = head.size() + items.size() * sizeof(plat::ResourceEntry);
    for (const Artwork::Item& item : items) {
        append(head,
               plat::ResourceEntry{item.type, item.id, uint32_t(start + data.size()), uint32_t(item.data.size())});
        data += item.data;
    }
    std::ofstream file(path, std::ios::binary);
    if (!(file << head << data).flush())
        throw std::runtime_error("cannot write " + path);
}

// ---- Pictures to look at

// A pixel as 0xAARRGGBB.
uint32_t pixelOf(const Artwork::Item& item, int x, int y)
{
    if (item.type != RT_BITMAP) {
        uint32_t pixel;
        memcpy(&pixel, item.data.data() + sizeof(plat::PictureHeader) + (size_t(y) * item.width + x) * 4, 4);
        return pixel;
    }
    size_t pitch = (size_t(item.width) * 3 + 3) / 4 * 4;
    auto p = reinterpret_cast<const BYTE*>(item.data.data()) + sizeof(BITMAPINFOHEADER) + (item.height - 1 - y) * pitch;
    return 0xFF000000 | uint32_t(p[x * 3 + 2]) << 16 | uint32_t(p[x * 3 + 1]) << 8 | p[x * 3];
}

void writePng(const std::string& path, int width, int height, const std::function<uint32_t(int x, int y)>& pixelAt)
{
    std::string bytes;
    for (int y = 0; y < height; y++)
        for (int x = 0; x < width; x++)
            append(bytes, pixelAt(x, y));
    png_image png{};
    png.version = PNG_IMAGE_VERSION;
    png.width = png_uint_32(width);
    png.height = png_uint_32(height);
    png.format = PNG_FORMAT_BGRA;
    if (!png_image_write_to_file(&png, path.c_str(), 0, bytes.data(), 0, nullptr))
        throw std::runtime_error("cannot write " + path + ": " + png.message);
}

void writePngs(const Items& items, const std::string& folder)
{
    std::filesystem::create_directories(folder);
    for (const Artwork::Item& item : items)
        writePng(folder + "/" + nameOf(item) + "-" + std::to_string(item.id) + ".png", item.width, item.height,
                 [&](int x, int y) { return pixelOf(item, x, y); });
}

void writeSheet(const Items& items, const std::string& path)
{
    const int sheetWidth = 1300, gap = 8, label = 14;
    auto zoomOf = [](const Artwork::Item& item) { return item.width > 100 ? 1 : 3; };

    std::vector<POINT> places;
    int x = gap, y = gap, bottom = gap;
    for (const Artwork::Item& item : items) {
        int zoom = zoomOf(item), width = std::max(item.width * (zoom > 1 ? 1 + zoom : 1) + gap / 2, 36);
        if (x > gap && x + width > sheetWidth) {
            x = gap;
            y = bottom;
        }
        places.push_back({x, y});
        x += width + gap;
        bottom = std::max(bottom, y + label + item.height * zoom + gap);
    }

    Picture sheet(sheetWidth, 2 * bottom, Ground);
    sheet.fill(0, bottom, sheetWidth, 2 * bottom, FrameGround);
    for (size_t i = 0; i < 2 * items.size(); i++) { // once on each ground
        const Artwork::Item& item = items[i % items.size()];
        bool dark = i >= items.size();
        int left = places[i % items.size()].x, top = places[i % items.size()].y + (dark ? bottom : 0);
        sheet.text({left, top, left + 60, top + label}, std::to_string(item.id), dark ? Paper : 0);
        for (int scale = 1; scale <= zoomOf(item); scale += 2, left += item.width + gap / 2)
            for (int dy = 0; dy < item.height * scale; dy++)
                for (int dx = 0; dx < item.width * scale; dx++) {
                    uint32_t p = pixelOf(item, dx / scale, dy / scale);
                    COLORREF ground = sheet.colour(left + dx, top + label + dy);
                    sheet.setColour(left + dx, top + label + dy,
                                    mix(ground, RGB(int(p >> 16), int(p >> 8), int(p)), (p >> 24) / 255.));
                }
    }
    writePng(path, sheetWidth, 2 * bottom, [&](int x, int y) {
        COLORREF c = sheet.colour(x, y);
        return 0xFF000000 | uint32_t(GetRValue(c)) << 16 | uint32_t(GetGValue(c)) << 8 | GetBValue(c);
    });
}

}

// ---- Artwork

void Artwork::add(int id, const Picture& picture)
{
    BITMAPINFOHEADER header{};
    header.biSize = sizeof header;
    header.biWidth = picture.width();
    header.biHeight = picture.height();
    header.biPlanes = 1;
    header.biBitCount = 24;
    Item item{RT_BITMAP, id, picture.width(), picture.height(), {}};
    append(item.data, header);
    item.data += picture.rows();
    m_items.push_back(std::move(item));
}

void Artwork::show(int id, HDC context, int x, int y) const
{
    for (const Item& item : m_items)
        if (item.type == RT_BITMAP && item.id == id)
            SetDIBitsToDevice(context, x, y, item.width, item.height, 0, 0, 0, item.height,
                              item.data.data() + sizeof(BITMAPINFOHEADER),
                              reinterpret_cast<const BITMAPINFO*>(item.data.data()), DIB_RGB_COLORS);
}

void Artwork::addPixels(int type, int id, POINT hotSpot, int width, int height, const std::vector<uint32_t>& pixels)
{
    Item item{type, id, width, height, {}};
    append(item.data, plat::PictureHeader{width, height, hotSpot.x, hotSpot.y});
    for (uint32_t pixel : pixels)
        append(item.data, pixel);
    m_items.push_back(std::move(item));
}

void Artwork::addCursor(int id, POINT hotSpot, const Shape& black, const Shape* white)
{
    int width = black.width(), height = black.height();
    std::vector<double> ink = black.coverage(), paper = white ? white->coverage() : std::vector<double>(ink.size());
    auto inked = [&](int x, int y) {
        return x >= 0 && x < width && y >= 0 && y < height && ink[size_t(y) * width + x] >= 0.5;
    };
    std::vector<uint32_t> pixels;
    for (int y = 0; y < height; y++)
        for (int x = 0; x < width; x++) {
            bool near = false;
            for (int i = -1; i <= 1; i++)
                for (int j = -1; j <= 1; j++)
                    near |= inked(x + i, y + j);
            bool light = near || paper[pixels.size()] >= 0.5;
            pixels.push_back(inked(x, y) ? 0xFF000000 : light ? 0xFFFFFFFF : 0);
        }
    addPixels(RT_CURSOR, id, hotSpot, width, height, pixels);
}

void Artwork::addIcon(int id, const Picture& picture, const Shape& outline)
{
    std::vector<uint32_t> pixels;
    for (double covered : outline.coverage()) {
        int x = int(pixels.size()) % picture.width(), y = int(pixels.size()) / picture.width();
        COLORREF c = picture.colour(x, y);
        pixels.push_back(uint32_t(covered * 255 + 0.5) << 24 | uint32_t(GetRValue(c)) << 16 |
                         uint32_t(GetGValue(c)) << 8 | GetBValue(c));
    }
    addPixels(RT_ICON, id, {}, picture.width(), picture.height(), pixels);
}

int main(int count, char** words)
try {
    std::vector<std::string> arguments(words + 1, words + count);
    std::string mode;
    if (!arguments.empty() && arguments[0].starts_with("--")) {
        mode = arguments[0];
        arguments.erase(arguments.begin());
    }
    if (mode == "--jpeg" && arguments.size() > 1) {
        writePhotos(arguments[0], {arguments.begin() + 1, arguments.end()});
        return 0;
    }
    if (arguments.empty() || (!mode.empty() && mode != "--png" && mode != "--sheet")) {
        std::fprintf(stderr, "usage: draw FILE | --png FOLDER | --sheet FILE.png  [ID | ID-ID | cursor:ID-ID ...]\n"
                             "       draw --jpeg FOLDER NAME ...\n");
        return 1;
    }
    Artwork artwork;
    drawFrames(artwork);
    drawButtons(artwork);
    drawControls(artwork);
    drawCursors(artwork);
    drawPages(artwork);

    Items items = artwork.items();
    if (arguments.size() > 1)
        std::erase_if(items, [&](const Artwork::Item& item) {
            return std::none_of(arguments.begin() + 1, arguments.end(),
                                [&](const std::string& which) { return matches(item, which); });
        });
    (mode == "--png" ? writePngs : mode == "--sheet" ? writeSheet : writeFile)(items, arguments[0]);
    return 0;
} catch (const std::exception& error) {
    std::fprintf(stderr, "draw: %s\n", error.what());
    return 1;
}
