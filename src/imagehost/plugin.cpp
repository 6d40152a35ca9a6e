#include "imagehost/plugin.h"
#include "imagehost/new_file.h"
#include "platform/paths.h"

#include <algorithm>
#include <cstring>
#include <dlfcn.h>
#include <filesystem>
#include <stdexcept>
#include <vector>

namespace fs = std::filesystem;

namespace
{

constexpr int32_t keyOf(const char (&name)[5])
{
    return name[0] << 24 | name[1] << 16 | name[2] << 8 | name[3];
}

// Seven cases, each with the matting of what the plug-in reads and writes, and flags. Pictures with transparency that
// it may change are the fourth without and the fifth with a selection. Only white on both sides is known here.
void readFilterCases(const char* data, size_t size, Plugin& plugin)
{
    constexpr int32_t whiteMatting = 4;
    int32_t cases[7][3];
    if (size < sizeof cases)
        return;
    memcpy(cases, data, sizeof cases);
    for (int selected : {0, 1})
        plugin.overWhite[selected] = cases[3 + selected][0] == whiteMatting && cases[3 + selected][1] == whiteMatting;
}

// Reads the list of properties, and answers the entry's name. Each property has a vendor, a key, an id and a length,
// all 32 bits, and then its data, padded to 4 bytes.
std::string readProperties(void* library, Plugin& plugin)
{
    std::string entry = "PluginMain";
    auto resource = reinterpret_cast<decltype(&PluginResource)>(dlsym(library, "PluginResource"));
    int32_t size = 0;
    auto at = static_cast<const char*>(resource ? resource("PiPL", 16000, &size) : nullptr);
    if (!at || size < 8)
        return entry;
    const char* const end = at + size;
    for (at += 8; end - at >= 16;) {
        int32_t head[4];
        memcpy(head, at, sizeof head);
        const auto [vendor, key, id, length] = head;
        at += sizeof head;
        if (length < 0 || length > end - at)
            break;
        if (key == keyOf("wx86"))
            entry.assign(at, strnlen(at, length));
        else if (key == keyOf("mode") && length >= 2)
            memcpy(&plugin.modes, at, sizeof plugin.modes);
        else if (key == keyOf("fici"))
            readFilterCases(at, length, plugin);
        at += std::min<ptrdiff_t>((length + 3) & ~3, end - at);
    }
    return entry;
}

// The main routine stays empty when the file is no plug-in.
Plugin open(const fs::path& path)
{
    Plugin plugin;
    // It is never unloaded: display drivers and fonts don't survive that.
    void* library = dlopen(fs::absolute(path).c_str(), RTLD_NOW | RTLD_LOCAL);
    if (!library)
        return plugin;
    const std::string entry = readProperties(library, plugin);
    plugin.main = reinterpret_cast<decltype(plugin.main)>(dlsym(library, entry.c_str()));
    return plugin;
}

// All libraries in a folder: its own files of a folder before those of its sub-folders.
std::vector<fs::path> candidates(const fs::path& folder)
{
    std::error_code ignored;
    std::vector<fs::path> files, folders;
    for (const fs::directory_entry& entry : fs::directory_iterator(folder, ignored)) {
        if (entry.is_directory(ignored))
            folders.push_back(entry.path());
        else if (entry.path().extension() == ".so")
            files.push_back(entry.path());
    }
    std::sort(files.begin(), files.end());
    std::sort(folders.begin(), folders.end());
    for (const fs::path& inner : folders)
        for (const fs::path& file : candidates(inner))
            files.push_back(file);
    return files;
}

}

Plugin loadPlugin(const std::string& path)
{
    if (!path.empty()) {
        Plugin plugin = open(path);
        if (!plugin.main) {
            const char* why = dlerror();
            fail(path, why ? why : "this is no plug-in");
        }
        return plugin;
    }
    std::error_code ignored;
    std::string folder = plat::setting("QV_PLUGINS");
    if (folder.empty())
        folder = plat::setting("HOME") + "/.local/share/quorvane/plug-ins";
    std::vector<fs::path> files = candidates(folder);
    files.insert(files.begin(), fs::read_symlink("/proc/self/exe", ignored).parent_path() / "volumora_ps.so");
    for (const fs::path& file : files)
        if (Plugin plugin = open(file); plugin.main)
            return plugin;
    throw std::runtime_error("No plug-in found. Run the installer or give --plugin.");
}
