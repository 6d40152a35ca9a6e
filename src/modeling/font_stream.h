// Reads the bytes of a font file, or of a block of memory. It never reads past the end: what is missing is 0.
#pragma once

#include "core/array.h"
#include "core/text.h"

class FontByteStream
{
public:
    FontByteStream(const void* data, int size); // the block must outlive the stream
    explicit FontByteStream(const char* path);  // reads the whole file; empty when it can't be read
    FontByteStream(const FontByteStream&) = delete;
    FontByteStream& operator=(const FontByteStream&) = delete;

    bool hasMore() const { return tell() < m_size; }
    int size() const { return m_size; }
    int tell() const { return m_position - (m_pushedBack >= 0); }
    int seek(int position);                             // stops at the ends; always 0
    void unget(int byte) { m_pushedBack = byte & 255; } // one byte, which the next read delivers first

    int readByte();
    int read(void* buffer, int n); // answers how many bytes there were
    void skip(int n) { seek(n > m_size - tell() ? m_size : tell() + n); }

    // Big-endian numbers.
    int readU16();
    int readS16() { return static_cast<short>(readU16()); }
    unsigned readU32();

    // The next word between white space and zero bytes, cut to 255 characters; empty at the end.
    String readToken();

private:
    Array<unsigned char> m_file;
    const unsigned char* m_data;
    int m_size = 0;
    int m_position = 0;
    int m_pushedBack = -1;
};
