#include "core/file_stream.h"

#include <cstring>

int AFileIO::setInput(AFile* file)
{
    if (!file)
        return -1;
    m_input = file;
    m_before += int(m_next - m_chunk);
    setPiece(m_chunk, m_chunk);
    return 0;
}

int AFileIO::setOutput(AFile* file)
{
    m_output = file;
    return file ? 0 : -1;
}

int AFileIO::writeLine()
{
    const std::string line = indentedLine();
    return writeRaw(line.data(), int(line.size()));
}

int AFileIO::writeRaw(const void* data, int n)
{
    return m_output && m_output->write(data, n) == n ? 0 : -1;
}

int AFileIO::position() const
{
    return m_before + int(m_next - m_chunk);
}

bool AFileIO::refill()
{
    m_before += int(m_end - m_chunk);
    const int n = m_input ? m_input->read(m_chunk, ChunkSize) : 0;
    setPiece(m_chunk, m_chunk + n);
    if (!n)
        m_input = nullptr;
    return n;
}

int AFileIO::readToken(char* out, int size)
{
    const TokenKind kind = scanToken(out, size, true);
    return kind == Word || kind == Quoted ? 0 : EndOfInput;
}

int AFileIO::readRaw(void* out, int n)
{
    char* to = static_cast<char*>(out);
    while (n > 0 && (m_next < m_end || refill())) {
        const int piece = std::min(n, int(m_end - m_next));
        memcpy(to, m_next, size_t(piece));
        m_next += piece;
        to += piece;
        n -= piece;
    }
    return n ? -1 : 0;
}
