#include "installer/install_engine.h"

#include "core/feedback.h"
#include "core/folders.h"
#include "platform/encoding.h"
#include "platform/own.h"

#include <initializer_list>
#include <vector>

std::string installFilesPath(const char* name)
{
    FilePath path;
    supportFolderPath(path, name, "install files");
    return path.text();
}

// ---- Proposed folders

// Of the first version that is there, also when it lacks the value.
static std::string registryFolder(const std::string& product, std::initializer_list<const char*> versions,
                                  const char* value)
{
    for (const char* version : versions) {
        HKEY key;
        if (RegOpenKeyEx(HKEY_LOCAL_MACHINE, (product + "\\" + version).c_str(), 0, KEY_READ, &key))
            continue;
        char text[256] = "";
        DWORD size = 255, type = 0;
        const bool isRead = !RegQueryValueEx(key, value, nullptr, &type, reinterpret_cast<BYTE*>(text), &size);
        RegCloseKey(key);
        std::string folder = isRead ? text : "";
        if (folder.ends_with('\\'))
            folder.pop_back();
        return folder;
    }
    return "";
}

std::string afterEffectsPluginFolder()
{
    return registryFolder("SOFTWARE\\Adobe\\After Effects", {"9.0", "8.0", "7.0"}, "PluginInstallPath");
}

std::string photoshopPluginFolder()
{
    return registryFolder("SOFTWARE\\Adobe\\Photoshop", {"11.0", "10.0", "9.0", "8.0", "7.0", "6.0"}, "PluginPath");
}

// The window's font has Latin, Greek and Cyrillic letters.
static bool canBeShown(std::string_view utf8)
{
    while (!utf8.empty()) {
        constexpr char32_t armenian = 0x530, latinAdditions = 0x1E00, chinese = 0x2E80;
        const char32_t c = plat::takeUtf8(utf8);
        if ((c >= armenian && c < latinAdditions) || c >= chinese)
            return false;
    }
    return true;
}

std::string displayPath(const std::string& path)
{
    constexpr size_t longest = 47;
    const auto lengthOf = [](const std::string& utf8) { return plat::utf16FromUtf8(utf8).size(); };
    std::string rest = path.starts_with("Z:\\") ? path.substr(2) : path, shown; // in UTF-8
    for (bool isFirst = false; !isFirst;) {                                     // from the last part on
        const size_t slash = rest.rfind('\\');
        std::string part = plat::textOutside(rest.substr(slash + 1)); // all when there is no slash
        if (!canBeShown(part))
            part = "...";
        if (lengthOf(shown) + 1 + lengthOf(part) > longest) {
            shown = ".../" + shown;
            break;
        }
        isFirst = slash == 0 || slash == std::string::npos;
        shown = (slash == 0 ? "/" : "") + part + (shown.empty() ? "" : "/") + shown;
        rest.resize(isFirst ? 0 : slash);
    }
    return plat::textInside(shown);
}

// ---- The copy

namespace
{

struct Entry {
    std::string path; // in the source
    bool isFolder;
};

}

// A folder's own files come before its folders. Links to folders, and those that lead nowhere, can't be listed.
static bool listTree(const std::string& root, const std::string& folder, std::vector<Entry>& entries)
{
    Array<String> names;
    if (!listFolder((root + folder).c_str(), names))
        return false;
    std::vector<std::string> folders;
    for (const String& name : names) {
        const std::string path = folder + "\\" + name.cStr();
        const DWORD attributes = GetFileAttributes((root + path).c_str());
        if (name[0] == '.')
            continue;
        if (attributes == INVALID_FILE_ATTRIBUTES || attributes & FILE_ATTRIBUTE_LINK)
            return false;
        if (attributes & FILE_ATTRIBUTE_DIRECTORY)
            folders.push_back(path);
        else
            entries.push_back({path, false});
    }
    for (const std::string& path : folders) {
        entries.push_back({path, true});
        if (!listTree(root, path, entries))
            return false;
    }
    return true;
}

static bool makeFolder(const std::string& path)
{
    return CreateDirectory(path.c_str(), nullptr) || plat::isFolder(path);
}

bool copyInstallTree(BusyCursor& cursor, const std::string& destination, const std::string& source)
{
    std::vector<Entry> entries;
    if (!listTree(source, "", entries) || !makeFolder(destination))
        return false;
    for (const Entry& entry : entries) {
        const std::string target = destination + entry.path;
        if (!entry.isFolder)
            cursor.step();
        if (!(entry.isFolder ? makeFolder(target) : copyFile((source + entry.path).c_str(), target.c_str())))
            return false;
    }
    return true;
}
