#include "core/table_stream.h"

#include <cstdio>
#include <cstring>

int StringsIO::setLines(const char* const* lines)
{
    m_lines = lines;
    m_lineStart = nullptr;
    setPiece(nullptr, nullptr);
    return *lines ? 0 : -1;
}

bool StringsIO::hasData() const
{
    return m_next < m_end || (m_lines && *m_lines && **m_lines);
}

int StringsIO::position() const
{
    return int(m_next - m_lineStart);
}

int StringsIO::readToken(char* out, int size)
{
    for (;;) {
        const TokenKind kind = scanToken(out, size, false);
        if (kind == Word || kind == Quoted)
            return 0;
        if (!hasData())
            return EndOfInput;
        m_lineStart = *m_lines++;
        setPiece(m_lineStart, m_lineStart + strlen(m_lineStart));
    }
}

int StringsIO::writeLine()
{
    std::string literal(size_t(blockStack().count()), ' ');
    literal += '"';
    bool quoted = false;
    for (const char* c = lineBuffer(); *c && *c != '\n'; c++) {
        if (*c == '"' || (*c == '\\' && quoted))
            literal += '\\';
        quoted ^= *c == '"';
        literal += *c;
    }
    printf("%s\",\n", literal.c_str());
    return 0;
}

int StringsIO::writeSecondLine()
{
    fputs(indentedLine().c_str(), stderr);
    return 0;
}
