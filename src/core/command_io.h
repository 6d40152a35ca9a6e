// Command text: the one form in which everything is saved and loaded.
//
// An object writes itself as lines of a keyword and its values, between "begin CLASS" and "end CLASS". Reading splits
// the text into tokens and hands each keyword to the handler that the class of the innermost open block has for it. So
// old and new versions read each other's text: what a class doesn't know is skipped with a warning.
//
// A class that can be saved looks like this:
//
//     int Sun::write(CommandIO& io)
//     {
//         return io.printNumbers("Radius", m_radius);
//     }
//     static int readRadius(CommandIO& io, CommandEnabler& sun)
//     {
//         return io.readDouble(static_cast<Sun&>(sun).m_radius);
//     }
//     Registry& Sun::keywordTable()
//     {
//         static Registry& table = newKeywordTable({{"Radius", readRadius}, {"end", endBlock}});
//         return table;
//     }
#pragma once

#include "core/array.h"
#include "core/registry.h"
#include "core/vectors.h"

#include <functional>
#include <initializer_list>
#include <string>

class CommandEnabler;
class CommandIO;

// Reads its arguments from the stream into the object. 0, or -1 when they are wrong; other values end the reading, too.
using CommandHandler = int (*)(CommandIO& io, CommandEnabler& object);

struct Command {
    const char* keyword;
    CommandHandler handler;
};

// What reading ends with, besides 0 for success and -1 for an error.
constexpr int EndOfInput = -3;

// Base of everything that is saved.
class CommandEnabler
{
public:
    virtual ~CommandEnabler() = default;

    virtual int write(CommandIO& io) = 0; // the lines between begin and end; 0, or below 0 on failure
    virtual Registry& keywordTable() = 0; // the same for all objects of the class
    virtual const char* className() const = 0;

    int writeBlock(CommandIO& io);                               // the whole block; answers what `write` does
    int addCommand(const char* keyword, CommandHandler handler); // into the class's table, in place of an older one; 0

    // Runs the next command that this class knows and answers the handler's result; EndOfInput at "**EndOfStream**", 0
    // when the input has ended, -1 after 100 unknown words.
    int readCommand(CommandIO& io);

    // A text ready to stand in double quotes, cut to `max` characters: on one line, and without a backslash at its end,
    // which would hide the closing quote.
    static std::string escaped(const char* text, size_t max = SIZE_MAX);
    // The same for notes, which keep their lines. For files alone: in memory a text ends with its line.
    static std::string escapedNotes(const char* text, size_t max = SIZE_MAX);
    static void escapeQuotes(char* text); // the same in place: at most 255 characters, in a buffer of 256 bytes
};

// A table for keywordTable(). It lives as long as the process.
Registry& newKeywordTable(std::initializer_list<Command> commands);
void addCommands(Registry& table, std::initializer_list<Command> commands); // each in place of an older one

// The handler of "end" for every class: closes the block when the class name fits.
int endBlock(CommandIO& io, CommandEnabler& object);

// The warning or error of the last command read, empty when all went well. Loaders show it to the user.
extern char commandMessage[264];
char* getCommandError(char* out); // copies it; answers the end of the copy

// A number that reading gives back as it was, where "%f" would round it: with six decimals if they suffice, else with
// as many digits as it takes. Cloth answers to the smallest change, and so do two faces that lie in one plane.
std::string exactNumber(double value);
std::string exactNumber(float value);
std::string exactNumber(const Vec3& v); // three, with blanks between them

template <class... Numbers>
std::string exactNumbers(const Numbers&... values) // with blanks between them
{
    std::string text;
    ((text += (text.empty() ? "" : " ") + exactNumber(values)), ...);
    return text;
}

// The stream of command text.
class CommandIO
{
public:
    explicit CommandIO(CommandEnabler* root, bool presetMode = false);
    virtual ~CommandIO() = default;
    CommandIO(const CommandIO&) = delete;
    CommandIO& operator=(const CommandIO&) = delete;

    // ---- Blocks: the open objects, innermost last. The root is the first.
    void pushBlock(CommandEnabler* object) { m_blockStack.append(object); }
    void popBlock(); // nothing when none is open
    const Array<CommandEnabler*>& blockStack() const { return m_blockStack; }

    // In preset mode writers refer to members by their index, and readers make members that are missing.
    bool presetMode() const { return m_presetMode; }

    // ---- Writing: 0, or -1 when not all could be written.
    // One line, whose format ends with "\n". What is longer than the line buffer is cut.
    int print(const char* format, ...) __attribute__((format(printf, 2, 3)));
    template <class... Numbers>
    int printNumbers(const char* keyword, const Numbers&... values) // a line of them, each in full
    {
        return print("%s %s\n", keyword, exactNumbers(values...).c_str());
    }

    char* lineBuffer() { return m_line; } // 50,000 bytes
    char* lineEnd();                      // the end of the text in it
    virtual int writeLine() = 0;          // a blank for each open block, then the text in the line buffer
    virtual int writeRaw(const void* data, int n) = 0;
    virtual int hexEncode(const void* data, int n); // into the line buffer, two digits a byte; -1 for more than 24,999
    virtual int writeSecondLine() { return 0; }

    // ---- Reading
    // The next command for the innermost open block, see CommandEnabler::readCommand.
    int readAll();
    // Opens a block for the object and reads until it is closed or the input ends. `afterEach` is called after each
    // command, to show commandMessage or progress. Answers 0, or what stopped the reading.
    int readBlock(CommandEnabler* object, const std::function<void()>& afterEach = nullptr);

    virtual bool hasData() const { return true; }
    virtual int position() const = 0; // in the input, for messages

    // 0, or -1 when there is no such value; the variable then stays. Whole numbers out of range are clamped.
    virtual int readDouble(double& out);
    virtual int readVec3(double out[3]);
    virtual int readVec2(double out[2]);
    int readVec3(Vec3& out);
    int readVec2(Vec2& out);
    virtual int readFloats(float* out, int n); // four when n is 4, else three
    virtual int readInt(int& out);             // also "on" and "off"
    virtual int readULong(unsigned& out);

    // The next word or text in quotes, cut to size - 1 characters. 0, or EndOfInput.
    virtual int readToken(char* out, int size) = 0;
    // The bytes behind the last token, which must not be one in quotes. 0, or below 0 when they aren't all there.
    virtual int readRaw(void* out, int n) = 0;

protected:
    enum { LineSize = 50000 };

    std::string indentedLine() const; // what writeLine writes

    // The piece of input that is being read. scanToken takes one token from it; when the piece ends, it asks `refill`
    // for the next. NoToken: only blanks and comments were left. OpenQuote: the input ended before the closing quote.
    enum TokenKind { NoToken, Word, Quoted, OpenQuote };
    TokenKind scanToken(char* out, int size, bool escapes);
    virtual bool refill() { return false; }
    void setPiece(const char* begin, const char* end) { m_next = begin, m_end = end; }

    const char* m_next = nullptr;
    const char* m_end = nullptr;

private:
    bool more() { return m_next < m_end || refill(); }

    Array<CommandEnabler*> m_blockStack;
    bool m_presetMode;
    char m_line[LineSize];
};
