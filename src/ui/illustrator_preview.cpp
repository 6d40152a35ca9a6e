// The thumbnail is text among the file's comments:
//
//     %AI7_Thumbnail: WIDTH HEIGHT 8
//     %%BeginData: 7520 Hex Bytes
//     %0000330000660000990000CC...
//     %%EndData
//
// The digits hold a palette of 256 colours, then the pixels' indices, mostly shortened: after "RLE", the byte 253
// stands before a count and an index.
#include "ui/illustrator_preview.h"

#include "core/file.h"
#include "ui/picture.h"

#include <algorithm>
#include <charconv>
#include <string>
#include <string_view>
#include <vector>

static constexpr int largestSide = 4096;

static std::string_view takeLine(std::string_view& text)
{
    const size_t end = std::min(text.find('\r'), text.size());
    const std::string_view line = text.substr(0, end);
    text.remove_prefix(std::min(end + 1, text.size()));
    return line;
}

static std::vector<uint8_t> decodeLines(std::string_view text)
{
    std::vector<uint8_t> data;
    while (!text.empty()) {
        const std::string_view line = takeLine(text);
        if (line.starts_with("%%EndData"))
            break;
        uint8_t byte = 0;
        for (size_t i = 1; i + 2 <= line.size(); i += 2) {
            const char* pair = line.data() + i;
            if (std::from_chars(pair, pair + 2, byte, 16).ptr == pair + 2)
                data.push_back(byte);
        }
    }
    return data;
}

static std::vector<uint8_t> expandRuns(const uint8_t* data, const uint8_t* end, size_t count)
{
    constexpr uint8_t mark = 253;
    std::vector<uint8_t> indices;
    while (data < end && indices.size() < count) {
        const uint8_t byte = *data++;
        if (byte != mark)
            indices.push_back(byte);
        else if (data < end && *data == mark)
            indices.push_back(*data++);
        else if (end - data >= 2) {
            indices.insert(indices.end(), data[0], data[1]);
            data += 2;
        } else
            break;
    }
    return indices;
}

std::unique_ptr<qvPicture> loadIllustratorThumbnail(const char* path)
{
    std::string file;
    if (!readWholeFile(path, file))
        return nullptr;
    std::erase(file, '\n'); // lines end with a carriage return
    std::string_view text = file;
    int width = 0, height = 0, bits = 0;
    while (!text.empty() && !(width && height && bits)) {
        width = height = bits = 0;
        if (const std::string_view line = takeLine(text); line.starts_with("%AI7_Thumbnail"))
            sscanf(std::string(line).c_str(), "%%AI7_Thumbnail%*c%d%d%d", &width, &height, &bits);
    }
    if (bits != 8 || std::min(width, height) < 1 || std::max(width, height) > largestSide ||
        !takeLine(text).starts_with("%%BeginData: "))
        return nullptr;

    constexpr size_t paletteBytes = 256 * 3;
    std::vector<uint8_t> data = decodeLines(text);
    if (data.size() < paletteBytes)
        return nullptr;
    const uint8_t *palette = data.data(), *pixels = palette + paletteBytes, *end = palette + data.size();
    std::vector<uint8_t> indices(pixels, end);
    if (std::string_view(reinterpret_cast<const char*>(pixels), size_t(end - pixels)).starts_with("RLE"))
        indices = expandRuns(pixels + 3, end, size_t(width) * size_t(height));

    auto picture = std::make_unique<qvPicture>(width, height, 24);
    const size_t count = std::min(indices.size(), size_t(width) * size_t(height));
    for (size_t i = 0; i < count; i++) {
        const uint8_t* rgb = palette + indices[i] * 3;
        std::reverse_copy(rgb, rgb + 3, picture->pixelAddress(int(i) % width, int(i) / width));
    }
    return picture;
}
