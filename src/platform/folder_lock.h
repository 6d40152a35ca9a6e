// Of several programs that change the files of a folder, one goes on, and the others wait for it.
#pragma once

#include <cerrno>
#include <string>

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

namespace plat
{

// Nobody waits on a disk that knows no locks, nor for long: another program may lock the folder for ends of its own.
class FolderLock
{
public:
    explicit FolderLock(const std::string& linuxFolder) : m_folder(open(linuxFolder.c_str(), O_RDONLY | O_CLOEXEC))
    {
        for (int tries = 0; tries < 100 && flock(m_folder, LOCK_EX | LOCK_NB) && errno == EWOULDBLOCK; tries++)
            usleep(100'000);
    }
    ~FolderLock() { close(m_folder); }
    FolderLock(const FolderLock&) = delete;
    FolderLock& operator=(const FolderLock&) = delete;

private:
    const int m_folder;
};

}
