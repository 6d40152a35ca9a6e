#include "core/file.h"

#include <algorithm>
#include <bit>
#include <climits>
#include <cstring>

static constexpr int bufferSize = 16384;

AFile::AFile(const char* path) : m_path(path) {}

AFile::~AFile()
{
    AFile::close();
}

int AFile::open(const char* path, DWORD access, DWORD disposition)
{
    close();
    m_mark = 0;
    m_failed = false;
    if (!m_buffer)
        m_buffer = std::make_unique<char[]>(bufferSize);
    const HANDLE handle = CreateFile(path, access, 0, nullptr, disposition, FILE_ATTRIBUTE_NORMAL, nullptr);
    if (handle == INVALID_HANDLE_VALUE)
        return -1;
    m_handle = handle;
    return 0;
}

int AFile::openRead(int)
{
    return open(path(), GENERIC_READ, OPEN_EXISTING);
}

int AFile::openAppend(int)
{
    if (open(path(), GENERIC_WRITE, OPEN_EXISTING))
        return -1;
    SetFilePointer(m_handle, 0, nullptr, FILE_END);
    return 0;
}

int AFile::openWrite(int, int, int)
{
    return open(path(), GENERIC_WRITE, CREATE_ALWAYS);
}

int AFile::openReadWrite(int, int, int)
{
    return open(path(), GENERIC_READ | GENERIC_WRITE, OPEN_ALWAYS);
}

void AFile::close()
{
    writeBehind();
    if (m_handle && !CloseHandle(m_handle))
        m_failed = true;
    m_handle = nullptr;
    m_aheadNext = m_aheadEnd = 0;
}

int AFile::size() const
{
    DWORD high = 0;
    const DWORD low = m_handle ? GetFileSize(m_handle, &high) : 0;
    return high ? INT_MAX : std::max(int(std::min<DWORD>(low, INT_MAX)), m_unwritten ? tell() : 0);
}

int AFile::tell() const
{
    return m_handle ? int(SetFilePointer(m_handle, 0, nullptr, FILE_CURRENT)) - unread() + m_unwritten : 0;
}

int AFile::markPosition()
{
    if (!m_handle)
        return -1;
    m_mark = tell();
    return 0;
}

int AFile::seekFromMark(int offset)
{
    const int64_t position = int64_t(m_mark) + offset;
    if (!m_handle || position < 0 || position > INT_MAX)
        return -1;
    writeBehind();
    m_aheadNext = m_aheadEnd = 0;
    return SetFilePointer(m_handle, LONG(position), nullptr, FILE_BEGIN) == DWORD(position) ? 0 : -1;
}

bool AFile::writeBehind()
{
    DWORD done = 0;
    if (m_unwritten && !WriteFile(m_handle, m_buffer.get(), DWORD(m_unwritten), &done, nullptr))
        done = 0;
    const bool isWritten = int(done) == m_unwritten;
    m_unwritten = 0;
    m_failed |= !isWritten;
    return isWritten;
}

bool AFile::failed()
{
    writeBehind();
    return m_failed;
}

int AFile::write(const void* data, int n)
{
    if (unread())
        SetFilePointer(m_handle, -unread(), nullptr, FILE_CURRENT);
    m_aheadNext = m_aheadEnd = 0;
    int done = 0;
    while (m_handle && done < n && (m_unwritten < bufferSize || writeBehind())) {
        const int piece = std::min(n - done, bufferSize - m_unwritten);
        memcpy(&m_buffer[size_t(m_unwritten)], static_cast<const char*>(data) + done, size_t(piece));
        m_unwritten += piece;
        done += piece;
    }
    m_failed |= done != n;
    return done;
}

bool AFile::readAhead()
{
    writeBehind();
    DWORD done = 0;
    if (!m_handle || !ReadFile(m_handle, m_buffer.get(), bufferSize, &done, nullptr))
        done = 0;
    m_aheadNext = 0;
    m_aheadEnd = int(done);
    return done;
}

int AFile::read(void* data, int n)
{
    int done = 0;
    while (done < n && (unread() || readAhead())) {
        const int piece = std::min(n - done, unread());
        memcpy(static_cast<char*>(data) + done, &m_buffer[size_t(m_aheadNext)], size_t(piece));
        m_aheadNext += piece;
        done += piece;
    }
    return done;
}

static bool isLineEnd(char c)
{
    return c == '\r' || c == '\n';
}

int AFile::readLine(char* out, int n)
{
    int length = 0;
    for (char c; length < n && read(&c, 1);)
        if (!isLineEnd(c))
            out[length++] = c;
        else if (length)
            break;
    out[length] = 0;
    return length;
}

int AFile::readLineKeepEmpty(char* out, int n)
{
    int length = 0;
    for (char c; length < n && read(&c, 1);) {
        if (isLineEnd(c)) {
            if (!length)
                out[length++] = ' ';
            if (c == '\r' && (unread() || readAhead()) && m_buffer[size_t(m_aheadNext)] == '\n')
                m_aheadNext++; // the two are one line end
            break;
        }
        out[length++] = c;
    }
    out[length] = 0;
    return length;
}

int AFile::writeByte(int value)
{
    const char byte = char(value);
    write(&byte, 1);
    return 0;
}

int AFile::writeBE16(int value)
{
    const uint16_t bytes = __builtin_bswap16(uint16_t(value));
    write(&bytes, 2);
    return 0;
}

int AFile::writeBE32(int value)
{
    const uint32_t bytes = __builtin_bswap32(uint32_t(value));
    write(&bytes, 4);
    return 0;
}

int AFile::writeBEFloat(float value)
{
    return writeBE32(std::bit_cast<int>(value));
}

int AFile::readByte(uint8_t& out)
{
    if (read(&out, 1) != 1)
        out = 0;
    return 0;
}

int AFile::readBool(bool& out)
{
    uint8_t byte;
    readByte(byte);
    out = byte;
    return 0;
}

int AFile::readBE16(int16_t& out)
{
    uint16_t bytes;
    out = read(&bytes, 2) == 2 ? int16_t(__builtin_bswap16(bytes)) : 0;
    return 0;
}

int AFile::readBE32(int32_t& out)
{
    uint32_t bytes;
    out = read(&bytes, 4) == 4 ? int32_t(__builtin_bswap32(bytes)) : 0;
    return 0;
}

int AFile::readBEFloat(float& out)
{
    int32_t bits;
    readBE32(bits);
    out = std::bit_cast<float>(bits);
    return 0;
}

bool readWholeFile(const char* path, std::string& out)
{
    AFile file(path);
    if (file.openRead() || file.size() == INT_MAX)
        return false;
    out.resize(size_t(file.size()));
    return file.read(out.data(), int(out.size())) == int(out.size());
}

uint16_t swapIfOrderDiffers16(int orderA, int orderB, uint16_t& value)
{
    return value = orderA == orderB ? value : __builtin_bswap16(value);
}

uint32_t swapIfOrderDiffers32(int orderA, int orderB, uint32_t& value)
{
    return value = orderA == orderB ? value : __builtin_bswap32(value);
}
