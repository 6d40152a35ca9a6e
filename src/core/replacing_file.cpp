#include "core/replacing_file.h"

#include "platform/own.h"

#include <filesystem>
#include <unistd.h>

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

int ReplacingFile::openWrite(int, int, int)
{
    discard();
    const bool exists = GetFileAttributes(path()) != INVALID_FILE_ATTRIBUTES;
    if (exists && open(path(), GENERIC_WRITE, OPEN_EXISTING)) // a protected file stays protected
        return -1;
    std::error_code failed;
    const std::filesystem::path file = plat::toLinux(path());
    const bool isLink = std::filesystem::is_symlink(file, failed);
    m_target = isLink ? plat::fromLinux(std::filesystem::canonical(file, failed).c_str()) : path();
    // A short name of its own: the target's name may already be as long as names can be.
    static int counter = 0;
    const size_t slash = m_target.find_last_of("\\/:");
    const std::string folder = m_target.substr(0, slash == std::string::npos ? 0 : slash + 1);
    do
        m_temporary = folder + "~save-" + std::to_string(getpid()) + "-" + std::to_string(++counter);
    while (GetFileAttributes(m_temporary.c_str()) != INVALID_FILE_ATTRIBUTES);
    const int result = open(m_temporary.c_str(), GENERIC_WRITE, CREATE_ALWAYS);
    if (result)
        discard();
    return result;
}

int ReplacingFile::commit()
{
    close();
    const bool done = !m_temporary.empty() && !failed() &&
                      MoveFileEx(m_temporary.c_str(), m_target.c_str(), MOVEFILE_REPLACE_EXISTING);
    if (done)
        m_temporary.clear();
    discard();
    return done ? 0 : -1;
}
