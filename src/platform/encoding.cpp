#include "platform/encoding.h"

namespace plat
{

// Bytes 0x80 to 0x9F; all others are their own character
static const char16_t upperControls[32] = {0x20AC, 0x0081, 0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021,
                                           0x02C6, 0x2030, 0x0160, 0x2039, 0x0152, 0x008D, 0x017D, 0x008F,
                                           0x0090, 0x2018, 0x2019, 0x201C, 0x201D, 0x2022, 0x2013, 0x2014,
                                           0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0x009D, 0x017E, 0x0178};

char32_t unicodeOf(unsigned char byte)
{
    return byte >= 0x80 && byte < 0xA0 ? upperControls[byte - 0x80] : byte;
}

int byteOf(char32_t character)
{
    if (character < 0x80 || (character >= 0xA0 && character < 0x100))
        return int(character);
    for (int i = 0; i < 32; i++)
        if (upperControls[i] == character)
            return 0x80 + i;
    return -1;
}

int macCodeOf(unsigned char byte)
{
    static const unsigned char upperHalf[128] = {
        0,   0,   226, 196, 227, 201, 160, 224, 246, 228, 0,   220, 206, 0,   0,   0,   0,   212, 213, 210, 211, 165,
        208, 209, 247, 170, 0,   221, 207, 0,   0,   217, 202, 193, 162, 163, 219, 180, 0,   164, 172, 169, 187, 199,
        194, 0,   168, 248, 161, 177, 0,   0,   171, 181, 166, 225, 252, 0,   188, 200, 0,   0,   0,   192, 203, 231,
        229, 204, 128, 129, 174, 130, 233, 131, 230, 232, 237, 234, 235, 236, 0,   132, 241, 238, 239, 205, 133, 0,
        175, 244, 242, 243, 134, 0,   0,   167, 136, 135, 137, 139, 138, 140, 190, 141, 143, 142, 144, 145, 147, 146,
        148, 149, 0,   150, 152, 151, 153, 155, 154, 214, 191, 157, 156, 158, 159, 0,   0,   216,
    };
    return byte < 0x80 ? byte : upperHalf[byte - 0x80];
}

void appendUtf8(std::string& out, char32_t c)
{
    if (c < 0x80) {
        out += char(c);
        return;
    }
    int following = c < 0x800 ? 1 : c < 0x10000 ? 2 : 3;
    out += char((0xFF00 >> (following + 1) & 0xFF) | c >> 6 * following);
    while (following-- > 0)
        out += char(0x80 | (c >> 6 * following & 0x3F));
}

char32_t takeUtf8(std::string_view& text)
{
    unsigned char first = text[0];
    int following = first < 0x80 ? 0 : first < 0xC2 ? -1 : first < 0xE0 ? 1 : first < 0xF0 ? 2 : first < 0xF5 ? 3 : -1;
    char32_t c = following > 0 ? first & (0x3F >> following) : first;
    for (int i = 1; i <= following; i++) {
        if (size_t(i) >= text.size() || (text[i] & 0xC0) != 0x80)
            following = -1;
        else
            c = c << 6 | (text[i] & 0x3F);
    }
    static const char32_t smallest[] = {0, 0x80, 0x800, 0x10000};
    if (following < 0 || c < smallest[following] || c > 0x10FFFF || (c >= 0xD800 && c < 0xE000)) {
        text.remove_prefix(1);
        return 0xFFFFFFFF;
    }
    text.remove_prefix(following + 1);
    return c;
}

std::string toUtf8(std::string_view text)
{
    std::string out;
    for (unsigned char byte : text)
        appendUtf8(out, unicodeOf(byte));
    return out;
}

bool fromUtf8(std::string_view utf8, std::string& out)
{
    bool whole = true;
    out.clear();
    while (!utf8.empty()) {
        int byte = byteOf(takeUtf8(utf8));
        whole &= byte >= 0;
        out += byte < 0 ? '?' : char(byte);
    }
    return whole;
}

std::string textInside(const std::string& outside)
{
    std::string inside;
    return fromUtf8(outside, inside) ? inside : outside;
}

std::string textOutside(const std::string& inside)
{
    return keptAsUtf8(inside) ? inside : toUtf8(inside);
}

bool keptAsUtf8(std::string_view inside)
{
    bool beyond = false;
    while (!inside.empty()) {
        char32_t c = takeUtf8(inside);
        if (c == 0xFFFFFFFF)
            return false;
        beyond |= byteOf(c) < 0;
    }
    return beyond;
}

std::u16string utf16FromUtf8(std::string_view utf8)
{
    std::u16string out;
    while (!utf8.empty()) {
        char32_t c = takeUtf8(utf8);
        if (c > 0x10FFFF)
            c = 0xFFFD;
        if (c > 0xFFFF)
            out += char16_t(0xD7C0 + (c >> 10));
        out += c > 0xFFFF ? char16_t(0xDC00 | (c & 0x3FF)) : char16_t(c);
    }
    return out;
}

std::string utf8FromUtf16(std::u16string_view text)
{
    std::string out;
    for (size_t i = 0; i < text.size(); i++) {
        char32_t c = text[i];
        if (c >= 0xD800 && c < 0xDC00 && i + 1 < text.size() && (text[i + 1] & 0xFC00) == 0xDC00)
            c = ((c - 0xD7C0) << 10) | (text[++i] & 0x3FF);
        appendUtf8(out, c >= 0xD800 && c < 0xE000 ? 0xFFFD : c);
    }
    return out;
}

}
