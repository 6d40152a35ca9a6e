#include "platform/core.h"

#include <cstdio>
#include <cstdlib>

static DWORD lastError = ERROR_SUCCESS;

DWORD GetLastError()
{
    return lastError;
}

void SetLastError(DWORD error)
{
    lastError = error;
}

std::string& plat::lastShown(const std::string& what)
{
    static std::map<std::string, std::string> shown;
    return shown[what];
}

void plat::logLine(const std::string& line)
{
    const char* path = getenv("QV_LOG");
    FILE* file = path && *path ? fopen(path, "a") : nullptr;
    fprintf(file ? file : stderr, "%s\n", line.c_str());
    if (file)
        fclose(file);
}
