// Files that hold the settings of one flag.
#pragma once

#include "core/file_path.h"

class FlagUnit;

class VolmoFlagUnitManager
{
public:
    // 0, -1 when there is no flag to read, or -2 for a file of another version, after a message. The unit only changes
    // on success.
    int readFile(const char* path, FlagUnit& unit);
    int writeFile(const char* path, FlagUnit& unit); // 0 or -1; the old file then stays

    // The picture of that name in the user's folder "Flag Poles"; false when there is none.
    bool flagpolePicturePath(const char* name, FilePath& out);
};
