#include "panels/preset_menu.h"

#include "core/file_path.h"
#include "document/app.h"
#include "document/frame_manager.h"
#include "document/ui_strings.h"
#include "timeline/track_manager.h"
#include "ui/alerts.h"
#include "ui/frame_window.h"

#include <algorithm>
#include <strings.h>

enum Item { SaveItem = 10270, FirstApply = 10279, FirstRename = 11279, FirstDelete = 12279, FirstAppend = 13279 };
enum { SaveText = 336, RenameText = 337, DeleteText = 338, AppendText = 340 };
static constexpr size_t mostNames = 1000; // so that the items of two groups never meet

std::vector<std::string> PresetMenu::names() const
{
    Array<String> files;
    tracks().listPresetFiles(m_folder, files);
    std::vector<std::string> names;
    for (const String& file : files)
        if (names.size() < mostNames)
            names.push_back(file.cStr());
    return names;
}

void PresetMenu::addItems(qvMenu& menu)
{
    m_listed = names();
    const auto addNames = [&](qvMenuItems& items, int firstItem) {
        for (size_t i = 0; i < m_listed.size(); i++)
            items.addItem(m_listed[i].c_str(), firstItem + int(i));
    };
    menu.addItem(uiString(SaveText), SaveItem);
    addNames(menu.addSubmenu(uiString(RenameText)), FirstRename);
    addNames(menu.addSubmenu(uiString(DeleteText)), FirstDelete);
    if (m_canAppend)
        addNames(menu.addSubmenu(uiString(AppendText)), FirstAppend);
    if (m_listed.empty())
        return;
    menu.addSeparator();
    if (const auto found = std::find(m_listed.begin(), m_listed.end(), latest); found != m_listed.end()) {
        menu.addItem(latest.c_str(), FirstApply + int(found - m_listed.begin()));
        menu.addSeparator();
    }
    addNames(menu, FirstApply);
}

// Empty: the user gave up, or no file can have that name.
std::string PresetMenu::askName(const char* name, bool isRename) const
{
    qvWindow* const window = getApp()->frameManager->frameWindow;
    char typed[256];
    std::snprintf(typed, sizeof typed, "%s", name);
    if (!frameHost()->askText(window, "Preset Name", "Enter Preset Name:", 120, typed, sizeof typed) ||
        !plainFileName(typed) || typed[0] == '.')
        return "";
    const auto isTaken = [&](const std::string& other) {
        return !strcasecmp(other.c_str(), typed) && !(isRename && other == name);
    };
    const std::vector<std::string> present = names();
    if (std::any_of(present.begin(), present.end(), isTaken) &&
        alertBox(window, "A preset with this name already exists. Replace?", "Yes", "No") != 1)
        return "";
    return typed;
}

PresetMenu::Chosen PresetMenu::choose(int item)
{
    if (item == SaveItem) {
        const std::string name = askName(m_newName, false);
        return {name.empty() ? Nothing : Save, name};
    }
    const int group = (item - FirstApply) / int(mostNames), i = (item - FirstApply) % int(mostNames);
    if (item < FirstApply || i >= int(m_listed.size()))
        return {Nothing, ""};
    const std::string name = m_listed[size_t(i)];
    switch (group * int(mostNames) + FirstApply) {
    case FirstApply:
        return {Apply, name};
    case FirstAppend:
        return {Append, name};
    case FirstDelete:
        tracks().deletePreset(m_folder, name.c_str(), true);
        break;
    case FirstRename:
        if (const std::string newName = askName(name.c_str(), true);
            !newName.empty() && !tracks().renamePreset(m_folder, name.c_str(), newName.c_str()) && latest == name)
            latest = newName;
    }
    return {Nothing, ""};
}
