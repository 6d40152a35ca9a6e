// Names by which a reload finds again what it has read: no two of a file have the same.
#pragma once

#include <string>
#include <unordered_set>

class NamesInFile
{
public:
    // The name, or one like it when something before has that. At most 255 characters
    std::string free(const std::string& name)
    {
        std::string own = name;
        for (int i = 1; !m_taken.insert(own).second; i++) {
            const std::string ending = "." + std::to_string(i);
            own = name.substr(0, 255 - ending.size()) + ending;
        }
        return own;
    }

private:
    std::unordered_set<std::string> m_taken;
};
