#include "document/user_settings.h"

#include "document/prefs.h"

#include <algorithm>
#include <numeric>
#include <sstream>

static constexpr char recentProject[] = "RecentProject";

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
    m_own = m_scene = m_saved = {lines.begin(), lines.end()};
    m_known = m_stored;
}

void UserSettings::setByScene()
{
    if (m_own.empty()) // there were no preferences
        return setFromPreferences();
    const Lines lines = presentLines();
    m_scene = {lines.begin(), lines.end()};
    m_scene.erase(recentProject); // the scene itself may be the latest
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
        if (std::count(keywords.begin(), keywords.end(), keyword)) {
            m_own[keyword] = m_scene[keyword] = line;
            m_saved.erase(keyword); // whatever the file holds by now
        }
}

// ---- Saving

static std::vector<std::string> linesOf(const std::string& text)
{
    std::vector<std::string> lines;
    std::istringstream stream(text);
    for (std::string line; std::getline(stream, line);)
        if (line.find_first_not_of(' ') != line.npos)
            lines.push_back(line + "\n");
    return lines;
}

void UserSettings::setStored(const std::string& text)
{
    m_stored.clear();
    for (const std::string& line : linesOf(text))
        m_stored[keywordOf(line)] += line;
}

// The stored projects, with those in front that this window has opened since `before`, and without those that it has
// removed.
static std::string joinProjects(const std::string& own, const std::string& before, const std::string& stored)
{
    const std::vector<std::string> present = linesOf(own), known = linesOf(before);
    const auto has = [](const auto& lines, const std::string& line) { return std::ranges::count(lines, line) > 0; };
    size_t opened = present.size(); // whatever was opened went to the front; the rest kept its order
    for (auto last = known.rbegin(); opened; opened--, ++last)
        if (last = std::find(last, known.rend(), present[opened - 1]); last == known.rend())
            break;
    std::vector<std::string> joined(present.begin(), present.begin() + ptrdiff_t(opened));
    for (const std::string& project : linesOf(stored))
        if (!has(joined, project) && (has(present, project) || !has(known, project)))
            joined.push_back(project);
    joined.resize(std::min<size_t>(joined.size(), VolmoPrefs::mostRecentProjects));
    return std::accumulate(joined.begin(), joined.end(), std::string());
}

// What stands there as it was read gives way to the own line: it may be damaged.
bool UserSettings::isOfOthers(const std::string& keyword)
{
    const auto stored = m_stored.find(keyword);
    return stored != m_stored.end() && stored->second != m_known[keyword] &&
           (keyword == recentProject || m_own[keyword] == m_saved[keyword]);
}

void UserSettings::write(CommandIO& io)
{
    keepChanges(true);
    const auto print = [&](const std::string& text) { io.writeRaw(text.data(), int(text.size())); };
    std::string projects;
    for (const auto& [keyword, line] : presentLines())
        if (keyword == recentProject)
            projects = line;
        else
            print(isOfOthers(keyword) ? m_stored[keyword] : m_own[keyword]);
    print(isOfOthers(recentProject) ? joinProjects(projects, m_saved[recentProject], m_stored[recentProject])
                                    : projects);
    m_own[recentProject] = projects; // there may be none any more
}

void UserSettings::setSaved()
{
    for (const auto& [keyword, line] : m_own)
        if (!isOfOthers(keyword))
            m_known[keyword] = line;
    m_saved = m_own;
}
