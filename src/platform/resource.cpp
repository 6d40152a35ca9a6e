// Resources: the pictures linked into the module, and the data that the program enters itself.
#include "platform/own.h"
#include "platform/resource_data.h"

#include <cstring>
#include <map>

namespace
{

struct Resource {
    const void* data;
    DWORD size;
};

using Resources = std::map<std::pair<int, int>, Resource>; // by type and id

Resources& resources()
{
    static auto& all = *new Resources([] {
        Resources linked;
        const unsigned char* file = plat::linkedResources;
        if (!file)
            return linked;
        plat::ResourceHeader header;
        memcpy(&header, file, sizeof header);
        auto entries = reinterpret_cast<const plat::ResourceEntry*>(file + sizeof header);
        for (uint32_t i = 0; header.mark == plat::resourceMark && i < header.count; i++)
            linked[{entries[i].type, entries[i].id}] = {file + entries[i].offset, entries[i].size};
        return linked;
    }());
    return all;
}

}

void plat::addResource(int id, int type, const void* data, DWORD size)
{
    resources()[{type, id}] = {data, size};
}

bool plat::resourcePicture(int id, int type, Picture& out)
{
    auto found = resources().find({type, id});
    if (found == resources().end())
        return false;
    PictureHeader header;
    memcpy(&header, found->second.data, sizeof header);
    out = {header.width, header.height, header.hotX, header.hotY, {}};
    out.pixels.resize(size_t(header.width) * header.height);
    memcpy(out.pixels.data(), static_cast<const char*>(found->second.data) + sizeof header, out.pixels.size() * 4);
    return true;
}

// The handles of a resource, found and loaded, are its place in the table, which never moves.

HRSRC FindResource(HMODULE, int id, int type)
{
    auto found = resources().find({type, id});
    if (found != resources().end())
        return reinterpret_cast<HRSRC>(&found->second);
    SetLastError(ERROR_FILE_NOT_FOUND);
    return nullptr;
}

HGLOBAL LoadResource(HMODULE, HRSRC resource)
{
    return reinterpret_cast<HGLOBAL>(resource);
}

void* LockResource(HGLOBAL resource)
{
    return resource ? const_cast<void*>(reinterpret_cast<const Resource*>(resource)->data) : nullptr;
}

DWORD SizeofResource(HMODULE, HRSRC resource)
{
    return resource ? reinterpret_cast<const Resource*>(resource)->size : 0;
}
