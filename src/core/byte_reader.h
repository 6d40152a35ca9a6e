// Bytes of a binary file. All readers of such files go through this: it never runs past the end of its part.
#pragma once

#include <algorithm>
#include <bit>
#include <cstdint>
#include <cstring>
#include <string>
#include <string_view>

// A cursor over a chunk, or the whole file. Numbers that are missing read as 0, texts and parts as what is there.
class ByteReader
{
public:
    // A file may be cut off: its last chunks then tell a length that reaches beyond it.
    explicit ByteReader(std::string_view file) : ByteReader(file, UINT64_MAX) {}

    bool atEnd() const { return m_bytes.empty(); }
    size_t left() const { return m_bytes.size(); }
    bool holds(uint64_t n) const { return n <= m_length; } // by the length told, whether the bytes are there or not

    std::string_view take(uint64_t n)
    {
        const std::string_view taken = m_bytes.substr(0, n);
        m_bytes.remove_prefix(taken.size());
        m_length -= std::min(n, m_length);
        return taken;
    }
    void skip(uint64_t n) { take(n); }
    // The next bytes as a reader of their own. This one goes on behind them.
    ByteReader part(uint64_t n)
    {
        n = std::min(n, m_length);
        return {take(n), n};
    }
    std::string_view zeroEnded() // without the zero, which is passed over
    {
        const std::string_view text = m_bytes.substr(0, m_bytes.find('\0'));
        skip(text.size() + 1);
        return text;
    }
    int nextByte() const { return atEnd() ? -1 : uint8_t(m_bytes[0]); } // stays there

    int byte() { return number<uint8_t, std::endian::little>(); }
    int be16() { return number<uint16_t, std::endian::big>(); }
    uint32_t be32() { return number<uint32_t, std::endian::big>(); }
    float beFloat() { return std::bit_cast<float>(be32()); }
    double beDouble() { return std::bit_cast<double>(number<uint64_t, std::endian::big>()); }
    int le16() { return number<uint16_t, std::endian::little>(); }
    uint32_t le32() { return number<uint32_t, std::endian::little>(); }
    float leFloat() { return std::bit_cast<float>(le32()); }
    uint64_t le64() { return number<uint64_t, std::endian::little>(); }

private:
    ByteReader(std::string_view bytes, uint64_t length) : m_bytes(bytes), m_length(length) {}

    template <class T, std::endian order>
    T number()
    {
        const std::string_view bytes = take(sizeof(T));
        T value = 0;
        if (bytes.size() == sizeof(T))
            for (size_t i = 0; i < sizeof(T); i++)
                value |= T(T(uint8_t(bytes[i])) << 8 * (order == std::endian::little ? i : sizeof(T) - 1 - i));
        return value;
    }

    std::string_view m_bytes;
    uint64_t m_length;
};
