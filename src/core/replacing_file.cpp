#include "core/replacing_file.h"

#include "platform/own.h"

#include <cerrno>
#include <cstdlib>
#include <fcntl.h>
#include <filesystem>
#include <sys/stat.h>
#include <unistd.h>
#include <utility>

ReplacingFile::~ReplacingFile()
{
    try {
        discard();
    } catch (const std::bad_alloc&) { // a file left behind is better than the end of the program
    }
}

// Closes the new file and deletes it.
void ReplacingFile::discard()
{
    close();
    if (!m_temporary.empty())
        DeleteFile(m_temporary.c_str());
    m_temporary.clear();
}

// The new file is for the same people as the old one, from its first byte on.
static void takeRights(const std::string& file, const std::string& from)
{
    struct stat old;
    const std::string path = plat::toLinux(file.c_str());
    if (stat(plat::toLinux(from.c_str()).c_str(), &old))
        return;
    mode_t rights = old.st_mode & 0777;
    if (chown(path.c_str(), uid_t(-1), old.st_gid)) // not in that group: then ours gets what all others get
        rights = (rights & 0707) | (rights & 07) << 3;
    chmod(path.c_str(), rights);
}

int ReplacingFile::openBeside()
{
    // A short name of its own: the target's name may already be as long as names can be.
    static int counter = 0;
    const size_t slash = m_target.find_last_of("\\/:");
    const std::string folder = m_target.substr(0, slash == std::string::npos ? 0 : slash + 1);
    do
        m_temporary = folder + "~save-" + std::to_string(getpid()) + "-" + std::to_string(++counter);
    while (GetFileAttributes(m_temporary.c_str()) != INVALID_FILE_ATTRIBUTES);
    return open(m_temporary.c_str(), GENERIC_WRITE, CREATE_ALWAYS);
}

int ReplacingFile::openElsewhere()
{
    std::error_code failed;
    std::string path = std::filesystem::temp_directory_path(failed) / "save-XXXXXX";
    const int descriptor = mkstemp(path.data()); // others can neither guess nor read it
    if (descriptor < 0)
        return -1;
    ::close(descriptor);
    m_isElsewhere = true;
    m_temporary = plat::fromLinux(path.c_str());
    return open(m_temporary.c_str(), GENERIC_WRITE, OPEN_EXISTING);
}

// A program that runs can be replaced, though nobody may write into its file.
static bool isRunning(const char* path)
{
    const int descriptor = ::open(plat::toLinux(path).c_str(), O_WRONLY | O_CLOEXEC);
    const bool isBusy = descriptor < 0 && errno == ETXTBSY;
    if (descriptor >= 0)
        ::close(descriptor);
    return isBusy;
}

int ReplacingFile::openWrite(int, int, int)
{
    discard();
    const bool exists = GetFileAttributes(path()) != INVALID_FILE_ATTRIBUTES;
    if (exists && open(path(), GENERIC_WRITE, OPEN_EXISTING) && !isRunning(path())) // a protected file stays so
        return -1;
    std::error_code failed;
    const std::filesystem::path file = plat::toLinux(path());
    const bool isLink = std::filesystem::is_symlink(file, failed);
    m_target = isLink ? plat::fromLinux(std::filesystem::canonical(file, failed).c_str()) : path();
    m_isElsewhere = false;
    int result = openBeside();
    if (!result && exists)
        takeRights(m_temporary, m_target);
    else if (exists)
        result = openElsewhere();
    if (result)
        discard();
    return result;
}

bool ReplacingFile::replace()
{
    if (!m_isElsewhere)
        return MoveFileEx(m_temporary.c_str(), m_target.c_str(), MOVEFILE_REPLACE_EXISTING);
    const std::string text = std::exchange(m_temporary, ""); // stays until it is copied
    AFile source(text.c_str()), target(m_target.c_str());
    if (source.openRead() || target.openWrite())
        return false;
    char buffer[32768];
    int copied = 0;
    while (const int n = source.read(buffer, sizeof buffer))
        copied += target.write(buffer, n);
    target.close();
    const bool done = copied == source.size() && !target.failed();
    source.close();
    if (done)
        DeleteFile(text.c_str());
    return done;
}

int ReplacingFile::commit()
{
    close();
    const bool done = !m_temporary.empty() && !failed() && replace();
    if (done)
        m_temporary.clear();
    discard();
    return done ? 0 : -1;
}
