// The user's own settings, as the preferences hold them.
//
// A scene brings settings, too, which take the place of the user's while it is open. So this keeps two texts: the own
// lines, and what the scene has brought. A line that says something else by now has been changed by the user. And a
// second window may save the preferences meanwhile: only what was changed here takes the place of its lines.
#pragma once

#include "core/command_io.h"

#include <functional>
#include <initializer_list>
#include <map>
#include <string>
#include <utility>
#include <vector>

class UserSettings
{
public:
    explicit UserSettings(std::function<void(CommandIO&)> writePresent) : m_writePresent(std::move(writePresent)) {}

    void setStored(const std::string& text); // what the file holds now

    // ---- Where the present settings are from
    void setFromPreferences(); // as they are stored
    void setByScene();

    // ---- What the user has changed since then becomes the user's own.
    void keepChanges(bool ofScene); // false: nothing that lies in a block, as the scene's time does
    void keep(std::initializer_list<const char*> keywords); // these also where the scene had brought the same

    // ---- Saving
    void write(CommandIO& io); // what is stored, with all changes
    void setSaved();           // they are in the file

private:
    using Lines = std::vector<std::pair<std::string, std::string>>; // by keyword
    Lines presentLines() const;
    bool isOfOthers(const std::string& keyword); // a second window has changed what is stored

    const std::function<void(CommandIO&)> m_writePresent;
    std::map<std::string, std::string> m_own, m_scene;
    std::map<std::string, std::string> m_saved;  // the own ones when they were last read or saved
    std::map<std::string, std::string> m_stored; // in the file
    std::map<std::string, std::string> m_known;  // there when this window last read or wrote it
};
