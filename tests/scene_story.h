// What a scene shows, told so that two scenes that look alike read alike: from object to object, with all that each
// wears. What nothing wears, the names of what is worn, the selection and the marker are no part of it.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <map>
#include <sstream>
#include <string>
#include <vector>

class SceneStory
{
public:
    explicit SceneStory(const std::string& sceneText) // of a project, or as it is stored with a photo
    {
        std::istringstream in(sceneText);
        std::vector<std::string> shown;
        Lines* member = nullptr;
        int depth = -1; // inside the scene
        for (std::string line; std::getline(in, line);) {
            line.erase(0, line.find_first_not_of(' '));
            const bool begins = line.starts_with("begin ");
            if (begins && depth < 0)
                depth = line == "begin SceneX" ? 0 : -1;
            else if (begins && depth++ == 0)
                member = nullptr;
            if (depth < 1 || line.empty() || isLeftOut(line))
                continue;
            if (!member) {
                m_class = line;
                member = &m_unnamed;
            } else if (member == &m_unnamed) {
                member = &m_members[nameIn(line)];
                *member = {m_class};
                if (isShown(m_class) || nameIn(line) == "dflt_cam")
                    shown.push_back(nameIn(line));
            } else {
                member->push_back(line);
            }
            if (line.starts_with("end ") || line.ends_with("end ImageFile")) // it stands behind a picture's bytes
                depth--;
        }
        for (const std::string& name : shown)
            tell(name);
    }

    // Of two lines; empty when there is none. Numbers may differ by rounding.
    std::string firstDifference(const SceneStory& other) const
    {
        for (size_t i = 0; i < std::max(m_told.size(), other.m_told.size()); i++) {
            const std::string a = i < m_told.size() ? m_told[i] : "",
                              b = i < other.m_told.size() ? other.m_told[i] : "";
            if (!isAlike(a, b))
                return a + " | " + b;
        }
        return "";
    }

private:
    using Lines = std::vector<std::string>;

    static bool isLeftOut(const std::string& line)
    {
        const char* const words[] = {"selected ", "current ", "aspect ", "fontInfo ", "OrigIndex "};
        return std::ranges::any_of(words, [&](const char* word) { return line.starts_with(word); });
    }
    static bool isShown(const std::string& begin)
    {
        const char* const classes[] = {"begin Object", "begin LightX", "begin AnimTrack"};
        return begin != "begin ObjectXStyle" &&
               std::ranges::any_of(classes, [&](const char* name) { return begin.starts_with(name); });
    }
    static std::string nameIn(const std::string& line)
    {
        const size_t from = line.find('"') + 1;
        return from ? line.substr(from, line.rfind('"') - from) : "";
    }
    static bool isAlike(const std::string& a, const std::string& b)
    {
        std::istringstream wordsA(a), wordsB(b);
        for (std::string x, y; wordsA >> x, wordsB >> y, wordsA || wordsB;) {
            char *endX, *endY;
            const double p = std::strtod(x.c_str(), &endX), q = std::strtod(y.c_str(), &endY);
            if (x != y && (*endX || *endY || std::abs(p - q) > 1e-4 * std::max({1.0, std::abs(p), std::abs(q)})))
                return false;
        }
        return true;
    }

    void tell(const std::string& name)
    {
        m_open.push_back(name);
        for (const std::string& line : m_members[name]) {
            if (line.starts_with("origin ") && m_members[name][0] == "begin Group")
                continue; // made anew from its letters
            const auto worn = m_members.find(nameIn(line));
            if (worn == m_members.end() || isShown(worn->second[0])) {
                m_told.push_back(line);
            } else if (std::ranges::count(m_open, worn->first) == 0) {
                m_told.push_back(line.substr(0, line.find('"')));
                tell(worn->first);
            }
        }
        m_open.pop_back();
    }

    std::map<std::string, Lines> m_members;
    Lines m_unnamed, m_open, m_told;
    std::string m_class;
};
