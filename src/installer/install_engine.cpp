#include "installer/install_engine.h"

#include "core/feedback.h"
#include "core/folders.h"
#include "platform/api.h"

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

std::string displayPath(const std::string& path)
{
    constexpr size_t longest = 47;
    std::string rest = path.starts_with("Z:\\") ? path.substr(2) : path, shown;
    do {
        const size_t slash = rest.rfind('\\');
        const std::string part = slash == std::string::npos ? rest : rest.substr(slash + 1);
        if (shown.size() + 1 + part.size() > longest)
            return ".../" + shown;
        shown = shown.empty() ? part : part + "/" + shown;
        if (slash == 0)
            return "/" + shown;
        rest.erase(slash == std::string::npos ? 0 : slash);
    } while (!rest.empty());
    return shown;
}

// ---- The copy

bool isFolder(const std::string& path)
{
    const DWORD attributes = GetFileAttributes(path.c_str());
    return attributes != INVALID_FILE_ATTRIBUTES && attributes & FILE_ATTRIBUTE_DIRECTORY;
}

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
    return CreateDirectory(path.c_str(), nullptr) || isFolder(path);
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
