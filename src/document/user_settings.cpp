#include "document/user_settings.h"

#include <algorithm>

namespace
{

// Takes up the lines that are written.
struct LineList : CommandIO {
    LineList() : CommandIO(nullptr) {}
    int writeLine() override
    {
        lines.push_back(indentedLine());
        return 0;
    }
    int writeRaw(const void*, int) override { return -1; }
    int position() const override { return 0; }
    int readToken(char*, int) override { return EndOfInput; }
    int readRaw(void*, int) override { return EndOfInput; }

    std::vector<std::string> lines;
};

}

// All keywords differ, also those in blocks. Begin and end of a block never change.
static std::string keywordOf(const std::string& line)
{
    const size_t start = line.find_first_not_of(' ');
    const std::string word = line.substr(start, line.find_first_of(" \n", start) - start);
    return word == "begin" || word == "end" ? line : word;
}

// Begins with a blank for each open block, and the text itself is one
static bool isInBlock(const std::string& line)
{
    return line.starts_with("  ");
}

UserSettings::Lines UserSettings::presentLines() const
{
    LineList text;
    m_writePresent(text);
    Lines lines;
    for (const std::string& line : text.lines) {
        const std::string keyword = keywordOf(line);
        if (lines.empty() || lines.back().first != keyword)
            lines.emplace_back(keyword, "");
        lines.back().second += line; // there is one for each recent project
    }
    return lines;
}

void UserSettings::setFromPreferences()
{
    const Lines lines = presentLines();
    m_own = m_scene = {lines.begin(), lines.end()};
}

void UserSettings::setByScene()
{
    if (m_own.empty()) // there were no preferences
        return setFromPreferences();
    const Lines lines = presentLines();
    m_scene = {lines.begin(), lines.end()};
    m_scene.erase("RecentProject"); // the scene itself may be the latest
}

void UserSettings::keepChanges(bool ofScene)
{
    for (const auto& [keyword, line] : presentLines())
        if (m_scene[keyword] != line && (ofScene || !isInBlock(line)))
            m_own[keyword] = m_scene[keyword] = line;
}

void UserSettings::keep(std::initializer_list<const char*> keywords)
{
    for (const auto& [keyword, line] : presentLines())
        if (std::count(keywords.begin(), keywords.end(), keyword))
            m_own[keyword] = m_scene[keyword] = line;
}

void UserSettings::write(CommandIO& io)
{
    keepChanges(true);
    for (const auto& [keyword, line] : presentLines())
        io.writeRaw(m_own[keyword].data(), int(m_own[keyword].size()));
}
