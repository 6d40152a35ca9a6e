#include "modeling/font_stream.h"

#include "core/file.h"

#include <algorithm>
#include <cstring>

FontByteStream::FontByteStream(const void* data, int size)
    : m_data(static_cast<const unsigned char*>(data)), m_size(data ? std::max(size, 0) : 0)
{
}

FontByteStream::FontByteStream(const char* path)
{
    AFile file(path);
    if (file.openRead() == 0) {
        m_file.setCount(std::max(file.size(), 0));
        m_size = std::max(file.read(m_file.begin(), m_file.count()), 0);
        file.close();
    }
    m_data = m_file.begin();
}

int FontByteStream::seek(int position)
{
    m_pushedBack = -1;
    m_position = std::clamp(position, 0, m_size);
    return 0;
}

int FontByteStream::readByte()
{
    if (m_pushedBack >= 0)
        return std::exchange(m_pushedBack, -1);
    return m_position < m_size ? m_data[m_position++] : 0;
}

int FontByteStream::read(void* buffer, int n)
{
    char* out = static_cast<char*>(buffer);
    int count = 0;
    if (n > 0 && m_pushedBack >= 0)
        out[count++] = static_cast<char>(readByte());
    int rest = std::clamp(m_size - m_position, 0, std::max(n - count, 0));
    if (rest > 0)
        std::memcpy(out + count, m_data + m_position, rest);
    m_position += rest;
    return count + rest;
}

int FontByteStream::readU16()
{
    int high = readByte();
    return high << 8 | readByte();
}

unsigned FontByteStream::readU32()
{
    unsigned high = readU16();
    return high << 16 | static_cast<unsigned>(readU16());
}

static bool endsToken(int c)
{
    return c == 0 || (c >= 9 && c <= 13) || c == ' ';
}

String FontByteStream::readToken()
{
    String token;
    int c = 0;
    while (hasMore() && endsToken(c = readByte())) {
    }
    while (!endsToken(c)) {
        if (token.count() < 255)
            token.append(static_cast<char>(c));
        if (!hasMore())
            return token;
        c = readByte();
    }
    if (!token.isEmpty())
        unget(c);
    return token;
}
