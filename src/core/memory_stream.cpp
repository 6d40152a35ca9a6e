#include "core/memory_stream.h"

#include <cstring>

MemCmdIO::~MemCmdIO()
{
    GlobalUnlock(m_input);
    GlobalUnlock(m_output);
}

int MemCmdIO::setInput(HGLOBAL block, size_t offset)
{
    GlobalUnlock(m_input);
    m_input = block;
    m_inputData = static_cast<const char*>(GlobalLock(block));
    m_inputSize = GlobalSize(block);
    m_offset = offset;
    setPiece(nullptr, nullptr);
    return m_inputData ? 0 : -1;
}

int MemCmdIO::setOutput(HGLOBAL block, size_t offset)
{
    GlobalUnlock(m_output);
    m_output = block;
    m_outputData = static_cast<char*>(GlobalLock(block));
    m_outputSize = GlobalSize(block);
    m_written = offset;
    m_extraLineEnd = false;
    return m_outputData ? 0 : -1;
}

// Appends bytes; one free byte always remains. Without an output they are dropped: a text that is only read may ask for
// the scene to be written.
void MemCmdIO::put(const void* data, size_t n)
{
    if (!m_output)
        return;
    if (m_written + n >= m_outputSize) {
        const size_t size = m_written + n + std::max<size_t>(65536, m_outputSize / 2);
        GlobalUnlock(m_output);
        const bool grown = GlobalReAlloc(m_output, size, GMEM_MOVEABLE);
        m_outputData = static_cast<char*>(GlobalLock(m_output));
        if (!grown || !m_outputData)
            throw std::bad_alloc();
        m_outputSize = size;
    }
    memcpy(m_outputData + m_written, data, n);
    m_written += n;
}

int MemCmdIO::writeLine()
{
    const std::string line = indentedLine() + "\n";
    put(line.data(), line.size());
    m_extraLineEnd = line.ends_with("\n\n");
    return 0;
}

int MemCmdIO::writeRaw(const void* data, int n)
{
    // Raw bytes begin right behind the line that announces them.
    m_written -= m_extraLineEnd;
    m_extraLineEnd = false;
    put(data, size_t(n));
    return 0;
}

void MemCmdIO::finish()
{
    print("**EndOfStream**");
    m_outputData[m_written] = 0;
    m_outputSize = m_written + 1;
    GlobalUnlock(m_output);
    GlobalReAlloc(m_output, m_outputSize, GMEM_MOVEABLE);
    m_outputData = static_cast<char*>(GlobalLock(m_output));
}

bool MemCmdIO::hasData() const
{
    return m_inputData && (m_next < m_end || m_offset < m_inputSize);
}

bool MemCmdIO::nextLine()
{
    if (!m_inputData || m_offset >= m_inputSize)
        return false;
    const char *begin = m_inputData + m_offset, *end = m_inputData + m_inputSize;
    const void* lineEnd = memchr(begin, '\n', size_t(end - begin));
    setPiece(begin, lineEnd ? static_cast<const char*>(lineEnd) : end);
    m_offset = size_t(m_end - m_inputData) + (lineEnd ? 1 : 0);
    return true;
}

int MemCmdIO::readToken(char* out, int size)
{
    do {
        const TokenKind kind = scanToken(out, size, true);
        if (kind == Word && !strcmp(out, "**EndOfStream**")) {
            m_offset = m_inputSize;
            setPiece(nullptr, nullptr);
            return EndOfInput;
        }
        if (kind != NoToken)
            return 0;
    } while (nextLine());
    return EndOfInput;
}

int MemCmdIO::readRaw(void* out, int n)
{
    setPiece(nullptr, nullptr);
    if (!m_inputData || n < 0 || m_offset > m_inputSize || size_t(n) > m_inputSize - m_offset)
        return EndOfInput;
    memcpy(out, m_inputData + m_offset, size_t(n));
    m_offset += size_t(n);
    return 0;
}
