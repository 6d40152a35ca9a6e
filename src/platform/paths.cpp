// Paths, and the places that the system knows by name.
//
// Inside the system a path has a drive letter and backslashes, and stored files hold it so. Only this file turns it
// into a path of the machine: drive Z is its root, drive C a folder of the user's. Names are found without regard to
// case, since scenes come from machines that don't tell "Wood.jpg" from "wood.JPG".
#include "platform/paths.h"
#include "platform/encoding.h"
#include "platform/own.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <dirent.h>
#include <dlfcn.h>
#include <filesystem>
#include <fstream>
#include <link.h>
#include <memory>
#include <pwd.h>
#include <sys/stat.h>
#include <tuple>
#include <unistd.h>

namespace
{

// ---- Names

char lower(unsigned char c)
{
    if ((c >= 'A' && c <= 'Z') || (c >= 0xC0 && c <= 0xDE && c != 0xD7))
        return c + 32;
    if (c == 0x8A || c == 0x8C || c == 0x8E)
        return c + 16;
    return c == 0x9F ? 0xFF : c;
}

bool exists(const std::string& path)
{
    struct stat unused;
    return !lstat(path.c_str(), &unused);
}

// What it is called in a folder: by its exact name, else by one that differs in case, else as written.
std::string findName(const std::string& folder, const std::string& part)
{
    std::string written = plat::textOutside(part);
    for (const std::string& name : {written, written == part ? plat::toUtf8(part) : part}) // read the other way, too
        if (exists(folder + "/" + name))
            return name;
    std::vector<plat::FolderName> names;
    plat::listNames(folder.empty() ? "/" : folder, names);
    std::string wanted = plat::foldedName(part);
    for (const plat::FolderName& name : names)
        if (name.folded == wanted)
            return name.outside;
    return written;
}

// ---- Places

std::string homeFolder()
{
    std::string home = plat::setting("HOME");
    const passwd* user = home.empty() ? getpwuid(getuid()) : nullptr;
    return user ? user->pw_dir : home;
}

std::string absolute(const std::string& path)
{
    std::error_code failed;
    std::filesystem::path full = std::filesystem::absolute(path, failed);
    return failed ? path : full.string();
}

void makeFolders(const std::string& path)
{
    std::error_code ignored;
    std::filesystem::create_directories(path, ignored);
}

// The desktop notes the user's folders in lines such as XDG_DOCUMENTS_DIR="$HOME/Dokumente".
std::string documentsFolder()
{
    const std::string home = homeFolder(), key = "XDG_DOCUMENTS_DIR=\"", homeMark = "$HOME";
    std::ifstream places(home + "/.config/user-dirs.dirs");
    for (std::string line; std::getline(places, line);) {
        size_t end = line.rfind('"');
        if (line.compare(0, key.size(), key) || end < key.size())
            continue;
        std::string folder = line.substr(key.size(), end - key.size());
        if (!folder.compare(0, homeMark.size(), homeMark))
            folder.replace(0, homeMark.size(), home);
        while (folder.size() > 1 && folder.back() == '/')
            folder.pop_back();
        if (folder != home && folder[0] == '/') // the home folder itself means that there is none
            return folder;
    }
    return home + "/Documents";
}

// ---- Paths

bool isSeparator(char c)
{
    return c == '/' || c == '\\';
}

// Adds the parts of a path; "." and ".." never lead above the first.
void addParts(std::vector<std::string>& parts, std::string_view path)
{
    while (!path.empty()) {
        size_t end = std::find_if(path.begin(), path.end(), isSeparator) - path.begin();
        std::string part(path.substr(0, end));
        if (part == "..") {
            if (!parts.empty())
                parts.pop_back();
        } else if (!part.empty() && part != ".") {
            parts.push_back(part);
        }
        path.remove_prefix(std::min(end + 1, path.size()));
    }
}

std::string resolve(const char* text, bool lastAsWritten)
{
    std::string_view path = text ? text : "";
    std::string found;
    std::vector<std::string> parts;
    if (path.size() >= 2 && path[1] == ':') {
        char drive = lower(path[0]);
        if (drive != 'c' && drive != 'z')
            return "";
        if (drive == 'c')
            found = plat::dataFolder("QV_DRIVE_C", "drive_c", "Program Files");
        path.remove_prefix(2);
    } else if (path.empty() || (path.size() >= 2 && isSeparator(path[0]) && isSeparator(path[1]))) {
        return ""; // nothing, or another machine
    } else if (!isSeparator(path[0])) {
        std::error_code failed;
        addParts(parts, plat::fromLinux(std::filesystem::current_path(failed).c_str()).substr(2));
    }
    addParts(parts, path);
    for (size_t i = 0; i < parts.size(); i++)
        found +=
            "/" + (lastAsWritten && i + 1 == parts.size() ? plat::textOutside(parts[i]) : findName(found, parts[i]));
    return found.empty() ? "/" : found;
}

// ---- Modules

// Noted at load, so that a later change of the current folder does no harm.
const std::string& programPath()
{
    static const std::string path = [] {
        std::error_code failed;
        return std::filesystem::read_symlink("/proc/self/exe", failed).string();
    }();
    return path;
}

const std::string& modulePath()
{
    static const std::string path = [] {
        Dl_info info;
        link_map* module = nullptr;
        dladdr1(reinterpret_cast<void*>(&programPath), &info, reinterpret_cast<void**>(&module), RTLD_DL_LINKMAP);
        if (!module || !*module->l_name)
            return programPath();
        std::error_code failed;
        std::filesystem::path real = std::filesystem::canonical(module->l_name, failed);
        return failed ? absolute(module->l_name) : real.string();
    }();
    return path;
}

[[maybe_unused]] const std::string& notedAtLoad = modulePath();

// The known calls' way to answer a text: its length, or 0 when it doesn't fit.
DWORD answerText(const std::string& text, char* out, DWORD size)
{
    if (!out || text.size() >= size) {
        if (out && size)
            *out = 0;
        SetLastError(ERROR_MORE_DATA);
        return 0;
    }
    memcpy(out, text.c_str(), text.size() + 1);
    return DWORD(text.size());
}

}

namespace plat
{

std::string setting(const char* name)
{
    const char* value = getenv(name);
    return value ? value : "";
}

std::vector<std::string> spareFolders()
{
    std::error_code ignored;
    return {homeFolder(), std::filesystem::temp_directory_path(ignored), "/dev/shm"};
}

std::string dataFolder(const char* variable, const char* name, const char* inner)
{
    std::string folder = setting(variable);
    if (folder.empty())
        folder = homeFolder() + "/.local/share/quorvane/" + name;
    if (!exists(folder))
        makeFolders(folder + "/" + inner);
    return absolute(folder);
}

std::string foldedName(std::string inside)
{
    if (!keptAsUtf8(inside))
        std::transform(inside.begin(), inside.end(), inside.begin(), lower);
    return inside;
}

bool listNames(const std::string& linuxFolder, std::vector<FolderName>& names)
{
    names.clear();
    const std::unique_ptr<DIR, int (*)(DIR*)> listing(opendir(linuxFolder.c_str()), closedir);
    if (!listing)
        return false;
    while (const dirent* entry = readdir(listing.get())) {
        std::string name = entry->d_name;
        // A backslash in a name would read as a separator and lead elsewhere, even out of the folder.
        if (name != "." && name != ".." && name.find('\\') == std::string::npos)
            names.push_back({name, textInside(name), foldedName(textInside(name))});
    }
    std::sort(names.begin(), names.end(), [](const FolderName& a, const FolderName& b) {
        return std::tie(a.folded, a.outside) < std::tie(b.folded, b.outside);
    });
    return true;
}

std::string toLinux(const char* path)
{
    return resolve(path, false);
}

std::string toLinuxAsWritten(const char* path)
{
    return resolve(path, true);
}

std::string fromLinux(const char* path)
{
    if (!path || !*path)
        return "";
    std::vector<std::string> parts;
    addParts(parts, absolute(path));
    std::string inside = parts.empty() ? "Z:\\" : "Z:";
    for (const std::string& part : parts)
        inside += "\\" + textInside(part);
    return inside;
}

std::string shownText(std::string text)
{
    for (size_t at = 0; (at = text.find("Z:\\", at)) != std::string::npos;) {
        text.erase(at, 2);
        const size_t end = std::min(text.find_first_of("\r\n", at), text.size());
        std::replace(text.begin() + ptrdiff_t(at), text.begin() + ptrdiff_t(end), '\\', '/');
    }
    return text;
}

HMODULE thisModule()
{
    return reinterpret_cast<HMODULE>(const_cast<std::string*>(&modulePath()));
}

bool moduleVersion(int version[3])
{
#ifdef MODULE_VERSION // such as 4, 0, 0
    const int built[3] = {MODULE_VERSION};
#else
    const int built[3] = {};
#endif
    std::copy_n(built, 3, version);
    return std::any_of(built, built + 3, [](int number) { return number; });
}

}

DWORD GetModuleFileName(HMODULE module, char* out, DWORD size)
{
    return answerText(plat::fromLinux((module ? modulePath() : programPath()).c_str()), out, size);
}

HRESULT SHGetFolderPath(HWND, int folder, HANDLE, DWORD, char* out)
{
    bool documents = folder == CSIDL_PERSONAL;
    std::string path = plat::setting(documents ? "QV_DOCUMENTS" : "QV_APPDATA");
    if (path.empty())
        path = documents ? documentsFolder() : homeFolder() + "/.config";
    makeFolders(path);
    return answerText(plat::fromLinux(path.c_str()), out, MAX_PATH) ? 0 : -1;
}
