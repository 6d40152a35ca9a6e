// A disk on which no file can grow beyond a few bytes, as long as this lives.
#pragma once

#include <csignal>
#include <sys/resource.h>

struct FullDisk {
    explicit FullDisk(rlim_t bytes = 100)
    {
        signal(SIGXFSZ, SIG_IGN);
        getrlimit(RLIMIT_FSIZE, &before);
        const rlimit small = {bytes, before.rlim_max};
        setrlimit(RLIMIT_FSIZE, &small);
    }
    ~FullDisk() { setrlimit(RLIMIT_FSIZE, &before); }
    FullDisk(const FullDisk&) = delete;
    FullDisk& operator=(const FullDisk&) = delete;

    rlimit before;
};
