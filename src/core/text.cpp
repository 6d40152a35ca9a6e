#include "core/text.h"

#include <climits>
#include <cstdlib>
#include <cstring>
#include <string>

String::String(const char* text) : String()
{
    append(text);
}

String::String(const char* bytes, int n) : Array(0, n > 0 ? n : 128)
{
    appendBytes(bytes, n);
}

int String::lastIndexOf(char c) const
{
    int i = count() - 1;
    while (i >= 0 && (*this)[i] != c)
        i--;
    return i;
}

String String::substring(int start, int end) const
{
    return String(at(start), std::max(end + 1 - start, 0));
}

String String::concat(const String& other) const
{
    String both(*this);
    both.appendArray(other);
    return both;
}

void String::append(const char* text)
{
    if (text)
        appendBytes(text, int(strlen(text)));
}

void String::assign(const String& other)
{
    if (this == &other)
        return;
    clear();
    appendArray(other);
}

const char* String::cStr() const
{
    static std::string* buffers = new std::string[8]; // never destroyed: also for texts used at the program's end
    static int next = 0;
    std::string& buffer = buffers[next++ % 8];
    buffer.assign(begin(), end());
    return buffer.c_str();
}

void String::copyTo(char* out, int size) const
{
    if (size < 1)
        return;
    *std::copy_n(begin(), std::min(size - 1, count()), out) = 0;
}

double String::toDouble() const
{
    char number[256];
    copyTo(number, sizeof number);
    return strtod(number, nullptr);
}

int String::toInt() const
{
    char number[256];
    copyTo(number, sizeof number);
    return int(std::clamp(strtol(number, nullptr, 10), long(INT_MIN), long(INT_MAX)));
}

int String::splitWords(Array<String>& out) const
{
    out.clear();
    int start = 0;
    for (int i = 0; i <= count(); i++)
        if (i == count() || (*this)[i] == ' ' || (*this)[i] == '\t' || (*this)[i] == '\n') {
            if (i > start)
                out.append(substring(start, i - 1));
            start = i + 1;
        }
    return out.count();
}

int String::split(const String& delimiters, Array<String>& out) const
{
    out.clear();
    int start = 0;
    for (int i = 0; i < count(); i++)
        if (delimiters.indexOf((*this)[i]) >= 0) {
            out.append(substring(start, i - 1));
            start = i + 1;
        }
    out.append(substring(start, count() - 1));
    return out.count();
}
