#include "core/folders.h"

#include "core/replacing_file.h"
#include "platform/own.h"

#include <cstring>
#include <filesystem>
#include <string>

static const char companyFolder[] = "Quorvane";

// The company's folder inside one of the user's own; empty when that isn't known.
static void companyPath(FilePath& out, int userFolder, bool create)
{
    char path[MAX_PATH] = "";
    if (SHGetFolderPath(nullptr, userFolder, nullptr, 0, path))
        *path = 0;
    out.assign(path);
    if (out.isEmpty())
        return;
    if (create)
        out.createSubfolder(companyFolder);
    out.append(companyFolder);
}

void userAppDataPath(FilePath& out, const char* subPath)
{
    companyPath(out, CSIDL_APPDATA, true);
    if (subPath && !out.isEmpty())
        out.append(subPath);
}

void userDocumentsPath(FilePath& out, const char* subFolder, const char* name, bool create)
{
    companyPath(out, CSIDL_PERSONAL, create);
    if (out.isEmpty())
        return;
    if (subFolder) {
        if (create)
            out.createSubfolder(subFolder);
        out.append(subFolder);
    }
    if (name)
        out.append(name);
}

void supportFolderPath(FilePath& out, const char* name, const char* subFolder)
{
    char module[4096] = "";
    GetModuleFileName(plat::thisModule(), module, sizeof module);
    std::string path = module;
    path.resize(std::min(path.size(), path.find_last_of("\\/")));
    if (name && subFolder)
        path = path + "\\" + subFolder;
    if (name)
        path = path + "\\" + name;
    out.assign(path.size() < MAX_PATH ? path.c_str() : ""); // cut, it would name something else
}

// Calls use(entry) for each entry with "." and ".." until it answers false. False when the folder can't be listed.
template <class Use>
static bool forEachEntry(const char* folder, Use use)
{
    WIN32_FIND_DATA entry;
    const HANDLE listing = FindFirstFile((std::string(folder) + "\\*").c_str(), &entry);
    if (listing == INVALID_HANDLE_VALUE)
        return false;
    while (use(entry) && FindNextFile(listing, &entry)) {
    }
    FindClose(listing);
    return true;
}

bool listFolder(const char* folder, Array<String>& names)
{
    names.clear();
    return forEachEntry(folder, [&](const WIN32_FIND_DATA& entry) {
        if (strcmp(entry.cFileName, ".") && strcmp(entry.cFileName, ".."))
            names.append(entry.cFileName);
        return true;
    });
}

std::unique_ptr<FilePath> nthFolderEntry(const char* folder, int n)
{
    std::unique_ptr<FilePath> path;
    forEachEntry(folder, [&](const WIN32_FIND_DATA& entry) {
        if (--n == 0)
            path = std::make_unique<FilePath>((std::string(folder) + "\\" + entry.cFileName).c_str());
        return n > 0;
    });
    return path;
}

void deleteFolderContents(const char* folder)
{
    Array<String> names;
    listFolder(folder, names);
    for (const String& name : names)
        deleteFileOrFolder((std::string(folder) + "\\" + name.cStr()).c_str());
}

int deleteFileOrFolder(const char* path)
{
    const DWORD attributes = GetFileAttributes(path);
    if (attributes == INVALID_FILE_ATTRIBUTES)
        return 0;
    if (!(attributes & FILE_ATTRIBUTE_DIRECTORY) || attributes & FILE_ATTRIBUTE_LINK) {
        DeleteFile(path);
    } else {
        deleteFolderContents(path);
        RemoveDirectory(path);
    }
    return 0;
}

bool canWriteFolder(const char* folder)
{
    const std::string path = std::string(folder) + "\\_test file";
    AFile file(path.c_str());
    if (file.openWrite())
        return false;
    file.close();
    return DeleteFile(path.c_str());
}

// Whoever may read the file may start it, as far as that holds for the source.
static void takeExecuteRights(const char* file, const char* source)
{
    using std::filesystem::perms;
    std::error_code failed;
    const std::filesystem::path path = plat::toLinux(file);
    const auto rights = [&](const std::filesystem::path& of) { return unsigned(status(of, failed).permissions()); };
    const unsigned canRead = 0444, reads = rights(path) & canRead;
    permissions(path, perms(reads >> 2 & rights(plat::toLinux(source))), std::filesystem::perm_options::add, failed);
}

bool copyFile(const char* source, const char* target)
{
    const bool isNew = GetFileAttributes(target) == INVALID_FILE_ATTRIBUTES;
    AFile in(source);
    ReplacingFile out(target);
    if (in.openRead() || out.openWrite())
        return false;
    int64_t copied = 0;
    char buffer[32768];
    while (const int n = in.read(buffer, sizeof buffer))
        copied += out.write(buffer, n);
    if (copied < in.size() || out.commit())
        return false;
    if (isNew)
        takeExecuteRights(target, source);
    return true;
}

// A file must not replace itself: it would keep its old spelling.
bool renameFile(const char* from, const char* to)
{
    return strcasecmp(from, to) ? MoveFileEx(from, to, MOVEFILE_REPLACE_EXISTING) : MoveFile(from, to);
}
