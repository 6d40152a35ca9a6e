#include "core/support_files.h"

#include "core/folders.h"
#include "platform/api.h"

#include <algorithm>
#include <string>

static const char* const supportFolders[] = {"Quorvane Swatches", "Quorvane Environments", "Quorvane Maps"};
static const char* const userFolders[] = {"Custom Edges", "Motivora Presets"};
static const char* const settingsFiles[] = {"Quorvane VMRX Button Workspaces", "Quorvane VMRX System Workspaces",
                                            "Quorvane VMRX User Workspaces", "Quorvane VMRX Prefs"};

static void supportFilesPath(FilePath& out, const char* name)
{
    supportFolderPath(out, name, "Support Files - Do not edit");
}

static bool isFolder(const char* path)
{
    const DWORD attributes = GetFileAttributes(path);
    return attributes != INVALID_FILE_ATTRIBUTES && attributes & FILE_ATTRIBUTE_DIRECTORY;
}

static bool isLink(const char* path)
{
    return GetFileAttributes(path) & FILE_ATTRIBUTE_LINK;
}

static bool holdsFiles(const std::string& folder) // also in a folder within it
{
    Array<String> names;
    listFolder(folder.c_str(), names);
    return std::any_of(names.begin(), names.end(), [&](const String& name) {
        const std::string path = folder + "\\" + name.cStr();
        return !isFolder(path.c_str()) || isLink(path.c_str()) || holdsFiles(path);
    });
}

// A target folder that holds files keeps them, unless `force` is set.
static void copyFolder(const std::string& source, const std::string& target, bool force)
{
    if (!isFolder(source.c_str()) || (!force && holdsFiles(target)))
        return;
    CreateDirectory(target.c_str(), nullptr);
    Array<String> names;
    listFolder(source.c_str(), names);
    for (const String& name : names) {
        const std::string from = source + "\\" + name.cStr(), to = target + "\\" + name.cStr();
        if (name[0] == '.')
            continue;
        if (!isFolder(from.c_str()))
            copyFile(from.c_str(), to.c_str());
        else if (!isLink(from.c_str())) // a link may lead back to where we are
            copyFolder(from, to, force);
    }
}

bool installSupportFiles(const char* productFolder, bool force)
{
    FilePath documents, source, target;
    userDocumentsPath(documents, productFolder);
    supportFilesPath(source, supportFolders[0]);
    if (!*productFolder || documents.isEmpty() || (force && !isFolder(source)))
        return false;
    const auto remove = [&](const char* name) {
        documents.join(target, name);
        deleteFileOrFolder(target);
    };
    if (force) {
        std::for_each(std::begin(supportFolders), std::end(supportFolders), remove);
        std::for_each(std::begin(userFolders), std::end(userFolders), remove);
    }
    if (!canWriteFolder(documents))
        userDocumentsPath(documents, productFolder, nullptr, true);

    for (const char* name : supportFolders) {
        supportFilesPath(source, name);
        documents.join(target, name);
        copyFolder(source.text(), target.text(), force);
    }
    for (const char* name : settingsFiles) {
        supportFilesPath(source, name);
        userAppDataPath(target, name);
        if (force || !target.exists())
            copyFile(source, target);
    }
    return true;
}
