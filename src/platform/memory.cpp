// The program's memory, and movable memory: blocks whose handle stays the same when their size changes.
#include "platform/core.h"
#include "platform/own.h"

#include <climits>
#include <cstdlib>
#include <cstring>

#include <malloc.h>
#include <sys/mman.h>

void plat::useLargePages()
{
#ifndef __SANITIZE_ADDRESS__ // the address checks have a heap of their own
    mallopt(M_MMAP_THRESHOLD, INT_MAX);
    mallopt(M_TRIM_THRESHOLD, INT_MAX);
    constexpr size_t size = size_t(1) << 30, page = 4096;
    if (void* const room = malloc(size)) { // goes back to the heap, unused
        madvise(reinterpret_cast<void*>(uintptr_t(room) & ~(page - 1)), size, MADV_HUGEPAGE);
        free(room);
    }
#endif
}

namespace
{

struct Block {
    char* data = nullptr;
    size_t size = 0; // exact: readers run to the block's end
    ~Block() { free(data); }
};

// Never destroyed: programs free their blocks until the very end.
plat::HandleTable<Block>& blocks()
{
    static auto& table = *new plat::HandleTable<Block>;
    return table;
}

Block* find(HGLOBAL handle)
{
    Block* block = blocks().find(handle);
    if (!block)
        SetLastError(ERROR_INVALID_PARAMETER);
    return block;
}

}

HGLOBAL GlobalAlloc(UINT, size_t size)
{
    auto block = std::make_unique<Block>();
    block->data = static_cast<char*>(calloc(size ? size : 1, 1));
    block->size = size;
    if (block->data)
        return static_cast<HGLOBAL>(blocks().add(std::move(block)));
    SetLastError(ERROR_NOT_ENOUGH_MEMORY);
    return nullptr;
}

HGLOBAL GlobalReAlloc(HGLOBAL handle, size_t size, UINT)
{
    Block* block = find(handle);
    if (!block)
        return nullptr;
    char* data = static_cast<char*>(realloc(block->data, size ? size : 1));
    if (!data) {
        SetLastError(ERROR_NOT_ENOUGH_MEMORY);
        return nullptr;
    }
    if (size > block->size)
        memset(data + block->size, 0, size - block->size);
    block->data = data;
    block->size = size;
    return handle;
}

void* GlobalLock(HGLOBAL handle)
{
    const Block* block = find(handle);
    return block ? block->data : nullptr;
}

BOOL GlobalUnlock(HGLOBAL handle)
{
    return find(handle) != nullptr;
}

size_t GlobalSize(HGLOBAL handle)
{
    const Block* block = find(handle);
    return block ? block->size : 0;
}

HGLOBAL GlobalFree(HGLOBAL handle)
{
    return !handle || (find(handle) && blocks().take(handle)) ? nullptr : handle;
}
