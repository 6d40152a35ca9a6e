#include "formats/text_lines.h"

#include <charconv>
#include <cmath>

bool TextLines::next(std::string_view& line)
{
    if (m_text.empty())
        return false;
    size_t end = 0;
    while (end < m_text.size() && m_text[end] != '\n' && m_text[end] != '\r')
        end++;
    line = m_text.substr(0, end);
    m_text.remove_prefix(std::min(m_text.size(), end + (m_text.substr(end, 2) == "\r\n" ? 2 : 1)));
    return true;
}

static bool isBlank(char c)
{
    return c == ' ' || c == '\t';
}

std::string_view takeWord(std::string_view& line)
{
    size_t start = 0;
    while (start < line.size() && isBlank(line[start]))
        start++;
    size_t end = start;
    while (end < line.size() && !isBlank(line[end]))
        end++;
    const std::string_view word = line.substr(start, end - start);
    line.remove_prefix(end);
    return word;
}

std::string_view withoutBlanks(std::string_view text)
{
    while (!text.empty() && isBlank(text.front()))
        text.remove_prefix(1);
    while (!text.empty() && isBlank(text.back()))
        text.remove_suffix(1);
    return text;
}

template <class Number>
static Number numberOf(std::string_view text)
{
    if (text.size() > 1 && text[0] == '+' && text[1] != '-') // which from_chars doesn't take
        text.remove_prefix(1);
    Number number = 0;
    std::from_chars(text.data(), text.data() + text.size(), number);
    return number;
}

double decimalOf(std::string_view text)
{
    const double number = numberOf<double>(text);
    return std::isfinite(number) ? number : 0;
}

int integerOf(std::string_view text)
{
    return numberOf<int>(text);
}

TextFile& TextFile::operator<<(std::string_view text)
{
    m_text += text;
    constexpr size_t piece = 1 << 20;
    if (m_text.size() >= piece)
        flush();
    return *this;
}

TextFile& TextFile::operator<<(int number)
{
    char digits[16];
    return *this << std::string_view(digits, std::to_chars(digits, digits + sizeof digits, number).ptr);
}

TextFile& TextFile::operator<<(double number)
{
    char digits[340];                                  // of the largest one
    number = std::isfinite(number) ? number + 0.0 : 0; // no negative zero
    const auto end = std::to_chars(digits, digits + sizeof digits, number, std::chars_format::fixed, 6);
    return *this << std::string_view(digits, end.ptr);
}

void TextFile::flush()
{
    m_file.write(m_text.data(), int(m_text.size()));
    m_text.clear();
}

int TextFile::commit()
{
    flush();
    return m_file.commit();
}
