#include "core/command_io.h"

#include <charconv>
#include <climits>
#include <cmath>
#include <cstdarg>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <string_view>

char commandMessage[264];

char* getCommandError(char* out)
{
    return stpcpy(out, commandMessage);
}

// ---- CommandEnabler

void addCommands(Registry& table, std::initializer_list<Command> commands)
{
    for (const Command& command : commands)
        table.acquire(command.keyword, reinterpret_cast<void*>(command.handler));
}

Registry& newKeywordTable(std::initializer_list<Command> commands)
{
    Registry& table = *new Registry;
    addCommands(table, commands);
    return table;
}

int CommandEnabler::addCommand(const char* keyword, CommandHandler handler)
{
    addCommands(keywordTable(), {{keyword, handler}});
    return 0;
}

int endBlock(CommandIO& io, CommandEnabler& object)
{
    char name[256];
    if (io.readToken(name, sizeof name) || strcmp(name, object.className()))
        return -1;
    io.popBlock();
    return 0;
}

int CommandEnabler::writeBlock(CommandIO& io)
{
    io.print("begin %s\n", className());
    io.pushBlock(this);
    const int result = write(io);
    io.popBlock();
    io.print("end %s\n", className());
    return result;
}

int CommandEnabler::readCommand(CommandIO& io)
{
    char token[256] = "";
    const auto say = [&](const char* what) {
        const std::string message = std::string(what) + " <<" + token + ">> for class <<" + className() +
                                    ">> at byte " + std::to_string(io.position()) + ".";
        commandMessage[message.copy(commandMessage, sizeof commandMessage - 1)] = 0;
    };
    *commandMessage = 0;
    for (int tries = 0; tries < 100; tries++) {
        int result = io.readToken(token, sizeof token);
        if (result == EndOfInput)
            return 0;
        if (!result) {
            if (!strcmp(token, "**EndOfStream**"))
                return EndOfInput;
            const RegistryEntry* entry = keywordTable().find(token);
            if (entry && entry->data) {
                result = reinterpret_cast<CommandHandler>(entry->data)(io, *this);
                if (result == -1)
                    say("Error processing scene command");
                return result;
            }
        }
        if (!*commandMessage)
            say("Warning: Recovering from scene data error for command");
    }
    say("Scene error: unknown command");
    return -1;
}

std::string CommandEnabler::escapedNotes(const char* text, size_t max)
{
    std::string out;
    for (; *text && out.size() + (*text == '"') < max; text++) {
        if (*text == '"')
            out += '\\';
        out += *text;
    }
    while (out.ends_with('\\'))
        out.pop_back();
    return out;
}

std::string CommandEnabler::escaped(const char* text, size_t max)
{
    std::string out = escapedNotes(text, max);
    for (char& c : out)
        if (c == '\n' || c == '\r')
            c = ' ';
    return out;
}

void CommandEnabler::escapeQuotes(char* text)
{
    strcpy(text, escaped(text, 255).c_str());
}

template <class Number>
static std::string exactText(Number value)
{
    char digits[400];
    if (std::isfinite(value) && Number(std::nearbyint(value * 1e6) / 1e6) != value) // soon told, without a text
        *std::to_chars(digits, digits + sizeof digits, value).ptr = 0;
    else
        std::snprintf(digits, sizeof digits, "%f", value);
    return digits;
}

std::string exactNumber(double value)
{
    return exactText(value);
}

std::string exactNumber(float value)
{
    return exactText(value);
}

std::string exactNumber(const Vec3& v)
{
    return exactNumbers(v.x, v.y, v.z);
}

// ---- CommandIO

CommandIO::CommandIO(CommandEnabler* root, bool presetMode) : m_blockStack(0, 12), m_presetMode(presetMode)
{
    *m_line = 0;
    pushBlock(root);
}

void CommandIO::popBlock()
{
    if (m_blockStack.count())
        m_blockStack.setCount(m_blockStack.count() - 1);
}

// A value that is no number would end the reading of the whole text: 0 takes its place.
static void replaceNonNumbers(char* line)
{
    if (!strstr(line, "nan") && !strstr(line, "inf"))
        return;
    bool quoted = false;
    for (char* c = line; *c; c++) {
        quoted ^= *c == '"' && (c == line || c[-1] != '\\');
        const size_t length = *c == ' ' && !quoted ? strcspn(c + 1, " \n") : 0;
        for (const std::string_view word : {"nan", "-nan", "inf", "-inf"})
            if (word == std::string_view(c + 1, length))
                memset(c + 1, '0', length);
    }
}

int CommandIO::print(const char* format, ...)
{
    va_list values;
    va_start(values, format);
    vsnprintf(m_line, LineSize, format, values);
    va_end(values);
    replaceNonNumbers(m_line);
    return writeLine();
}

char* CommandIO::lineEnd()
{
    return m_line + strlen(m_line);
}

std::string CommandIO::indentedLine() const
{
    return std::string(size_t(m_blockStack.count()), ' ') + m_line;
}

int CommandIO::hexEncode(const void* data, int n)
{
    if (n < 0 || n > (LineSize - 1) / 2)
        return -1;
    char* out = m_line;
    for (const uint8_t *byte = static_cast<const uint8_t*>(data), *end = byte + n; byte < end; byte++) {
        *out++ = "0123456789abcdef"[*byte >> 4];
        *out++ = "0123456789abcdef"[*byte & 15];
    }
    *out = 0;
    return 0;
}

int CommandIO::readAll()
{
    if (m_blockStack.count())
        return (*m_blockStack.fromEnd(0))->readCommand(*this);
    strcpy(commandMessage, "Error processing command stack while loading scene.");
    return -1;
}

int CommandIO::readBlock(CommandEnabler* object, const std::function<void()>& afterEach)
{
    const int depth = m_blockStack.count();
    pushBlock(object);
    while (m_blockStack.count() > depth && hasData()) {
        const int result = readAll();
        if (afterEach)
            afterEach();
        if (result)
            return result == EndOfInput ? 0 : result;
    }
    return 0;
}

int CommandIO::readDouble(double& out)
{
    char token[256], *end;
    if (readToken(token, sizeof token))
        return -1;
    const double value = strtod(token, &end);
    if (end == token || !std::isfinite(value))
        return -1;
    out = value;
    return 0;
}

int CommandIO::readVec3(double out[3])
{
    return readVec2(out) || readDouble(out[2]) ? -1 : 0;
}

int CommandIO::readVec2(double out[2])
{
    return readDouble(out[0]) || readDouble(out[1]) ? -1 : 0;
}

int CommandIO::readVec3(Vec3& out)
{
    return readDouble(out.x) || readDouble(out.y) || readDouble(out.z) ? -1 : 0;
}

int CommandIO::readVec2(Vec2& out)
{
    return readDouble(out.x) || readDouble(out.y) ? -1 : 0;
}

int CommandIO::readFloats(float* out, int n)
{
    for (int i = 0; i < (n == 4 ? 4 : 3); i++) {
        double value;
        if (readDouble(value) || !std::isfinite(float(value)))
            return -1;
        out[i] = float(value);
    }
    return 0;
}

// Reads a whole number that a token begins with, clamped to the range.
static int scanInteger(const char* token, long min, long max, long& out)
{
    char* end;
    out = std::clamp(strtol(token, &end, 10), min, max);
    return end == token ? -1 : 0;
}

int CommandIO::readInt(int& out)
{
    char token[256];
    long value;
    if (readToken(token, sizeof token))
        return -1;
    if (!strcmp(token, "on") || !strcmp(token, "off"))
        value = token[1] == 'n';
    else if (scanInteger(token, INT_MIN, INT_MAX, value))
        return -1;
    out = int(value);
    return 0;
}

int CommandIO::readULong(unsigned& out)
{
    char token[256];
    long value;
    if (readToken(token, sizeof token) || scanInteger(token, 0, UINT_MAX, value))
        return -1;
    out = unsigned(value);
    return 0;
}

static bool isBlank(char c)
{
    return c == ' ' || c == '\n' || c == '\t' || c == '\r';
}

CommandIO::TokenKind CommandIO::scanToken(char* out, int size, bool escapes)
{
    for (bool comment = false; more(); m_next++) {
        if (comment)
            comment = *m_next != '\n';
        else if (*m_next == '#')
            comment = true;
        else if (!isBlank(*m_next))
            break;
    }
    if (m_next == m_end)
        return NoToken;

    int length = 0;
    const auto store = [&](int place, char c) {
        if (place < size - 1)
            out[place] = c;
    };
    TokenKind kind = Word;
    if (*m_next != '"') {
        while (more()) {
            const char c = *m_next++;
            if (isBlank(c))
                break;
            store(length++, c);
        }
    } else {
        kind = OpenQuote;
        m_next++;
        for (char last = 0; kind == OpenQuote && more();) {
            const char c = *m_next++;
            if (c != '"')
                store(length++, c);
            else if (escapes && last == '\\')
                store(length - 1, c);
            else
                kind = Quoted;
            last = c;
        }
    }
    out[std::min(length, size - 1)] = 0;
    return kind;
}
