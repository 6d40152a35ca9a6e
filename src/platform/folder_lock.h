// Of several programs that change the files of a folder, one goes on, and the others wait for it.
#pragma once

#include <string>

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

namespace plat
{

class FolderLock // nobody waits on a disk that knows no locks
{
public:
    explicit FolderLock(const std::string& linuxFolder) : m_folder(open(linuxFolder.c_str(), O_RDONLY | O_CLOEXEC))
    {
        flock(m_folder, LOCK_EX);
    }
    ~FolderLock() { close(m_folder); }
    FolderLock(const FolderLock&) = delete;
    FolderLock& operator=(const FolderLock&) = delete;

private:
    const int m_folder;
};

}
