// The bytes of a binary file, built in memory: a chunk tells its length, which is known only at its end.
#pragma once

#include <bit>
#include <cstdint>
#include <string>
#include <string_view>

class ReplacingFile;

class ByteWriter
{
public:
    std::string bytes;

    void text(std::string_view text) { bytes += text; }
    void zeros(size_t n) { bytes.append(n, '\0'); }
    void byte(int value) { bytes += char(value); }
    void be16(uint32_t value) { put(bytes.size(), value, 2, std::endian::big); }
    void be32(uint32_t value) { put(bytes.size(), value, 4, std::endian::big); }
    void beFloat(double value) { be32(floatBits(value)); }
    void le16(uint32_t value) { put(bytes.size(), value, 2, std::endian::little); }
    void le32(uint32_t value) { put(bytes.size(), value, 4, std::endian::little); }
    void leFloat(double value) { le32(floatBits(value)); }
    void putBe32(size_t place, uint32_t value) { put(place, value, 4, std::endian::big); }
    void putLe32(size_t place, uint32_t value) { put(place, value, 4, std::endian::little); }

    // What `write` adds, with its length in front
    template <class Write>
    void withLength32(Write write)
    {
        withLength(4, write);
    }
    template <class Write>
    void withLength16(Write write)
    {
        withLength(2, write);
    }

    // The same with the name of the chunk before it
    template <class Write>
    void chunk(std::string_view id, Write write)
    {
        text(id);
        withLength32(write);
    }

    // Writes it all and lets the file take its place. 0, or -1; from 4 GB on lengths don't hold.
    int commit(ReplacingFile& file) const;

private:
    static uint32_t floatBits(double value); // 0 for one that isn't finite
    void put(size_t place, uint32_t value, int size, std::endian order);

    template <class Write>
    void withLength(int size, Write write)
    {
        const size_t start = bytes.size();
        zeros(size_t(size));
        write();
        put(start, uint32_t(bytes.size() - start - size_t(size)), size, std::endian::big);
    }
};

// From 0 to 1 as a byte
int byteOfFraction(double fraction, double scale = 255);
