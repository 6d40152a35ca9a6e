#include "imagehost/plugin.h"
#include "imagehost/new_file.h"

#include <algorithm>
#include <cstring>
#include <dlfcn.h>
#include <filesystem>
#include <stdexcept>
#include <vector>

namespace fs = std::filesystem;

namespace
{

// Reads the entry's name and the image modes from the list of properties. Each has a vendor, a key, an id and a length,
// all 32 bits, and then its data, padded to 4 bytes.
void readProperties(void* library, std::string& entry, uint16_t& modes)
{
    auto resource = reinterpret_cast<decltype(&PluginResource)>(dlsym(library, "PluginResource"));
    int32_t size = 0;
    auto at = static_cast<const char*>(resource ? resource("PiPL", 16000, &size) : nullptr);
    if (!at || size < 8)
        return;
    const char* const end = at + size;
    for (at += 8; end - at >= 16;) {
        int32_t head[4];
        memcpy(head, at, sizeof head);
        at += sizeof head;
        if (head[3] < 0 || head[3] > end - at)
            return;
        if (head[1] == ('w' << 24 | 'x' << 16 | '8' << 8 | '6'))
            entry.assign(at, strnlen(at, head[3]));
        else if (head[1] == ('m' << 24 | 'o' << 16 | 'd' << 8 | 'e') && head[3] >= 2)
            memcpy(&modes, at, sizeof modes);
        at += std::min<ptrdiff_t>((head[3] + 3) & ~3, end - at);
    }
}

// The main routine stays empty when the file is no plug-in.
Plugin open(const fs::path& path)
{
    Plugin plugin;
    // It is never unloaded: display drivers and fonts don't survive that.
    void* library = dlopen(fs::absolute(path).c_str(), RTLD_NOW | RTLD_LOCAL);
    if (!library)
        return plugin;
    std::string entry = "PluginMain";
    readProperties(library, entry, plugin.modes);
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
    std::string folder = setting("QV_PLUGINS");
    if (folder.empty())
        folder = setting("HOME") + "/.local/share/quorvane/plug-ins";
    std::vector<fs::path> files = candidates(folder);
    files.insert(files.begin(), fs::read_symlink("/proc/self/exe", ignored).parent_path() / "volumora_ps.so");
    for (const fs::path& file : files)
        if (Plugin plugin = open(file); plugin.main)
            return plugin;
    throw std::runtime_error("No plug-in found. Run the installer or give --plugin.");
}
