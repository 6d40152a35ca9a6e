// Files and folders: the known calls on top of those of this system.
#include "platform/core.h"
#include "platform/own.h"
#include "platform/paths.h"

#include <cerrno>
#include <cstdio>
#include <cstring>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>
#include <utility>

namespace
{

struct OpenFile {
    ~OpenFile() { close(); }
    int close() { return descriptor < 0 ? 0 : ::close(std::exchange(descriptor, -1)); }

    int descriptor = -1; // -1: opened only to be deleted
    dev_t device = 0;
    ino_t number = 0;
    std::string deleteOnClose; // the path, or empty
};

struct Listing {
    std::string folder;
    std::vector<plat::FolderName> names;
    size_t next = 0;
};

// Made at first use and never destroyed, so that files also work while the program starts and ends.
plat::HandleTable<OpenFile>& openFiles()
{
    static auto& table = *new plat::HandleTable<OpenFile>;
    return table;
}

plat::HandleTable<Listing>& listings()
{
    static auto& table = *new plat::HandleTable<Listing>;
    return table;
}

DWORD errorOf(int systemError, const std::string& path)
{
    struct stat folder;
    switch (systemError) {
    case ENOENT:
        return path.empty() || stat(path.substr(0, path.rfind('/') + 1).c_str(), &folder) ? ERROR_PATH_NOT_FOUND
                                                                                          : ERROR_FILE_NOT_FOUND;
    case ENOTDIR:
        return ERROR_PATH_NOT_FOUND;
    case ENOMEM:
        return ERROR_NOT_ENOUGH_MEMORY;
    case EEXIST:
        return ERROR_ALREADY_EXISTS;
    case EINVAL:
    case EBADF:
        return ERROR_INVALID_PARAMETER;
    default:
        return ERROR_ACCESS_DENIED;
    }
}

// Answers whether a system call succeeded, and notes why not.
BOOL done(int result, const std::string& path = "/")
{
    if (result >= 0)
        return TRUE;
    SetLastError(errorOf(errno, path));
    return FALSE;
}

BOOL refuse(DWORD error)
{
    SetLastError(error);
    return FALSE;
}

bool isOpen(const struct stat& file)
{
    for (const OpenFile* open : openFiles().all())
        if (open->descriptor >= 0 && open->number == file.st_ino && open->device == file.st_dev)
            return true;
    return false;
}

DWORD attributesOf(const std::string& path)
{
    struct stat entry, target;
    if (lstat(path.c_str(), &entry))
        return INVALID_FILE_ATTRIBUTES;
    if (stat(path.c_str(), &target))
        return FILE_ATTRIBUTE_LINK; // it leads nowhere
    if (!S_ISDIR(target.st_mode))
        return FILE_ATTRIBUTE_NORMAL; // a link to a file is as good as the file
    return S_ISLNK(entry.st_mode) ? FILE_ATTRIBUTE_DIRECTORY | FILE_ATTRIBUTE_LINK : FILE_ATTRIBUTE_DIRECTORY;
}

// Opens a file for CreateFile and answers 0, or why it can't be done.
DWORD open(OpenFile& file, const std::string& path, DWORD access, DWORD disposition)
{
    bool writes = access & GENERIC_WRITE, reads = access & GENERIC_READ;
    int flags = (writes ? reads ? O_RDWR : O_WRONLY : O_RDONLY) | (disposition == OPEN_EXISTING ? 0 : O_CREAT);
    file.descriptor = ::open(path.c_str(), flags | O_CLOEXEC | O_NONBLOCK, 0666); // a pipe would wait for its other end
    struct stat opened;
    if (file.descriptor < 0 || fstat(file.descriptor, &opened))
        return errorOf(errno, path);
    file.device = opened.st_dev;
    file.number = opened.st_ino;
    if (!S_ISREG(opened.st_mode) && !S_ISCHR(opened.st_mode))
        return ERROR_ACCESS_DENIED;
    if (S_ISREG(opened.st_mode) && isOpen(opened))
        return ERROR_SHARING_VIOLATION;
    if (disposition == CREATE_ALWAYS && S_ISREG(opened.st_mode) && ftruncate(file.descriptor, 0))
        return errorOf(errno, path);
    return ERROR_SUCCESS;
}

}

HANDLE CreateFile(const char* name, DWORD access, DWORD, void*, DWORD disposition, DWORD flags, HANDLE)
{
    std::string path = plat::toLinux(name);
    auto file = std::make_unique<OpenFile>();
    DWORD error = ERROR_SUCCESS;
    if (flags & FILE_FLAG_DELETE_ON_CLOSE && !access) {
        struct stat entry;
        if (lstat(path.c_str(), &entry))
            error = errorOf(errno, path);
        else if (S_ISDIR(entry.st_mode))
            error = ERROR_ACCESS_DENIED;
        else if (isOpen(entry))
            error = ERROR_SHARING_VIOLATION;
    } else {
        error = open(*file, path, access, disposition);
    }
    if (error) {
        SetLastError(error);
        return INVALID_HANDLE_VALUE;
    }
    if (flags & FILE_FLAG_DELETE_ON_CLOSE)
        file->deleteOnClose = path;
    return openFiles().add(std::move(file));
}

// Reads or writes on until everything is through, the file ends or fails.
template <class Step, class Byte>
static BOOL transfer(HANDLE handle, Step step, Byte* bytes, DWORD size, DWORD* count)
{
    const OpenFile* file = openFiles().find(handle);
    DWORD through = 0;
    ssize_t moved = file ? 1 : -1;
    errno = EBADF;
    while (moved > 0 && through < size) {
        moved = step(file->descriptor, bytes + through, size - through);
        if (moved > 0)
            through += DWORD(moved);
        else if (moved < 0 && errno == EINTR)
            moved = 1;
    }
    if (count)
        *count = through;
    return done(moved < 0 ? -1 : 0);
}

BOOL ReadFile(HANDLE handle, void* out, DWORD size, DWORD* count, void*)
{
    return transfer(handle, read, static_cast<char*>(out), size, count);
}

BOOL WriteFile(HANDLE handle, const void* data, DWORD size, DWORD* count, void*)
{
    return transfer(handle, write, static_cast<const char*>(data), size, count);
}

// A size or place of 64 bits: the low half is the answer, the high half goes to `high`.
static DWORD inHalves(int64_t value, void* high)
{
    int32_t upper = int32_t(value >> 32);
    if (high)
        memcpy(high, &upper, sizeof upper);
    return DWORD(value);
}

DWORD SetFilePointer(HANDLE handle, LONG offset, LONG* high, DWORD from)
{
    static const int origins[] = {SEEK_SET, SEEK_CUR, SEEK_END};
    const OpenFile* file = openFiles().find(handle);
    errno = EINVAL;
    int64_t distance = high ? int64_t(*high) * 0x100000000 + uint32_t(offset) : offset;
    int64_t place = file && from <= FILE_END ? lseek(file->descriptor, distance, origins[from]) : -1;
    return done(place < 0 ? -1 : 0) ? inHalves(place, high) : INVALID_SET_FILE_POINTER;
}

DWORD GetFileSize(HANDLE handle, DWORD* high)
{
    const OpenFile* file = openFiles().find(handle);
    struct stat status;
    errno = EBADF;
    return done(file ? fstat(file->descriptor, &status) : -1) ? inHalves(status.st_size, high) : INVALID_FILE_SIZE;
}

BOOL CloseHandle(HANDLE handle)
{
    std::unique_ptr<OpenFile> file = openFiles().take(handle);
    if (!file)
        return refuse(ERROR_INVALID_PARAMETER);
    int result = file->close();
    if (!file->deleteOnClose.empty())
        result = unlink(file->deleteOnClose.c_str());
    return done(result, file->deleteOnClose);
}

bool plat::isFolder(const std::string& path)
{
    const DWORD attributes = GetFileAttributes(path.c_str());
    return attributes != INVALID_FILE_ATTRIBUTES && attributes & FILE_ATTRIBUTE_DIRECTORY;
}

DWORD GetFileAttributes(const char* name)
{
    std::string path = plat::toLinux(name);
    errno = ENOENT;
    DWORD attributes = attributesOf(path);
    done(attributes == INVALID_FILE_ATTRIBUTES ? -1 : 0, path);
    return attributes;
}

BOOL CreateDirectory(const char* name, void*)
{
    std::string path = plat::toLinux(name);
    return done(mkdir(path.c_str(), 0777), path);
}

BOOL RemoveDirectory(const char* name)
{
    std::string path = plat::toLinux(name);
    bool isLink = attributesOf(path) != INVALID_FILE_ATTRIBUTES && attributesOf(path) & FILE_ATTRIBUTE_LINK;
    return done(isLink ? unlink(path.c_str()) : rmdir(path.c_str()), path);
}

BOOL DeleteFile(const char* name)
{
    std::string path = plat::toLinux(name);
    return done(unlink(path.c_str()), path);
}

BOOL MoveFile(const char* from, const char* to)
{
    std::string source = plat::toLinux(from), target = plat::toLinux(to);
    if (source == target) // at most a change of case
        return done(rename(source.c_str(), plat::toLinuxAsWritten(to).c_str()), source);
    if (!renameat2(AT_FDCWD, source.c_str(), AT_FDCWD, target.c_str(), RENAME_NOREPLACE))
        return TRUE;
    if (errno != EINVAL) // a file system that can't check and rename in one step
        return done(-1, source);
    if (attributesOf(target) != INVALID_FILE_ATTRIBUTES)
        return refuse(ERROR_ALREADY_EXISTS);
    return done(rename(source.c_str(), target.c_str()), source);
}

BOOL MoveFileEx(const char* from, const char* to, DWORD flags)
{
    if (!(flags & MOVEFILE_REPLACE_EXISTING))
        return MoveFile(from, to);
    std::string source = plat::toLinux(from);
    // The new contents must be on the disk before the old ones go: a power cut would leave an empty file.
    OpenFile file;
    file.descriptor = ::open(source.c_str(), O_RDONLY | O_CLOEXEC);
    if (file.descriptor >= 0 && fsync(file.descriptor) && errno != EINVAL) // some file systems can't
        return done(-1, source);
    return done(rename(source.c_str(), plat::toLinux(to).c_str()), source);
}

// ---- Listing

// `pattern` is "*", "*.*", "*.ext" or a whole name.
static bool matches(const std::string& folded, const std::string& pattern)
{
    if (pattern == "*" || pattern == "*.*")
        return true;
    if (pattern[0] != '*')
        return folded == pattern;
    size_t length = pattern.size() - 1;
    return folded.size() >= length && !folded.compare(folded.size() - length, length, pattern, 1);
}

HANDLE FindFirstFile(const char* pattern, WIN32_FIND_DATA* found)
{
    std::string path = pattern ? pattern : "";
    size_t nameAt = path.find_last_of("\\/:") + 1; // 0 without one
    std::string wanted = plat::foldedName(path.substr(nameAt));
    std::string folder = plat::toLinux(nameAt ? path.substr(0, nameAt).c_str() : ".");
    std::vector<plat::FolderName> names;
    if (wanted.empty() || !plat::listNames(folder, names)) {
        SetLastError(ERROR_PATH_NOT_FOUND);
        return INVALID_HANDLE_VALUE;
    }
    names.insert(names.begin(), {{".", ".", "."}, {"..", "..", ".."}});
    std::erase_if(names, [&](const plat::FolderName& name) { return !matches(name.folded, wanted); });
    HANDLE handle = listings().add(std::make_unique<Listing>(Listing{folder, std::move(names)}));
    if (FindNextFile(handle, found))
        return handle;
    FindClose(handle);
    SetLastError(ERROR_FILE_NOT_FOUND);
    return INVALID_HANDLE_VALUE;
}

BOOL FindNextFile(HANDLE handle, WIN32_FIND_DATA* found)
{
    Listing* listing = listings().find(handle);
    if (!listing || !found)
        return refuse(ERROR_INVALID_PARAMETER);
    if (listing->next == listing->names.size())
        return refuse(ERROR_NO_MORE_FILES);
    const plat::FolderName& name = listing->names[listing->next++];
    found->dwFileAttributes = attributesOf(listing->folder + "/" + name.outside);
    snprintf(found->cFileName, sizeof found->cFileName, "%s", name.inside.c_str());
    return TRUE;
}

BOOL FindClose(HANDLE handle)
{
    return listings().take(handle) ? TRUE : refuse(ERROR_INVALID_PARAMETER);
}
