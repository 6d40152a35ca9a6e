// A block of movable memory that stays locked while it exists: the storage of large pictures.
#pragma once

#include "platform/api.h"

class GlobalBuffer
{
public:
    GlobalBuffer() = default;
    ~GlobalBuffer() { free(); }
    GlobalBuffer(const GlobalBuffer&) = delete;
    GlobalBuffer& operator=(const GlobalBuffer&) = delete;

    // Both free the old block first and answer the new one, or null without memory.
    uint8_t* allocate(size_t size, UINT flags = GMEM_MOVEABLE);
    uint8_t* allocateZeroed(int64_t width, int64_t height); // width × height bytes
    void free();

    uint8_t* data() const { return m_data; }
    HGLOBAL block() const { return m_block; } // to lend it

private:
    HGLOBAL m_block = nullptr;
    uint8_t* m_data = nullptr;
};
