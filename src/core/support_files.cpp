#include "core/support_files.h"

#include "core/file.h"
#include "core/folders.h"
#include "platform/folder_lock.h"
#include "platform/own.h"

#include <algorithm>
#include <string>

static const char* const supportFolders[] = {"Quorvane Swatches", "Quorvane Environments", "Quorvane Maps"};
static const char animationPresetsFolder[] = "Motivora Presets";
static const char* const settingsFiles[] = {"Quorvane VMRX Button Workspaces", "Quorvane VMRX System Workspaces",
                                            "Quorvane VMRX User Workspaces", "Quorvane VMRX Prefs"};

static void supportFilesPath(FilePath& out, const char* name)
{
    supportFolderPath(out, name, "Support Files - Do not edit");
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
        return !plat::isFolder(path) || isLink(path.c_str()) || holdsFiles(path);
    });
}

// False when the target hasn't taken everything. A file that can't be read is left out.
static bool copyFolder(const std::string& source, const std::string& target)
{
    bool isWhole = CreateDirectory(target.c_str(), nullptr);
    Array<String> names;
    listFolder(source.c_str(), names);
    for (int i = 0; i < names.count() && isWhole; i++) {
        const std::string from = source + "\\" + names[i].cStr(), to = target + "\\" + names[i].cStr();
        if (names[i][0] == '.')
            continue;
        if (!plat::isFolder(from))
            isWhole = copyFile(from.c_str(), to.c_str()) || AFile(from.c_str()).openRead();
        else if (!isLink(from.c_str())) // a link may lead back to where we are
            isWhole = copyFolder(from, to);
    }
    return isWhole;
}

// The folder appears when it is complete, so one that holds files never lacks any that the user hasn't deleted.
static void installFolder(const std::string& source, const std::string& target)
{
    if (!plat::isFolder(source) || holdsFiles(target))
        return;
    const std::string unfinished = target + ".part";
    deleteFileOrFolder(unfinished.c_str()); // of a start that was cut short
    if (copyFolder(source, unfinished)) {
        deleteFileOrFolder(target.c_str());
        renameFile(unfinished.c_str(), target.c_str());
    }
    deleteFileOrFolder(unfinished.c_str());
}

bool installSupportFiles(const char* productFolder, bool force)
{
    FilePath documents, source, target;
    userDocumentsPath(documents, productFolder);
    supportFilesPath(source, supportFolders[0]);
    if (!*productFolder || documents.isEmpty() || (force && !plat::isFolder(source.text())))
        return false;
    const auto remove = [&](const char* name) {
        documents.join(target, name);
        deleteFileOrFolder(target);
    };
    if (force) {
        std::for_each(std::begin(supportFolders), std::end(supportFolders), remove);
        remove(animationPresetsFolder);
    }
    if (!canWriteFolder(documents))
        userDocumentsPath(documents, productFolder, nullptr, true);
    documents.createSubfolder(customEdgesFolder);

    const plat::FolderLock lock(plat::toLinux(documents)); // the others find everything in its place
    for (const char* name : supportFolders) {
        supportFilesPath(source, name);
        documents.join(target, name);
        installFolder(source.text(), target.text());
    }
    for (const char* name : settingsFiles) {
        supportFilesPath(source, name);
        userAppDataPath(target, name);
        if (force || !target.exists())
            copyFile(source, target);
    }
    return true;
}

void settingsPath(FilePath& out, const char* name)
{
    userAppDataPath(out, name);
    if (!out.exists())
        supportFilesPath(out, name);
}
