// Texts by number.
#pragma once

#include <string>
#include <unordered_map>

class qvStringTable
{
public:
    void add(int id, const char* text) { m_texts.emplace(id, text); } // the first text of an id stays
    const char* lookup(int id) const                                  // null when there is none
    {
        const auto found = m_texts.find(id);
        return found == m_texts.end() ? nullptr : found->second.c_str();
    }

private:
    std::unordered_map<int, std::string> m_texts;
};
