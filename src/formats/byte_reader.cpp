#include "formats/byte_reader.h"

#include "core/file.h"

#include <climits>

bool readWholeFile(const char* path, std::string& out)
{
    AFile file(path);
    if (file.openRead() || file.size() == INT_MAX)
        return false;
    out.resize(size_t(file.size()));
    return file.read(out.data(), int(out.size())) == int(out.size());
}
