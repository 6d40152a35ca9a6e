// Text files: lines of any length, their words and numbers, and a file that is written piece by piece.
#pragma once

#include "core/replacing_file.h"

#include <string>
#include <string_view>

// Hands out the lines of a text, empty ones included. They end with CR LF, LF or CR.
class TextLines
{
public:
    explicit TextLines(std::string_view text) : m_text(text) {}
    bool next(std::string_view& line); // false at the end

private:
    std::string_view m_text;
};

// Removes the next word from the line: what stands between blanks and tabs. Empty at the end.
std::string_view takeWord(std::string_view& line);
std::string_view withoutBlanks(std::string_view text); // at its ends

// The number that the text begins with, 0 without one. Words like "inf" are no numbers.
double decimalOf(std::string_view text);
int integerOf(std::string_view text);

// Takes the target's place only when all of it could be written.
class TextFile
{
public:
    explicit TextFile(const char* path) : m_file(path) {}
    bool open() { return m_file.openWrite() == 0; }

    TextFile& operator<<(std::string_view text);
    TextFile& operator<<(int number);
    TextFile& operator<<(double number); // with six decimals; 0 for one that isn't finite

    int commit(); // 0 or -1

private:
    void flush();

    ReplacingFile m_file;
    std::string m_text; // what isn't in the file yet
};
