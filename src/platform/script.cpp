// Runs scripts: reads their lines, hands out one step at a time, and answers boxes and menus.
#include "platform/encoding.h"
#include "platform/own.h"
#include "platform/script.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <deque>
#include <fstream>
#include <sstream>

namespace plat
{
namespace
{

constexpr uint64_t never = UINT64_MAX;
constexpr uint64_t patience = 10000; // how long a program may wait after the script's end

struct Line {
    std::string place; // file and number
    std::string text;
};

struct Script {
    bool running = false, hasRun = false;
    std::deque<Line> lines;
    Line current;
    std::deque<std::function<void()>> steps;
    size_t insertAt = 0; // where a running step puts further ones
    std::deque<Words> answers;
    std::vector<Prompt*> prompts;
    uint64_t waitUntil = 0;
    uint64_t ended = 0; // when nothing was left to do
    std::string error;
};

void start(Script& script, const std::string& name, const std::string& text);

bool readText(const std::string& path, std::string& out)
{
    std::ifstream in(path);
    out.assign(std::istreambuf_iterator<char>(in), {});
    return in.is_open();
}

Script& script()
{
    static Script& only = *[] {
        auto* made = new Script;
        if (const char* file = getenv("QV_SCRIPT"); file && *file) {
            std::string text;
            if (!readText(file, text)) {
                logLine(std::string("cannot read the script ") + file);
                std::_Exit(98);
            }
            start(*made, file, text);
        }
        return made;
    }();
    return only;
}

std::deque<Line> linesOf(const std::string& name, const std::string& text)
{
    std::deque<Line> lines;
    std::istringstream in(text);
    for (std::string line; std::getline(in, line);)
        lines.push_back({name + ":" + std::to_string(lines.size() + 1), line});
    return lines;
}

void start(Script& script, const std::string& name, const std::string& text)
{
    script.running = script.hasRun = true;
    script.lines = linesOf(name, text);
    script.steps.clear();
    script.answers.clear();
    script.waitUntil = script.ended = 0;
    script.error.clear();
}

// Inside quotes the signs of targets become other characters, which plainWord() turns back.
constexpr char quotedArrow = 1, quotedHash = 2;

Words wordsOf(const std::string& line)
{
    Words words;
    bool inWord = false;
    for (size_t i = 0; i < line.size(); i++) {
        char c = line[i];
        const bool blank = c == ' ' || c == '\t' || c == '\r';
        if (blank || (c == '#' && !inWord)) {
            if (!blank)
                break;
            inWord = false;
            continue;
        }
        if (!inWord)
            words.emplace_back();
        inWord = true;
        if (c != '"') {
            words.back() += c;
            continue;
        }
        for (i++; i < line.size() && line[i] != '"'; i++) {
            c = line[i];
            if (c == '\\' && i + 1 < line.size()) {
                c = line[++i];
                c = c == 'n' ? '\n' : c == 't' ? '\t' : c;
            }
            words.back() += c == '>' ? quotedArrow : c == '#' ? quotedHash : c;
        }
        if (i == line.size())
            throw ScriptError("a quote is open");
    }
    return words;
}

void runLine()
{
    Script& s = script();
    s.current = s.lines.front();
    s.lines.pop_front();
    s.insertAt = 0;
    Words words = wordsOf(s.current.text);
    if (words.empty())
        return;
    const ScriptCommand* command = findCommand(words[0]);
    if (!command)
        throw ScriptError("no command \"" + words[0] + "\"");
    words.erase(words.begin());
    std::string line = (*command)(words);
    while (!line.empty() && line.back() == '\n')
        line.pop_back();
    if (!line.empty())
        logLine(line);
}

bool isMenuAnswer(const Words& words)
{
    return !words.empty() && !words[0].compare(0, 5, "menu=");
}

void giveAnswer(const Words& words)
{
    for (const std::string& word : words) {
        // Each may open another box, or close this one.
        Prompt* prompt = openPrompt();
        const size_t equals = word.find('=');
        const bool done = !prompt ? false
                          : equals == std::string::npos
                              ? prompt->press(plainWord(word))
                              : prompt->set(word.substr(0, equals), plainWord(word.substr(equals + 1)));
        if (!done)
            throw ScriptError("\"" + plainWord(word) + "\" is no answer here");
    }
}

// The next step; see scriptTurn().
uint64_t turn()
{
    Script& s = script();
    if (!s.running)
        return never;
    if (!s.steps.empty()) {
        auto step = std::move(s.steps.front());
        s.steps.pop_front();
        s.insertAt = 0;
        step();
        return 0;
    }
    if (!s.answers.empty() && openPrompt() && openPrompt()->isMenu() == isMenuAnswer(s.answers.front())) {
        const Words answer = std::move(s.answers.front());
        s.answers.pop_front();
        giveAnswer(answer);
        return 0;
    }
    const uint64_t now = clockNow();
    if (now < s.waitUntil)
        return s.waitUntil - now;
    if (!s.lines.empty()) {
        runLine();
        return 0;
    }
    if (!s.answers.empty())
        throw ScriptError("nothing has asked for the answer \"" + plainWord(s.answers.front().front()) + "\"");
    if (!s.ended)
        s.ended = now;
    return s.ended + patience > now ? s.ended + patience - now : 0;
}

std::string report(const std::string& reason)
{
    const Line& line = script().current;
    return line.place + ": " + line.text + "\n  " + reason + "\n" + windowTree({});
}

[[noreturn]] void giveUp(int code, const std::string& reason)
{
    logLine(report(reason));
    fflush(nullptr);
    std::_Exit(code);
}

}

// ---- For the commands

std::string plainWord(const std::string& word)
{
    std::string plain = word;
    std::replace(plain.begin(), plain.end(), quotedArrow, '>');
    std::replace(plain.begin(), plain.end(), quotedHash, '#');
    return plain;
}

void addStep(std::function<void()> step)
{
    Script& s = script();
    s.steps.insert(s.steps.begin() + s.insertAt++, std::move(step));
}

void addAnswer(const Words& words)
{
    if (words.empty())
        throw ScriptError("an answer is missing");
    script().answers.push_back(words);
}

void waitInScript(uint64_t ms)
{
    script().waitUntil = clockNow() + ms;
}

void includeScript(const std::string& path)
{
    std::string file = path;
    const std::string& place = script().current.place;
    if (size_t slash = place.rfind('/'); slash != std::string::npos && path[0] != '/')
        file = place.substr(0, slash + 1) + path;
    std::string text;
    if (!readText(file, text))
        throw ScriptError("cannot read " + file);
    std::deque<Line> lines = linesOf(file, text);
    script().lines.insert(script().lines.begin(), lines.begin(), lines.end());
}

void endScript()
{
    script().lines.clear();
}

Prompt* openPrompt()
{
    return script().prompts.empty() ? nullptr : script().prompts.back();
}

// ---- For the loops of the layer

bool scripted()
{
    return script().hasRun;
}

uint64_t scriptTurn()
{
    try {
        const Script& s = script();
        const uint64_t wait = turn();
        if (!wait && s.ended && s.lines.empty() && s.steps.empty() && clockNow() >= s.ended + patience)
            giveUp(99, "the script has ended, but the program still waits");
        return wait;
    } catch (const ScriptError& error) {
        giveUp(98, error.what()); // the program waits in a loop of its own: there is nobody to tell
    }
}

void waitForAnswer(Prompt& prompt)
{
    std::vector<Prompt*>& open = script().prompts;
    struct Opened {
        std::vector<Prompt*>& open;
        ~Opened() { open.pop_back(); }
    } opened{open};
    open.push_back(&prompt);

    std::string shown;
    for (const std::string& text : prompt.texts())
        shown += (shown.empty() ? "" : " | ") + text;
    if (!interactive()) {
        prompt.press(!prompt.isMenu() && prompt.buttonCount() == 1 ? "ok" : "cancel");
        logLine("nobody can answer: " + shown + " -> " + prompt.answer());
    }
    // No GetMessage: a step of the script may close the prompt without any message.
    for (MSG message; prompt.isOpen() && interactive();) {
        if (!PeekMessage(&message, nullptr, 0, 0, PM_REMOVE)) {
            waitForMore();
        } else if (message.message == WM_QUIT) {
            PostQuitMessage(int(message.wParam)); // the outer loops end too
            prompt.press("cancel");
            break;
        } else if (!prompt.filter(message)) {
            TranslateMessage(&message);
            DispatchMessage(&message);
        }
    }
    lastShown(prompt.isMenu() ? "menu" : "box") = shown + " -> " + prompt.answer();
}

bool sameLabel(const std::string& shown, const std::string& written)
{
    auto plain = [](std::string text) {
        for (const char* mark : {"...", "&", "\xE2\x80\xA2"})
            for (size_t at; (at = text.find(mark)) != std::string::npos;)
                text.erase(at, strlen(mark));
        const char* blanks = " \t\r\n>";
        const size_t first = text.find_first_not_of(blanks);
        return first == std::string::npos ? "" : text.substr(first, text.find_last_not_of(blanks) + 1 - first);
    };
    return plain(shown) == plain(written);
}

// ---- For programs

bool interactive()
{
    return script().running || outlet().hasDisplay();
}

bool playScript(const char* text)
{
    Script& s = script();
    start(s, "script", text);
    struct Ending { // also when the program throws something
        ~Ending() { script().running = false; }
    } ending;
    try {
        while (!s.ended) {
            MSG message;
            while (PeekMessage(&message, nullptr, 0, 0, PM_REMOVE)) {
                if (message.message == WM_QUIT) {
                    PostQuitMessage(int(message.wParam));
                    if (!s.lines.empty() || !s.steps.empty())
                        throw ScriptError("the program has quit");
                    s.ended = clockNow();
                    break;
                }
                TranslateMessage(&message);
                DispatchMessage(&message);
            }
            if (!s.ended)
                if (const uint64_t wait = turn(); !s.ended)
                    advanceClock(std::min(wait, std::max<uint64_t>(1, untilNextTimer())));
        }
    } catch (const ScriptError& error) {
        s.error = report(error.what());
    }
    return s.error.empty();
}

const char* scriptError()
{
    return script().error.c_str();
}

}
