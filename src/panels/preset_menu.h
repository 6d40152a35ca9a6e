// What all menus of animation presets have in common: "Save Preset...", the names to rename, delete and append, and
// those to apply.
#pragma once

#include "ui/menu.h"

#include <string>
#include <vector>

class PresetMenu
{
public:
    // The folder of the presets, and the name that a new one gets unless the user types another
    PresetMenu(const char* folder, const char* newName, bool canAppend = false)
        : m_folder(folder), m_newName(newName), m_canAppend(canAppend)
    {
    }

    const char* folder() const { return m_folder; }
    std::vector<std::string> names() const; // of the presets that there are

    void addItems(qvMenu& menu);

    enum Action { Nothing, Save, Apply, Append }; // what is left to do for the panel
    struct Chosen {
        Action action;
        std::string name;
    };
    // Renames and deletes presets itself, and asks for the name to save one under.
    Chosen choose(int item);

    std::string latest; // the one chosen last; it has a second item above the others. Empty: none

private:
    std::string askName(const char* name, bool isRename) const;

    const char *const m_folder, *const m_newName;
    const bool m_canAppend;
    std::vector<std::string> m_listed; // by item
};
